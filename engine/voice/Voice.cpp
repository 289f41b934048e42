#include "engine/voice/Voice.h"

#include "engine/audio/IAudio.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/voice/speech/VoiceRecognizers.h"

namespace kivo::voice {

Voice &Voice::Instance() {
    static Voice instance;
    return instance;
}

void Voice::Configure(const utils::XmlDoc &config) {
    config->GetAttributeString("voice", BaiduVoiceRecognizer::kSetting, baiduHost_, "");
    config->GetAttributeString("voice", OstrelVoiceRecognizer::kSetting, ostrelHost_, "");
}

IVoiceRecognizer *Voice::GetRecognizer(const char *name) {
    const std::string_view kind = name ? name : "";
    if (const auto known = recognizers_.find(kind); known != recognizers_.end()) return known->second.get();
    std::unique_ptr<IVoiceRecognizer> made;
    if (kind == "baidu") made = std::make_unique<BaiduVoiceRecognizer>(baiduHost_);
    if (kind == "ostrel") made = std::make_unique<OstrelVoiceRecognizer>(ostrelHost_);
    if (kind == "unknown") made = std::make_unique<BaseVoiceRecognizer>();
    return made ? recognizers_.emplace(kind, std::move(made)).first->second.get() : nullptr;
}

void Voice::Prerelease() {
    playbacks_.Close();
    audio_ = nullptr; // scripts still run for a while, and must not start anything that outlives the sound
}

bool Voice::StartRecording(const char *filename, const char *format, int channels, int sampleRate, float amplifier) {
    if (recording_) return false;
    recording_ = Recording::Start(audio_, filename, {format, channels, sampleRate, amplifier});
    return IsRecording();
}

void Voice::Update() {
    if (recording_) recording_->Update();
    for (const auto [state, voice] : playbacks_.TakeReports())
        if (playStateCallback) playStateCallback(state, voice);
}

int Voice::PlayVoice(const char *path, float volume) {
    return playbacks_.Play(path, volume, audio_ ? audio_->GetFModSystem() : nullptr);
}

} // namespace kivo::voice
