#include "engine/python/Module.h"

#include "engine/common/log/ILog.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/python/IScriptFactory.h"
#include "engine/python/Python.h"
#include "engine/python/PythonFactory.h"
#include "engine/python/sandbox/Sandbox.h"
#include "engine/script/Errors.h"

namespace kivo::python {

namespace {

class Module final : public ModuleBase {
public:
    bool Init(IInterfaceMgr &directory) override {
        ModuleBase::Init(directory);
        Python::Instance().SetDirectory(directory);
        directory.Register("IPython_1.15", static_cast<IPython *>(&Python::Instance()));
        directory.Register("ISandbox_1.0", static_cast<ISandbox *>(&Sandbox::Instance()));
        ScriptFactory = &PythonFactory::Instance();
        return true;
    }
    // Does not start the interpreter: the game does that after all modules have started.
    bool Start(IInterfaceMgr &directory) override {
        BindServices(directory, KIVO_LOG_CHANNEL, "PYTHON");
        common::g_interfaces.log->SetChannelTag(kScriptChannel, "SCRIPT");
        return true;
    }
    void Prerelease() override { Python::Instance().Prerelease(); }
    void Release() override { Python::Instance().Release(); }
};

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

} // namespace kivo::python
