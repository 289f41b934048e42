/*
 * Recognizes gzip and CCZ data by its first bytes and inflates it into memory with zlib. For CCZ,
 * the header is checked first, and the length in it becomes the limit for the inflating loop that
 * both formats share. A failure is logged with its reason and gives empty data; a file of neither
 * kind gives empty data without a log.
 */
#include "uikit/texture/Unpack.h"

#include "engine/common/ByteReader.h"
#include "uikit/base/Log.h"

#include <climits>

#define ZLIB_CONST
#include <zlib.h>

namespace cocos2d {

namespace {

using Bytes = std::span<const uint8_t>;

constexpr size_t kCczHeaderSize = 16;
constexpr uint16_t kCczZlib = 0, kCczLastVersion = 2;
// Adding 16 makes zlib expect a gzip header and trailer instead of its own.
constexpr int kZlibWindow = MAX_WBITS, kGzipWindow = MAX_WBITS + 16;

bool isGzip(Bytes file) { return file.size() >= 2 && file[0] == 0x1F && file[1] == 0x8B; }
bool isCcz(Bytes file) {
    // Accepts the encrypted kind too, so that it is refused with a reason and not taken for a file
    // that is not packed.
    return file.size() >= kCczHeaderSize && !std::memcmp(file.data(), "CCZ", 3) && (file[3] == '!' || file[3] == 'p');
}

Data refuse(const char *reason) {
    logWithLevel(kLogError, "cocos2d: Cannot unpack a file: %s", reason);
    return {};
}

// The buffer grows with the output, so that a false length in a header cannot make it allocate too much.
Data inflateAll(Bytes packed, int window, size_t limit) {
    z_stream stream{};
    if (packed.size() > UINT_MAX || inflateInit2(&stream, window) != Z_OK) return refuse("there is not enough memory");
    stream.next_in = packed.data();
    stream.avail_in = uInt(packed.size());
    std::vector<uint8_t> bytes;
    int result = Z_OK;
    while (result == Z_OK && stream.total_out <= limit) {
        // With 100 packed bytes and a limit of 1000, the sizes are 464, 928 and 1001. The one byte
        // beyond the limit tells output that is too large from output that just fits.
        bytes.resize(std::min(std::max(2 * bytes.size(), 4 * packed.size() + 64), limit + 1));
        stream.next_out = bytes.data() + stream.total_out;
        stream.avail_out = uInt(bytes.size() - stream.total_out);
        // If the input ends early, a call that can make no progress returns an error code, which
        // ends the loop.
        result = inflate(&stream, Z_NO_FLUSH);
    }
    bytes.resize(stream.total_out);
    inflateEnd(&stream);
    if (bytes.size() > limit) return refuse("it is too large");
    return result == Z_STREAM_END ? Data(std::move(bytes)) : refuse("it is damaged");
}

Data unpackCcz(Bytes file, size_t limit) {
    kivo::common::ByteReader header(file, kivo::common::ByteOrder::Big);
    if (header.ReadText(4) != "CCZ!") return refuse("it is encrypted");
    const auto compression = header.Read<uint16_t>(), version = header.Read<uint16_t>();
    header.Skip(4);
    const auto length = header.Read<uint32_t>();
    if (compression != kCczZlib || version > kCczLastVersion)
        return refuse("its compression or version is not supported");
    if (length > limit) return refuse("it is too large");
    Data data = inflateAll(file.subspan(kCczHeaderSize), kZlibWindow, length);
    if (!data.isNull() && data.getSize() != length) return refuse("it is shorter than its header says");
    return data;
}

} // namespace

bool isPacked(Bytes file) { return isGzip(file) || isCcz(file); }

Data unpack(Bytes file, size_t limit) {
    if (isCcz(file)) return unpackCcz(file, limit);
    return isGzip(file) ? inflateAll(file, kGzipWindow, limit) : Data();
}

} // namespace cocos2d
