#pragma once

#include "platform/sound/File.h"
#include "platform/sound/Space.h"

#include <optional>
#include <string_view>
#include <vector>

// The contents of an event project (.fev). See docs/sound.md for the format.
namespace platform::sound {

inline constexpr const char *kMasterCategory = "Master";

struct ParameterData {
    enum class Drives { Nothing, Volume, Pitch };

    std::string name;
    float min = 0, max = 1, value = 1;
    Drives drives = Drives::Nothing;
};

// An event or a cue.
struct ClipData {
    std::string name; // for an event: "group/.../event"
    FileSlice file;   // relative to the project's folder
    float volume = 1;
    bool isLooped = false, is3D = false;
    Distances distances;
    int priority = 128;
    std::string category = kMasterCategory;
    std::vector<ParameterData> parameters;
};

struct ReverbData {
    std::string name;
    int preset = 8;
};

struct ProjectData {
    std::string name;
    std::vector<ClipData> events, cues; // in the order of the file
    std::vector<ReverbData> reverbs;
};

// If there is an error, returns nothing, and the reason in `remark`. Otherwise, `remark` lists unknown attributes:
// "Event.Volme (line 3), Cue.Lop (line 9)".
std::optional<ProjectData> ParseProject(std::string_view text, std::string &remark);

} // namespace platform::sound
