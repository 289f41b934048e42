#pragma once

namespace kivo {

class IInterfaceMgr;

// The interface of an engine module for its loader. All steps run on the main thread. At startup, Init is called for
// all modules, and then Start for all. At the end, Prerelease is called for all, and then Release.
class IModule {
public:
    virtual ~IModule() = default;
    // Publishes the interfaces of the module. If it returns false, the startup fails.
    virtual bool Init(IInterfaceMgr &directory) = 0;
    // Gets the interfaces of other modules.
    virtual bool Start(IInterfaceMgr &directory) = 0;
    virtual void Prerelease() = 0;
    virtual void Release() = 0;
};

} // namespace kivo
