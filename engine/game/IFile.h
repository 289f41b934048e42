#pragma once

#include "engine/common/memory/Held.h"
#include "engine/filesystem/SeekOrigin.h"

#include <cstdint>
#include <memory>

namespace kivo::game {

using filesystem::SeekOrigin;

// A file that one of the game's file systems opened. One thread uses it at a time.
class IFile {
public:
    // The whole content; a zero byte follows it that GetSize does not count. Null for a stream.
    virtual const char *GetData() const = 0;
    // Shares the same bytes, so that they outlive the file. Empty for a stream.
    virtual std::shared_ptr<const char> GetSharedData() const = 0;
    virtual uint32_t GetSize() const = 0;

    // Returns how many bytes came; 0 at the end.
    virtual uint32_t Read(void *buffer, uint32_t count) = 0;
    virtual uint32_t Tell() const = 0;
    virtual bool IsStream() const = 0;
    virtual bool IsEOF() const = 0;
    // False when the target is refused; the position stays then.
    virtual bool Seek(int32_t offset, SeekOrigin origin = SeekOrigin::Start) = 0;

    // Closes the file and destroys this object. A FilePtr does it by itself.
    virtual void Release() = 0;

protected:
    virtual ~IFile() = default;
};

using FilePtr = common::Held<IFile>;

} // namespace kivo::game
