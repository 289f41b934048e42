#pragma once

#include "engine/game/record/EventRecorderNull.h"
#include "tests/support/RecordBytes.h"

#include <deque>
#include <map>
#include <vector>

namespace kivo::tests {

// Records events into memory, and replays all of them at once.
class FakeRecorder final : public game::EventRecorderNull {
public:
    void Replay() {
        mode = game::RecordMode::Replaying;
        for (uint32_t kind : recorded) {
            common::IRecordData *record = readers_.at(kind)(bytes);
            record->Apply(nullptr);
            if (!std::exchange(keepsRecord_, false)) record->Release();
        }
    }

    game::RecordMode GetMode() const override { return mode; }
    bool IsCatchUp() const override { return isCatchUp; }
    void RegisterKind(const game::RecordKind &kind) override { readers_[kind.kind] = kind.reader; }
    void Record(uint32_t kind, common::IRecordData *record, void *out) override {
        record->Apply(out);
        recorded.push_back(kind);
        record->Write(bytes);
        record->Release();
    }
    void StoreReply(uint32_t dataType, uint32_t key, common::IRecordData *record) override {
        replies_[{dataType, key}].push_back(record);
        keepsRecord_ = true;
    }
    common::IRecordData *TakeReply(uint32_t dataType, uint32_t key) override {
        auto &replies = replies_[{dataType, key}];
        if (replies.empty()) return nullptr;
        common::IRecordData *record = replies.front();
        replies.pop_front();
        return record;
    }

    game::RecordMode mode = game::RecordMode::None;
    bool isCatchUp = false;
    RecordBytes bytes;
    std::vector<uint32_t> recorded; // kinds of the events

private:
    std::map<uint32_t, common::RecordReader> readers_;
    std::map<std::pair<uint32_t, uint32_t>, std::deque<common::IRecordData *>> replies_;
    bool keepsRecord_ = false;
};

} // namespace kivo::tests
