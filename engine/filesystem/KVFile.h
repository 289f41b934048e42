#pragma once

#include "engine/filesystem/SeekOrigin.h"

#include <cstdint>
#include <memory>
#include <string>

namespace kivo::filesystem {

// An engine file: the whole content in memory, or a stream that reads through an open real file.
// One thread uses a file at a time; two users of one content hold two files.
class KVFile {
public:
    virtual ~KVFile() = default;

    virtual bool IsStream() const = 0;
    // Returns how many bytes came; 0 at the end and on a closed file.
    virtual uint32_t Read(void *buffer, uint32_t size) = 0;
    virtual uint32_t Tell() const = 0;
    // False when the target is refused; the position stays then.
    virtual bool Seek(int32_t offset, SeekOrigin origin) = 0;
    virtual bool IsEOF() const = 0;
    // Lets go of the content. The size stays known.
    virtual void Close() = 0;
    virtual bool IsClosed() const = 0;
    virtual uint32_t GetSize() const = 0;

    // The whole content, with a zero byte behind it that the size does not count. Null for a stream.
    virtual const char *GetBuffer() const = 0;
    // Shares the same bytes, so that they outlive the file.
    virtual std::shared_ptr<const char> GetData() const = 0;

    // The path under which the file was opened.
    virtual const std::string &GetName() const = 0;
    virtual void SetName(const std::string &name) = 0;
};

} // namespace kivo::filesystem
