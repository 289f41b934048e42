#pragma once

#include "engine/audio/IAudio.h"
#include "engine/audio/IAudioEvent.h"
#include "engine/audio/ICueMusic.h"
#include "engine/audio/IEventProject.h"
#include "engine/audio/IReverb.h"
#include "engine/audio/ISound.h"
#include "engine/common/IEvent.h"
#include "engine/math3d/Vector.h"

#include <cstdlib>
#include <deque>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

// An audio service that makes no sound and records everything. Any sound, event, cue, or reverb that the code under
// test asks for exists, unless its name is in `missing`. After Release an object stays in the fake's lists, marked
// isReleased, so that tests can inspect it. Sounds do not end until the test ends them. `calls` has one line for each
// call, for example "play game/hero/run".
namespace kivo::tests {

// Common data of all fake sounds, events, cues, and reverbs.
struct FakeSoundState {
    void Record(const char *deed) const { calls->push_back(deed + (" " + name)); }
    bool Start() {
        Record("play");
        ++playCount;
        isPaused = false;
        return isPlaying = true;
    }
    bool End() {
        Record("stop");
        return std::exchange(isPlaying, false);
    }
    void Hold(bool hold) {
        Record(hold ? "pause" : "resume");
        isPaused = hold;
    }
    void Free() {
        Record("release");
        isPlaying = false;
        isReleased = true;
    }
    bool Distances(float &min, float &max) const {
        if (!is3D) return false;
        min = minDistance;
        max = maxDistance;
        return true;
    }

    std::vector<std::string> *calls = nullptr;
    std::string name;
    bool is3D = true, isLooped = false;
    bool isPlaying = false, isPaused = false, isReleased = false;
    int playCount = 0, priority = 128;
    float volume = 1, seconds = 1, minDistance = 1, maxDistance = 10000;
    math3d::Vector3 position, velocity;
};

struct FakeSound final : audio::ISound, FakeSoundState {
    void Release() override { Free(); }
    uint32_t GetKey() const override { return 0; }
    uint32_t GetFlags() const override { return flags; }
    bool PlaySound() override { return Start(); }
    void Stop() override { End(); }
    void SetPaused(bool paused) override { Hold(paused); }
    bool IsPlaying() const override { return isPlaying; }
    void Update() override {}
    uint32_t GetLength() const override { return uint32_t(seconds * 1000); }
    float GetFrequency() override { return frequency; }
    void SetFrequency(float value) override { frequency = value; }
    float GetVolume() const override { return volume; }
    void SetVolume(float value) override { volume = value; }
    int32_t GetPriority() const override { return priority; }
    void SetPriority(int32_t value) override { priority = value; }
    void Set3DAttributes(const math3d::Vector3 &at, const math3d::Vector3 &speed) override {
        position = at;
        velocity = speed;
    }
    bool Get3DMinMaxDistance(float &min, float &max) const override { return Distances(min, max); }
    const char *GetName() const override { return name.c_str(); }
    void SetMute(bool) override {}

    uint32_t flags = 0;
    audio::GroupType group{};
    float frequency = 48000;
};

struct FakeAudioEvent final : audio::IAudioEvent, FakeSoundState {
    void Release() override { Free(); }
    void SetAutoRelease() override { isAutoRelease = !isLooped || isOneShot; }
    void SetDistanceCull(bool cull) override { isDistanceCull = cull; }
    bool IsDistanceCull() const override { return isDistanceCull; }
    bool Play(int value) override {
        priority = value;
        return Start();
    }
    bool Stop() override { return End(); }
    bool IsPlaying() override { return isPlaying; }
    void Pause() override { Hold(true); }
    void Resume() override { Hold(false); }
    void SetVolume(float value) override { volume = value; }
    float GetVolume() override { return volume; }
    bool SetParameter(const char *parameter, float value) override {
        parameters[parameter] = value;
        return true;
    }
    void KeyOff(const char *) override { Record("key off"); }
    bool Is3D() const override { return is3D; }
    bool Set3DAttributes(const math3d::Vector3 &at, const math3d::Vector3 &speed) override {
        position = at;
        velocity = speed;
        return true;
    }
    bool Get3DMinMaxDistance(float &min, float &max) const override { return Distances(min, max); }
    bool Set3DMinMaxDistance(float min, float max) override {
        minDistance = min;
        maxDistance = max;
        return is3D;
    }
    bool IsLooped() const override { return isLooped; }
    float GetLength() const override { return isLooped ? -1 : seconds; }
    const char *GetFullName() const override { return name.c_str(); }
    audio::IEventProject *GetProject() const override { return nullptr; }
    python::ScriptLink &GetScriptLink() override { std::abort(); } // only the module `audio` wraps events

