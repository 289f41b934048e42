#pragma once

#include "engine/rm/ResourceTypes.h"

namespace kivo::rm {

class IUpdateCommand;

// The bytes of a vertex or index buffer in ordinary memory. Locks write there, and the unlock turns the range into a
// command for the device copies. Used under the lock of the resource, or of the device copy, that owns it.
class KVMemoryImpl {
public:
    // Null for textures and surfaces, which have no such copies, and when there is no memory.
    static std::unique_ptr<KVMemoryImpl> Create(const ResourceDesc &desc, ResourceUsage usage);
    virtual ~KVMemoryImpl();
    KVMemoryImpl(const KVMemoryImpl &) = delete;
    KVMemoryImpl &operator=(const KVMemoryImpl &) = delete;

    // Null, with an error in the log, when the range leaves the buffer.
    void *Dolock(LockRange range);
    // A command over the locked range. It reads the bytes here, so this copy outlives it.
    std::shared_ptr<IUpdateCommand> Unlock();
    // Takes over what a command of the same kind of buffer writes, and gives one over this copy's bytes for it; empty,
    // with nothing changed, for any other command and for one that leaves the buffer.
    virtual std::shared_ptr<IUpdateCommand> Merge(const std::shared_ptr<IUpdateCommand> &command) = 0;

    const std::shared_ptr<uint8_t[]> &GetData() const { return bytes_; }
    uint32_t GetSize() const { return size_; }

protected:
    KVMemoryImpl(std::shared_ptr<uint8_t[]> bytes, uint32_t size);
    // Where the range's bytes lie; null, with an error in the log, when it leaves the buffer.
    uint8_t *Find(LockRange range) const;
    virtual std::shared_ptr<IUpdateCommand> MakeCommand(LockRange range) const = 0;
    virtual const char *GetName() const = 0; // for messages

private:
    const std::shared_ptr<uint8_t[]> bytes_;
    const uint32_t size_;
    LockRange locked_;
};

} // namespace kivo::rm
