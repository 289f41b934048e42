#pragma once

#include "engine/common/ByteWriter.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <sstream>
#include <vector>

// Writes WAV and MIDI files, banks and event projects.
namespace kivo::tests {

struct WavFile {
    int rate = 48000;
    int channels = 1;
    std::vector<int16_t> samples; // interleaved channels

    // `wave(seconds, channel)` returns values from -1 to 1.
    static WavFile Of(double seconds, auto wave, int channels = 1, int rate = 48000) {
        WavFile file{rate, channels};
        for (long frame = 0, count = std::lround(seconds * rate); frame < count; ++frame)
            for (int channel = 0; channel < channels; ++channel) {
                const double value = wave(double(frame) / rate, channel);
                file.samples.push_back(int16_t(std::lround(std::clamp(value * 32768, -32768.0, 32767.0))));
            }
        return file;
    }
    // If the tone has a whole number of periods, its last sample is 0. That matters because the mixer may hold the last
    // sample for a while.
    static WavFile Tone(double frequency, double seconds, double level = 0.5, int rate = 48000) {
        const auto wave = [=](double time, int) {
            return level * std::sin(2 * std::numbers::pi * frequency * (time + 1.0 / rate));
        };
        return Of(seconds, wave, 1, rate);
    }

    std::string Data() const {
        common::ByteWriter out;
        for (int16_t sample : samples) out.Write<int16_t>(sample);
        return out.Take();
    }
    std::string Bytes() const {
        const std::string data = Data();
        common::ByteWriter out;
        out.WriteText("RIFF");
        out.Write<uint32_t>(uint32_t(36 + data.size()));
        out.WriteText("WAVEfmt ");
        out.Write<uint32_t>(16);
        out.Write<uint16_t>(1); // PCM
        out.Write<uint16_t>(uint16_t(channels));
        out.Write<uint32_t>(rate);
        out.Write<uint32_t>(rate * channels * 2);
        out.Write<uint16_t>(uint16_t(channels * 2));
        out.Write<uint16_t>(16);
        out.WriteText("data");
        out.Write<uint32_t>(uint32_t(data.size()));
        return out.Take() + data;
    }
};

// Sine wave of a note. Notes are counted in semitones from A4 (440 Hz).
inline double NoteWave(double note, double time) {
    return std::sin(2 * std::numbers::pi * 440 * std::exp2(note / 12) * time);
}

// A stereo loop without a seam: what sounds beyond the end continues at the start.
class SoundLoop {
public:
    explicit SoundLoop(double seconds, int rate = 24000)
        : rate_(rate), levels_(2 * size_t(std::lround(seconds * rate))) {}

    // Adds a sound. `voice(t)` returns its level `t` seconds after `start`. pan: 0 left, 1 right.
    void Add(double start, double seconds, double pan, auto voice) {
        for (int frame = 0; frame < seconds * rate_; ++frame) {
            const size_t at = (size_t(start * rate_) + size_t(frame)) * 2 % levels_.size();
            const double level = voice(double(frame) / rate_);
            levels_[at] += level * std::sqrt(1 - pan);
            levels_[at + 1] += level * std::sqrt(pan);
        }
    }
    // With one channel, returns the left one only.
    std::string Bytes(int channels) const {
        const auto level = [this](double time, int channel) {
            return levels_[2 * size_t(std::lround(time * rate_)) + size_t(channel)];
        };
        return WavFile::Of(double(levels_.size()) / 2 / rate_, level, channels, rate_).Bytes();
    }

private:
    int rate_;
    std::vector<double> levels_;
};

// A Standard MIDI file with one note, shorter than 8 s. Instrument (General MIDI) and note are counted from 0.
inline std::string MidiNote(int instrument, int note, double seconds) {
    const auto ticks = uint32_t(seconds * 2000); // 1000 ticks per quarter note, two quarter notes per second
    common::ByteWriter track(common::ByteOrder::Big);
    for (const int byte : {0x00, 0xC0, instrument, 0x00, 0x90, note, 0x7F}) track.Write<uint8_t>(uint8_t(byte));
    track.Write<uint16_t>(uint16_t((ticks >> 7 | 0x80) << 8 | (ticks & 0x7F)));
    for (const int byte : {0x80, note, 0x00, 0x00, 0xFF, 0x2F, 0x00}) track.Write<uint8_t>(uint8_t(byte));

    common::ByteWriter out(common::ByteOrder::Big);
    out.WriteText("MThd");
    out.Write<uint32_t>(6);
    for (const int field : {0, 1, 1000}) out.Write<uint16_t>(uint16_t(field)); // format, tracks, ticks
    out.WriteText("MTrk");
    out.Write<uint32_t>(uint32_t(track.Size()));
    return out.Take() + track.Take();
}

// The file, or the part of a bank file, that an event or a cue plays.
struct SoundSource {
    SoundSource(std::string file, size_t offset = 0, size_t size = 0)
        : file(std::move(file)), offset(offset), size(size) {}
    SoundSource(const char *file) : file(file) {}

