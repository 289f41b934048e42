#include "faultpost/Attachments.h"

#include "engine/common/ByteWriter.h"
#include "platform/AddressSpace.h"
#include "platform/ScreenCopy.h"

#include <array>
#include <cstdarg>
#include <cstdio>
#include <map>

namespace kivo::faultpost {

std::string MakeBitmapFile(const platform::ScreenPicture &picture) {
    constexpr uint32_t kInfoSize = 40, kPixelOffset = 14 + kInfoSize, kOnePlaneOf32Bits = 1 | 32 << 16;
    const auto width = uint32_t(picture.size.width), height = uint32_t(picture.size.height);
    common::ByteWriter file;
    file.WriteText("BM");
    for (uint32_t field :
         {kPixelOffset + 4 * width * height, 0u, kPixelOffset, kInfoSize, width, height, kOnePlaneOf32Bits})
        file.Write<uint32_t>(field);
    file.WriteZeros(kPixelOffset - file.Size());
    for (uint32_t row = height; row-- > 0;)
        for (uint32_t column = 0; column < width; ++column) file.Write<uint32_t>(picture.pixels[row * width + column]);
    return file.Take();
}

namespace {

using KiB = long long;
using ByKind = std::array<KiB, 3>;

[[gnu::format(printf, 2, 3)]] void Print(std::string &text, const char *format, ...) {
    char lines[256];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(lines, sizeof lines, format, arguments);
    va_end(arguments);
    text += lines;
}

void PrintKinds(std::string &text, const char *title, const ByKind &sizes) {
    Print(text, "%-12s%8lld\n  Private:  %8lld\n  Image:    %8lld\n  Mapped:   %8lld\n\n", title,
          sizes[0] + sizes[1] + sizes[2], sizes[0], sizes[1], sizes[2]);
}

} // namespace

std::string MakeMemoryReport(const platform::AddressSpace &space) {
    constexpr KiB kMinWholeBlock = 4096; // smaller free blocks are counted as fragments
    ByKind reserved{}, committed{};
    std::map<KiB, int> freeCounts;
    uint64_t end = 0;
    auto freeUpTo = [&](uint64_t address) {
        if (address > end) ++freeCounts[KiB((address - end) >> 10)];
    };
    for (const platform::MemoryRegion &region : space.regions) {
        freeUpTo(region.start);
        (region.isCommitted ? committed : reserved)[size_t(region.kind)] += KiB(region.size >> 10);
        end = region.start + region.size;
    }
    if (!space.regions.empty()) freeUpTo(platform::kMaxAddress);
    KiB free = 0, fragments = 0;
    for (const auto &[size, count] : freeCounts) {
        free += size * count;
        if (size < kMinWholeBlock) fragments += size * count;
    }

    std::string text;
    Print(text, "Max Address : %08lx\n\n", platform::kMaxAddress);
    Print(text, "Free:       %8lld\n\n", free);
    PrintKinds(text, "Reserve:", reserved);
    PrintKinds(text, "Commit:", committed);
    Print(text, "Free Fragment Size:  %8lld   %0.2f%%\n", fragments,
          free ? 100.0 * double(fragments) / double(free) : 0);
    text += "Free Counter:\n";
    for (const auto &[size, count] : freeCounts) Print(text, "  % 8lld : %d\n", size, count);
    Print(text, "\nworking_size   = % 8lld\ncommit_size    = % 8lld\n", KiB(space.workingSet >> 10),
          KiB(space.privateUsage >> 10));
    return text;
}

} // namespace kivo::faultpost
