#include "engine/python/replay/InputRecord.h"

#include "engine/common/RoundUp.h"
#include "engine/common/log/LogPrint.h"
#include "engine/loading/RecordData.h"
#include "engine/python/replay/RecordedFiles.h"
#include "engine/python/replay/ReplayTraces.h"
#include "engine/python/replay/ScriptInput.h"

#include <tuple>
#include <vector>

namespace kivo::python {

namespace {

// An integer of any width: a record for every 32 bits, the lowest first.
struct BitsInput : ScriptInput<int32_t> {
    using ScriptInput::ScriptInput;
};
// For functions that may refuse their arguments, in which case there is no record, or that run scripts. A replay calls
// these functions, too.
template <class Value>
struct CheckedInput : ScriptInput<Value> {
    using ScriptInput<Value>::ScriptInput;
};

std::tuple s_inputs{
    ScriptInput<double>({0x100, "random", "random"}),
    ScriptInput<double>({0x101, "random", "Random.random"}),
    BitsInput({0x102, "random", "getrandbits"}),
    CheckedInput<std::string>({0x103, "os", "urandom"}),
    ScriptInput<int32_t>({0x104, "__builtin__", "id"}),
    CheckedInput<bool>({0x105, "game3d", "is_key_down"}),
    CheckedInput<bool>({0x106, "game3d", "is_key_on"}),
    CheckedInput<int32_t>({0x107, "__builtin__", "hash"}),
    ScriptInput<double>({0x108, "time", "time"}),
    ScriptInput<double>({0x109, "time", "clock"}),
    ScriptInput<std::string>({0x10A, "time", "ctime", 0}),
    ScriptInput<std::string>({0x10B, "time", "asctime", 0}),
    CheckedInput<std::string>({0x10C, "time", "strftime", 1}),
    ScriptInput<BrokenDownTime>({0x10D, "time", "localtime", 0}),
    ScriptInput<BrokenDownTime>({0x10E, "time", "gmtime", 0}),
    ScriptInput<double>({0x10F, "profiling", "get_render_rate"}),
    ScriptInput<double>({0x110, "profiling", "get_logic_rate"}),
    ScriptInput<double>({0x111, "profiling", "get_special_vram_size"}),
};

// --- recording: the script gets what the replay will give it

template <class Value>
PyObject *RecordResult(ScriptInput<Value> &input, Ref result, PyObject *) {
    Value value;
    if (!FromScript(result.Get(), value)) return nullptr;
    if constexpr (std::is_same_v<Value, int32_t>) result = Ref::Take(ToScript(value));
    input.Record(std::move(value));
    return result.Release();
}

// Number of 32-bit records for a call of getrandbits. 0 if it refuses the arguments.
size_t CountWords(PyObject *arguments) {
    int bits = 0;
    if (!PyArg_ParseTuple(arguments, "i", &bits)) PyErr_Clear();
    return bits > 0 ? common::DivideUp(size_t(bits), 32) : 0;
}

PyObject *RecordResult(BitsInput &input, Ref result, PyObject *arguments) {
    std::vector<uint8_t> bytes(CountWords(arguments) * 4);
    const Ref number = Ref::Take(PyNumber_Long(result.Get()));
    auto *digits = reinterpret_cast<PyLongObject *>(number.Get());
    if (!number || _PyLong_AsByteArray(digits, bytes.data(), bytes.size(), true, false) != 0) return nullptr;
    for (size_t at = 0; at < bytes.size(); at += 4) input.Record(common::LoadNumber<int32_t>(&bytes[at]));
    return result.Release();
}

template <size_t row>
PyObject *RecordHook(PyObject *self, PyObject *arguments) {
    auto &input = std::get<row>(s_inputs);
    Ref result = Ref::Take(CallReplaced(self, arguments, input.method));
    if (!result) return nullptr;
    common::LogPrint(common::LogLevel::Trace, "%s.%s", input.row.module, input.row.path);
    if (!MatchArgCount(input.row.argumentCount, arguments)) return result.Release();
    return RecordResult(input, std::move(result), arguments);
}

// --- replaying: the real function runs where nothing is stored

template <class Value>
PyObject *Replay(ScriptInput<Value> &input, PyObject *self, PyObject *arguments) {
    const auto value = MatchArgCount(input.row.argumentCount, arguments) ? input.Take() : std::nullopt;
    return value ? ToScript(*value) : CallReplaced(self, arguments, input.method);
}

template <class Value>
PyObject *Replay(CheckedInput<Value> &input, PyObject *self, PyObject *arguments) {
    Ref live = Ref::Take(CallReplaced(self, arguments, input.method));
    const auto value = live && MatchArgCount(input.row.argumentCount, arguments) ? input.Take() : std::nullopt;
    return value ? ToScript(*value) : live.Release();
}

PyObject *Replay(BitsInput &input, PyObject *self, PyObject *arguments) {
    const size_t words = CountWords(arguments);
    common::ByteWriter bytes;
    for (std::optional<int32_t> word; bytes.Size() < words * 4 && (word = input.Take());) bytes.Write<int32_t>(*word);
    if (!words || bytes.Size() < words * 4) return CallReplaced(self, arguments, input.method);
    return _PyLong_FromByteArray(reinterpret_cast<const uint8_t *>(bytes.Bytes().data()), bytes.Size(), true, false);
}

template <size_t row>
PyObject *ReplayHook(PyObject *self, PyObject *arguments) {
    return Replay(std::get<row>(s_inputs), self, arguments);
}

// --- registration with the recorder

template <size_t row, PyCFunction hook>
void Install() {
    auto &input = std::get<row>(s_inputs);
    HookModuleMethod(input.row.module, input.row.path, hook, input.method);
}

common::IRecordData *ReadNothing(common::IRecordUnserializer &) { return nullptr; }

enum class Use { Record, Replay, Read };

template <size_t row>
game::RecordKind MakeKind(Use use) {
    const uint32_t id = std::get<row>(s_inputs).row.id;
    if (use == Use::Record) return {id, ReadNothing, Install<row, RecordHook<row>>};
    return {id, [](common::IRecordUnserializer &in) { return std::get<row>(s_inputs).Read(in); },
            use == Use::Replay ? Install<row, ReplayHook<row>> : nullptr,
            [] { std::get<row>(s_inputs).CheckFrameEnd(); }};
}

void RegisterKinds(game::IEventRecorder &recorder, Use use) {
    [&]<size_t... rows>(std::index_sequence<rows...>) { (recorder.RegisterKind(MakeKind<rows>(use)), ...); }
    (std::make_index_sequence<std::tuple_size_v<decltype(s_inputs)>>());
    recorder.RegisterKind({common::BoolRecordData::kKind, common::BoolRecordData::Create});
    recorder.RegisterKind({kTraceRecordKind, use == Use::Record ? ReadNothing : ReadTrace});
    recorder.RegisterKind({kFileRecordKind, ReadFileRecord});
}

} // namespace

void StartInputRecord(game::IEventRecorder &recorder) {
    RegisterKinds(recorder, Use::Record);
    HookFileFunctions();
}

void StartInputReplay(game::IEventRecorder &recorder) {
    RegisterKinds(recorder, Use::Replay);
    HookFileFunctions();
    recorder.ApplyStartUp();
}

void RegisterInputReaders(game::IEventRecorder &replayer) { RegisterKinds(replayer, Use::Read); }

} // namespace kivo::python
