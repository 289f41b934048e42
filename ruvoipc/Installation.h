#pragma once

#include "engine/framework/Path.h"
#include "engine/framework/Text.h"
#include "platform/CommandLine.h"
#include "platform/Process.h"
#include "platform/Settings.h"

#include <algorithm>
#include <string>

namespace kivo::ruvoipc {

// What both the bridge and its binder in the engine know of the streaming platform's files.

inline constexpr char kSettingsKey[] = "Ostrel/Ruvo";
inline constexpr char kInstallLocation[] = "InstallLocation";

// Of a path without a separator, all of it.
inline std::string FolderOrWhole(const std::string &path) {
    const std::string folder = framework::FolderOf(path);
    return folder.empty() ? path : folder;
}

// Each run of separators becomes one, and the letters A to Z small: so that two spellings of a folder compare equal.
inline std::string Comparable(const std::string &path) {
    std::string plain = sys::ToLowerCopy(framework::ToMachinePath(path));
    const auto repeated = std::ranges::unique(plain, [](char a, char b) { return a == '/' && b == '/'; });
    plain.erase(repeated.begin(), repeated.end());
    return plain;
}

// With a separator at its end; empty when none is set. The installer writes it between quotes.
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

// The client beside that file gets ready, without showing itself.
inline platform::Child PreStartClient(const std::string &path) {
    return StartWithLine(FolderOrWhole(path) + "Ruvo", "/sf \"8B8F8F58-9F13-8e7f-5E3A-66E5B3B98D69\" -app prestart");
}

} // namespace kivo::ruvoipc
