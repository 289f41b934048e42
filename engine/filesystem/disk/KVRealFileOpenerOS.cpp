/*
 * Finds, lists and opens files on disk, translating between engine paths with '\' and machine
 * paths with '/'. Lookups try the exact spelling first and search without regard to case only if
 * that fails, which spares the search in the common case. Paths are made absolute before they are
 * opened, listed or normalized, and results go back to the caller in engine form.
 */
#include "engine/filesystem/disk/KVRealFileOpenerOS.h"

#include "engine/filesystem/FileSystemLog.h"
#include "engine/framework/Path.h"
#include "platform/Files.h"
#include "platform/InputFile.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <limits>
#include <optional>
#include <unordered_set>

namespace kivo::filesystem {
namespace {

namespace fs = std::filesystem;
using framework::ToEnginePath;
using framework::ToMachinePath;

constexpr uint64_t kMaxFileSize = std::numeric_limits<uint32_t>::max(); // sizes and offsets have 32 bits

// With the current folder "/game", "data/a.txt" becomes "/game/data/a.txt". A path that starts
// with '/' is returned unchanged.
std::string MakeAbsolute(std::string machinePath) {
    if (machinePath.starts_with('/')) return machinePath;
    std::error_code error;
    return fs::current_path(error).string() + '/' + machinePath;
}

// Returns nothing if neither the given spelling nor one that differs in case has a status.
std::optional<platform::FileStatus> GetStatus(const std::string &path) {
    platform::FileStatus status;
    std::string machinePath = ToMachinePath(path);
    if (platform::GetFileStatus(machinePath, status)) return status;
    std::string spelled = platform::FindPathNoCase(machinePath);
    if (!spelled.empty() && platform::GetFileStatus(spelled, status)) return status;
    return {};
}

} // namespace

// There are three outcomes: file and path are both set, only the path is set because the file was
// found but is not usable, or both are empty because nothing was found. Callers use the path to
// tell the last two apart.
OpenedFile KVRealFileOpenerOS::OpenOnDisk(const std::string &path) {
    std::string machinePath = MakeAbsolute(ToMachinePath(path));
    std::shared_ptr<const platform::InputFile> file = platform::InputFile::Open(machinePath);
    if (!file) {
        machinePath = platform::FindPathNoCase(machinePath);
        if (machinePath.empty()) return {};
        file = platform::InputFile::Open(machinePath);
        // Saved at once, because the status request below can overwrite errno.
        const int reason = errno;
        platform::FileStatus status;
        // Folders are left out of the log, since failing to open one as a file is expected.
        if (!file && platform::GetFileStatus(machinePath, status) && !status.isFolder)
            FsLogError("File %s does not open: %s", machinePath.c_str(), std::strerror(reason));
    }
    // Larger files would have their size cut off in the 32-bit fields of the file classes. The
    // path is kept, so the caller sees that the file exists.
    if (file && file->GetSize() > kMaxFileSize) {
        FsLogError("File %s is too large!", machinePath.c_str());
        file.reset();
    }
    return {std::move(file), std::move(machinePath)};
}

// Resolving needs the path to exist. If the file has been removed or renamed meanwhile, the
// unresolved path is returned instead.
std::string KVRealFileOpenerOS::ResolveLinks(const std::string &machinePath) {
    std::error_code error;
    fs::path resolved = fs::canonical(machinePath, error);
    return ToEnginePath(error ? machinePath : resolved.string());
}

bool KVRealFileOpenerOS::IsFile(const std::string &path) const {
    auto status = GetStatus(path);
    return status && !status->isFolder;
}

bool KVRealFileOpenerOS::IsDirectory(const std::string &path) const {
    auto status = GetStatus(path);
    return status && status->isFolder;
}

std::vector<std::string> KVRealFileOpenerOS::ListDirectory(const std::string &path) const {
    std::vector<std::string> entries;
    std::unordered_set<std::string> seen; // skips duplicates in folders that only differ in case
    std::string folder = MakeAbsolute(ToMachinePath(path));
    // On a case-sensitive disk, "Data" and "data" can both exist. Their contents are merged into
    // one list. Names are compared exactly, so "A.txt" and "a.txt" both appear.
    for (const std::string &spelling : platform::FindPathsNoCase(folder)) {
        std::error_code error;
        // The overloads with an error code do not throw. If reading a folder fails midway, the
        // entries found so far are kept and the next spelling is tried.
        for (fs::directory_iterator entry(spelling, error), end; !error && entry != end; entry.increment(error)) {
            const std::string name = entry->path().filename().string();
            // Keep the spelling of the folder, so that the caller can remove it from the paths.
            if (seen.insert(name).second) entries.push_back(ToEnginePath(folder + '/' + name));
        }
    }
    return entries;
}

// Rebuilds the path from its elements, so "game" and "data" become "\game\data", without a
// separator at the end. Returns an empty string for an invalid path, which is distinct from "\"
// for the root folder.
std::string KVRealFileOpenerOS::GetAbsolutePath(const std::string &path) const {
    std::string absolute = MakeAbsolute(ToMachinePath(path));
    std::vector<std::string_view> elements;
    if (!framework::WalkPath(absolute, elements)) {
        FsLogError("Invalid path %s!", absolute.c_str());
        return {};
    }
    std::string normal;
    for (std::string_view element : elements) normal.append("\\").append(element);
    return normal.empty() ? "\\" : normal;
}

// Works for files and folders alike. -1 means that the path was not found.
int64_t KVRealFileOpenerOS::GetLastWriteTime(const std::string &path) const {
    auto status = GetStatus(path);
    return status ? status->modified : -1;
}

bool KVRealFileOpenerOS::CreateDirectories(const std::string &path) const {
    std::error_code error;
    if (fs::create_directories(platform::FindPathToWrite(MakeAbsolute(ToMachinePath(path))), error)) return true;
    FsLogWarning("Failed to create directories %s, reason %s", path.c_str(), error.message().c_str());
    return false;
}

} // namespace kivo::filesystem
