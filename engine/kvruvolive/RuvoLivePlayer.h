#pragma once

#include "engine/common/Json.h"
#include "engine/kvruvolive/PlayerLibrary.h"
#include "engine/kvruvolive/RuvoLiveEvents.h"
#include "engine/video/DataProviders.h"

#include <map>

namespace kivo::ruvolive {

// Plays live streams and recorded videos with the player library, provides their frames to dynamic textures, and posts
// events. Commands have no effect before something has been played. Times are in milliseconds. Main thread only.
class RuvoLivePlayer {
public:
    using Factory = std::function<decltype(CreateLanternPlayFromFile)>;

    explicit RuvoLivePlayer(Factory createLibraryPlayer = CreateLanternPlayFromFile);
    ~RuvoLivePlayer();

    PlayerId GetId() const { return id_; }

    // These apply to the next PlayLive.
    void Login(const std::string &src, const std::string &vrn, const char *password);
    void SetUserInfo(int32_t gameUid, const std::string &deviceId);
    void SetExtraInfo(const std::string &) {} // only other platforms report it

    // Both are ignored while something is playing.
    void PlayLive(const std::string &url); // an address with "://", or a stream's number
    void PlayVod(const std::string &url);
    void Stop();
    void Pause();
    void Resume();
    void Refresh();
    void SeekTo(int32_t time);
    void SetVolume(float volume);
    void SetVbr(const std::string &name);

    int32_t GetCurrentPosition() const { return position_; }
    int32_t GetDuration() const { return duration_; }
    // Each device has its own provider. Null before the first frame. A provider may outlive the player, and then has no
    // data.
    std::shared_ptr<dyntex::IDataProvider> GetDataProvider(dyntex::DeviceType device);

private:
    class MyRuvoPlayerCallback;
    // Leads the library's callbacks to the player. The mutex is locked while they use it.
    struct Link {
        std::mutex mutex;
        RuvoLivePlayer *player;
    };
    using Pixels = std::vector<uint8_t>;

    bool EnsurePlayer();
    void ResetProgress();
    std::string GetCurrentVbr() const;

    // Called on the library's thread.
    void OnFrame(int32_t width, int32_t height, const void *pixels);
    std::shared_ptr<Pixels> FindFreeBuffer();
    void OnEvent(const cJSON *event);
    void OnVbrList(const cJSON *event);
    void OnProgress(const cJSON *event);

    const PlayerId id_;
    const Factory createLibraryPlayer_;
    const std::shared_ptr<Link> link_ = std::make_shared<Link>();
    OSTREL_RUVO::LanternPlay *library_ = nullptr;

    common::Json login_;
    std::string src_, vrn_, deviceId_;
    int32_t gameUid_ = 0;

    std::atomic<int32_t> position_ = 0, duration_ = 0;
    std::atomic<bool> isSeekPending_ = false;
    mutable std::mutex vbrMutex_;
    std::string currentVbr_;

    // One buffer is being filled, while the slot has the newest frame, and a texture may be copying a third.
    std::vector<std::shared_ptr<Pixels>> buffers_;
    const std::shared_ptr<media::FrameSlot> slot_ = std::make_shared<media::FrameSlot>();
    std::map<dyntex::DeviceType, std::shared_ptr<dyntex::IDataProvider>> providers_;
};

} // namespace kivo::ruvolive
