/*
 * Drives one library player from the main thread and receives its callbacks on the library's
 * thread. Callbacks reach the player through a shared Link, whose pointer the destructor clears
 * under the mutex. Frames are copied into reusable buffers and published in a slot that the
 * texture providers read, while other news goes into the event queue under the player's id. The
 * library player is created by the first play command. Position, duration and the pending seek are
 * atomic, because both threads use them.
 */
#include "engine/kvruvolive/RuvoLivePlayer.h"

#include "engine/common/NumberText.h"
#include "engine/common/Truncate.h"
#include "engine/kvruvolive/RuvoLiveLog.h"

namespace kivo::ruvolive {

namespace {

// Incremented before use, so the first player gets 1, and 0 is never the id of a player.
PlayerId s_lastId = 0;

// The library reports seconds as floating point: 12.5 becomes 12500.
int32_t ToMilliseconds(const cJSON &seconds) { return common::TruncateWithin(seconds.valuedouble * 1000); }

} // namespace

// Owns a share of the Link and not of the player, so it can outlive the player: a late callback
// then finds a null pointer and does nothing. It must be created with new, because Release deletes
// it.
class RuvoLivePlayer::MyRuvoPlayerCallback final : public OSTREL_RUVO::LanternPlayCallback {
public:
    explicit MyRuvoPlayerCallback(std::shared_ptr<Link> link) : link_(std::move(link)) {}

