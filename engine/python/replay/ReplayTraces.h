#pragma once

#include "engine/loading/IRecordData.h"

// With RecordDebug, every recorded value contains a hash of the script stack that asked for it, so that a replay can
// detect when it deviates from the recording. The text of each stack is stored once for each function.
namespace kivo::python {

inline constexpr uint32_t kTraceRecordKind = 0x1FF; // the function's record kind, a length, the text

int32_t CurrentTraceId();
// Returns the same id. If the stack is new for the function, also records its text.
int32_t RecordTrace(uint32_t recordType);

common::IRecordData *ReadTrace(common::IRecordUnserializer &in);
// Empty if the replay has not read this trace.
std::string FindReplayTrace(uint32_t recordType, int32_t traceId);

} // namespace kivo::python
