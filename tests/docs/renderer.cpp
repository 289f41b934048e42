#include "tests/engine/render/pipeline/Stage.h"

namespace kivo::render {

#include "examples/renderer.h"

TEST(RendererPage, DrawsAView) {
    Stage stage;
    IRenderContext &square = stage.Square(kRed, 1);
    EXPECT_EQ(stage.Show([&] { QueueView(stage.renderer, *stage.scene, square); }).Letters(4, 1), ".r..");
}

} // namespace kivo::render
