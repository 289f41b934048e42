#include "engine/python/replay/RecordedFiles.h"

#include "engine/common/WholeFile.h"
#include "engine/common/log/LogPrint.h"
#include "engine/loading/IEventRecorder.h"
#include "engine/loading/RecordData.h"
#include "engine/python/replay/HookedMethod.h"
#include "engine/python/replay/InputValues.h"

#include <deque>
#include <fstream>
#include <optional>
#include <set>

namespace kivo::python {

using common::BoolRecordData;
using common::g_interfaces;

namespace {

PyHookedMethod s_open;
std::set<std::string> s_opened;     // the tracked names that have had their first open
std::deque<std::string> s_replayed; // contents that the replay has read and no script has opened yet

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

// Now, for the script's open may empty the file.
void RecordOpen(game::IEventRecorder &recorder, const std::string &name) {
    bool exists = std::ifstream(name).is_open();
    recorder.Record(BoolRecordData::kKind, new BoolRecordData(exists), &exists);
    if (!s_opened.insert(name).second || !exists) return;
    auto *file = new PyFileRecordData;
    file->filename = name;
    common::ReadWholeFile(name, file->content);
    recorder.Record(kFileRecordKind, file, nullptr);
}

void PrepareSubstitute(const std::string &name, const std::string &substitute) {
    const bool exists = common::ReplayPopBool();
    if (s_opened.insert(name).second && exists) {
        const std::optional<std::string> content = PopReplayFile();
        if (content && !common::WriteWholeFile(substitute, content->data(), content->size()))
            common::LogError("Failed to write \"%s\" for the replay!", substitute.c_str());
    }
    if (!exists) std::remove(substitute.c_str());
}

PyObject *HookedOpen(PyObject *, PyObject *arguments, PyObject *keywords) {
    static const char *names[] = {"name", "mode", "buffering", nullptr};
    char *encoded = nullptr;
    const char *mode = "r";
    int buffering = -1;
    if (PyArg_ParseTupleAndKeywords(arguments, keywords, "et|si:file", const_cast<char **>(names),
                                    Py_FileSystemDefaultEncoding, &encoded, &mode, &buffering)) {
        const std::string name = encoded;
        PyMem_Free(encoded);
        game::IEventRecorder &recorder = *g_interfaces.eventRecorder;
        const char *substitute = recorder.GetReplacedPath(name.c_str());
        if (substitute && recorder.GetMode() == game::RecordMode::Recording) {
            RecordOpen(recorder, name);
        } else if (substitute) {
            PrepareSubstitute(name, substitute);
            char format[] = "ssi";
            return PyObject_CallFunction(s_open.replaced.Get(), format, substitute, mode, buffering);
        }
    } else {
        PyErr_Clear(); // for the real one to say
    }
    return PyObject_Call(s_open.replaced.Get(), arguments, keywords);
}

bool ReadTerminated(common::IRecordUnserializer &in, uint32_t length, std::string &text) {
    if (!ReadBytes(in, length, text)) return false;
    if (!text.empty()) text.pop_back();
    return true;
}

} // namespace

void HookOpen() {
    s_opened.clear();
    HookModuleMethod("__builtin__", "open", PyCFunction(reinterpret_cast<void (*)()>(HookedOpen)), s_open);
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
