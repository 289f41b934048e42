#include "platform/Files.h"

#include <cerrno>
#include <climits>
#include <fcntl.h>
#include <filesystem>
#include <string_view>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {
namespace fs = std::filesystem;

std::string ProgramPath() {
    std::error_code error;
    std::string path = fs::read_symlink("/proc/self/exe", error).string();
    // An update may have put a new file in the place of the running one.
    constexpr std::string_view replaced = " (deleted)";
    if (path.ends_with(replaced)) path.resize(path.size() - replaced.size());
    return path;
}

bool GetFileStatus(const std::string &path, FileStatus &status) {
    struct stat found;
    if (stat(path.c_str(), &found) != 0) return false;
    status = {.size = uint64_t(found.st_size), .modified = found.st_mtim.tv_sec, .isFolder = S_ISDIR(found.st_mode)};
    return true;
}

bool IsPlainFile(const std::string &path) {
    struct stat found;
    return lstat(path.c_str(), &found) == 0 && S_ISREG(found.st_mode);
}

std::FILE *OpenToAppend(const std::string &path) {
    struct stat found;
    // Open a pipe for reading, too. Then it always has a reader; without one, writing would end this process.
    const bool isPipe = stat(path.c_str(), &found) == 0 && S_ISFIFO(found.st_mode);
    const int descriptor =
        open(path.c_str(), (isPipe ? O_RDWR : O_WRONLY) | O_APPEND | O_CREAT | O_CLOEXEC | O_NONBLOCK, 0666);
    std::FILE *file = descriptor < 0 ? nullptr : fdopen(descriptor, "ae");
    if (!file && descriptor >= 0) close(descriptor);
    return file;
}

bool IsTaken(const char *path) {
    struct stat found;
    return lstat(path, &found) == 0;
}

bool MakeFile(const char *path) {
    const int descriptor = open(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    return descriptor >= 0 && close(descriptor) == 0;
}

bool MakeFolder(const char *path) { return mkdir(path, 0777) == 0; }

bool MakeWritableFolder(const char *path) {
    char level[PATH_MAX];
    for (size_t i = 0; i < sizeof level; ++i) {
        level[i] = '\0';
        if (i > 0 && (path[i] == '/' || !path[i])) mkdir(level, 0777);
        if (!path[i]) return access(path, W_OK | X_OK) == 0;
        level[i] = path[i];
    }
    return false;
}

// Some network shares do not support locks. Their files never count as in use.
FileLock::FileLock(const std::string &path) : descriptor_(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK)) {
    if (descriptor_ >= 0 && flock(descriptor_, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
        close(descriptor_);
        descriptor_ = -1;
    }
}

FileLock::~FileLock() {
    if (descriptor_ >= 0) close(descriptor_);
}

bool IsInUse(const std::string &path) { return access(path.c_str(), F_OK) == 0 && !FileLock(path); }

} // namespace platform
