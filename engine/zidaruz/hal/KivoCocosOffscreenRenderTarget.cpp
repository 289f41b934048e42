#include "engine/zidaruz/hal/KivoCocosOffscreenRenderTarget.h"

#include "engine/rm/ResourceManager.h"
#include "engine/zidaruz/hal/KivoCocosTexture2D.h"

#include <utility>

namespace kivo::zidaruz {

bool KivoCocosOffscreenRenderTarget::setColorTexture(const std::shared_ptr<cocos2d::hal::Texture2D> &texture) {
    auto resource = texture ? static_cast<KivoCocosTexture2D &>(*texture).getResource() : nullptr;
    stale_ |= resource != colorResource_;
    colorResource_ = std::move(resource);
    return true;
}

const std::shared_ptr<rm::KVRenderTarget> &KivoCocosOffscreenRenderTarget::getRenderTarget() {
    if (!std::exchange(stale_, false)) return renderTarget_;
    rm::ResourceManager &resources = rm::ResourceManager::Instance();
    const auto surface = colorResource_ ? resources.CreateTextureSurface(colorResource_, 0, 0) : nullptr;
    return renderTarget_ = surface ? resources.CreateRenderTarget(surface, nullptr, nullptr) : nullptr;
}

} // namespace kivo::zidaruz
