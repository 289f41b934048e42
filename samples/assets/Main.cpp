// sample_assets FOLDER: writes the sample game's binary files there.

#include "samples/assets/Assets.h"

using namespace kivo::samples;

int main(int argc, char **argv) {
    return kivo::tests::WriteAssets(
        argc, argv, {AddCamp, AddFire, AddHero, AddLand, AddMenu, AddSky, AddSounds, AddTrees, AddValley});
}
