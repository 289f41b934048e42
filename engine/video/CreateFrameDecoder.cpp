#include "engine/video/VideoLog.h"
#include "engine/video/ffmpeg/FFmpegDecoder.h"
#include "platform/Library.h"

#include <filesystem>

namespace kivo::media {

// It lies beside the platform layer, wherever the program lies.
static decltype(&CreateFFmpegDecoder) LoadFactory() {
    const std::filesystem::path layer = platform::LibraryPathOf(reinterpret_cast<const void *>(&platform::LoadLibrary));
    const platform::Library library = platform::LoadLibrary(layer.parent_path() / "kvffmpeg.dll");
    void *factory = library ? platform::FindSymbol(library, "CreateFFmpegDecoder") : nullptr;
    if (!factory) LogError("Can't load the video decoder: %s", platform::LibraryError().c_str());
    return reinterpret_cast<decltype(&CreateFFmpegDecoder)>(factory);
}

std::unique_ptr<IFrameDecoder> CreateFrameDecoder(std::unique_ptr<IAudioPlayer> output, DecoderOptions options) {
    static const auto create = LoadFactory();
    return std::unique_ptr<IFrameDecoder>(create ? create(std::move(output), std::move(options), g_log) : nullptr);
}

} // namespace kivo::media