    std::string file;
    size_t offset = 0, size = 0;
};

// A bank: sound files, one after the other.
struct BankFile {
    SoundSource Add(const std::string &soundFile) {
        bytes += soundFile;
        return {name, bytes.size() - soundFile.size(), soundFile.size()};
    }

    std::string name; // relative to the project's folder
    std::string bytes;
};

struct EventProjectFile {
    struct Parameter {
        std::string name;
        std::string drives; // "Volume", "Pitch" or empty
        float min = 0, max = 1, value = 1;
    };
    struct Event {
        std::string path; // "group/.../event"
        SoundSource source;
        float volume = 1;
        bool isLooped = false, is3D = false;
        float minDistance = 1, maxDistance = 10000;
        int priority = 128;
        std::string category = "Master";
        std::vector<Parameter> parameters;
    };
    struct Cue {
        std::string name;
        SoundSource source;
        float volume = 1;
        bool isLooped = true;
        std::vector<Parameter> parameters;
    };
    struct Reverb {
        std::string name;
        int preset;
    };

    std::string name;
    std::vector<Event> events;
    std::vector<Cue> cues;
    std::vector<Reverb> reverbs;

    std::string Bytes() const {
        std::ostringstream out;
        out << std::boolalpha << "<EventProject Name='" << name << "'>\n";
        for (const Event &event : events) WriteEvent(out, event, event.path);
        for (const Cue &cue : cues) {
            out << "<Cue Name='" << cue.name << "'";
            WriteClip(out, cue);
            out << "</Cue>\n";
        }
        for (const Reverb &reverb : reverbs)
            out << "<Reverb Name='" << reverb.name << "' Preset='" << reverb.preset << "'/>\n";
        out << "</EventProject>\n";
        return out.str();
    }

private:
    static void WriteEvent(std::ostream &out, const Event &event, std::string_view path) {
        if (const size_t slash = path.find('/'); slash != path.npos) {
            out << "<Group Name='" << path.substr(0, slash) << "'>\n";
            WriteEvent(out, event, path.substr(slash + 1));
            out << "</Group>\n";
            return;
        }
        out << "<Event Name='" << path << "' Is3D='" << event.is3D << "' MinDistance='" << event.minDistance
            << "' MaxDistance='" << event.maxDistance << "' Priority='" << event.priority << "' Category='"
            << event.category << "'";
        WriteClip(out, event);
        out << "</Event>\n";
    }
    static void WriteClip(std::ostream &out, const auto &clip) {
        out << " File='" << clip.source.file << "' Offset='" << clip.source.offset << "' Size='" << clip.source.size
            << "' Volume='" << clip.volume << "' Loop='" << clip.isLooped << "'>";
        for (const Parameter &parameter : clip.parameters)
            out << "<Parameter Name='" << parameter.name << "' Min='" << parameter.min << "' Max='" << parameter.max
                << "' Value='" << parameter.value << "' Drives='" << parameter.drives << "'/>";
    }
};

} // namespace kivo::tests
