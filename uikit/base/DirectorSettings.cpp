#include "uikit/base/DirectorSettings.h"

#include "uikit/base/Director.h"
#include "uikit/texture/Texture2D.h"

namespace cocos2d {

void applySettings(Director &director, const ValueMap &values) {
    if (const double fps = findValue(values, "cocos2d.x.fps").asDouble(); fps > 0)
        director.setAnimationInterval(1 / fps);
    if (const Value &display = findValue(values, "cocos2d.x.display_fps"); !display.isNull())
        director.setDisplayStats(display.asBool());

    using enum Texture2D::PixelFormat;
    if (const std::string format = findValue(values, "cocos2d.x.texture.pixel_format_for_png").asString();
        !format.empty())
        Texture2D::setDefaultAlphaPixelFormat(format == "rgba4444"   ? RGBA4444
                                              : format == "rgba5551" ? RGB5A1
                                                                     : RGBA8888);

    using enum Director::Projection;
    if (const std::string projection = findValue(values, "cocos2d.x.gl.projection").asString(); !projection.empty())
        director.setProjection(projection == "2d" ? _2D : projection == "custom" ? CUSTOM : _3D);
}

} // namespace cocos2d
