#include "engine/world/label/SimUiObject.h"

#include "engine/render/ID3DDevice.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/world/label/SimUiObjectMgr.h"
#include "engine/world/label/ViewArea.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/scene/IScene.h"

#include <cmath>
#include <limits>

namespace kivo::world {

using math3d::Vector3;

SimUiObjectRegistry &SimUiObjectRegistry::Instance() {
    static auto &registry = *new SimUiObjectRegistry;
    return registry;
}

ISimUiObject *SimUiObjectRegistry::CreateFromTexture(render::ITexture *texture, int32_t depth) {
    auto *panel = new SimUiObject(texture, nullptr, depth);
    Adopt(*panel);
    return panel;
}

ISimUiObject *SimUiObjectRegistry::CreateFromTextureGroup(render::ITextureGroup &group, int32_t depth) {
    auto *panel = new SimUiObject(group.GetTextureAt(0), &group, depth);
    Adopt(*panel);
    return panel;
}

void SimUiObjectRegistry::ReportLeaks() {
    common::LogError("There're %d simple ui objects in the factory!", GetLiveCount());
}

SimUiObject::SimUiObject(render::ITexture *texture, render::ITextureGroup *group, int32_t depth)
    : texture_(render::Hold(texture)), group_(common::Hold(group)), rank_{depth} {}

// --- Parts

int32_t SimUiObject::AddPart(int32_t layer, const Vector2 &position, const Vector2 &size,
                             decltype(SimUiPart::content) content) {
    parts_.insert(std::ranges::upper_bound(parts_, layer, {}, &SimUiPart::layer),
                  {++lastId_, layer, position, size, std::move(content)});
    return lastId_;
}

int32_t SimUiObject::AddImageUi(const char *clipName, const Vector2 &position, int32_t layer) {
    render::ITexture *clip = group_ ? group_->GetClipByName(clipName) : nullptr;
    if (!clip) {
        common::LogError("is not a texture group resource, or texture clip name is not exit, AddImageUi failed");
        return -1;
    }
    render::ITexture &atlas = clip->GetAtlas();
    const auto width = float(atlas.GetSize().width), height = float(atlas.GetSize().height);
    const math3d::Rect uv = clip->GetUVRect();
    return AddPart(layer, position, {float(clip->GetSize().width), float(clip->GetSize().height)},
                   SimUiImage{&atlas, {uv.left * width, uv.top * height, uv.right * width, uv.bottom * height}});
}

int32_t SimUiObject::AddImageUi(const Vector2 &origin, const Vector2 &size, const Vector2 &position, int32_t layer) {
    if (!texture_) return -1;
    return AddPart(layer, position, size,
                   SimUiImage{texture_.get(), {origin.x, origin.y, origin.x + size.x, origin.y + size.y}});
}

int32_t SimUiObject::AddTextUi(std::string text, render::FontPtr font, const Vector2 &position,
                               foundation::Encoding encoding, int32_t layer) {
    if (!font) return -1;
    SimUiText content{std::move(text), std::move(font), encoding};
    const Vector2 size = content.Measure();
    return AddPart(layer, position, size, std::move(content));
}

bool SimUiObject::RemoveUi(int32_t id) {
    return std::erase_if(parts_, [id](const SimUiPart &part) { return part.id == id; }) > 0;
}

SimUiPart *SimUiObject::FindPart(int32_t id) {
    const auto found = std::ranges::find(parts_, id, &SimUiPart::id);
    return found == parts_.end() ? nullptr : &*found;
}

SimUiImage *SimUiObject::FindImage(int32_t id) {
    SimUiPart *part = FindPart(id);
    return part ? std::get_if<SimUiImage>(&part->content) : nullptr;
}

bool SimUiObject::SetUiFillZ(int32_t id, bool on, float factor) {
    return Set(id, &SimUiPart::depthFactor, on ? factor : 0);
}

bool SimUiObject::SetUiTextureFlip(int32_t id, bool x, bool y) {
    SimUiImage *image = FindImage(id);
    if (image) image->flipsX = x, image->flipsY = y;
    return image != nullptr;
}

bool SimUiObject::SetImageUiHorPercent(int32_t id, const Vector2 &range) {
    SimUiImage *image = FindImage(id);
    if (image) image->horizontal = range;
    return image != nullptr;
}

bool SimUiObject::SetImageUiVerPercent(int32_t id, const Vector2 &range) {
    SimUiImage *image = FindImage(id);
    if (image) image->vertical = range;
    return image != nullptr;
}

bool SimUiObject::SetText(int32_t id, std::string text, foundation::Encoding encoding) {
    SimUiPart *part = FindPart(id);
    SimUiText *content = part ? std::get_if<SimUiText>(&part->content) : nullptr;
    if (!content) return false;
    content->text = std::move(text);
    content->encoding = encoding;
    part->size = content->Measure();
    return true;
}

// --- The panel

bool SimUiObject::GetScreenPos(Vector2 &out) const {
    out = screenPosition_;
    return space_ == SimUiSpace::Screen;
}

void SimUiObject::SetDepth(int32_t depth) {
    if (depth == rank_.depth) return;
    if (manager_)
        manager_->Rerank(*this, depth);
    else
        rank_.depth = depth;
}

void SimUiObject::SetAutoScaleRate(float rate, float min, float max) {
    autoScaleRate_ = rate;
    minAutoScale_ = std::max(min, 0.f);
    maxAutoScale_ = max < 0 ? std::numeric_limits<float>::infinity() : max;
}

// --- Drawing

bool SimUiObject::TakeDistance(float distance) {
    if (cullingDistance_ > 0 && distance > cullingDistance_) return false;
    if (!(autoScaleRate_ > 0)) return true;
    if (distance == 0) return false;
    autoScale_ = std::min(std::max(autoScaleRate_ / distance, minAutoScale_), maxAutoScale_);
    return true;
}

bool SimUiObject::UpdateFromNode(SimUiPlacement &placement, const render::Viewport &viewport, bool isScreen) {
    const Vector3 &position = GetSpaceNode()->GetWorldPosition();
    const ICamera *camera = GetSpaceNode()->GetScene()->GetActiveCamera();
    if (!camera || !TakeDistance((position - camera->GetSpaceNode()->GetWorldPosition()).Length())) return false;

    const render::ICameraBase &view = camera->GetRenderCamera();
    const Vector3 inView = view.WorldToCamera(position);
    // If the camera does not affect the panel, its position is in camera space, so it does not move on the screen.
    if (!view.CameraToScreen(isScreen && !IsAffectByCamera() ? position : inView, placement.anchor, viewport))
        return false;
    // Use whole pixels, as for the texts. Otherwise the images would be blurred, and differently after each move.
    placement.anchor = FindAnchorPixel(placement.anchor);
    float zNear = 0, zFar = 0;
    view.GetZRange(zNear, zFar);
    placement.depth = (view.IsOrtho() ? inView.z - zNear : (1 - zNear / inView.z) * zFar) / (zFar - zNear);
    if (!std::isfinite(placement.depth)) placement.depth = 0;
    return true;
}

void SimUiObject::Draw(SimUiBatch &batch, const render::Viewport &viewport, bool isScreen) {
    SimUiPlacement placement{.anchor = screenPosition_,
                             .area = {float(viewport.x), float(viewport.y), float(viewport.x + viewport.width),
                                      float(viewport.y + viewport.height)},
                             .nearest = viewport.minDepth,
                             .farthest = viewport.maxDepth};
    if (space_ == SimUiSpace::World && !UpdateFromNode(placement, viewport, isScreen)) return;
    placement.scale = scale_ * autoScale_;
    for (const SimUiPart &part : parts_)
        if (part.IsInView(placement)) part.Draw(batch, placement);
}

} // namespace kivo::world
