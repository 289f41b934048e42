#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

namespace platform {

// One state of one file, whatever paths and links lead to it.
struct FileIdentity {
    uint64_t device;
    uint64_t number;
    uint64_t size;
    int64_t changed; // nanoseconds since 1970
    auto operator<=>(const FileIdentity &) const = default;
};

// An ordinary file, open for reading. It has no position of its own, so any number of threads may read at once.
class InputFile {
public:
    // Empty when the path does not name an ordinary file or it may not be read; errno tells why.
    static std::shared_ptr<const InputFile> Open(const std::string &path);
    InputFile(int descriptor, const FileIdentity &identity) : descriptor_(descriptor), identity_(identity) {}
    ~InputFile();
    InputFile(const InputFile &) = delete;
    InputFile &operator=(const InputFile &) = delete;

    // Both as they were when the file was opened.
    uint64_t GetSize() const { return identity_.size; }
    const FileIdentity &GetIdentity() const { return identity_; }

    // Returns how many bytes came: fewer than asked for only at the end of the file or when the disk fails.
    size_t ReadAt(uint64_t offset, void *buffer, size_t size) const;

    // The whole file as read-only memory, which outlives this object. Empty for a file of length 0. A file that is
    // cut short while it is mapped kills its readers, so whoever replaces one writes a new file and renames it.
    std::shared_ptr<const char> Map() const;

private:
    int descriptor_;
    FileIdentity identity_;
};

} // namespace platform
