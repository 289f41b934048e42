/*
 * Unpacks one block of data into an output span that must have exactly the expected size.
 * Decompress selects the decoder, and the wrappers turn each library's result into a success flag
 * and a code. Decoder state is reused: one libdeflate object per thread, and one LZO
 * initialisation per process. IsPlausibleSize is a separate check for callers to make before they
 * allocate the output.
 */
#include "engine/filesystem/archive/Decompress.h"

#include "engine/filesystem/FileSystemLog.h"
#include "engine/filesystem/archive/Lzo1.h"

#include <algorithm>
#include <libdeflate.h>
#include <lz4.h>
#include <lzo/lzo1b.h>
#include <lzo/lzo1c.h>
#include <lzo/lzo1f.h>
#include <lzo/lzo1x.h>
#include <lzo/lzo1y.h>
#include <lzo/lzo1z.h>
#include <lzo/lzo2a.h>
#include <memory>

namespace kivo::filesystem {
namespace {

using Bytes = std::span<const uint8_t>;
using Output = std::span<uint8_t>;

// For zlib data, logs have always contained these codes.
constexpr int32_t kDataError = -3;
constexpr int32_t kBufferError = -5;

Unpacked Inflate(decltype(libdeflate_zlib_decompress) *function, Bytes packed, Output out) {
    struct Free {
        void operator()(libdeflate_decompressor *inflater) const { libdeflate_free_decompressor(inflater); }
    };
    // A decompressor holds working memory that two calls cannot use at the same time, so each
    // thread keeps its own until it ends.
    thread_local std::unique_ptr<libdeflate_decompressor, Free> inflater(libdeflate_alloc_decompressor());
    size_t size = 0;
    switch (function(inflater.get(), packed.data(), packed.size(), out.data(), out.size(), &size)) {
    case LIBDEFLATE_SUCCESS:
        // Because &size is passed, libdeflate also reports success for output that is too short.
        // Such data gives false with code 0.
        return {size == out.size(), 0};
    case LIBDEFLATE_INSUFFICIENT_SPACE:
        return {false, kBufferError};
    default:
        return {false, kDataError};
    }
}

Unpacked DecompressLzo(Compression compression, Bytes packed, Output out) {
    // Runs once, even if several threads arrive together. A failure is remembered, so later calls
    // fail too.
    static const bool initialised = lzo_init() == LZO_E_OK;
    if (!initialised) {
        FsLogError("Failed to init lzo library");
        return {false, LZO_E_ERROR};
    }
    // The order must match the enum from Lzo1b on. Lzo1x is three values after Lzo1b, so it
    // selects index 3.
    static constexpr decltype(&lzo1x_decompress_safe) kDecoders[] = {
        lzo1b_decompress_safe, lzo1c_decompress_safe, lzo1f_decompress_safe, lzo1x_decompress_safe,
        lzo1y_decompress_safe, lzo1z_decompress_safe, lzo2a_decompress_safe,
    };
    auto decoder = kDecoders[size_t(compression) - size_t(Compression::Lzo1b)];
    // Holds the capacity before the call and the number of bytes written after it.
    lzo_uint size = out.size();
    int32_t code = decoder(packed.data(), packed.size(), out.data(), &size, nullptr);
    return {code == LZO_E_OK && size == out.size(), code};
}

} // namespace

bool IsPlausibleSize(uint32_t packedSize, uint32_t unpackedSize) {
    constexpr uint64_t kBestRatio = 1032; // deflate stores up to 258 bytes in 2 bits; the other formats are below that
    // The ratio is 64 bits wide, so the product cannot wrap. 10 packed bytes allow at most 10320,
    // and 0 allow only 0.
    return unpackedSize <= packedSize * kBestRatio;
}

Unpacked Decompress(Compression compression, Bytes packed, Output out) {
    switch (compression) {
    case Compression::Stored:
        // The copy does not check the size of the output, so a larger input would write past its
        // end.
        if (packed.size() != out.size()) return {false, 0};
        std::ranges::copy(packed, out.begin());
        return {true, 0};
    case Compression::Zlib:
        return Inflate(libdeflate_zlib_decompress, packed, out);
    case Compression::Deflate:
        return Inflate(libdeflate_deflate_decompress, packed, out);
    case Compression::Lz4: {
        // This limit is below the largest int, so the cast of the packed size cannot become
        // negative.
        if (packed.size() > LZ4_MAX_INPUT_SIZE) return {false, -1};
        int32_t size = LZ4_decompress_safe(reinterpret_cast<const char *>(packed.data()),
                                           reinterpret_cast<char *>(out.data()), int(packed.size()), int(out.size()));
        // The code is LZ4's return value: the number of bytes on success, not 0, and negative for
        // bad data. The sign is tested first because a negative value would become a huge size_t.
        return {size >= 0 && size_t(size) == out.size(), size};
    }
    case Compression::Lzo1:
    case Compression::Lzo1a: {
        auto variant = compression == Compression::Lzo1 ? Lzo1Variant::Lzo1 : Lzo1Variant::Lzo1a;
        bool complete = DecompressLzo1(variant, packed, out);
        return {complete, complete ? LZO_E_OK : LZO_E_ERROR};
    }
    default:
        return DecompressLzo(compression, packed, out);
    }
}

} // namespace kivo::filesystem
