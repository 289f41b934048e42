#pragma once

#include <string>
#include <string_view>

namespace kivo::ruvolaunch {

// The streaming client that is installed on this machine: its folder, its starter and updater, and the version
// information of its platform. Thread-safe.

// Writes the folder to `buffer`, with a separator at the end. Returns 0, or -1 if the setting does not name a folder
// with all files of the client, or -2 if the buffer is too small.
int RuvoLibGetInstallFolder(char *buffer, int size);
std::string FindInstallFolder(); // the same; empty for none
// The same for the path of the starter program. Prefers `hintFolder` if the client is installed there.
int RuvoLibGetStarterPath(char *buffer, int size, const char *hintFolder);
bool RuvoLibCheckInstallFolder(const std::string &folder, std::string &starterPath);

bool RuvoLibStartUpdater(const std::string &path); // starts the updater next to this file
// Runs a program, and sets `RuvoInstallType` in the environment of this process. False if there is no such program.
bool RuvoLibRunWithInstallType(const char *program, const char *installType);
// Whether an updater has locked the marker file for the folder of this file. Deletes a marker that is not locked.
bool RuvoLibIsUpdating(const std::string &path);

// Fetches the version information from the address in the setting `VersionUrl`. Waits for up to 15 s. Does nothing if
// an earlier call has succeeded.
bool RuvoLibFetchVersionInfo();
std::string GetVersionText(); // waits while it is being fetched
// Starts a thread that fetches the version information, and then prepares the client next to this file. Returns 0.
int RuvoLibPreStartRuvo(const std::string &path);

std::string RuvoLibFolderOf(const std::string &path); // with its separator; the whole path if it has none
// Other programs never see an incomplete target. Returns 0, or an error number of the system.
int CopyFile(const std::string &source, const std::string &target);
void RuvoLibCopyBesideFile(const std::string &fromFolder, const std::string &toFolder, const std::string &name);
bool RuvoLibPathExists(const std::string &path);
bool RuvoLibFileExists(const std::string &path);             // false for a folder
std::string RuvoLibMd5Hex(const void *bytes, size_t length); // upper case
// Converts a text from code page 936, or, for any other code page, from UTF-8, which is also the system's encoding.
// Empty if the text is invalid.
std::u16string RuvoLibToWide(int codePage, std::string_view text);
inline std::string RuvoLibAnsiToUtf8(std::string text) { return text; }
inline std::string RuvoLibUtf8ToAnsi(std::string text) { return text; }

} // namespace kivo::ruvolaunch