    void OnVideoFrame(int32_t width, int32_t height, const void *pixels) override {
        std::lock_guard lock(link_->mutex);
        if (link_->player) link_->player->OnFrame(width, height, pixels);
    }
    void OnEvent(const char *json) override {
        // Parsed before locking, so that the destructor does not have to wait for the parser.
        const common::Json event(cJSON_Parse(json));
        std::lock_guard lock(link_->mutex);
        if (link_->player) link_->player->OnEvent(event.get());
    }
    void OnError(int32_t code) override {
        code == kFailed ? LogErrorText("Load video error") : LogErrorText("LanternPlayCallback Error Code: %d", code);
        std::lock_guard lock(link_->mutex);
        if (!link_->player) return;
        if (code == kFailed) link_->player->Stop();
        PostRuvoLiveEvent({RUVOLIVE_EVENT_ERROR, link_->player->id_});
    }
    void Release() override { delete this; }

private:
    const std::shared_ptr<Link> link_;
};

// No lock is needed to set the link's pointer, because no library player exists yet that could
// call back.
RuvoLivePlayer::RuvoLivePlayer(Factory createLibraryPlayer)
    : id_(++s_lastId), createLibraryPlayer_(std::move(createLibraryPlayer)) {
    link_->player = this;
}

// Stop waits for a running callback, so do not call it while the link is locked.
RuvoLivePlayer::~RuvoLivePlayer() {
    {
        std::lock_guard lock(link_->mutex);
        // Once this lock has been obtained, no callback is inside the player, and later ones see
        // null. The steps below rely on that.
        link_->player = nullptr;
    }
    // Providers share the slot and may live longer than the player. Emptying it takes the last
    // picture away from them.
    slot_->Set({});
    Stop();
    if (library_) library_->Release();
}

void RuvoLivePlayer::Login(const std::string &src, const std::string &vrn, const char *password) {
    // Starts a new object, so values of an earlier login do not remain. Null or empty texts are
    // left out. PlayLive passes this object for a stream's number, and src_ and vrn_ for an
    // address.
    login_ = common::JsonObject();
    for (const auto &[name, text] : {std::pair("src", src.c_str()), {"vrn", vrn.c_str()}, {"password", password}})
        if (text && *text) cJSON_AddStringToObject(login_.get(), name, text);
    src_ = src;
    vrn_ = vrn;
}

void RuvoLivePlayer::SetUserInfo(int32_t gameUid, const std::string &deviceId) {
    gameUid_ = gameUid;
    deviceId_ = deviceId;
}

bool RuvoLivePlayer::EnsurePlayer() {
    if (!library_) {
        // The library player takes over the callback only if it is created. Otherwise it must be
        // released here, or it would leak.
        auto *callback = new MyRuvoPlayerCallback(link_);
        library_ = createLibraryPlayer_(callback);
        if (!library_) callback->Release();
    }
    ResetProgress();
    return library_;
}

void RuvoLivePlayer::ResetProgress() {
    isSeekPending_ = false;
    position_ = duration_ = 0;
}

std::string RuvoLivePlayer::GetCurrentVbr() const {
    std::lock_guard lock(vbrMutex_);
    return currentVbr_;
}

void RuvoLivePlayer::PlayLive(const std::string &url) {
    if (!EnsurePlayer()) return;
    if (url.find("://") != url.npos)
        library_->PlayUrl(url.c_str(), src_.c_str(), vrn_.c_str(), std::to_string(gameUid_).c_str(), deviceId_.c_str(),
                          GetCurrentVbr().c_str());
    else if (const std::optional<int32_t> id = common::ParseNumber<int32_t>(url))
        library_->Play(*id, login_ ? common::JsonPrint(login_.get()).c_str() : nullptr);
    else
        LogErrorText("%s is not valid ruvoid", url.c_str());
}

void RuvoLivePlayer::PlayVod(const std::string &url) {
    if (EnsurePlayer()) library_->PlayVideoUrl(url.c_str());
}

// Also called on the library's thread.
void RuvoLivePlayer::Stop() {
    if (library_) library_->Stop();
    // The slot is not emptied, so textures keep the last frame. With the duration back at 0,
    // SeekTo refuses until the next progress report.
    ResetProgress();
}

void RuvoLivePlayer::Pause() {
    if (library_) library_->Pause();
}

void RuvoLivePlayer::Resume() {
    if (library_) library_->Resume();
}

void RuvoLivePlayer::Refresh() {
    if (library_) library_->Refresh();
}

void RuvoLivePlayer::SetVolume(float volume) {
    if (library_) library_->SetVolume(volume);
}

void RuvoLivePlayer::SetVbr(const std::string &name) {
    if (library_) library_->SetVbr(name.c_str());
}

void RuvoLivePlayer::SeekTo(int32_t time) {
    // Read once, because the library's thread may set it to 0 between the check and the division.
    const int32_t duration = duration_; // only known if there is a library
    if (duration <= 0 || time > duration) return LogWarningText("Invalid SeekTo Operation");
    // Set before Seek, because the next progress report may arrive on the other thread before Seek
    // returns.
    isSeekPending_ = true;
    // The library expects a fraction: 30000 of 120000 gives 0.25.
    library_->Seek(float(time) / float(duration));
}

std::shared_ptr<dyntex::IDataProvider> RuvoLivePlayer::GetDataProvider(dyntex::DeviceType device) {
    if (!slot_->Get().data) return nullptr;
    auto &provider = providers_[device];
    if (!provider) provider = CreateDataProvider(device, slot_);
    return provider;
}

// Hot path.
void RuvoLivePlayer::OnFrame(int32_t width, int32_t height, const void *pixels) {
    if (!pixels || std::min(width, height) < 1 || std::max(width, height) > media::kMaxPictureSide) return;
    // This copy also tells whether a frame has been published before. As the slot is emptied only
    // by the destructor, the ready event is posted once for each player, not once for each video.
    const media::FrameRecord before = slot_->Get();
    if (before.data && (width != before.width || height != before.height))
        LogText(0, "Video Size Changed %dx%d!", width, height);
    const std::shared_ptr<Pixels> buffer = FindFreeBuffer();
    const auto *bytes = static_cast<const uint8_t *>(pixels);
    // Four bytes per pixel without padding: 1280x720 takes 3686400 bytes, with a line size of
    // 5120. The data pointer is read after this, because assign may move the storage.
    buffer->assign(bytes, bytes + width * height * 4);
    slot_->Set({.data = buffer->data(), .linesize = width * 4, .width = width, .height = height, .storage = buffer});
    if (!before.data) PostRuvoLiveEvent({RUVOLIVE_EVENT_VIDEO_READY, id_});
}

// Finds a buffer that nothing reads any more. Copying the pointer makes the last reader's accesses happen before those
// of this thread.
std::shared_ptr<RuvoLivePlayer::Pixels> RuvoLivePlayer::FindFreeBuffer() {
    // A count of 1 means that only buffers_ holds it. The slot's record holds the newest frame's
    // buffer too, so that one is not chosen. If none is free, the list grows by one.
    const auto found = std::ranges::find_if(buffers_, [](const auto &buffer) { return buffer.use_count() == 1; });
    return found != buffers_.end() ? *found : buffers_.emplace_back(std::make_shared<Pixels>());
}

void RuvoLivePlayer::OnEvent(const cJSON *event) {
    const std::string type = common::JsonGetString(event, "type");
    if (type == "onGetVbr") OnVbrList(event);
    if (type == "onPlayCompleted") PostRuvoLiveEvent({RUVOLIVE_EVENT_VIDEO_COMPLETE, id_});
    if (type == "onPlayProgress") OnProgress(event);
}

void RuvoLivePlayer::OnVbrList(const cJSON *event) {
    {
        std::lock_guard lock(vbrMutex_);
        // A report without "current" keeps the last known name, which PlayLive passes along with
        // the next address. The lock protects the string from GetCurrentVbr on the main thread.
        currentVbr_ = common::JsonGetString(event, "current", currentVbr_);
    }
    PostRuvoLiveEvent({RUVOLIVE_EVENT_GET_VBR_LIST, id_, common::JsonGetString(event, "current"),
                       common::JsonGetStrings(cJSON_GetObjectItem(event, "list"))});
}

void RuvoLivePlayer::OnProgress(const cJSON *event) {
    const cJSON *current = cJSON_GetObjectItem(event, "curTime"), *whole = cJSON_GetObjectItem(event, "wholeTime");
    // A report that lacks either number is dropped as a whole, so it does not complete a pending
    // seek either.
    if (!cJSON_IsNumber(current) || !cJSON_IsNumber(whole)) return;
    position_ = ToMilliseconds(*current);
    duration_ = ToMilliseconds(*whole);
    // The exchange clears the flag and reads it in one step. Two seeks before the next report
    // therefore give one event.
    if (isSeekPending_.exchange(false)) PostRuvoLiveEvent({RUVOLIVE_EVENT_SEEK_COMPLETE, id_});
}

} // namespace kivo::ruvolive
