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

// Writes what drives a run of the game, frame by frame, or feeds such a recording back. Published as
// "IEventRecorder_1.0"; without a recording the published object does nothing.
class IEventRecorder {
public:
    static IEventRecorder *&ServiceSlot() { return common::g_interfaces.eventRecorder; }

    virtual ~IEventRecorder() = default;
    virtual void Reset() = 0;
    // Null: a name made from the time, or the newest recording.
    virtual bool Open(const char *path) = 0;
    virtual void Close() = 0;
    virtual RecordMode GetMode() const = 0;
    // A replay that does not wait for the clock.
    virtual bool IsCatchUp() const = 0;
    virtual uint32_t GetVersion() const = 0;
    virtual void EndFrame() = 0;
    // A replay begins now, with what was recorded before the first frame. For whoever needs that during the start.
    virtual void ApplyStartUp() {}

    virtual void RegisterKind(const RecordKind &kind) = 0;
    void RegisterKinds(std::span<const RecordKind> kinds) {
        for (const RecordKind &kind : kinds) RegisterKind(kind);
    }
    // Applies the record and takes it over.
    virtual void Record(uint32_t kind, common::IRecordData *record, void *out) = 0;

    virtual void SetClientSize(int width, int height) = 0;
    virtual void GetClientSize(int &width, int &height) const = 0;
    virtual void SetGameVersion(int version) = 0;
    virtual void InstallFileHook() = 0;

    virtual void SetConfig(utils::XmlDoc *config, const char *fileName) = 0;
    // The file to read in place of `path`, or null.
    virtual const char *GetReplacedPath(const char *path) const = 0;
    virtual void SetReplacedPath(const char *path, const char *replacement) = 0;

    // Answers that a replay keeps until the game asks for them. Storing hands the record over, taking hands it back.
    virtual void StoreReply(uint32_t dataType, uint32_t key, common::IRecordData *record) = 0;
    virtual common::IRecordData *TakeReply(uint32_t dataType, uint32_t key) = 0;

    virtual bool IsDumping() const = 0;
    virtual bool IsRecordDebug() const = 0;
};

// Null unless this run is being recorded.
inline IEventRecorder *GetActiveRecorder() {
    IEventRecorder *recorder = common::g_interfaces.eventRecorder;
    return recorder && recorder->GetMode() == RecordMode::Recording ? recorder : nullptr;
}

// Null unless this run is a replay.
inline IEventRecorder *GetActiveReplay() {
    IEventRecorder *recorder = common::g_interfaces.eventRecorder;
    return recorder && recorder->GetMode() == RecordMode::Replaying ? recorder : nullptr;
}

} // namespace kivo::game
