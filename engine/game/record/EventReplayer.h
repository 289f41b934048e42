#pragma once

#include "engine/game/record/Recording.h"

#include <atomic>
#include <deque>
#include <fstream>
#include <map>
#include <vector>

namespace kivo::game {

// Replays a recording: applies each record in the frame in which it was made, and ends the game after the last one.
// Main thread only.
class EventReplayer final : public Recording, private common::IRecordUnserializer {
public:
    ~EventReplayer() override { Reset(); }

    void Reset() override;
    // If there is no such file, looks for it in "./record/". If `path` is null, opens the newest recording there.
    bool Open(const char *path) override;
    void Close() override;
    // Call before Open. Everything that the replay reads is also written to this file as text.
    bool OpenDump(const char *path);
    bool IsDumping() const override { return dump_.is_open(); }
    RecordMode GetMode() const override { return RecordMode::Replaying; }
    bool IsCatchUp() const override { return isCatchUp_; }
    // What frame n has recorded takes effect at the end of frame n - 1.
    void EndFrame() override;
    void ApplyStartUp() override;

    void RegisterKind(const RecordKind &kind) override;
    void Record(uint32_t, common::IRecordData *record, void *) override { record->Release(); }

    void SetClientSize(int, int) override {}
    void GetClientSize(int &width, int &height) const override;
    void SetGameVersion(int version) override;

    void StoreReply(uint32_t dataType, uint32_t key, common::IRecordData *record) override;
    common::IRecordData *TakeReply(uint32_t dataType, uint32_t key) override;

private:
    struct Replies {
        uint32_t frame = 0; // in which the first of them was stored
        std::deque<common::IRecordData *> records;
        void Release();
    };

    void OnResourceOpened(const std::string &path, const IFile *file) override;
    bool Read(void *data, size_t length) override;
    void ReadFileTable();
    void ReadConfig();
    void DumpConfig(utils::XmlDoc &recorded);
    // Both return false when the replay is over.
    bool ApplyFrame(uint32_t frame);
    bool ApplyRecord();

    std::ofstream dump_;
    std::string content_;
    std::map<int32_t, uint32_t> files_; // by hash of the path; does not change while the game runs
    std::atomic<bool> comparesFiles_ = false;
    common::ByteReader records_; // the remaining ones
    common::ByteReader record_;  // the one that is being read
    int reads_ = 0;
    bool isCatchUp_ = false;
    std::map<uint32_t, common::RecordReader> readers_; // by kind
    std::vector<void (*)()> once_;
    std::vector<void (*)()> perFrame_;
    std::map<std::pair<uint32_t, uint32_t>, Replies> replies_; // by data type and key
};

} // namespace kivo::game
