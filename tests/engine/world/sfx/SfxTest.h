#pragma once

#include "tests/support/world/SfxStage.h"
#include "tests/support/world/WorldFixture.h"

namespace kivo::tests {

inline SfxElement Dummy(std::string name, float start, float lifeSpan, XmlAttributes fields = {},
                        SfxElements children = {}) {
    fields.insert({{"FxStartTime", start}, {"FxLifeSpan", lifeSpan}});
    return SfxRecord("Dummy", std::move(name), std::move(fields), std::move(children));
}

// Returns the state of the effect, and the states of its sub-effects, as digits: "1:013".
inline std::string StatesOf(const world::ISfxBase &effect) {
    std::string states = std::to_string(int(effect.GetState())) + ':';
    for (int i = 0; i < effect.GetSubSfxCount(); ++i) states += std::to_string(int(effect.GetSubSfxState(i)));
    return states;
}

inline world::ISpaceNode &NodeOf(const world::ISfxBase &effect, const char *subEffect) {
    return *effect.GetSubSfxByName(subEffect)->GetSpaceNode();
}

} // namespace kivo::tests
