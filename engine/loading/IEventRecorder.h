#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/loading/IRecordData.h"

#include <cstdint>
#include <span>
#include <string>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::game {

enum class RecordMode { None = 0, Recording = 1, Replaying = 2 };

struct RecordKind {
    uint32_t kind;
    common::RecordReader reader;
    void (*once)() = nullptr;     // called when the recording or the replay begins
    void (*perFrame)() = nullptr; // called in every replayed frame
};

// Records the events that control a run of the game, frame by frame, or replays such a recording. Published as
// "IEventRecorder_1.0". Without a recording, the published object does nothing.
class IEventRecorder {
public:
    static IEventRecorder *&ServiceSlot() { return common::g_interfaces.eventRecorder; }

    virtual ~IEventRecorder() = default;
    virtual void Reset() = 0;
    // If `path` is null, uses a new name with the current time, or the newest recording.
    virtual bool Open(const char *path) = 0;
    virtual void Close() = 0;
    virtual RecordMode GetMode() const = 0;
    // Whether this is a replay that does not wait for the clock.
    virtual bool IsCatchUp() const = 0;
    virtual uint32_t GetVersion() const = 0;
    virtual void EndFrame() = 0;
    // Starts a replay immediately, with everything that was recorded before the first frame. For code that needs this
    // data during startup.
    virtual void ApplyStartUp() {}

    virtual void RegisterKind(const RecordKind &kind) = 0;
    void RegisterKinds(std::span<const RecordKind> kinds) {
        for (const RecordKind &kind : kinds) RegisterKind(kind);
    }
    // Applies the record and takes ownership of it.
    virtual void Record(uint32_t kind, common::IRecordData *record, void *out) = 0;

    virtual void SetClientSize(int width, int height) = 0;
    virtual void GetClientSize(int &width, int &height) const = 0;
    virtual void SetGameVersion(int version) = 0;
    virtual void InstallFileHook() = 0;

    virtual void SetConfig(utils::XmlDoc *config, const char *fileName) = 0;
    // Returns the file to read instead of `path`, or null.
    virtual const char *GetReplacedPath(const char *path) const = 0;
    virtual void SetReplacedPath(const char *path, const char *replacement) = 0;

    // Results that a replay stores until the game requests them. StoreReply takes ownership of the record, and
    // TakeReply returns it to the caller.
    virtual void StoreReply(uint32_t dataType, uint32_t key, common::IRecordData *record) = 0;
    virtual common::IRecordData *TakeReply(uint32_t dataType, uint32_t key) = 0;

    virtual bool IsDumping() const = 0;
    virtual bool IsRecordDebug() const = 0;
};

// Returns null unless this run is being recorded.
inline IEventRecorder *GetActiveRecorder() {
    IEventRecorder *recorder = common::g_interfaces.eventRecorder;
    return recorder && recorder->GetMode() == RecordMode::Recording ? recorder : nullptr;
}

// Returns null unless this run is a replay.
inline IEventRecorder *GetActiveReplay() {
    IEventRecorder *recorder = common::g_interfaces.eventRecorder;
    return recorder && recorder->GetMode() == RecordMode::Replaying ? recorder : nullptr;
}

} // namespace kivo::game
