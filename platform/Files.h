#pragma once

#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace platform {

// Full path of the running program.
std::string ProgramPath();

// Games are made on Windows, so their file names are case-insensitive, and folders whose names differ only in letter
// case count as one folder. Use FindPathNoCase to read a game's files, and FindPathToWrite to write them, so that the
// next reader finds what was written.

// Returns the path itself if it exists, which takes one disk access. Otherwise returns an existing path that differs
// only in letter case, or an empty string. The folders on the way are cached until they change, so looking for a
// missing file is cheap, too.
std::string FindPathNoCase(const std::string &path);
// Whether two paths are equal if letter case is ignored.
bool AreSameNoCase(std::string_view first, std::string_view second);
// Returns all existing paths that differ from this one only in letter case, an exact match first.
std::vector<std::string> FindPathsNoCase(const std::string &path);
// Returns the path of the existing file. For a new file, returns the path with the spelling of its existing folders.
std::string FindPathToWrite(const std::string &path);

struct FileStatus {
    uint64_t size;    // bytes
    int64_t modified; // seconds since 1970, UTC
    bool isFolder;
};
// Follows links. False if the path does not exist.
bool GetFileStatus(const std::string &path, FileStatus &status);

// Whether the path is a regular file: not a link, pipe or device.
bool IsPlainFile(const std::string &path);
// Opens a file for appending, and creates it if it is missing. Null on failure. If it is a pipe, writing never waits:
// text is lost if the pipe is full, and there may be no reader yet. Child processes do not inherit the file.
std::FILE *OpenToAppend(const std::string &path);

// The next four functions do not use the heap, so they are safe in a crash handler.
bool IsTaken(const char *path);    // whether the path exists
bool MakeFile(const char *path);   // creates an empty file; false if that fails or the path exists
bool MakeFolder(const char *path); // creates one level; false as above
// Creates the folder and its missing parents. Returns whether files can be created in it.
bool MakeWritableFolder(const char *path);

// Locks a file until the object is destroyed or the process ends. The object converts to false if another object or
// process has locked the file. The lock stays with the file if it is renamed.
class FileLock {
public:
    FileLock() = default;
    explicit FileLock(const std::string &path);
    FileLock(FileLock &&other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
    FileLock &operator=(FileLock &&other) noexcept {
        std::swap(descriptor_, other.descriptor_);
        return *this;
    }
    ~FileLock();

    explicit operator bool() const { return descriptor_ >= 0; }

private:
    int descriptor_ = -1;
};

// Whether the file is locked, or exists but cannot be opened.
bool IsInUse(const std::string &path);

} // namespace platform
