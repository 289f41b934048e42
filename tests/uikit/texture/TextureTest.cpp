#include "engine/kvimage/FormatTables.h"
#include "engine/kvimage/GLNumbers.h"
#include "tests/engine/kvimage/ContainerFiles.h"
#include "tests/support/TempFolder.h"
#include "tests/support/uikit/KitFiles.h"
#include "tests/support/uikit/KitTest.h"
#include "uikit/sprite/Sprite.h"
#include "uikit/texture/Image.h"
#include "uikit/texture/TextureCache.h"
#include "uikit/texture/Unpack.h"

namespace cocos2d {
namespace {

using namespace kivo::tests;
using namespace kivo::image;
using KitFormat = Texture2D::PixelFormat;
using testing::ElementsAre;
using ImageTest = KitTest;
using TextureTest = KitTest;

RecordingHalTexture &stored(const Texture2D &texture) {
    return static_cast<RecordingHalTexture &>(*texture.getHalTexture());
}

std::string blockFile(bool withAlpha) {
    return CompBlksFile{ToGLInternalFormat(PF_ETC1),
                        withAlpha ? uint32_t(gl::Alpha8) : 0u,
                        {8, 8, 5, 4, 1, 2},
                        0,
                        std::string(withAlpha ? 96 : 32, 'x')}
        .Bytes();
}

// --- Images

TEST_F(ImageTest, LoadsCompressedAndUncompressedFiles) {
    const std::string png = PictureFile("r h"), tga = PictureFile("r h", ImageFileType::TGA);
    for (const auto &[file, type] : {std::pair(png, Image::Format::PNG),
                                     {tga, Image::Format::TGA},
                                     {GzipFile(png), Image::Format::PNG},
                                     {CczFile{tga}.Bytes(), Image::Format::TGA}}) {
        cocos2d::Image image;
        ASSERT_TRUE(image.initWithImageData(AsBytes(file)));
        EXPECT_EQ(std::tuple(image.getFileType(), image.getWidth(), image.getHeight(), image.getBitPerPixel()),
                  std::tuple(type, 1, 2, 32));
        EXPECT_EQ(image.getRenderFormat(), KitFormat::BGRA8888);
        EXPECT_TRUE(image.hasAlpha() && !image.hasPremultipliedAlpha());
        EXPECT_THAT(std::vector(image.getData(), image.getData() + 8), ElementsAre(0, 0, 255, 255, 255, 255, 255, 128));
    }
}

TEST_F(ImageTest, RefusesBrokenAndUnsupportedFiles) {
    const std::string png = PictureFile("rg bw"), gzip = GzipFile(png), ccz = CczFile{png}.Bytes();
    const auto size = uint32_t(png.size());
    const std::pair<const char *, std::string> cases[] = {
        {"nothing", ""},
        {"BMP", PictureFile("r", ImageFileType::BMP)},
        {"a cube", DDSFile{.caps2 = 0xfe00, .data = std::string(48, 0)}.Bytes()},
        {"cut gzip", gzip.substr(0, gzip.size() - 5)},
        {"cut CCZ", ccz.substr(0, ccz.size() - 1)},
        {"encrypted", CczFile{png, size, "CCZp"}.Bytes()},
        {"another compression", CczFile{png, size, "CCZ!", 1}.Bytes()},
        {"longer than said", CczFile{png, size - 1}.Bytes()},
        {"shorter than said", CczFile{png, size + 1}.Bytes()},
        {"huge", CczFile{png, ~0u}.Bytes()},
        {"packed twice", GzipFile(gzip)},
    };
    for (const auto &[name, file] : cases) EXPECT_FALSE(cocos2d::Image().initWithImageData(AsBytes(file))) << name;
    EXPECT_EQ(logged("the UI cannot show"), 1);

    const std::string bomb = GzipFile(std::string(100000, 0));
    EXPECT_EQ(unpack(AsBytes(bomb), 100000).getSize(), 100000u);
    EXPECT_TRUE(unpack(AsBytes(bomb), 99999).isNull());
}

TEST_F(ImageTest, ListsUpToSixteenLevels) {
    cocos2d::Image image;
    const DDSFile dxt5{.width = 8, .height = 8, .levels = 4, .fourCC = 0x35545844, .data = std::string(112, 0)};
    ASSERT_TRUE(image.initWithImageData(AsBytes(dxt5.Bytes())));
    EXPECT_EQ(
        std::tuple(image.getFileType(), image.getRenderFormat(), image.getNumberOfMipmaps(), image.getMipmaps()[1].len),
        std::tuple(Image::Format::S3TC, KitFormat::S3TC_DXT5, 4, 16));
    EXPECT_TRUE(image.isCompressed() && !image.hasAlpha());
    EXPECT_FALSE(image.saveToFile("a.png"));
    EXPECT_EQ(logged("saveToFile is only support for"), 1);

    const DDSFile strip{.width = 1 << 16, .height = 1, .levels = 17, .data = std::string(300000, 0)};
    ASSERT_TRUE(image.initWithImageData(AsBytes(strip.Bytes())));
    EXPECT_EQ(image.getNumberOfMipmaps(), 16);
}

TEST_F(ImageTest, ChecksTheSizeOfRawPixels) {
    const std::vector<uint8_t> pixels{1, 2, 3, 4, 5, 6, 7, 8};
    cocos2d::Image image;
    for (auto [width, height] : {std::pair(0, 1), {-1, -2}, {3, 1}, {1 << 16, 1 << 16}})
        EXPECT_FALSE(image.initWithRawData(pixels, width, height));
    ASSERT_TRUE(image.initWithRawData(pixels, 2, 1, 8, true));
    EXPECT_EQ(image.getRenderFormat(), KitFormat::RGBA8888);

    Texture2D texture;
    ASSERT_TRUE(texture.initWithImage(&image));
    EXPECT_EQ(stored(texture).format, PF_A8B8G8R8);
    EXPECT_EQ(stored(texture).pixels, pixels);
    EXPECT_FALSE(texture.hasPremultipliedAlpha());
}

TEST_F(ImageTest, SavedImagesHaveTheSamePixels) {
    const TempFolder folder;
    const std::vector<uint8_t> pixels{1, 2, 3, 4, 5, 6, 7, 255};
    cocos2d::Image image, read;
    ASSERT_TRUE(image.initWithRawData(pixels, 2, 1));
    const std::vector<uint8_t> withAlpha{3, 2, 1, 4, 7, 6, 5, 255}, without{3, 2, 1, 7, 6, 5};
    for (const auto &[name, isToRGB, expected] : {std::tuple("a.png", false, withAlpha), {"b.png", true, without}}) {
        ASSERT_TRUE(image.saveToFile(name, isToRGB));
        ASSERT_TRUE(read.initWithImageData(AsBytes(folder.Read(name))));
        EXPECT_EQ(std::vector(read.getData(), read.getData() + expected.size()), expected) << name;
        EXPECT_TRUE(read.saveToFile(name, isToRGB)) << "a picture from a file, too";
    }
    EXPECT_TRUE(image.saveToFile("c.JPG"));
    for (const char *name : {"a.bmp", "png", "a.png/below a file.png"}) EXPECT_FALSE(image.saveToFile(name)) << name;
}

// --- Textures

TEST_F(TextureTest, ReplacesAnUnsupportedByteOrder) {
    const uint8_t pixels[] = {1, 2, 3, 4, 5, 6, 7, 8};
    Texture2D texture;
    ASSERT_TRUE(texture.initWithData(pixels, 8, KitFormat::RGBA8888, 2, 1));
    EXPECT_THAT(stored(texture).pixels, testing::ElementsAreArray(pixels));
    EXPECT_EQ(texture.getDescription(), "<Texture2D | Dimensions = 2 x 1 | Coordinates = (1.00, 1.00)>");

    renderer.unsupportedFormats = {PF_A8B8G8R8};
    ASSERT_TRUE(texture.initWithData(pixels, 8, KitFormat::RGBA8888, 2, 1));
    EXPECT_TRUE(texture.updateWithData(pixels, 1, 0, 1, 1));
    EXPECT_THAT(stored(texture).pixels, ElementsAre(3, 2, 1, 4, 3, 2, 1, 4));
}

TEST_F(TextureTest, DecompressesUnsupportedFormats) {
    renderer.unsupportedFormats = {PF_ETC1};
    const uint8_t blocks[32] = {0xFF, 0xFF, 0xFF}; // white, and three blocks of the darkest gray
    Texture2D texture;
    ASSERT_TRUE(texture.initWithData(blocks, sizeof blocks, KitFormat::ETC, 8, 8));
    for (const auto &[x, y, value] : {std::tuple(0, 0, 255), {3, 3, 255}, {4, 3, 2}, {3, 4, 2}, {7, 7, 2}})
        EXPECT_EQ(stored(texture).pixels.at(size_t(4 * (8 * y + x))), value) << x << ", " << y;
}

TEST_F(TextureTest, InvalidDataChangesNothing) {
    const std::vector<uint8_t> pixels(16);
    Texture2D texture;
    ASSERT_TRUE(texture.initWithData(pixels.data(), 16, KitFormat::A8, 4, 4));
    EXPECT_FALSE(texture.initWithMipmaps({}, KitFormat::A8, 2, 2));
    EXPECT_FALSE(texture.initWithData(pixels.data(), 16, KitFormat::PVRTC4, 2, 2));
    EXPECT_FALSE(texture.initWithData(pixels.data(), 15, KitFormat::RGBA8888, 2, 2));
    EXPECT_FALSE(texture.initWithData(nullptr, 0, KitFormat::A8, 5000, 2));
    EXPECT_FALSE(texture.initWithImage(nullptr) || texture.initWithHalTexture(nullptr));
    EXPECT_FALSE(texture.updateWithData(pixels.data(), 3, 0, 2, 1));
    EXPECT_EQ(logged("mipmap number is less than 1") + logged("unsupported pixelformat: a"), 2);
    EXPECT_EQ(std::pair(texture.getPixelsWide(), texture.getPixelFormat()), std::pair(4, KitFormat::A8));
    EXPECT_THAT(stored(texture).uploads, ElementsAre("level 0 at 0,0: 4x4"));

    texture.releaseGLTexture();
    EXPECT_FALSE(texture.updateWithData(pixels.data(), 0, 0, 1, 1) || texture.getHalPixelFormat());
}

TEST_F(TextureTest, RefusesItselfAsSeparateAlpha) {
    const RefPtr colors = makeRef<Texture2D>(), alpha = makeRef<Texture2D>();
    colors->setSeparateAlphaTexture(colors);
    EXPECT_FALSE(colors->hasAlphaAtlas());
    colors->setSeparateAlphaTexture(alpha);
    alpha->setSeparateAlphaTexture(colors);
    EXPECT_FALSE(alpha->hasAlphaAtlas());
    EXPECT_EQ(colors->getSeparateAlphaTexture(), alpha);
}

TEST_F(TextureTest, AdoptedTexturesReportTheirFormat) {
    for (auto [layout, format] : {std::pair(PF_A8R8G8B8, KitFormat::BGRA8888),
                                  {PF_A8B8G8R8, KitFormat::RGBA8888},
                                  {PF_ETC1, KitFormat::ETC},
                                  {PF_X8R8G8B8, KitFormat::NONE}}) {
        Texture2D texture;
        ASSERT_TRUE(texture.initWithImagePixelFormat(layout, 8, 4));
        EXPECT_EQ(texture.getPixelFormat(), format);
        texture.setTexParameters({.wrapS = hal::TextureWrap::REPEAT});
        texture.setAliasTexParameters();
        EXPECT_EQ(std::pair(stored(texture).filter, stored(texture).wrapS),
                  std::pair(hal::TextureFilter::NEAREST, hal::TextureWrap::REPEAT));
    }
}

TEST_F(TextureTest, BlockFilesKeepTheirRegionAndAlpha) {
    cocos2d::Image image;
    ASSERT_TRUE(image.initWithImageData(AsBytes(blockFile(true))));
    EXPECT_EQ(std::pair(image.getFileType(), image.getDataLen()), std::pair(Image::Format::COMP_BLOCKS, 32));
    const RefPtr texture = makeRef<Texture2D>();
    ASSERT_TRUE(texture->initWithImage(&image));
    EXPECT_EQ(std::pair(texture->getHalPixelFormat(), texture->getSeparateAlphaHalPixelFormat()),
              std::pair(PF_ETC1, PF_R8));
    EXPECT_EQ(stored(*texture->getSeparateAlphaTexture()).pixels, std::vector<uint8_t>(64, 'x'));

    const RefPtr sprite(Sprite::createWithTexture(texture));
    EXPECT_EQ(sprite->getTextureRect(), Rect(1, 2, 5, 4));
    sprite->setTextureRect({1, 1, 2, 2});
    EXPECT_EQ(sprite->getTextureRect(), Rect(2, 3, 2, 2));

    // The alpha stays if other pixels replace the colors. Only a block file replaces it.
    const RefPtr alpha(texture->getSeparateAlphaTexture());
    const uint8_t pixels[4] = {};
    ASSERT_TRUE(texture->initWithData(pixels, 4, KitFormat::RGBA8888, 1, 1));
    EXPECT_EQ(texture->getSeparateAlphaTexture(), alpha);
    renderer.unsupportedFormats = {PF_ETC1};
    ASSERT_TRUE(image.initWithImageData(AsBytes(blockFile(false))) && texture->initWithImage(&image));
    EXPECT_FALSE(texture->getHalTexture() || texture->hasAlphaAtlas());
    EXPECT_EQ(texture->getPixelsWide(), 8);
}

// --- The cache

struct TextureCacheTest : KitTest {
    TextureCacheTest() {
        for (const char *name : {"ui/a.png", "ui/a.alpha.png", "ui/b.png"}) folder.Write(name, PictureFile("rg bh"));
        folder.Write("ui/broken.png", "no picture");
        FileUtils::getInstance()->addSearchPath("ui");
    }
    void load(const std::string &path) {
        cache.addImageAsync(path,
                            [this, path](Texture2D *texture) { received.push_back(path + (texture ? "" : " null")); });
    }
    // Waits for all textures. Returns the largest number that was created in one tick.
    int deliverAll() {
        int most = 0;
        while (Scheduler::getInstance()->isScheduled("deliver", &cache)) {
            const int before = renderer.texturesCreated;
            tick(0);
            most = std::max(most, renderer.texturesCreated - before);
            std::this_thread::yield();
        }
        return most;
    }

