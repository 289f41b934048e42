#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Vector.h"
#include "engine/render/font/IFont.h"
#include "engine/world/space/IVisibleObject.h"

namespace kivo::world {

// Where a panel's anchor is: at the node's position on the screen, or at a fixed position on the screen. Scripts use
// these values.
enum class SimUiSpace : int32_t { World = 0, Screen = 1 };

// A flat panel over the scene. It consists of images from one texture or texture group, and lines of text, which are
// positioned in pixels relative to an anchor. Every object of the type TypeId::kSimUiObject implements this interface.
class ISimUiObject : public IVisibleObject {
public:
    using Vector2 = math3d::Vector2;
    using Color32 = math3d::Color32;

    // --- Parts. Higher layers are on top, and texts are above all images. Ids start at 1 and are never reused; -1 is
    // an error

    virtual int32_t AddImageUi(const char *clip, const Vector2 &position, int32_t layer) = 0;
    // Origin and size are texels.
    virtual int32_t AddImageUi(const Vector2 &origin, const Vector2 &size, const Vector2 &position, int32_t layer) = 0;
    virtual int32_t AddTextUi(std::string text, render::FontPtr font, const Vector2 &position,
                              foundation::Encoding encoding, int32_t layer) = 0;

    // All of these return false if there is no part with that id, or if it is of the wrong kind.
    virtual bool RemoveUi(int32_t id) = 0;
    // The panel's scale applies to the position of an image, but not to that of a text.
    virtual bool SetUiPos(int32_t id, const Vector2 &position) = 0;
    // Which point of the part is at its position, as a fraction of its size from the top left.
    virtual bool SetUiAlign(int32_t id, const Vector2 &align) = 0;
    virtual bool SetUiSize(int32_t id, const Vector2 &size) = 0;
    virtual bool GetUiSize(int32_t id, Vector2 &out) const = 0;
    virtual bool SetUiScale(int32_t id, const Vector2 &scale) = 0;
    virtual bool GetUiScale(int32_t id, Vector2 &out) const = 0;
    // Radians, clockwise. A rotated text is not drawn.
    virtual bool SetUiRotateZ(int32_t id, float angle) = 0;
    virtual bool GetUiRotateZ(int32_t id, float &out) const = 0;
    virtual bool SetUiColor(int32_t id, Color32 color) = 0;
    virtual bool GetUiColor(int32_t id, Color32 &out) const = 0;
    // Below 255, an image is drawn in grayscale.
    virtual bool SetUiSaturate(int32_t id, int32_t value) = 0;
    // If it is on, the part gets the anchor's depth times `factor`, so that the scene can hide it.
    virtual bool SetUiFillZ(int32_t id, bool on, float factor) = 0;
    virtual bool SetUiTextureFlip(int32_t id, bool x, bool y) = 0;
    // The part of an image that is visible, from 0 to 1. A rotated image is not cropped: that part is stretched to the
    // full size.
    virtual bool SetImageUiHorPercent(int32_t id, const Vector2 &range) = 0;
    virtual bool SetImageUiVerPercent(int32_t id, const Vector2 &range) = 0;
    // Also sets the size of the part to that of the text.
    virtual bool SetText(int32_t id, std::string text, foundation::Encoding encoding) = 0;

    // --- The panel

    virtual void SetScale(const Vector2 &scale) = 0;
    virtual const Vector2 &GetScale() const = 0;
    virtual void SetSpaceType(SimUiSpace space) = 0;
    virtual SimUiSpace GetSpaceType() const = 0;
    virtual void SetScreenPos(const Vector2 &position) = 0;
    // Always sets `out`. True if the panel is in screen space.
    virtual bool GetScreenPos(Vector2 &out) const = 0;
    // Panels with greater depths are on top.
    virtual void SetDepth(int32_t depth) = 0;
    virtual int32_t GetDepth() const = 0;
    // In world space, the panel is not drawn if it is farther than this from the camera. 0 means no limit.
    virtual void SetCullingDist(float distance) = 0;
    // In world space, the panel is scaled by `rate` divided by its distance, between `min` and `max`. A negative limit
    // is ignored. If `rate` is not above 0, the scale stays as it is.
    virtual void SetAutoScaleRate(float rate, float min, float max) = 0;
};

} // namespace kivo::world
