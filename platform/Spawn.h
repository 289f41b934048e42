#pragma once

#include <optional>
#include <string>
#include <vector>

namespace platform::detail {

struct SpawnOptions {
    // What becomes its standard input, and its standard output and error; else it has those of this process.
    std::optional<int> input, output;
    std::string folder; // in which it works; empty: as this process
    bool leadsGroup = false;
    bool isInCrash = false; // uses no heap, and leaves the options above out
};

// Starts the program whose path is the first argument, without a shell. It gets this process's environment, standard
// files only, and no signal blocked. Whoever starts it reaps it. 0, or the system's error.
int Spawn(const char *const arguments[], const SpawnOptions &options, int &child); // a null pointer ends them
int Spawn(const std::vector<std::string> &arguments, const SpawnOptions &options, int &child);

} // namespace platform::detail
