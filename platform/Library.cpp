#include "platform/Library.h"

#include "platform/Files.h"
#include "platform/LazyFunction.h"

#include <cstdio>
#include <cstdlib>
#include <dlfcn.h>

namespace platform {

void *FindExport(const std::string &library, const char *symbol) { return FindSymbol(LoadLibrary(library), symbol); }

std::string LibraryFile(const std::string &name) {
    if (!name.ends_with(".dll")) return name;
    const size_t stem = name.rfind('/') + 1;
    return name.substr(0, stem) + "lib" + name.substr(stem, name.rfind('.') - stem) + ".so";
}

Library LoadLibrary(const std::string &name) {
    if (name.empty()) return nullptr;
    const std::string file = LibraryFile(name);
    // Search next to the program, and next to the library that contains this code: some of the build's programs are in
    // other folders.
    if (file.find('/') == file.npos)
        for (const std::string &neighbour :
             {ProgramPath(), LibraryPathOf(reinterpret_cast<const void *>(&LoadLibrary))})
            if (Library beside = dlopen((neighbour.substr(0, neighbour.rfind('/') + 1) + file).c_str(), RTLD_NOW))
                return beside;
    return dlopen(file.c_str(), RTLD_NOW);
}

std::string LibraryError() {
    const char *text = dlerror();
    return text ? text : "";
}

void *FindSymbol(Library library, const char *symbol) { return library ? dlsym(library, symbol) : nullptr; }

bool FreeLibrary(Library library) { return library && dlclose(library) == 0; }

void *LoadLazyFunction(const char *library, const char *name) {
    if (void *found = FindExport(library, name)) return found;
    std::fprintf(stderr, "%s\n", LibraryError().c_str());
    std::abort();
}

std::string LibraryPathOf(const void *address) {
    Dl_info found = {};
    return dladdr(address, &found) && found.dli_fname ? found.dli_fname : "";
}

} // namespace platform
