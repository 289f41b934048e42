#include "engine/video/ffmpeg/MyIOContext.h"

#include "engine/video/VideoLog.h"
#include "platform/Files.h"

extern "C" {
#include <libavformat/avio.h>
#include <libavutil/error.h>
#include <libavutil/mem.h>
}

namespace kivo::media {

static constexpr int kBufferSize = 65536;

std::unique_ptr<MyIOContext> MyIOContext::Open(const std::string &path) {
    auto file = platform::InputFile::Open(platform::FindPathNoCase(path));
    std::unique_ptr<MyIOContext> opened(file ? new MyIOContext(std::move(file)) : nullptr);
    if (opened && opened->context_) return opened;
    LogError("MyIOContext: failed to open file %s", path.c_str());
    return nullptr;
}

MyIOContext::MyIOContext(std::shared_ptr<const platform::InputFile> file) : file_(std::move(file)) {
    auto *buffer = static_cast<uint8_t *>(av_malloc(kBufferSize));
    if (buffer) context_ = avio_alloc_context(buffer, kBufferSize, 0, this, Read, nullptr, Seek);
    if (!context_) av_free(buffer);
}

MyIOContext::~MyIOContext() {
    if (context_) av_free(context_->buffer); // FFmpeg may have replaced the buffer
    avio_context_free(&context_);
}

int MyIOContext::Read(void *opaque, uint8_t *buffer, int size) {
    auto &self = *static_cast<MyIOContext *>(opaque);
    const int count = int(self.file_->ReadAt(uint64_t(self.position_), buffer, size_t(size)));
    self.position_ += count;
    return count > 0 ? count : AVERROR_EOF;
}

int64_t MyIOContext::Seek(void *opaque, int64_t offset, int origin) {
    auto &self = *static_cast<MyIOContext *>(opaque);
    const auto size = int64_t(self.file_->GetSize());
    origin &= ~AVSEEK_FORCE;
    if (origin == AVSEEK_SIZE) return size;
    const int64_t base = origin == SEEK_CUR ? self.position_ : origin == SEEK_END ? size : 0;
    if (offset < -base || offset > INT64_MAX - base) return -1;
    return self.position_ = base + offset;
}

} // namespace kivo::media
