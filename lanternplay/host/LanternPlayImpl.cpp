/*
 * Implements the player object that the host controls. Each playback is a separate process with
 * its own LanternPlayIPC, and `current_` tells which one counts: callbacks from any other child
 * are dropped. Start attaches a child, while Stop, an error or the end of the process detaches it.
 * The host and the current playback share ownership, and when both have let go, a task on the
 * service thread deletes the object.
 */
#include "lanternplay/host/LanternPlayImpl.h"

#include "engine/common/Json.h"
#include "lanternplay/host/LanternPlayIPC.h"
#include "lanternplay/util/PlayerText.h"
#include "lanternplay/util/TaskService.h"
#include "platform/Process.h"

#include <cmath>
#include <ctime>

namespace kivo::lanternplay {

using common::Json;
using common::JsonWrite;
using OSTREL_RUVO::LanternPlayCallback;

namespace {

// The thread of the service must end before the message queue to which it posts is destroyed.
TaskService &LanternPlayTaskService() {
    static auto &service = *new TaskService;
    // Exit handlers and destructors of static objects run in reverse order of registration and
    // construction. So the service is closed before anything that was already complete at the
    // first call of this function is destroyed.
    [[maybe_unused]] static const int atExit = std::atexit([] { service.Close(); });
    return service;
}

const char *OrEmpty(const char *text) { return text ? text : ""; }

// Owned by the host, and by the current playback.
class LanternPlayImpl final : public OSTREL_RUVO::LanternPlay, public LanternPlayIPC::Listener {
public:
    static LanternPlayImpl *Create(LanternPlayCallback *callback, std::string folder);
    ~LanternPlayImpl() {
        if (callback_) callback_->Release();
    }

    void Play(int32_t file, const char *json) override;
    void PlayVideoUrl(const char *url) override { Start("RuvoVideoPlayer", JsonWrite({{"videourl", url}})); }
    void PlayUrl(const char *playurl, const char *src, const char *vrn, const char *uid, const char *sid,
                 const char *vbrname) override {
        StartLive(JsonWrite(
            {{"playurl", playurl}, {"src", src}, {"vrn", vrn}, {"uid", uid}, {"sid", sid}, {"vbrname", vbrname}}));
    }
    void Stop() override;
    // The temporary takes over the host's share, so the member is already empty when the deleter
    // hands this object to another thread.
    void Release() override { std::exchange(heldByHost_, nullptr); }

    void SendCommand(const char *command, const char *data) override;
    void SetVolume(float value) override { SendValue("SetVolume", value); }
    void Seek(float value) override { SendValue("Seek", value); }
    void Pause() override { SendCommand("Pause", ""); }
    void Resume() override { SendCommand("Resume", ""); }
    void SetVbr(const char *name) override { SendCommand("SetVbr", JsonWrite({{"vbr", name}}).c_str()); }
    void Refresh() override { SendCommand("Refresh", ""); }

private:
    // While attached, the player owns itself through `player`. So playback goes on after Release,
    // until something detaches it.
    struct Attachment {
        std::shared_ptr<LanternPlayImpl> player;
        std::shared_ptr<LanternPlayIPC> child;
    };

    LanternPlayImpl(LanternPlayCallback *callback, std::string folder)
        : callback_(callback), folder_(std::move(folder)) {}

    // `videoInfo` is a JSON object.
    void StartLive(const std::string &videoInfo) { Start("LanternPlayApp", videoInfo); }
    void Start(const char *program, const std::string &videoInfo);
    void SendValue(const char *command, float value) {
        // JSON has no form for NaN and infinity, so such values are dropped.
        if (std::isfinite(value)) SendCommand(command, JsonWrite({{"value", {value, 2}}}, common::kJsonSpaced).c_str());
    }
    Attachment Attach(Attachment next); // returns the previous one
    // The caller must hold one of the two locks. Comparing addresses is enough, because the child
    // that calls is still alive and its address cannot belong to a newer one.
    bool IsCurrent(const LanternPlayIPC &child) const { return current_.child.get() == &child; }

    void OnChildFrame(const LanternPlayIPC &child, const FrameReader::Frame &frame) override;
    void OnChildEvent(const LanternPlayIPC &child, const std::string &json) override;
    void OnChildError(const LanternPlayIPC &child, int32_t code) override;
    void OnChildGone(const LanternPlayIPC &child) override;

    static inline std::atomic<unsigned> s_nextInstance = 1000, s_nextPlay = 0;

    LanternPlayCallback *const callback_;
    const std::string folder_;
    const unsigned instance_ = s_nextInstance++;
    std::shared_ptr<LanternPlayImpl> heldByHost_;
    std::weak_ptr<LanternPlayImpl> self_;

