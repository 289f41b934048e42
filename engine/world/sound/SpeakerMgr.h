#pragma once

#include "engine/common/memory/Held.h"
#include "engine/world/objects/SimpleMgr.h"

namespace kivo::audio {
class IEventProject;
}

namespace kivo::world {

class Scene;
class Speaker;

// A scene's speakers, and the choice of its ambience: in each update that of the area around the listener, or else the
// default sound. Of several areas, that of the name with the largest hash.
class SpeakerMgr final : public SimpleMgr {
public:
    explicit SpeakerMgr(Scene &);

    // Once for each file. The audio service owns the projects.
    void LoadEventProject(const char *name);
    audio::IEventProject *GetEventProject(uint32_t index) const;
    int GetEventProjectCount() const { return int(projects_.size()); }

    // A file loops, and has no place.
    bool SetDefaultSound(uint32_t slot, const char *name, bool isCue);
    // Of its event or cue; null without one.
    const char *GetDefaultSoundName(uint32_t slot, bool &isCue) const;
    // Forgets the default sound and the projects.
    void ClearSounds();

    // Off stops all, and no ambience is chosen. On plays the speakers that are standalone.
    void SetEnabled(bool enable);
    bool IsEnabled() const { return isEnabled_; }

    bool RemoveObject(ISpaceObject *object) override;
    void Update() override;

private:
    ~SpeakerMgr() override;

    std::vector<audio::IEventProject *> projects_;
    common::Held<Speaker> default_;
    Speaker *current_ = nullptr;
    bool isEnabled_ = true;
};

} // namespace kivo::world
