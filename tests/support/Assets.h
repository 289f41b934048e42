#pragma once

#include "engine/common/WholeFile.h"

#include <cstdio>
#include <initializer_list>
#include <map>
#include <string>

// For programs that generate the files of a game.
namespace kivo::tests {

// Generated files: their contents, by path in the resource folder, separated by '/'.
using Assets = std::map<std::string, std::string>;

// Adds all files of a model. They share the same stem.
void Add(Assets &assets, const std::string &stem, const auto &model) {
    for (auto &[extension, bytes] : model.Files()) assets[stem + extension] = std::move(bytes);
}

// The main function of such a program. Its only argument is the folder to write to.
inline int WriteAssets(int argc, char **argv, std::initializer_list<void (*)(Assets &)> subjects) {
    if (argc != 2) {
        std::fprintf(stderr, "Usage: %s FOLDER\n", argv[0]);
        return 2;
    }
    Assets assets;
    for (const auto add : subjects) add(assets);
    for (const auto &[name, bytes] : assets) {
        const std::string path = std::string(argv[1]) + '/' + name;
        if (common::WriteWholeFile(path, bytes.data(), bytes.size())) continue;
        std::fprintf(stderr, "Cannot write %s\n", path.c_str());
        return 1;
    }
    return 0;
}

} // namespace kivo::tests