    TempFolder folder;
    TextureCache &cache = *Director::getInstance()->getTextureCache();
    std::vector<std::string> received;
};

TEST_F(TextureCacheTest, LoadsEachFileOnce) {
    Texture2D *texture = cache.addImage("a.png");
    ASSERT_TRUE(texture);
    EXPECT_FALSE(texture->hasAlphaAtlas());
    EXPECT_EQ(cache.addImage("ui/a.png"), texture);
    EXPECT_EQ(cache.getTextureForKey("a.png"), texture);
    EXPECT_FALSE(cache.getTextureForExactKey("a.png") || cache.addImage("missing.png") || cache.addImage("broken.png"));
    EXPECT_EQ(logged("Couldn't create texture for file:broken.png in TextureCache"), 1);

    folder.Write("ui/a.png", PictureFile("rgb"));
    EXPECT_TRUE(cache.reloadTexture("a.png"));
    EXPECT_EQ(texture->getPixelsWide(), 3);
    cache.removeTextureForKey("a.png");
    EXPECT_EQ(cache.getCachedTextureInfo(), "TextureCache dumpDebugInfo: 0 textures, for 0 KB (0.00 MB)\n");
}

TEST_F(TextureCacheTest, TransparentPixelsGetTheColorOfTheirNeighbors) {
    folder.Write("ui/soft.png", PictureFile("h-"));
    EXPECT_THAT(stored(*cache.addImage("soft.png")).pixels, ElementsAre(255, 255, 255, 128, 255, 255, 255, 0));
    cocos2d::Image image; // scripts read the original pixels through this
    ASSERT_TRUE(image.initWithImageFile("soft.png"));
    EXPECT_THAT(std::vector(image.getData() + 4, image.getData() + 8), ElementsAre(0, 0, 0, 0));
}

TEST_F(TextureCacheTest, AsynchronousImagesArriveInOrder) {
    for (const char *path : {"a.png", "broken.png", "missing.png", "b.png", "ui/b.png"}) load(path);
    EXPECT_THAT(received, testing::IsEmpty());
    EXPECT_EQ(deliverAll(), 1);
    EXPECT_THAT(received, ElementsAre("a.png", "b.png", "ui/b.png"));
    EXPECT_EQ(logged("can not load"), 2);
    EXPECT_EQ(renderer.texturesCreated, 3);
    EXPECT_TRUE(cache.reloadTexture("a.png"));
    EXPECT_EQ(cache.getTextureForKey("a.png")->getSeparateAlphaTexture(),
              cache.getTextureForExactKey("ui/a.alpha.png"));
    EXPECT_THAT(cache.getCachedTextureInfo(),
                testing::HasSubstr("\"ui/a.png\" rc=1 2 x 2 @ A8R8G8B8(sepAlpha: A8R8G8B8) => 0 KB\n"));

    load("b.png");
    EXPECT_EQ(received.size(), 4u);
    const RefPtr used(cache.getTextureForKey("b.png"));
    cache.removeUnusedTextures();
    EXPECT_EQ(cache.getDescription(), "<TextureCache | Number of textures = 1>");
}

TEST_F(TextureCacheTest, ASeparateAlphaWithoutColorsIsLogged) {
    cache.addImage("a.alpha.png");
    load("a.png");
    load("b.png");
    cache.unbindImageAsync("b.png");
    deliverAll();
    EXPECT_EQ(logged("separate alpha texture: cannot find RGB texture ui/a.png"), 1);
    EXPECT_THAT(received, ElementsAre("a.png"));
    EXPECT_TRUE(cache.getTextureForKey("b.png"));
}

TEST_F(TextureCacheTest, TheLoaderThreadCanEndAtAnyTime) {
    load("a.png");
    cache.waitForQuit();
    load("b.png");
    deliverAll();
    EXPECT_THAT(received, ElementsAre("a.png", "b.png"));

    cache.removeAllTextures();
    load("a.png");
    Director::getInstance()->purge();
    tick(0);
    EXPECT_EQ(received.size(), 2u);
}

} // namespace
} // namespace cocos2d
