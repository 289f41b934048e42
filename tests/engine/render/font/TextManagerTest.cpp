/*
 * Draws colored quads and text into a window of 64 x 16 pixels and reads it back as four letters,
 * one per square of 16 pixels. ShowQuads runs its callback inside a render step and a pushed text
 * layer, while ShowTexts lets its callback queue text before DrawTexts runs in the same frame. The
 * frame counters describe the latest Show call, so they are checked right after it.
 */
#include "engine/render/font/TextManager.h"

#include "engine/render/FrameCounters.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "tests/engine/render/RendererRig.h"

namespace kivo::render {
namespace {

using tests::Picture;

constexpr char kBlock[] = "█";

struct TextManagerTest : testing::Test, RendererRig {
    TextManagerTest() : RendererRig(64, 16) {
        WritePicture("red.png", "r");
        WritePicture("green.png", "g");
        red = renderer.CreateTexture("red.png");
        green = renderer.CreateTexture("green.png");
    }
    // Draws a texture on one of the four squares of the window.
    void Fill(const TexturePtr &texture, float square) {
        texts.AddQuad(*texture, {0, 0, 1, 1}, {16 * square, 0, 16 * square + 16, 16}, 0xffffffff, 0);
    }
    // Draws the quads in a separate render step.
    Picture ShowQuads(const std::function<void()> &add) {
        return Show([&] {
            scene->Reset();
            renderer.AddRenderStep(StepType::UI, kBackBuffer, scene.get());
            renderer.PushTextLayer(layer::Gui);
            add();
            renderer.PopTextLayer();
        });
    }
    Picture ShowTexts(const std::function<void()> &queue = [] {}) {
        return Show([&] { queue(), renderer.DrawTexts(); });
    }

    TextManager &texts = TextManager::Instance();
    const std::unique_ptr<ISceneContext> scene = renderer.CreateSceneContext();
    const FontPtr font = renderer.CreateFont("mono", "DejaVu Sans Mono", 20, true); // a block fills a square
    TexturePtr red, green;
};

TEST_F(TextManagerTest, BatchesTextUntilTheTextureChanges) {
    const Picture blocks = ShowQuads([&] {
        // All 2001 quads share one texture, so the second draw call comes from a batch that was
        // split for its length. Two triangles per quad give 4002 primitives.
        for (int i = 0; i < 2000; ++i) Fill(red, 0);
        Fill(red, 2);
    });
    EXPECT_EQ(blocks.Letters(4, 1), "r.r.");
    EXPECT_EQ(std::pair(g_frameCounters.drawCalls, g_frameCounters.primitives), std::pair(2, 4002));

    const Picture turns = ShowQuads([&] {
        // The two red quads of a round share a batch and the green one breaks it, so 200 rounds
        // need 2 * 200 = 400 calls. Red hides green in square 1 because it comes later.
        for (int i = 0; i < 200; ++i) Fill(green, 1), Fill(red, 1), Fill(red, 3);
    });
    EXPECT_EQ(turns.Letters(4, 1), ".r.r") << "in their order, and nothing of the last frame";
    EXPECT_EQ(g_frameCounters.drawCalls, 400);

    ShowQuads([&] { font->DrawText("Sphinx of black quartz,\njudge my vow", {}); });
    EXPECT_EQ(g_frameCounters.drawCalls, 1);
    EXPECT_EQ(GetWarnings(), "");
}

TEST_F(TextManagerTest, RemembersOnePreviousLayer) {
    ShowQuads([&] {
        renderer.PushTextLayer(230);
        renderer.PushTextLayer(235);
        Fill(red, 0);
        renderer.PopTextLayer();
        renderer.PopTextLayer();
        // After pushes of Gui, 230 and 235, a full stack would be back at Gui after two pops. Here
        // the second pop stays at 230, and this quad lands there.
        Fill(red, 1);
    });
    ASSERT_EQ(scene->GetItemCount(), 2);
    EXPECT_EQ(scene->GetItemContext(0)->GetSortLayer(), 230);
    EXPECT_EQ(scene->GetItemContext(1)->GetSortLayer(), 235);
}

TEST_F(TextManagerTest, QueuedTextLastsForOneFrame) {
    const TextPtr text = renderer.CreateText(kBlock, 0xffffffff, 32, -8, true, foundation::Encoding::Utf8);
    text->font = font;
    const Picture picture = ShowTexts([&] {
        font->QueueText(std::string(kBlock) + kBlock, {.x = 16, .y = -8, .color = 0xff0000ff},
                        {red.get(), 0, 0, 64, 16});
        // The queued text must hold the texture itself, since the test drops its handle before
        // anything is drawn. The text spans squares 1 and 2 on a red background, and `text` then
        // covers its second block with white.
        red.reset();
        renderer.RefreshTextures();
    });
    EXPECT_EQ(picture.Letters(4, 1), "rbwr");
    EXPECT_EQ(ShowTexts().Letters(4, 1), "..w.");

    text->layer = layer::Gui;
    EXPECT_EQ(ShowTexts().Letters(4, 1), "....");
    EXPECT_EQ(ShowQuads([&] { renderer.DrawText(*text); }).Letters(4, 1), "..w.");
}

TEST_F(TextManagerTest, FontsMayBeReleasedDuringAFrame) {
    const Picture drawn = ShowQuads([&] {
        font->DrawText(kBlock, {.y = -8});
        renderer.ReleaseFont(font.get());
        renderer.RefreshTextures();
        font->DrawText(kBlock, {.x = 16, .y = -8});
    });
    EXPECT_EQ(drawn.Letters(4, 1), "w...");
    EXPECT_EQ(renderer.SetFont("mono"), renderer.SetFont(nullptr));

    const Picture wanted = ShowTexts([&] { renderer.SetFont(nullptr)->QueueText("Aa", {}); });
    // Drawing directly with a released font shows nothing, as checked above, but its queued text
    // appears in the default font. Equal counts of black pixels show this, and the comparison with
    // 64 * 16 rules out two blank pictures.
    const Picture queued = ShowTexts([&] { font->QueueText("Aa", {}); });
    EXPECT_LT(queued.Count(0), 64u * 16);
    EXPECT_EQ(queued.Count(0), wanted.Count(0));
}

TEST_F(TextManagerTest, TextsAndFontsMayOutliveTheRenderer) {
    const TextPtr text = renderer.CreateText("A", 0xffffffff, 0, 0, true, foundation::Encoding::Utf8);
    ShowTexts();
    red.reset();
    green.reset();
    Stop();
    EXPECT_TRUE(font->IsReleased());
    EXPECT_EQ(renderer.GetTextFont(*text).GetTextWidth("A", 1, text->encoding), 0);
    EXPECT_EQ(GetWarnings(), "");
    Start({64, 16});
    // The picture is fully black: `text` still exists, but the restarted renderer does not draw
    // it.
    EXPECT_EQ(ShowTexts().Count(0), 64u * 16);
}

} // namespace
} // namespace kivo::render
