#pragma once

#include "engine/audio/AudioEvent.h"
#include "engine/audio/IEventProject.h"
#include "platform/sound/Project.h"

namespace kivo::audio {

// A project in the sound layer, and the event objects that were created from it. Owned by the audio service, whose lock
// protects the list of events.
class EventProject final : public IEventProject {
public:
    using Events = std::vector<std::unique_ptr<AudioEvent>>;

    EventProject(Audio &service, platform::sound::Project &project, std::string path)
        : service_(service), project_(project), path_(std::move(path)) {}
    // Also releases all its events.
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
    const Events &GetEvents() const { return events_; } // in the order of their creation
    void RemoveEvent(const AudioEvent &event);
    // Hot path: does not allocate memory. Culls events, and releases those that are finished and release themselves.
    void Update(const platform::sound::Vector &listener);

private:
    Audio &service_;
    platform::sound::Project &project_;
    const std::string path_;
    Events events_;
    std::vector<AudioEvent *> ended_; // temporary list, only used in Update
};

// Copies the event's path inside its project. Returns false if there is no event, or if the path does not fit into
// `buffer`.
bool CopyEventName(const char *where, const platform::sound::Event *event, char *buffer, uint32_t size);

} // namespace kivo::audio
