#pragma once

#include <cstdint>

namespace kivo::audio {
class IEventProject;
}

namespace kivo::world {

// A scene's sound, which is heard while the scene is active. Slots are those of ISpeaker.
class ISceneSound {
public:
    virtual void LoadSoundProject(const char *path) = 0;
    virtual int GetSoundProjectCount() const = 0;
    virtual audio::IEventProject *GetSoundProject(uint32_t index) const = 0;
    // What plays outside the areas of its speakers. The getter gives null for a file, and for nothing.
    virtual bool SetDefaultBgm(uint32_t slot, bool isCue, const char *name) = 0;
    virtual const char *GetDefaultBgm(uint32_t slot, bool &isCue) const = 0;
    // Forgets that, too. The silence lasts until the scene is given another, or becomes the active one anew.
    virtual void StopSounds() = 0;

protected:
    ~ISceneSound() = default;
};

} // namespace kivo::world
