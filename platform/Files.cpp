#include "platform/Files.h"

#include <fcntl.h>
#include <filesystem>
#include <string.h>
#include <sys/file.h>
#include <unistd.h>

namespace platform {
namespace fs = std::filesystem;

std::string ProgramPath() {
    std::error_code error;
    return fs::read_symlink("/proc/self/exe", error).string();
}

std::string FindPathNoCase(const std::string &path) {
    std::error_code error;
    fs::path wanted(path);
    if (fs::exists(wanted, error)) return path;
    if (!wanted.has_relative_path()) return {};

    std::string folder;
    if (wanted.has_parent_path()) {
        folder = FindPathNoCase(wanted.parent_path().string());
        if (folder.empty()) return {};
    }
    // Of several candidates the first in byte order, so that every run takes the same.
    std::string name = wanted.filename().string();
    std::string found;
    for (const fs::directory_entry &entry : fs::directory_iterator(folder.empty() ? "." : folder, error)) {
        std::string candidate = entry.path().filename().string();
        if (strcasecmp(candidate.c_str(), name.c_str()) == 0 && (found.empty() || candidate < found)) found = candidate;
    }
    return found.empty() ? found : (fs::path(folder) / found).string();
}

FileLock::FileLock(const std::string &path) : descriptor_(open(path.c_str(), O_RDONLY | O_CLOEXEC)) {
    if (descriptor_ >= 0 && flock(descriptor_, LOCK_EX | LOCK_NB) != 0) {
        close(descriptor_);
        descriptor_ = -1;
    }
}

FileLock::~FileLock() {
    if (descriptor_ >= 0) close(descriptor_);
}

} // namespace platform
