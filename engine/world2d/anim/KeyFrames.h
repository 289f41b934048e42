#pragma once

#include "engine/math3d/Color.h"
#include "engine/world2d/tree/Transform2D.h"

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world2d {

// Times are in milliseconds. Read keeps the values that the element does not contain.

struct TrackKeyFrame {
    float time = 0;
    Transform2D transform;

    bool IsFinite() const;
    void Read(const utils::XmlDoc &element);
    // Does not write the shear.
    void Write(const utils::XmlDoc &element) const;
};

struct ColorKeyFrame {
    float time = 0;
    math3d::Color32 color;

    bool IsFinite() const;
    void Read(const utils::XmlDoc &element);
    void Write(const utils::XmlDoc &element) const;
};

} // namespace kivo::world2d
