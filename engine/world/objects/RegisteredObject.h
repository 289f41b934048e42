#pragma once

#include "engine/world/space/VisibleObject.h"

namespace kivo::world {

// Base class of visible objects that a factory keeps track of. `Factory` is an ObjectFactory with an Instance().
template <class I, class Factory>
class RegisteredObject : public VisibleObject<I> {
public:
    void Release() final {
        this->PrepareRelease();
        Factory::Instance().RemoveLive(*this);
        delete this;
    }
    const char *GetTypeName() const final { return Factory::Instance().GetTypeName(); }
    uint32_t GetTypeId() const final { return Factory::kTypeId; }
};

} // namespace kivo::world
