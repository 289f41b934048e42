#pragma once

#include "engine/filesystem/KVFileLoaderCreator.h"
#include "engine/filesystem/TagRegistry.h"

namespace kivo::filesystem {

// All types of loaders. Initially contains "discrete" (a folder), and the archive types "kpk", "wdf", "zip", and "ppk".
class KVFileLoaderCreatorRegistry : public TagRegistry<KVFileLoaderCreator> {
public:
    static KVFileLoaderCreatorRegistry &Instance();

private:
    KVFileLoaderCreatorRegistry();
};

} // namespace kivo::filesystem
