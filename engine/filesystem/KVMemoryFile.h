#pragma once

#include "engine/filesystem/KVFile.h"

namespace kivo::filesystem {

// A file whose whole content is in memory. Clones share the bytes, so a cached file is never copied.
class KVMemoryFile final : public KVFile {
public:
    // The content is left to be filled in. Empty, with an error line, when there is not enough memory.
    static std::shared_ptr<KVMemoryFile> Create(uint32_t size);
    // The same bytes and name, with a position of its own at the start.
    std::shared_ptr<KVMemoryFile> Clone() const;

    // For whoever makes the file, until it is handed out.
    char *GetWritableBuffer() { return data_.get(); }
    void Shorten(uint32_t size);

    bool IsStream() const override { return false; }
    uint32_t Read(void *buffer, uint32_t size) override;
    uint32_t Tell() const override { return position_; }
    // Refuses every target outside the content; its end is inside.
    bool Seek(int32_t offset, SeekOrigin origin) override;
    bool IsEOF() const override { return position_ == size_; }
    void Close() override { data_.reset(); }
    bool IsClosed() const override { return !data_; }
    uint32_t GetSize() const override { return size_; }
    const char *GetBuffer() const override { return data_.get(); }
    std::shared_ptr<const char> GetData() const override { return {data_, data_.get()}; }
    const std::string &GetName() const override;
    void SetName(const std::string &name) override { name_ = std::make_shared<const std::string>(name); }

private:
    std::shared_ptr<const std::string> name_;
    std::shared_ptr<char[]> data_; // one byte more than the size, always 0
    uint32_t size_ = 0;
    uint32_t position_ = 0;
};

} // namespace kivo::filesystem
