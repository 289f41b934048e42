#pragma once

#include "engine/filesystem/SeekOrigin.h"

#include <cstdint>
#include <memory>
#include <string>

namespace kivo::filesystem {

// A file of the machine, open for reading. Files of 4 GiB and more do not open.
// ReadAt may be called from several threads at once; the rest is for one thread at a time.
class KVRealFile {
public:
    virtual ~KVRealFile() = default;

    virtual uint32_t Read(void *buffer, uint32_t size) = 0;
    // Reads from an offset of the file and leaves the position alone. Returns how many bytes came.
    virtual uint32_t ReadAt(uint32_t offset, void *buffer, uint32_t size) const = 0;
    virtual uint32_t Tell() const = 0;
    virtual bool Seek(int32_t offset, SeekOrigin origin) = 0;
    // As it was when the file was opened.
    virtual uint32_t GetSize() const = 0;
    virtual bool IsEOF() const = 0;
    virtual void Close() = 0;
    virtual bool IsClosed() const = 0;

    // The absolute path without links, parts joined with '\'. Found out when asked, which costs a look at the disk.
    virtual std::string GetPath() const = 0;
    virtual std::string GetOpenerTag() const = 0;

    // The same file once more, with a position of its own at the start. Empty when the opener is not registered.
    virtual std::shared_ptr<KVRealFile> Clone() const;
};

} // namespace kivo::filesystem
