/*
 * Initializes a loader at most once, and lets a creator return either a ready loader or null.
 */
#include "engine/filesystem/KVFileLoader.h"

#include "engine/filesystem/KVFileLoaderCreator.h"

namespace kivo::filesystem {

bool KVFileLoader::Init(std::shared_ptr<KVRealFileOpener> opener, const std::string &root, int32_t depth) {
    if (initialised_) return false;
    root_ = root;
    // DoInit may replace root_ through the reference. It must use its parameters for the rest,
    // because GetOpener and GetDepth have their values only after it succeeds. After a failure,
    // Init can be called again.
    initialised_ = DoInit(opener, root_, depth);
    if (initialised_) {
        opener_ = std::move(opener);
        depth_ = depth;
    }
    return initialised_;
}

std::shared_ptr<KVFileLoader> KVFileLoaderCreator::CreateLoader(const std::shared_ptr<KVRealFileOpener> &opener,
                                                                const std::string &root, int32_t depth) const {
    std::shared_ptr<KVFileLoader> loader = Create();
    return loader->Init(opener, root, depth) ? loader : nullptr;
}

} // namespace kivo::filesystem
