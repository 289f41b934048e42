#pragma once

#include "engine/filesystem/archive/KVPackage.h"
#include "engine/filesystem/archive/KpkFormat.h"

namespace kivo::filesystem {

// The entries of an index, one after another; no value when the bytes are no whole number of them.
std::optional<std::vector<KpkIndexEntry>> ReadKpkIndex(std::span<const uint8_t> bytes);
// Of a whole archive; no value when it is damaged or holds nothing.
std::optional<std::vector<KpkIndexEntry>> ReadKpkIndex(const ArchiveFile &archive, KpkHeader &header);

// Archives from before the codes tell by its sizes how a member is packed.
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
