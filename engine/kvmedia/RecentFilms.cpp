#include "engine/kvmedia/RecentFilms.h"

#include "engine/common/WholeFile.h"
#include "engine/framework/FolderMacros.h"
#include "engine/framework/Path.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/video/IFrameDecoder.h"
#include "platform/Files.h"

#include <deque>
#include <filesystem>
#include <sstream>

namespace kivo::media::films {

namespace {

constexpr size_t kMostFilms = 8;

std::string s_before; // the file's content
bool s_hasPlayer = false;
std::deque<std::string> s_opened; // the newest is the last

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

class Loading final : public common::AsyncData {
public:
    explicit Loading(std::string films) : films_(std::move(films)) { autoRelease = true; }

    int32_t GetProgress() override { return 0; } // nobody asks
    void StartLoad() override {}
    void Execute() override {
        LoadFrameDecoder();
        std::istringstream films(films_);
        for (std::string film; std::getline(films, film);)
            if (!platform::FindPathNoCase(film).empty())
                if (const auto decoder = CreateFrameDecoder(std::make_unique<NoSound>(), {.needsDevice = false}))
                    decoder->Open(film);
    }
    bool IsFor(const void *) const override { return false; }
    common::SharedString GetName() const override { return common::SharedString("video decoder"); }

private:
    const std::string films_;
};

void Load(std::string films) {
    if (game::IAsyncLoader *loader = common::g_interfaces.asyncLoader) loader->Submit(new Loading(std::move(films)));
}

} // namespace

void Prepare() {
    if (common::ReadWholeFile(GetPath(), s_before)) Load(s_before);
}

void OnPlayerMade() {
    if (!std::exchange(s_hasPlayer, true)) Load({});
}

void OnOpened(const std::string &path) {
    std::erase(s_opened, path);
    s_opened.push_back(path);
    if (s_opened.size() > kMostFilms) s_opened.pop_front();
}

void Save() {
    std::string films;
    for (const std::string &film : s_opened) films += film + '\n';
    std::error_code ignored;
    if (films.empty() && !s_before.empty()) std::filesystem::remove(GetPath(), ignored);
    if (!films.empty() && films != s_before) common::WriteWholeFile(GetPath(), films.data(), films.size());
}

} // namespace kivo::media::films
