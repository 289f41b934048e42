#include "engine/kvmedia/RecentVideos.h"

#include "engine/common/WholeFile.h"
#include "engine/framework/FolderMacros.h"
#include "engine/framework/Path.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/video/IFrameDecoder.h"
#include "platform/Files.h"

#include <algorithm>
#include <filesystem>
#include <sstream>
#include <vector>

namespace kivo::media::recent_videos {

namespace {

namespace fs = std::filesystem;

constexpr size_t kMaxVideos = 8;

std::string s_before; // the file's content
bool s_hasPlayer = false;
std::vector<std::string> s_opened; // the first ones, which the next run is likely to begin with, too

std::string GetPath() { return framework::ToMachinePath(framework::ExpandFolderMacros("%DOC_DIR%\\recent_films.txt")); }

class NoSound final : public IAudioPlayer {
    void SetCallback(IAudioPlayerCallback *) override {}
    bool Open(int, int, int) override { return false; }
    void Close() override {}
    void Reset() override {}
    void SetVolume(double) override {}
    double GetVolume() const override { return 0; }
    void Pause() override {}
    void Resume() override {}
    bool WriteAudio(std::span<const std::byte>, std::stop_token) override { return false; }
    void Drain(std::stop_token) override {}
};

// Loads the decoder, and then opens a video, if there is one. A video has a low priority, because the game's first
// scene is loaded at the same time.
class Loading final : public common::AsyncData {
public:
    explicit Loading(std::string video) : video_(std::move(video)) {
        autoRelease = true;
        if (!video_.empty()) priority = common::AsyncPriority::Low;
    }

    int32_t GetProgress() override { return 0; } // not used
    void StartLoad() override {}
    void Execute() override {
        LoadFrameDecoder();
        std::error_code ignored;
        if (!fs::is_regular_file(platform::FindPathNoCase(video_), ignored)) return;
        if (const auto decoder = CreateFrameDecoder(std::make_unique<NoSound>(), {.needsDevice = false}))
            decoder->Open(video_);
    }
    bool IsFor(const void *) const override { return false; }
    common::SharedString GetName() const override {
        return common::SharedString(video_.empty() ? "video decoder" : video_.c_str());
    }

private:
    const std::string video_;
};

void Load(std::string video) {
    if (game::IAsyncLoader *loader = common::g_interfaces.asyncLoader) loader->Submit(new Loading(std::move(video)));
}

} // namespace

void Prepare() {
    if (!common::ReadWholeFile(GetPath(), s_before)) return;
    Load({});
    std::istringstream videos(s_before);
    for (std::string video; std::getline(videos, video);)
        if (!video.empty()) Load(video);
}

void OnPlayerCreated() {
    if (!std::exchange(s_hasPlayer, true)) Load({});
}

void OnOpened(const std::string &path) {
    if (s_opened.size() < kMaxVideos && std::ranges::find(s_opened, path) == s_opened.end()) s_opened.push_back(path);
}

void Save() {
    std::string videos;
    for (const std::string &video : std::exchange(s_opened, {})) videos += video + '\n';
    std::error_code ignored;
    if (videos.empty() && !s_before.empty()) fs::remove(GetPath(), ignored);
    if (!videos.empty() && videos != s_before) common::WriteWholeFile(GetPath(), videos.data(), videos.size());
}

} // namespace kivo::media::recent_videos
