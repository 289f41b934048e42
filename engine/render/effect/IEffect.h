#pragma once

#include "engine/common/memory/Held.h"

#include <cstdint>
#include <memory>
#include <string_view>

namespace kivo::fx {
class Effect;
}

namespace kivo::render {

// An effect file, compiled for one set of macros. Shared by all who request this combination. Any thread may release
// it.
class IEffect {
public:
    virtual void Release() = 0;

    // The annotation "SasEffectDescription" of the parameter "GlobalParameter". These functions return null if there is
    // no text.
    virtual const char *GetDescription() const = 0;
    // Techniques are counted from 0 here.
    virtual uint32_t GetTechniqueCount() const = 0;
    virtual const char *GetTechniqueName(uint32_t index) const = 0;
    virtual const char *GetTechniqueAnnotation(uint32_t index, std::string_view name) const = 0;
    // Empty once the renderer has been released.
    virtual const std::shared_ptr<fx::Effect> &GetFxEffect() const = 0;

protected:
    ~IEffect() = default;
};

using EffectPtr = common::Held<IEffect>;

} // namespace kivo::render
