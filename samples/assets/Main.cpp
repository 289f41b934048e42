// sample_assets FOLDER: writes the sample game's binary files there.

#include "engine/common/WholeFile.h"
#include "samples/assets/Assets.h"

#include <cstdio>

using namespace kivo::samples;

int main(int argc, char **argv) {
    if (argc != 2) {
        std::fputs("Usage: sample_assets FOLDER\n", stderr);
        return 2;
    }
    Assets assets;
    for (const auto add : {AddCamp, AddFire, AddHero, AddLand, AddMenu, AddSky, AddSounds, AddTrees, AddValley})
        add(assets);

    for (const auto &[name, bytes] : assets) {
        const std::string path = std::string(argv[1]) + '/' + name;
        if (kivo::common::WriteWholeFile(path, bytes.data(), bytes.size())) continue;
        std::fprintf(stderr, "Cannot write %s\n", path.c_str());
        return 1;
    }
    return 0;
}
