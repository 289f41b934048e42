#include "tests/support/Fuzz.h"
#include "tests/support/uikit/KitFiles.h"
#include "uikit/texture/Image.h"
#include "uikit/texture/Unpack.h"

using namespace kivo::tests;

std::vector<std::string> FuzzSeeds() {
    const std::string picture = PictureFile("rgb wyh", kivo::image::ImageFileType::TGA);
    return {GzipFile(picture), CczFile{picture}.Bytes(), CczFile{std::string(5000, 'a')}.Bytes()};
}

void FuzzOne(std::span<const uint8_t> input) {
    constexpr size_t limit = 4096;
    if (cocos2d::unpack(input, limit).getSize() > limit) std::abort();
    // Only packed files: the image decoders have their own fuzz target, and mutations of packed data rarely pass the
    // checksum.
    if (cocos2d::isPacked(input)) cocos2d::Image().initWithImageData(input);
}
