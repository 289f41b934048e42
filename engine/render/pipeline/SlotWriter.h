#pragma once

#include "engine/math3d/Color.h"
#include "engine/render/effect/EffectTechnique.h"

namespace kivo::render {

// Writes values into the parameters of a technique by their semantics:
//
//     SlotWriter write(technique);
//     write(Ambient, environment.ambient);
//     if (write.Wants(InverseWorld)) write(InverseWorld, Inverted(world));
class SlotWriter {
public:
    using Four = std::array<float, 4>;

    explicit SlotWriter(EffectTechnique &technique) : technique_(technique) {}

    bool Wants(auto... semantics) const { return (technique_.GetSlot(semantics) || ...); }

    template <class Value>
    requires(!std::is_pointer_v<Value>) void operator()(ShaderSemantic semantic, const Value &value) const {
        const fx::Param *slot = technique_.GetSlot(semantic);
        if (!slot) return;
        if (slot->GetSize() >= sizeof value) // copying a constant size is fast
            std::memcpy(slot->GetData().get(), &value, sizeof value);
        else
            technique_.SetSlotValue(semantic, &value, sizeof value);
    }
    // Null unbinds.
    void operator()(ShaderSemantic semantic, ITexture *texture) const {
        if (Wants(semantic)) technique_.SetSemanticTexture(semantic, texture);
    }

private:
    EffectTechnique &technique_;
};

} // namespace kivo::render
