#pragma once

#include "engine/python/replay/HookedMethod.h"
#include "engine/python/replay/InputValues.h"

#include <deque>
#include <optional>

namespace kivo::python {

struct ScriptInputHook {
    uint32_t id; // the kind of its records
    const char *module, *path;
    int argumentCount = -1; // only calls with this number of arguments read from outside; -1: all
};

// Records and replays the results of a hooked function. Calls of other threads are not recorded or replayed, because
// their timing is random.
template <class Value>
class ScriptInput {
public:
    explicit ScriptInput(const ScriptInputHook &row) : row(row) {}

    void Record(Value value) const;

    // Reads a record. Null if it is incomplete. The value joins the queue when the record is applied.
    common::IRecordData *Read(common::IRecordUnserializer &in);
    // Removes and returns the oldest value of this frame. If there is none, logs that and the position of the script.
    std::optional<Value> Take();
    // Reports the values that nothing has read in this frame, and removes them.
    void CheckFrameEnd();

    const ScriptInputHook row;
    PyHookedMethod method;

private:
    class PyRecordData;
    class PyReplayData;
    struct Traced {
        Value value{};
        int32_t m_py_trace_id = 0; // only with RecordDebug
    };

    std::deque<Traced> queue_;
};

} // namespace kivo::python
