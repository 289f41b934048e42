#include "platform/sound/EventSystem.h"

#include "platform/sound/System.h"

#include <utility>

namespace platform::sound {

static constexpr uint32_t kMaxProjectSize = 16 << 20;

EventSystem::EventSystem(System &system)
    : system_(system), music_(system.CreateChannelGroup(nullptr, false)),
      master_(system.CreateChannelGroup(nullptr, true)), categories_{{kMasterCategory, &master_}} {}

Result EventSystem::Load(const std::string &path, Project *&project, std::string &remark) {
    File file(system_.GetFileCallbacks());
    if (Result result = file.Open({path}, false); result != Result::Ok) return result;
    std::string text(std::min(file.GetSize(), kMaxProjectSize), '\0');
    if (file.Read(text.data(), uint32_t(text.size())) != text.size()) return Result::FileBad;

    const size_t nameAt = path.find_last_of("\\/") + 1;
    const bool isForeign = text.find('\0') != text.npos;
    std::optional<ProjectData> data;
    if (isForeign) {
        const std::string name = path.substr(nameAt);
        data = {.name = name.substr(0, name.rfind('.'))};
    } else if (file.GetSize() > kMaxProjectSize) {
        return Result::Memory;
    } else if (data = ParseProject(text, remark); !data) {
        return Result::Format;
    }

    auto made = std::make_unique<Project>(*this, std::move(*data), path.substr(0, nameAt), isForeign);
    project = made.get();
    projects_.insert(isForeign ? projects_.end() : std::ranges::find_if(projects_, &Project::IsForeign),
                     std::move(made));
    if (!isForeign) system_.StartMixer(); // because its events start in the middle of the game
    ShareMusicParameters();
    return Result::Ok;
}

void EventSystem::Unload(const Project &project) {
    std::erase_if(projects_, [&](const auto &loaded) { return loaded.get() == &project; });
    ShareMusicParameters();
}

int EventSystem::GetEventCount() const {
    int count = 0;
    for (const auto &project : projects_) count += project->GetEventCount();
    return count;
}

const Event *EventSystem::GetEvent(int id) const {
    for (const auto &project : projects_) {
        if (id < project->GetEventCount()) return project->GetEvent(id);
        id -= project->GetEventCount();
    }
    return nullptr;
}

ChannelGroup &EventSystem::NameCategory(const std::string &name) {
    ChannelGroup *&category = categories_[name];
    if (!category) category = &system_.CreateChannelGroup(&master_, true);
    return *category;
}

ChannelGroup *EventSystem::FindCategory(std::string_view name) const {
    const auto found = categories_.find(name);
    return found == categories_.end() ? nullptr : found->second;
}

Cue *EventSystem::FindCue(std::string name) const {
    std::ranges::replace(name, '\\', '/');
    for (const auto &project : projects_)
        if (Cue *cue = project->FindCue(name)) return cue;
    return nullptr;
}

void EventSystem::VisitCues(const std::function<bool(const char *name, int id)> &visitor) const {
    std::vector<std::string> names; // a copy, because the visitor may load and unload
    for (const auto &project : projects_)
        for (const Cue &cue : project->GetCues())
            if (!project->IsForeign()) names.push_back(cue.GetData().name);
    for (size_t id = 0; id < names.size(); ++id)
        if (!visitor(names[id].c_str(), int(id))) return;
}

// Parameters that existed before keep their values, and new cues get these.
void EventSystem::ShareMusicParameters() {
    const auto before = std::exchange(musicParameters_, {});
    for (const auto &project : projects_)
        for (Cue &cue : project->GetCues())
            for (const ParameterData &own : cue.GetData().parameters) {
                const auto known = before.find(own.name);
                const auto shared = musicParameters_.emplace(own.name, known == before.end() ? own : known->second);
                cue.SetParameter(own.name, shared.first->second.value);
            }
}

Result EventSystem::SetMusicParameter(std::string_view name, float value) {
    const auto found = musicParameters_.find(name);
    if (found == musicParameters_.end())
        return std::ranges::any_of(projects_, &Project::IsForeign) ? Result::Ok : Result::NotFound;
    if (std::isnan(value)) return Result::InvalidParameter;
    ParameterData &parameter = found->second;
    parameter.value = Bound(value, parameter.min, parameter.max);
    for (const auto &project : projects_)
        for (Cue &cue : project->GetCues()) cue.SetParameter(name, parameter.value);
    return Result::Ok;
}

std::optional<float> EventSystem::GetMusicParameter(std::string_view name) const {
    const auto found = musicParameters_.find(name);
    return found == musicParameters_.end() ? std::nullopt : std::optional(found->second.value);
}

int EventSystem::GetReverbCount() const {
    size_t count = 0;
    for (const auto &project : projects_) count += project->GetReverbs().size();
    return int(count);
}

const ReverbData *EventSystem::GetReverb(int index) const {
    for (const auto &project : projects_)
        for (const ReverbData &reverb : project->GetReverbs())
            if (index >= 0 && index-- == 0) return &reverb;
    return nullptr;
}

std::optional<int> EventSystem::FindReverbPreset(std::string_view name) const {
    for (const auto &project : projects_) {
        if (project->IsForeign()) return kNoReverb;
        for (const ReverbData &reverb : project->GetReverbs())
            if (reverb.name == name) return reverb.preset;
    }
    return std::nullopt;
}

} // namespace platform::sound
