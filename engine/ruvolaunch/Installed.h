#pragma once

#include <string>
#include <string_view>

namespace kivo::ruvolaunch {

// The streaming client as it is installed on this machine: where it is, its starter and updater, and the version that
// its platform hands out. Any thread.

// With a separator at its end. 0; -1 when the setting names no folder with all the client's files; -2 when the buffer
// is too small.
int RuvoLibGetInstallFolder(char *buffer, int size);
std::string FindInstallFolder(); // the same; empty for none
// The same for the starter program, from the hinted folder if the client is there.
int RuvoLibGetStarterPath(char *buffer, int size, const char *hintFolder);
bool RuvoLibCheckInstallFolder(const std::string &folder, std::string &starterPath);

bool RuvoLibStartUpdater(const std::string &path); // the one beside that file
// Also sets `RuvoInstallType` in this process's environment. False when there is no such program.
bool RuvoLibRunWithInstallType(const char *program, const char *installType);
// Whether an updater holds the lock on the marker of that file's folder. A marker that nobody holds is deleted.
bool RuvoLibIsUpdating(const std::string &path);

// From the address in the setting `VersionUrl`, for up to 15 s; once it is had, never again.
bool RuvoLibFetchVersionInfo();
std::string GetVersionText(); // waits for a fetch that is under way
// On a thread of its own: fetches, and lets the client beside that file get ready. 0.
int RuvoLibPreStartRuvo(const std::string &path);

std::string RuvoLibFolderOf(const std::string &path); // with its separator; a path without one stays whole
// Nobody sees the target half written. 0, or an error number of the system.
int CopyFile(const std::string &source, const std::string &target);
void RuvoLibCopyBesideFile(const std::string &fromFolder, const std::string &toFolder, const std::string &name);
bool RuvoLibPathExists(const std::string &path);
bool RuvoLibFileExists(const std::string &path);             // and is no folder
std::string RuvoLibMd5Hex(const void *bytes, size_t length); // in capitals
// From code page 936, or else UTF-8, which is also the system's. Empty for a text that is not valid in it.
std::u16string RuvoLibToWide(int codePage, std::string_view text);
inline std::string RuvoLibAnsiToUtf8(std::string text) { return text; }
inline std::string RuvoLibUtf8ToAnsi(std::string text) { return text; }

} // namespace kivo::ruvolaunch
