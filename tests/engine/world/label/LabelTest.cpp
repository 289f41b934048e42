#include "engine/world/label/SimUiObjectMgr.h"
#include "engine/world/label/TextObject.h"
#include "tests/support/Files2D.h"
#include "tests/support/heap/HeapCalls.h"
#include "tests/support/world/ModelStage.h"

#include <numbers>

namespace kivo::tests {
namespace {

using namespace world;
using foundation::Encoding;
using math3d::Vector3;

class Labels : public ModelStage {
protected:
    Labels() {
        rig.WritePicture("corners.png", "rrrrgggg rrrrgggg rrrrgggg rrrrgggg bbbbwwww bbbbwwww bbbbwwww bbbbwwww");
        corners = rig.renderer.CreateTexture("corners.png");
        font = rig.renderer.CreateFont("label", "WenQuanYi Micro Hei", 12, false);
    }

    Picture Look() {
        world.Update(0);
        return rig.Show([&] { world.Render(0), rig.renderer.DrawTexts(); });
    }
    std::string Letters() { return Look().Letters(8, 4); }
    // Returns the left, top, right, and bottom edge of everything that is not black.
    std::array<int, 4> Box() {
        const Picture picture = Look();
        std::array box{128, 64, 0, 0};
        for (int y = 0; y < 64; ++y)
            for (int x = 0; x < 128; ++x)
                if (picture.At(x, y) != Rgb(0))
                    box = {std::min(box[0], x), std::min(box[1], y), std::max(box[2], x + 1), std::max(box[3], y + 1)};
        return box;
    }

    ITextObject &AddText(const char *text, const Vector3 &position, Encoding encoding = Encoding::Utf8) {
        ITextObject &label = *scene->CreateTextObject(text, font, encoding);
        label.GetSpaceNode()->SetPosition(position);
        return label;
    }
    // Creates a panel with part 1. It shows the whole texture on 2 x 2 letters, centered in the window.
    ISimUiObject &AddPanel(int32_t depth = 0) {
        ISimUiObject &panel = *scene->CreateSimUiObject(corners.get(), depth);
        panel.GetSpaceNode()->SetPosition({0, 0, 4});
        panel.AddImageUi({0, 0}, {8, 8}, {0, 0}, 0);
        panel.SetUiScale(1, {4, 4});
        panel.SetUiAlign(1, {0.5f, 0.5f});
        return panel;
    }

