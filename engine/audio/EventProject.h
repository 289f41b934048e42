#pragma once

#include "engine/audio/AudioEvent.h"
#include "engine/audio/IEventProject.h"
#include "platform/sound/Project.h"

namespace kivo::audio {

// A project of the sound layer, and the events that were made of it and live. Owned by the service, whose lock guards
// the list.
class EventProject final : public IEventProject {
public:
    using Events = std::vector<std::unique_ptr<AudioEvent>>;

    EventProject(Audio &service, platform::sound::Project &project, std::string path)
        : service_(service), project_(project), path_(std::move(path)) {}
    // Releases its events.
    ~EventProject() override;

    void Release() override {}
    const char *GetName() const override { return project_.GetName().c_str(); }
    const char *GetPath() const override { return path_.c_str(); }
    AudioEvent *CreateAudioEvent(const char *name, bool oneShot) override;
    bool HasEvents() const override;
    int GetEventCount() const override { return project_.GetEventCount(); }
    bool GetEventName(int index, char *buffer, uint32_t size) const override;
    bool HasParameter(const char *name) const override;

    platform::sound::Project &GetData() const { return project_; }
    const Events &GetEvents() const { return events_; } // in the order of their making
    void RemoveEvent(const AudioEvent &event);
    // Hot, and allocates nothing: culls, and releases what has played its one time.
    void Update(const platform::sound::Vector &listener);

private:
    Audio &service_;
    platform::sound::Project &project_;
    const std::string path_;
    Events events_;
    std::vector<AudioEvent *> ended_; // of one update
};

// An event's path inside its project. False without an event, and when the path does not fit.
bool CopyEventName(const char *where, const platform::sound::Event *event, char *buffer, uint32_t size);

} // namespace kivo::audio
