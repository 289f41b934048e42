#include "engine/kvmedia/DecoderLoader.h"

#include "engine/common/WholeFile.h"
#include "engine/framework/FolderMacros.h"
#include "engine/framework/Path.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/video/IFrameDecoder.h"

#include <filesystem>

namespace kivo::media {

namespace {

namespace fs = std::filesystem;

bool s_isNeeded = false;

// An empty file: its being there is all that it tells.
fs::path GetMark() { return framework::ToMachinePath(framework::ExpandFolderMacros("%DOC_DIR%\\plays_films")); }

class DecoderLoading final : public common::AsyncData {
public:
    DecoderLoading() { autoRelease = true; }

    int32_t GetProgress() override { return 0; } // nobody asks
    void StartLoad() override {}
    void Execute() override { LoadFrameDecoder(); }
    bool IsFor(const void *) const override { return false; }
    common::SharedString GetName() const override { return common::SharedString("video decoder"); }
};

void Submit() {
    if (game::IAsyncLoader *loader = common::g_interfaces.asyncLoader) loader->Submit(new DecoderLoading);
}

} // namespace

void LoadDecoderAsBefore() {
    if (std::error_code ignored; fs::exists(GetMark(), ignored)) Submit();
}

void LoadDecoderSoon() {
    if (!std::exchange(s_isNeeded, true)) Submit();
}

void RememberDecoder() {
    std::error_code ignored;
    if (s_isNeeded)
        common::WriteWholeFile(GetMark(), "", 0);
    else
        fs::remove(GetMark(), ignored);
}

} // namespace kivo::media
