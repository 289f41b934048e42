#include "engine/render/shadow/ShadowMapMgr.h"

#include "engine/render/resource/TextureMgr.h"

namespace kivo::render {

ShadowMapMgr &ShadowMapMgr::Instance() {
    static ShadowMapMgr &manager = *new ShadowMapMgr;
    return manager;
}

ITexture *ShadowMapMgr::GetDefaultTexture() const {
    return TextureMgr::Instance().GetDefaultTexture(0xffffffff, TextureKind::Normal);
}

} // namespace kivo::render
