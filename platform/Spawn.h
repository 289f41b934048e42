#pragma once

#include <optional>
#include <string>
#include <vector>

namespace platform::detail {

struct SpawnOptions {
    // Descriptors for the program's standard input, and for its standard output and error. By default, it inherits
    // those of this process.
    std::optional<int> input, output;
    std::string folder;      // working folder; empty: this process's
    bool leadsGroup = false; // puts the program into its own process group
    bool isInCrash = false;  // for a crash handler: uses no heap, and ignores the files and the folder above
};

// Starts the program whose path is the first argument, without a shell. A null pointer ends an array of arguments. The
// program inherits the environment, and only standard input, output, and error. No signals are blocked in it. The
// caller has to reap it. Returns 0 or the system's error, and stores the process id in `child`.
int Spawn(const char *const arguments[], const SpawnOptions &options, int &child);
int Spawn(const std::vector<std::string> &arguments, const SpawnOptions &options, int &child);

} // namespace platform::detail
