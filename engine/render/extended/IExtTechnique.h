#pragma once

#include <cstdint>

namespace kivo::render {

class IParamTable;

// The kinds of extended techniques. Scripts and files know the numbers.
namespace ext {
enum Kind : int32_t {
    Glow = 1,
    Halo = 2,
    Outline = 3,
    Emphasize = 4,
    XRay = 5,
    ShadowOnPlane = 7,
    ShadowOnPlaneShader = 8,
    Bloom = 12,
    Reflect = 13,
    SimpleWater = 14,
    AdvancedWater = 15,
    VolumeFog = 18,
    SmoothOutline = 19,
};
} // namespace ext

// What becomes of a request for a technique that asks more than the device can do.
enum class CapsCheck : int32_t { None, Refuse, Allow };

// A way of drawing objects once more, beside their materials: an outline, a glow. One object a kind, the renderer's.
class IExtTechnique {
public:
    virtual int32_t GetKind() const = 0;
    virtual const char *GetName() const = 0;        // "<Bloom>"
    virtual const char *GetDescription() const = 0; // "bloom"; in GBK
    virtual bool CheckDeviceCaps() const = 0;
    virtual bool IsPlanarShadow() const = 0;
    // The values that its objects begin with; null when it has none.
    virtual IParamTable *GetParamTable() const = 0;

protected:
    virtual ~IExtTechnique() = default;
};

} // namespace kivo::render
