#pragma once

#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/python/IPython.h"

namespace kivo::python {

// Base class of modules that keep script callbacks. `drop` releases the callbacks while the interpreter still runs.
template <void (*drop)()>
class CallbackModule : public ModuleBase {
public:
    bool Start(IInterfaceMgr &directory) override {
        host_ = directory.Get<IPython>("IPython_1.15");
        return true;
    }
    void Prerelease() override {
        if (!host_) return;
        const ScopedGIL lock(*host_);
        drop();
    }

private:
    IPython *host_ = nullptr;
};

} // namespace kivo::python
