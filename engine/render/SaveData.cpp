/*
 * Turns a captured frame into an image file on the loader's thread. CreateSaveCapture makes one
 * shared Screenshot and gives it to the capture callback and, on request, to a task that only
 * reports progress. When the frame arrives, the callback submits a second task with the picture,
 * which converts, encodes and writes it. The outcome travels back through the progress in the
 * Screenshot. DropWaitingCaptures works on the writing tasks through a counter and a mutex that
 * they share.
 */
#include "engine/render/SaveData.h"

#include "engine/common/WholeFile.h"
#include "engine/common/log/LogPrint.h"
#include "engine/device/ISwapChain.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/Surface.h"
#include "engine/loading/AsyncData.h"
#include "engine/loading/IAsyncLoader.h"

#include <atomic>
#include <mutex>
#include <utility>

namespace kivo::render {

namespace {

using common::AsyncData;
using image::ImageFileType;

struct Screenshot {
    const std::string path; // of the machine
    const ImageFileType format;
    // 1 while the outcome is open, 0 once the file is written, and -1 when it failed, was dropped
    // or no frame came.
    std::atomic<int32_t> progress = 1; // as AsyncData::GetProgress
};
using ScreenshotPtr = std::shared_ptr<Screenshot>;

std::atomic<uint32_t> g_dropCount = 0;
// Held during a whole write, so only one picture is written at a time and whoever locks it waits
// for that one.
std::mutex g_writing;

bool Write(const Screenshot &shot, const image::Surface *picture) {
    if (!picture || !picture->GetData()) return false;
    const char *path = shot.path.c_str();
    const auto format = int(shot.format);
    auto pixels = picture->GetData()->Convert(image::ImageLoader::GetNativePixelFormat(false));
    if (!pixels) pixels = picture->GetData(); // it is like that already
    uint32_t size = 0;
    const image::SharedBytes file = pixels->Save(shot.format, size);
    if (!file) {
        common::LogError("Capture Image %s: Failed to covert to image format %d!", path, format);
        return false;
    }
    if (!common::WriteWholeFile(shot.path, file.get(), size)) {
        common::LogError("Capture Image %s save to format %d failed!", path, format);
        return false;
    }
    common::LogPrint(common::LogLevel::Info, "Capture Image %s save to format %d succeeded!", path, format);
    return true;
}

// One without a picture is the caller's, to ask how far it is. One with a picture is the loader's, to write it.
class SaveData final : public AsyncData {
public:
    explicit SaveData(ScreenshotPtr shot, std::shared_ptr<image::Surface> picture = {})
        : shot_(std::move(shot)), picture_(std::move(picture)) {}

    int32_t GetProgress() override { return shot_->progress; }
    void StartLoad() override {} // the capture does
    void Execute() override {
        // The lock comes before the counter is read. A drop therefore either shows up in the
        // comparison or waits until this write is done.
        const std::lock_guard lock(g_writing);
        // A task made at count 3 that runs after a drop finds 4, writes nothing and ends with -1.
        shot_->progress = dropCount_ == g_dropCount && Write(*shot_, picture_.get()) ? 0 : -1;
    }
    // A task without a picture matches no object, not even null.
    bool IsFor(const void *object) const override { return picture_ && object == picture_.get(); }
    common::SharedString GetName() const override { return shot_->path.c_str(); }

private:
    const ScreenshotPtr shot_;
    const std::shared_ptr<image::Surface> picture_;
    // Read when the task is constructed, which for a writing task is the arrival of the frame. A
    // capture whose frame comes only after a drop is thus still written.
    const uint32_t dropCount_ = g_dropCount;
};

class SaveCapture final : public device::ICaptureCallback {
public:
    SaveCapture(ScreenshotPtr shot, common::AsyncPriority priority) : shot_(std::move(shot)), priority_(priority) {}
    // No frame came any more.
    ~SaveCapture() override {
        // OnCaptured leaves shot_ null, and from then on the writing task sets the progress.
        if (shot_) shot_->progress = -1;
    }

    void OnCaptured(std::shared_ptr<image::Surface> picture) override {
        // Gives shot_ away, so a callback serves one frame only: the task of a second one would
        // have no Screenshot.
        auto *task = new SaveData(std::exchange(shot_, nullptr), std::move(picture));
        task->priority = priority_;
        task->autoRelease = true;
        common::g_interfaces.asyncLoader->Submit(task);
    }

private:
    ScreenshotPtr shot_;
    const common::AsyncPriority priority_;
};

} // namespace

std::shared_ptr<device::ICaptureCallback> CreateSaveCapture(std::string path, ImageFileType format,
                                                            common::AsyncPriority priority, AsyncData **task) {
    ScreenshotPtr shot(new Screenshot{std::move(path), format});
    // The reporting task takes its copy of the pointer before the next line moves it.
    if (task) *task = new SaveData(shot);
    return std::make_shared<SaveCapture>(std::move(shot), priority);
}

void DropWaitingCaptures() {
    // Counting comes before locking. Tasks that get the mutex later see the new count, and the one
    // that has it now finishes first.
    ++g_dropCount;
    const std::lock_guard lock(g_writing);
}

} // namespace kivo::render
