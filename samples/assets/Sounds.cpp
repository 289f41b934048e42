// Music for the evening, a fire, a step on grass, and crates that fall over.

#include "samples/assets/Forms.h"
#include "tests/support/SoundFiles.h"

#include <random>

namespace kivo::samples {

namespace {

using tests::NoteWave;
using tests::SoundLoop;
using tests::WavFile;

constexpr int kRate = 24000;

// Notes are in semitones from the A of 440 Hz. A bar has a bass note, a plucked chord, and a melody in quarter notes.
struct Bar {
    int bass, chord[3], melody[4];
};
constexpr int kRest = 99;
constexpr Bar kTune[] = {
    {-28, {-16, -9, -5}, {7, kRest, 3, 2}},      // F
    {-21, {-14, -9, -5}, {-2, kRest, kRest, 3}}, // C
    {-24, {-12, -9, -5}, {0, 3, 7, kRest}},      // A minor
    {-26, {-14, -10, -7}, {5, kRest, 2, kRest}}, // G
    {-28, {-16, -9, -5}, {7, 8, 7, 3}},           {-21, {-14, -9, -5}, {10, kRest, 7, kRest}},
    {-19, {-16, -12, -7}, {5, 3, 2, 0}}, // D minor
    {-26, {-14, -10, -7}, {2, kRest, -2, kRest}},
};

std::string Compose() {
    constexpr double kBeat = 0.62, kBar = 4 * kBeat;
    SoundLoop tune(std::size(kTune) * kBar);
    const auto pluck = [&](double start, double pan, int note, double level) {
        tune.Add(start, 3, pan, [=](double time) {
            const double strike = level * std::min(1.0, time / 0.003) * std::exp(-2.4 * time);
            return strike * (NoteWave(note, time) + 0.4 * std::exp(-4 * time) * NoteWave(note + 12, time) +
                             0.2 * std::exp(-9 * time) * NoteWave(note + 19, time));
        });
    };
    for (size_t bar = 0; bar < std::size(kTune); ++bar) {
        const auto &[bass, chord, melody] = kTune[bar];
        const double start = double(bar) * kBar;
        pluck(start, 0.5, bass + 12, 0.13);
        for (const int note : chord)
            tune.Add(start, 1.3 * kBar, 0.5, [=](double time) {
                return 0.022 * std::sin(std::numbers::pi * time / (1.3 * kBar)) *
                       (NoteWave(note + 12, time) + NoteWave(note + 12.06, time));
            });
        for (int eighth = 1; eighth < 8; ++eighth)
            pluck(start + eighth * kBeat / 2, 0.3, chord[eighth * 2 % 3] + 12, 0.05);
        for (int beat = 0; beat < 4; ++beat)
            if (melody[beat] != kRest) pluck(start + beat * kBeat, 0.65, melody[beat], 0.11);
    }
    return tune.Bytes(2);
}

// A low rustle, with a crackle now and then.
std::string Burn() {
    SoundLoop fire(6);
    std::minstd_rand dice(5);
    const auto roll = [&] { return double(dice() % 10000) / 10000; };
    double low = 0, lower = 0;
    for (int piece = 0; piece < 60; ++piece) // each fades in while the one before fades out
        fire.Add(piece * 0.1, 0.2, 0.5, [&](double time) {
            low += 0.12 * (2 * roll() - 1 - low);
            lower += 0.05 * (low - lower);
            return 1.1 * lower * (1 - std::abs(time / 0.1 - 1));
        });
    for (int crackle = 0; crackle < 70; ++crackle) {
        const double level = 0.5 * std::pow(roll(), 3) + 0.05, fall = 250 + 900 * roll();
        fire.Add(6 * roll(), 0.03, 0.5, [&](double time) { return level * std::exp(-fall * time) * (2 * roll() - 1); });
    }
    return fire.Bytes(1);
}

std::string Tread() {
    std::minstd_rand dice(3);
    double low = 0;
    const auto rustle = [&](double time, int) {
        low += 0.25 * (double(dice() % 2000) / 1000 - 1 - low);
        return std::min(time / 0.01, 1.0) *
               (0.5 * std::exp(-28 * time) * low + 0.25 * std::exp(-45 * time) * NoteWave(-31, time));
    };
    return WavFile::Of(0.2, rustle, 1, kRate).Bytes();
}

std::string Tumble() {
    std::minstd_rand dice(9);
    const auto knocks = [&](double time, int) {
        double level = 0;
        for (const auto &[start, note, loud] :
             {std::tuple{0.0, -26, 0.5}, {0.11, -21, 0.35}, {0.19, -24, 0.25}, {0.34, -19, 0.12}})
            if (const double since = time - start; since > 0)
                level += loud * std::exp(-26 * since) *
                         (NoteWave(note, since) + 0.5 * NoteWave(note + 15.4, since) +
                          0.4 * (double(dice() % 2000) / 1000 - 1) * std::exp(-60 * since));
        return level;
    };
    return WavFile::Of(0.7, knocks, 1, kRate).Bytes();
}

} // namespace

void AddSounds(Assets &assets) {
    const tests::EventProjectFile project{
        .name = "valley",
        .events = {{.path = "camp/fire", .source = "fire.wav", .isLooped = true, .is3D = true, .minDistance = 2.5f},
                   {.path = "camp/crates", .source = "crates.wav", .volume = 0.7f, .is3D = true, .minDistance = 4},
                   {.path = "hero/step", .source = "step.wav", .volume = 0.5f, .is3D = true, .minDistance = 3}},
        .cues = {{.name = "evening", .source = "evening.wav"}}};
    assets["sounds/valley.fev"] = project.Bytes();
    assets["sounds/evening.wav"] = Compose();
    assets["sounds/fire.wav"] = Burn();
    assets["sounds/crates.wav"] = Tumble();
    assets["sounds/step.wav"] = Tread();
}

} // namespace kivo::samples
