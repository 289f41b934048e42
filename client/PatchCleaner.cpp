#include "client/PatchCleaner.h"

#include "engine/framework/Path.h"
#include "engine/utils/xml/XmlDoc.h"
#include "platform/Files.h"

#include <cstdio>
#include <fstream>

namespace kivo::client {

namespace {

using framework::Path;
using utils::XmlDoc;

std::string GetText(const XmlDoc &entry, std::string_view child, const char *name) {
    std::string text;
    entry->GetAttributeString(child, name, text, "");
    return text;
}

void Delete(const std::string &path) {
    for (const std::string &found : platform::FindPathsNoCase(Path(path).ToString())) std::remove(found.c_str());
}

// False if the file is empty or cannot be read.
bool ContainsVersion(const std::string &path, const std::string &version) {
    std::string line;
    std::ifstream file(platform::FindPathNoCase(Path(path).ToString()));
    return std::getline(file, line) && line.starts_with(version);
}

void CleanEntry(const XmlDoc &entry, const std::function<std::string(const char *key)> &getVersion) {
    std::string lock = GetText(entry, {}, "lock");
    bool isLocked = !platform::FindPathNoCase(Path(lock).ToString()).empty();
    std::string key = GetText(entry, {}, "VersionKey");
    std::string versionFile = GetText(entry, {}, "VersionFile");
    std::string version;
    bool isNew = false;
    if (!key.empty() && !versionFile.empty()) {
        version = getVersion(key.c_str());
        isNew = !ContainsVersion(versionFile, version);
    }
    if (!isLocked && !isNew) return;
    for (int i = 0;; ++i) {
        std::string path = GetText(entry, "file" + std::to_string(i), "path");
        if (path.empty()) break;
        Delete(path);
    }
    if (isLocked) Delete(lock);
    if (isNew) std::ofstream(platform::FindPathToWrite(Path(versionFile).ToString())) << version;
}

} // namespace

void CleanPatches(const XmlDoc &config, const std::function<std::string(const char *key)> &getVersion) {
    bool isEnabled;
    config->GetAttributeBool("patch_cleaner", "Enable", isEnabled, false);
    for (int i = 0; i < config->GetChildCount("patch_cleaner"); ++i) {
        XmlDoc entry = config.GetChild("patch_cleaner", i);
        const bool isMeant = GetText(entry, {}, "platform").find("WIN32") != std::string::npos;
        if (isEnabled && isMeant) CleanEntry(entry, getVersion);
        entry->Skip({}); // no warnings about entries for other platforms or for the next patch
    }
}

} // namespace kivo::client
