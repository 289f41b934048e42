#pragma once

#include "platform/Files.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace kivo::framework {

// The engine's file systems and archives use '\' as the separator, files on disk use '/'.
std::string ToMachinePath(std::string path);
std::string ToEnginePath(std::string path);

// Split the text of a path, with any separator. An extension starts at the last '.' of the file name.
std::string FolderOf(std::string_view path); // including the separator; empty if there is none
std::string FileNameOf(std::string_view path);
std::string ExtensionOf(std::string_view path); // including the dot
std::string WithoutExtension(std::string_view path);
std::string WithExtension(std::string_view path, std::string_view extension); // replaces the extension, if there is one

// Appends the elements of a path with any separator. Skips empty elements and ".", and resolves "..". If ".." goes
// above the root, stops and returns false.
bool WalkPath(std::string_view path, std::vector<std::string_view> &elements);

// A path to a file on disk, with '/' as the separator. It also accepts '\', so paths from the engine are converted
// automatically. Case-sensitive.
class Path {
public:
    Path() = default;
    Path(const char *text) : Path(std::string(text ? text : "")) {} // null is the empty path
    // Replaces '\' with '/', and removes one separator at the end, unless it is the whole path.
    Path(std::string text);
    Path(std::string_view text) : Path(std::string(text)) {}

    bool Empty() const { return text_.empty(); }
    bool IsAbsolute() const { return text_.starts_with('/'); }
    bool Exists() const;

    // The position of the last element.
    size_t FileNamePos() const;
    std::string GetFileName() const;
    std::string GetExtension() const; // including the dot; empty if there is none
    Path GetParent() const;           // "/" for "/a", empty for "a"

    const std::string &ToString() const { return text_; }
    const char *c_str() const { return text_.c_str(); }

    bool EqualsNoCase(const Path &other) const;
    friend bool operator==(const Path &, const Path &) = default;

    Path &operator/=(const Path &second);

private:
    std::string text_;
};

bool IsRelativePath(const Path &path);

// Joins two paths with a separator. If the second one is an extension (any name that begins with '.', such as ".txt"),
// there is no separator. "." and ".." are not extensions.
Path JoinPath(const Path &first, const Path &second);
// For names from outside. Always adds a separator, even if the name begins with '.'.
Path JoinFolder(const Path &folder, const Path &name);

// Uses the current folder for relative paths, and resolves "." and "..". A path that goes above the root ends there.
Path MakeAbsolutePath(const Path &path);
// An absolute path remains absolute. In a relative path, "." and ".." are resolved. If it leaves the current folder, it
// becomes absolute.
Path MakeRelativePath(const Path &path);
// Returns the path from the base folder to the target, with ".." for each level up. If both are the same, `result` does
// not change. Returns false if the current folder is needed but cannot be read.
bool MakeRelativeTo(const Path &base, const Path &target, Path &result);

Path GetCurrentDir(); // empty if it cannot be read
bool SetCurrentDir(const Path &path);
Path GetExecutablePath();
Path GetExecutableDir();

// Creates the folder and all missing folders above it. Returns whether the folder exists afterwards.
bool CreateDirectories(const Path &path);
// Appends all entries of the folder in byte order, except those that begin with '.'. Returns false if the folder cannot
// be read.
bool ListDirectory(const Path &folder, std::vector<Path> &entries);

// Called by ScanDirectory for each entry, with its full path, its path relative to the root, and its name. For a
// folder, the result decides whether to scan it. For a file, false ends the whole scan.
using ScanCallback = bool (*)(const char *fullPath, const char *relativePath, const char *name, bool isFolder,
                              void *user);
// Calls the callback for each entry of root/folder that matches the pattern, and with `descend` also for entries in its
// subfolders. In the pattern, '*' matches any characters, '?' matches one, and "*.*" matches all names. Not
// case-sensitive. Returns the number of entries, including "." and "..", or -1 if the callback has ended the scan.
int32_t ScanDirectory(const Path &root, const Path &folder, ScanCallback callback, void *user, bool descend,
                      const char *pattern);
int32_t ScanDirectory(const Path &root, ScanCallback callback, void *user, bool descend, const char *pattern);

} // namespace kivo::framework

namespace kivo::sys {

using platform::FileStatus;

bool FileExists(const framework::Path &path); // a file or a folder
bool IsDirectory(const framework::Path &path);
int32_t GetFileStatus(const framework::Path &path, FileStatus &status); // returns 0 if it exists, otherwise -1

} // namespace kivo::sys
