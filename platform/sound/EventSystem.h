#pragma once

#include "platform/sound/Project.h"

#include <functional>

namespace platform::sound {

// The loaded projects, and what they share: categories, and the volume and parameters of music. If two projects use the
// same name, the one that was loaded first wins. Main thread only. Must be destroyed before its System.
class EventSystem {
public:
    explicit EventSystem(System &system);

    System &GetSystem() const { return system_; }

    // Returns Format if the project is malformed. For `remark`, see ParseProject.
    Result Load(const std::string &path, Project *&project, std::string &remark);
    // There must be no instances of its events anymore.
    void Unload(const Project &project);

    // Events are numbered across all projects.
    int GetEventCount() const;
    const Event *GetEvent(int id) const;

    // Returns the category with this name. If there is none, creates it below "Master".
    ChannelGroup &NameCategory(const std::string &name);
    ChannelGroup *FindCategory(std::string_view name) const;
    ChannelGroup &GetMaster() const { return master_; }

    // The group of all cues. It has no parent group.
    ChannelGroup &GetMusic() const { return music_; }
    Cue *FindCue(std::string name) const;
    // Stops when the visitor returns false.
    void VisitCues(const std::function<bool(const char *name, int id)> &visitor) const;
    // Cues share their parameters by name. Values are clamped to the parameter's range. If a foreign project is loaded,
    // all names are accepted.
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
