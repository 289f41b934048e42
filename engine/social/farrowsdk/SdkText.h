#pragma once

#include "engine/social/farrowsdk/QzFarrowSdk.h"

#include <string>
#include <string_view>

// Reference-counted strings in the library's memory. Without a library, or if there is not enough memory, all are
// empty.
namespace kivo::farrowsdk {

using QzFarrowSDK::QzString;

// Call once, before the library can call the client.
void BindAllocator(decltype(&FarrowSDKMalloc) allocate, decltype(&FarrowSDKFree) free);

// Both return one reference. All empty strings of MakeText share a block, whose count only the main thread may change.
// MakeOwnText always returns a separate block, or null.
QzString MakeText(std::string_view text);
QzString MakeOwnText(std::string_view text);

void AssignText(QzString &field, std::string_view text);
void ReleaseText(QzString &text); // sets it to null
inline const char *ReadText(QzString text) { return text ? text->text : ""; }

} // namespace kivo::farrowsdk
