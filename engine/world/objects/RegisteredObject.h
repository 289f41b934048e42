#pragma once

#include "engine/world/space/VisibleObject.h"

namespace kivo::world {

// A visible object of the kind that `Factory`, an ObjectFactory with an Instance(), makes and keeps track of.
template <class I, class Factory>
class RegisteredObject : public VisibleObject<I> {
public:
    void Release() final {
        this->LetGo();
        Factory::Instance().Forget(*this);
        delete this;
    }
    const char *GetTypeName() const final { return Factory::Instance().GetTypeName(); }
    uint32_t GetTypeId() const final { return Factory::kTypeId; }
};

} // namespace kivo::world
