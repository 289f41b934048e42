#pragma once

#include "engine/loading/IEventRecorder.h"

namespace kivo::game {

// The recorder of a game that neither records nor replays.
class EventRecorderNull : public IEventRecorder {
public:
    void Reset() override {}
    bool Open(const char *) override { return true; }
    void Close() override {}
    RecordMode GetMode() const override { return RecordMode::None; }
    bool IsCatchUp() const override { return false; }
    uint32_t GetVersion() const override { return 0; }
    void EndFrame() override {}
    void RegisterKind(const RecordKind &) override {}
    void Record(uint32_t, common::IRecordData *record, void *out) override {
        record->Apply(out);
        record->Release();
    }
    void SetClientSize(int, int) override {}
    void GetClientSize(int &, int &) const override {}
    void SetGameVersion(int) override {}
    void InstallFileHook() override {}
    void SetConfig(utils::XmlDoc *, const char *) override {}
    const char *GetReplacedPath(const char *) const override { return nullptr; }
    void SetReplacedPath(const char *, const char *) override {}
    void StoreReply(uint32_t, uint32_t, common::IRecordData *) override {}
    common::IRecordData *TakeReply(uint32_t, uint32_t) override { return nullptr; }
    bool IsDumping() const override { return false; }
    bool IsRecordDebug() const override { return false; }
};

} // namespace kivo::game
