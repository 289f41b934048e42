#pragma once

#include "platform/d3d9/Resources.h"
#include "platform/d3d9/gl/Program.h"

namespace platform::d3d9 {

// The textures and sampler states of all units. A draw looks only at the units that its shaders read. Hot path.
class Samplers {
public:
    void SetTexture(uint32_t unit, const Ref<IDirect3DBaseTexture9> &texture) { units_[unit].texture = texture; }
    void Set(uint32_t unit, D3DSAMPLERSTATETYPE state, uint32_t value);

    void Apply(Context &context, std::span<const Program::Texture> read);
    // Call after textures were deleted, because OpenGL may use their names again.
    void InvalidateBindings();

private:
    static constexpr gl::SamplerStates kFirstStates = [] {
        gl::SamplerStates states{};
        states[D3DSAMP_MIPFILTER] = uint32_t(gl::Filter::None);
        for (const auto direction : {D3DSAMP_ADDRESSU, D3DSAMP_ADDRESSV, D3DSAMP_ADDRESSW})
            states[direction] = uint32_t(gl::Address::Repeat);
        return states;
    }();

    struct Unit {
        Ref<IDirect3DBaseTexture9> texture;
        GLenum boundTarget = 0; // 0: unknown
        GLuint boundName = 0;
        bool areStatesDue = true;
        gl::SamplerStates states = kFirstStates;
    };

    std::array<Unit, kSamplerCount> units_;
};

} // namespace platform::d3d9
