#include "engine/voice/Playbacks.h"

#include "engine/common/log/LogPrint.h"
#include "engine/voice/VoiceFile.h"
#include "platform/Worker.h"
#include "platform/sound/System.h"

#include <condition_variable>

namespace kivo::voice {

namespace sound = platform::sound;

class Playbacks::Playback {
public:
    Playback(Playbacks &owner, int voice, sound::System *system) : owner_(owner), voice_(voice), system_(system) {}

    bool Start(std::string path, float volume) {
        return worker_.Start([this, path = std::move(path), volume](std::stop_token abort) {
            const std::stop_callback stopToo(abort, [this] { Stop(); });
            if (sound::SoundPtr sound = Load(path, volume, abort)) Play(std::move(sound));
            owner_.ReportState(kPlayEnded, voice_);
        });
    }
    void Stop() {
        std::lock_guard lock(mutex_);
        isStopped_ = true;
        wake_.notify_one();
    }
    void Abort() { worker_.RequestStop(); }

private:
    sound::SoundPtr Load(const std::string &path, float volume, std::stop_token abort) const {
        const std::string file = FetchVoice(path, abort);
        if (file.empty() && !abort.stop_requested()) common::LogError("Failed to open voice file %s", path.c_str());
        const VoiceSamples voice = DecodeVoice(file, volume, abort);
        if (!file.empty() && !voice.rate) common::LogError("Voice file %s is neither AMR nor AMR-WB", path.c_str());
        sound::SoundPtr sound;
        if (system_ && !abort.stop_requested())
            system_->CreateSound(std::as_bytes(std::span(voice.samples)), {voice.rate, 1}, sound);
        return sound;
    }

    void Play(sound::SoundPtr sound) {
        using std::chrono::milliseconds;
        const milliseconds length(sound->GetLength());
        sound::Channel channel;
        const sound::Result result = system_->PlaySound(std::move(sound), {.isPaused = IsStoppedWithin({})}, channel);
        if (result != sound::Result::Ok) return common::LogError("Error Play Voice %s", ErrorText(result));
        owner_.ReportState(kPlayPlaying, voice_);

        // The mixer has its own clock, and may have been suspended. So wait for it, or the end of the message could be
        // cut off.
        bool isStopped = IsStoppedWithin(length);
        while (!isStopped && channel.IsPlaying()) isStopped = IsStoppedWithin(milliseconds(10));
        channel.Stop();
        if (isStopped) owner_.ReportState(kPlayStopped, voice_);
    }

    bool IsStoppedWithin(std::chrono::milliseconds time) {
        std::unique_lock lock(mutex_);
        return wake_.wait_for(lock, time, [&] { return isStopped_; });
    }

    Playbacks &owner_;
    const int voice_;
    sound::System *const system_;
    std::mutex mutex_;
    std::condition_variable wake_;
    bool isStopped_ = false;
    platform::Worker worker_; // last member, so that it ends first
};

Playbacks::Playbacks() = default;
Playbacks::~Playbacks() { Close(); }

int Playbacks::Play(std::string path, float volume, sound::System *system) {
    const int voice = ++lastVoice_;
    ReportState(kPlayStarted, voice);
    auto playback = std::make_unique<Playback>(*this, voice, system);
    if (!isClosed_ && playback->Start(std::move(path), volume))
        running_[voice] = std::move(playback);
    else
        ReportState(kPlayEnded, voice);
    return voice;
}

void Playbacks::Stop(int voice) {
    if (const auto found = running_.find(voice); found != running_.end()) found->second->Stop();
}

void Playbacks::ReportState(PlayState state, int voice) {
    std::lock_guard lock(reportMutex_);
    reports_.push_back({state, voice});
}

std::vector<Playbacks::Report> Playbacks::TakeReports() {
    std::vector<Report> reports;
    {
        std::lock_guard lock(reportMutex_);
        reports.swap(reports_);
    }
    // A thread ends right after this report.
    for (const Report &report : reports)
        if (report.state == kPlayEnded) running_.erase(report.voice);
    return reports;
}

void Playbacks::Close() {
    isClosed_ = true;
    for (const auto &[voice, playback] : running_) playback->Abort();
    running_.clear();
}

} // namespace kivo::voice
