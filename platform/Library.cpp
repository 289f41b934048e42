#include "platform/Library.h"

#include "platform/Files.h"

#include <dlfcn.h>

namespace platform {

void *FindExport(const std::string &library, const char *symbol) {
    const std::string program = ProgramPath();
    const std::string file = "lib" + library.substr(0, library.rfind('.')) + ".so";
    void *handle = dlopen((program.substr(0, program.rfind('/') + 1) + file).c_str(), RTLD_NOW);
    if (!handle) handle = dlopen(file.c_str(), RTLD_NOW);
    return handle ? dlsym(handle, symbol) : nullptr;
}

} // namespace platform
