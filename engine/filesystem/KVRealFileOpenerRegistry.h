#pragma once

#include "engine/filesystem/KVRealFileOpener.h"
#include "engine/filesystem/TagRegistry.h"

namespace kivo::filesystem {

// All openers for files on disk. Initially contains "cfile", "mmap", and "sys".
class KVRealFileOpenerRegistry : public TagRegistry<KVRealFileOpener> {
public:
    static KVRealFileOpenerRegistry &Instance();

    // "os" is another name for "cfile".
    std::shared_ptr<KVRealFileOpener> Find(const std::string &tag) const;

private:
    KVRealFileOpenerRegistry();
};

} // namespace kivo::filesystem
