/*
 * Identifies a script stack by the hash of its text. While recording, RecordTrace passes the text
 * to the recorder once for each pair of function and hash. In a replay, ReadTrace calculates the
 * same key from the stored text and keeps the text under it, where FindReplayTrace looks it up
 * when an id does not match.
 */
#include "engine/python/replay/ReplayTraces.h"

#include "engine/common/Hash.h"
#include "engine/loading/IEventRecorder.h"
#include "engine/python/replay/InputValues.h"
#include "engine/script/Errors.h"

#include <map>
#include <memory>
#include <set>

namespace kivo::python {

namespace {

using TraceKey = std::pair<uint32_t, int32_t>; // the function's record kind, the trace id
std::set<TraceKey> s_written;
std::map<TraceKey, std::string> s_replayed;

struct TraceData : common::IRecordData {
    void Release() override { delete this; }
    void Apply(void *) override {}
    // The id is not part of the record, so this must hash the text in the same way as
    // CurrentTraceId.
    TraceKey GetKey() const { return {record_type, int32_t(common::HashString(debug_string.c_str()))}; }

    uint32_t record_type = 0;
    std::string debug_string;
};

struct PyRecordTraceData final : TraceData {
    bool Write(common::IRecordSerializer &out) override {
        return WriteValue(out, record_type) && WriteValue(out, debug_string);
    }
    std::string ToString() const override {
        return "PyRecordTraceData: record_type:" + std::to_string(record_type) + "\ndebug_string:\n" + debug_string;
    }
};

struct PyReplayTraceData final : TraceData {
    bool Write(common::IRecordSerializer &) override { return false; }
    std::string ToString() const override {
        return "PyReplayTraceData: record_type:" + std::to_string(record_type) +
               "\ndebug_string:id:" + std::to_string(GetKey().second) + "\n" + debug_string;
    }
};

} // namespace

int32_t CurrentTraceId() { return int32_t(common::HashString(FormatScriptStack().c_str())); }

int32_t RecordTrace(uint32_t recordType) {
    auto trace = std::make_unique<PyRecordTraceData>();
    trace->record_type = recordType;
    trace->debug_string = FormatScriptStack();
    // Taken before the call of release(), after which the pointer is null.
    const TraceKey key = trace->GetKey();
    // For a stack that is already known, the trace is not released and is deleted on return.
    if (s_written.insert(key).second)
        common::g_interfaces.eventRecorder->Record(kTraceRecordKind, trace.release(), nullptr);
    return key.second;
}

common::IRecordData *ReadTrace(common::IRecordUnserializer &in) {
    auto trace = std::make_unique<PyReplayTraceData>();
    if (!ReadValue(in, trace->record_type) || !ReadValue(in, trace->debug_string)) return nullptr;
    // Stored on reading, not in Apply, so the text can be found before the record is applied.
    s_replayed[trace->GetKey()] = trace->debug_string;
    return trace.release();
}

std::string FindReplayTrace(uint32_t recordType, int32_t traceId) {
    const auto found = s_replayed.find({recordType, traceId});
    return found == s_replayed.end() ? "" : found->second;
}

} // namespace kivo::python
