#include "engine/physics2d/box/PhySys2D.h"

#include "engine/common/log/LogPrint.h"
#include "engine/physics2d/box/PhyObject2D.h"
#include "engine/physics2d/box/PhyScene2D.h"

namespace kivo::physics2d {

IColSys2D &GetSystem() {
    static PhySys2D system;
    return system;
}

IPhyScene2D *PhySys2D::CreateScene() { return scenes_.emplace_back(std::make_shared<PhyScene2D>(*this)).get(); }

void PhySys2D::RemoveScene(const PhyScene2D &scene) {
    std::erase_if(scenes_, [&](const auto &held) { return held.get() == &scene; });
}

uint32_t PhySys2D::NewId() {
    if (!freeIds_.empty()) {
        const uint32_t id = freeIds_.back();
        freeIds_.pop_back();
        return id;
    }
    if (nextId_ == UINT32_MAX) common::LogError("Object number reaches limit %d", -1);
    return nextId_++;
}

IPhyObject2D *PhySys2D::Create(ShapePtr shape) {
    if (!shape) return nullptr;
    const uint32_t id = NewId();
    return (objects_[id] = std::make_shared<PhyObject2D>(*this, id, std::move(shape))).get();
}

void PhySys2D::DestroyObject(const PhyObject2D &object) {
    freeIds_.push_back(object.GetId());
    objects_.erase(freeIds_.back());
}

} // namespace kivo::physics2d
