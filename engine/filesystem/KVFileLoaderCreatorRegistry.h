#pragma once

#include "engine/filesystem/KVFileLoaderCreator.h"
#include "engine/filesystem/TagRegistry.h"

namespace kivo::filesystem {

// The kinds of loaders. Holds "discrete" (a folder) and the archive kinds "kpk", "wdf", "zip" and "ppk" from the start.
class KVFileLoaderCreatorRegistry : public TagRegistry<KVFileLoaderCreator> {
public:
    static KVFileLoaderCreatorRegistry &Instance();

private:
    KVFileLoaderCreatorRegistry();
};

} // namespace kivo::filesystem
