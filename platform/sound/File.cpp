#include "platform/sound/File.h"

#include <algorithm>
#include <cstring>

namespace platform::sound {

File::~File() {
    if (handle_) callbacks_.close(handle_);
}

Result File::Open(const FileSlice &slice, bool isStreamed) {
    uint32_t whole = 0;
    if (Result result = callbacks_.open(slice.name.c_str(), isStreamed, &whole, &handle_); result != Result::Ok)
        return result;
    if (uint64_t(slice.offset) + slice.size > whole) return Result::FileEof;
    offset_ = slice.offset;
    size_ = slice.size ? slice.size : whole - slice.offset;
    return Result::Ok;
}

void File::Seek(int64_t position) { position_ = uint32_t(std::clamp<int64_t>(position, 0, size_)); }

uint32_t File::Read(void *buffer, uint32_t count) {
    count = std::min(count, size_ - position_);
    uint32_t done = 0;
    while (done < count) {
        const uint32_t at = offset_ + position_, within = at % kBlockSize;
        if (!LoadBlock(at - within) || within >= blockFill_) break;
        const uint32_t piece = std::min(count - done, blockFill_ - within);
        std::memcpy(static_cast<char *>(buffer) + done, block_.data() + within, piece);
        done += piece;
        position_ += piece;
    }
    return done;
}

void File::DropStart(uint32_t size) {
    offset_ += size;
    size_ -= size;
    position_ = 0;
}

bool File::LoadBlock(uint32_t start) {
    if (start == blockStart_ && blockFill_ > 0) return true;
    if (start != blockStart_ + blockFill_ && callbacks_.seek(handle_, start) != Result::Ok) return false;
    blockStart_ = start;
    blockFill_ = 0;
    return callbacks_.read(handle_, block_.data(), kBlockSize, &blockFill_) == Result::Ok;
}

} // namespace platform::sound
