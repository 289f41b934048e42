#pragma once

#include "engine/filesystem/KVFile.h"

namespace kivo::filesystem {

class KVRealFile;

// Reads a part of a file on disk when it is needed. The part is a whole file, or an uncompressed file in an archive.
// Several streams can share the same file on disk, and each has its own position.
class KVStreamFile final : public KVFile {
public:
    KVStreamFile() = default; // closed
    explicit KVStreamFile(std::shared_ptr<KVRealFile> file);
    KVStreamFile(std::shared_ptr<KVRealFile> file, uint32_t offset, uint32_t length);

    bool IsStream() const override { return true; }
    uint32_t Read(void *buffer, uint32_t size) override;
    uint32_t Tell() const override { return uint32_t(position_); }
    // Returns false for positions before the part. Positions after its end are allowed.
    bool Seek(int32_t offset, SeekOrigin origin) override;
    bool IsEOF() const override { return IsClosed() || position_ >= length_; }
    void Close() override { file_.reset(); }
    bool IsClosed() const override { return !file_; }
    uint32_t GetSize() const override { return length_; }
    const char *GetBuffer() const override { return nullptr; }
    std::shared_ptr<const char> GetData() const override { return {}; }
    const std::string &GetName() const override { return name_; }
    void SetName(const std::string &name) override { name_ = name; }

private:
    std::string name_;
    std::shared_ptr<KVRealFile> file_;
    uint32_t offset_ = 0; // start of the part in the real file
    uint32_t length_ = 0;
    uint64_t position_ = 0; // relative to offset_
};

} // namespace kivo::filesystem
