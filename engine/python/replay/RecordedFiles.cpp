#include "engine/python/replay/RecordedFiles.h"

#include "engine/common/WholeFile.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Path.h"
#include "engine/loading/IEventRecorder.h"
#include "engine/loading/RecordData.h"
#include "engine/python/ScriptThreads.h"
#include "engine/python/replay/HookedMethod.h"
#include "engine/python/replay/InputValues.h"
#include "engine/script/Value.h"

#include <deque>
#include <filesystem>
#include <fstream>
#include <optional>
#include <set>

namespace kivo::python {

using common::BoolRecordData;
using common::g_interfaces;

namespace {

framework::Path s_folder;           // the working directory at the start, for relative file names
std::set<std::string> s_used;       // the substitutes of the tracked files that the main thread has used
std::set<std::string> s_unrecorded; // substitutes that only other threads have used
std::deque<std::string> s_replayed; // contents that the replay has read and no script has used yet

struct PyFileRecordData final : common::IRecordData {
    void Release() override { delete this; }
    bool Write(common::IRecordSerializer &out) override {
        return WriteValue(out, uint32_t(filename.size() + 1)) && WriteValue(out, uint32_t(content.size() + 1)) &&
               out.Write(filename.c_str(), filename.size() + 1) && out.Write(content.c_str(), content.size() + 1);
    }
    void Apply(void *) override {
        if (!game::GetActiveRecorder()) s_replayed.push_back(std::move(content));
    }
    std::string ToString() const override { return "PyFileRecordData:filename:" + filename; }

