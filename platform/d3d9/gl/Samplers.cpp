/*
 * Remembers a texture and translated sampler states for each unit, and sends them for the units
 * that a program reads. Changes to other units stay pending until a program reads them. Bindings
 * are compared with the last ones sent, so other code that binds textures must keep these records
 * valid.
 */
#include "platform/d3d9/gl/Samplers.h"

#include "platform/d3d9/gl/Image.h"

#include <algorithm>
#include <utility>

namespace platform::d3d9 {
namespace {

constexpr gl::Filter kFilters[] = {gl::Filter::None, gl::Filter::Nearest, gl::Filter::Linear};
constexpr gl::Address kAddresses[] = {gl::Address::Repeat, gl::Address::Mirror, gl::Address::Clamp,
                                      gl::Address::Border};

// Translates the value of a state into that of a sampler. Unknown values count as the last one.
uint32_t Translate(D3DSAMPLERSTATETYPE state, uint32_t value) {
    if (state <= D3DSAMP_MIPFILTER) return uint32_t(kFilters[std::min(value, 2u)]);
    if (state >= D3DSAMP_ADDRESSU && state <= D3DSAMP_ADDRESSW) return uint32_t(kAddresses[std::min(value, 3u)]);
    // Stored as the excess over 1, so 16 becomes 15, and both 0 and 1 become 0.
    return state == D3DSAMP_MAXANISOTROPY && value ? value - 1 : value;
}

} // namespace

void Samplers::Set(uint32_t unit, D3DSAMPLERSTATETYPE state, uint32_t value) {
    value = Translate(state, value);
    // Compares translated values, so two inputs with the same meaning cause no update. The |=
    // keeps an earlier change pending.
    units_[unit].areStatesDue |= std::exchange(units_[unit].states[state], value) != value;
}

void Samplers::Apply(Context &context, std::span<const Program::Texture> read) {
    for (const auto &[number, target] : read) {
        Unit &unit = units_[number];
        if (std::exchange(unit.areStatesDue, false)) context.samplers.Set(number, unit.states);
        context.samplers.Apply(number);
        Image *image = unit.texture ? &unit.texture->GetImage() : nullptr;
        // A texture of another kind than the shader declares, such as a cube for a 2D sampler,
        // counts as no texture.
        const GLuint name = image && image->shape.target == target ? image->Prepare(context) : 0;
        if (name == unit.boundName && target == unit.boundTarget) continue;
        context.SelectUnit(number);
        glBindTexture(unit.boundTarget = target, unit.boundName = name);
    }
}

void Samplers::InvalidateBindings() {
    // No texture has the target 0, so the next `Apply` binds again even if the name is equal.
    for (Unit &unit : units_) unit.boundTarget = 0;
}

} // namespace platform::d3d9
