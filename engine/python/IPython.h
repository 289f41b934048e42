#pragma once

#include <cstdint>
#include <string>

// The interpreter's own names for its objects and types, so that callers of scripts need no header of it.
struct _object;
struct _typeobject;

namespace kivo::common {
class SharedString;
}
namespace kivo::game {
enum class RecordMode;
}

namespace kivo::python {

// What a plug-in library hands back when scripts load it. Both are called with 0; the result does not matter.
struct PluginEntry {
    int (*update)(int) = DoNothing;   // every frame
    int (*shutdown)(int) = DoNothing; // once, while the interpreter still runs
    int (*finish)(int) = DoNothing;   // at every frame's end, when its scripts have run

    bool operator==(const PluginEntry &) const = default;

    static int DoNothing(int) { return 0; }
};

// The interpreter thread as the memory profiler wants it.
struct ScriptThreadInfo {
    uint32_t threadId;
    void *threadState;
    void *evaluateFrame;
    uint32_t mark; // 10266
};

// The host of the game's scripts. Published as "IPython_1.15".
//
// Arguments are built by the interpreter's own format letters: "(si)" with a text and an int, "()" for none; a length
// ("s#") has the size of a pointer. A result is read into `out` by a format of one letter ("i", "f", "d"); "O" hands
// over a reference, and letters that would only lend a text of the result ("s") are refused. With `out` null the result
// is dropped.
//
//     python->CallModuleFunction("game", "on_key", nullptr, nullptr, "(ii)", key, isDown);
//
// A script's exception never reaches the caller: it is written to the log with its stack, counted, and told to the game
// in the next frame. Main thread, or any thread that scripts were given with python/ThreadEnable.
class IPython {
public:
    // False when the game cannot run: no interpreter, or its module `init` fails.
    virtual bool Start(game::RecordMode mode, const char *scriptRoot) = 0;
    // Once a frame.
    virtual void Update() = 0;
    // When all has happened in which the frame calls scripts.
    virtual void FinishFrame() = 0;

    // 0: it ran. -1: it raised or could not be imported; -2: no such function; -3: bad arguments.
    virtual int CallModuleFunctionStrict(const char *module, const char *function, const char *resultFormat, void *out,
                                         const char *format, ...) = 0;
    // The same, but a game need not have the function: 0 when it is missing or None, and when an importer answers with
    // NameError that it has no such module.
    virtual int CallModuleFunction(const char *module, const char *function, const char *resultFormat, void *out,
                                   const char *format, ...) = 0;
    // 0, or -1 with the reason in the log.
    virtual int GetModuleAttr(const char *module, const char *name, const char *format, void *out) = 0;
    // The same with 1 for an attribute that is missing or None, and for a NameError as above.
    virtual int GetOptionalModuleAttr(const char *module, const char *name, const char *format, void *out) = 0;
    virtual int SetModuleAttr(const char *module, const char *name, const char *format, ...) = 0;
    // "a.b.c" in the module: a reference for the caller, or null.
    virtual _object *FindObject(const char *module, const char *dottedName) = 0;
    virtual int CallMethod(_object *object, const char *method, const char *resultFormat, void *out, const char *format,
                           ...) = 0;

    virtual bool IsAvailable() const = 0;
    // An engine library by its file name ("world.dll"): its script modules can be imported then.
    virtual bool LoadPlugin(const char *name) = 0;
    // The table of the interpreter's entry points under a version name, or null.
    virtual void *GetApi(const char *version) = 0;
    // Reports the exception that the caller's own use of the interpreter left behind.
    virtual void CheckError() = 0;
    // The newest exception that was reported, with its last calls. Empty when there has been none.
    virtual std::string DescribeLastError() = 0;
    // Calls `game.<function>` with the game's next events, if there is one.
    virtual void AddGameEvent(const char *function, const char *format, ...) = 0;
    // A copy that lives as long as the process: modules released after the interpreter may still hold instances.
    virtual _typeobject *NewType(const _typeobject *type) = 0;
    // A line for `game.on_debug_input`, or with a '$' before it a piece of script to run. Any thread may call.
    virtual void AddDebugInput(const common::SharedString &line) = 0;
    // Where the running script stands, to the log. In a crash that of the failing thread, without locks and the heap.
    virtual void DumpScriptStack() = 0;
    // Null while no script has run on this thread.
    virtual ScriptThreadInfo *GetScriptThreadInfo() = 0;

    // What is not immediate happens with the next Update.
    virtual void CreateProfiler(const char *fileName) = 0;
    virtual void ReleaseProfiler() = 0;
    virtual void StartProfiler(bool immediate) = 0;
    virtual void StopProfiler(bool immediate) = 0;

    // Negative when the port cannot be had; -6 without the script module `jdb`.
    virtual int StartDebugger(int port) = 0;
    virtual int StopDebugger() = 0;

    // The interpreter's lock, which exists only with python/ThreadEnable; see ScopedGIL. Nests on one thread.
    virtual int LockInterpreter() = 0;
    virtual void UnlockInterpreter(int state) = 0;

    virtual bool IsStarted() const = 0;
    // After the last frame, while all that scripts may use still stands: gives their threads a few seconds, and runs
    // what they have left for the end.
    virtual void EndScripts() = 0;

protected:
    ~IPython() = default;
};

// Holds the interpreter's lock for as long as it lives.
class [[nodiscard]] ScopedGIL {
public:
    explicit ScopedGIL(IPython &host) : host_(host), state_(host.LockInterpreter()) {}
    ~ScopedGIL() { host_.UnlockInterpreter(state_); }
    ScopedGIL(const ScopedGIL &) = delete;
    ScopedGIL &operator=(const ScopedGIL &) = delete;

private:
    IPython &host_;
    int state_;
};

} // namespace kivo::python
