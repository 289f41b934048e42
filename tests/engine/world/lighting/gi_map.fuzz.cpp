/*
 * Loads any bytes as a map in both color encodings and samples it with boxes around (1, 0, 1),
 * whose reach runs from zero through huge to infinite and NaN, so neither loading nor lookup may
 * depend on sensible numbers.
 */
#include "engine/world/lighting/DynamicGiMap.h"
#include "tests/support/Fuzz.h"
#include "tests/support/GiMapFile.h"

#include <cmath>

using namespace kivo;
using tests::GiMapFile;

std::vector<std::string> FuzzSeeds() {
    const GiMapFile::Volume volume = {.size = {2, 1, 2}, .cells = {0, 1, 1, 0}, .probes = {{}, {}}};
    return {GiMapFile{{volume, volume}}.Bytes(), GiMapFile{{volume}, true}.Bytes()};
}

void FuzzOne(std::span<const uint8_t> input) {
    using Colors = world::DynamicGiMap::Colors;
    for (const Colors colors : {Colors::Halves, Colors::Floats}) {
        world::DynamicGiMap map;
        map.Load(input, colors);
        for (const float reach : {0.f, 1.f, 1e30f, INFINITY, NAN}) {
            AABB box;
            box.SetMinMax({1 - reach, -reach, 1 - reach}, {1 + reach, reach, 1 + reach});
            map.Sample(box);
        }
    }
}
