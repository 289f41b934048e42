#include "tests/game/props/Assets.h"
#include "tests/support/ModelFile.h"

namespace kivo::props {

using tests::ModelFile;
using tests::Shape;

// A 3 : 2 screen for a texture from a script. It exists twice, because render textures start with the last row on some
// devices.
void AddMonitor(Assets &assets) {
    const tests::MaterialFile glass = {.values = {{"Tex0", "yard/crate.png"}}, .mode = 1};
    const Shape screen = Shape::Quad({}, {1.5f, 0, 0}, {0, 1, 0});
    const Shape turned = screen.With([](tests::ShapeVertex &vertex) { vertex.uv.y = 1 - vertex.uv.y; });
    Add(assets, "monitor/monitor", ModelFile::Of(screen, glass, "top first").Add(turned, glass, "bottom first"));
}

} // namespace kivo::props
