/*
 * Works on a chain of levels by handing each operation to the levels and combining the answers.
 * Flips, SetPixelFormat and ResizeToPowerOfTwo change the level objects, which other pyramids may
 * share, while Convert, GenerateMipmaps and DropLevels change just the list of this pyramid.
 * SetPixelFormat, ResizeToPowerOfTwo and Convert stop at the first level that fails and leave the
 * earlier ones changed. GenerateMipmaps works on a copy of the list and stores it at the end.
 */
#include "engine/kvimage/Pyramid.h"

#include "engine/kvimage/Cube.h"
#include "engine/kvimage/ImageDDS.h"
#include "engine/kvimage/ImageKTX.h"
#include "engine/kvimage/ImagePVR.h"
#include "engine/kvimage/Surface.h"

namespace kivo::image {

std::shared_ptr<Pyramid> Pyramid::Create(std::shared_ptr<Mipmap> level, bool bottomUp) {
    return Create(std::vector{std::move(level)}, bottomUp);
}

std::shared_ptr<Pyramid> Pyramid::Create(std::vector<std::shared_ptr<Mipmap>> levels, bool bottomUp) {
    return std::shared_ptr<Pyramid>(new Pyramid(std::move(levels), bottomUp));
}

std::shared_ptr<Surface> Pyramid::GetSurface(uint32_t level, uint32_t index) const {
    std::shared_ptr<Mipmap> mipmap = GetLevel(level);
    return mipmap ? mipmap->GetSurface(index) : nullptr;
}

PixelFormat Pyramid::GetPixelFormat() const {
    std::shared_ptr<Mipmap> top = GetLevel(0);
    return top ? top->GetPixelFormat() : PixelFormat();
}

uint32_t Pyramid::GetFullMipCount() const {
    std::shared_ptr<Mipmap> top = GetLevel(0);
    if (!top) return 0;
    // Depth counts for volumes alone: a 4 x 4 x 16 volume has five levels, but an array of sixteen
    // 4 x 4 layers has three.
    return GetMipLevelCount(top->GetWidth(), top->GetHeight(),
                            top->GetType() == ImageShape::Volume ? top->GetDepth() : 1);
}

bool Pyramid::GenerateMipmaps() {
    uint32_t count = GetFullMipCount();
    if (!count) return false;
    std::vector<std::shared_ptr<Mipmap>> levels(levels_);
    // Cuts surplus levels or adds null ones. Level 0 exists here, as the count would be 0
    // otherwise, so each missing level finds a finished one before it.
    levels.resize(count);
    for (uint32_t i = 1; i < count; ++i) {
        if (!levels[i]) levels[i] = levels[i - 1]->CreateNextMip();
        if (!levels[i]) return false;
    }
    levels_ = std::move(levels);
    return true;
}

bool Pyramid::DropLevels(uint32_t count) {
    // With three levels, dropping two leaves one, and dropping three is refused.
    if (count >= levels_.size()) return false;
    levels_.erase(levels_.begin(), levels_.begin() + count);
    return true;
}

std::shared_ptr<Pyramid> Pyramid::ExtractCubeFace(uint32_t face) const {
    std::vector<std::shared_ptr<Mipmap>> faces;
    for (const std::shared_ptr<Mipmap> &level : levels_)
        faces.push_back(level && level->GetType() == ImageShape::Cube ? level->GetSurface(face) : nullptr);
    return Create(std::move(faces), false);
}

bool Pyramid::FlipVertical() {
    bool all = true;
    // The &= does not short-circuit, so the levels after a failed one are still flipped.
    for (const std::shared_ptr<Mipmap> &level : levels_) all &= level && level->FlipVertical();
    if (all) bottomUp_ = !bottomUp_;
    return all;
}

bool Pyramid::FlipHorizontal() {
    bool all = true;
    for (const std::shared_ptr<Mipmap> &level : levels_) all &= level && level->FlipHorizontal();
    return all;
}

bool Pyramid::ResizeToPowerOfTwo() {
    // The check for powers of two comes first because Surface::ResizeToPowerOfTwo returns false
    // when there is nothing to scale.
    for (const std::shared_ptr<Mipmap> &level : levels_)
        if (level && !level->IsPowerOfTwo() && !level->ResizeToPowerOfTwo()) return false;
    return true;
}

bool Pyramid::SetPixelFormat(PixelFormat format) {
    for (const std::shared_ptr<Mipmap> &level : levels_)
        if (!level || !level->SetPixelFormat(format)) return false;
    return true;
}

bool Pyramid::Convert(PixelFormat format) {
    for (std::shared_ptr<Mipmap> &level : levels_) {
        std::shared_ptr<Mipmap> converted = level ? level->CreateConverted(format) : nullptr;
        if (!converted) return false;
        level = std::move(converted);
    }
    return true;
}

std::shared_ptr<Pyramid> Pyramid::CreateConverted(PixelFormat format) const {
    // Both pyramids share the level objects at first. Convert then swaps the pointers in the new
    // list, so this pyramid keeps its levels.
    std::shared_ptr<Pyramid> converted = Create(levels_, bottomUp_);
    return converted->Convert(format) ? converted : nullptr;
}

SharedBytes Pyramid::Save(ImageFileType type, uint32_t &size) const {
    // The default branch relies on this to report 0 when there are no pixels.
    size = 0;
    switch (type) {
    case ImageFileType::DDS:
        return ImageDDS::Save(*this, size);
    case ImageFileType::KTX:
        return ImageKTX::Save(*this, size);
    case ImageFileType::PVR:
        return ImagePVR::Save(*this, size);
    default:
        std::shared_ptr<Surface> top = GetSurface(0);
        return top && top->GetData() ? top->GetData()->Save(type, size) : nullptr;
    }
}

} // namespace kivo::image
