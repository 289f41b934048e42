#pragma once

#include "engine/loading/IRecordData.h"

// Records the files that the configuration lists under "configfiles". For each call that opens, moves or queries such a
// file, the recording contains whether the file existed, and for the first call also its content. A replay writes this
// content to a substitute file, and passes the name of that to the function.
namespace kivo::python {

// Two lengths, then the file name and the content. Both end with a zero, which is included in the length.
inline constexpr uint32_t kFileRecordKind = 0x602;

void HookFileFunctions();
common::IRecordData *ReadFileRecord(common::IRecordUnserializer &in);

} // namespace kivo::python
