#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

namespace platform {

// Identifies one version of a file, whatever path or link it is opened by.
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
    // Null if the path is not a regular file or cannot be read; errno has the reason.
    static std::shared_ptr<const InputFile> Open(const std::string &path);
    InputFile(int descriptor, const FileIdentity &identity) : descriptor_(descriptor), identity_(identity) {}
    ~InputFile();
    InputFile(const InputFile &) = delete;
    InputFile &operator=(const InputFile &) = delete;

    // Both as they were when the file was opened.
    uint64_t GetSize() const { return identity_.size; }
    const FileIdentity &GetIdentity() const { return identity_; }

    // Returns the number of bytes read. Less than `size` only at the end of the file, or if the disk fails.
    size_t ReadAt(uint64_t offset, void *buffer, size_t size) const;

    // Maps the whole file as read-only memory, which may outlive this object. Null for an empty file. If a file is
    // truncated while it is mapped, its readers crash, so replace files by renaming a new one.
    std::shared_ptr<const char> Map() const;

private:
    int descriptor_;
    FileIdentity identity_;
};

} // namespace platform
