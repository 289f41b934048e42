#include "engine/audio/EventProject.h"

#include "engine/audio/Audio.h"
#include "engine/common/log/LogPrint.h"
#include "engine/game/IGame.h"

#include <cstring>

namespace kivo::audio {

bool CopyEventName(const char *where, const sound::Event *event, char *buffer, uint32_t size) {
    if (!IsFound(where, event)) return false;
    const std::string &name = event->GetData().name;
    if (name.size() >= size) return false;
    std::memcpy(buffer, name.c_str(), name.size() + 1);
    return true;
}

EventProject::~EventProject() {
    while (!events_.empty()) events_.back()->Release();
}

AudioEvent *EventProject::CreateAudioEvent(const char *name, bool oneShot) {
    if (!name) {
        common::LogError("Do not call CreateAudioEvent with NULL name pointer!");
        return nullptr;
    }
    const auto lock = service_.Lock();
    sound::Event *info = project_.FindEvent(name);
    if (!IsFound("EventProject::CreateAudioEvent", info)) {
        common::LogWarning("[AUDIO]: %s not found in project %s", name, GetPath());
        return nullptr;
    }
    info->InvalidateIfChanged(LookAt(info->GetData().file.name.c_str()));
    events_.push_back(std::make_unique<AudioEvent>(service_, *this, *info, name, oneShot));
    ended_.reserve(events_.capacity());
    return events_.back().get();
}

bool EventProject::HasEvents() const {
    const auto lock = service_.Lock();
    return !events_.empty();
}

bool EventProject::GetEventName(int index, char *buffer, uint32_t size) const {
    return CopyEventName("EventProject::GetEventName", project_.GetEvent(index), buffer, size);
}

bool EventProject::HasParameter(const char *name) const {
    for (int i = 0; i < GetEventCount(); ++i)
        if (std::ranges::count(project_.GetEvent(i)->GetData().parameters, name, &sound::ParameterData::name))
            return true;
    return false;
}

void EventProject::RemoveEvent(const AudioEvent &event) {
    const auto lock = service_.Lock();
    events_.erase(std::ranges::find(events_, &event, &Events::value_type::get));
}

void EventProject::Update(const sound::Vector &listener) {
    ended_.clear();
    for (const auto &event : events_)
        if (!event->Update(listener)) ended_.push_back(event.get());
    game::IGame *game = common::g_interfaces.game;
    for (AudioEvent *event : ended_) {
        if (AudioEvent::EndEvent end = event->TakeEndEvent(); end && game) game->RegisterEvent(end.release());
        event->Release();
    }
}

} // namespace kivo::audio
