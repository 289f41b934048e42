#pragma once

#include "engine/filesystem/SeekOrigin.h"

#include <cstdint>

namespace kivo::package {

using filesystem::SeekOrigin;

// Gives a package access to its archive file. Descriptors are the numbers that Open returns; -1 is invalid.
class IOProc {
public:
    virtual ~IOProc() = default;
    virtual int32_t Open(const char *path) = 0;                                // for reading; -1 on error
    virtual int32_t Read(int32_t descriptor, void *buffer, uint32_t size) = 0; // 0 at the end, -1 on error
    virtual bool Close(int32_t descriptor) = 0;
    virtual int64_t Seek(int32_t descriptor, int64_t offset, SeekOrigin origin) = 0; // the new position, or -1
    virtual int64_t Size(int32_t descriptor) = 0;                                    // bytes, or -1
};

// Reads files on disk with the system's own descriptors. Thread-safe.
class BaseIOProc final : public IOProc {
public:
    static BaseIOProc &Instance();

    int32_t Open(const char *path) override;
    int32_t Read(int32_t descriptor, void *buffer, uint32_t size) override;
    bool Close(int32_t descriptor) override;
    int64_t Seek(int32_t descriptor, int64_t offset, SeekOrigin origin) override;
    int64_t Size(int32_t descriptor) override;
};

} // namespace kivo::package
