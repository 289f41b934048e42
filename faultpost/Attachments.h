#pragma once

#include <string>

namespace platform {
struct AddressSpace;
struct ScreenPicture;
} // namespace platform

// The contents of the files that the sender makes itself.
namespace kivo::faultpost {

// 32 bits a pixel.
std::string MakeBitmapFile(const platform::ScreenPicture &picture);
// Free, reserved and committed memory, in KiB, and the free pieces by size.
std::string MakeMemoryReport(const platform::AddressSpace &space);

} // namespace kivo::faultpost
