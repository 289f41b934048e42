#include "platform/sound/Project.h"

#include "platform/sound/EventSystem.h"

#include <strings.h>

namespace platform::sound {

bool IsBank(std::string_view name) { return name.size() > 4 && strncasecmp(&name[name.size() - 3], "fsb", 3) == 0; }

Project::Project(EventSystem &events, ProjectData data, std::string_view folder, bool isForeign)
    : system_(events), name_(std::move(data.name)), isForeign_(isForeign), reverbs_(std::move(data.reverbs)) {
    for (auto *clips : {&data.events, &data.cues})
        for (ClipData &clip : *clips) clip.file.name.insert(0, folder);
    for (ClipData &event : data.events) AddEvent(std::move(event));
    for (ClipData &cue : data.cues) AddCue(std::move(cue));
    if (!isForeign) return;
    AddEvent({});
    AddCue({});
}

void Project::AddEvent(ClipData data) {
    const ChannelGroup &category = system_.NameCategory(data.category);
    const bool isStreamed = IsBank(data.file.name);
    Event &event = events_.emplace_back(system_.GetSystem(), std::move(data), category, isStreamed);
    eventsByPath_.emplace(event.GetData().name, &event);
}

void Project::AddCue(ClipData data) { cues_.emplace_back(system_.GetSystem(), std::move(data), system_.GetMusic()); }

Event *Project::FindEvent(std::string_view path) {
    if (isForeign_) return &events_.front();
    const auto found = eventsByPath_.find(path);
    return found == eventsByPath_.end() ? nullptr : found->second;
}

Cue *Project::FindCue(std::string_view name) {
    for (Cue &cue : cues_)
        if (isForeign_ || cue.GetData().name == name) return &cue;
    return nullptr;
}

void Project::FreeUnusedData() {
    for (Event &event : events_) event.FreeData();
}

size_t Project::GetMemorySize() const {
    size_t size = sizeof *this + cues_.size() * sizeof(Cue);
    for (const Event &event : events_) size += event.GetMemorySize();
    return size;
}

} // namespace platform::sound
