#include "engine/kvmedia/KVMediaPlugin.h"

#include "engine/kvmedia/RecentVideos.h"
#include "engine/kvmedia/VideoPlayerTextured.h"
#include "engine/kvmedia/VideoPlayerWindowed.h"
#include "engine/video/VideoLog.h"
#include "platform/Desktop.h"
#include "platform/dialog/FileDialog.h"

namespace kivo::media {

template <class Player>
static std::shared_ptr<Player> MakePlayer() {
    recent_videos::OnPlayerCreated();
    return std::make_shared<Player>([] { return CreateFrameDecoder(CreateAudioPlayer()); });
}

const std::shared_ptr<KVMediaPlugin> &KVMediaPlugin::Instance() {
    static const auto plugin = std::make_shared<KVMediaPlugin>();
    return plugin;
}

KVMediaPlugin::KVMediaPlugin() = default;
KVMediaPlugin::~KVMediaPlugin() = default;

std::shared_ptr<VideoPlayerTextured> KVMediaPlugin::CreateTexturedPlayer() {
    auto player = MakePlayer<VideoPlayerTextured>();
    Add(player);
    return player;
}

std::shared_ptr<VideoPlayerWindowed> KVMediaPlugin::CreateWindowedPlayer() {
    auto player = MakePlayer<VideoPlayerWindowed>();
    if (!player->Create(window_)) return nullptr;
    Add(player);
    return player;
}

void KVMediaPlugin::Add(std::weak_ptr<VideoPlayerBase> player) {
    std::erase_if(players_, [](const auto &entry) { return entry.expired(); });
    players_.push_back(std::move(player));
}

// `step` must not run scripts, so that the list does not change.
template <class Player, class Step>
void KVMediaPlugin::ForEach(Step step) {
    for (const auto &entry : players_)
        if (const auto player = std::dynamic_pointer_cast<Player>(entry.lock())) std::invoke(step, *player);
}

void KVMediaPlugin::OnIdle(const win32::AppParams &, platform::WindowHandle) {
    ForEach<VideoPlayerBase>(&VideoPlayerBase::Render);
}

bool KVMediaPlugin::OnMessage(const win32::AppParams &, platform::WindowHandle window, uint32_t message, uintptr_t,
                              intptr_t) {
    window_ = window;
    if (message == platform::message::Move || message == platform::message::Size)
        ForEach<VideoPlayerWindowed>(&VideoPlayerWindowed::UpdateLocation);
    if (message == platform::message::LeftButtonDown)
        ForEach<VideoPlayerWindowed>(&VideoPlayerWindowed::PostTouchOutside);
    return false;
}

bool KVMediaPlugin::StartPickVideo() {
    if (!picker_) picker_ = std::make_unique<platform::dialog::FileDialog>();
    if (picker_->IsOpen()) return false;
    std::error_code error;
    if (const auto folder = std::filesystem::current_path(error); error) {
        LogError("PickVideo: GetCurrentDirectory Error: %d", error.value());
        PostMediaEvent(MEDIA_EVENT_PICK_VIDEO_FAILED);
        return true;
    }
    picker_->Open(platform::FindMediaFolder(platform::Media::Videos),
                  {"Video Files(*.mp4;*.mkv;*.avi;) ", "*.mp4;*.mkv;*.avi;"}, [](auto path) {
                      path ? PostMediaEvent(MEDIA_EVENT_PICK_VIDEO_SUCCEEDED, *path)
                           : PostMediaEvent(MEDIA_EVENT_PICK_VIDEO_CANCELLED);
                  });
    return true;
}

void KVMediaPlugin::CloseAll() {
    picker_.reset();
    ForEach<VideoPlayerBase>(&VideoPlayerBase::Reset);
}

} // namespace kivo::media
