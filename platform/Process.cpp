#include "platform/Process.h"

#include <spawn.h>
#include <unistd.h>

namespace platform {

bool StartProgram(const std::vector<std::string> &arguments) {
    std::vector<char *> pointers;
    for (const std::string &argument : arguments) pointers.push_back(const_cast<char *>(argument.c_str()));
    pointers.push_back(nullptr);
    pid_t child = 0;
    return !arguments.empty() &&
           posix_spawnp(&child, pointers.front(), nullptr, nullptr, pointers.data(), environ) == 0;
}

} // namespace platform
