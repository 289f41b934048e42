#pragma once

#include "engine/common/module/IInterfaceMgr.h"

#include <cstdint>
#include <map>

namespace kivo::game {

// The client's directory of interfaces. While interfaces are still being registered, only the main thread may use it.
class InterfaceMgr final : public IInterfaceMgr {
public:
    static InterfaceMgr &Instance();

    bool Register(const char *name, void *object) override;
    bool RegisterAndAttach(const char *name, IModule *module) override;
    void *GetInterface(const char *name) override;
    void Clear() { interfaces_.clear(); }

private:
    std::map<uint32_t, void *> interfaces_; // by the hash of the name
};

} // namespace kivo::game
