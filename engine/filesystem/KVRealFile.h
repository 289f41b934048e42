#pragma once

#include "engine/filesystem/SeekOrigin.h"

#include <cstdint>
#include <memory>
#include <string>

namespace kivo::filesystem {

// A file of the machine, open for reading. Files of 4 GiB and more do not open.
// ReadAt and GetView may be called from several threads at once; the rest is for one thread at a time.
class KVRealFile {
public:
    virtual ~KVRealFile() = default;

    // Returns how many bytes came; the position plays no part.
    virtual uint32_t ReadAt(uint64_t offset, void *buffer, uint32_t size) const = 0;
    // The whole file where it lies in memory anyway, else empty.
    virtual std::shared_ptr<const char> GetView() const { return {}; }
    // As it was when the file was opened.
    virtual uint32_t GetSize() const = 0;
    virtual void Close() = 0;
    virtual bool IsClosed() const = 0;

    // Reading one piece after the other. A target past the end is allowed where the kind says so.
    virtual uint32_t Read(void *buffer, uint32_t size);
    virtual uint32_t Tell() const { return uint32_t(position_); }
    virtual bool Seek(int32_t offset, SeekOrigin origin);
    virtual bool IsEOF() const { return IsClosed() || position_ >= GetSize(); }

    // The absolute path without links, parts joined with '\'. Found out when asked, which costs a look at the disk.
    virtual std::string GetPath() const = 0;
    virtual std::string GetOpenerTag() const = 0;

    // The same file once more, with a position of its own at the start. Kinds that cannot share what they have open
    // go through the opener registered under their tag; empty when there is none.
    virtual std::shared_ptr<KVRealFile> Clone() const;

protected:
    uint64_t position_ = 0;
};

} // namespace kivo::filesystem
