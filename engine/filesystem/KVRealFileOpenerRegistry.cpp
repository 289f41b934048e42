/*
 * Keeps one registry of disk openers for the whole process, filled by its constructor.
 */
#include "engine/filesystem/KVRealFileOpenerRegistry.h"

#include "engine/filesystem/disk/DiskOpeners.h"

namespace kivo::filesystem {

KVRealFileOpenerRegistry::KVRealFileOpenerRegistry() : TagRegistry("opener", "KVRealFileOpener") {
    Register(std::make_shared<KVRealFileOpenerCFile>());
    Register(std::make_shared<KVRealFileOpenerMMap>());
    Register(std::make_shared<KVRealFileOpenerSys>());
}

KVRealFileOpenerRegistry &KVRealFileOpenerRegistry::Instance() {
    static KVRealFileOpenerRegistry registry;
    return registry;
}

// Hides the base function, which is not virtual. A call through a TagRegistry reference therefore
// does not translate "os".
std::shared_ptr<KVRealFileOpener> KVRealFileOpenerRegistry::Find(const std::string &tag) const {
    return TagRegistry::Find(tag == "os" ? "cfile" : tag);
}

} // namespace kivo::filesystem
