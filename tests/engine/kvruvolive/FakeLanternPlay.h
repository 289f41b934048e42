#pragma once

#include "engine/kvruvolive/RuvoLivePlayer.h"

#include <sstream>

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
    void Note(const char *name, const Values &...values) {
        calls << name;
        ((calls << ' ' << values), ...);
        calls << ';';
    }
    std::string TakeCalls() { return std::exchange(calls, {}).str(); }

    void Play(int32_t file, const char *json) override { Note("Play", file, json ? json : "null"); }
    void PlayVideoUrl(const char *url) override { Note("PlayVideoUrl", url); }
    void PlayUrl(const char *url, const char *src, const char *vrn, const char *uid, const char *sid,
                 const char *vbr) override {
        Note("PlayUrl", url, src, vrn, uid, sid, vbr);
    }
    void Stop() override { Note("Stop"); }
    void Release() override { Note("Release"); }
    void SendCommand(const char *, const char *) override { Note("SendCommand"); }
    void SetVolume(float value) override { Note("SetVolume", value); }
    void Seek(float value) override { Note("Seek", value); }
    void Pause() override { Note("Pause"); }
    void Resume() override { Note("Resume"); }
    void SetVbr(const char *name) override { Note("SetVbr", name); }
    void Refresh() override { Note("Refresh"); }

    bool isThere = true;
    OSTREL_RUVO::LanternPlayCallback *callback = nullptr;
    std::ostringstream calls;
};

} // namespace kivo::tests
