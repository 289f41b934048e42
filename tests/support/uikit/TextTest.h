#pragma once

#include "tests/support/TempFolder.h"
#include "tests/support/uikit/KitFiles.h"
#include "tests/support/uikit/KitTest.h"
#include "uikit/base/KitSettings.h"
#include "uikit/texture/Texture2D.h"

namespace cocos2d {

// The kit with a folder of its own, and a bitmap font whose numbers are easy to follow. "blocks.fnt" has lines of 20,
// and its letters advance by 10: 'a' is 8 x 8 at (1, 6) from the pen and the line's top, 'b' is 8 x 16 at (1, 0) on a
// second page, the blank has no pixels, and a 'b' after an 'a' is 2 nearer.
class TextTest : public KitTest {
protected:
    static constexpr char kSans[] = "DejaVu Sans";
    static constexpr char kBlocks[] = "fonts/blocks.fnt";

    TextTest() {
        std::string rows(16, 'w');
        for (int row = 1; row < 16; ++row) rows += ' ' + rows.substr(0, 16);
        for (const char *name : {"fonts/first page.png", "fonts/second.png"})
            folder.Write(name, kivo::tests::PictureFile(rows));
        const kivo::tests::BitmapFontFile font{
            20,
            {"first page.png", "second.png"},
            {{'a', 4, 8, 8, 8, 1, 6, 10, 0}, {'b', 0, 0, 8, 16, 1, 0, 10, 1}, {' ', 0, 0, 0, 0, 0, 0, 10, 0}},
            {{'a', 'b', -2}}};
        folder.Write(kBlocks, font.Bytes());
    }
    ~TextTest() override { g_kitSettings = {}; }

    // A frame of the fixture's scene.
    void draw() {
        renderer.draws.clear();
        scene->visit();
        Director::getInstance()->doRender();
    }
    static kivo::tests::RecordingHalTexture &recordOf(const Texture2D *texture) {
        return static_cast<kivo::tests::RecordingHalTexture &>(*texture->getHalTexture());
    }

    kivo::tests::TempFolder folder;
};

} // namespace cocos2d
