#pragma once

#include "engine/rm/ResourceTypes.h"

namespace kivo::rm {

class IUpdateCommand;

// The bytes of a vertex or index buffer in ordinary memory. Locks write there, and the unlock turns the range into a
// command for the device copies. Used under the lock of the resource, or of the device copy, that owns it.
class KVMemoryImpl {
public:
    // Null for textures and surfaces, which have no such copies.
    static std::unique_ptr<KVMemoryImpl> Create(const ResourceDesc &desc);
    ~KVMemoryImpl();
    KVMemoryImpl(const KVMemoryImpl &) = delete;
    KVMemoryImpl &operator=(const KVMemoryImpl &) = delete;

    // Null, with an error in the log, when the range leaves the buffer.
    void *Dolock(LockRange range);
    // A command over the locked range. It reads the bytes here, so this copy outlives it.
    std::shared_ptr<IUpdateCommand> Unlock();
    // Takes over what a command of the same kind of buffer writes, and gives one over this copy's bytes for it; empty,
    // with nothing changed, for any other command and for one that leaves the buffer.
    std::shared_ptr<IUpdateCommand> Merge(const std::shared_ptr<IUpdateCommand> &command);

    const std::shared_ptr<uint8_t[]> &GetData() const { return bytes_; }
    uint32_t GetSize() const { return size_; }

private:
    KVMemoryImpl(ResourceType type, uint32_t size, const void *data);
    bool Holds(LockRange range) const { return uint64_t(range.offset) + range.size <= size_; }
    std::shared_ptr<IUpdateCommand> MakeCommand(LockRange range) const;

    const ResourceType type_;
    const uint32_t size_;
    std::shared_ptr<uint8_t[]> bytes_;
    LockRange locked_;
};

} // namespace kivo::rm
