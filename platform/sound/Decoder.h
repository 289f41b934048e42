#pragma once

#include "platform/sound/File.h"
#include "platform/sound/Samples.h"

struct sf_private_tag;

namespace platform::sound {

// Makes samples of a WAV, Ogg Vorbis, FLAC or MP3 file, with the channels that the mixer wants. One thread at a time.
class Decoder {
public:
    Decoder(const FileCallbacks &callbacks, bool is3D) : file_(callbacks), is3D_(is3D) {}
    ~Decoder();

    // Once.
    Result Open(const FileSlice &slice, bool isStreamed);
    const Format &GetFormat() const { return format_; } // the file's
    int GetMixedChannels() const { return MixedChannels(is3D_); }
    // As the header tells it, which may lie.
    uint64_t GetFrameCount() const { return frameCount_; }

    // The samples that came; fewer than there is room for at the end, or where the file is broken.
    size_t Read(std::span<int16_t> samples);
    bool Rewind();

private:
    File file_;
    const bool is3D_;
    sf_private_tag *codec_ = nullptr;
    Format format_;
    uint64_t frameCount_ = 0;
};

} // namespace platform::sound
