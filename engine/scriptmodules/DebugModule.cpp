#include "engine/scriptmodules/DebugModule.h"

#include "engine/common/log/LogPrint.h"
#include "engine/script/Errors.h"
#include "engine/script/Module.h"
#include "engine/script/WrapFunction.h"
#include "engine/scriptmodules/ScriptDebugger.h"

#include <map>
#include <pythread.h>

namespace kivo::python {

namespace {

using common::g_interfaces;
using Link = PySocketDebugger;

void WriteLine(int level, std::string_view text) {
    common::ILog *log = g_interfaces.log;
    if (log && log->IsOn(kScriptChannel, level)) log->Write(kScriptChannel, level, text);
}

// The object for sys.stdout and sys.stderr. It writes a line to the log when the line is complete. Each thread has its
// own line, because `print a, b` writes a line in pieces.
struct LogOutput : AnyThread {
    struct Line {
        void End() {
            const std::string begun = std::exchange(text, {});
            if (!begun.empty()) WriteLine(40, begun);
        }

        std::string text;
        int softspace = 0; // state of the print statement
    };

    ~LogOutput() {
        for (auto &[thread, line] : lines) line.End();
    }
    Line &Own() { return lines[PyThread_get_thread_ident()]; }

    std::map<long, Line> lines;
};

Ref standardOutput;

void Add(LogOutput &self, std::string_view text) {
    std::string &line = self.Own().text;
    for (size_t end; (end = text.find('\n')) != text.npos; text.remove_prefix(end + 1)) {
        line += text.substr(0, end);
        WriteLine(40, line);
        line.clear();
    }
    line += text;
}

void Write(LogOutput &self, PyObject *text) {
    const Ref bytes = PyUnicode_Check(text) ? Checked(PyUnicode_AsUTF8String(text)) : Ref::Share(text);
    const char *data;
    Py_ssize_t size;
    Checked(PyObject_AsCharBuffer(bytes.Get(), &data, &size));
    Add(self, {data, size_t(size)});
}

void WriteLines(LogOutput &self, PyObject *lines) {
    const Ref iterator = Checked(PyObject_GetIter(lines));
    while (const Ref line = Ref::Take(PyIter_Next(iterator.Get()))) Write(self, line.Get());
    if (PyErr_Occurred()) RaisePending();
}

void Flush(const LogOutput &) {} // a line that has begun is only written when it ends
bool IsTerminal(const LogOutput &) { return false; }
const char *GetEncoding(const LogOutput &) { return "UTF-8"; }
int GetSoftspace(LogOutput &self) { return self.Own().softspace; }
void SetSoftspace(LogOutput &self, int softspace) { self.Own().softspace = softspace; }

// Replaces raw_input(question) and input(question). Logs the question immediately: as an incomplete line, it would only
// appear after the answer.
PyObject *PromptInput(PyObject *original, PyObject *question) {
    char name[] = "stdout";
    const Ref out = Ref::Share(PySys_GetObject(name));
    if (!Instance<LogOutput>::Check(out.Get()) || PyTuple_GET_SIZE(question) > 1)
        return PyObject_CallObject(original, question);
    if (PyFile_SoftSpace(out.Get(), 0) && PyFile_WriteString(" ", out.Get()) != 0) return nullptr;
    for (Py_ssize_t i = 0; i < PyTuple_GET_SIZE(question); ++i)
        if (PyFile_WriteObject(PyTuple_GET_ITEM(question, i), out.Get(), Py_PRINT_RAW) != 0) return nullptr;
    Instance<LogOutput>::Of(out.Get()).Own().End();
    return PyObject_CallObject(original, nullptr);
}

void LogInputPrompts() {
    static PyMethodDef functions[] = {{"raw_input", PromptInput, METH_VARARGS}, {"input", PromptInput, METH_VARARGS}};
    for (PyMethodDef &function : functions) WrapFunction("__builtin__", function);
}

void IgnoreArguments(LogOutput &, Arguments) {}

// Many programs begin with `reload(sys)`, which restores the content that the interpreter has saved for the module.
// This saves the current content, so that such programs still print to the log.
void KeepForReload() {
    char name[] = "sys";
    PyObject *noted = _PyImport_FixupExtension(name, name);
    if (!noted) return PyErr_Clear();
    for (const char *own : {"argv", "meta_path", "modules", "path", "path_hooks", "path_importer_cache"})
        if (PyDict_DelItemString(noted, own) != 0) PyErr_Clear(); // a reload leaves these as scripts have them
}

constexpr Methods<LogOutput> kOutputMethods = {
    Method<Write>("write", "write(s)\n"
                           "Adds a text. Each line is written to the log when it is complete."),
    Method<WriteLines>("writelines", "writelines(sequence)\n"
                                     "Adds several texts."),
    Method<Flush>("flush", "flush()\n"
                           "Has no effect: a line is only written when it is complete."),
    Method<IsTerminal>("isatty", "isatty() -> False\n"
                                 "Returns False, because the log is not a terminal."),
};
constexpr Attributes<LogOutput> kOutputAttributes = {
    Property<GetSoftspace, SetSoftspace>("softspace", nullptr, "int: Used by the print statement."),
    ReadOnly<GetEncoding>("encoding", "str, read-only: Always \"UTF-8\"."),
};

void Message(std::string_view text, Opt<int, 40> level) { WriteLine(level, text); }

void Tell(std::string_view text) {
    if (text.size() > 0xFFFF) Raise(PyExc_ValueError, "a message has at most 65535 bytes");
    Link::Instance().WriteMessage(text);
}

Ref WaitCommand() {
    std::string message;
    Link::Instance().WaitMessage(message);
    return message.empty() ? Ref::Share(Py_None) : MakeValue(message);
}

Ref ProcessCommand() {
    std::string message;
    switch (Link::Instance().ReadMessage(message)) {
    case Link::Reply::Message:
        return MakeValue(message);
    case Link::Reply::None:
        return Ref::Share(Py_None);
    case Link::Reply::NotConnected:
        break;
    }
    return MakeValue(std::string_view("e"));
}

void SetProfileActive(int flag) { Link::Instance().RequestProfiling(flag != 0); }

template <common::LogOutputIndex index>
void SetLogOutput(int flag) {
    common::ILogOutput *output = g_interfaces.log ? g_interfaces.log->GetOutput(index) : nullptr;
    if (!output) return;
    g_interfaces.log->RemoveOutput(output);
    if (flag) g_interfaces.log->AddOutput(output);
}

constexpr PyMethodDef kFunctions[] = {
    Function<Message, AnyThread>("message",
                                 "message(text, level = 40)\n"
                                 "Writes a line to the log. game3d.set_log_level leaves out lines with lower levels."),
    Function<Tell>("tell", "tell(text)\n"
                           "Sends a text to the script debugger. Has no effect if none is connected."),
    Function<WaitCommand>("wait_command", "wait_command() -> str or None\n"
                                          "Waits for a command of the script debugger, and returns it. The game does "
                                          "not continue before that. Returns None if no debugger is connected."),
    Function<ProcessCommand>("process_command", "process_command() -> str or None\n"
                                                "Returns the next command of the script debugger, or None if there is "
                                                "none. Returns \"e\" if no debugger is connected."),
    Function<SetProfileActive>("set_profile_active", "set_profile_active(flag)\n"
                                                     "Starts or stops the profiler of scripts, from the next frame on. "
                                                     "It writes profiler.dat for Python's module hotshot.stats."),
    Function<SetLogOutput<common::LogOutputIndex::Debugger>>(
        "set_log_debug_string", "set_log_debug_string(flag)\n"
                                "Sets whether the terminal shows the lines of the log with their times and channels."),
    Function<SetLogOutput<common::LogOutputIndex::Window>>("set_log_window", "set_log_window(flag)\n"
                                                                             "Shows or hides the log window."),
};

} // namespace

void CreateDebugModule() {
    PyObject *module = CreateModule({.name = "C_debug", .functions = kFunctions});
    AddType<LogOutput>(module, {.name = "C_debug.logoutput",
                                .doc = "Kivo LogOutput",
                                .methods = kOutputMethods,
                                .attributes = kOutputAttributes,
                                .init = Init<IgnoreArguments>,
                                .isSubclassable = false});
    standardOutput = Instance<LogOutput>::Make({});
    for (const char *name : {"stdout", "stderr"}) PySys_SetObject(const_cast<char *>(name), standardOutput.Get());
    KeepForReload();
    LogInputPrompts();
}

void EndScriptOutput() {
    if (const Ref output = std::exchange(standardOutput, {}))
        for (auto &[thread, line] : Instance<LogOutput>::Of(output.Get()).lines) line.End();
}

void EndThreadOutput() {
    if (!standardOutput) return;
    LogOutput &output = Instance<LogOutput>::Of(standardOutput.Get());
    output.Own().End();
    output.lines.erase(PyThread_get_thread_ident());
}

} // namespace kivo::python
