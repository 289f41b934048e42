#include "engine/package/KivoPackage.h"

#include "engine/filesystem/KVFile.h"
#include "engine/filesystem/KVRealFile.h"
#include "engine/filesystem/archive/FindByName.h"
#include "engine/framework/Path.h"

#include <algorithm>
#include <limits>
#include <mutex>

namespace kivo::package {
namespace {

using filesystem::FindByName;
using filesystem::KpkHeader;
using filesystem::KpkIndexEntry;

// The file of an IOProc descriptor. All readers share its position.
class ProcFile final : public filesystem::KVRealFile {
public:
    ProcFile(IOProc &io, int32_t descriptor, std::string path)
        : io_(io), descriptor_(descriptor), path_(std::move(path)),
          size_(uint32_t(std::clamp<int64_t>(io.Size(descriptor), 0, std::numeric_limits<uint32_t>::max()))) {}
    ~ProcFile() override { Close(); }

    uint32_t ReadAt(uint64_t offset, void *buffer, uint32_t size) const override {
        std::lock_guard lock(mutex_);
        if (IsClosed() || io_.Seek(descriptor_, int64_t(offset), SeekOrigin::Start) < 0) return 0;
        uint32_t total = 0;
        while (total < size) {
            const int32_t count = io_.Read(descriptor_, static_cast<char *>(buffer) + total, size - total);
            if (count <= 0) break;
            total += uint32_t(count);
        }
        return total;
    }
    uint32_t GetSize() const override { return size_; }
    void Close() override {
        if (!IsClosed()) io_.Close(std::exchange(descriptor_, -1));
    }
    bool IsClosed() const override { return descriptor_ == -1; }
    std::string GetPath() const override { return path_; }
    std::string GetOpenerTag() const override { return {}; }

private:
    IOProc &io_;
    int32_t descriptor_;
    const std::string path_;
    const uint32_t size_;
    mutable std::mutex mutex_;
};

} // namespace

void KivoPackage::Close() {
    archive_.reset();
    index_.clear();
}

void KivoPackage::SetIOProc(IOProc *io) {
    if (!io || io == io_) return;
    Close();
    io_ = io;
}

bool KivoPackage::OpenFile(const std::string &name) {
    Close();
    const std::string path = framework::Path(name + ".kpk").ToString();
    const int32_t descriptor = io_->Open(path.c_str());
    if (descriptor != -1) archive_.emplace(std::make_shared<ProcFile>(*io_, descriptor, path));
    return bool(archive_);
}

int32_t KivoPackage::Open(const std::string &name) {
    KpkHeader header;
    auto index = OpenFile(name) ? ReadKpkIndex(*archive_, header) : std::nullopt;
    if (!index) {
        Close();
        return 0;
    }
    index_ = std::move(*index);
    return header.count;
}

bool KivoPackage::OpenWithIndex(const std::string &name, std::span<const uint8_t> index) {
    KpkHeader header;
    auto entries = filesystem::ReadKpkIndex(index);
    const std::vector<uint8_t> head = OpenFile(name) ? archive_->Read(0, KpkHeader::kSize) : std::vector<uint8_t>();
    common::ByteReader in(head);
    if (!entries || !Read(in, header)) {
        Close();
        return false;
    }
    index_ = std::move(*entries);
    return true;
}

bool KivoPackage::ReadMember(const std::string &name, bool unpack, ByteBuffer &buffer) const {
    const KpkIndexEntry *entry = FindByName(index_, name);
    if (!entry) return false;
    filesystem::Member member = {entry->offset, entry->packedSize, entry->size, GetUncodedCompression(*entry)};
    if (!unpack) member = {entry->offset, entry->packedSize, entry->packedSize, filesystem::Compression::Stored};
    const std::shared_ptr<filesystem::KVFile> file = archive_->Open(member, false).file;
    if (file) buffer.assign(file->GetBuffer(), file->GetBuffer() + file->GetSize());
    return bool(file);
}

bool KivoPackage::Exists(const std::string &name) const { return FindByName(index_, name) != nullptr; }

std::optional<KivoPackage::Info> KivoPackage::GetInfo(const std::string &name) const {
    const KpkIndexEntry *entry = FindByName(index_, name);
    if (!entry) return {};
    return Info{entry->offset, entry->size, entry->packedSize == entry->size};
}

bool KivoPackage::LoadIntoMemory() {
    constexpr uint32_t kMaxImageSize = 20 << 20;
    if (!archive_ || archive_->GetSize() > kMaxImageSize) return false;
    archive_->KeepInMemory(true);
    return archive_->IsKeptInMemory();
}

void KivoPackage::ReleaseMemory() {
    if (archive_) archive_->KeepInMemory(false);
}

} // namespace kivo::package
