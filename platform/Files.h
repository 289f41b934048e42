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

// Names are found as on Windows, where games are made: letter case does not count, and folders whose names differ in it
// alone are one folder. Whoever reads a game's files finds them by the first of these, and whoever writes them writes
// where the last one says, so that the next reader gets what was written.

// The path as it is when something has that name, which costs one look at the disk; else one that differs from it in
// letter case alone; else empty. The folders on the way are read once and remembered until they change, so that asking
// for what is not there stays cheap.
std::string FindPathNoCase(const std::string &path);
// Whether both name one file to whoever does not regard letter case.
bool AreSameNoCase(std::string_view first, std::string_view second);
// Every such path, the one as it is written first.
std::vector<std::string> FindPathsNoCase(const std::string &path);
// The path of the file that stands there already; where there is none, the path with its folders as they are there.
std::string FindPathToWrite(const std::string &path);

struct FileStatus {
    uint64_t size;    // bytes
    int64_t modified; // seconds since 1970, UTC
    bool isFolder;
};
// Follows links. False when nothing has that name.
bool GetFileStatus(const std::string &path, FileStatus &status);

// Whether the name itself is that of an ordinary file: no link, pipe or device.
bool IsPlainFile(const std::string &path);
// To write at the end of a file, which is made when it is missing. Nobody is waited for: what a pipe has no room for is
// lost, and it may have no reader yet. Null when it fails. Programs that this one starts do not get it.
std::FILE *OpenToAppend(const std::string &path);

// For a crash handler: none uses the heap.
bool IsTaken(const char *path);    // whether anything has that name
bool MakeFile(const char *path);   // an empty one; false when it can't be made or is there already
bool MakeFolder(const char *path); // one level; likewise
// With all levels above it that are missing. Whether files can be written there.
bool MakeWritableFolder(const char *path);

// Marks a file as in use until the object goes or the process ends. Whoever asks for the mark of a file that another
// object or process has marked gets none. The mark stays with the file when it is renamed.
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

// Whether it has such a mark, or cannot be asked for it.
bool IsInUse(const std::string &path);

} // namespace platform
