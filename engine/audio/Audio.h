#pragma once

#include "engine/audio/EventHistory.h"
#include "engine/audio/FModResult.h"
#include "engine/audio/FModSound.h"
#include "engine/audio/IAudio.h"
#include "engine/common/CriticalSection.h"
#include "engine/common/memory/Held.h"
#include "engine/utils/ITimer.h"
#include "platform/sound/EventSystem.h"
#include "platform/sound/System.h"

namespace kivo::audio {

class AudioEvent;
class CueMusic;
class EventProject;
class Sound;

// The audio service. Owns the sound layer and all audio objects of the engine. Audio.cpp contains startup, shutdown,
// and the global settings; AudioResources.cpp contains sounds, projects, and cues.
class Audio final : public IAudio {
public:
    using Vector3 = math3d::Vector3;

    static Audio &Instance();
    // If `hasOutput` is false, there is no audible output, and time only passes when the sound layer is asked to
    // render.
    explicit Audio(bool hasOutput = true);
    ~Audio();

    bool Init(int maxSounds) override;
    bool IsInitialized() const override { return isInitialized_; }
    void Update() override;
    void EndFrame() override;
    // Shutdown in two steps: call Prerelease while the Python interpreter still runs, and Release at the very end.
    void Prerelease();
    void Release();

    ISound *CreateSound(const char *path, uint32_t flags, GroupType group) override;
    ISound *InitFromRaw(const void *samples, const RawSoundInfo &info, GroupType group) override;
    FModSound *CreateFModSound(const char *path, uint32_t flags) override;
    ISound *CreateSoundFromFModSound(FModSound *data, GroupType group) override;

    IEventProject *LoadEvents(const char *projectFile) override;
    bool UnloadEvents(const char *projectFile) override;
    bool PreloadGroup(const char *) override { return true; }
    void FreeAllEventData() override;

    bool IsEventExist(const char *path) override;
    int GetEventCount() override;
    bool GetEventName(int id, char *buffer, uint32_t size) override;
    IAudioEvent *CreateEvent(const char *path, bool oneShot = false) override;
    bool PlayEvent(const char *path, float volume, const Vector3 &position, IAudioEvent **out = nullptr,
                   common::IEvent *endEvent = nullptr) override;
    void LimitEvents(bool enable, int windowFrames) override { eventHistory_.LimitRepeats(enable, windowFrames); }

    bool StopGroup(const char *category) override;
    bool SetGroupVolume(const char *category, float volume) override;
    bool GetGroupVolume(const char *category, float &volume) override;
    bool SetGroupVolumeByType(float volume, GroupType type) override;
    bool GetGroupVolumeByType(float &volume, GroupType type) override;

    ICueMusic *GetCue(const char *name) override;
    bool PlayCue(const char *name) override;
    void StopCue(const char *name) override;
    void StopAllCues() override;
    void StopUnusedCues() override;
    void EnumerateCues(const std::function<bool(const char *name, int id)> &visitor) override;
    void SetMusicVolume(float volume) override;
    float GetMusicVolume() override;
    bool SetCueParameter(const char *name, float value) override;
    float GetMusicParameter(const char *name) override;

    void Set3DAttribute(const Vector3 &position, const Vector3 &velocity, const Vector3 &forward,
                        const Vector3 &up) override;
    void Get3DAttribute(Vector3 *position, Vector3 *velocity, Vector3 *forward, Vector3 *up) override;
    void Set3DSetting(float dopplerScale, float distanceFactor, float rolloffScale) override;
    void Get3DSetting(float *dopplerScale, float *distanceFactor, float *rolloffScale) override;

    int GetReverbCount() override;
    bool GetReverbName(int index, const char *&name) override;
    IReverb *CreateReverb(const char *name) override;
    bool SetGlobalReverb(const char *name) override;
    bool SetGlobalReverbByIndex(int preset) override;

    void SetAppActive(bool active) override;
    void SetMute(bool mute) override;
    bool IsMute() const override { return isMute_; }
    void SetPause(bool paused) override;
    bool MixerSuspend() override;
    bool MixerResume() override { return system_ != nullptr; }

    IVoiceRecorder *CreateVoiceRecorder() override;
    sound::System *GetFModSystem() override { return system_.get(); }

    void RecordSoundPath(bool record) override { eventHistory_.RecordPaths(record); }
    uint32_t GetSoundPathCount() const override { return eventHistory_.GetPathCount(); }
    const char *GetSoundPathPlayed(uint32_t index) const override { return eventHistory_.GetPath(index); }
    bool PrintPlayingEvents(int minimum) override;
    void PrintMemoryStatus() override;

    // Used by the audio objects that this service creates.
    common::ScopedLock Lock() { return common::ScopedLock(lock_); }
    EventHistory &GetEventHistory() { return eventHistory_; }
    // Returns whether there is a channel for an event with this priority. If all are in use, the event will replace the
    // least important sound.
    bool CanStartEvent(int priority) const;
    sound::ChannelGroup *GetGroupByType(GroupType type) const;
    sound::Cue *FindCue(const std::string &name) const { return events_ ? events_->FindCue(name) : nullptr; }
    void ReleaseSound(Sound &sound);
    // Call when a user of the cue turns it off. The cue stops at the end of the frame, unless something else has turned
    // it on by then.
    void ReleaseCue(const std::string &name) { releasedCues_.push_back(name); }
    void RemoveCue(const CueMusic &cue); // destroys it

private:
    // Indexed by the hash of the name.
    template <class T>
    using Table = std::map<int32_t, std::unique_ptr<T>>;

    struct Decoded {
        std::string file; // contents of the file
        uint32_t modeFlags;
        sound::SoundPtr sound;
        size_t GetSize() const { return file.size() + sound->GetMemorySize(); }
    };

    bool Start();
    void ApplyMute(bool mute);
    sound::ChannelGroup *FindCategory(const char *where, const char *name) const;
    sound::SoundPtr Decode(const char *path, uint32_t flags);
    FModSound *ShareData(const char *name, uint32_t flags, const FileState &file,
                         const std::function<sound::SoundPtr()> &load);
    EventProject *FindProjectForPath(const char *path, std::string &innerPath) const;
    AudioEvent *NewAudioEvent(const char *path, bool oneShot);

    const bool hasOutput_;
    common::CriticalSection lock_;
    bool isInitialized_ = false, isMute_ = false;
    int channelBudget_ = 0;
    int mixerCountdown_ = 0; // number of updates until the mixer runs again
    std::unique_ptr<utils::ITimer> frameTimer_;
    EventHistory eventHistory_;

    // Either both are set, or both are null.
    std::unique_ptr<sound::System> system_;
    std::unique_ptr<sound::EventSystem> events_;
    sound::ChannelGroup *mainGroup_ = nullptr;
    std::array<sound::ChannelGroup *, kGroupTypeCount> typeGroups_{};

    // Indexed by the hash of the name and the mode flags. If a file has changed, the data of older sounds comes first.
    std::multimap<std::pair<int32_t, uint32_t>, std::unique_ptr<FModSound>> soundData_;
    std::deque<Decoded> decoded_; // most recently decoded sounds
    std::vector<Sound *> liveSounds_;
    Table<EventProject> projects_;
    std::vector<std::unique_ptr<CueMusic>> cues_;
    std::vector<std::string> releasedCues_;
    std::map<int32_t, common::Held<ICueMusic>> ownCues_; // cues that PlayCue has created
};

} // namespace kivo::audio