    bool isOneShot = false, isAutoRelease = false, isDistanceCull = false;
    std::map<std::string, float> parameters;
};

struct FakeCue final : audio::ICueMusic, FakeSoundState {
    void Release() override { Free(); }
    void SetActive(bool active) override { active ? Start() : End(); }
    bool IsActive() const override { return isPlaying; }
    const char *GetName() const override { return name.c_str(); }
};

struct FakeReverb final : audio::IReverb, FakeSoundState {
    int Set3DAttributes(const math3d::Vector3 &at, float min, float max) override {
        position = at;
        minDistance = min;
        maxDistance = max;
        return 0;
    }
    int SetActive(bool active) override {
        isActive = active;
        return 0;
    }
    bool IsActive() const override { return isActive; }
    void Release() override { Free(); }

    bool isActive = true;
};

struct FakeEventProject final : audio::IEventProject {
    void Release() override {}
    const char *GetName() const override { return name.c_str(); }
    const char *GetPath() const override { return path.c_str(); }
    audio::IAudioEvent *CreateAudioEvent(const char *event, bool oneShot) override {
        return service->CreateEvent((name + "/" + event).c_str(), oneShot);
    }
    bool HasEvents() const override { return false; }
    int GetEventCount() const override { return 0; }
    bool GetEventName(int, char *, uint32_t) const override { return false; }
    bool HasParameter(const char *) const override { return false; }

    audio::IAudio *service = nullptr;
    std::string path, name; // `name` is taken from the file's name
};

class FakeAudio : public audio::IAudio {
public:
    using Vector3 = math3d::Vector3;

    virtual ~FakeAudio() = default;
    std::vector<std::string> TakeCalls() { return std::exchange(calls, {}); }

    bool Init(int) override { return isInitialized; }
    bool IsInitialized() const override { return isInitialized; }
    void Update() override {}
    void EndFrame() override {}

    audio::ISound *CreateSound(const char *path, uint32_t flags, audio::GroupType group) override {
        FakeSound *sound = Make(sounds, "sound", path);
        if (!sound) return nullptr;
        sound->flags = flags;
        sound->group = group;
        sound->is3D = flags & audio::kSound3D;
        sound->isLooped = flags & audio::kSoundLooped;
        return sound;
    }
    audio::ISound *InitFromRaw(const void *, const audio::RawSoundInfo &info, audio::GroupType group) override {
        return CreateSound(info.name.c_str(), 0, group);
    }
    audio::FModSound *CreateFModSound(const char *, uint32_t) override { return nullptr; }
    audio::ISound *CreateSoundFromFModSound(audio::FModSound *, audio::GroupType) override { return nullptr; }

    audio::IEventProject *LoadEvents(const char *file) override {
        if (!Exists(file)) return nullptr;
        calls.push_back(std::string("load ") + file);
        FakeEventProject &project = projects[file];
        project.service = this;
        project.path = file;
        project.name = project.path.substr(project.path.find_last_of("\\/") + 1);
        project.name = project.name.substr(0, project.name.rfind('.'));
        return &project;
    }
    bool UnloadEvents(const char *) override { return false; }
    bool PreloadGroup(const char *) override { return true; }
    void FreeAllEventData() override { calls.push_back("free event data"); }

    bool IsEventExist(const char *path) override { return Exists(path); }
    int GetEventCount() override { return 0; }
    bool GetEventName(int, char *, uint32_t) override { return false; }
    FakeAudioEvent *CreateEvent(const char *path, bool oneShot = false) override {
        FakeAudioEvent *event = Make(events, "event", path);
        if (event) event->isOneShot = oneShot;
        return event;
    }
    bool PlayEvent(const char *path, float volume, const Vector3 &position, audio::IAudioEvent **out = nullptr,
                   common::IEvent *endEvent = nullptr) override {
        FakeAudioEvent *event = CreateEvent(path, true);
        if (!event) return false;
        event->position = position;
        event->volume = volume;
        event->SetAutoRelease();
        if (out) *out = event;
        if (endEvent) endEvent->Release();
        return event->Play(audio::kOwnPriority);
    }
    void LimitEvents(bool, int) override {}

