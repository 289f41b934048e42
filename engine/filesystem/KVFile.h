#pragma once

#include "engine/filesystem/SeekOrigin.h"

#include <cstdint>
#include <memory>
#include <string>

namespace kivo::filesystem {

// A file of the engine. Its content is either completely in memory, or a stream that reads from a file on disk. Not
// thread-safe: if two users read the same content, each needs its own KVFile.
class KVFile {
public:
    virtual ~KVFile() = default;

    virtual bool IsStream() const = 0;
    // Returns the number of bytes read. 0 at the end, and for a closed file.
    virtual uint32_t Read(void *buffer, uint32_t size) = 0;
    virtual uint32_t Tell() const = 0;
    // Returns false if the position is invalid. It then does not change.
    virtual bool Seek(int32_t offset, SeekOrigin origin) = 0;
    virtual bool IsEOF() const = 0;
    // Releases the content. GetSize still works.
    virtual void Close() = 0;
    virtual bool IsClosed() const = 0;
    virtual uint32_t GetSize() const = 0;

    // Returns the whole content, followed by a zero byte that GetSize does not include. Null for a stream.
    virtual const char *GetBuffer() const = 0;
    // The same content with shared ownership, so that it can outlive the file.
    virtual std::shared_ptr<const char> GetData() const = 0;

    // The path with which the file was opened.
    virtual const std::string &GetName() const = 0;
    virtual void SetName(const std::string &name) = 0;
};

} // namespace kivo::filesystem
