#pragma once

#include "platform/InputFile.h"

struct AVIOContext;

namespace kivo::media {

// Lets FFmpeg read a regular file. FFmpeg does not get the file's name.
class MyIOContext {
public:
    static std::unique_ptr<MyIOContext> Open(const std::string &path); // logs an error and returns null if it fails
    ~MyIOContext();
    MyIOContext(const MyIOContext &) = delete;
    MyIOContext &operator=(const MyIOContext &) = delete;

    AVIOContext *Get() const { return context_; }

private:
    explicit MyIOContext(std::shared_ptr<const platform::InputFile> file);
    static int Read(void *self, uint8_t *buffer, int size);
    static int64_t Seek(void *self, int64_t offset, int origin);

    const std::shared_ptr<const platform::InputFile> file_;
    int64_t position_ = 0;
    AVIOContext *context_ = nullptr;
};

} // namespace kivo::media