    bool StopGroup(const char *) override { return false; }
    bool SetGroupVolume(const char *, float) override { return false; }
    bool GetGroupVolume(const char *, float &) override { return false; }
    bool SetGroupVolumeByType(float, audio::GroupType) override { return false; }
    bool GetGroupVolumeByType(float &, audio::GroupType) override { return false; }

    audio::ICueMusic *GetCue(const char *name) override { return Make(cues, "cue", name); }
    bool PlayCue(const char *name) override { return GetCue(name) && cues.back().Start(); }
    void StopCue(const char *name) override { calls.push_back(std::string("stop ") + name); }
    void StopAllCues() override { calls.push_back("stop all cues"); }
    void StopUnusedCues() override { calls.push_back("end left cues"); }
    void EnumerateCues(const std::function<bool(const char *, int)> &) override {}
    void SetMusicVolume(float) override {}
    float GetMusicVolume() override { return 1; }
    bool SetCueParameter(const char *, float) override { return true; }
    float GetMusicParameter(const char *) override { return 0; }

    void Set3DAttribute(const Vector3 &position, const Vector3 &velocity, const Vector3 &forward,
                        const Vector3 &up) override {
        listener = {position, velocity, forward, up};
    }
    void Get3DAttribute(Vector3 *position, Vector3 *velocity, Vector3 *forward, Vector3 *up) override {
        if (position) *position = listener.position;
        if (velocity) *velocity = listener.velocity;
        if (forward) *forward = listener.forward;
        if (up) *up = listener.up;
    }
    void Set3DSetting(float, float, float) override {}
    void Get3DSetting(float *, float *, float *) override {}

    int GetReverbCount() override { return 0; }
    bool GetReverbName(int, const char *&) override { return false; }
    audio::IReverb *CreateReverb(const char *name) override { return Make(reverbs, "reverb", name); }
    bool SetGlobalReverb(const char *name) override {
        globalReverb = name ? name : "";
        return true;
    }
    bool SetGlobalReverbByIndex(int) override { return false; }

    void SetAppActive(bool) override {}
    void SetMute(bool) override {}
    bool IsMute() const override { return false; }
    void SetPause(bool) override {}
    bool MixerSuspend() override { return true; }
    bool MixerResume() override { return true; }
    audio::IVoiceRecorder *CreateVoiceRecorder() override { return nullptr; }
    platform::sound::System *GetFModSystem() override { return nullptr; }
    void RecordSoundPath(bool) override {}
    uint32_t GetSoundPathCount() const override { return 0; }
    const char *GetSoundPathPlayed(uint32_t) const override { return nullptr; }
    bool PrintPlayingEvents(int) override { return false; }
    void PrintMemoryStatus() override {}

    bool isInitialized = true;
    std::set<std::string> missing;
    FakeSoundState pattern; // new sounds, events, cues, and reverbs start as copies of this
    std::vector<std::string> calls;
    std::deque<FakeSound> sounds;
    std::deque<FakeAudioEvent> events;
    std::deque<FakeCue> cues;
    std::deque<FakeReverb> reverbs;
    std::map<std::string, FakeEventProject> projects;
    std::string globalReverb;
    struct {
        Vector3 position, velocity, forward{0, 0, 1}, up{0, 1, 0};
    } listener;

private:
    bool Exists(const char *name) const { return isInitialized && name && *name && !missing.contains(name); }
    template <class Fake>
    Fake *Make(std::deque<Fake> &list, const char *kind, const char *name) {
        if (!Exists(name)) return nullptr;
        Fake &made = list.emplace_back();
        static_cast<FakeSoundState &>(made) = pattern;
        made.calls = &calls;
        made.name = name;
        made.Record(kind);
        return &made;
    }
};

} // namespace kivo::tests
