#pragma once

#include "platform/sound/File.h"
#include "platform/sound/MidiPlayer.h"
#include "platform/sound/Samples.h"

struct sf_private_tag;

namespace platform::sound {

// Makes samples of a WAV, Ogg Vorbis, FLAC, MP3 or MIDI file, with the channels that the mixer wants. One thread at a
// time.
class Decoder {
public:
    Decoder(const FileCallbacks &callbacks, bool is3D, bool isLooped)
        : file_(callbacks), is3D_(is3D), isLooped_(isLooped) {}
    ~Decoder();

    // Once.
    Result Open(const FileSlice &slice, bool isStreamed);
    const Format &GetFormat() const { return format_; } // the file's
    int GetMixedChannels() const { return MixedChannels(is3D_); }
    // As the header tells it, which may lie.
    uint64_t GetFrameCount() const { return frameCount_; }
    // It is always streamed: its samples are many, and take long to make.
    bool IsMidi() const { return midi_ != nullptr; }

    // The samples that came; fewer than there is room for at the end, or where the file is broken.
    size_t Read(std::span<int16_t> samples);
    bool Rewind();

private:
    Result OpenMidi();
    size_t ReadFrames(float *frames, size_t count);

    File file_;
    const bool is3D_, isLooped_;
    std::unique_ptr<MidiPlayer> midi_; // or the next
    sf_private_tag *codec_ = nullptr;
    Format format_;
    uint64_t frameCount_ = 0;
};

} // namespace platform::sound
