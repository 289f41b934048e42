#include "engine/filesystem/disk/KVRealFileOpenerOS.h"

#include "engine/filesystem/FileSystemLog.h"
#include "platform/Files.h"
#include "platform/InputFile.h"

#include <algorithm>
#include <filesystem>
#include <limits>
#include <optional>

namespace kivo::filesystem {
namespace {

namespace fs = std::filesystem;

constexpr uint64_t kLargestFile = std::numeric_limits<uint32_t>::max(); // sizes and offsets have 32 bits

std::string ToMachinePath(std::string path) {
    std::replace(path.begin(), path.end(), '\\', '/');
    return path;
}

std::string ToEnginePath(std::string path) {
    std::replace(path.begin(), path.end(), '/', '\\');
    return path;
}

std::string MakeAbsolute(std::string machinePath) {
    if (machinePath.starts_with('/')) return machinePath;
    std::error_code error;
    return fs::current_path(error).string() + '/' + machinePath;
}

// The path with those of its folders that exist spelled as the disk has them.
std::string SpellExisting(const std::string &path) {
    for (size_t end = path.size(); end != std::string::npos && end > 0; end = path.rfind('/', end - 1)) {
        std::string existing = platform::FindPathNoCase(path.substr(0, end));
        if (!existing.empty()) return existing + path.substr(end);
    }
    return path;
}

std::optional<platform::FileStatus> GetStatus(const std::string &path) {
    platform::FileStatus status;
    std::string machinePath = ToMachinePath(path);
    if (platform::GetFileStatus(machinePath, status)) return status;
    std::string spelled = platform::FindPathNoCase(machinePath);
    if (!spelled.empty() && platform::GetFileStatus(spelled, status)) return status;
    return {};
}

} // namespace

OpenedFile KVRealFileOpenerOS::OpenOnDisk(const std::string &path) {
    std::string machinePath = MakeAbsolute(ToMachinePath(path));
    std::shared_ptr<const platform::InputFile> file = platform::InputFile::Open(machinePath);
    if (!file) {
        machinePath = platform::FindPathNoCase(machinePath);
        if (machinePath.empty()) return {};
        file = platform::InputFile::Open(machinePath);
    }
    if (file && file->GetSize() > kLargestFile) {
        FsLogError("File %s is too large!", machinePath.c_str());
        file.reset();
    }
    return {std::move(file), std::move(machinePath)};
}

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
    std::string folder = MakeAbsolute(ToMachinePath(path));
    std::error_code error;
    auto entry = fs::directory_iterator(platform::FindPathNoCase(folder), error);
    for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
        // The folder stays as the caller wrote it, so that it can be cut off again.
        entries.push_back(ToEnginePath(folder + '/' + entry->path().filename().string()));
    }
    return entries;
}

std::string KVRealFileOpenerOS::GetAbsolutePath(const std::string &path) const {
    std::string absolute = MakeAbsolute(ToMachinePath(path));
    std::string normal;
    for (size_t begin = 1; begin <= absolute.size();) {
        size_t end = std::min(absolute.find('/', begin), absolute.size());
        std::string_view part = std::string_view(absolute).substr(begin, end - begin);
        begin = end + 1;
        if (part == "..") {
            if (normal.empty()) {
                FsLogError("Invalid path %s!", absolute.c_str());
                return {};
            }
            normal.resize(normal.rfind('\\'));
        } else if (!part.empty() && part != ".") {
            normal.append("\\").append(part);
        }
    }
    return normal.empty() ? "\\" : normal;
}

int64_t KVRealFileOpenerOS::GetLastWriteTime(const std::string &path) const {
    auto status = GetStatus(path);
    return status ? status->modified : -1;
}

bool KVRealFileOpenerOS::CreateDirectories(const std::string &path) const {
    std::error_code error;
    if (fs::create_directories(SpellExisting(MakeAbsolute(ToMachinePath(path))), error)) return true;
    FsLogWarning("Failed to create directories %s, reason %s", path.c_str(), error.message().c_str());
    return false;
}

} // namespace kivo::filesystem
