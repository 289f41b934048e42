/*
 * Moves frames between two processes through a named memory block that a named event guards. The
 * writer sends the name of the lock first, then the name and size of a block, and then a short
 * message for each frame it has copied. The reader follows these messages in order and copies the
 * pixels out under the lock. A change of size replaces the block. Names begin with the number of
 * the writing process, so that leftovers can be found.
 */
#include "lanternplay/ipc/FrameMapping.h"

#include "engine/common/ByteWriter.h"
#include "lanternplay/util/PlayerText.h"
#include "platform/Process.h"
#include "platform/SharedNames.h"

#include <ctime>
#include <utility>

namespace kivo::lanternplay {

namespace {

constexpr int32_t kSignature = 10000;
constexpr int kWritersWait = 20, kReadersWait = 200; // milliseconds
constexpr const char *kLockStem = "OSTREL_RUVO_LANTERNPLAY_VIDEO_FM_EVENT_";
constexpr const char *kBlockStem = "OSTREL_RUVO_LANTERNPLAY_VIDEO_FM_";

std::string NamesOf(int process, const char *stem) { return Format("%s%08X", stem, process); }

// Time and count keep names apart when a process number is reused or a process makes several
// blocks.
std::string MakeName(const char *stem) {
    static std::atomic<unsigned> count = 0;
    return NamesOf(platform::CurrentProcessId(), stem) + Format("%08X%04X", uint32_t(std::time(nullptr)), count++);
}

// The process may only name objects of this kind.
std::string ReadName(const IPCMessage &message, const char *stem) {
    // An empty result means that the name was refused, and the callers then open nothing.
    std::string name = WideToNarrow(message.Get<std::u16string>(1));
    return name.starts_with(stem) ? name : "";
}

} // namespace

void RemoveFrameNames(int process) {
    // The block stem is also the beginning of the lock stem, but the process number follows it
    // directly. So it does not match locks, and both stems are needed.
    for (const char *stem : {kLockStem, kBlockStem}) platform::RemoveSharedNames(NamesOf(process, stem));
}

FrameBlock::FrameBlock(int32_t width, int32_t height)
    : width_(width), height_(height), size_(kHeaderSize + size_t(width) * size_t(height) * 4) {}

FrameBlock::~FrameBlock() {
    if (view_) platform::SharedBlock::Unmap(view_, size_);
}

std::unique_ptr<FrameBlock> FrameBlock::Prepare(int32_t width, int32_t height) {
    // Checked before the size is calculated. With both sides at 16384, the pixels take 1 GiB, so
    // the multiplication cannot overflow.
    if (std::min(width, height) < 1 || std::max(width, height) > kMaxSide) return nullptr;
    return std::unique_ptr<FrameBlock>(new FrameBlock(width, height));
}

bool FrameBlock::Map() { return (view_ = static_cast<uint8_t *>(block_.Map(0, size_))); }

std::unique_ptr<FrameBlock> FrameBlock::Create(const std::string &name, int32_t width, int32_t height) {
    auto made = Prepare(width, height);
    if (!made || !made->block_.CreateNew(name, made->size_) || !made->Map()) return nullptr;
    // Writes the three words at offsets 0, 4 and 8.
    for (uint8_t *at = made->view_; const int32_t word : {kSignature, width, height})
        common::StoreNumber(std::exchange(at, at + sizeof word), word);
    return made;
}

std::unique_ptr<FrameBlock> FrameBlock::Open(const std::string &name, int32_t width, int32_t height) {
    auto opened = Prepare(width, height);
    return opened && opened->block_.Open(name) && opened->Map() ? std::move(opened) : nullptr;
}

FrameWriter::FrameWriter(IPCService &pipes) : pipes_(pipes) {
    const std::string name = MakeName(kLockStem);
    // The event must start as set, or the first frame would wait for a lock that nobody holds.
    if (lock_.Create(name)) lock_.Set();
    pipes_.Send({IPCCMD_FRAME_EVENT, Utf8ToWide(name)});
}

void FrameWriter::SendFrame(int32_t width, int32_t height, const void *pixels) {
    std::lock_guard guard(mutex_);
    if (isClosed_ || !pixels || !lock_.Wait(kWritersWait)) return;
    OpenFrameMapping(width, height);
    // The size comes from the block, so `pixels` must hold width * height * 4 bytes without
    // padding between rows.
    if (block_) std::memcpy(block_->GetPixels().data(), pixels, block_->GetPixels().size());
    // Released even if there is no block, or later frames would find the lock taken. It comes
    // before the message, so that the reader does not have to wait for it.
    lock_.Set();
    if (block_) pipes_.Send({IPCCMD_FRAME_READY});
}

void FrameWriter::OpenFrameMapping(int32_t width, int32_t height) {
    if (block_ && block_->GetWidth() == width && block_->GetHeight() == height) return;
    if (block_) CloseFrameMapping();
    const std::string name = MakeName(kBlockStem);
    block_ = FrameBlock::Create(name, width, height);
    // Sent after the block exists, because the reader opens it by name. If creation failed, the
    // next frame tries again.
    if (block_) pipes_.Send({IPCCMD_FRAME_MAP, Utf8ToWide(name), width, height});
}

void FrameWriter::CloseFrameMapping() {
    block_.reset();
    pipes_.Send({IPCCMD_FRAME_UNMAP});
}

// The library releases its view when the pipes are closed.
void FrameWriter::Close() {
    std::lock_guard guard(mutex_);
    // Set under the lock, so that no later frame can create a name after the names have been
    // removed.
    isClosed_ = true;
    block_.reset();
    RemoveFrameNames(platform::CurrentProcessId());
}

FrameReader::Frame FrameReader::OnCommand(const IPCMessage &message) {
    switch (message.Get<int32_t>(0)) {
    case IPCCMD_FRAME_EVENT:
        OpenLock(ReadName(message, kLockStem));
        break;
    case IPCCMD_FRAME_MAP:
        // A block without a lock is refused, so OnFrameReady can use `lock_` whenever there is a
        // block.
        if (lock_ && message.params.size() >= 4)
            OpenFrameMapping(ReadName(message, kBlockStem), message.Get<int32_t>(2), message.Get<int32_t>(3));
        break;
    case IPCCMD_FRAME_UNMAP:
        block_.reset();
        break;
    case IPCCMD_FRAME_READY:
        return OnFrameReady();
    }
    return {};
}

void FrameReader::OpenLock(const std::string &name) {
    auto lock = std::make_unique<platform::NamedEvent>();
    // If the new lock cannot be opened, the old one stays in use.
    if (name.empty() || !lock->Open(name)) return;
    lock_ = std::move(lock);
    platform::RemoveSharedName(name);
}

void FrameReader::OpenFrameMapping(const std::string &name, int32_t width, int32_t height) {
    block_ = name.empty() ? nullptr : FrameBlock::Open(name, width, height);
    // The old copy has the size of the old block. If it stayed, a timeout would return it with the
    // new width and height.
    pixels_.clear();
    if (block_) platform::RemoveSharedName(name);
}

FrameReader::Frame FrameReader::OnFrameReady() {
    if (!block_) return {};
    // The copy lets the process write its next frame while the host still uses this one. After a
    // timeout the previous copy stays, or null pixels if this block has not given one yet.
    if (lock_->Wait(kReadersWait)) {
        pixels_.assign(block_->GetPixels().begin(), block_->GetPixels().end());
        lock_->Set();
    }
    return {block_->GetWidth(), block_->GetHeight(), pixels_.empty() ? nullptr : pixels_.data()};
}

} // namespace kivo::lanternplay
