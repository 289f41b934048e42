#pragma once

#include <cstdint>

namespace kivo::render {

class IParamTable;

// The kinds of extended techniques. Scripts and files use these values.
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

// What to do if a technique requires more than the device can do.
enum class CapsCheck : int32_t { None, Refuse, Allow };

// An additional way to draw objects, besides their materials, such as an outline or a glow. The renderer owns one
// object of each kind.
class IExtTechnique {
public:
    virtual int32_t GetKind() const = 0;
    virtual const char *GetName() const = 0;        // "<Bloom>"
    virtual const char *GetDescription() const = 0; // "bloom"; in GBK
    virtual bool CheckDeviceCaps() const = 0;
    virtual bool IsPlanarShadow() const = 0;
    // The default values for its objects. Null if it has none.
    virtual IParamTable *GetParamTable() const = 0;

protected:
    virtual ~IExtTechnique() = default;
};

} // namespace kivo::render
