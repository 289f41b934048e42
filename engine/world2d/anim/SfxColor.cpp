/*
 * Blends the color between two keys and writes the attached channels into the object of the node.
 * It must be attached to a node while it is updated.
 */
#include "engine/world2d/anim/SfxColor.h"

#include "engine/world2d/XmlFiles.h"
#include "engine/world2d/tree/SpaceObject2D.h"

namespace kivo::world2d {

static constexpr FlagWord kAttachWords[] = {{"alpha", SfxColor::AttachAlpha}, {"color", SfxColor::AttachColor}};

void SfxColor::Update(double frameTime) {
    if (!IsRunning() || !HasData()) return;
    Advance(frameTime);
    if (const Place place = FindPlace(); place.later)
        sample_.Lerp(place.later->color, place.earlier->color, place.share);
    // With alpha alone attached, a sample of 0x80112233 and an object color of 0xffaabbcc give
    // 0x80aabbcc. Without either bit, the object is left alone.
    const uint32_t taken = (attachType & AttachAlpha ? 0xff000000 : 0) | (attachType & AttachColor ? 0x00ffffff : 0);
    SpaceObject2D &object = GetNode()->GetObject();
    if (taken) object.SetColor((sample_.value & taken) | (object.GetColor().value & ~taken));
}

const Animation2D::Format &SfxColor::GetFormat() const {
    static constexpr Format format = {"Color", "sfxcolor", "load sfxcolor with not sfxcolor file"};
    return format;
}

void SfxColor::ReadFlags(const utils::XmlDoc &element) {
    attachType = ReadFlagWords(element, "AttachType", kAttachWords, "alpha|color");
}

void SfxColor::WriteFlags(const utils::XmlDoc &element) const {
    element->SetAttributeString("", "AttachType", FlagsToText(kAttachWords, attachType));
}

} // namespace kivo::world2d
