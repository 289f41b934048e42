#include "engine/filesystem/archive/Lzo1.h"

#include "engine/common/ByteReader.h"

#include <algorithm>

namespace kivo::filesystem {
namespace {

// The data is a sequence of tokens. Each starts with a marker byte:
//
//   0, n          a run of 32 + n literals; from n = 248 on of 280, 512, 1024, ... 32768
//   1 to 31       a run of this many literals
//   length | low  a match: 3 bits of length, 5 low bits of the distance, then a byte with its 8 high bits.
//                 Length 7 means 9 plus one more byte, the others mean 2 more than they say.
//
// In Lzo1a, a short run never follows another one. A marker below 32 in this place is a match of 3 bytes, followed by
// one literal.
constexpr uint32_t kRunMarkers = 32;
constexpr uint32_t kLongRuns = 248;
constexpr uint32_t kLongMatch = 7;

uint32_t ReadLongRun(uint32_t marker) { return marker == kLongRuns ? 280 : 256u << (marker - kLongRuns); }

class Output {
public:
    explicit Output(std::span<uint8_t> bytes) : bytes_(bytes) {}

    bool CopyMatch(size_t distance, size_t length) {
        if (distance > position_ || length > bytes_.size() - position_) return false;
        // Copy byte by byte, because a match can overlap with the output that it creates.
        for (; length; --length, ++position_) bytes_[position_] = bytes_[position_ - distance];
        return true;
    }
    bool CopyLiterals(common::ByteReader &in, size_t count) {
        std::span<const uint8_t> literals = in.ReadBytes(count);
        if (!in.Ok() || count > bytes_.size() - position_) return false;
        std::ranges::copy(literals, bytes_.begin() + ptrdiff_t(position_));
        position_ += count;
        return true;
    }
    bool IsFull() const { return position_ == bytes_.size(); }

private:
    std::span<uint8_t> bytes_;
    size_t position_ = 0;
};

} // namespace

bool DecompressLzo1(Lzo1Variant variant, std::span<const uint8_t> packed, std::span<uint8_t> out) {
    common::ByteReader in(packed);
    Output output(out);
    bool afterShortRun = false;
    while (in.Remaining()) {
        uint32_t marker = in.Read<uint8_t>();
        uint32_t literals = 0;
        if (marker < kRunMarkers && !(afterShortRun && variant == Lzo1Variant::Lzo1a)) {
            afterShortRun = true;
            literals = marker;
            if (marker == 0) {
                uint32_t run = in.Read<uint8_t>();
                afterShortRun = run < kLongRuns;
                literals = afterShortRun ? kRunMarkers + run : ReadLongRun(run);
            }
        } else {
            uint32_t distance = (marker % kRunMarkers | uint32_t(in.Read<uint8_t>()) << 5) + 1;
            uint32_t length = marker / kRunMarkers + 2;
            afterShortRun = marker < kRunMarkers;
            if (afterShortRun) {
                length = 3;
                literals = 1;
            } else if (length == kLongMatch + 2) {
                length += in.Read<uint8_t>();
            }
            if (!in.Ok() || !output.CopyMatch(distance, length)) return false;
        }
        if (!output.CopyLiterals(in, literals)) return false;
    }
    return output.IsFull();
}

} // namespace kivo::filesystem
