#pragma once

namespace kivo {

class IModule;

// The directory where modules publish their interfaces under versioned names ("IGame_1.31"). It owns nothing:
// what is published stays with its publisher and lives until the process ends.
class IInterfaceMgr {
public:
    // `object` must be a pointer to the very interface type that the name promises: readers cast it back to that.
    // Replaces what stood under the name.
    virtual bool Register(const char *name, void *object) = 0;
    // Registers the module and runs its Init with this directory.
    virtual bool RegisterAndAttach(const char *name, IModule *module) = 0;
    // Null when nobody published exactly that version.
    virtual void *GetInterface(const char *name) = 0;

    template <class Interface>
    Interface *Get(const char *name) {
        return static_cast<Interface *>(GetInterface(name));
    }

protected:
    ~IInterfaceMgr() = default;
};

} // namespace kivo
