#pragma once

#include <string>

namespace platform {
struct AddressSpace;
struct ScreenPicture;
} // namespace platform

// Create the contents of the files that the sender itself adds to a report.
namespace kivo::faultpost {

// The image has 32 bits per pixel.
std::string MakeBitmapFile(const platform::ScreenPicture &picture);
// Lists free, reserved, and committed memory in KiB, and the number of free blocks by size.
std::string MakeMemoryReport(const platform::AddressSpace &space);

} // namespace kivo::faultpost
