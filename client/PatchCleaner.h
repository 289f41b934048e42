#pragma once

#include <functional>
#include <string>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::client {

// Deletes the files listed under "patch_cleaner" in kivo.xml if the program's version has changed, or if a lock file
// shows that a patch was interrupted. `getVersion` returns the version for a key.
void CleanPatches(const utils::XmlDoc &config, const std::function<std::string(const char *key)> &getVersion);

} // namespace kivo::client
