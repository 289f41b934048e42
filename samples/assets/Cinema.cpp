#include "samples/assets/Assets.h"
#include "tests/support/ModelFile.h"

namespace kivo::samples {

using tests::MaterialFile;
using tests::ModelFile;
using tests::Shape;

// A screen of 16 : 9 that shines by itself, and the board on two posts that carries it. The film is made by the build.
void AddCinema(Assets &assets) {
    constexpr float kHalfWidth = 1.92f, kHalfHeight = 1.08f, kRim = 0.08f, kPost = 1.4f;
    const MaterialFile light = {.name = "picture", .technique = "<ModelNormalTech>::TNoShader", .mode = 1};
    const MaterialFile paint = {.values = {{"DiffuseMtl", std::vector<float>{0.16f, 0.17f, 0.2f, 1}}}, .mode = 1};
    Shape stand = Shape::Box({kHalfWidth + kRim, kHalfHeight + kRim, 0.05f}).Moved({0, 0, 0.07f});
    for (const float x : {-1.3f, 1.3f}) stand.Add(Shape::Box({0.06f, kPost, 0.06f}).Moved({x, -kHalfHeight, 0.18f}));

    const std::pair<std::string, ModelFile> models[] = {
        {"cinema/screen", ModelFile::Of(Shape::Quad({}, {kHalfWidth, 0, 0}, {0, kHalfHeight, 0}), light)},
        {"cinema/stand", ModelFile::Of(stand, paint)}};
    for (const auto &[stem, model] : models)
        for (auto &[extension, bytes] : model.Files()) assets[stem + extension] = std::move(bytes);
}

} // namespace kivo::samples
