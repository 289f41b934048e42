/*
 * Keeps the bytes of a vertex or index buffer in main memory and turns changes to them into update
 * commands. Dolock hands out an address and remembers the range for Unlock, while Merge copies in
 * the data of an existing command. Both check the range with Find before any byte changes, and the
 * resulting command gets an address inside this array.
 */
#include "engine/rm/KVMemoryImpl.h"

#include "engine/rm/ResourceLog.h"
#include "engine/rm/ResourceMemory.h"
#include "engine/rm/UpdateCommand.h"

#include <cstring>
#include <utility>

namespace kivo::rm {
namespace {

template <class Buffer>
class BufferMemory final : public KVMemoryImpl {
public:
    using Command = UpdateBufferCommand<Buffer>;

    BufferMemory(std::shared_ptr<uint8_t[]> bytes, uint32_t size) : KVMemoryImpl(std::move(bytes), size) {}

    std::shared_ptr<IUpdateCommand> Merge(const std::shared_ptr<IUpdateCommand> &command) override {
        const auto *write = dynamic_cast<const Command *>(command.get());
        if (!write) return {};
        const auto [offset, size, data] = write->GetRange();
        uint8_t *bytes = Find({offset, size});
        if (!bytes) return {};
        // Uses memmove because the data may lie in this same array: MakeCommand hands out
        // addresses inside it. An empty write skips the call, so its data pointer does not matter.
        if (size) std::memmove(bytes, data, size);
        return MakeCommand({offset, size});
    }

private:
    std::shared_ptr<IUpdateCommand> MakeCommand(LockRange range) const override {
        return Command::Create(range.offset, range.size, GetData().get() + range.offset);
    }
    const char *GetName() const override {
        return Buffer::kType == ResourceType::VertexBuffer ? "KVVertexBufferMemoryImpl" : "KVIndexBufferMemoryImpl";
    }
};

template <class Buffer>
std::unique_ptr<KVMemoryImpl> MakeCopy(uint32_t size, const void *data, ResourceUsage usage) {
    // Gives null instead of an exception if memory runs out. The array is not zeroed, so without
    // initial data its contents are undefined until written.
    std::shared_ptr<uint8_t[]> bytes(new (std::nothrow) uint8_t[size]);
    if (!bytes) {
        LogError("Failed to init memory resource type %d, usage %d", int(Buffer::kType), int(usage));
        return nullptr;
    }
    if (data) std::memcpy(bytes.get(), data, size);
    return std::make_unique<BufferMemory<Buffer>>(std::move(bytes), size);
}

} // namespace

std::unique_ptr<KVMemoryImpl> KVMemoryImpl::Create(const ResourceDesc &desc, ResourceUsage usage) {
    if (const auto *vertices = std::get_if<VertexBufferDesc>(&desc))
        return MakeCopy<VertexBufferImpl>(vertices->size, vertices->data, usage);
    if (const auto *indices = std::get_if<IndexBufferDesc>(&desc))
        return MakeCopy<IndexBufferImpl>(indices->size, indices->data, usage);
    return nullptr;
}

KVMemoryImpl::KVMemoryImpl(std::shared_ptr<uint8_t[]> bytes, uint32_t size) : bytes_(std::move(bytes)), size_(size) {
    AddMemoryCopy(size_);
}
KVMemoryImpl::~KVMemoryImpl() { SubtractMemoryCopy(size_); }

uint8_t *KVMemoryImpl::Find(LockRange range) const {
    // The sum needs 64 bits: offset 0xFFFFFFF0 plus size 0x20 would wrap to 0x10 and pass. An
    // empty range at the very end is allowed.
    if (uint64_t(range.offset) + range.size <= size_) return bytes_.get() + range.offset;
    LogError("%s::Dolock overflow! %d + %d > %d", GetName(), int(range.offset), int(range.size), int(size_));
    return nullptr;
}

void *KVMemoryImpl::Dolock(LockRange range) {
    uint8_t *bytes = Find(range);
    // A failed lock resets the range, so that Unlock cannot pick up an older one.
    locked_ = bytes ? range : LockRange();
    return bytes;
}

std::shared_ptr<IUpdateCommand> KVMemoryImpl::Unlock() { return MakeCommand(std::exchange(locked_, {})); }

} // namespace kivo::rm
