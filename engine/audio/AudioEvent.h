#pragma once

#include "engine/audio/IAudioEvent.h"
#include "engine/common/IEvent.h"
#include "engine/common/memory/Held.h"
#include "engine/script/ScriptLink.h"
#include "platform/sound/Event.h"

namespace kivo::audio {

class Audio;
class EventProject;

// An event of a project. It gets an instance in the sound layer when it is first played, and keeps it after the event
// has ended by itself. If the event is stopped or culled, the instance is deleted, together with its volume and
// parameters. Owned by its project.
class AudioEvent final : public IAudioEvent {
public:
    using EndEvent = common::Held<common::IEvent>;

    // `path` is the path that was requested. Many events may share the same silent `info`.
    AudioEvent(Audio &service, EventProject &project, platform::sound::Event &info, const char *path, bool oneShot);
    ~AudioEvent() override = default;

    void Release() override;
    void SetAutoRelease() override;
    void SetDistanceCull(bool cull) override { distanceCull_ = cull; }
    bool IsDistanceCull() const override { return distanceCull_; }

    bool Play(int priority) override { return Play(priority, std::nullopt); }
    bool Stop() override;
    bool IsPlaying() override { return instance_ && instance_->IsPlaying(); }
    void Pause() override;
    void Resume() override;
    void SetVolume(float volume) override;
    float GetVolume() override { return instance_ ? instance_->GetVolume() : 0; }
    bool SetParameter(const char *parameter, float value) override;
    void KeyOff(const char *parameter) override;

    bool Is3D() const override { return info_.GetData().is3D; }
    bool Set3DAttributes(const math3d::Vector3 &position, const math3d::Vector3 &velocity) override;
    bool Get3DMinMaxDistance(float &min, float &max) const override;
    bool Set3DMinMaxDistance(float min, float max) override;

    bool IsLooped() const override { return info_.GetData().isLooped; }
    float GetLength() const override;
    const char *GetFullName() const override { return fullName_.c_str(); }
    IEventProject *GetProject() const override;
    python::ScriptLink &GetScriptLink() override { return scriptLink_; }

    // If `volume` is set, it applies from the first sample on. For `waits`, see Playback.
    bool Play(int priority, std::optional<float> volume, bool waits = false);
    uint32_t GetKey() const { return hash_; }
    int GetPriority() const { return info_.GetData().priority; }
    void SetEndEvent(EndEvent event) { endEvent_ = std::move(event); }
    EndEvent TakeEndEvent() { return std::move(endEvent_); }
    // Hot path: called by the project in every frame. Returns false if the event must be released.
    bool Update(const platform::sound::Vector &listener);

private:
    const char *GetName() const { return info_.GetData().name.c_str(); }
    bool GetResource();

    Audio &service_;
    EventProject &project_;
    platform::sound::Event &info_;
    std::optional<platform::sound::EventInstance> instance_;
    platform::sound::Vector position_{10000, 10000, 10000}, velocity_;
    const bool oneShot_;
    bool distanceCull_ = false, autoRelease_ = false;
    const std::string fullName_;
    const uint32_t hash_;
    EndEvent endEvent_;
    python::ScriptLink scriptLink_;
};

} // namespace kivo::audio
