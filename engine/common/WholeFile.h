#pragma once

#include <cstddef>
#include <cstdio>
#include <memory>
#include <string>

namespace kivo::common {

// Reads and writes whole files on disk. If there is no file with exactly this name, both look for one like Windows
// would, ignoring case (see platform/Files.h).

// If there is no such regular file, or it cannot be read completely, returns false and does not change `content`.
bool ReadWholeFile(const std::string &path, std::string &content);

// Creates missing folders. If any step fails, returns false and keeps the old file.
bool WriteWholeFile(const std::string &path, const void *data, size_t size);

// Writes a file piece by piece. It replaces the old file only when it is complete, so readers never see a part of it.
// Not thread-safe.
class WholeFileWriter {
public:
    // The folder must exist.
    explicit WholeFileWriter(const std::string &path);
    ~WholeFileWriter(); // without Finish, the old file remains
    WholeFileWriter(const WholeFileWriter &) = delete;
    WholeFileWriter &operator=(const WholeFileWriter &) = delete;

    bool IsOpen() const { return bool(file_); }
    bool Write(const void *data, size_t size);
    // Continues at the start and overwrites what has been written.
    bool Rewind();
    // Always closes the file. If everything was written, it replaces the old file.
    bool Finish();

private:
    struct Closer {
        void operator()(FILE *file) const { std::fclose(file); }
    };
    std::string path_, temporaryPath_;
    std::unique_ptr<FILE, Closer> file_;
};

} // namespace kivo::common
