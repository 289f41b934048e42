#pragma once

#include "platform/sound/Event.h"

#include <deque>
#include <map>

// Main thread.
namespace platform::sound {

class EventSystem;

// A piece of music. It can be played only once at a time. A silent one ends immediately.
class Cue {
public:
    Cue(System &system, ClipData data, const ChannelGroup &music)
        : event_(system, std::move(data), music, true), instance_(event_, false) {}

    // Does nothing if the cue is already playing.
    Result Begin() { return instance_.Start(); }
    void End() { instance_.Stop(); }
    void InvalidateIfChanged(const std::optional<FileIdentity> &file) { event_.InvalidateIfChanged(file); }
    bool IsPlaying() const { return instance_.IsPlaying(); }
    bool IsSilent() const { return event_.IsSilent(); }
    const ClipData &GetData() const { return event_.GetData(); }
    void SetParameter(std::string_view name, float value) { instance_.SetParameter(name, value); }

private:
    Event event_;
    EventInstance instance_;
};

// The events, cues and reverbs of one file. Owned by the EventSystem.
class Project {
public:
    // isForeign: the file was made by another tool. Then a silent event and a silent cue are returned for all names.
    Project(EventSystem &events, ProjectData data, std::string_view folder, bool isForeign);

    const std::string &GetName() const { return name_; }
    bool IsForeign() const { return isForeign_; }

    // The events that the file defines, in the order of the file.
    int GetEventCount() const { return isForeign_ ? 0 : int(events_.size()); }
    const Event *GetEvent(int index) const { return index >= 0 && index < GetEventCount() ? &events_[index] : nullptr; }
    Event *FindEvent(std::string_view path);
    Cue *FindCue(std::string_view name);
    std::deque<Cue> &GetCues() { return cues_; }
    const std::vector<ReverbData> &GetReverbs() const { return reverbs_; }

    void FreeUnusedData();
    size_t GetMemorySize() const;

private:
    void AddEvent(ClipData data);
    void AddCue(ClipData data);

    EventSystem &system_;
    const std::string name_;
    const bool isForeign_;
    std::deque<Event> events_;
    std::map<std::string_view, Event *> eventsByPath_;
    std::deque<Cue> cues_;
    const std::vector<ReverbData> reverbs_;
};

// Whether a file is a bank, which is streamed. The name must have more than four characters, and end with "fsb" in any
// letter case.
bool IsBank(std::string_view name);

} // namespace platform::sound
