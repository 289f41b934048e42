#include "engine/package/KivoPackage.h"

#include "engine/filesystem/archive/FindByName.h"
#include "engine/framework/Path.h"

namespace kivo::package {

using filesystem::FindByName;
using filesystem::KpkHeader;
using filesystem::KpkIndexEntry;

std::optional<std::vector<KpkIndexEntry>> ReadKpkIndex(std::span<const uint8_t> bytes) {
    if (bytes.size() % KpkIndexEntry::kSize != 0) return {};
    std::vector<KpkIndexEntry> index(bytes.size() / KpkIndexEntry::kSize);
    common::ByteReader in(bytes);
    for (KpkIndexEntry &entry : index) Read(in, entry);
    return index;
}

KivoPackage::~KivoPackage() { Close(); }

void KivoPackage::Close() {
    if (descriptor_ != -1) io_->Close(descriptor_);
    descriptor_ = -1;
    index_.clear();
    ReleaseMemory();
}

void KivoPackage::SetIOProc(IOProc *io) {
    if (!io || io == io_) return;
    Close();
    io_ = io;
}

bool KivoPackage::OpenFile(const std::string &name, KpkHeader &header) {
    Close();
    descriptor_ = io_->Open(framework::Path(name + ".kpk").c_str());
    uint8_t bytes[KpkHeader::kSize];
    if (descriptor_ == -1 || !ReadAt(0, bytes)) return false;
    common::ByteReader in(bytes);
    return Read(in, header);
}

int32_t KivoPackage::Open(const std::string &name) {
    KpkHeader header;
    if (OpenFile(name, header) && header.count > 0) {
        uint64_t size = uint64_t(header.count) * KpkIndexEntry::kSize;
        bool inside = int64_t(header.indexOffset + size) <= io_->Size(descriptor_);
        ByteBuffer bytes(inside ? size : 0);
        if (inside && ReadAt(header.indexOffset, bytes)) {
            index_ = *ReadKpkIndex(bytes);
            return header.count;
        }
    }
    Close();
    return 0;
}

bool KivoPackage::OpenWithIndex(const std::string &name, std::span<const uint8_t> index) {
    KpkHeader header;
    auto entries = ReadKpkIndex(index);
    if (!OpenFile(name, header) || !entries) {
        Close();
        return false;
    }
    index_ = std::move(*entries);
    return true;
}

bool KivoPackage::ReadAt(uint64_t offset, std::span<uint8_t> out) {
    std::lock_guard lock(mutex_);
    if (io_->Seek(descriptor_, int64_t(offset), SeekOrigin::Start) < 0) return false;
    while (!out.empty()) {
        int32_t count = io_->Read(descriptor_, out.data(), uint32_t(out.size()));
        if (count <= 0) return false;
        out = out.subspan(size_t(count));
    }
    return true;
}

bool KivoPackage::ReadPacked(const KpkIndexEntry &entry, ByteBuffer &packed) {
    std::shared_ptr<const ByteBuffer> image;
    {
        std::lock_guard lock(mutex_);
        image = image_;
    }
    uint64_t end = uint64_t(entry.offset) + entry.packedSize;
    if (image && end <= image->size()) {
        packed.assign(image->begin() + entry.offset, image->begin() + ptrdiff_t(end));
        return true;
    }
    if (descriptor_ == -1 || int64_t(end) > io_->Size(descriptor_)) return false;
    packed.resize(entry.packedSize);
    return ReadAt(entry.offset, packed);
}

bool KivoPackage::ReadRawFile(const std::string &name, ByteBuffer &buffer) {
    const KpkIndexEntry *entry = FindByName(index_, name);
    ByteBuffer packed;
    if (!entry || !ReadPacked(*entry, packed)) return false;
    buffer = std::move(packed);
    return true;
}

bool KivoPackage::ReadFile(const std::string &name, ByteBuffer &buffer) {
    const KpkIndexEntry *entry = FindByName(index_, name);
    if (!entry || entry->packedSize == entry->size) return ReadRawFile(name, buffer);
    ByteBuffer packed;
    if (!filesystem::IsPlausibleSize(entry->packedSize, entry->size) || !ReadPacked(*entry, packed)) return false;
    ByteBuffer unpacked(entry->size);
    if (!filesystem::Decompress(filesystem::Compression::Zlib, packed, unpacked).complete) return false;
    buffer = std::move(unpacked);
    return true;
}

bool KivoPackage::Exists(const std::string &name) const { return FindByName(index_, name) != nullptr; }

std::optional<KivoPackage::Info> KivoPackage::GetInfo(const std::string &name) const {
    const KpkIndexEntry *entry = FindByName(index_, name);
    if (!entry) return {};
    return Info{entry->offset, entry->size, entry->packedSize == entry->size};
}

bool KivoPackage::LoadIntoMemory() {
    constexpr int64_t kLargestImage = 20 << 20;
    if (descriptor_ == -1) return false;
    if (image_) return true;
    int64_t size = io_->Size(descriptor_);
    if (size < 0 || size > kLargestImage) return false;
    auto image = std::make_shared<ByteBuffer>(size_t(size));
    if (!ReadAt(0, *image)) return false;
    std::lock_guard lock(mutex_);
    image_ = std::move(image);
    return true;
}

void KivoPackage::ReleaseMemory() {
    std::lock_guard lock(mutex_);
    image_.reset();
}

} // namespace kivo::package
