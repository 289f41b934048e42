#include "uikit/label/PixelSnap.h"

#include "uikit/base/Director.h"

namespace cocos2d {

Mat4 PixelSnap::snap(Mat4 transform) {
    constexpr float kStep = 0.1f; // pixels per frame
    const Director &director = *Director::getInstance();
    const Vec2 pixels = director.getPixelsPerPoint();
    const float ownSize = director.getContentScaleFactor();
    float *m = transform.m;
    const Vec2 corner{m[12] * pixels.x, m[13] * pixels.y}, size{m[0] * pixels.x, m[5] * pixels.y};
    const float zoom = std::max(std::round(size.x / ownSize), 1.f) * ownSize; // for fonts with hard pixels
    const bool canBeSharp = size.distance({zoom, zoom}) < 0.001f && std::isfinite(corner.length());
    const bool isNew = std::exchange(_isNew, false);
    _moves = std::exchange(_corner, corner) != corner && (_moves || !isNew);
    const float reach = _moves ? 0 : isNew ? 1 : kStep;
    const auto approach = [&](float &shift, float position) {
        const float wanted = canBeSharp ? findPixel(position) - position : 0;
        shift += std::clamp(wanted - shift, -reach, reach);
    };
    approach(_shift.x, corner.x);
    approach(_shift.y, corner.y);
    m[12] += _shift.x / pixels.x;
    m[13] += _shift.y / pixels.y;
    return transform;
}

} // namespace cocos2d
