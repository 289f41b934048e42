#pragma once

#include <cstddef>
#include <cstdio>
#include <memory>
#include <string>

namespace kivo::common {

// Real files, read and written whole. A file that is not there as it is written is looked for as on Windows, by those
// who write as by those who read (platform/Files.h).

// False, with `content` unchanged, when there is no such regular file or it can't be read to its end.
bool ReadWholeFile(const std::string &path, std::string &content);

// Missing folders are created. False when any step fails; the old file is then still there.
bool WriteWholeFile(const std::string &path, const void *data, size_t size);

// A file that is written piece by piece and appears when it is complete: a reader sees the old one or the new one,
// never a part. One thread uses it.
class WholeFileWriter {
public:
    // In a folder that is there.
    explicit WholeFileWriter(const std::string &path);
    ~WholeFileWriter(); // leaves the old file when there was no Finish
    WholeFileWriter(const WholeFileWriter &) = delete;
    WholeFileWriter &operator=(const WholeFileWriter &) = delete;

    bool IsOpen() const { return bool(file_); }
    bool Write(const void *data, size_t size);
    // Goes on at the start, over what stands there.
    bool Rewind();
    // Closes the file in every case, and puts it in the place of the old one when all of it is written.
    bool Finish();

private:
    struct Closer {
        void operator()(FILE *file) const { std::fclose(file); }
    };
    std::string path_, temporaryPath_;
    std::unique_ptr<FILE, Closer> file_;
};

} // namespace kivo::common
