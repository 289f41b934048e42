#pragma once

#include "engine/social/farrowsdk/QzFarrowSdk.h"

#include <string>
#include <string_view>

// Counted texts in the library's memory. Without a library, or without memory, every text is the empty one.
namespace kivo::farrowsdk {

using QzFarrowSDK::QzString;

// Once, before the library can call back.
void BindAllocator(decltype(&FarrowSDKMalloc) allocate, decltype(&FarrowSDKFree) free);

// Each with one reference. All empty texts from the first are one block, which only the main thread may count; the
// second is always a block of its own, or null.
QzString MakeText(std::string_view text);
QzString MakeOwnText(std::string_view text);

void AssignText(QzString &field, std::string_view text);
void ReleaseText(QzString &text); // leaves null
inline const char *ReadText(QzString text) { return text ? text->text : ""; }

} // namespace kivo::farrowsdk
