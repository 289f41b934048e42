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

// Sounds, events, music and reverbs. Published as "IAudio_1.16". Main thread only.
//
// Until Init has succeeded, every operation answers null, false or 0. Sounds, events, cues, reverbs and recorders
// belong to whoever asked for them and end through their Release; projects belong to the service.
class IAudio {
public:
    static IAudio *&ServiceSlot() { return common::g_interfaces.audio; }

    // False: the game goes on without sound.
    virtual bool Init(int maxSounds) = 0;
    virtual bool IsInitialized() const = 0;
    // At least once a frame.
    virtual void Update() = 0;
    // What scripts have started, paused and resumed since the last one is heard from here on, together. Update does it
    // too.
    virtual void EndFrame() = 0;

    // Sounds. None of these starts the sound. Flags are SoundFlag bits.
    virtual ISound *CreateSound(const char *path, uint32_t flags, GroupType group) = 0;
    virtual ISound *InitFromRaw(const void *samples, const RawSoundInfo &info, GroupType group) = 0;
    // CreateSound in two steps: the first gives a reference, which the sound of the second takes over.
    virtual FModSound *CreateFModSound(const char *path, uint32_t flags) = 0;
    virtual ISound *CreateSoundFromFModSound(FModSound *data, GroupType group) = 0;

    // Event projects. A file is loaded once; one that defines events stays until the end.
    virtual IEventProject *LoadEvents(const char *projectFile) = 0;
    virtual bool UnloadEvents(const char *projectFile) = 0;
    virtual bool PreloadGroup(const char *group) = 0;
    virtual void FreeAllEventData() = 0;

    // Events, by "project/group/.../event".
    virtual bool IsEventExist(const char *path) = 0;
    virtual int GetEventCount() = 0;
    // The path inside its project; false when that does not fit.
    virtual bool GetEventName(int id, char *buffer, uint32_t size) = 0;
    // A one-shot event plays one round even if it is a loop.
    virtual IAudioEvent *CreateEvent(const char *path, bool oneShot = false) = 0;
    // Plays an event once; it releases itself, and then hands endEvent to the game's queue. True when the event
    // exists, even if its start was refused; with false, endEvent is still the caller's.
    virtual bool PlayEvent(const char *path, float volume, const math3d::Vector3 &position, IAudioEvent **out = nullptr,
                           common::IEvent *endEvent = nullptr) = 0;
    // An event that has sounded does not start again within a window of so many frames.
    virtual void LimitEvents(bool enable, int windowFrames) = 0;

    // The categories of events, by name, and the groups of sounds, by type.
    virtual bool StopGroup(const char *category) = 0;
    virtual bool SetGroupVolume(const char *category, float volume) = 0;
    virtual bool GetGroupVolume(const char *category, float &volume) = 0;
    virtual bool SetGroupVolumeByType(float volume, GroupType type) = 0;
    virtual bool GetGroupVolumeByType(float &volume, GroupType type) = 0;

    // Music. A cue plays for as long as anybody has it on, but StopCue ends it for all. Each GetCue wants its Release.
    virtual ICueMusic *GetCue(const char *name) = 0;
    virtual bool PlayCue(const char *name) = 0;
    virtual void StopCue(const char *name) = 0;
    virtual void StopAllCues() = 0;
    // Those that nobody has on any more. So does EndFrame.
    virtual void EndLeftCues() = 0;
    // Goes on while the visitor answers true.
    virtual void EnumerateCues(const std::function<bool(const char *name, int id)> &visitor) = 0;
    virtual void SetMusicVolume(float volume) = 0;
    virtual float GetMusicVolume() = 0;
    // False when no cue has it.
    virtual bool SetCueParameter(const char *name, float value) = 0;
    virtual float GetMusicParameter(const char *name) = 0;

    // The listener, left-handed: +x right, +z ahead. Outputs may be null.
    virtual void Set3DAttribute(const math3d::Vector3 &position, const math3d::Vector3 &velocity,
                                const math3d::Vector3 &forward, const math3d::Vector3 &up) = 0;
    virtual void Get3DAttribute(math3d::Vector3 *position, math3d::Vector3 *velocity, math3d::Vector3 *forward,
                                math3d::Vector3 *up) = 0;
    virtual void Set3DSetting(float dopplerScale, float distanceFactor, float rolloffScale) = 0;
    virtual void Get3DSetting(float *dopplerScale, float *distanceFactor, float *rolloffScale) = 0;

    // Reverbs, by the names that the loaded projects give them.
    virtual int GetReverbCount() = 0;
    virtual bool GetReverbName(int index, const char *&name) = 0;
    virtual IReverb *CreateReverb(const char *name) = 0;
    virtual bool SetGlobalReverb(const char *name) = 0;  // null or empty: none
    virtual bool SetGlobalReverbByIndex(int preset) = 0; // 0 to 22

    // Silent while the application stands in the background.
    virtual void SetAppActive(bool active) = 0;
    virtual void SetMute(bool mute) = 0;
    virtual bool IsMute() const = 0;
    // Holds the events; sounds and music play on.
    virtual void SetPause(bool paused) = 0;
    // Holds everything for the next 20 updates, which MixerResume does not shorten.
    virtual bool MixerSuspend() = 0;
    virtual bool MixerResume() = 0;

    // For voice messages. The sound layer may be used from any thread.
    virtual IVoiceRecorder *CreateVoiceRecorder() = 0;
    virtual platform::sound::System *GetFModSystem() = 0;

    // Diagnostics. RecordSoundPath forgets the played events and starts or stops noting the first 100 different ones.
    virtual void RecordSoundPath(bool record) = 0;
    virtual uint32_t GetSoundPathCount() const = 0;
    virtual const char *GetSoundPathPlayed(uint32_t index) const = 0;
    // Logs the events that play, if they are at least so many.
    virtual bool PrintPlayingEvents(int minimum) = 0;
    virtual void PrintMemoryStatus() = 0;

protected:
    ~IAudio() = default;
};

} // namespace kivo::audio
