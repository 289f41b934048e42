#include "platform/d3d9/gl/Samplers.h"

#include "platform/d3d9/gl/Driver.h"
#include "platform/d3d9/gl/Image.h"

#include <bit>
#include <utility>

namespace platform::d3d9 {
namespace {

// By the mip filter.
constexpr GLenum kPointFilters[] = {GL_NEAREST, GL_NEAREST_MIPMAP_NEAREST, GL_NEAREST_MIPMAP_LINEAR};
constexpr GLenum kLinearFilters[] = {GL_LINEAR, GL_LINEAR_MIPMAP_NEAREST, GL_LINEAR_MIPMAP_LINEAR};
constexpr GLenum kAddresses[] = {GL_REPEAT, GL_MIRRORED_REPEAT, GL_CLAMP_TO_EDGE, GL_CLAMP_TO_BORDER};

} // namespace

void Samplers::Set(uint32_t unit, D3DSAMPLERSTATETYPE state, uint32_t value) {
    units_[unit].areStatesDue |= std::exchange(units_[unit].states[state], value) != value;
}

void Samplers::Apply(Context &context, std::span<const Program::Texture> read) {
    for (const auto &[number, target] : read) {
        Unit &unit = units_[number];
        if (std::exchange(unit.areStatesDue, false)) SendStates(context.samplers[number], unit);
        Image *image = unit.texture ? &unit.texture->GetImage() : nullptr;
        const GLuint name = image && image->shape.target == target ? image->Prepare(context) : 0;
        if (name == unit.boundName && target == unit.boundTarget) continue;
        context.SelectUnit(number);
        glBindTexture(unit.boundTarget = target, unit.boundName = name);
    }
}

void Samplers::ForgetBindings() {
    for (Unit &unit : units_) unit.boundTarget = 0;
}

void Samplers::SendStates(GLuint sampler, const Unit &unit) {
    const auto &states = unit.states;
    auto send = [sampler](GLenum parameter, GLenum value) { glSamplerParameteri(sampler, parameter, GLint(value)); };
    send(GL_TEXTURE_MIN_FILTER,
         Pick(states[D3DSAMP_MINFILTER] == D3DTEXF_LINEAR ? kLinearFilters : kPointFilters, states[D3DSAMP_MIPFILTER]));
    send(GL_TEXTURE_MAG_FILTER, states[D3DSAMP_MAGFILTER] == D3DTEXF_LINEAR ? GL_LINEAR : GL_NEAREST);
    send(GL_TEXTURE_WRAP_S, Pick(kAddresses, states[D3DSAMP_ADDRESSU]));
    send(GL_TEXTURE_WRAP_T, Pick(kAddresses, states[D3DSAMP_ADDRESSV]));
    send(GL_TEXTURE_WRAP_R, Pick(kAddresses, states[D3DSAMP_ADDRESSW]));
    glSamplerParameterf(sampler, GL_TEXTURE_LOD_BIAS, std::bit_cast<float>(states[D3DSAMP_MIPMAPLODBIAS]));
    glSamplerParameterfv(sampler, GL_TEXTURE_BORDER_COLOR, ToFloats(states[D3DSAMP_BORDERCOLOR]).data());
    if (const uint32_t most = Driver::Get()->maxAnisotropy; most > 1)
        send(GL_TEXTURE_MAX_ANISOTROPY_EXT, std::clamp(states[D3DSAMP_MAXANISOTROPY], 1u, most));
}

} // namespace platform::d3d9
