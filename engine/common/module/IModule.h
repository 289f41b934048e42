#pragma once

namespace kivo {

class IInterfaceMgr;

// An engine module as its loader sees it. All steps run on the main thread: every module's Init, then every
// module's Start; at the end every Prerelease, then every Release.
class IModule {
public:
    virtual ~IModule() = default;
    // Publishes the module's interfaces; false stops the start-up.
    virtual bool Init(IInterfaceMgr &directory) = 0;
    // Fetches what other modules have published.
    virtual bool Start(IInterfaceMgr &directory) = 0;
    virtual void Prerelease() = 0;
    virtual void Release() = 0;
};

} // namespace kivo
