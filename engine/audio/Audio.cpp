#include "engine/audio/Audio.h"

#include "engine/audio/CueMusic.h"
#include "engine/audio/EventProject.h"
#include "engine/audio/FileRecords.h"
#include "engine/audio/Reverb.h"
#include "engine/audio/Sound.h"
#include "engine/audio/record/VoiceRecorder.h"
#include "engine/common/log/LogPrint.h"
#include "engine/utils/IUtils.h"

namespace kivo::audio {

using common::LogError;
using common::LogPrint;

static constexpr int kSuspendedUpdates = 20;
static constexpr int kReportLevel = 0x20000; // not removed by any log filter

Audio &Audio::Instance() {
    static Audio instance;
    return instance;
}

Audio::Audio(bool hasOutput) : hasOutput_(hasOutput) {}
Audio::~Audio() { Release(); }

bool Audio::Init(int maxSounds) {
    if (system_) return true;
    channelBudget_ = maxSounds;
    if (Start()) return isInitialized_ = true;
    Release();
    LogError("Audio::Init - failed!");
    return false;
}

bool Audio::Start() {
    const sound::SystemSetup setup{.channelCount = channelBudget_, .files = kFileCallbacks, .hasOutput = hasOutput_};
    if (!Succeeds("Audio::Init", sound::System::Create(setup, system_))) return false;
    uint32_t bufferLength = 0;
    int bufferCount = 0;
    system_->GetBufferSize(bufferLength, bufferCount);
    LogPrint(kNoteLevel, "Audio::Init - getDSPBufferSize: buffer_length = %u, num_buffers = %d", bufferLength,
             bufferCount);
    LogPrint(kNoteLevel, "Init audio system, FMOD version %08x.", sound::System::GetVersion());

    events_ = std::make_unique<sound::EventSystem>(*system_);
    mainGroup_ = &system_->CreateChannelGroup(nullptr, true);
    for (sound::ChannelGroup *&group : typeGroups_) group = &system_->CreateChannelGroup(mainGroup_, true);
    if (isMute_) ApplyMute(true);

    if (utils::IUtils *utils = common::g_interfaces.utils) frameTimer_ = utils->CreateFrameTimer();
    return frameTimer_ != nullptr;
}

void Audio::Update() {
    const auto lock = Lock();
    if (!system_) return;
    if (mixerCountdown_ > 0 && --mixerCountdown_ == 0) system_->SetSuspended(false);
    eventHistory_.BeginFrame();
    system_->Update();
    for (const auto &[key, project] : projects_) project->Update(system_->GetListener().position);
    system_->EndFrame();
}

void Audio::EndFrame() {
    const auto lock = Lock();
    StopUnusedCues();
    if (system_) system_->EndFrame();
}

void Audio::Prerelease() {
    std::vector<AudioEvent::EndEvent> unposted; // deleted at the end of this function, because this may run script code
    for (const auto &[key, project] : projects_)
        for (const auto &event : project->GetEvents()) {
            event->GetScriptLink().Detach();
            unposted.push_back(event->TakeEndEvent());
        }
    frameTimer_.reset();
}

void Audio::Release() {
    ownCues_.clear();
    cues_.clear();
    projects_.clear();
    // Sounds that are still in use belong to their owners, but are silent from now on.
    for (Sound *sound : liveSounds_) sound->Stop();
    for (const auto &[key, data] : soundData_) data->sound.reset();
    decoded_.clear();
    mainGroup_ = nullptr;
    typeGroups_ = {};
    events_.reset();
    system_.reset();
}

bool Audio::CanStartEvent(int priority) const { return system_ && system_->HasChannelFor(priority); }

sound::ChannelGroup *Audio::GetGroupByType(GroupType type) const {
    if (uint32_t(type) < typeGroups_.size()) return typeGroups_[size_t(type)];
    LogPrint(kNoteLevel, "Can't find group: (ID) %d", int(type));
    return nullptr;
}

sound::ChannelGroup *Audio::FindCategory(const char *where, const char *name) const {
    if (!events_) return nullptr;
    sound::ChannelGroup *category = name ? events_->FindCategory(name) : nullptr;
    return IsFound(where, category) ? category : nullptr;
}

bool Audio::StopGroup(const char *name) {
    const auto lock = Lock();
    sound::ChannelGroup *category = FindCategory("Audio::StopGroup", name);
    if (category) category->Stop();
    return category;
}

bool Audio::SetGroupVolume(const char *name, float volume) {
    const auto lock = Lock();
    sound::ChannelGroup *category = FindCategory("Audio::SetGroupVolume", name);
    if (category) category->SetVolume(volume);
    return category;
}

bool Audio::GetGroupVolume(const char *name, float &volume) {
    const auto lock = Lock();
    const sound::ChannelGroup *category = FindCategory("Audio::GetGroupVolume", name);
    if (category) volume = category->GetVolume();
    return category;
}

bool Audio::SetGroupVolumeByType(float volume, GroupType type) {
    const auto lock = Lock();
    sound::ChannelGroup *group = system_ ? GetGroupByType(type) : nullptr;
    if (group) group->SetVolume(volume);
    return group;
}

bool Audio::GetGroupVolumeByType(float &volume, GroupType type) {
    const auto lock = Lock();
    const sound::ChannelGroup *group = system_ ? GetGroupByType(type) : nullptr;
    if (group) volume = group->GetVolume();
    return group;
}

void Audio::SetMusicVolume(float volume) {
    const auto lock = Lock();
    if (events_) events_->GetMusic().SetVolume(volume);
}

float Audio::GetMusicVolume() {
    const auto lock = Lock();
    return events_ ? events_->GetMusic().GetVolume() : 0;
}

static bool HasDirection(const math3d::Vector3 &v) {
    constexpr float kMin = 0.0001f;
    return std::abs(v.x) > kMin || std::abs(v.y) > kMin || std::abs(v.z) > kMin;
}

// If the length is 0, the result is not a number, and HasDirection returns false for it.
static math3d::Vector3 ToUnit(const math3d::Vector3 &v) {
    return v * (1 / float(std::hypot(double(v.x), double(v.y), double(v.z))));
}

void Audio::Set3DAttribute(const Vector3 &position, const Vector3 &velocity, const Vector3 &forward,
                           const Vector3 &up) {
    const auto lock = Lock();
    if (!system_) return;
    const Vector3 ahead = ToUnit(forward), above = ToUnit(up);
    if (!HasDirection(ahead) || !HasDirection(above)) return LogError("invalid forward / up value");
    const Vector3 side = ahead.Cross(above);
    if (!HasDirection(side)) return LogError("audio.Set3DListener() failed, forward and up are parallel!");
    const sound::Listener listener{ToLayer(position), ToLayer(velocity), ToLayer(ahead),
                                   ToLayer(ToUnit(side.Cross(ahead)))};
    CheckFModResult("Audio::Set3DAttribute", system_->SetListener(listener));
}

void Audio::Get3DAttribute(Vector3 *position, Vector3 *velocity, Vector3 *forward, Vector3 *up) {
    const auto lock = Lock();
    if (!system_) return;
    const sound::Listener &listener = system_->GetListener();
    auto give = [](Vector3 *out, const sound::Vector &v) {
        if (out) *out = {v.x, v.y, v.z};
    };
    give(position, listener.position);
    give(velocity, listener.velocity);
    give(forward, listener.forward);
    give(up, listener.up);
}

void Audio::Set3DSetting(float dopplerScale, float distanceFactor, float rolloffScale) {
    const auto lock = Lock();
    if (system_) system_->SetSpace({dopplerScale, distanceFactor, rolloffScale});
}

void Audio::Get3DSetting(float *dopplerScale, float *distanceFactor, float *rolloffScale) {
    const auto lock = Lock();
    if (!system_) return;
    const sound::SpaceSettings &space = system_->GetSpace();
    if (dopplerScale) *dopplerScale = space.dopplerScale;
    if (distanceFactor) *distanceFactor = space.distanceFactor;
    if (rolloffScale) *rolloffScale = space.rolloffScale;
}

int Audio::GetReverbCount() {
    const auto lock = Lock();
    return events_ ? events_->GetReverbCount() : 0;
}

bool Audio::GetReverbName(int index, const char *&name) {
    const auto lock = Lock();
    if (!events_) return false;
    const sound::ReverbData *reverb = events_->GetReverb(index);
    if (IsFound("Audio::GetReverbName", reverb)) name = reverb->name.c_str();
    return reverb;
}

IReverb *Audio::CreateReverb(const char *name) {
    const auto lock = Lock();
    if (!events_ || !name) return nullptr;
    const std::optional<int> preset = events_->FindReverbPreset(name);
    return IsFound("Audio::CreateReverb", preset) ? new Reverb(system_->CreateReverb(*preset)) : nullptr;
}

bool Audio::SetGlobalReverb(const char *name) {
    const auto lock = Lock();
    if (!events_) return false;
    const std::optional<int> preset = name && *name ? events_->FindReverbPreset(name) : sound::kNoReverb;
    const sound::Result result = preset ? system_->SetGlobalReverb(*preset) : sound::Result::NotFound;
    if (result != sound::Result::Ok) LogError("%s", ErrorText(result));
    return result == sound::Result::Ok;
}

bool Audio::SetGlobalReverbByIndex(int preset) {
    const auto lock = Lock();
    return system_ && preset >= 0 && system_->SetGlobalReverb(preset) == sound::Result::Ok;
}

void Audio::SetAppActive(bool active) {
    if (!isMute_) ApplyMute(!active);
}

void Audio::SetMute(bool mute) { ApplyMute(isMute_ = mute); }

void Audio::ApplyMute(bool mute) {
    const auto lock = Lock();
    if (!events_) return;
    mainGroup_->SetMute(mute);
    events_->GetMusic().SetMute(mute);
    events_->GetMaster().SetMute(mute);
    for (Sound *sound : liveSounds_) sound->SetMute(mute);
}

void Audio::SetPause(bool paused) {
    const auto lock = Lock();
    if (events_) events_->GetMaster().SetPaused(paused);
}

bool Audio::MixerSuspend() {
    if (!system_) return false;
    mixerCountdown_ = kSuspendedUpdates;
    system_->SetSuspended(true);
    return true;
}

IVoiceRecorder *Audio::CreateVoiceRecorder() { return new VoiceRecorder(*this); }

bool Audio::PrintPlayingEvents(int minimum) {
    struct Group {
        const char *name;
        int count;
    };
    std::map<int32_t, Group> groups;
    int total = 0;
    for (const auto &[key, project] : projects_)
        for (const auto &event : project->GetEvents()) {
            if (!event->IsPlaying()) continue;
            ++groups.try_emplace(event->GetKey(), Group{event->GetFullName(), 0}).first->second.count;
            ++total;
        }
    if (total == 0 || total < minimum) return false;
    LogPrint(common::LogLevel::Info, "**************** Audio playing %d ****************", total);
    for (const auto &[key, group] : groups) LogPrint(common::LogLevel::Info, "%s, %d", group.name, group.count);
    LogPrint(common::LogLevel::Info, "***************************************************");
    return true;
}

void Audio::PrintMemoryStatus() {
    if (!system_) return LogError("FMOD is not initialized, unable to print fmod memory status!");
    auto megabytes = [](size_t bytes) { return float(bytes) / (1 << 20); };
    LogPrint(kReportLevel, "******FMOD memory used: %.4f\n", megabytes(system_->GetMemorySize()));
    for (const auto &[key, project] : projects_)
        LogPrint(kReportLevel, "******\t\t %s, %d events : %.4fmb", project->GetPath(), project->GetEventCount(),
                 megabytes(project->GetData().GetMemorySize()));
}

} // namespace kivo::audio
