#include "engine/filesystem/KVFileLoaderCreatorRegistry.h"

#include "engine/filesystem/disk/KVDiscreteFileLoader.h"

namespace kivo::filesystem {

KVFileLoaderCreatorRegistry::KVFileLoaderCreatorRegistry() : TagRegistry("creator", "KVFileLoaderCreator") {
    Register(std::make_shared<KVDiscreteFileLoaderCreator>());
}

KVFileLoaderCreatorRegistry &KVFileLoaderCreatorRegistry::Instance() {
    static KVFileLoaderCreatorRegistry registry;
    return registry;
}

} // namespace kivo::filesystem
