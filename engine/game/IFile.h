#pragma once

#include "engine/common/memory/Held.h"
#include "engine/filesystem/SeekOrigin.h"

#include <cstdint>
#include <memory>

namespace kivo::game {

using filesystem::SeekOrigin;

// A file that was opened by one of the game's file systems. Only one thread at a time may use it.
class IFile {
public:
    // Returns the whole content, followed by a zero byte that GetSize does not count. Null for a stream.
    virtual const char *GetData() const = 0;
    // Returns the same bytes with shared ownership, so that they can outlive the file. Empty for a stream.
    virtual std::shared_ptr<const char> GetSharedData() const = 0;
    virtual uint32_t GetSize() const = 0;

    // Returns the number of bytes that were read; 0 at the end.
    virtual uint32_t Read(void *buffer, uint32_t count) = 0;
    virtual uint32_t Tell() const = 0;
    virtual bool IsStream() const = 0;
    virtual bool IsEOF() const = 0;
    // Returns false and keeps the position if the target is invalid.
    virtual bool Seek(int32_t offset, SeekOrigin origin = SeekOrigin::Start) = 0;

    // Closes the file and destroys this object. A FilePtr calls it automatically.
    virtual void Release() = 0;

protected:
    virtual ~IFile() = default;
};

using FilePtr = common::Held<IFile>;

} // namespace kivo::game
