#include "uikit/base/Utils.h"

#include "uikit/base/Director.h"
#include "uikit/render/IRenderer.h"
#include "uikit/render/RenderCommand.h"

#include <cfloat>

namespace cocos2d::utils {

hal::BlendFactor toHalBlendFactor(int glFactor) {
    // OpenGL and the enumeration have these factors in the same order.
    constexpr int kGLZero = 0, kGLSourceColor = 0x300, kGLSourceAlphaSaturate = 0x308;
    if (glFactor >= kGLSourceColor && glFactor <= kGLSourceAlphaSaturate)
        return hal::BlendFactor(int(hal::BlendFactor::SRC_COLOR) + glFactor - kGLSourceColor);
    return glFactor == kGLZero ? hal::BlendFactor::ZERO : hal::BlendFactor::ONE;
}

void captureScreen(const std::function<void(bool, const std::string &)> &, const std::string &) {
    static CustomCommand command;
    command.init(FLT_MAX);
    Director::getInstance()->getRenderer()->addCommand(&command);
}

} // namespace cocos2d::utils
