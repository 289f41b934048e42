// Rendering letters in the UI, compared with FreeType rendering the same 200 letters.

#include "tests/support/uikit/RecordingHal.h"
#include "uikit/base/AutoreleasePool.h"
#include "uikit/base/Director.h"
#include "uikit/base/StringUtils.h"
#include "uikit/font/FontAtlas.h"
#include "uikit/font/FontFace.h"
#include "uikit/font/FontFreeType.h"
#include "uikit/label/Label.h"

#include <benchmark/benchmark.h>
#include <ft2build.h>
#include FT_FREETYPE_H

namespace {

using namespace cocos2d;

constexpr char kFont[] = "DejaVu Sans";
constexpr int kSize = 20;

struct Kit {
    Kit() {
        device.recording = false;
        for (char16_t code = '!'; letters.size() < 200; ++code)
            if (code < 0x7F || code > 0xBF) letters += code;
    }
    ~Kit() {
        AutoreleasePool::getCurrent()->drain();
        Director::getInstance()->purge();
    }

    kivo::tests::RecordingHal device;
    std::u16string letters; // all different
};

void FreeTypeRenders(benchmark::State &state) {
    const Kit kit;
    const auto face = FontFace::open(kFont);
    FT_Set_Pixel_Sizes(face->get(), 0, kSize);
    for (auto _ : state)
        for (const char16_t code : kit.letters) FT_Load_Char(face->get(), code, FT_LOAD_RENDER | FT_LOAD_TARGET_LIGHT);
}
BENCHMARK(FreeTypeRenders);

// Includes removing them from the cache.
void NewLetters(benchmark::State &state) {
    const Kit kit;
    for (auto _ : state)
        makeRef<FontFreeType>(FontFace::open(kFont), kFont, kSize)
            ->createFontAtlas()
            ->prepareLetterDefinitions(kit.letters);
}
BENCHMARK(NewLetters);

// From the text to the quads, for letters that are already in the cache. The argument says whether the text is markup.
void KnownLettersAnew(benchmark::State &state) {
    const Kit kit;
    std::string text;
    StringUtils::UTF16ToUTF8(kit.letters, text);
    Label *label = Label::createWithTTF(text, kFont, kSize);
    label->setRichMode(state.range(0));
    label->setDimensions(300, 0);
    label->setPosition(-5000, 0); // off screen, so that nothing is queued
    for (auto _ : state) {
        label->updateContent();
        label->visit(Director::getInstance()->getRenderer(), Mat4::IDENTITY, 0);
    }
}
BENCHMARK(KnownLettersAnew)->Arg(0)->Arg(1);

} // namespace
