#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <unistd.h>

namespace platform::minidump {

// Reads a process through its folder in /proc. Its memory is a file there, so reading an unmapped address only returns
// an error.
class DumpedProcess {
public:
    explicit DumpedProcess(int id) : id_(id), file_(Open("mem")) {}
    ~DumpedProcess() { close(file_); }
    DumpedProcess(const DumpedProcess &) = delete;
    DumpedProcess &operator=(const DumpedProcess &) = delete;

    int GetId() const { return id_; }
    bool IsReadable() const { return file_ >= 0; }
    // Opens a file of that folder for reading. -1 on failure.
    int Open(const char *name) const {
        char path[64];
        std::snprintf(path, sizeof path, "/proc/%d/%s", id_, name);
        return open(path, O_RDONLY | O_CLOEXEC);
    }

    size_t Read(uint64_t address, void *to, size_t size) const {
        return size_t(std::max<ssize_t>(pread(file_, to, size, off_t(address)), 0));
    }
    template <class T>
    bool Get(uint64_t address, T &to) const {
        return Read(address, &to, sizeof to) == sizeof to;
    }

private:
    int id_;
    int file_;
};

struct Mapping {
    uint64_t start = 0;
    uint64_t end = 0;
    uint64_t fileOffset = 0;
    bool isReadable = false;
    bool isExecutable = false;
    const char *path = ""; // valid until the next mapping is read
};

// Reads "maps" line by line: "start-end rwxp offset device inode   path".
class MappingReader {
public:
    explicit MappingReader(const DumpedProcess &process, const char *file = "maps") : file_(process.Open(file)) {}
    ~MappingReader() { close(file_); }

    bool Next(Mapping &mapping) {
        char *line = NextLine();
        if (!line) return false;
        char *at = line;
        mapping.start = std::strtoull(at, &at, 16);
        mapping.end = std::strtoull(at + 1, &at, 16);
        mapping.isReadable = at[1] == 'r';
        mapping.isExecutable = at[3] == 'x';
        mapping.fileOffset = std::strtoull(at + 6, &at, 16);
        char *path = std::strchr(at, '/');
        mapping.path = path ? path : "";
        return true;
    }

protected:
    char *NextLine() {
        for (;;) {
            char *line = buffer_ + begin_;
            if (void *end = std::memchr(line, '\n', end_ - begin_)) {
                *static_cast<char *>(end) = 0;
                begin_ = size_t(static_cast<char *>(end) - buffer_) + 1;
                return line;
            }
            std::memmove(buffer_, line, end_ - begin_);
            end_ -= begin_;
            begin_ = 0;
            ssize_t count = read(file_, buffer_ + end_, sizeof buffer_ - end_);
            if (count <= 0) return nullptr;
            end_ += size_t(count);
        }
    }

private:
    int file_;
    size_t begin_ = 0;
    size_t end_ = 0;
    char buffer_[8192]; // more than the longest line
};

// Reads the mappings whose content belongs in a dump. Drivers and sanitizers reserve up to terabytes, and mark them
// "dd" (don't dump). Only "smaps" has these marks: after each mapping it has lines of details, the last of which is
// "VmFlags: rd wr ...".
class DumpedMappingReader : private MappingReader {
public:
    explicit DumpedMappingReader(const DumpedProcess &process) : MappingReader(process, "smaps") {}

    bool Next(Mapping &mapping) {
        while (MappingReader::Next(mapping)) {
            mapping.path = ""; // reading on overwrites it
            if (!IsExcluded() && mapping.isReadable) return true;
        }
        return false;
    }

private:
    bool IsExcluded() {
        constexpr char flags[] = "VmFlags:";
        char *line = NextLine();
        while (line && std::strncmp(line, flags, sizeof flags - 1) != 0) line = NextLine();
        return line && std::strstr(line, " dd");
    }
};

} // namespace platform::minidump
