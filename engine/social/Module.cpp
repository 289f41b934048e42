#include "engine/social/Module.h"

#include "engine/common/ModuleBase.h"

namespace kivo::social {

namespace {

class Module final : public ModuleBase {
public:
    bool Start(IInterfaceMgr &) override { return true; }
    void Prerelease() override {}
    void Release() override {}
};

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

} // namespace kivo::social
