// Checks the pixels of the engine's own post-process stages.
#include "tests/engine/render/postprocess/PipelineRig.h"

namespace kivo::render {
namespace {

constexpr const char *kStages[] = {"volumetric_fog", "distortion", "dof",           "bloom",     "lens_dirt",
                                   "gaussian_blur",  "area_blur",  "color_grading", "dynamicRT", "lens_flare"};
constexpr uint32_t kGray = 0xff505050;

// Each square is 128 pixels wide.
struct ShippedStages : testing::Test, PipelineRig {
    // The window is four squares wide and one high, so a square at x covers the columns from 128 *
    // x up to 128 * (x + 1).
    ShippedStages() : PipelineRig("", 512, 128) { LoadShipped(); }
    // A warning logged at any point of a test makes it fail, even if its pixels are right.
    ~ShippedStages() override { EXPECT_EQ(GetWarnings(), ""); }

    IRenderContext &Into(const char *technique, float x, float z) {
        const auto loaded = renderer.CreateTechniqueByFile("common/pipeline/container.fx", technique);
        return Square(renderer.CreateMaterialFromTechnique(*loaded), x, z);
    }
    // Counts the pixels of a row that are neither black nor pure red.
    static int CountSoft(const Picture &picture, uint32_t left, uint32_t right, uint32_t y) {
        int count = 0;
        // The margins of 2 at both ends let rounding pass as black or red, so only real blending
        // counts as soft.
        for (uint32_t x = left; x < right; ++x) count += Red(picture, x, y) > 2 && Red(picture, x, y) < 253;
        return count;
    }
};

TEST_F(ShippedStages, AreOffInitiallyAndKeepAnEvenImage) {
    Square(kGray, 0, 10, 4);
    for (const char *stage : kStages) {
        EXPECT_TRUE(renderer.IsSupportPostProcess(stage)) << stage;
        EXPECT_FALSE(renderer.QueryPostProcess(stage)) << stage;
    }
    // All stages run together here. Blurs, lens effects and grading have nothing to change in an
    // even gray, so a deviation above 1 means that a stage darkens its borders or shifts colors.
    for (const char *stage : kStages) Switch(stage);
    renderer.AddBlurArea(0, 512, 0, 128);
    EXPECT_EQ(Frame().Count(Rgb(kGray, 1)), 512u * 128);

    // No pixels may remain from an earlier frame with a higher resolution.
    contexts[0]->SetColor(kWhite);
    // This frame fills the stages' textures with white at full size. The next one uses only 60% of
    // each direction, and a stage that reads beyond that part would mix white into the gray.
    Frame();
    contexts[0]->SetColor(kGray);
    renderer.EnableDynamicResolution(true);
    renderer.SetResolutionScale(0.6f);
    EXPECT_EQ(Frame().Count(Rgb(kGray, 1)), 512u * 128);
}

TEST_F(ShippedStages, KeepTheLastRowsAtAnyResolution) {
    // At half resolution the border is still 3 pixels wide, so the last rows and columns hold
    // black that differs from the square.
    constexpr float kBorder = 6 / 128.f; // empty space below and to the right of the square
    math3d::Matrix placement = Place(0, 10, 4 - kBorder);
    placement.m[3][1] = kBorder;
    Square(kGray, 0).SetWorldMatrix(placement);
    renderer.EnableDynamicResolution(true);
    renderer.SetResolutionScale(0.5f);
    const Picture plain = Frame();
    EXPECT_EQ(plain.At(511, 127), Rgb(0));
    // Each stage runs alone and must leave this picture as it was. Reading or stretching the wrong
    // part of a scaled texture would move the edge of the square and show up as differences.
    for (const char *stage : {"bloom", "lens_dirt", "glow", "halo", "smooth_outline"}) {
        Switch(stage);
        EXPECT_EQ(CountDifferences(plain, Frame(), 1), 0) << stage;
        Switch(stage, false);
    }
}

TEST_F(ShippedStages, DistortionBendsTheBackground) {
    Square(kRed, 1), Square(kRed, 3, 2);
    Switch("distortion");
    const Picture plain = Frame();
    // The first distorting square covers columns 64 to 191 and thus the red edge at column 128.
    // The second stands at distance 5, behind the red square at distance 2, and must not change
    // it.
    Into("TDistortion", 0.5f, 5), Into("TDistortion", 3.25f, 5);
    const Picture bent = Frame();
    EXPECT_EQ(bent.At(125, 64), Rgb(kRed)); // this color comes from the right
    // Only the four columns 124 to 127 turn red, over the full height of 128 rows.
    EXPECT_EQ(CountDifferences(plain, bent), 4 * 128);
}

TEST_F(ShippedStages, DepthOfFieldBlursObjectsOutsideTheFocus) {
    Square(kRed, 0.25f, 80, 0.5f), Square(kRed, 1.5f, 10), Square(kRed, 3.25f, 3, 0.5f);
    Switch("dof");
    const auto sharp = [&] {
        const Picture picture = Frame();
        std::string letters;
        // Looks at 16 pixels around the left edge of each square: x = 0.25, 1.5 and 3.25 give the
        // columns 32, 192 and 416. One blended pixel is enough to call an edge blurred.
        for (uint32_t edge : {32, 192, 416}) letters += CountSoft(picture, edge - 8, edge + 8, 64) ? '~' : '|';
        return letters;
    };
    // The squares stand at distances 80, 10 and 3. At first only the middle one is in focus, and a
    // focus distance of 3 moves the sharpness to the last one.
    EXPECT_EQ(sharp(), "~|~");
    Values("dof").SetFloat("FocusDistance", 3);
    EXPECT_EQ(sharp(), "~~|");
}

TEST_F(ShippedStages, BloomAffectsOnlyBrightParts) {
    Square(kWhite, 0), Square(kGray, 3);
    Switch("bloom");
    const Picture picture = Frame();
    EXPECT_GT(Red(picture, 130, 64), 80);
    EXPECT_GT(Red(picture, 130, 64), Red(picture, 150, 64));
    EXPECT_GT(Red(picture, 150, 64), 10);
    // The gray is 80 / 255, about 0.31, which is below the initial threshold, so nothing glows
    // four pixels left of its square. With a threshold of 0.1 the same gray spreads light there.
    EXPECT_EQ(picture.At(380, 64), Rgb(0));
    EXPECT_EQ(picture.At(400, 64), Rgb(kGray));
    Values("bloom").SetFloat("Threshold", 0.1f);
    EXPECT_GT(Red(Frame(), 380, 64), 3);
}

TEST_F(ShippedStages, BloomOfASmallLightDoesNotFlicker) {
    constexpr float kPixel = 1 / 128.f;
    IRenderContext &lamp = Square(kWhite, 1);
    Switch("bloom");
    int least = INT32_MAX, most = 0;
    // Half of 514 by 130 is 257 by 65, so the second mode also covers odd sizes when a stage
    // halves the picture.
    for (const DeviceMode &mode : {DeviceMode{.width = 512, .height = 128}, {.width = 514, .height = 130}}) {
        SetMode(mode);
        Values("bloom").SetFloat("Threshold", 0.8f);
        for (int step = 0; step < 4; ++step) {
            // The lamp is about 3 pixels wide and moves by about one pixel right and up per step.
            // A reduction that skips pixels would catch it in one position and lose it in another.
            math3d::Matrix placement = Place(1.5f + step * kPixel, 10, 3 * kPixel);
            placement.m[3][1] = 0.5f + step * kPixel;
            lamp.SetWorldMatrix(placement);
            const Picture picture = Frame();
            int light = 0;
            // The remainder turns the lamp's own full 255 into 0, so the sum holds only the glow
            // around it.
            for (uint32_t y = 0; y < 128; ++y)
                for (uint32_t x = 136; x < 256; ++x) light += Red(picture, x, y) % 255;
            least = std::min(least, light), most = std::max(most, light);
        }
    }
    EXPECT_GT(least, 500);
    // Over all eight pictures, the strongest glow may exceed the weakest by less than 20%. The
    // lower limit of 500 before it keeps a missing glow from passing as steady.
    EXPECT_LT(most, least * 1.2f);
}

TEST_F(ShippedStages, BrightPartsIlluminateDirtOnTheLens) {
    Square(kWhite, 0);
    Switch("lens_dirt");
    const Picture picture = Frame();
    std::set<int> shades; // along a column, the light is constant, but the dirt is not
    for (uint32_t y = 0; y < 128; ++y) shades.insert(Red(picture, 170, y));
    EXPECT_GT(*shades.rbegin() - *shades.begin(), 20);
    // Dirt far away from the light must stay invisible.
    EXPECT_EQ(picture.At(500, 64), Rgb(0));
}

TEST_F(ShippedStages, GaussianBlurIsSymmetricAndKeepsTheBrightness) {
    Upper(kRed, 1);
    Switch("gaussian_blur");
    const Picture picture = Frame();
    for (uint32_t step = 0; step < 6; ++step) {
        // The red area ends at column 256 and at row 64. Going out from either edge by the same
        // step must give the same red, or the two passes would blur differently.
        EXPECT_NEAR(Red(picture, 256 + step, 20), Red(picture, 192, 64 + step), 1);
        // Pixels mirrored at the edge add up to full red: what one side loses, the other gains.
        EXPECT_NEAR(Red(picture, 256 + step, 20) + Red(picture, 255 - step, 20), 255, 1);
    }
    EXPECT_GE(CountSoft(picture, 240, 272, 20), 8);
}

TEST_F(ShippedStages, AreaBlurAffectsOnlyItsAreas) {
    Upper(kRed, 1);
    Switch("area_blur");
    const Picture plain = Frame();
    EXPECT_EQ(CountSoft(plain, 0, 512, 20), 0);
    renderer.AddBlurArea(100, 160, 10, 30);
    const Picture picture = Frame();
    // The kernel reaches 7 pixels to each side of the edge at column 128, which makes the columns
    // 121 to 134 soft. The area has 20 rows, hence 14 * 20 differences below.
    EXPECT_EQ(CountSoft(picture, 100, 160, 10), 14);
    EXPECT_EQ(picture.At(150, 29), Rgb(kRed));
    EXPECT_EQ(CountDifferences(plain, picture), 14 * 20);
}

TEST_F(ShippedStages, ColorGradingUsesItsTableAndMask) {
    Square(kRed, 0), Square(kRed, 1), Square(0xff2060c0, 2), Square(kGreen, 3);
    const Picture plain = Frame();
    Switch("color_grading");
    EXPECT_EQ(CountDifferences(plain, Frame()), 0);

    WritePicture("table.png", "kg bw rr rr"); // red to green, green to blue, and everything with blue to red
    renderer.GetPostProcessMaterial("color_grading", 0)->SetTextureFile("texture_lut", "table.png");
    const Picture graded = Frame();
    // The table has two slices of 2 by 2 texels: red selects the column, green the row and blue
    // the slice.
    EXPECT_EQ(graded.Letters(4, 1), "gg?b");
    // Blue 0xc0 takes about 75% from the all-red slice. The other 25% come from the first slice,
    // where red 0x20 and green 0x60 blend its four texels, which adds the small green and blue
    // parts.
    EXPECT_EQ(graded.At(300, 64), Rgb(0xc30818, 2));
    float size = 0;
    Values("color_grading").GetFloat("lut_size", size);
    EXPECT_EQ(size, 2);

    Values("color_grading").SetInt("mask_enable", 1);
    // With the mask on and nothing drawn into it, no pixel is graded.
    EXPECT_EQ(Frame().Letters(4, 1), "rr?g");
    Into("TGradingMask", 1, 10), Into("TGradingMask", 3, 20);
    // The mask at distance 10 lets its square be graded, but the one at distance 20 is hidden
    // behind its square and has no effect.
    EXPECT_EQ(Frame().Letters(4, 1), "rg?g");
}

} // namespace
} // namespace kivo::render
