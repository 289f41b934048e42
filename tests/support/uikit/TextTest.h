#pragma once

#include "tests/support/TempFolder.h"
#include "tests/support/uikit/KitFiles.h"
#include "tests/support/uikit/KitTest.h"
#include "uikit/base/KitSettings.h"
#include "uikit/texture/Texture2D.h"

namespace cocos2d {

// The UI kit with a folder of its own and a simple bitmap font, "blocks.fnt". The line height is 20, and each letter
// advances by 10. 'a' is 8 x 8 pixels, drawn at (1, 6) from the pen and the top of the line. 'b' is 8 x 16 pixels,
// drawn at (1, 0), and on a second page. The space has no pixels. The kerning between 'a' and 'b' is -2.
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

    // Draws a frame of the fixture's scene.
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
