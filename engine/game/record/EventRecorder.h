#pragma once

#include "engine/framework/Mutex.h"
#include "engine/game/record/Recording.h"

#include <cstdio>
#include <map>
#include <memory>
#include <vector>

namespace kivo::game {

// Writes a recording. Record may be called on any thread, everything else only on the main thread.
class EventRecorder final : public Recording, private common::IRecordSerializer {
public:
    ~EventRecorder() override { Reset(); }

    void Reset() override; // discards the records of the current frame
    // If `path` is null, the file is "./record/kivo[2024-01-31][23-59-59.123].rec".
    bool Open(const char *path) override;
    void Close() override;
    RecordMode GetMode() const override { return RecordMode::Recording; }
    bool IsCatchUp() const override { return false; }
    void EndFrame() override;

    void RegisterKind(const RecordKind &kind) override;
    void Record(uint32_t kind, common::IRecordData *record, void *out) override;

    void SetClientSize(int width, int height) override;
    void GetClientSize(int &, int &) const override {}
    void SetGameVersion(int version) override { header_.gameVersion = uint32_t(version); }
    void SetRecordDebug(bool on) { isRecordDebug_ = on; }

    void StoreReply(uint32_t, uint32_t, common::IRecordData *) override {}
    common::IRecordData *TakeReply(uint32_t, uint32_t) override { return nullptr; }

private:
    struct Pending {
        uint32_t kind;
        common::IRecordData *record;
    };
    struct CloseFile {
        void operator()(std::FILE *file) const { std::fclose(file); }
    };

    void OnResourceOpened(const std::string &path, const IFile *file) override;
    bool Write(const void *data, size_t length) override;
    bool WriteRecord(uint32_t frame, uint32_t kind, const std::string &data);
    bool WriteFile(const common::ByteWriter &bytes);
    bool WriteHeader();
    void WriteConfig();
    common::ByteWriter MakeFileTable();
    std::vector<Pending> TakePending();

    std::unique_ptr<std::FILE, CloseFile> file_;
    common::ByteWriter data_;   // content of the record that is being written
    common::ByteWriter record_; // the same with its header
    int writes_ = 0;
    sys::Mutex lock_;
    bool isOpen_ = false; // guarded by lock_, like everything below
    std::vector<Pending> pending_;
    std::map<int32_t, ContentHash> files_; // by the hashes of their paths, in the order of the file's table
};

} // namespace kivo::game
