/*
 * Passes the results of hooked functions through the event recorder. While recording, Record wraps
 * a value, with the id of the script stack if RecordDebug is on, and gives it to the recorder. In
 * a replay, Read turns the bytes into a record, applying that record puts the value in the queue,
 * and Take returns the values in the order in which they were applied. CheckFrameEnd then empties
 * the queue, so that a deviation in one frame does not shift the values of the next.
 */
#include "engine/python/replay/ScriptInput.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/IGame.h"
#include "engine/loading/IEventRecorder.h"
#include "engine/python/ScriptThreads.h"
#include "engine/python/replay/ReplayTraces.h"
#include "engine/script/Errors.h"

namespace kivo::python {

using common::g_interfaces;
using common::LogError;
using common::LogLevel;
using common::LogPrint;

namespace {

// The wording of log messages about a type of value.
struct Wording {
    const char *family;
    const char *recorded, *recordedEnd, *replayed, *traceId;
};
// The general case is the wording for double; another type without its own specialization would be
// logged as one.
template <class Value>
constexpr Wording kWording = {"PyNum", "value(double): ", "", "value(double): ", " py_trace_id:"};
template <>
constexpr Wording kWording<int32_t> = {"PyNum", "value(int): ", "", "value(int): ", " py_trace_id:"};
template <>
constexpr Wording kWording<bool> = {"PyNum", "value(bool): ", "", "value(bool): ", " py_trace_id:"};
template <>
constexpr Wording kWording<std::string> = {"PyStr", "value: ", " ", "value: ", " m_py_trace_id:"};
template <>
constexpr Wording kWording<BrokenDownTime> = {"PyTm", "value:", "", "value: ", " py_trace_id: "};

std::string Describe(const char *family, const char *side, const ScriptInputHook &row) {
    return std::string(family) + side + ": module:" + std::to_string(row.id) + "." + row.module + "." + row.path + " ";
}

bool IsTraced() { return g_interfaces.eventRecorder->IsRecordDebug(); }
// Without a game this is 0, which CheckFrameEnd treats like the time before the first frame.
int CurrentFrame() { return g_interfaces.game ? g_interfaces.game->GetLogicFrameCount() : 0; }

} // namespace

template <class Value>
class ScriptInput<Value>::PyRecordData final : public common::IRecordData {
public:
    PyRecordData(const ScriptInputHook &row, Traced data) : row_(row), data_(std::move(data)) {}
    void Release() override { delete this; }
    bool Write(common::IRecordSerializer &out) override {
        // The id is present only with RecordDebug, and Read makes the same test. Recording and
        // replay must therefore agree on this setting, or the id and the value are read from the
        // wrong bytes.
        return (!IsTraced() || WriteValue(out, data_.m_py_trace_id)) && WriteValue(out, data_.value);
    }
    void Apply(void *out) override {
        // Record passes no output, since its caller already has the value.
        if (out) *static_cast<Value *>(out) = data_.value;
    }
    std::string ToString() const override {
        constexpr Wording words = kWording<Value>;
        return Describe(words.family, "RecordData", row_) + words.recorded + ToText(data_.value) + words.recordedEnd;
    }

private:
    const ScriptInputHook &row_;
    const Traced data_;
};

template <class Value>
class ScriptInput<Value>::PyReplayData final : public common::IRecordData {
public:
    // Keeps a reference, so the ScriptInput must outlive its records and stay at the same address.
    PyReplayData(ScriptInput &input, Traced data) : input_(input), data_(std::move(data)) {}
    void Release() override { delete this; }
    bool Write(common::IRecordSerializer &) override { return false; }
    void Apply(void *) override {
        LogPrint(LogLevel::Trace, "Prepare %s.%s", input_.row.module, input_.row.path);
        input_.queue_.push_back(data_);
    }
    std::string ToString() const override {
        constexpr Wording words = kWording<Value>;
        return Describe(words.family, "ReplayData", input_.row) + words.replayed + ToText(data_.value) + words.traceId +
               std::to_string(data_.m_py_trace_id);
    }

private:
    ScriptInput &input_;
    const Traced data_;
};

template <class Value>
void ScriptInput<Value>::Record(Value value) const {
    if (!IsGameThread()) return;
    // A new stack's text goes to the recorder before the value that refers to it.
    const int32_t traceId = IsTraced() ? RecordTrace(row.id) : 0;
    g_interfaces.eventRecorder->Record(row.id, new PyRecordData(row, {std::move(value), traceId}), nullptr);
}

template <class Value>
common::IRecordData *ScriptInput<Value>::Read(common::IRecordUnserializer &in) {
    Traced data;
    if ((IsTraced() && !ReadValue(in, data.m_py_trace_id)) || !ReadValue(in, data.value)) return nullptr;
    return new PyReplayData(*this, std::move(data));
}

template <class Value>
std::optional<Value> ScriptInput<Value>::Take() {
    // Record skips other threads too; if they took values here, the main thread would run out of
    // them.
    if (!IsGameThread()) return std::nullopt;
    LogPrint(LogLevel::Trace, "%s.%s", row.module, row.path);
    if (queue_.empty()) {
        LogError("Invalid simulation at frame #%d, code:%d module:%s.%s", CurrentFrame(), row.id, row.module, row.path);
        LogScriptStack();
        return std::nullopt;
    }
    Traced oldest = std::move(queue_.front());
    queue_.pop_front();
    // Without RecordDebug both ids are 0 and match. A mismatch is only logged: the recorded value
    // is still returned, and the replay goes on.
    if (const int32_t recorded = oldest.m_py_trace_id, now = IsTraced() ? CurrentTraceId() : 0; now != recorded) {
        LogError("Invalid python trace call at frame #%d, code:%d module:%s.%s old_id:%d new_id:%d", CurrentFrame(),
                 row.id, row.module, row.path, recorded, now);
        LogError("Old trace:%s", FindReplayTrace(row.id, recorded).c_str());
        LogScriptStack();
    }
    return std::move(oldest.value);
}

template <class Value>
void ScriptInput<Value>::CheckFrameEnd() {
    // Values that are applied before the first frame stay in the queue for scripts that run later.
    if (queue_.empty() || CurrentFrame() <= 0) return;
    LogError("%sReplayData Data missed (%d batches) at frame #%d for record #%x! Name:%s.%s", kWording<Value>.family,
             int(queue_.size()), CurrentFrame(), row.id, row.module, row.path);
    queue_.clear();
}

// The member functions are defined only in this file, so a new type of value needs a line here, as
// well as its conversions in InputValues.h.
template class ScriptInput<double>;
template class ScriptInput<int32_t>;
template class ScriptInput<bool>;
template class ScriptInput<std::string>;
template class ScriptInput<BrokenDownTime>;

} // namespace kivo::python
