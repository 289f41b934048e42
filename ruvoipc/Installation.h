#pragma once

#include "engine/framework/Path.h"
#include "engine/framework/Text.h"
#include "platform/CommandLine.h"
#include "platform/Process.h"
#include "platform/Settings.h"

#include <algorithm>
#include <string>

namespace kivo::ruvoipc {

// Information about the streaming platform's files, for both the bridge and the engine code that loads it.

inline constexpr char kSettingsKey[] = "Ostrel/Ruvo";
inline constexpr char kInstallLocation[] = "InstallLocation";

// Returns the whole path if it has no separator.
inline std::string FolderOrWhole(const std::string &path) {
    const std::string folder = framework::FolderOf(path);
    return folder.empty() ? path : folder;
}

// Replaces repeated separators by one, and converts A to Z to lower case. So different spellings of the same folder are
// equal.
inline std::string Comparable(const std::string &path) {
    std::string plain = sys::ToLowerCopy(framework::ToMachinePath(path));
    const auto repeated = std::ranges::unique(plain, [](char a, char b) { return a == '/' && b == '/'; });
    plain.erase(repeated.begin(), repeated.end());
    return plain;
}

// Returns the path with a final separator, or an empty string if it is not set. The installer writes it with quotation
// marks.
inline std::string ReadInstallLocation() {
    const std::string quoted = platform::ReadSetting(kSettingsKey, kInstallLocation).value_or("");
    if (quoted.size() <= 2) return {};
    const std::string folder = quoted.substr(1, quoted.size() - 2);
    return folder.ends_with('/') ? folder : folder + '/';
}

inline platform::Child StartWithLine(const std::string &program, const std::string &line,
                                     const std::string &folder = {}) {
    std::vector<std::string> words = platform::SplitCommandLine(line.substr(0, 2048));
    words.insert(words.begin(), program);
    return platform::StartChild(words, folder);
}

// Starts the client next to this file in the background, so that it is ready later.
inline platform::Child PreStartClient(const std::string &path) {
    return StartWithLine(FolderOrWhole(path) + "Ruvo", "/sf \"8B8F8F58-9F13-8e7f-5E3A-66E5B3B98D69\" -app prestart");
}

} // namespace kivo::ruvoipc
