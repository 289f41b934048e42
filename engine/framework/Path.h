#pragma once

#include "platform/Files.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace kivo::framework {

// Inside the engine, in its file systems and archives, '\' parts a path; on the machine '/' does.
std::string ToMachinePath(std::string path);
std::string ToEnginePath(std::string path);

// A path's text taken apart, whichever separator it has. An extension begins with the last '.' of the file's name.
std::string FolderOf(std::string_view path); // with its separator; empty without one
std::string FileNameOf(std::string_view path);
std::string ExtensionOf(std::string_view path); // with its '.'
std::string WithoutExtension(std::string_view path);
std::string WithExtension(std::string_view path, std::string_view extension); // in place of its own, if it has one

// The elements of a path, whichever separator parts them: without empty ones and ".", and each ".." taken back. They
// are added to those that are there. False where ".." climbs above the top, with which the walk ends.
bool WalkPath(std::string_view path, std::vector<std::string_view> &elements);

// A path of the machine's own files, parted by '/'. It takes '\' as well, so a text that comes from inside the engine
// becomes one that the system can open. Names that differ in letter case are different files.
class Path {
public:
    Path() = default;
    Path(const char *text) : Path(std::string(text ? text : "")) {} // null is the empty path
    // Every '\' becomes '/', and one separator at the end goes, unless it is all there is.
    Path(std::string text);
    Path(std::string_view text) : Path(std::string(text)) {}

    bool Empty() const { return text_.empty(); }
    bool IsAbsolute() const { return text_.starts_with('/'); }
    bool Exists() const;

    // Where the last element begins.
    size_t FileNamePos() const;
    std::string GetFileName() const;
    std::string GetExtension() const; // with its '.'; empty when the last element has none
    Path GetParent() const;           // of "/a" it is "/", of "a" it is empty

    const std::string &ToString() const { return text_; }
    const char *c_str() const { return text_.c_str(); }

    bool EqualsNoCase(const Path &other) const;
    friend bool operator==(const Path &, const Path &) = default;

    Path &operator/=(const Path &second);

private:
    std::string text_;
};

bool IsRelativePath(const Path &path);

// With one separator between the two. An extension (".txt", any name that begins with '.') is joined without one;
// "." and ".." are steps and no extensions.
Path JoinPath(const Path &first, const Path &second);
// For a name from outside, which is an element of its own even when it begins with '.'.
Path JoinFolder(const Path &folder, const Path &name);

// Against the current folder, without "." and "..". A path that climbs above the root ends there.
Path MakeAbsolutePath(const Path &path);
// An absolute path stays absolute; a relative one loses its detours, and becomes absolute when it leaves the current
// folder.
Path MakeRelativePath(const Path &path);
// The way from the base folder to the target, with ".." for each step up; `result` stays when they are the same.
// False when the current folder is needed and cannot be read.
bool MakeRelativeTo(const Path &base, const Path &target, Path &result);

Path GetCurrentDir(); // empty when it cannot be read
bool SetCurrentDir(const Path &path);
Path GetExecutablePath();
Path GetExecutableDir();

// Makes the folder and those above it that are missing. Answers whether the folder is there afterwards.
bool CreateDirectories(const Path &path);
// Appends the folder's entries in byte order, without those whose name begins with '.'. False when it cannot be read.
bool ListDirectory(const Path &folder, std::vector<Path> &entries);

// What ScanDirectory calls for each entry: its full path, its path below the root and its name. For a folder the answer
// says whether to go into it, for a file whether to go on at all.
using ScanCallback = bool (*)(const char *fullPath, const char *relativePath, const char *name, bool isFolder,
                              void *user);
// Calls back for every entry of root/folder whose name matches the pattern ('*' any characters, '?' one, "*.*" every
// name, letter case does not count), and for those of its folders when `descend` is set. Returns how many there were,
// "." and ".." included, or -1 when a file's call ended the scan.
int32_t ScanDirectory(const Path &root, const Path &folder, ScanCallback callback, void *user, bool descend,
                      const char *pattern);
int32_t ScanDirectory(const Path &root, ScanCallback callback, void *user, bool descend, const char *pattern);

} // namespace kivo::framework

namespace kivo::sys {

using platform::FileStatus;

bool FileExists(const framework::Path &path); // a file or a folder
bool IsDirectory(const framework::Path &path);
int32_t GetFileStatus(const framework::Path &path, FileStatus &status); // 0 when found, else -1

} // namespace kivo::sys
