#include "engine/common/WholeFile.h"
#include "engine/kvimage/Image.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/toolkit/dialogs/DesktopDialogs.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/TempFolder.h"

#include <gtest/gtest.h>

namespace kivo::toolkit {
namespace {

using namespace std::literals;
using image::ImageFileType;
using platform::Rect;

TEST(InputDlg, UsesItsPositionOrAStripAtTheTop) {
    const InputLayout strip = LayOutInput({-1, -1, -1, 29}, false, 800);
    EXPECT_EQ(strip.cancel, (Rect{720, 0, 795, 23}));
    EXPECT_EQ(strip.ok, (Rect{640, 0, 715, 23}));
    EXPECT_EQ(strip.field, (Rect{0, 0, 635, 24}));
    EXPECT_EQ(strip.whole, (Rect{0, 0, 800, 24}));
    const Rect position{10, 400, 210, 430};
    EXPECT_EQ(LayOutInput(position, true, 800).field, position);
    EXPECT_EQ(LayOutInput(position, true, 800).ok, Rect{});
    EXPECT_EQ(LayOutInput(position, false, 800).field, (Rect{10, 400, 45, 430}));
}

TEST(InputDlg, NeedsAParent) {
    tests::CapturedLog log;
    Win32InputDlg().Show(true);
    EXPECT_TRUE(log.Has("[ERROR] Win32 Win32InputDlg has not been initialized!"));
}

TEST(PickedImage, CopiesShowTheMiddle) {
    const auto big = [](platform::Size picture, const PickRequest &request) {
        const auto plans = PlanCopies(picture, request);
        return plans ? std::optional(plans->big) : std::nullopt;
    };
    const PickRequest usual{.options = PickImageOptions{}};
    EXPECT_EQ(PlanCopies({4000, 3000}, usual)->small, (CopyPlan{{3000, 3000}, {32, 32}}));
    EXPECT_EQ(big({4000, 3000}, usual), (CopyPlan{{4000, 3000}, {1024, 768}}));
    EXPECT_EQ(big({300, 500}, usual), (CopyPlan{{300, 500}, {300, 500}})) << "it never grows";
    EXPECT_EQ(big({100, 400}, {{1, 1}, {200, 100}}), (CopyPlan{{100, 50}, {200, 100}}));
    EXPECT_EQ(big({400000, 400}, {{1, 1}, {16384, 16384}}), (CopyPlan{{400, 400}, {16384, 16384}}));
    for (const platform::Size size : {platform::Size{0, 5}, {5, 0}, {-5, -5}, {16385, 16384}, {1000, 1}})
        EXPECT_EQ(big({100, 100}, {{1, 1}, size}), std::nullopt) << size.width << " x " << size.height;
    EXPECT_EQ(big({5000, 2}, usual), std::nullopt);
    EXPECT_EQ(big({50, 20}, {.options = PickImageOptions{.maxLength = INT_MIN}}), std::nullopt);
}

class PickedImageFiles : public testing::Test {
protected:
    // The image has 32 x 16 pixels: red and green at the top, blue and white at the bottom.
    static std::string Fixture(const char *name) { return std::string(KIVO_TEST_DATA "/") + name; }
    static std::shared_ptr<image::Image> Load(const std::string &path) {
        std::string file;
        EXPECT_TRUE(common::ReadWholeFile(path, file)) << path;
        return image::ImageLoader::Instance().Load(file.data(), uint32_t(file.size()));
    }
    // Returns the size of the image, and a digit for each corner: the sum of 4 for red, 2 for green, and 1 for blue.
    static std::string Describe(const std::string &path) {
        const auto pyramid = Load(path)->GetPyramid();
        pyramid->FlipVertical();
        pyramid->Convert(image::PF_A8R8G8B8);
        const auto data = pyramid->GetSurface(0)->GetData();
        std::string text = std::to_string(data->GetWidth()) + "x" + std::to_string(data->GetHeight()) + " ";
        for (const uint32_t y : {0u, data->GetHeight() - 1})
            for (const uint32_t x : {0u, data->GetWidth() - 1}) {
                const uint8_t *pixel = data->GetData() + y * data->GetPitch() + 4 * x;
                text += char('0' + (pixel[0] >> 7 | pixel[1] >> 7 << 1 | pixel[2] >> 7 << 2));
            }
        return text;
    }
    PickStatus Pick(const std::string &picture, const PickRequest &request) {
        WriteCopies(picture, request, "out", result);
        return result.status;
    }

