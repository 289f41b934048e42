/*
 * Applies image operations to six faces in one of two ways. Downsampling and conversion first
 * build a complete new set, so a failure leaves the cube as it was. Flips, resizing and format
 * changes work on the faces in place, so after a failure some faces may be changed and others not.
 * Size and format come from the first face alone.
 */
#include "engine/kvimage/Cube.h"

#include "engine/kvimage/ImageLog.h"
#include "engine/kvimage/Surface.h"

#include <algorithm>

namespace kivo::image {

namespace {

// Applies `change` to each face. If it fails for one, all returned faces are null.
template <class Change>
Cube::Faces ChangeAll(const Cube::Faces &faces, Change change) {
    Cube::Faces changed;
    for (size_t i = 0; i < faces.size(); ++i) {
        // The cast is unchecked, so `change` must return a Surface or null.
        changed[i] = std::static_pointer_cast<Surface>(change(*faces[i]));
        if (!changed[i]) return {};
    }
    return changed;
}

// Continues if a face fails.
template <class Operation>
bool ForAll(const Cube::Faces &faces, Operation operation) {
    bool all = true;
    // `&=` evaluates its right side even when `all` is already false; `&&` would skip the
    // remaining faces.
    for (const std::shared_ptr<Surface> &face : faces) all &= operation(*face);
    return all;
}

} // namespace

std::shared_ptr<Cube> Cube::Create(Faces faces) {
    // The other methods dereference faces without a check, so no null may get past here.
    if (std::find(faces.begin(), faces.end(), nullptr) == faces.end())
        return std::shared_ptr<Cube>(new Cube(std::move(faces)));
    ImageLogError("Cube must be created with six non-null surface");
    return nullptr;
}

PixelFormat Cube::GetPixelFormat() const { return faces_[0]->GetPixelFormat(); }
uint32_t Cube::GetWidth() const { return faces_[0]->GetWidth(); }
uint32_t Cube::GetHeight() const { return faces_[0]->GetHeight(); }

bool Cube::Downsample() {
    Faces smaller = ChangeAll(faces_, [](const Surface &face) { return face.CreateNextMip(); });
    // Either all faces are set or none, so the first one stands for all.
    if (!smaller[0]) return false;
    // Replaces the pointers, not the pixels: a face fetched earlier keeps its old size and no
    // longer belongs to the cube.
    faces_ = std::move(smaller);
    return true;
}

std::shared_ptr<Mipmap> Cube::CreateNextMip() const {
    Faces smaller = ChangeAll(faces_, [](const Surface &face) { return face.CreateNextMip(); });
    return smaller[0] ? Create(std::move(smaller)) : nullptr;
}

std::shared_ptr<Mipmap> Cube::CreateConverted(PixelFormat format) const {
    Faces converted = ChangeAll(faces_, [format](const Surface &face) { return face.CreateConverted(format); });
    return converted[0] ? Create(std::move(converted)) : nullptr;
}

bool Cube::ResizeToPowerOfTwo() {
    return ForAll(faces_, [](Surface &face) { return face.ResizeToPowerOfTwo(); });
}
bool Cube::FlipVertical() {
    return ForAll(faces_, [](Surface &face) { return face.FlipVertical(); });
}
bool Cube::FlipHorizontal() {
    return ForAll(faces_, [](Surface &face) { return face.FlipHorizontal(); });
}
bool Cube::SetPixelFormat(PixelFormat format) {
    return ForAll(faces_, [format](Surface &face) { return face.SetPixelFormat(format); });
}

} // namespace kivo::image
