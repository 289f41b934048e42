#pragma once

#include "engine/python/GameModules.h"
#include "engine/python/PluginList.h"
#include "engine/python/ScriptDebugging.h"

#include <cstdarg>
#include <optional>
#include <string>
#include <vector>

namespace kivo {
class IInterfaceMgr;
}
namespace kivo::utils {
class XmlDoc;
}

namespace kivo::python {

// The one interpreter of the client.
class Python final : public IPython {
public:
    static Python &Instance();

    // The directory in which the host finds the configuration and the libraries.
    void SetDirectory(IInterfaceMgr &directory) { directory_ = &directory; }
    IInterfaceMgr *GetDirectory() const { return directory_; }
    // kivo.xml; null once the game has started.
    const utils::XmlDoc *GetConfig() const;

    bool Start(game::RecordMode mode, const char *scriptRoot) override;
    void Update() override;
    void FinishFrame() override;

    int CallModuleFunctionStrict(const char *module, const char *function, const char *resultFormat, void *out,
                                 const char *format, ...) override;
    int CallModuleFunction(const char *module, const char *function, const char *resultFormat, void *out,
                           const char *format, ...) override;
    int GetModuleAttr(const char *module, const char *name, const char *format, void *out) override;
    int GetOptionalModuleAttr(const char *module, const char *name, const char *format, void *out) override;
    int SetModuleAttr(const char *module, const char *name, const char *format, ...) override;
    PyObject *FindObject(const char *module, const char *dottedName) override;
    int CallMethod(PyObject *object, const char *method, const char *resultFormat, void *out, const char *format,
                   ...) override;

    bool IsAvailable() const override { return true; }
    bool LoadPlugin(const char *name) override;
    void *GetApi(const char *version) override;
    void CheckError() override;
    std::string DescribeLastError() override;
    void AddGameEvent(const char *function, const char *format, ...) override;
    PyTypeObject *NewType(const PyTypeObject *type) override;
    void AddDebugInput(const common::SharedString &line) override { debugging_.AddInput(line); }
    void DumpScriptStack() override {
        if (isStarted_) debugging_.DumpStack(*thread_);
    }
    ScriptThreadInfo *GetScriptThreadInfo() override;

    void CreateProfiler(const char *fileName) override;
    void ReleaseProfiler() override;
    void StartProfiler(bool immediate) override { debugging_.SetProfiling(true, immediate); }
    void StopProfiler(bool immediate) override { debugging_.SetProfiling(false, immediate); }

    int StartDebugger(int port) override;
    int StopDebugger() override;

    int LockInterpreter() override { return hasThreads_ ? PyGILState_Ensure() : 0; }
    void UnlockInterpreter(int state) override {
        if (hasThreads_) PyGILState_Release(PyGILState_STATE(state));
    }
    bool IsStarted() const override { return isStarted_; }
    bool HasLock() const { return hasThreads_; }
    void EndScripts() override;

    // The two last steps of the module. Prerelease clears the script modules while the interpreter still runs, and
    // Release ends the interpreter.
    void Prerelease();
    void Release();

private:
    Python() = default;

    void SetUpInterpreter(bool useThreads);
    int CallFunction(const char *module, const char *function, bool mayBeMissing, const char *resultFormat, void *out,
                     const char *format, va_list arguments);

    IInterfaceMgr *directory_ = nullptr;
    bool isStarted_ = false;
    bool hasThreads_ = false;

    std::string scriptRoot_;
    PyThreadState *thread_ = nullptr; // the one that started the interpreter

    GameModules modules_;
    PluginList plugins_;
    ScriptDebugging debugging_{*this};
    std::optional<ScriptThreadInfo> threadInfo_;
    std::vector<PyTypeObject *> newTypes_; // never freed: see NewType
};

} // namespace kivo::python
