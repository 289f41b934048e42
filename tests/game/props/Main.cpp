// game_props FOLDER: writes all props to the folder.

#include "tests/game/props/Assets.h"

using namespace kivo::props;

int main(int argc, char **argv) {
    return kivo::tests::WriteAssets(argc, argv,
                                    {AddCart, AddDazzle, AddFlight, AddLand, AddMagic, AddMeadow, AddMenu, AddMonitor,
                                     AddPanel, AddRobot, AddSounds, AddWilds, AddYard});
}
