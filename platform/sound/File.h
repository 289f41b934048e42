#pragma once

#include "platform/sound/Result.h"

#include <array>
#include <cstdint>
#include <string>

namespace platform::sound {

// The sound layer opens files only with these functions. They are called on any thread, but for one handle only on one
// thread at a time.
struct FileCallbacks {
    // isStreamed: the file will be read in small parts while it plays, so it does not have to be in memory.
    Result (*open)(const char *name, bool isStreamed, uint32_t *size, void **handle);
    Result (*close)(void *handle);
    Result (*read)(void *handle, void *buffer, uint32_t count, uint32_t *read);
    Result (*seek)(void *handle, uint32_t position);
};

// A file, or some bytes of one.
struct FileSlice {
    std::string name;
    uint32_t offset = 0;
    uint32_t size = 0; // 0: to the end
};

// Reads a slice as if it were a separate file. Requests whole blocks from the callbacks.
class File {
public:
    static constexpr uint32_t kBlockSize = 2048;

    explicit File(const FileCallbacks &callbacks) : callbacks_(callbacks) {}
    ~File();
    File(const File &) = delete;
    File &operator=(const File &) = delete;

    // Call only once. Fails if the slice extends beyond the end of the file.
    Result Open(const FileSlice &slice, bool isStreamed);
    uint32_t GetSize() const { return size_; }
    uint32_t Tell() const { return position_; }
    void Seek(int64_t position); // clamped to the slice
    uint32_t Read(void *buffer, uint32_t count);
    // Removes `size` bytes from the start of the slice, which must be at least that long, and reads from there.
    void DropStart(uint32_t size);

private:
    bool LoadBlock(uint32_t start);

    const FileCallbacks callbacks_;
    void *handle_ = nullptr;
    uint32_t offset_ = 0, size_ = 0, position_ = 0;
    uint32_t blockStart_ = 0, blockFill_ = 0; // in the whole file, whose cursor is at the end of the block
    std::array<char, kBlockSize> block_;
};

} // namespace platform::sound
