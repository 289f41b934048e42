#pragma once

#include "engine/filesystem/archive/KVPackage.h"
#include "engine/filesystem/archive/KpkFormat.h"

namespace kivo::filesystem {

// Reads the entries of an index. Returns nothing if the last entry is incomplete.
std::optional<std::vector<KpkIndexEntry>> ReadKpkIndex(std::span<const uint8_t> bytes);
// Reads the index of an archive. Returns nothing if the archive is damaged or empty.
std::optional<std::vector<KpkIndexEntry>> ReadKpkIndex(const ArchiveFile &archive, KpkHeader &header);

// Older archives do not store the compression of a file. It is derived from the sizes.
inline Compression GetUncodedCompression(const KpkIndexEntry &entry) {
    return entry.packedSize == entry.size ? Compression::Stored : Compression::Zlib;
}

// The engine's own archive, see KpkFormat.h.
class KVKpk final : public KVPackage {
public:
    std::shared_ptr<KVFile> Open(std::string_view path, bool stream) const override;
    bool Exists(std::string_view path) const override;

protected:
    bool DoLoad() override;

private:
    std::vector<KpkIndexEntry> index_;
};

} // namespace kivo::filesystem
