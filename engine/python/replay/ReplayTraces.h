#pragma once

#include "engine/loading/IRecordData.h"

// With RecordDebug every recorded value carries a hash of the script stack that asked for it, so that a replay notices
// when it has left the recorded path. Each stack's text is stored once for each function.
namespace kivo::python {

inline constexpr uint32_t kTraceRecordKind = 0x1FF; // the function's record kind, a length, the text

int32_t CurrentTraceId();
// The same; a stack that is new for the function goes into the recording.
int32_t RecordTrace(uint32_t recordType);

common::IRecordData *ReadTrace(common::IRecordUnserializer &in);
// Empty when the replay has read none.
std::string FindReplayTrace(uint32_t recordType, int32_t traceId);

} // namespace kivo::python
