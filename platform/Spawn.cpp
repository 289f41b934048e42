#include "platform/Spawn.h"

#include <cerrno>
#include <csignal>
#include <filesystem>
#include <spawn.h>
#include <unistd.h>

namespace platform::detail {

namespace {

// Sets up the program's descriptors, then its working folder. Uses the heap.
class Actions {
public:
    explicit Actions(const SpawnOptions &options) {
        posix_spawn_file_actions_init(&actions_);
        if (options.input) posix_spawn_file_actions_adddup2(&actions_, *options.input, STDIN_FILENO);
        if (options.output) {
            posix_spawn_file_actions_adddup2(&actions_, *options.output, STDOUT_FILENO);
            posix_spawn_file_actions_adddup2(&actions_, *options.output, STDERR_FILENO);
        }
        posix_spawn_file_actions_addclosefrom_np(&actions_, STDERR_FILENO + 1); // libraries leave some inheritable
        if (!options.folder.empty()) posix_spawn_file_actions_addchdir_np(&actions_, options.folder.c_str());
    }
    ~Actions() { posix_spawn_file_actions_destroy(&actions_); }
    const posix_spawn_file_actions_t *Get() const { return &actions_; }

private:
    posix_spawn_file_actions_t actions_;
};

} // namespace

int Spawn(const char *const arguments[], const SpawnOptions &options, int &child) {
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t none;
    sigemptyset(&none);
    posix_spawnattr_setsigmask(&attributes, &none);
    posix_spawnattr_setflags(&attributes,
                             short(POSIX_SPAWN_SETSIGMASK | (options.leadsGroup ? POSIX_SPAWN_SETPGROUP : 0)));
    const auto start = [&](const char *program, const posix_spawn_file_actions_t *actions) {
        return posix_spawn(&child, program, actions, &attributes, const_cast<char *const *>(arguments), environ);
    };
    if (options.isInCrash) return start(arguments[0], nullptr);
    std::error_code ignored; // the path is relative to this process's folder, not to the program's
    return start(std::filesystem::absolute(arguments[0], ignored).c_str(), Actions(options).Get());
}

int Spawn(const std::vector<std::string> &arguments, const SpawnOptions &options, int &child) {
    if (arguments.empty()) return ENOENT;
    std::vector<const char *> pointers;
    for (const std::string &argument : arguments) pointers.push_back(argument.c_str());
    pointers.push_back(nullptr);
    return Spawn(pointers.data(), options, child);
}

} // namespace platform::detail
