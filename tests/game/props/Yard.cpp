#include "tests/game/props/Assets.h"
#include "tests/game/props/Land.h"
#include "tests/support/ModelFile.h"

namespace kivo::props {

using tests::MaterialFile;
using tests::ModelFile;
using tests::Shape;

namespace {

MaterialFile Stone(std::vector<float> color) { return {.values = {{"DiffuseMtl", std::move(color)}}, .mode = 1}; }

// Slabs in two colors, arranged in a circle. Their top is at height 0.
ModelFile MakeFloor() {
    constexpr int kReach = 5;
    constexpr float kThickness = 0.1f;
    Shape slabs[2];
    for (int x = -kReach; x <= kReach; ++x)
        for (int z = -kReach; z <= kReach; ++z)
            if (x * x + z * z <= kReach * kReach + 4)
                slabs[(x + z) & 1].Add(Shape::Box({0.48f, kThickness, 0.48f}).Moved({float(x), -kThickness, float(z)}));
    return ModelFile::Of(slabs[0], Stone({0.50f, 0.53f, 0.56f, 1}), "light")
        .Add(slabs[1], Stone({0.40f, 0.43f, 0.47f, 1}), "dark");
}

} // namespace

void AddYard(Assets &assets) {
    const MaterialFile wood = {.name = "wood", .values = {{"Tex0", "yard/crate.png"}}, .mode = 1};
    constexpr uint32_t kWoodToScripts = 7;
    Add(assets, "yard/crate",
        MakeSolid(ModelFile::Of(Shape::Box({1, 1, 1}), wood, "crate"), {1, 1, 1}, kWoodToScripts));
    Add(assets, "yard/floor", MakeFloor());
}

} // namespace kivo::props
