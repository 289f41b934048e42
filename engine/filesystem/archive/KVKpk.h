#pragma once

#include "engine/filesystem/archive/KVPackage.h"
#include "engine/filesystem/archive/KpkFormat.h"

namespace kivo::filesystem {

// The engine's own archive, see KpkFormat.h.
class KVKpk final : public KVPackage {
public:
    std::shared_ptr<KVFile> Open(std::string_view path, bool stream) const override;
    bool Exists(std::string_view path) const override;

protected:
    bool DoLoad() override;

private:
    bool ReadIndex();

    std::vector<KpkIndexEntry> index_;
};

} // namespace kivo::filesystem
