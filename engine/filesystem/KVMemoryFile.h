#pragma once

#include "engine/filesystem/KVFile.h"

namespace kivo::filesystem {

// A file whose whole content is in memory. Clones share the content, so cached files are never copied.
class KVMemoryFile final : public KVFile {
public:
    // Allocates the content without filling it. If there is not enough memory, logs an error and returns null.
    static std::shared_ptr<KVMemoryFile> Create(uint32_t size);
    // Returns a file with the same content and name. Its own position starts at 0.
    std::shared_ptr<KVMemoryFile> Clone() const;

    // Only for the code that creates the file, before others can use it.
    char *GetWritableBuffer() { return data_.get(); }
    void Shorten(uint32_t size);

    bool IsStream() const override { return false; }
    uint32_t Read(void *buffer, uint32_t size) override;
    uint32_t Tell() const override { return position_; }
    // Returns false for positions outside the content. The end of the content is valid.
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
    std::shared_ptr<char[]> data_; // one byte longer than the size, for a final 0
    uint32_t size_ = 0;
    uint32_t position_ = 0;
};

} // namespace kivo::filesystem
