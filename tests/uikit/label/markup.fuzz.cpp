/*
 * Turns arbitrary bytes into UTF-16 text, parses it as markup in the texture and the atlas
 * dialect, then lays out the resulting atoms and runs a hit test on them. No result is compared,
 * so what counts is that each step survives the input.
 */
#include "tests/support/Fuzz.h"
#include "uikit/label/RichLayout.h"

using namespace cocos2d;
using namespace cocos2d::RichDetail;

std::vector<std::string> FuzzSeeds() {
    return {"a##b#R#c12aB#l#n#D\n#E(run\xE9)text#e#p(a.png)#r#123_4#1234#x#E#p(", "#E(a)#E(b)x#E("};
}

void FuzzOne(std::span<const uint8_t> input) {
    // Bytes from 0x80 on become other UTF-16 units: wide characters, surrogates, and units with an ASCII low byte.
    std::vector<char16_t> units;
    // For example, 0xE9 becomes 0xE969, 0xD8 the high surrogate 0xD858 and 0xDC the low surrogate
    // 0xDC5C.
    for (const uint8_t byte : input) units.push_back(char16_t(byte < 0x80 ? byte : byte << 8 | (byte & 0x7F)));
    // Spare capacity could hide a read just past the last unit.
    units.shrink_to_fit();
    for (const Dialect dialect : {Dialect::Texture, Dialect::Atlas}) {
        Pen pen;
        Markup markup = parseMarkup({units.data(), units.size()}, dialect, {}, pen);
        for (Atom &atom : markup.atoms) {
            if (atom.kind == AtomKind::Image) static_cast<void>(markup.images.at(size_t(atom.image)));
            atom.size = {float(atom.code) * float(atom.code), float(atom.code)};
            markup.getEventName(atom);
        }
        layOutForTexture(markup.atoms, 12, {20000, 300});
        hitInTexture(markup.atoms, {5, 5});
        layOutForAtlas(markup.atoms, {12, {20000, 300}, 1, 2, 3});
        hitInAtlas(markup.atoms, {5, 5});
    }
}
