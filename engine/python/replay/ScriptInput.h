#pragma once

#include "engine/python/replay/HookedMethod.h"
#include "engine/python/replay/InputValues.h"

#include <deque>
#include <optional>

namespace kivo::python {

struct ScriptInputHook {
    uint32_t id; // the kind of its records
    const char *module, *path;
    int argumentCount = -1; // only calls with so many read from outside; -1: all
};

// The values of one hooked function on their way into a recording, and out of one. When another thread asks is chance,
// so what it gets is neither recorded nor replayed.
template <class Value>
class ScriptInput {
public:
    explicit ScriptInput(const ScriptInputHook &row) : row(row) {}

    void Record(Value value) const;

    // Null when the record is not whole. What it answers joins the queue when it is applied.
    common::IRecordData *Read(common::IRecordUnserializer &in);
    // The oldest value of this frame. Without one the log says so, and where the script stands.
    std::optional<Value> Take();
    // What the frame has not asked for is reported and dropped.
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
