#pragma once

#include "engine/filesystem/SeekOrigin.h"

#include <cstdint>

namespace kivo::package {

using filesystem::SeekOrigin;

// How a package reaches its archive file. A descriptor is whatever Open gives; -1 is none.
class IOProc {
public:
    virtual ~IOProc() = default;
    virtual int32_t Open(const char *path) = 0;                                // for reading; -1: it failed
    virtual int32_t Read(int32_t descriptor, void *buffer, uint32_t size) = 0; // 0 at the end, -1 on error
    virtual bool Close(int32_t descriptor) = 0;
    virtual int64_t Seek(int32_t descriptor, int64_t offset, SeekOrigin origin) = 0; // the new position, or -1
    virtual int64_t Size(int32_t descriptor) = 0;                                    // bytes, or -1
};

// Files of the machine, through the system's own descriptors. Any thread may call.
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
