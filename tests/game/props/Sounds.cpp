// The music of the yard (a music box over soft chords), and a bee.

#include "tests/game/props/Assets.h"
#include "tests/support/SoundFiles.h"

namespace kivo::props {

namespace {

using tests::NoteWave;
using tests::SoundLoop;
using tests::WavFile;

constexpr int kRate = 24000;
constexpr double kTurn = 2 * std::numbers::pi;

// In seconds. Notes are counted in semitones from A4 (440 Hz).
constexpr double kBeat = 0.4, kBar = 8 * kBeat;
constexpr int kChords[][4] = {{-21, -5, -2, 3}, {-24, -5, 0, 3}, {-28, -4, 0, 3}, {-26, -7, -2, 2}}; // C, Am, F, G
constexpr int kPattern[] = {1, 2, 3, 2, 3, 1, 3, 2}; // indices of the chord's notes

std::string Compose() {
    SoundLoop score(std::size(kChords) * kBar);
    for (size_t bar = 0; bar < std::size(kChords); ++bar) {
        const int(&chord)[4] = kChords[bar];
        for (int i = 0; i < 4; ++i)
            score.Add(bar * kBar, 1.25 * kBar, 0.5, [&](double time) {
                const double swell = std::sin(kTurn / 2 * time / (1.25 * kBar));
                return (i == 0 ? 0.14 : 0.05) * swell * NoteWave(chord[i], time);
            });
        for (size_t beat = 0; beat < std::size(kPattern); ++beat)
            score.Add(bar * kBar + beat * kBeat, 2.5, 0.25 * kPattern[beat], [&](double time) {
                const int note = chord[kPattern[beat]] + 12;
                const double strike = std::min(1.0, time / 0.004) * std::exp(-3 * time) * (beat % 4 ? 0.11 : 0.16);
                return strike * (NoteWave(note, time) + 0.3 * std::exp(-9 * time) * NoteWave(note + 24, time));
            });
    }
    return score.Bytes(2);
}

// Two seconds contain a whole number of periods of each wave, so the loop has no seam.
WavFile Buzz() {
    auto wings = [](double time, int) {
        const double phase = kTurn * 190 * time + 4 * std::sin(kTurn * 1.5 * time) + 0.6 * std::sin(kTurn * 7 * time);
        double level = 0;
        for (int overtone = 1; overtone <= 9; ++overtone) level += std::sin(overtone * phase) / std::pow(overtone, 1.3);
        return level * (0.25 + 0.05 * std::sin(kTurn * 0.5 * time));
    };
    return WavFile::Of(2, wings, 1, kRate);
}

} // namespace

void AddSounds(Assets &assets) {
    tests::BankFile bank{"music.fsb"};
    const tests::EventProjectFile project{
        .name = "yard",
        .events = {{.path = "air/bee", .source = "bee.wav", .volume = 0.7f, .isLooped = true, .is3D = true}},
        .cues = {{.name = "yard", .source = bank.Add(Compose())}}};
    assets["sounds/yard.fev"] = project.Bytes();
    assets["sounds/" + bank.name] = bank.bytes;
    assets["sounds/bee.wav"] = Buzz().Bytes();
}

} // namespace kivo::props