    tests::TempFolder folder;
    PickResult result;
};

TEST_F(PickedImageFiles, AllFormatsGiveUprightCopies) {
    const auto pyramid = Load(Fixture("quadrants.png"))->GetPyramid();
    pyramid->FlipVertical();
    uint32_t size;
    const auto container = pyramid->Save(ImageFileType::DDS, size);
    folder.Write("a.b.DDS", {reinterpret_cast<const char *>(container.get()), size});
    for (const std::string &picture : {Fixture("quadrants.png"), Fixture("quadrants.bmp"), Fixture("quadrants.tga"),
                                       Fixture("quadrants.jpg"), Fixture("palette.png"), std::string("a.b.DDS")}) {
        ASSERT_EQ(Pick(picture, {{8, 8}, {64, 32}}), PickStatus::Done) << picture;
        EXPECT_EQ(Describe(result.smallPath), "8x8 4217") << picture;
        EXPECT_EQ(Describe(result.bigPath), "64x32 4217") << picture;
    }
    EXPECT_EQ(result.smallPath, "out/a.b_small.png");
}

TEST_F(PickedImageFiles, RotatesPhotosByTheirExifData) {
    std::string photo;
    ASSERT_TRUE(common::ReadWholeFile(Fixture("quadrants.jpg"), photo));
    const char *const corners[] = {"4217", "2471", "7124", "1742", "4127", "1472", "7214", "2741"};
    for (int orientation = 0; const char *corner : corners) {
        const std::string number(1, char(++orientation)), size = orientation < 5 ? "32x16 " : "16x32 ";
        // In each byte order, behind the entry of another tag.
        for (const std::string &exif :
             {"II*\0\x08\0\0\0\2\0\x0F\1\2\0\1\0\0\0A\0\0\0\x12\1\3\0\1\0\0\0"s + number + "\0\0\0"s,
              "MM\0*\0\0\0\x08\0\2\1\x0F\0\2\0\0\0\1A\0\0\0\1\x12\0\3\0\0\0\1\0"s + number + "\0\0"s}) {
            folder.Write("a.jpg", std::string(photo).insert(2, "\xFF\xE1\0\x2A"
                                                               "Exif\0\0"s +
                                                                   exif));
            ASSERT_EQ(Pick("a.jpg", {.options = PickImageOptions{.imageFormat = 3}}), PickStatus::Done);
            EXPECT_EQ(Describe(result.bigPath), size + corner) << orientation;
        }
    }
}

TEST_F(PickedImageFiles, ReplacesSpecialCharactersInNames) {
    for (const auto &[name, copy] : {std::pair("Screenshot (5)", "Screenshot_(5)"),
                                     {"Tom's \"cat\" <3: a\\b", "Tom_s__cat___3__a_b"},
                                     {"IMG_2041.\xC3\xA4", "IMG_2041.\xC3\xA4"}}) {
        std::filesystem::copy(Fixture("quadrants.png"), name + ".png"s);
        EXPECT_EQ(Pick(name + ".png"s, {{4, 4}, {4, 4}}), PickStatus::Done);
        EXPECT_EQ(result.smallPath, "out/"s + copy + "_small.png");
        EXPECT_TRUE(std::filesystem::exists(result.smallPath));
    }
}

TEST_F(PickedImageFiles, OptionsChooseFormatAndQuality) {
    const std::tuple<int, const char *, ImageFileType> formats[] = {{1, "bmp", ImageFileType::BMP},
                                                                    {2, "jpg", ImageFileType::JPG},
                                                                    {4, "tga", ImageFileType::TGA},
                                                                    {9, "png", ImageFileType::PNG}};
    for (const auto &[number, extension, type] : formats) {
        ASSERT_EQ(Pick(Fixture("grey_key.png"), {.options = PickImageOptions{.imageFormat = number}}),
                  PickStatus::Done);
        EXPECT_EQ(result.bigPath, "out/grey_key_big." + std::string(extension));
        EXPECT_EQ(Load(result.bigPath)->GetFileType(), type);
    }
    EXPECT_TRUE(Load(result.bigPath)->GetPyramid()->GetPixelFormat().HasAlpha());
    const auto sizeAt = [&](int quality) {
        Pick(Fixture("quadrants.png"), {.options = PickImageOptions{.quality = quality}});
        return std::filesystem::file_size(result.smallPath);
    };
    EXPECT_LT(sizeAt(5), sizeAt(100));
}

TEST_F(PickedImageFiles, ReportTheReasonOfAFailure) {
    EXPECT_EQ(Pick(Fixture("quadrants.png"), {{0, 0}, {4, 4}}), PickStatus::ScalingFailed);
    folder.Write("broken.png", "no picture");
    EXPECT_EQ(Pick("broken.png", {{4, 4}, {4, 4}}), PickStatus::LoadFailed);
    EXPECT_EQ(result.bigPath, "out/quadrants_big.png") << "of the pick before";
    folder.Write("out/quadrants_small.png/in the way", "");
    EXPECT_EQ(Pick(Fixture("quadrants.png"), {{4, 4}, {4, 4}}), PickStatus::SavingFailed);
    EXPECT_EQ(Describe(result.bigPath), "4x4 4217");
}

} // namespace
} // namespace kivo::toolkit
