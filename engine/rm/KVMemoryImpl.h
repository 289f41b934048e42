#pragma once

#include "engine/rm/ResourceTypes.h"

namespace kivo::rm {

class IUpdateCommand;

// A copy of a vertex or index buffer in main memory. Locks write to it, and unlocking creates a command that updates
// the device copies. Not thread-safe: protected by the lock of the resource or device copy that owns it.
class KVMemoryImpl {
public:
    // Returns null for textures and surfaces, which have no such copies, and if there is not enough memory.
    static std::unique_ptr<KVMemoryImpl> Create(const ResourceDesc &desc, ResourceUsage usage);
    virtual ~KVMemoryImpl();
    KVMemoryImpl(const KVMemoryImpl &) = delete;
    KVMemoryImpl &operator=(const KVMemoryImpl &) = delete;

    // If the range exceeds the buffer, logs an error and returns null.
    void *Dolock(LockRange range);
    // Returns a command that writes the locked range. The command reads the data from this object, which must outlive
    // it.
    std::shared_ptr<IUpdateCommand> Unlock();
    // Applies a write command to this copy, and returns a command that writes the same range from this copy. If the
    // command is for another kind of buffer or exceeds this one, changes nothing and returns null.
    virtual std::shared_ptr<IUpdateCommand> Merge(const std::shared_ptr<IUpdateCommand> &command) = 0;

    const std::shared_ptr<uint8_t[]> &GetData() const { return bytes_; }
    uint32_t GetSize() const { return size_; }

protected:
    KVMemoryImpl(std::shared_ptr<uint8_t[]> bytes, uint32_t size);
    // Returns the address of the range. If it exceeds the buffer, logs an error and returns null.
    uint8_t *Find(LockRange range) const;
    virtual std::shared_ptr<IUpdateCommand> MakeCommand(LockRange range) const = 0;
    virtual const char *GetName() const = 0; // for log messages

private:
    const std::shared_ptr<uint8_t[]> bytes_;
    const uint32_t size_;
    LockRange locked_;
};

} // namespace kivo::rm
