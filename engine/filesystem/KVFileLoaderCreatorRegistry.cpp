/*
 * Registers one creator for folders and one for each row of a table of archive types. The archive
 * creators share one class and differ only in the row they receive.
 */
#include "engine/filesystem/KVFileLoaderCreatorRegistry.h"

#include "engine/filesystem/archive/KVKpk.h"
#include "engine/filesystem/archive/KVPackageFileLoader.h"
#include "engine/filesystem/archive/KVPpk.h"
#include "engine/filesystem/archive/KVWdf.h"
#include "engine/filesystem/archive/KVZip.h"
#include "engine/filesystem/disk/KVDiscreteFileLoader.h"

namespace kivo::filesystem {
namespace {

// Gives all package types the same function signature, so that the table can store them as plain
// function pointers.
template <class Package>
std::shared_ptr<KVPackage> Create() {
    return std::make_shared<Package>();
}

constexpr PackageKind kPackageKinds[] = {
    {"kpk", Create<KVKpk>},
    {"wdf", Create<KVWdf>},
    {"zip", Create<KVZip>},
    {"ppk", Create<KVPpk>},
};

} // namespace

KVFileLoaderCreatorRegistry::KVFileLoaderCreatorRegistry() : TagRegistry("creator", "KVFileLoaderCreator") {
    Register(std::make_shared<KVDiscreteFileLoaderCreator>());
    for (const PackageKind &kind : kPackageKinds) Register(std::make_shared<KVPackageLoaderCreator>(kind));
}

KVFileLoaderCreatorRegistry &KVFileLoaderCreatorRegistry::Instance() {
    // Built on the first call, and C++ guarantees that simultaneous first calls build it only
    // once.
    static KVFileLoaderCreatorRegistry registry;
    return registry;
}

} // namespace kivo::filesystem
