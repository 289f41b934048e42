#pragma once

#include "engine/common/CriticalSection.h"
#include "engine/framework/SharedString.h"
#include "engine/python/IPython.h"
#include "engine/script/Ref.h"

#include <cstdarg>
#include <optional>
#include <set>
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
    void AddDebugInput(const common::SharedString &line) override;
    void DumpScriptStack() override;
    ScriptThreadInfo *GetScriptThreadInfo() override;

    void CreateProfiler(const char *fileName) override;
    void ReleaseProfiler() override;
    void StartProfiler(bool immediate) override;
    void StopProfiler(bool immediate) override;

    int StartDebugger(int port) override;
    int StopDebugger() override;

    int LockInterpreter() override { return hasThreads_ ? PyGILState_Ensure() : 0; }
    void UnlockInterpreter(int state) override {
        if (hasThreads_) PyGILState_Release(PyGILState_STATE(state));
    }
    bool IsStarted() const override { return isStarted_; }

    // The module's last two steps: the scripts' modules go while the interpreter still runs, then it ends.
    void Prerelease();
    void Release();

private:
    class Scope;
    class CallScope;

    Python() = default;

    void SetUpInterpreter(bool useThreads);
    bool LoadRedirect();
    void SetSearchPath(bool hasRedirect);
    bool ImportInit();

    int CallFunction(const char *module, const char *function, bool mayBeMissing, const char *resultFormat, void *out,
                     const char *format, va_list arguments);
    void RunDebugInput();
    void SetProfiling(bool run, bool immediate);
    void FollowProfiling();
    void ClearScriptModules();
    void ReportGarbage();

    IInterfaceMgr *directory_ = nullptr;
    bool isStarted_ = false;
    bool hasThreads_ = false;
    int callDepth_ = 0; // engine-to-script calls that run now, one inside the other

    PyThreadState *thread_ = nullptr; // the one that started the interpreter
    uint32_t threadId_ = 0;

    std::string scriptRoot_;
    Ref initModule_;
    std::set<PyObject *> startupModules_; // what sys.modules held before the scripts came

    std::optional<bool> wantedProfiling_; // until the next Update
    std::vector<PluginEntry> plugins_;
    std::vector<PyTypeObject *> newTypes_; // never freed: see NewType
    std::optional<ScriptThreadInfo> threadInfo_;

    common::CriticalSection debugInputLock_;
    std::vector<common::SharedString> debugInput_;
};

} // namespace kivo::python
