#pragma once

#include <cstdint>
#include <string>

// Declares the interpreter's structs for objects and types, so that code that calls scripts does not need its headers.
struct _object;
struct _typeobject;

namespace kivo::common {
class SharedString;
}
namespace kivo::game {
enum class RecordMode;
}

namespace kivo::python {

// The result of a plug-in library's entry point, which runs when scripts load the library. The functions are called
// with 0, and their results are ignored.
struct PluginEntry {
    int (*update)(int) = DoNothing;   // every frame
    int (*shutdown)(int) = DoNothing; // once, while the interpreter still runs
    int (*finish)(int) = DoNothing;   // at the end of every frame, after its scripts have run

    bool operator==(const PluginEntry &) const = default;

    static int DoNothing(int) { return 0; }
};

// Describes the interpreter's thread in the form that the memory profiler expects.
struct ScriptThreadInfo {
    uint32_t threadId;
    void *threadState;
    void *evaluateFrame;
    uint32_t mark; // 10266
};

// The host of the game's scripts. Published as "IPython_1.15".
//
// Arguments use the interpreter's format strings: "(si)" for a string and an int, "()" for none. A length ("s#") has
// the size of a pointer. A result is written to `out` by a format of one letter ("i", "f", "d"). With "O" the caller
// gets a reference. Formats that would return a pointer into the result ("s") are refused. If `out` is null, the result
// is ignored.
//
//     python->CallModuleFunction("game", "on_key", nullptr, nullptr, "(ii)", key, isDown);
//
// An exception of a script never reaches the caller. It is written to the log with its stack, counted, and reported to
// the game in the next frame. Main thread only, unless python/ThreadEnable is set: then any thread.
class IPython {
public:
    // False if the game cannot run, because the interpreter or the game's module `init` has failed.
    virtual bool Start(game::RecordMode mode, const char *scriptRoot) = 0;
    // Call once per frame.
    virtual void Update() = 0;
    // Call at the end of the frame, after everything that calls scripts.
    virtual void FinishFrame() = 0;

    // Returns 0, or -1 if the function raised or the module could not be imported, -2 if there is no such function, and
    // -3 for bad arguments.
    virtual int CallModuleFunctionStrict(const char *module, const char *function, const char *resultFormat, void *out,
                                         const char *format, ...) = 0;
    // The same for functions that a game need not have. Also returns 0 if the function is missing or None, or if an
    // importer raises NameError because there is no such module.
    virtual int CallModuleFunction(const char *module, const char *function, const char *resultFormat, void *out,
                                   const char *format, ...) = 0;
    // Returns 0, or -1 and logs the reason.
    virtual int GetModuleAttr(const char *module, const char *name, const char *format, void *out) = 0;
    // The same, but returns 1 if the attribute is missing or None, and for a NameError as above.
    virtual int GetOptionalModuleAttr(const char *module, const char *name, const char *format, void *out) = 0;
    virtual int SetModuleAttr(const char *module, const char *name, const char *format, ...) = 0;
    // Finds an object in the module by a name such as "a.b.c". Returns a new reference, or null.
    virtual _object *FindObject(const char *module, const char *dottedName) = 0;
    virtual int CallMethod(_object *object, const char *method, const char *resultFormat, void *out, const char *format,
                           ...) = 0;

    virtual bool IsAvailable() const = 0;
    // Loads an engine library by its file name ("world.dll"), so that scripts can import its modules.
    virtual bool LoadPlugin(const char *name) = 0;
    // Returns the table of the interpreter's functions for a version name, or null if there is no such version.
    virtual void *GetApi(const char *version) = 0;
    // Reports the pending exception, if there is one. Call this after using the interpreter directly.
    virtual void CheckError() = 0;
    // The newest exception that was reported, with its last calls. Empty when there has been none.
    virtual std::string DescribeLastError() = 0;
    // Calls `game.<function>`, if it exists, together with the game's next events.
    virtual void AddGameEvent(const char *function, const char *format, ...) = 0;
    // Returns a copy of the type that is never freed, because modules that are released after the interpreter may still
    // hold instances.
    virtual _typeobject *NewType(const _typeobject *type) = 0;
    // Passes a line to `game.on_debug_input` in the next frame. If it begins with '$', runs the rest as script code
    // instead. Thread-safe.
    virtual void AddDebugInput(const common::SharedString &line) = 0;
    // Writes the running script's stack to the log. In a crash, writes that of the crashing thread, without locks or
    // the heap.
    virtual void DumpScriptStack() = 0;
    // Null while no script has run on this thread.
    virtual ScriptThreadInfo *GetScriptThreadInfo() = 0;

    // If `immediate` is false, this takes effect in the next Update.
    virtual void CreateProfiler(const char *fileName) = 0;
    virtual void ReleaseProfiler() = 0;
    virtual void StartProfiler(bool immediate) = 0;
    virtual void StopProfiler(bool immediate) = 0;

    // Negative if the port is not available, or -6 if the script module `jdb` is missing.
    virtual int StartDebugger(int port) = 0;
    virtual int StopDebugger() = 0;

    // Lock and unlock the interpreter; ScopedGIL does both. Only needed, and only has an effect, with
    // python/ThreadEnable. Calls may be nested on one thread.
    virtual int LockInterpreter() = 0;
    virtual void UnlockInterpreter(int state) = 0;

    virtual bool IsStarted() const = 0;
    // Call after the last frame, while everything that scripts may use still exists. Gives their threads a few seconds
    // to end, and runs their exit functions.
    virtual void EndScripts() = 0;

protected:
    ~IPython() = default;
};

// Holds the interpreter's lock while it exists.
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
