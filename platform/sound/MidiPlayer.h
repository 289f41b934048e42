#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace platform::sound {

// Plays a Standard MIDI file on the system's General MIDI instruments: stereo, 48,000 Hz. Their library is loaded with
// the first player, and the instruments with its first Read. One thread at a time.
class MidiPlayer {
public:
    static constexpr int kRate = 48000, kChannels = 2;
    static constexpr size_t kLargestFile = 1 << 20;

    // Null when nothing would be heard. A loop ends with the last event, and what rings then rings on into the next
    // round; else all of it dies away.
    static std::unique_ptr<MidiPlayer> Open(std::string file, bool isLooped);
    ~MidiPlayer();

    uint64_t GetFrameCount() const; // up to the last event
    // The frames that came; fewer than asked for at the end.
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
