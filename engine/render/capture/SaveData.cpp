#include "engine/render/capture/SaveData.h"

#include "engine/common/WholeFile.h"
#include "engine/common/log/LogPrint.h"
#include "engine/common/memory/Pooled.h"
#include "engine/device/ISwapChain.h"
#include "engine/kvimage/ImageDDS.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/render/resource/PixelRows.h"

#include <atomic>
#include <cmath>
#include <cstring>
#include <functional>
#include <mutex>
#include <shared_mutex>
#include <utility>

namespace kivo::render {

namespace {

using common::AsyncData;
using image::ImageFileType;
using PixelsPtr = std::shared_ptr<image::SurfaceData>;

constexpr int kCountLevel = 10; // log level

// --- Converting and writing the picture, on the loader thread

bool IsPossible(TextureSize size) {
    constexpr int32_t longestSide = 16384, mostPixels = 1 << 26;
    return size.width > 0 && size.height > 0 && std::max(size.width, size.height) <= longestSide &&
           size.width * size.height <= mostPixels;
}

PixelsPtr ToFormat(const PixelsPtr &pixels, image::PixelFormat format) {
    return !pixels || pixels->GetPixelFormat() == format ? pixels : pixels->Convert(format);
}

// Converts a range from fractions of a side to pixels. Returns the first pixel and the one after the last, clamped to
// the picture.
std::pair<int32_t, int32_t> ToSpan(float start, float length, uint32_t side) {
    // In floats, 7 / 23 of 23 pixels is slightly less than 7, so add a little before truncating.
    const auto toPixels = [side](float part) { return std::trunc(float(side) * part + std::copysign(0.01f, part)); };
    const float first = toPixels(start), end = first + toPixels(length);
    const auto clamp = [side](float position) { return int32_t(std::fmin(std::fmax(position, 0), float(side))); };
    return {clamp(first), clamp(end)};
}

// Null if the region is outside the picture, or if its `size` is not possible.
PixelsPtr CutOut(const PixelsPtr &picture, const ScreenRegion &region) {
    if (region.width == 0 || region.height == 0) return picture;
    const auto [left, right] = ToSpan(region.x, region.width, picture->GetWidth());
    const auto [top, bottom] = ToSpan(region.y, region.height, picture->GetHeight());
    if (left >= right || top >= bottom || !IsPossible(region.size)) return nullptr;
    const PixelsPtr part = CopyPixels(*picture, {left, top, right, bottom});
    if (!part || region.size == TextureSize{right - left, bottom - top}) return part;
    return part->Resize(uint32_t(region.size.width), uint32_t(region.size.height));
}

// Drops the alpha channel, because the window does not show it.
image::SharedBytes Encode(const PixelsPtr &picture, ImageFileType format, uint32_t &size) {
    const bool isDDS = format == ImageFileType::DDS;
    const PixelsPtr pixels =
        ToFormat(picture, isDDS ? image::PF_R8G8B8 : image::ImageLoader::GetNativePixelFormat(false));
    if (!pixels) return nullptr;
    if (!isDDS) return pixels->Save(format, size);
    const std::shared_ptr<image::Mipmap> level = std::make_shared<image::Surface>(pixels);
    return image::ImageDDS::Save(*image::Pyramid::Create(level, false), size);
}

bool WriteFile(const PixelsPtr &picture, const std::string &path, const ScreenRegion &region, ImageFileType format) {
    uint32_t size = 0;
    const image::SharedBytes file = Encode(CutOut(picture, region), format, size);
    if (!file) {
        common::LogError("Capture Image %s: Failed to covert to image format %d!", path.c_str(), int(format));
        return false;
    }
    if (!common::WriteWholeFile(path, file.get(), size)) {
        common::LogError("Capture Image %s save to format %d failed!", path.c_str(), int(format));
        return false;
    }
    common::LogPrint(common::LogLevel::Info, "Capture Image %s save to format %d succeeded!", path.c_str(),
                     int(format));
    return true;
}

bool WriteItems(const PixelsPtr &picture, ScreenPixels &out) {
    const PixelsPtr source = ToFormat(picture, image::PF_A8R8G8B8);
    if (!source || !IsPossible(out.size)) {
        common::LogError("Capture Image: Failed to make %d x %d pixels!", out.size.width, out.size.height);
        return false;
    }
    const auto findNearest = [](int32_t index, int32_t count, uint32_t side) {
        return std::min<size_t>(size_t(float(side) / float(count) * float(index)), side - 1);
    };
    out.items.resize(size_t(out.size.width * out.size.height));
    uint32_t *item = out.items.data();
    for (int32_t y = 0; y < out.size.height; ++y) {
        const uint8_t *row =
            source->GetData() + findNearest(y, out.size.height, source->GetHeight()) * source->GetPitch();
        for (int32_t x = 0; x < out.size.width; ++x)
            std::memcpy(item++, row + findNearest(x, out.size.width, source->GetWidth()) * sizeof *item, sizeof *item);
    }
    return true;
}

// --- Requests

// Shared by caller, device and loader, so that each may release it at any time.
struct Screenshot {
    Screenshot(std::string path, std::function<bool(const PixelsPtr &)> write)
        : path(std::move(path)), write(std::move(write)) {}
    ~Screenshot() {
        static std::atomic<int> count = 0;
        common::LogPrint(kCountLevel, "SaveData Release:%d", ++count);
    }
    void FailUnlessDone() {
        int32_t waiting = 1;
        progress.compare_exchange_strong(waiting, -1);
    }

