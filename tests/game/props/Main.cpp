// game_props FOLDER: writes the props there.

#include "engine/common/WholeFile.h"
#include "tests/game/props/Assets.h"

#include <cstdio>

using namespace kivo::props;

int main(int argc, char **argv) {
    if (argc != 2) {
        std::fputs("Usage: game_props FOLDER\n", stderr);
        return 2;
    }
    Assets assets;
    AddCampfire(assets);
    AddCart(assets);
    AddDazzle(assets);
    AddFlight(assets);
    AddLand(assets);
    AddMagic(assets);
    AddMenu(assets);
    AddPanel(assets);
    AddMeadow(assets);
    AddRobot(assets);
    AddSounds(assets);
    AddYard(assets);

    for (const auto &[name, bytes] : assets) {
        const std::string path = std::string(argv[1]) + '/' + name;
        if (kivo::common::WriteWholeFile(path, bytes.data(), bytes.size())) continue;
        std::fprintf(stderr, "Cannot write %s\n", path.c_str());
        return 1;
    }
    return 0;
}
