#include "uikit/base/StatsDisplay.h"

#include "uikit/base/Director.h"
#include "uikit/base/Log.h"
#include "uikit/base/StringUtils.h"
#include "uikit/render/IRenderer.h"

namespace cocos2d {

namespace {

constexpr int kGlyphWidth = 5, kGlyphHeight = 7;
constexpr int kCellWidth = kGlyphWidth + 1, kCellHeight = kGlyphHeight + 2;
constexpr char kFirstLetter = ' ', kLastLetter = 'z';
constexpr float kZoom = 2;
constexpr Color4B kInk = Color4B::WHITE, kPaper{0, 0, 0, 160};

// Rows from the top; the highest of five bits is the left pixel.
constexpr std::pair<char, std::array<uint8_t, kGlyphHeight>> kGlyphs[] = {
    {'0', {0x0E, 0x11, 0x13, 0x15, 0x19, 0x11, 0x0E}}, {'1', {0x04, 0x0C, 0x04, 0x04, 0x04, 0x04, 0x0E}},
    {'2', {0x0E, 0x11, 0x01, 0x06, 0x08, 0x10, 0x1F}}, {'3', {0x1E, 0x01, 0x01, 0x0E, 0x01, 0x01, 0x1E}},
    {'4', {0x02, 0x06, 0x0A, 0x12, 0x1F, 0x02, 0x02}}, {'5', {0x1F, 0x10, 0x1E, 0x01, 0x01, 0x11, 0x0E}},
    {'6', {0x0E, 0x10, 0x10, 0x1E, 0x11, 0x11, 0x0E}}, {'7', {0x1F, 0x01, 0x02, 0x02, 0x04, 0x04, 0x04}},
    {'8', {0x0E, 0x11, 0x11, 0x0E, 0x11, 0x11, 0x0E}}, {'9', {0x0E, 0x11, 0x11, 0x0F, 0x01, 0x01, 0x0E}},
    {':', {0x00, 0x00, 0x04, 0x00, 0x00, 0x04, 0x00}}, {'G', {0x0E, 0x11, 0x10, 0x13, 0x11, 0x11, 0x0F}},
    {'L', {0x10, 0x10, 0x10, 0x10, 0x10, 0x10, 0x1F}}, {'a', {0x00, 0x00, 0x0E, 0x01, 0x0F, 0x11, 0x0F}},
    {'c', {0x00, 0x00, 0x0F, 0x10, 0x10, 0x10, 0x0F}}, {'e', {0x00, 0x00, 0x0E, 0x11, 0x1F, 0x10, 0x0F}},
    {'l', {0x0C, 0x04, 0x04, 0x04, 0x04, 0x04, 0x06}}, {'r', {0x00, 0x00, 0x16, 0x19, 0x10, 0x10, 0x10}},
    {'s', {0x00, 0x00, 0x0F, 0x10, 0x0E, 0x01, 0x1E}}, {'t', {0x08, 0x08, 0x1E, 0x08, 0x08, 0x08, 0x07}},
    {'v', {0x00, 0x00, 0x11, 0x11, 0x11, 0x0A, 0x04}},
};

// Texture with all cells in one row. Null if the device cannot create it.
RefPtr<Texture2D> makeLetters() {
    constexpr int width = kCellWidth * (kLastLetter - kFirstLetter + 2);
    std::vector<Color4B> pixels(width * kCellHeight, kPaper);
    for (const auto &[letter, rows] : kGlyphs)
        for (int y = 0; y < kGlyphHeight; ++y)
            for (int x = 0; x < kGlyphWidth; ++x)
                if (rows[size_t(y)] >> (kGlyphWidth - 1 - x) & 1)
                    pixels[size_t((y + 1) * width + (letter - kFirstLetter) * kCellWidth + x + 1)] = kInk;
    RefPtr<Texture2D> texture = makeRef<Texture2D>();
    if (!texture->initWithData(pixels.data(), std::span(pixels).size_bytes(), Texture2D::PixelFormat::RGBA8888, width,
                               kCellHeight))
        return nullptr;
    texture->setAliasTexParameters();
    return texture;
}

} // namespace

void StatsDisplay::createLabels() {
    const RefPtr<Texture2D> letters = makeLetters();
    if (!letters) return logWithLevel(kLogError, "%s", "Fails: init fps_images");
    const float scale = Director::getInstance()->getContentScaleFactor();
    for (Line &line : _lines) {
        line.label = LabelAtlas::createWithTexture("", letters, Size{kCellWidth, kCellHeight} / scale, kFirstLetter);
        line.label->setScale(kZoom * scale);
    }
}

void StatsDisplay::show(IRenderer &renderer) {
    if (!std::exchange(_tried, true)) createLabels();
    const int counts[] = {renderer.getDrawnBatches(), renderer.getDrawnVertices()};
    for (size_t i = _lines.size(); i-- > 0 && _lines[i].label;) {
        Line &line = _lines[i];
        if (std::exchange(line.shown, counts[i]) != counts[i])
            line.label->setString(StringUtils::format(line.format, (unsigned long)counts[i]));
        line.label->setPosition(0, float(i) * kZoom * kCellHeight);
        line.label->visit(&renderer, Mat4::IDENTITY, 0);
    }
}

} // namespace cocos2d
