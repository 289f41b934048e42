#pragma once

#include "platform/sound/File.h"
#include "platform/sound/MidiPlayer.h"
#include "platform/sound/Samples.h"

struct sf_private_tag;

namespace platform::sound {

// Decodes a WAV, Ogg Vorbis, FLAC, MP3 or MIDI file into samples with as many channels as the mixer needs. One thread
// at a time.
class Decoder {
public:
    Decoder(const FileCallbacks &callbacks, bool is3D, bool isLooped)
        : file_(callbacks), is3D_(is3D), isLooped_(isLooped) {}
    ~Decoder();

    // Call only once.
    Result Open(const FileSlice &slice, bool isStreamed);
    const Format &GetFormat() const { return format_; } // the file's
    int GetMixedChannels() const { return MixedChannels(is3D_); }
    // According to the header, which may be wrong.
    uint64_t GetFrameCount() const { return frameCount_; }
    // MIDI files are always streamed, because they have many samples, which take long to render.
    bool IsMidi() const { return midi_ != nullptr; }

    // Returns the number of samples read. That is less than requested at the end, or if the file is damaged.
    size_t Read(std::span<int16_t> samples);
    bool Rewind();

private:
    Result OpenMidi();
    size_t ReadFrames(float *frames, size_t count);

    File file_;
    const bool is3D_, isLooped_;
    std::unique_ptr<MidiPlayer> midi_; // for MIDI; otherwise codec_ is used
    sf_private_tag *codec_ = nullptr;
    Format format_;
    uint64_t frameCount_ = 0;
};

} // namespace platform::sound
