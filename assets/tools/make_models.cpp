// make_models FOLDER: adds the engine's own model to the folder of its resources.
#include "tests/support/ModelFile.h"

using namespace kivo::tests;

namespace {

MaterialFile Glowing(const char *name, std::vector<float> color) {
    return {
        .name = name, .values = {{"DiffuseMtl", std::vector<float>{0, 0, 0, 1}}, {"EmissiveMtl", color}}, .mode = 1};
}

// Replaces a model that cannot be loaded: a checkered cube that is easy to notice, even without light and textures.
ModelFile MakeReplacement() {
    Shape cells[2];
    for (int corner = 0; corner < 8; ++corner) {
        const auto along = [&](int axis) { return corner >> axis & 1 ? 0.25f : -0.25f; };
        cells[std::popcount(unsigned(corner)) % 2].Add(
            Shape::Box({0.25f, 0.25f, 0.25f}).Moved({along(0), along(1) + 0.5f, along(2)}));
    }
    return ModelFile::Of(cells[0], Glowing("loud", {1, 0, 1, 1}), "invalidres_loud")
        .Add(cells[1], Glowing("dark", {0.1f, 0.1f, 0.1f, 1}), "invalidres_dark");
}

} // namespace

int main(int count, char **arguments) {
    if (count != 2) return std::fputs("usage: make_models FOLDER\n", stderr), 2;
    MakeReplacement().Save(std::filesystem::path(arguments[1]) / "common/invalidres/model");
}
