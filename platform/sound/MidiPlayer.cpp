#include "platform/sound/MidiPlayer.h"

#include "platform/LazyFunction.h"

#include <fluidsynth.h>

#include <algorithm>

namespace platform::sound {

#define KIVO_FLUID(name) static constinit LazyFunction<decltype(::name)> name("libfluidsynth.so.3", #name)
KIVO_FLUID(delete_fluid_player);
KIVO_FLUID(delete_fluid_settings);
KIVO_FLUID(delete_fluid_synth);
KIVO_FLUID(fluid_is_soundfont);
KIVO_FLUID(fluid_player_add_mem);
KIVO_FLUID(fluid_player_get_current_tick);
KIVO_FLUID(fluid_player_get_status);
KIVO_FLUID(fluid_player_get_total_ticks);
KIVO_FLUID(fluid_player_play);
KIVO_FLUID(fluid_player_set_playback_callback);
KIVO_FLUID(fluid_set_log_function);
KIVO_FLUID(fluid_settings_copystr);
KIVO_FLUID(fluid_settings_setint);
KIVO_FLUID(fluid_settings_setnum);
KIVO_FLUID(fluid_settings_setstr);
KIVO_FLUID(fluid_synth_all_notes_off);
KIVO_FLUID(fluid_synth_sfload);
KIVO_FLUID(fluid_synth_write_float);
KIVO_FLUID(new_fluid_player);
KIVO_FLUID(new_fluid_settings);
KIVO_FLUID(new_fluid_synth);
#undef KIVO_FLUID

namespace {

constexpr int kBlockFrames = 64;      // the library looks for new events once per block
constexpr int kMeasuringRate = 24000; // Hz; a block is 3 ms
constexpr uint64_t kLongest = 1800;   // seconds; what is longer ends there
constexpr uint64_t kMaxTail = 10;     // seconds; some notes are never released

} // namespace

// A synthesizer, and the player that reads the file for it.
class MidiPlayer::Synth {
public:
    Synth(int rate, bool hasEffects) : settings_(new_fluid_settings()) {
        [[maybe_unused]] static const bool isQuiet = [] { // otherwise it writes to standard error
            for (int level = 0; level < LAST_LOG_LEVEL; ++level) fluid_set_log_function(level, nullptr, nullptr);
            return true;
        }();
        fluid_settings_setnum(settings_, "synth.sample-rate", rate);
        fluid_settings_setnum(settings_, "synth.gain", 0.5); // many instruments together stay below the limit
        fluid_settings_setint(settings_, "synth.reverb.active", hasEffects);
        fluid_settings_setint(settings_, "synth.chorus.active", hasEffects);
        fluid_settings_setstr(settings_, "player.timing-source", "sample");
        fluid_settings_setint(settings_, "player.reset-synth", 0);
        fluid_settings_setint(settings_, "synth.lock-memory", 0);
        fluid_settings_setint(settings_, "synth.dynamic-sample-loading", 1); // only the instruments that play
        synth_ = new_fluid_synth(settings_);
    }
    ~Synth() {
        if (player_) delete_fluid_player(player_);
        delete_fluid_synth(synth_);
        delete_fluid_settings(settings_);
    }
    Synth(const Synth &) = delete;
    Synth &operator=(const Synth &) = delete;

    std::string GetInstruments() const {
        char path[4096] = "";
        fluid_settings_copystr(settings_, "synth.default-soundfont", path, sizeof path);
        return path;
    }
    void LoadInstruments() { fluid_synth_sfload(synth_, GetInstruments().c_str(), 1); }

    // Starts the file from the beginning. Notes that still sound are released, and fade out.
    void Begin(const std::string &file) {
        if (player_) delete_fluid_player(player_);
        fluid_synth_all_notes_off(synth_, -1);
        player_ = new_fluid_player(synth_);
        fluid_player_add_mem(player_, file.data(), file.size());
        fluid_player_play(player_);
    }
    bool IsPlaying() const { return fluid_player_get_status(player_) == FLUID_PLAYER_PLAYING; }
    void Render(float *frames, int count) { fluid_synth_write_float(synth_, count, frames, 0, 2, frames, 1, 2); }

    // Returns the length, for which it runs through the file silently. 0 if there is no music, or if it has no length.
    uint64_t MeasureFrames(const std::string &file) {
        Begin(file);
        fluid_player_set_playback_callback(
            player_, [](void *, fluid_midi_event_t *) { return int(FLUID_OK); }, nullptr);
        float ignored[kBlockFrames * kChannels];
        Render(ignored, kBlockFrames); // this reads the file
        // Call this only once, because FluidSynth goes through all events for it.
        const int lastTick = fluid_player_get_total_ticks(player_);
        uint64_t frames = 0;
        for (; IsPlaying() && fluid_player_get_current_tick(player_) < lastTick && frames < kLongest * kMeasuringRate;
             frames += kBlockFrames)
            Render(ignored, kBlockFrames);
        return frames * kRate / kMeasuringRate;
    }

private:
    fluid_settings_t *const settings_;
    fluid_synth_t *synth_;
    fluid_player_t *player_ = nullptr;
};

std::unique_ptr<MidiPlayer> MidiPlayer::Open(std::string file, bool isLooped) {
    Synth silent(kMeasuringRate, false);
    const uint64_t frameCount = silent.MeasureFrames(file);
    if (frameCount == 0 || !fluid_is_soundfont(silent.GetInstruments().c_str())) return nullptr;
    return std::unique_ptr<MidiPlayer>(new MidiPlayer(std::move(file), frameCount, isLooped));
}

MidiPlayer::MidiPlayer(std::string file, uint64_t frameCount, bool isLooped)
    : file_(std::move(file)), frameCount_(frameCount), lastFrame_(frameCount + (isLooped ? 0 : kMaxTail * kRate)) {}

MidiPlayer::~MidiPlayer() = default;

uint64_t MidiPlayer::GetFrameCount() const { return frameCount_; }

size_t MidiPlayer::Read(float *frames, size_t count) {
    if (!synth_) {
        synth_ = std::make_unique<Synth>(kRate, true);
        synth_->LoadInstruments();
        synth_->Begin(file_);
    }
    size_t done = 0;
    while (done < count && position_ < lastFrame_ && synth_->IsPlaying()) {
        const auto step = size_t(std::min<uint64_t>({kBlockFrames, count - done, lastFrame_ - position_}));
        synth_->Render(&frames[done * kChannels], int(step));
        done += step;
        position_ += step;
    }
    return done;
}

void MidiPlayer::Rewind() {
    position_ = 0;
    if (synth_) synth_->Begin(file_);
}

} // namespace platform::sound
