/*
 * Reads arbitrary bytes as a navigation file, fills a tile set with those inner tiles that pass
 * their check, and then empties the set again.
 */
#include "engine/detour/mesh/NavFile.h"
#include "engine/detour/mesh/TileSet.h"
#include "tests/support/Fuzz.h"
#include "tests/support/NavFiles.h"

using namespace kivo;

std::vector<std::string> FuzzSeeds() {
    std::vector<std::string> seeds;
    for (const int version : {3, 4, 5, 6})
        seeds.push_back(
            tests::NavFiles{.rows = {".."}, .squares = 1, .version = version, .maxTiles = 4}.Files("a")["a.nav"]);
    return seeds;
}

void FuzzOne(std::span<const uint8_t> input) {
    detour::NavFile file;
    if (!file.Read(input, "a.nav")) return;
    const auto tiles = detour::TileSet::Create(file.params);
    // Read must refuse parameters that Create cannot use, so getting this far without a tile set
    // is a failure.
    if (!tiles) std::abort();
    for (const auto &[reference, bytes] : file.innerTiles)
        if (auto tile = detour::TileData::Check(bytes, "a.nav")) tiles->Add(std::move(*tile), reference);
    tiles->RemoveIf([](const auto &) { return true; });
    if (!tiles->GetTiles().empty()) std::abort();
}
