#pragma once

namespace kivo {

class IModule;

// The directory of all interfaces. Modules publish them under versioned names such as "IGame_1.31". It does not own
// them: published objects belong to their modules, and exist until the process ends.
class IInterfaceMgr {
public:
    // `object` must be a pointer to exactly the interface type that belongs to the name, because readers cast it back
    // to that type. Replaces an existing entry.
    virtual bool Register(const char *name, void *object) = 0;
    // Registers the module and runs its Init with this directory.
    virtual bool RegisterAndAttach(const char *name, IModule *module) = 0;
    // Returns null if exactly this version has not been published.
    virtual void *GetInterface(const char *name) = 0;

    template <class Interface>
    Interface *Get(const char *name) {
        return static_cast<Interface *>(GetInterface(name));
    }

protected:
    ~IInterfaceMgr() = default;
};

} // namespace kivo