    // Both locks must be held to change this, but only one of them to read it. So commands never have to wait for a
    // callback.
    Attachment current_;
    // Recursive, because the host may call Stop or Play in a callback, and because Start,
    // OnChildError and OnChildGone reach Attach while they hold it.
    std::recursive_mutex callbackMutex_; // must be locked before currentMutex_
    std::mutex currentMutex_;
};

class ReleaseLanternPlayImplTask final : public Task {
public:
    explicit ReleaseLanternPlayImplTask(LanternPlayImpl *player) : player_(player) {}
    // Runs on the service thread. The last reference may be dropped inside a method of the player,
    // such as Release, which must not delete its own object under its feet.
    void Run(std::stop_token) override { delete player_; }

private:
    LanternPlayImpl *const player_;
};

LanternPlayImpl *LanternPlayImpl::Create(LanternPlayCallback *callback, std::string folder) {
    auto *player = new LanternPlayImpl(callback, std::move(folder));
    // The deleter does not delete the player, but queues a task for it. The service is captured by
    // reference, which works because it is never destroyed.
    player->heldByHost_.reset(player, [&service = LanternPlayTaskService()](LanternPlayImpl *unheld) {
        service.AddTask(std::make_shared<ReleaseLanternPlayImplTask>(unheld));
    });
    // Weak, so that it does not keep the player alive. Start makes the owning reference for a
    // playback from it.
    player->self_ = player->heldByHost_;
    return player;
}

// Passes the host's JSON on, with the file number added. The loop also removes repeated passwords,
// and cJSON ignores the case of the key, so "Password" goes too.
void LanternPlayImpl::Play(int32_t file, const char *json) {
    Json info = common::JsonParse(OrEmpty(json));
    // Text that is not a JSON object counts as an empty one, so the playback still starts with the
    // file number.
    if (!cJSON_IsObject(info.get())) info = common::JsonObject();
    // Remove the password, because all users of the machine can read command lines, and the programs do not need it.
    while (cJSON_HasObjectItem(info.get(), "password")) cJSON_DeleteItemFromObject(info.get(), "password");
    cJSON_AddNumberToObject(info.get(), "file", file);
    StartLive(common::JsonPrint(info.get()));
}

void LanternPlayImpl::Start(const char *program, const std::string &videoInfo) {
    std::lock_guard lock(callbackMutex_);
    // A second start is ignored until the current playback is detached. The lock covers this check
    // and the attachment, so two threads cannot both start one.
    if (current_.child) return;
    // The name combines process, time, instance and playback, so that no two playbacks share
    // pipes. For example, instance 1000 appears as 03E8.
    const auto child =
        std::make_shared<LanternPlayIPC>(Format("LANTERNPLAYIPC%08X%08X%04X%04X", platform::CurrentProcessId(),
                                                uint32_t(std::time(nullptr)), instance_, s_nextPlay++),
                                         self_);
    // Attached before the process starts, so that commands from other threads already reach the
    // queue of the child.
    Attach({self_.lock(), child});
    child->StartPlayer(folder_ + '/' + program, videoInfo);
}

LanternPlayImpl::Attachment LanternPlayImpl::Attach(Attachment next) {
    std::lock_guard first(callbackMutex_);
    std::lock_guard second(currentMutex_);
    // The caller gets the old attachment, so its references are dropped after both locks are
    // released.
    return std::exchange(current_, std::move(next));
}

void LanternPlayImpl::Stop() {
    // Attach waits for a callback that is running on another thread. After that, this child is no
    // longer current, so its later frames, events and errors do not reach the host. The local
    // attachment keeps the child alive for the command.
    if (const Attachment stopped = Attach({}); stopped.child) stopped.child->SendCommand("Stop", "");
}

void LanternPlayImpl::SendCommand(const char *command, const char *data) {
    std::unique_lock lock(currentMutex_);
    // The copy keeps the child alive after unlocking, so a slow pipe does not block Attach.
    // Without a playback, the command is dropped.
    const std::shared_ptr<LanternPlayIPC> child = current_.child;
    lock.unlock();
    if (child) child->SendCommand(OrEmpty(command), OrEmpty(data));
}

void LanternPlayImpl::OnChildFrame(const LanternPlayIPC &child, const FrameReader::Frame &frame) {
    std::lock_guard lock(callbackMutex_);
    if (IsCurrent(child) && callback_) callback_->OnVideoFrame(frame.width, frame.height, frame.pixels);
}

void LanternPlayImpl::OnChildEvent(const LanternPlayIPC &child, const std::string &json) {
    std::lock_guard lock(callbackMutex_);
    if (IsCurrent(child) && callback_) callback_->OnEvent(json.c_str());
}

// The host may call Stop in the callback, and start another playback. Otherwise stop it here, because nothing else
// would end the process.
void LanternPlayImpl::OnChildError(const LanternPlayIPC &child, int32_t code) {
    std::lock_guard lock(callbackMutex_);
    if (IsCurrent(child) && callback_) callback_->OnError(code);
    if (IsCurrent(child)) Stop();
}

void LanternPlayImpl::OnChildGone(const LanternPlayIPC &child) {
    std::lock_guard lock(callbackMutex_);
    // After Stop, the end of the process is expected and not reported.
    if (!IsCurrent(child)) return;
    // Detached before the callback, so that the host can start another playback in it. The reader
    // thread still holds a reference to this player, so it survives until the callback returns.
    Attach({});
    if (callback_) callback_->OnError(LanternPlayCallback::kFailed);
}

} // namespace

OSTREL_RUVO::LanternPlay *CreatePlayer(LanternPlayCallback *callback, std::string folder) {
    return LanternPlayImpl::Create(callback, std::move(folder));
}

} // namespace kivo::lanternplay