    const std::string path; // empty for ScreenPixels
    const std::function<bool(const PixelsPtr &)> write;
    std::atomic<int32_t> progress = 1; // see AsyncData::GetProgress
};
using ScreenshotPtr = std::shared_ptr<Screenshot>;

std::atomic<uint32_t> g_dropCount = 0;
std::atomic<int> g_requestCount = 0; // requests that the device has not served yet
std::shared_mutex g_writing;         // held shared while a picture is written

// If a game takes screenshots faster than the loader thread writes them, for example for a video, the capturing thread
// writes those above this limit itself.
constexpr size_t kMaxWaitingBytes = size_t(256) << 20;
std::atomic<size_t> g_waitingBytes = 0; // size of the pictures that wait for the loader

// The caller's task, which only reports the progress.
class SaveData : public AsyncData {
public:
    explicit SaveData(ScreenshotPtr shot) : shot_(std::move(shot)) {}

    int32_t GetProgress() override { return shot_->progress; }
    void StartLoad() override {} // the capture starts the work
    void Execute() override {}
    bool IsFor(const void *) const override { return false; }
    common::SharedString GetName() const override { return shot_->path.c_str(); }

protected:
    const ScreenshotPtr shot_;
};

// The loader's task, which writes the picture.
class WriteTask final : public SaveData {
public:
    WriteTask(ScreenshotPtr shot, std::shared_ptr<image::Surface> picture)
        : SaveData(std::move(shot)), picture_(std::move(picture)) {
        g_waitingBytes += byteCount_;
    }
    ~WriteTask() override { g_waitingBytes -= byteCount_; }

    void Execute() override {
        const std::shared_lock lock(g_writing);
        const bool hasPicture = dropCount_ == g_dropCount && picture_ && picture_->GetData();
        if (!hasPicture) common::LogWarning("Capture Image %s: The device gave no picture.", shot_->path.c_str());
        shot_->progress = hasPicture && shot_->write(picture_->GetData()) ? 0 : -1;
    }
    bool IsFor(const void *object) const override { return picture_ && object == picture_.get(); }

private:
    // At the end of the game the loader releases waiting tasks without running them, so write the picture now.
    void Destroy() override {
        if (shot_->progress > 0) Execute();
        SaveData::Destroy();
    }

    const std::shared_ptr<image::Surface> picture_;
    const size_t byteCount_ = picture_ && picture_->GetData() ? picture_->GetData()->GetSize() : 0;
    const uint32_t dropCount_ = g_dropCount;
};

class CaptureCallback final : public device::ICaptureCallback {
public:
    CaptureCallback(ScreenshotPtr shot, common::AsyncPriority priority) : shot_(std::move(shot)), priority_(priority) {
        ++g_requestCount;
    }
    // If the device has not served the request, no frame was shown after it.
    ~CaptureCallback() override {
        --g_requestCount;
        if (!shot_) return;
        shot_->FailUnlessDone();
        if (!shot_->path.empty())
            common::LogWarning("Capture Image %s: No frame was shown any more.", shot_->path.c_str());
    }

    void OnCaptured(std::shared_ptr<image::Surface> picture) override {
        auto *task = new WriteTask(std::exchange(shot_, nullptr), std::move(picture));
        task->priority = priority_;
        if (g_waitingBytes > kMaxWaitingBytes) return task->Release();
        task->autoRelease = true;
        common::g_interfaces.asyncLoader->Submit(task);
    }

private:
    ScreenshotPtr shot_;
    const common::AsyncPriority priority_;
};

// `count` is the number of requests of one kind, for the log.
std::shared_ptr<device::ICaptureCallback> Begin(ScreenshotPtr shot, int &count, common::AsyncPriority priority,
                                                AsyncData **task) {
    common::LogPrint(kCountLevel, "SaveData New:%d", ++count);
    if (task) *task = new SaveData(shot);
    return std::make_shared<CaptureCallback>(std::move(shot), priority);
}

} // namespace

std::shared_ptr<device::ICaptureCallback> CreateSaveCapture(std::string path, const ScreenRegion &region,
                                                            ImageFileType format, common::AsyncPriority priority,
                                                            AsyncData **task) {
    static int wholeCount = 0, partCount = 0;
    const auto write = [=](const PixelsPtr &picture) { return WriteFile(picture, path, region, format); };
    return Begin(common::MakePooled<Screenshot>(path, write), region.size == TextureSize() ? wholeCount : partCount,
                 priority, task);
}

std::shared_ptr<device::ICaptureCallback> CreateSaveCapture(std::shared_ptr<ScreenPixels> pixels,
                                                            common::AsyncPriority priority, AsyncData **task) {
    static int count = 0;
    const auto write = [=](const PixelsPtr &picture) { return WriteItems(picture, *pixels); };
    return Begin(common::MakePooled<Screenshot>("", write), count, priority, task);
}

bool IsScreenshotWaiting() { return g_requestCount > 0; }

void DropWaitingCaptures() {
    ++g_dropCount;
    const std::unique_lock lock(g_writing);
}

} // namespace kivo::render
