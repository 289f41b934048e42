#pragma once

#include <functional>
#include <string>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::client {

// Deletes the files that kivo.xml lists under "patch_cleaner" once the program's version has changed, or when a lock
// file tells that a patch was left half done. `getVersion` gives the version that belongs to a key.
void CleanPatches(const utils::XmlDoc &config, const std::function<std::string(const char *key)> &getVersion);

} // namespace kivo::client
