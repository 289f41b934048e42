#pragma once

namespace kivo {
class IModule;
}
namespace kivo::python {
struct PluginEntry;
}

namespace kivo::game {

// The named functions of a library. All libraries are linked into the program.
using Symbol = void (*)();
using ModuleEntry = IModule *(*)();                                // "GetIntf"
using PythonApiLookup = void *(*)(const char *version);            // null: no such version
using PluginInit = python::PluginEntry *(*)(PythonApiLookup find); // "init_plugin"; null: it failed

class ILibraryLoader {
public:
    // Returns null if the library has no such symbol. Case-sensitive.
    virtual Symbol GetSymbol(const char *name) const = 0;

protected:
    ~ILibraryLoader() = default;
};

// The libraries of the program under their file names ("render.dll"). Published as "ILibraryMgr_1.0".
// Main thread only.
class ILibraryMgr {
public:
    // With `init`, also initializes the library's module, but only once. Returns null if there is no such library, or
    // if that fails.
    virtual ILibraryLoader *Load(const char *name, bool init) = 0;
    // Removes the library. Uses are not counted. With `releaseModule`, also releases its module. `name` must be in
    // lower case.
    virtual void Release(const char *name, bool releaseModule) = 0;
    // Either function may be null. If the name is already in use, the existing library is kept.
    virtual ILibraryLoader *RegisterStatic(const char *name, ModuleEntry entry, PluginInit pluginInit) = 0;

protected:
    ~ILibraryMgr() = default;
};

} // namespace kivo::game
