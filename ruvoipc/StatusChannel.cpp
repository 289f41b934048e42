#include "ruvoipc/StatusChannel.h"

#include "engine/common/ByteReader.h"
#include "engine/common/ByteWriter.h"
#include "platform/Clock.h"

#include <random>
#include <utility>

namespace kivo::ruvoipc {

constexpr size_t kMappingSize = 65536;

RuvoStatusBlock RuvoStatusBlock::Empty() { return {.tick = platform::TickCount()}; }

void StatusChannel::Open(std::string &name) {
    if (block_.IsOpen()) return;
    const bool isNew = name.empty();
    // The time alone is not unique: another game that starts at the same moment would replace this one's lock.
    if (isNew)
        name = std::to_string(int32_t(platform::TickCount())) + "_" + std::to_string(std::random_device()() >> 1);
    name_ = name;
    const std::string lockName = "Global\\RUVOIPC_FILEMAP_EVENT_" + name, blockName = "RUVOIPC_FILEMAP_" + name;
    lock_ = std::make_unique<platform::NamedEvent>();
    if (!(isNew ? lock_->Create(lockName) : lock_->Open(lockName))) return;
    if (!(isNew ? block_.Create(blockName, kMappingSize) : block_.Open(blockName))) return;
    view_ = static_cast<uint8_t *>(block_.Map(0, RuvoStatusBlock::kSize));
    if (!isNew) return;
    lock_->Set();
    RuvoStatusBlock empty;
    Write(empty, 0);
}

void StatusChannel::Close() {
    if (view_) platform::SharedBlock::Unmap(std::exchange(view_, nullptr), RuvoStatusBlock::kSize);
    block_.Close();
    lock_.reset();
}

bool StatusChannel::Lock(int milliseconds) {
    constexpr int kSlice = 100;
    for (; view_ && milliseconds > 0 && !isAborted_; milliseconds -= kSlice)
        if (lock_->Wait(kSlice)) return true;
    return false;
}

bool StatusChannel::Read(RuvoStatusBlock &block) {
    if (!Lock(1000)) return false;
    common::ByteReader reader(view_, RuvoStatusBlock::kSize);
    const auto read = [&](auto &...fields) { (reader.Read(fields), ...); };
    read(block.cbSize, block.attached, block.reserved1, block.reserved2, block.tick, block.status, block.pid);
    lock_->Set();
    return true;
}

bool StatusChannel::Write(RuvoStatusBlock &block, int status) {
    if (!Lock(5000)) return false;
    block.tick = platform::TickCount();
    block.status = status;
    uint8_t *next = view_;
    for (uint32_t word : {block.cbSize, uint32_t(block.attached), block.reserved1, block.reserved2, block.tick,
                          uint32_t(status), uint32_t(block.pid)})
        common::StoreNumber<uint32_t>(std::exchange(next, next + 4), word, common::ByteOrder::Little);
    lock_->Set();
    return true;
}

} // namespace kivo::ruvoipc
