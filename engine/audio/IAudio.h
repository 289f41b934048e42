#pragma once

#include "engine/audio/SoundTypes.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/math3d/Forward.h"

#include <functional>

namespace platform::sound {
class System;
}
namespace kivo::common {
class IEvent;
}

namespace kivo::audio {

class FModSound;
class IAudioEvent;
class ICueMusic;
class IEventProject;
class IReverb;
class ISound;
class IVoiceRecorder;

// Interface for sounds, events, music, and reverbs. Published as "IAudio_1.16". Main thread only.
//
// Before Init has succeeded, all functions return null, false, or 0. The caller owns the sounds, events, cues, reverbs,
// and recorders that it creates, and must call their Release. Projects are owned by the service.
class IAudio {
public:
    static IAudio *&ServiceSlot() { return common::g_interfaces.audio; }

    // If this returns false, the game continues without sound.
    virtual bool Init(int maxSounds) = 0;
    virtual bool IsInitialized() const = 0;
    // Call at least once per frame.
    virtual void Update() = 0;
    // Applies everything that scripts have started, paused, or resumed since the last call, so that it starts at the
    // same time. Update also does this.
    virtual void EndFrame() = 0;

    // --- Sounds. None of these functions starts the sound. `flags` are SoundFlag bits.
    virtual ISound *CreateSound(const char *path, uint32_t flags, GroupType group) = 0;
    virtual ISound *InitFromRaw(const void *samples, const RawSoundInfo &info, GroupType group) = 0;
    // Does the same as CreateSound in two steps. CreateFModSound returns a reference, and CreateSoundFromFModSound
    // takes ownership of it.
    virtual FModSound *CreateFModSound(const char *path, uint32_t flags) = 0;
    virtual ISound *CreateSoundFromFModSound(FModSound *data, GroupType group) = 0;

    // --- Event projects. Each file is loaded only once. A project that defines events cannot be unloaded.
    virtual IEventProject *LoadEvents(const char *projectFile) = 0;
    virtual bool UnloadEvents(const char *projectFile) = 0;
    virtual bool PreloadGroup(const char *group) = 0;
    virtual void FreeAllEventData() = 0;

    // --- Events. `path` is "project/group/.../event".
    virtual bool IsEventExist(const char *path) = 0;
    virtual int GetEventCount() = 0;
    // Returns the path inside the project. Returns false if it does not fit into `buffer`.
    virtual bool GetEventName(int id, char *buffer, uint32_t size) = 0;
    // If `oneShot` is true, a looping event is also played only once.
    virtual IAudioEvent *CreateEvent(const char *path, bool oneShot = false) = 0;
    // Plays an event once, then releases it and adds `endEvent` to the game's queue. Returns true if the event exists,
    // even if it could not be started. If it returns false, the caller still owns `endEvent`.
    virtual bool PlayEvent(const char *path, float volume, const math3d::Vector3 &position, IAudioEvent **out = nullptr,
                           common::IEvent *endEvent = nullptr) = 0;
    // If enabled, an event that gets a new instance in the sound layer cannot be restarted until the next update, or
    // for up to `windowFrames` updates. PlayEvent always creates a new instance, so it is not limited.
    virtual void LimitEvents(bool enable, int windowFrames) = 0;

    // --- Volume groups: categories of events (by name), and groups of sounds (by type).
    virtual bool StopGroup(const char *category) = 0;
    virtual bool SetGroupVolume(const char *category, float volume) = 0;
    virtual bool GetGroupVolume(const char *category, float &volume) = 0;
    virtual bool SetGroupVolumeByType(float volume, GroupType type) = 0;
    virtual bool GetGroupVolumeByType(float &volume, GroupType type) = 0;

    // --- Music. A cue plays as long as at least one user has turned it on, but StopCue stops it for all. Call Release
    // for each result of GetCue.
    virtual ICueMusic *GetCue(const char *name) = 0;
    virtual bool PlayCue(const char *name) = 0;
    virtual void StopCue(const char *name) = 0;
    virtual void StopAllCues() = 0;
    // Stops all cues that no user has turned on anymore. EndFrame also does this.
    virtual void StopUnusedCues() = 0;
    // Stops when `visitor` returns false.
    virtual void EnumerateCues(const std::function<bool(const char *name, int id)> &visitor) = 0;
    virtual void SetMusicVolume(float volume) = 0;
    virtual float GetMusicVolume() = 0;
    // Returns false if no cue has this parameter.
    virtual bool SetCueParameter(const char *name, float value) = 0;
    virtual float GetMusicParameter(const char *name) = 0;

    // --- The listener. Left-handed coordinates: +x is right, +z is ahead. Output pointers may be null.
    virtual void Set3DAttribute(const math3d::Vector3 &position, const math3d::Vector3 &velocity,
                                const math3d::Vector3 &forward, const math3d::Vector3 &up) = 0;
    virtual void Get3DAttribute(math3d::Vector3 *position, math3d::Vector3 *velocity, math3d::Vector3 *forward,
                                math3d::Vector3 *up) = 0;
    virtual void Set3DSetting(float dopplerScale, float distanceFactor, float rolloffScale) = 0;
    virtual void Get3DSetting(float *dopplerScale, float *distanceFactor, float *rolloffScale) = 0;

    // --- Reverbs. Their names are defined in the loaded projects.
    virtual int GetReverbCount() = 0;
    virtual bool GetReverbName(int index, const char *&name) = 0;
    virtual IReverb *CreateReverb(const char *name) = 0;
    virtual bool SetGlobalReverb(const char *name) = 0;  // null or empty: no reverb
    virtual bool SetGlobalReverbByIndex(int preset) = 0; // 0 to 22

    // Mutes everything while the application is in the background.
    virtual void SetAppActive(bool active) = 0;
    virtual void SetMute(bool mute) = 0;
    virtual bool IsMute() const = 0;
    // Pauses only events. Sounds and music continue.
    virtual void SetPause(bool paused) = 0;
    // Pauses everything for the next 20 updates. MixerResume does not end this earlier.
    virtual bool MixerSuspend() = 0;
    virtual bool MixerResume() = 0;

    // Records voice messages.
    virtual IVoiceRecorder *CreateVoiceRecorder() = 0;
    virtual platform::sound::System *GetFModSystem() = 0;

    // --- Diagnostics. RecordSoundPath clears the list of played events, and starts or stops recording. The list
    // contains the first 100 different events.
    virtual void RecordSoundPath(bool record) = 0;
    virtual uint32_t GetSoundPathCount() const = 0;
    virtual const char *GetSoundPathPlayed(uint32_t index) const = 0;
    // If at least `minimum` events are playing, logs their names.
    virtual bool PrintPlayingEvents(int minimum) = 0;
    virtual void PrintMemoryStatus() = 0;

protected:
    ~IAudio() = default;
};

} // namespace kivo::audio
