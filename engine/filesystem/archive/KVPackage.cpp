/*
 * Stores the archive first, because DoLoad reads it through GetArchive.
 */
#include "engine/filesystem/archive/KVPackage.h"

namespace kivo::filesystem {

bool KVPackage::Load(std::shared_ptr<KVRealFile> file) {
    archive_.emplace(std::move(file));
    return DoLoad();
}

} // namespace kivo::filesystem
