#pragma once

#include "engine/filesystem/SeekOrigin.h"

#include <cstdint>
#include <memory>
#include <string>

namespace kivo::filesystem {

// A file on disk, open for reading. Files of 4 GiB and more cannot be opened. ReadAt and GetView are thread-safe, the
// other functions are not.
class KVRealFile {
public:
    virtual ~KVRealFile() = default;

    // Returns the number of bytes read. Does not use or change the position.
    virtual uint32_t ReadAt(uint64_t offset, void *buffer, uint32_t size) const = 0;
    // Returns the whole file if it is in memory anyway, otherwise null.
    virtual std::shared_ptr<const char> GetView() const { return {}; }
    // The size when the file was opened.
    virtual uint32_t GetSize() const = 0;
    virtual void Close() = 0;
    virtual bool IsClosed() const = 0;

    // Sequential reading. Some openers allow positions after the end, see DiskOpeners.h.
    virtual uint32_t Read(void *buffer, uint32_t size);
    virtual uint32_t Tell() const { return uint32_t(position_); }
    virtual bool Seek(int32_t offset, SeekOrigin origin);
    virtual bool IsEOF() const { return IsClosed() || position_ >= GetSize(); }

    // The absolute path without links, with '\' as the separator. Calculated at each call, which accesses the disk.
    virtual std::string GetPath() const = 0;
    virtual std::string GetOpenerTag() const = 0;

    // Returns the same file with a separate position that starts at 0. Types that cannot share an open file use the
    // opener that is registered for their tag. Null if there is none.
    virtual std::shared_ptr<KVRealFile> Clone() const;

protected:
    uint64_t position_ = 0;
};

} // namespace kivo::filesystem
