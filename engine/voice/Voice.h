#pragma once

#include "engine/voice/IVoiceRecognizer.h"
#include "engine/voice/Playbacks.h"
#include "engine/voice/Recording.h"

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::voice {

// The voice service (docs/voice.md).
class Voice final : public IVoice {
public:
    static Voice &Instance();

    // Reads the addresses of the speech services, for recognizers that are created later.
    void Configure(const utils::XmlDoc &config);
    // `audio` must exist until Prerelease. Without it, nothing can be recorded or played.
    void SetAudio(audio::IAudio *audio) { audio_ = audio; }

    IVoiceRecognizer *GetRecognizer(const char *kind) override;
    void Prerelease() override;
    void ReleaseRecognizers() override { recognizers_.clear(); }

    bool StartRecording(const char *filename, const char *format, int channels, int sampleRate,
                        float amplifier) override;
    void StopRecording() override { recording_.reset(); }
    bool IsRecording() const override { return recording_ != nullptr; }
    void Update() override;

    int PlayVoice(const char *path, float volume) override;
    void StopVoice(int voice) override { playbacks_.Stop(voice); }
    PlayStateCallback GetPlayStateCallback() const override { return playStateCallback; }

    // This service does not convert files.
    void ConvertVoiceAsync(const std::string & /*from*/, const std::string & /*to*/) {}
    void ConvertVoiceSync(const std::string & /*from*/, const std::string & /*to*/) {}
    void WaitAllConvertTasks() {}

    PlayStateCallback playStateCallback = nullptr; // set by the script module

private:
    audio::IAudio *audio_ = nullptr;
    std::string baiduHost_, ostrelHost_;
    std::map<std::string, std::unique_ptr<IVoiceRecognizer>, std::less<>> recognizers_;
    std::unique_ptr<Recording> recording_;
    Playbacks playbacks_;
};

} // namespace kivo::voice
