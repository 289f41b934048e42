#pragma once

#include <cstdint>

namespace kivo::audio {
class IEventProject;
}

namespace kivo::world {

// The sound of a scene. It is audible while the scene is active. Slots are those of ISpeaker.
class ISceneSound {
public:
    virtual void LoadSoundProject(const char *path) = 0;
    virtual int GetSoundProjectCount() const = 0;
    virtual audio::IEventProject *GetSoundProject(uint32_t index) const = 0;
    // The sound that plays outside the areas of the scene's speakers. The getter returns null if it is a file, or if
    // there is none.
    virtual bool SetDefaultBgm(uint32_t slot, bool isCue, const char *name) = 0;
    virtual const char *GetDefaultBgm(uint32_t slot, bool &isCue) const = 0;
    // Also removes the default sound. The scene stays silent until it gets another one, or until it is activated again.
    virtual void StopSounds() = 0;

protected:
    ~ISceneSound() = default;
};

} // namespace kivo::world
