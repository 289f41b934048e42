#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Vector.h"
#include "engine/render/font/IFont.h"
#include "engine/world/space/IVisibleObject.h"

namespace kivo::world {

// Where a panel's anchor is: at its node's place on the screen, or at a place of its own. Scripts know the numbers.
enum class SimUiSpace : int32_t { World = 0, Screen = 1 };

// A flat panel over the scene: rectangles of one texture or texture group, and lines of text, laid out in pixels round
// an anchor. Every object of the type TypeId::kSimUiObject is one.
class ISimUiObject : public IVisibleObject {
public:
    using Vector2 = math3d::Vector2;
    using Color32 = math3d::Color32;

    // --- Parts. Higher layers lie on top, and texts on all images. Ids count from 1 and never return; -1 is a refusal

    virtual int32_t AddImageUi(const char *clip, const Vector2 &position, int32_t layer) = 0;
    // Origin and size are texels.
    virtual int32_t AddImageUi(const Vector2 &origin, const Vector2 &size, const Vector2 &position, int32_t layer) = 0;
    virtual int32_t AddTextUi(std::string text, render::FontPtr font, const Vector2 &position,
                              foundation::Encoding encoding, int32_t layer) = 0;

    // All of these are false for an id that no part has, or none of the kind that they are for.
    virtual bool RemoveUi(int32_t id) = 0;
    // The panel's scale moves an image, but not a text.
    virtual bool SetUiPos(int32_t id, const Vector2 &position) = 0;
    // Which point of the part lies there, in shares of its size from its top left.
    virtual bool SetUiAlign(int32_t id, const Vector2 &align) = 0;
    virtual bool SetUiSize(int32_t id, const Vector2 &size) = 0;
    virtual bool GetUiSize(int32_t id, Vector2 &out) const = 0;
    virtual bool SetUiScale(int32_t id, const Vector2 &scale) = 0;
    virtual bool GetUiScale(int32_t id, Vector2 &out) const = 0;
    // Radians, clockwise. A text that is turned is not drawn.
    virtual bool SetUiRotateZ(int32_t id, float angle) = 0;
    virtual bool GetUiRotateZ(int32_t id, float &out) const = 0;
    virtual bool SetUiColor(int32_t id, Color32 color) = 0;
    virtual bool GetUiColor(int32_t id, Color32 &out) const = 0;
    // Below 255 an image is grey.
    virtual bool SetUiSaturate(int32_t id, int32_t value) = 0;
    // On: it has the anchor's depth times the factor, and so the scene can hide it.
    virtual bool SetUiFillZ(int32_t id, bool on, float factor) = 0;
    virtual bool SetUiTextureFlip(int32_t id, bool x, bool y) = 0;
    // From which share of an image to which it is shown. One that is turned is stretched instead of cropped.
    virtual bool SetImageUiHorPercent(int32_t id, const Vector2 &range) = 0;
    virtual bool SetImageUiVerPercent(int32_t id, const Vector2 &range) = 0;
    // Gives the part the text's size.
    virtual bool SetText(int32_t id, std::string text, foundation::Encoding encoding) = 0;

    // --- The panel

    virtual void SetScale(const Vector2 &scale) = 0;
    virtual const Vector2 &GetScale() const = 0;
    virtual void SetSpaceType(SimUiSpace space) = 0;
    virtual SimUiSpace GetSpaceType() const = 0;
    virtual void SetScreenPos(const Vector2 &position) = 0;
    // Always writes; true on the screen.
    virtual bool GetScreenPos(Vector2 &out) const = 0;
    // Greater depths lie on top.
    virtual void SetDepth(int32_t depth) = 0;
    virtual int32_t GetDepth() const = 0;
    // In the world, it is not drawn when it is farther from the camera; 0: always.
    virtual void SetCullingDist(float distance) = 0;
    // In the world, it is scaled by the rate over its distance, within the limits. A limit below 0 is none, and a rate
    // that is not above 0 leaves the scale where it is.
    virtual void SetAutoScaleRate(float rate, float min, float max) = 0;
};

} // namespace kivo::world
