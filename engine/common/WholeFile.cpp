#include "engine/common/WholeFile.h"

#include "platform/Files.h"
#include "platform/Thread.h"

#include <atomic>
#include <filesystem>

namespace fs = std::filesystem;

namespace kivo::common {

bool ReadWholeFile(const std::string &path, std::string &content) {
    std::string found = platform::FindPathNoCase(path);
    std::error_code error;
    if (!fs::is_regular_file(found, error)) return false; // fopen also opens folders, which then look like empty files
    FILE *file = std::fopen(found.c_str(), "rbe");
    if (!file) return false;
    std::string bytes;
    char block[64 * 1024];
    while (size_t count = std::fread(block, 1, sizeof(block), file)) bytes.append(block, count);
    const bool hasFailed = std::ferror(file);
    std::fclose(file);
    if (hasFailed) return false;
    content = std::move(bytes);
    return true;
}

bool WriteWholeFile(const std::string &path, const void *data, size_t size) {
    const std::string target = platform::FindPathToWrite(path);
    std::error_code error;
    fs::path folder = fs::path(target).parent_path();
    if (!folder.empty() && (fs::create_directories(folder, error), error)) return false;
    WholeFileWriter file(target);
    return file.Write(data, size) && file.Finish();
}

// Unique on this machine, so that two writers of the same file use different temporary files.
static std::string GetTemporaryName(const std::string &path) {
    static std::atomic<unsigned> counter;
    return path + '.' + std::to_string(platform::CurrentThreadId()) + '-' + std::to_string(counter++) + ".tmp";
}

WholeFileWriter::WholeFileWriter(const std::string &path)
    : path_(platform::FindPathToWrite(path)), temporaryPath_(GetTemporaryName(path_)),
      file_(std::fopen(temporaryPath_.c_str(), "wbe")) {
    if (!file_) temporaryPath_.clear();
}

WholeFileWriter::~WholeFileWriter() {
    file_.reset();
    if (!temporaryPath_.empty()) std::remove(temporaryPath_.c_str());
}

bool WholeFileWriter::Write(const void *data, size_t size) {
    return file_ && std::fwrite(data, 1, size, file_.get()) == size;
}

bool WholeFileWriter::Rewind() { return file_ && std::fseek(file_.get(), 0, SEEK_SET) == 0; }

bool WholeFileWriter::Finish() {
    if (!file_) return false;
    const bool isWhole = !std::ferror(file_.get());
    if (std::fclose(file_.release()) != 0 || !isWhole) return false;
    if (std::rename(temporaryPath_.c_str(), path_.c_str()) != 0) return false;
    temporaryPath_.clear();
    return true;
}

} // namespace kivo::common
