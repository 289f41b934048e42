#pragma once

#include "engine/kvruvolive/RuvoLivePlayer.h"

#include <sstream>
#include <utility>

namespace kivo::tests {

// A fake of the player library that records its calls. Tests call the callbacks.
struct FakeLanternPlay final : OSTREL_RUVO::LanternPlay {
    ruvolive::RuvoLivePlayer::Factory Factory() {
        return [this](OSTREL_RUVO::LanternPlayCallback *given) { return isThere ? callback = given, this : nullptr; };
    }
    ~FakeLanternPlay() {
        if (callback) callback->Release();
    }

    template <class... Values>
    void Record(const char *name, const Values &...values) {
        calls << name;
        ((calls << ' ' << values), ...);
        calls << ';';
    }
    std::string TakeCalls() { return std::exchange(calls, {}).str(); }

    void Play(int32_t file, const char *json) override { Record("Play", file, json ? json : "null"); }
    void PlayVideoUrl(const char *url) override { Record("PlayVideoUrl", url); }
    void PlayUrl(const char *url, const char *src, const char *vrn, const char *uid, const char *sid,
                 const char *vbr) override {
        Record("PlayUrl", url, src, vrn, uid, sid, vbr);
    }
    void Stop() override { Record("Stop"); }
    void Release() override { Record("Release"); }
    void SendCommand(const char *, const char *) override { Record("SendCommand"); }
    void SetVolume(float value) override { Record("SetVolume", value); }
    void Seek(float value) override { Record("Seek", value); }
    void Pause() override { Record("Pause"); }
    void Resume() override { Record("Resume"); }
    void SetVbr(const char *name) override { Record("SetVbr", name); }
    void Refresh() override { Record("Refresh"); }

    bool isThere = true;
    OSTREL_RUVO::LanternPlayCallback *callback = nullptr;
    std::ostringstream calls;
};

} // namespace kivo::tests
