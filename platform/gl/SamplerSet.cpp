#include "platform/gl/SamplerSet.h"

#include <GL/gl.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

namespace platform::gl {
namespace {

// Indexed by the Filter within a mipmap, then by the Filter between mipmaps.
constexpr GLenum kMinFilters[2][3] = {{GL_NEAREST_MIPMAP_NEAREST, GL_NEAREST_MIPMAP_LINEAR, GL_NEAREST},
                                      {GL_LINEAR_MIPMAP_NEAREST, GL_LINEAR_MIPMAP_LINEAR, GL_LINEAR}};
constexpr GLenum kAddresses[] = {GL_CLAMP_TO_EDGE, GL_REPEAT, GL_MIRRORED_REPEAT, GL_CLAMP_TO_BORDER};

constexpr std::pair<SamplerState, GLenum> kDirections[] = {{SamplerState::AddressU, GL_TEXTURE_WRAP_S},
                                                           {SamplerState::AddressV, GL_TEXTURE_WRAP_T},
                                                           {SamplerState::AddressW, GL_TEXTURE_WRAP_R}};

bool Names(GLenum what, const char *part) {
    const auto *text = reinterpret_cast<const char *>(glGetString(what));
    return text && std::strstr(text, part);
}

} // namespace

void SamplerSet::Create(uint32_t unitCount) {
    for (const Unit &unit : units_) glDeleteSamplers(1, &unit.name);
    for (Unit &unit : units_) unit = {.wanted = unit.wanted};
    units_.resize(unitCount);
    for (uint32_t unit = 0; unit < unitCount; ++unit) {
        glGenSamplers(1, &units_[unit].name);
        glBindSampler(unit, units_[unit].name);
    }
    mostAnisotropy_ = 1;
    // The software driver of Mesa 22, which Debian 12 has, takes minutes for anisotropic filtering of surfaces that are
    // seen almost edge-on. Debian 13's driver does not.
    if (Names(GL_RENDERER, "llvmpipe") && Names(GL_VERSION, "Mesa 22.")) return;
    glGetFloatv(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT, &mostAnisotropy_);
    if (mostAnisotropy_ <= 1) glGetError(); // not supported: clear the error
}

void SamplerSet::Send(Unit &unit, SamplerUse use) const {
    const GLuint name = unit.name;
    const bool isNew = !std::exchange(unit.isKnown, true);
    const auto get = [&](SamplerState state) { return unit.wanted[size_t(state)]; };
    const auto hasChanged = [&](SamplerState state) { return isNew || get(state) != unit.sent[size_t(state)]; };
    const auto isLinear = [&](SamplerState state) { return get(state) == uint32_t(Filter::Linear); };

    const bool hasUseChanged = isNew || unit.use != use;
    if (hasUseChanged || hasChanged(SamplerState::MinFilter) || hasChanged(SamplerState::MipFilter)) {
        const uint32_t mipFilter = use.topLevelOnly ? uint32_t(Filter::None) : get(SamplerState::MipFilter);
        glSamplerParameteri(name, GL_TEXTURE_MIN_FILTER,
                            GLint(kMinFilters[isLinear(SamplerState::MinFilter)][std::min(mipFilter, 2u)]));
    }
    if (hasChanged(SamplerState::MagFilter))
        glSamplerParameteri(name, GL_TEXTURE_MAG_FILTER, isLinear(SamplerState::MagFilter) ? GL_LINEAR : GL_NEAREST);
    for (const auto &[state, direction] : kDirections)
        if (hasChanged(state)) glSamplerParameteri(name, direction, GLint(kAddresses[std::min(get(state), 3u)]));
    if (hasChanged(SamplerState::LodBias))
        glSamplerParameterf(name, GL_TEXTURE_LOD_BIAS, std::bit_cast<float>(get(SamplerState::LodBias)));
    if (hasChanged(SamplerState::Anisotropy) && mostAnisotropy_ > 1)
        glSamplerParameterf(name, GL_TEXTURE_MAX_ANISOTROPY_EXT,
                            std::min(float(get(SamplerState::Anisotropy)) + 1, mostAnisotropy_));
    if (hasChanged(SamplerState::BorderColor)) {
        const uint32_t color = get(SamplerState::BorderColor);
        const auto channel = [color](int shift) { return float(color >> shift & 255) / 255; };
        const float channels[] = {channel(16), channel(8), channel(0), channel(24)};
        glSamplerParameterfv(name, GL_TEXTURE_BORDER_COLOR, channels);
    }
    if (isNew) glSamplerParameteri(name, GL_TEXTURE_COMPARE_FUNC, GL_LEQUAL);
    if (hasUseChanged)
        glSamplerParameteri(name, GL_TEXTURE_COMPARE_MODE, use.comparesDepths ? GL_COMPARE_REF_TO_TEXTURE : GL_NONE);
    unit.use = use;
    unit.sent = unit.wanted;
    unit.isDue = false;
}

} // namespace platform::gl
