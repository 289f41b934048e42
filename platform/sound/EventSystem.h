#pragma once

#include "platform/sound/Project.h"

#include <functional>

namespace platform::sound {

// The loaded projects, and what they share: categories, the music's volume and its parameters. Where two of them have
// one name, the one that was loaded first holds. Main thread; gone before its System.
class EventSystem {
public:
    explicit EventSystem(System &system);

    System &GetSystem() const { return system_; }

    // A malformed project is Format. See ParseProject for the remark.
    Result Load(const std::string &path, Project *&project, std::string &remark);
    // Its events have no instances any more.
    void Unload(const Project &project);

    // Events are numbered through all projects.
    int GetEventCount() const;
    const Event *GetEvent(int id) const;

    // A category exists by being named, and lies under "Master".
    ChannelGroup &NameCategory(const std::string &name);
    ChannelGroup *FindCategory(std::string_view name) const;
    ChannelGroup &GetMaster() const { return master_; }

    // Cues lie under this group alone.
    ChannelGroup &GetMusic() const { return music_; }
    Cue *FindCue(std::string name) const;
    // Goes on while the visitor answers true.
    void VisitCues(const std::function<bool(const char *name, int id)> &visitor) const;
    // The parameters of all cues, shared by name. A value is held within the range. A foreign project has any.
    Result SetMusicParameter(std::string_view name, float value);
    std::optional<float> GetMusicParameter(std::string_view name) const;

    int GetReverbCount() const;
    const ReverbData *GetReverb(int index) const;
    std::optional<int> FindReverbPreset(std::string_view name) const;

private:
    void ShareMusicParameters();

    System &system_;
    ChannelGroup &music_, &master_;
    std::map<std::string, ChannelGroup *, std::less<>> categories_;
    std::map<std::string, ParameterData, std::less<>> musicParameters_;
    std::vector<std::unique_ptr<Project>> projects_; // in the order of loading, but the foreign ones last
};

} // namespace platform::sound
