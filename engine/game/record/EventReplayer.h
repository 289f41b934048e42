#pragma once

#include "engine/game/record/Recording.h"

#include <atomic>
#include <deque>
#include <fstream>
#include <map>
#include <vector>

namespace kivo::game {

// Feeds a recording back into the frames that it came from, and ends the game after the last of them. Main thread only.
class EventReplayer final : public Recording, private common::IRecordUnserializer {
public:
    ~EventReplayer() override { Reset(); }

    void Reset() override;
    // A name that is not found as it is is looked for in "./record/". Null: the newest recording there.
    bool Open(const char *path) override;
    void Close() override;
    // Before Open: what the replay reads is also written there as text.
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
        uint32_t frame = 0; // that stored the first of them
        std::deque<common::IRecordData *> records;
        void Release();
    };

    void OnResourceOpened(const std::string &path, const IFile *file) override;
    bool Read(void *data, size_t length) override;
    void ReadFileTable();
    void ReadConfig();
    void DumpConfig(utils::XmlDoc &recorded);
    // Both are false when the replay is over.
    bool ApplyFrame(uint32_t frame);
    bool ApplyRecord();

    std::ofstream dump_;
    std::string content_;
    std::map<int32_t, uint32_t> files_; // by the hashes of their paths; stays as it is while the game runs
    std::atomic<bool> comparesFiles_ = false;
    common::ByteReader records_; // those to come
    common::ByteReader record_;  // the one that is being read
    int reads_ = 0;
    bool isCatchUp_ = false;
    std::map<uint32_t, common::RecordReader> readers_; // by kind
    std::vector<void (*)()> once_;
    std::vector<void (*)()> perFrame_;
    std::map<std::pair<uint32_t, uint32_t>, Replies> replies_; // by data type and key
};

} // namespace kivo::game
