// The yard's music, a music box over soft chords, and a bee.

#include "tests/game/props/Assets.h"
#include "tests/support/SoundFiles.h"

namespace kivo::props {

namespace {

using tests::WavFile;

constexpr int kRate = 24000;
constexpr double kTurn = 2 * std::numbers::pi;

// In seconds. Notes count in semitones from the A of 440 Hz.
constexpr double kBeat = 0.4, kBar = 8 * kBeat;
constexpr int kChords[][4] = {{-21, -5, -2, 3}, {-24, -5, 0, 3}, {-28, -4, 0, 3}, {-26, -7, -2, 2}}; // C, Am, F, G
constexpr int kPattern[] = {1, 2, 3, 2, 3, 1, 3, 2}; // of the chord's notes
constexpr double kRound = std::size(kChords) * kBar;

double Wave(double note, double time) { return std::sin(kTurn * 440 * std::exp2(note / 12) * time); }

// The round, as two channels. What rings beyond its end rings into its start, so the loop has no seam.
class Score {
public:
    // pan: 0 left, 1 right.
    void Add(double start, double seconds, double pan, auto voice) {
        for (int frame = 0; frame < seconds * kRate; ++frame) {
            const size_t at = (size_t(start * kRate) + frame) * 2 % levels_.size();
            const double level = voice(double(frame) / kRate);
            levels_[at] += level * std::sqrt(1 - pan);
            levels_[at + 1] += level * std::sqrt(pan);
        }
    }
    WavFile Render() const {
        return WavFile::Of(
            kRound, [at = levels_.begin()](double, int) mutable { return *at++; }, 2, kRate);
    }

private:
    std::vector<double> levels_ = std::vector<double>(2 * size_t(std::lround(kRound * kRate)));
};

WavFile Compose() {
    Score score;
    for (size_t bar = 0; bar < std::size(kChords); ++bar) {
        const int(&chord)[4] = kChords[bar];
        for (int i = 0; i < 4; ++i)
            score.Add(bar * kBar, 1.25 * kBar, 0.5, [&](double time) {
                const double swell = std::sin(kTurn / 2 * time / (1.25 * kBar));
                return (i == 0 ? 0.14 : 0.05) * swell * Wave(chord[i], time);
            });
        for (size_t beat = 0; beat < std::size(kPattern); ++beat)
            score.Add(bar * kBar + beat * kBeat, 2.5, 0.25 * kPattern[beat], [&](double time) {
                const int note = chord[kPattern[beat]] + 12;
                const double strike = std::min(1.0, time / 0.004) * std::exp(-3 * time) * (beat % 4 ? 0.11 : 0.16);
                return strike * (Wave(note, time) + 0.3 * std::exp(-9 * time) * Wave(note + 24, time));
            });
    }
    return score.Render();
}

// Every wave in it fits the two seconds a whole number of times.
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
        .cues = {{.name = "yard", .source = bank.Add(Compose().Bytes())}}};
    assets["sounds/yard.fev"] = project.Bytes();
    assets["sounds/" + bank.name] = bank.bytes;
    assets["sounds/bee.wav"] = Buzz().Bytes();
}

} // namespace kivo::props