    std::string filename, content;
};

std::optional<std::string> PopReplayFile() {
    if (s_replayed.empty()) {
        common::LogError("data[PyFileRecordData] miss in Replay.\n");
        return std::nullopt;
    }
    std::string content = std::move(s_replayed.front());
    s_replayed.pop_front();
    return content;
}

// Records the file before the script's call, because that may change it.
void RecordUse(const std::string &name, const std::string &substitute) {
    bool exists = std::ifstream(name).is_open();
    game::IEventRecorder &recorder = *g_interfaces.eventRecorder;
    recorder.Record(BoolRecordData::kKind, new BoolRecordData(exists), &exists);
    if (!s_used.insert(substitute).second || !exists) return;
    auto *file = new PyFileRecordData;
    file->filename = name;
    common::ReadWholeFile(name, file->content);
    recorder.Record(kFileRecordKind, file, nullptr);
}

void WriteSubstitute(const std::string &substitute, const std::string &content) {
    if (!common::WriteWholeFile(substitute, content.data(), content.size()))
        common::LogError("Failed to write \"%s\" for the replay!", substitute.c_str());
}

void PrepareSubstitute(const std::string &substitute) {
    const bool exists = common::ReplayPopBool();
    if (s_used.insert(substitute).second && exists)
        if (const std::optional<std::string> content = PopReplayFile()) WriteSubstitute(substitute, *content);
    if (!exists) std::remove(substitute.c_str());
}

// Prepares the substitute for a use that is not recorded. Until the game itself has used the file, it has today's
// content.
void PrepareUnrecordedSubstitute(const std::string &name, const std::string &substitute) {
    if (s_used.contains(substitute) || !s_unrecorded.insert(substitute).second) return;
    std::string content;
    if (common::ReadWholeFile(name, content))
        WriteSubstitute(substitute, content);
    else
        std::remove(substitute.c_str());
}

// Follows the links of a file name until one leads to a tracked file, and returns the substitute for that, or null.
const char *FindLinked(std::filesystem::path name) {
    const char *found = nullptr;
    std::error_code error;
    for (int links = 0; !found && links < 40; ++links) { // the system's own limit
        const std::filesystem::path next = std::filesystem::read_symlink(name, error);
        if (error) break;
        name = name.parent_path() / next;
        found = g_interfaces.eventRecorder->GetReplacedPath(name.c_str());
    }
    return found;
}

// The file that a replay uses in place of a tracked one; null for all others.
Ref FindSubstitute(PyObject *object, bool followsLinks) {
    const ScriptText text(object);
    if (!text) return {};
    const std::string name = text.Get();
    const char *found = g_interfaces.eventRecorder->GetReplacedPath(text);
    // Links are not recorded. The player may have changed them before the replay, which would then miss the records.
    const bool isRecorded = found && IsGameThread();
    if (!found && followsLinks) found = FindLinked(name);
    if (!found) return {};
    const std::string substitute = framework::JoinPath(s_folder, found).ToString();
    if (game::GetActiveRecorder()) {
        if (isRecorded) RecordUse(name, substitute);
        return {};
    }
    isRecorded ? PrepareSubstitute(substitute) : PrepareUnrecordedSubstitute(name, substitute);
    return MakeValue(substitute);
}

struct FileFunction {
    const char *module, *name;
    bool followsLinks = true;      // false: the function works on the link itself
    int files = 1;                 // number of arguments, from the first on, that are file names
    const char *keyword = nullptr; // of the first argument; null if the function takes no keywords
};
constexpr FileFunction kFunctions[] = {
    {"__builtin__", "open", true, 1, "name"},
    {"io", "open", true, 1, "file"},
    {"os", "rename", false, 2},
    {"os", "remove", false},
    {"os", "unlink", false},
    {"os", "stat"}, // also used by os.path.exists
    {"os", "lstat", false},
    {"os", "access"},
    {"os", "chmod"},
    {"os", "utime"},
};
PyHookedMethod s_methods[std::size(kFunctions)];

PyObject *CallWithSubstitutes(size_t row, PyObject *arguments, PyObject *keywords) {
    const FileFunction &function = kFunctions[row];
    Ref changed = Ref::Take(PySequence_List(arguments)), others = Ref::Share(keywords);
    if (PyObject *first = keywords && function.keyword ? PyDict_GetItemString(keywords, function.keyword) : nullptr;
        first && PyList_GET_SIZE(changed.Get()) == 0) {
        PyList_Append(changed.Get(), first);
        others = Ref::Take(PyDict_Copy(keywords));
        PyDict_DelItemString(others.Get(), function.keyword);
    }
    for (Py_ssize_t i = 0; i < std::min<Py_ssize_t>(function.files, PyList_GET_SIZE(changed.Get())); ++i)
        if (Ref substitute = FindSubstitute(PyList_GET_ITEM(changed.Get(), i), function.followsLinks))
            PyList_SetItem(changed.Get(), i, substitute.Release());
    return PyObject_Call(s_methods[row].replaced.Get(), Ref::Take(PyList_AsTuple(changed.Get())).Get(), others.Get());
}

template <size_t row>
PyCFunction MakeHook() {
    if constexpr (kFunctions[row].keyword)
        return PyCFunction(reinterpret_cast<void (*)()>(+[](PyObject *, PyObject *arguments, PyObject *keywords) {
            return CallWithSubstitutes(row, arguments, keywords);
        }));
    else
        return [](PyObject *, PyObject *arguments) { return CallWithSubstitutes(row, arguments, nullptr); };
}

bool ReadTerminated(common::IRecordUnserializer &in, uint32_t length, std::string &text) {
    if (!ReadBytes(in, length, text)) return false;
    if (!text.empty()) text.pop_back();
    return true;
}

} // namespace

void HookFileFunctions() {
    s_folder = framework::GetCurrentDir();
    s_used.clear();
    s_unrecorded.clear();
    [&]<size_t... rows>(std::index_sequence<rows...>) {
        (HookModuleMethod(kFunctions[rows].module, kFunctions[rows].name, MakeHook<rows>(), s_methods[rows]), ...);
    }
    (std::make_index_sequence<std::size(kFunctions)>());
}

common::IRecordData *ReadFileRecord(common::IRecordUnserializer &in) {
    auto file = std::make_unique<PyFileRecordData>();
    uint32_t nameLength, contentLength;
    const bool isWhole = ReadValue(in, nameLength) && ReadValue(in, contentLength) &&
                         ReadTerminated(in, nameLength, file->filename) &&
                         ReadTerminated(in, contentLength, file->content);
    return isWhole ? file.release() : nullptr;
}

} // namespace kivo::python
