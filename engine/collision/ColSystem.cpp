/*
 * Creates collision objects and scenes, and steps all scenes together on the physics thread. In
 * each frame, StartSimulation gives the scenes their time and requests a step, SimulateScenes runs
 * it on the thread, and WaitSimulation waits and lets each scene finish on the calling side. The
 * thread reads scenes_ during a step, so whatever changes that list must call WaitForStep first.
 * The functions that create shapes check the sizes before Bullet sees them.
 */
#include "engine/collision/ColSystem.h"

#include "engine/collision/objects/ColMesh.h"
#include "engine/collision/objects/ColSurface.h"
#include "engine/collision/ragdoll/Ragdoll.h"
#include "engine/collision/scene/SceneCol.h"
#include "engine/collision/vehicle/BulletVehicle.h"
#include "engine/common/log/LogPrint.h"
#include "engine/utils/xml/XmlDoc.h"

#include <btBulletCollisionCommon.h>

namespace kivo::collision {

using common::LogError;

namespace {

constexpr int kPoolSize = 256; // elements; further ones are allocated on the heap

// Zero passes. NaN is refused, because its comparison with 0 is false.
bool AreSizes(auto... sizes) { return ((sizes >= 0 && IsWithinLimits(sizes)) && ...); }

IColObject *Refuse(const char *warning) {
    common::LogWarning("%s", warning);
    return nullptr;
}

// Bullet subtracts the margin from the size of a shape, and a shape thinner than its margin would let balls through. So
// the margin is at most half of `minHalf`.
IColObject *WithDefaultMargin(std::unique_ptr<btConvexShape> shape, float minHalf) {
    // With a default margin of 1, a box with the half sizes 4, 1 and 3 gets min(1, 0.5) = 0.5.
    shape->setMargin(std::min<float>(GetColSystem().GetDefaults().margin, minHalf / 2));
    return new ColObject(std::move(shape));
}

} // namespace

ColSystem &GetColSystem() {
    // Never deleted, so the destructor does not run at exit. The thread and the scenes must be
    // ended by Prerelease and Release.
    static ColSystem &system = *new ColSystem;
    return system;
}

ColSystem::ColSystem() : thread_([this] { SimulateScenes(); }) {}
// Defined here because the header only declares btCollisionConfiguration, and unique_ptr needs the
// complete type to delete it.
ColSystem::~ColSystem() = default;

void ColSystem::Prerelease() {
    thread_.Stop();
    for (SceneCol *scene : scenes_) scene->DestroyDebugDrawer();
}

void ColSystem::Release() {
    thread_.Stop();
    // Counted before the remaining scenes are released, so objects that are still in a scene are
    // reported, too.
    if (ColObject::GetLiveCount() != 0) LogError("ColObject memory leaks!");
    while (!scenes_.empty()) scenes_.front()->Release();
    // Must outlive the scenes, which get a reference to it from GetConfiguration.
    configuration_.reset();
}

// --- Scenes

btCollisionConfiguration &ColSystem::GetConfiguration() {
    if (!configuration_) {
        btDefaultCollisionConstructionInfo info;
        info.m_defaultMaxPersistentManifoldPoolSize = info.m_defaultMaxCollisionAlgorithmPoolSize = kPoolSize;
        configuration_ = std::make_unique<btDefaultCollisionConfiguration>(info);
    }
    return *configuration_;
}

ISceneCol *ColSystem::CreateSceneCol() {
    // Adding a scene can move the vector's memory while the thread is iterating over it.
    WaitForStep();
    return scenes_.emplace_back(new SceneCol);
}

// Only takes the scene off the list, and returns false if it was not there. Release loops until
// the list is empty, so it relies on this removal.
bool ColSystem::RemoveSceneCol(SceneCol &scene) {
    WaitForStep();
    return std::erase(scenes_, &scene);
}

void ColSystem::StartSimulation(float seconds) {
    if (!thread_.IsRunning() || !AreSizes(seconds)) return;
    // Time is added even if the previous step is still pending, so that a later step can make up
    // for it.
    for (SceneCol *scene : scenes_) scene->AdvanceTime(seconds);
    if (thread_.IsPending()) return;
    bool isAnyDue = false;
    // Uses |= because || would skip BeginStep for the scenes after the first one that is due.
    for (SceneCol *scene : scenes_) isAnyDue |= scene->BeginStep();
    if (isAnyDue) thread_.Request();
}

void ColSystem::SimulateScenes() {
    for (SceneCol *scene : scenes_) scene->Step();
}

void ColSystem::WaitSimulation() {
    WaitForStep();
    // Uses an index and reads the size again each time, so the loop stays valid if FinishStep
    // leads to a change of the list.
    for (size_t i = 0; i < scenes_.size(); ++i) scenes_[i]->FinishStep();
}

// --- Objects

IColObject *ColSystem::CreateSphere(float radius) {
    if (!AreSizes(radius)) return Refuse("Create sphere with nagetive size! No sphere created!");
    // Needs no default margin, because Bullet treats the whole radius of a sphere as its margin.
    return new ColObject(std::make_unique<btSphereShape>(radius));
}

IColObject *ColSystem::CreateBox(const Vector3 &half) {
    if (!AreSizes(half.x, half.y, half.z)) return Refuse("CreateBox with nagetive size! No box created!");
    return WithDefaultMargin(std::make_unique<btBoxShape>(Unconverted(half)), std::min({half.x, half.y, half.z}));
}

IColObject *ColSystem::CreateCapsule(float radius, float height) {
    if (!AreSizes(radius, height)) return Refuse("CreateCapsule with nagetive size! No capsule created!");
    // The radius is the smallest half size, even if `height` is 0. A radius of 0.5 and a height of
    // 1 give a total height of 2.
    return WithDefaultMargin(std::make_unique<btCapsuleShape>(radius, height), radius);
}

IColObject *ColSystem::CreateCylinder(float halfHeight, float radius) {
    // Unlike the other shapes, a cylinder must not have a size of 0.
    if (!AreSizes(halfHeight, radius) || halfHeight == 0 || radius == 0)
        return Refuse("Create cylinder with nagetive size! No cylinder created!");
    return WithDefaultMargin(std::make_unique<btCylinderShape>(btVector3(radius, halfHeight, radius)),
                             std::min(radius, halfHeight));
}

IColMesh *ColSystem::CreateColMesh() { return new ColMesh(std::make_shared<ColMeshData>(), ColMesh::kFriction); }

IColObject *ColSystem::CreateSurface(std::shared_ptr<const IColSurface> surface) {
    const AABB bounds = surface->GetBounds();
    // `surface` must not be null. Its bounds are read before the pointer is moved into the object.
    if (!AreWithinLimits(bounds.min, bounds.max))
        return Refuse("CreateSurface with a place that cannot be! None created!");
    return new ColSurface(std::move(surface));
}

void ColSystem::SetDefaultGroupAndFilter(uint16_t group, uint16_t mask, uint32_t triangleColor) {
    defaults_.group = group;
    defaults_.mask = mask;
    defaults_.triangleColor = triangleColor;
}

void ColSystem::SetDefaultMargin(float margin) {
    if (IsWithinLimits(margin)) defaults_.margin = margin;
}

// --- Physics of models

IRagdollConstructInfo *ColSystem::CreateRagdollConstructInfo(const utils::XmlDoc &element) {
    return RagdollConstructInfo::Read(element).release();
}

IRagdoll *ColSystem::CreateRagdoll(world::IModel *model, const IRagdollConstructInfo *info) {
    // The cast requires an info that came from CreateRagdollConstructInfo.
    return model && info ? Ragdoll::Create(*model, *static_cast<const RagdollConstructInfo *>(info)) : nullptr;
}

IRagdoll *ColSystem::CreateRagdoll(world::IModel *model, const utils::XmlDoc &element) {
    // The info is temporary and is destroyed when the call has returned. If Read returns null, so
    // does the other overload.
    if (model && element) return CreateRagdoll(model, RagdollConstructInfo::Read(element).get());
    LogError("CreateRagdoll() failed! invalid parameters!");
    return nullptr;
}

IVehicle *ColSystem::CreateVehicle(world::IModel *model, const utils::XmlDoc &element) {
    if (model) return BulletVehicle::Create(*model, element);
    LogError("CreateVehicle() failed! invalid parameters!");
    return nullptr;
}

} // namespace kivo::collision
