#pragma once

#include "engine/common/log/LibraryLog.h"
#include "engine/video/IFrameDecoder.h"

namespace kivo::media {

// The one export of libkvffmpeg.so, for CreateFrameDecoder. The caller owns the result. All decoders write to the log
// that came with the first.
extern "C" [[gnu::visibility("default")]] IFrameDecoder *
CreateFFmpegDecoder(std::unique_ptr<IAudioPlayer> output, DecoderOptions options, const common::LibraryLog &log);

} // namespace kivo::media
