#pragma once

#include "engine/common/memory/Held.h"
#include "engine/world/objects/SimpleMgr.h"

namespace kivo::audio {
class IEventProject;
}

namespace kivo::world {

class Scene;
class Speaker;

// A scene's speakers. Each update selects the ambience: the speaker whose area contains the listener, or else the
// default sound. If there are several, it is the one whose name has the largest hash.
class SpeakerMgr final : public SimpleMgr {
public:
    explicit SpeakerMgr(Scene &);

    // Loads each file only once. The audio service owns the projects.
    void LoadEventProject(const char *name);
    audio::IEventProject *GetEventProject(uint32_t index) const;
    int GetEventProjectCount() const { return int(projects_.size()); }

    // A sound file is looped, and played in 2D.
    bool SetDefaultSound(uint32_t slot, const char *name, bool isCue);
    // Name of the event or cue. Null if there is none.
    const char *GetDefaultSoundName(uint32_t slot, bool &isCue) const;
    // Forgets the default sound and the projects.
    void ClearSounds();

    // Off stops all speakers, and no ambience is selected. On starts the standalone speakers.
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