    static constexpr std::array kNothing{128, 64, 0, 0};
    render::TexturePtr corners;
    render::FontPtr font;
};

TEST_F(Labels, TextIsCenteredAndKeepsItsSize) {
    ITextObject &label = AddText("HIH", {0, 0, 4});
    const auto box = Box();
    EXPECT_NEAR(box[0] + box[2], 128, 3);
    EXPECT_NEAR(box[1] + box[3], 64, 4);
    label.GetSpaceNode()->SetPosition({100, 0, 400});
    EXPECT_EQ(Box(), (std::array{box[0] + 8, box[1], box[2] + 8, box[3]}));
    label.SetScale({2, 1});
    label.SetColor(kRed);
    EXPECT_NEAR(Box()[2] - Box()[0], 2 * (box[2] - box[0]), 3);
    EXPECT_GT(Look().Count(kRed), 20u);

    // The label is behind the camera. If it were mirrored, it would be in the window.
    label.GetSpaceNode()->SetPosition({16, -8, -4});
    EXPECT_EQ(Box(), kNothing);

    AddText("HIH\nHIH\nH\n", {0, 0, 4});
    const auto lines = Box();
    EXPECT_EQ((std::array{lines[0], lines[2]}), (std::array{box[0], box[2]}));
    EXPECT_EQ(lines[1] + lines[3], box[1] + box[3]);
}

TEST_F(Labels, TheBackgroundCoversTheText) {
    ITextObject &label = AddText("\xD6\xD0\xCE\xC4", {0, 0, 4}, Encoding::Gbk);
    EXPECT_EQ(label.GetWidth(), AddText("中文", {0, 0, -4}).GetWidth());
    EXPECT_EQ(AddText("\x0A\x4E", {0, 0, -4}, Encoding::Ucs2).GetWidth(), AddText("上", {0, 0, -4}).GetWidth());
    label.SetBgnTexture(corners.get());
    label.SetBgnScale({64 / label.GetWidth(), 32 / label.GetHeight()});
    corners.reset();
    rig.renderer.ReleaseFont(std::exchange(font, nullptr).get());
    EXPECT_EQ(Box(), (std::array{32, 16, 96, 48}));
    EXPECT_EQ(Look().At(40, 20), Rgb(kRed));
    label.SetBgnScale({63 / label.GetWidth(), 31 / label.GetHeight()});
    EXPECT_EQ(Box(), (std::array{32, 16, 95, 47}));
    label.SetBgnScale({64 / label.GetWidth(), 32 / label.GetHeight()});
    label.GetSpaceNode()->SetPosition({-11.5f, 0, 4}); // only the background reaches into the window
    EXPECT_EQ(Box(), (std::array{0, 16, 4, 48}));
}

TEST_F(Labels, BatchesLabelsWithTheSameBackground) {
    const auto countDraws = [&] {
        AddText("HIH", {0, 0, 4}).SetBgnTexture(corners.get());
        Look();
        return rig.renderer.GetDrawCount(0);
    };
    const auto one = countDraws();
    EXPECT_GT(one, 0);
    EXPECT_EQ(countDraws(), one);
}

TEST_F(Labels, ImagesCanBeAlignedCroppedFlippedAndColored) {
    using Panel = ISimUiObject;
    constexpr float kQuarter = std::numbers::pi_v<float> / 2;
    const struct {
        void (*change)(Panel &);
        const char *letters;
    } cases[] = {
        {[](Panel &) {}, "........ ...rg... ...bw... ........"},
        {[](Panel &p) {
             p.SetUiAlign(1, {0, 1});
         },
         "....rg.. ....bw.. ........ ........"},
        {[](Panel &p) {
             p.SetUiPos(1, {-16, 0}), p.SetScale({2, 1});
         },
         "........ rrgg.... bbww.... ........"},
        {[](Panel &p) {
             p.SetImageUiHorPercent(1, {0, 0.5f});
         },
         "........ ...r.... ...b.... ........"},
        {[](Panel &p) {
             p.SetImageUiVerPercent(1, {0.5f, 1});
         },
         "........ ........ ...bw... ........"},
        {[](Panel &p) { p.SetUiTextureFlip(1, true, false); }, "........ ...gr... ...wb... ........"},
        {[](Panel &p) { p.SetUiTextureFlip(1, false, true); }, "........ ...bw... ...rg... ........"},
        {[](Panel &p) { p.SetUiRotateZ(1, kQuarter); }, "........ ...br... ...wg... ........"},
        {[](Panel &p) {
             p.SetUiRotateZ(1, kQuarter), p.SetImageUiHorPercent(1, {0, 0.5f});
         },
         "........ ...br... ...br... ........"},
        {[](Panel &p) { p.SetUiColor(1, 0xFFFFFF00); }, "........ ...rg... ....y... ........"},
        {[](Panel &p) { p.SetUiSaturate(1, 254); }, "........ ...??... ...?w... ........"},
        {[](Panel &p) {
             p.SetSpaceType(SimUiSpace::Screen), p.SetScreenPos({16, 16});
         },
         "rg...... bw...... ........ ........"},
        {[](Panel &p) {
             p.GetSpaceNode()->SetPosition({12, 0, 8});
         },
         "........ ......rg ......bw ........"},
        {[](Panel &p) {
             p.GetSpaceNode()->SetPosition({16, -8, -4});
         },
         "........ ........ ........ ........"},
        {[](Panel &p) { p.RemoveUi(1); }, "........ ........ ........ ........"},
    };
    for (const auto &[change, letters] : cases) {
        Panel &panel = AddPanel();
        change(panel);
        EXPECT_EQ(Letters(), letters);
        panel.GetSpaceNode()->Release();
    }
}

TEST_F(Labels, PanelsShrinkWithTheDistanceAndDisappear) {
    ISimUiObject &panel = AddPanel();
    panel.SetCullingDist(50);
    const struct {
        float distance, min, max;
        int width;
    } cases[] = {{8, 0, 1, 16},   {16, 0.5f, 1, 16}, {2, 0, 1, 32},
                 {2, -1, -1, 64}, {50, 1, 1, 32},    {50.01f, 1, 1, -128}};
    for (const auto &[distance, min, max, width] : cases) {
        panel.SetAutoScaleRate(4, min, max);
        panel.GetSpaceNode()->SetPosition({0, 0, distance});
        EXPECT_EQ(Box()[2] - Box()[0], width) << distance;
    }
}

TEST_F(Labels, AlignsToPixels) {
    ISimUiObject &panel = AddPanel();
    panel.SetUiScale(1, {1, 1});
    ITextObject &label = AddText("H", {});
    label.SetBgnTexture(corners.get());
    label.SetBgnScale({1.3f, 1.1f});
    const auto look = [&](float x, float y) { // pixels
        panel.GetSpaceNode()->SetPosition({x / 8, y / 8, 4});
        label.GetSpaceNode()->SetPosition({4 + x / 8, y / 8, 4});
        const Picture picture = Look();
        std::vector<uint32_t> pixels;
        for (uint32_t i = 0; i < 128 * 64; ++i) pixels.push_back(picture.Argb(i % 128, i / 128));
        return pixels;
    };
    EXPECT_TRUE(look(0.3f, 0.3f) == look(0, 0));
    // In a window with an odd size, an object that the camera follows is at half a pixel.
    EXPECT_TRUE(look(0.501f, 0.501f) == look(0.499f, 0.499f));

    panel.SetUiSize(1, {7, 5});
    const std::vector centred = look(0, 0);
    panel.SetUiAlign(1, {0, 0});
    for (const math3d::Vector2 corner : {math3d::Vector2{-4, -3}, {-3.5f, -2.5f}}) { // the second is exactly centered
        panel.SetUiPos(1, corner);
        EXPECT_TRUE(look(0, 0) == centred) << corner.x;
    }
    panel.SetUiScale(1, {2, 2}); // scaled parts are not moved to whole pixels, to fit their neighbors
    const std::vector scaled = look(0, 0);
    panel.SetUiPos(1, {-4, -3});
    EXPECT_FALSE(look(0, 0) == scaled);
}

TEST_F(Labels, PanelsFollowTheirNodeAtAnyRenderRate) {
    AddPanel().GetSpaceNode()->SetPosition({4, 0, 4});
    ASSERT_TRUE(rig.renderer.InitPostProcess());
    ASSERT_TRUE(rig.renderer.SetRenderRate(0.5f));
    Look();
    EXPECT_EQ(Letters(), "........ .....rg. .....bw. ........");
    rig.renderer.SetRenderRate(1);
}

TEST_F(Labels, DepthAndLayersDecideTheOrder) {
    const auto top = [&] { return Look().At(72, 40); }; // where the texture is white
    ISimUiObject &red = AddPanel(3), &green = AddPanel(3), &blue = AddPanel(1);
    red.SetUiColor(1, kRed), green.SetUiColor(1, kGreen), blue.SetUiColor(1, kBlue);
    red.SetDepth(3);
    EXPECT_EQ(top(), Rgb(kGreen));
    blue.SetDepth(3);
    EXPECT_EQ(top(), Rgb(kBlue));
    blue.AddImageUi({4, 4}, {4, 4}, {6, 6}, -1);
    EXPECT_EQ(top(), Rgb(kBlue));
    blue.AddImageUi({4, 4}, {4, 4}, {6, 6}, 0);
    EXPECT_EQ(top(), Rgb(kWhite));

    blue.SetVisible(false);
    Model &wall = Add(ModelFile::Of(Shape::Square(), Paint(0xFFFFFF00)), {0, 0, 2});
    green.SetUiFillZ(1, true, 1);
    EXPECT_EQ(top(), Rgb(kRed));
    wall.GetSpaceNode()->SetPosition({1, -1, 4.1f});
    EXPECT_EQ(top(), Rgb(kGreen));

    // With post-processing, panels are sorted with the transparent objects. This can be turned off again.
    Add(ModelFile::Of(Shape::Square(), Paint(0xFEFF00FF)), {0, 0, 2}).SetRenderLevel(2);
    FindManager<SimUiObjectMgr>(*scene)->EnablePostProcess(true);
    EXPECT_EQ(top(), Rgb(0xFF00FF, 2));
    FindManager<SimUiObjectMgr>(*scene)->EnablePostProcess(false);
    EXPECT_EQ(top(), Rgb(kGreen));
}

TEST_F(Labels, PanelsShowClipsAndText) {
    rig.folder.Write("parts.txg", EncodeTextXml(InFile(MakeTextureGroup("corners.png", {{"green", 4, 0, 4, 4}}))));
    const common::Held<render::ITextureGroup> group(rig.renderer.LoadTextureGroup("parts.txg"));
    ISimUiObject &panel = *scene->CreateSimUiObjectEx(*group, 0);
    panel.SetSpaceType(SimUiSpace::Screen);
    EXPECT_EQ(panel.AddImageUi("gone", {}, 0), -1);
    EXPECT_THAT(TakeWarnings(), testing::HasSubstr("AddImageUi failed"));
    EXPECT_EQ(panel.AddImageUi("green", {3, 5}, 0), 1);
    EXPECT_EQ(Box(), (std::array{3, 5, 7, 9}));
    EXPECT_EQ(Look().Count(kGreen), 16u);

    // Texts are drawn above images, in any order of creation.
    const int32_t text = panel.AddTextUi("H", font, {20, 10}, Encoding::Utf8, -5);
    panel.SetUiSize(1, {100, 50});
    const uint32_t one = Look().Count(kWhite);
    EXPECT_GT(one, 10u);
    EXPECT_TRUE(panel.SetText(text, "HH", Encoding::Utf8));
    EXPECT_EQ(Look().Count(kWhite), 2 * one);
    panel.SetUiRotateZ(text, 0.001f);
    EXPECT_EQ(Look().Count(kWhite), 0u);
    EXPECT_FALSE(panel.SetText(1, "", Encoding::Utf8) || panel.SetImageUiHorPercent(text, {}) || panel.SetUiPos(9, {}));
    EXPECT_EQ(scene->CreateSimUiObject(nullptr, 0)->AddImageUi({}, {1, 1}, {}, 0), -1);
}

TEST_F(Labels, BatchesThousandPanelsWithoutAllocations) {
    const auto add = [&](int count) {
        while (count-- > 0) AddPanel().SetUiScale(1, {0.2f, 0.2f});
        Show();
        return rig.renderer.GetDrawCount(0);
    };
    EXPECT_EQ(add(1000), 1);
    size_t calls = 0;
    rig.Show([&] { calls = heapCalls, scene->Render({}), calls = heapCalls - calls; });
    EXPECT_EQ(calls, 0u);
    EXPECT_EQ(add(999), 1);
    EXPECT_EQ(add(1), 2);
}

TEST_F(Labels, ReportsLeaks) {
    for (int i = 0; i < 2; ++i) TextObjectRegistry::Instance().Create("left", font, Encoding::Utf8);
    EnsureSpaceNode(*SimUiObjectRegistry::Instance().CreateFromTexture(corners.get(), 0));
    TextObjectRegistry::Instance().Shutdown();
    SimUiObjectRegistry::Instance().Shutdown();
    EXPECT_EQ(TakeWarnings(), "[ERROR] There're 2 text objects in the factory!\n"
                              "[ERROR] There're 1 simple ui objects in the factory!\n");
}

} // namespace
} // namespace kivo::tests
