#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace platform::sound {

// Plays a Standard MIDI file with the system's General MIDI instruments, in stereo at 48,000 Hz. The synthesizer's
// library is loaded with the first player, and the instruments by the player's first Read. One thread at a time.
class MidiPlayer {
public:
    static constexpr int kRate = 48000, kChannels = 2;
    static constexpr size_t kMaxFileSize = 1 << 20;

    // Returns null if nothing would be heard. A loop ends with the last event, and notes that still sound continue into
    // the next pass. Otherwise, they fade out after the last event.
    static std::unique_ptr<MidiPlayer> Open(std::string file, bool isLooped);
    ~MidiPlayer();

    uint64_t GetFrameCount() const; // up to the last event
    // Returns the number of frames read, which is less than `count` at the end.
    size_t Read(float *frames, size_t count);
    void Rewind();

private:
    class Synth;

    MidiPlayer(std::string file, uint64_t frameCount, bool isLooped);

    const std::string file_;
    const uint64_t frameCount_, lastFrame_;
    uint64_t position_ = 0;
    std::unique_ptr<Synth> synth_;
};

} // namespace platform::sound
