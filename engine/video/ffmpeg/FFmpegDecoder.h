#pragma once

#include "engine/common/log/LibraryLog.h"
#include "engine/video/IFrameDecoder.h"

namespace kivo::media {

// The only function that libkvffmpeg.so exports. Used by CreateFrameDecoder. The caller owns the result. All decoders
// use the log that was passed with the first call.
extern "C" [[gnu::visibility("default")]] IFrameDecoder *
CreateFFmpegDecoder(std::unique_ptr<IAudioPlayer> output, DecoderOptions options, const common::LibraryLog &log);

} // namespace kivo::media
