#include "engine/video/VideoLog.h"
#include "engine/video/ffmpeg/FFmpegDecoder.h"
#include "platform/Library.h"

namespace kivo::media {

static decltype(&CreateFFmpegDecoder) LoadFactory() {
    const platform::Library library = platform::LoadLibrary("kvffmpeg.dll");
    void *factory = library ? platform::FindSymbol(library, "CreateFFmpegDecoder") : nullptr;
    if (!factory) LogError("Can't load the video decoder: %s", platform::LibraryError().c_str());
    return reinterpret_cast<decltype(&CreateFFmpegDecoder)>(factory);
}

static decltype(&CreateFFmpegDecoder) GetFactory() {
    static const auto factory = LoadFactory();
    return factory;
}

void LoadFrameDecoder() { GetFactory(); }

std::unique_ptr<IFrameDecoder> CreateFrameDecoder(std::unique_ptr<IAudioPlayer> output, DecoderOptions options) {
    const auto create = GetFactory();
    return std::unique_ptr<IFrameDecoder>(create ? create(std::move(output), std::move(options), g_log) : nullptr);
}

} // namespace kivo::media
