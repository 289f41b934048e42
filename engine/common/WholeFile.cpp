#include "engine/common/WholeFile.h"

#include "platform/Files.h"
#include "platform/Thread.h"

#include <atomic>
#include <cstdio>
#include <filesystem>
#include <memory>

namespace fs = std::filesystem;

namespace kivo::common {
namespace {

struct FileCloser {
    void operator()(FILE *file) const { std::fclose(file); }
};
using File = std::unique_ptr<FILE, FileCloser>;

// Unique among running processes and within this one, so that two writers of one file don't share it.
std::string TemporaryName(const std::string &path) {
    static std::atomic<unsigned> counter;
    return path + '.' + std::to_string(platform::CurrentThreadId()) + '-' + std::to_string(counter++) + ".tmp";
}

bool WriteAndClose(const std::string &path, const void *data, size_t size) {
    File file(std::fopen(path.c_str(), "wbe"));
    if (!file) return false;
    bool written = std::fwrite(data, 1, size, file.get()) == size;
    return std::fclose(file.release()) == 0 && written;
}

} // namespace

bool ReadWholeFile(const std::string &path, std::string &content) {
    std::string found = platform::FindPathNoCase(path);
    std::error_code error;
    if (!fs::is_regular_file(found, error)) return false; // a folder opens too, and reads as empty
    File file(std::fopen(found.c_str(), "rbe"));
    if (!file) return false;
    std::string bytes;
    char block[64 * 1024];
    while (size_t count = std::fread(block, 1, sizeof(block), file.get())) bytes.append(block, count);
    if (std::ferror(file.get())) return false;
    content = std::move(bytes);
    return true;
}

bool WriteWholeFile(const std::string &path, const void *data, size_t size) {
    std::error_code error;
    fs::path folder = fs::path(path).parent_path();
    if (!folder.empty() && (fs::create_directories(folder, error), error)) return false;
    std::string temporary = TemporaryName(path);
    if (WriteAndClose(temporary, data, size)) {
        fs::rename(temporary, path, error);
        if (!error) return true;
    }
    fs::remove(temporary, error);
    return false;
}

} // namespace kivo::common
