/*
 * Distributes pictures over shared textures and counts how many each one holds. addSpriteFrame()
 * checks the image, lets findRoom() reserve space in an open sheet or a new one, and has the
 * sheet's PackingTexture copy the picture. The returned place is the key for removeSpriteFrame(),
 * which finds the sheet by its texture. With compressed formats, sheets are retired from the front
 * of the list, so retired ones always precede open ones. Compressed pictures reach the device only
 * with flush() or when their sheet is retired.
 */
#include "uikit/pack/PackingGroup.h"

#include "uikit/base/Configuration.h"
#include "uikit/base/Log.h"
#include "uikit/hal/Renderer.h"
#include "uikit/texture/Image.h"

namespace cocos2d {

using Group = MergedSpriteFrame_PackingGroup;

// A limit of at least 1 keeps the sheet that has just received a picture open.
Group::MergedSpriteFrame_PackingGroup(std::string name, BinPackAlgorithm_Base::Factory packerFactory, int textureSize,
                                      int packingTextureLimit)
    : _name(std::move(name)), _packerFactory(packerFactory),
      _textureSize(std::min(textureSize, Configuration::getInstance()->getMaxTextureSize())),
      _packingTextureLimit(std::max(packingTextureLimit, 1)) {}

// Covers whole blocks only, because some algorithms start at the far edge.
RefPtr<BinPackAlgorithm_Base> Group::createPacker(const BlockGrid &blocks) const {
    // Both alignments are multiples of the block's sides: blocks of 8 x 4 give 8 and 8, blocks of
    // 6 x 5 give 6 and 5. A texture of 1024 then offers 1020 pixels in each direction for the
    // latter.
    const int alignX = blocks.blockWidth, alignY = alignX % blocks.blockHeight ? blocks.blockHeight : alignX;
    RefPtr<BinPackAlgorithm_Base> packer = _packerFactory();
    packer->init(_textureSize / alignX * alignX, _textureSize / alignY * alignY, 0, alignX, alignY);
    return packer;
}

std::optional<Group::Place> Group::addSpriteFrame(const std::string &fullPath, const Image &image) {
    if (!image.getData()) {
        logWithLevel(kLogError, "MergedSpriteFrame_PackingGroup: load image failed (%s)", fullPath.c_str());
        return {};
    }
    if (image.getWidth() >= _textureSize || image.getHeight() >= _textureSize) {
        logWithLevel(kLogError,
                     "MergedSpriteFrame_PackingGroup: image(%dx%d) is larger than texture size(%d). name = %s",
                     image.getWidth(), image.getHeight(), _textureSize, fullPath.c_str());
        return {};
    }
    const std::optional<PackedPicture> picture = PackedPicture::prepare(image);
    if (!picture || (_format && !picture->suits(*_format))) return {};
    // If the device does not support the compressed format, it would have to decode the whole texture at every upload.
    if (!hal::g_currentRenderer->isPixelFormatSupported(picture->format.color)) return {};

    BinRect bin;
    Sheet *sheet = findRoom(*picture, bin);
    if (!sheet) return {};
    sheet->packing->copyImage(*picture, bin);
    ++sheet->pictureCount;
    const BinRect &content = picture->content;
    // Built before retireOldest(), which may erase an element of the vector and so invalidate
    // `sheet`.
    const Place place{sheet->texture, bin, {bin.x + content.x, bin.y + content.y, content.w, content.h}};
    // A call adds at most one sheet, so retiring one is enough to respect the limit.
    if (_format->color.IsCompressed()) retireOldest();
    return place;
}

// Tries the oldest open sheets first. The group changes only after the texture exists, so a
// failure leaves neither an empty sheet nor a format behind. The result is valid until `_sheets`
// changes.
Group::Sheet *Group::findRoom(const PackedPicture &picture, BinRect &bin) {
    for (Sheet &sheet : _sheets)
        if (sheet.packer && sheet.packer->insert(picture.binWidth, picture.binHeight, &bin)) return &sheet;

    const RefPtr packer = createPacker(picture.grid);
    // A picture that does not even fit an empty packer must not cost a texture.
    if (!packer->insert(picture.binWidth, picture.binHeight, &bin)) return nullptr;
    const PackingFormat format = _format.value_or(picture.format);
    std::unique_ptr<PackingTexture> packing = PackingTexture::create(format, _textureSize, picture.premultiplied);
    if (!packing) return nullptr;
    _format = format;
    return &_sheets.emplace_back(packing->getTexture(), packer, std::move(packing));
}

void Group::retireOldest() {
    // Without an open sheet this is end(), and the distance of 0 ends the function. With a limit
    // of 2, a third open sheet retires the first.
    const auto oldest = std::ranges::find_if(_sheets, [](const Sheet &sheet) { return sheet.packer.get(); });
    if (_sheets.end() - oldest <= _packingTextureLimit) return;
    ++_retiredCount;
    if (!oldest->pictureCount) return void(_sheets.erase(oldest));
    // The blocks collected so far would be lost with the copy, so they are uploaded before it is
    // released.
    oldest->packing->flush();
    oldest->packing.reset();
    oldest->packer = nullptr;
}

bool Group::removeSpriteFrame(const std::string &fullPath, const Place &place) {
    // Only compares the pointer, so a place is harmless here even after its texture has been
    // released by reset(). It then counts as removed.
    const auto sheet = std::ranges::find(_sheets, place.texture, [](const Sheet &each) { return each.texture.get(); });
    if (sheet == _sheets.end()) {
        logWithLevel(kLogError, "MergedSpriteFrame_PackingGroup::removeSpriteFrame image_path(%s) not found in bin",
                     fullPath.c_str());
        return true;
    }
    // If the space stays reserved, the count must stay, too.
    if (sheet->packer && !sheet->packer->remove(place.bin)) return false;
    // An open sheet is kept when it becomes empty, because it can take new pictures.
    if (--sheet->pictureCount == 0 && !sheet->packer) _sheets.erase(sheet);
    return true;
}

void Group::flush() {
    for (Sheet &sheet : _sheets)
        if (sheet.packing) sheet.packing->flush();
}

} // namespace cocos2d
