#pragma once

#include "engine/loading/IRecordData.h"

// The files that the configuration lists under "configfiles". A recording holds, for each call that opens one, moves it
// or asks about it, whether it existed, and for the first its content. A replay gives the function the name of the
// file's substitute, into which it has written that.
namespace kivo::python {

// Two lengths, then the name and the content; each ends with a zero, which its length counts.
inline constexpr uint32_t kFileRecordKind = 0x602;

void HookFileFunctions();
common::IRecordData *ReadFileRecord(common::IRecordUnserializer &in);

} // namespace kivo::python
