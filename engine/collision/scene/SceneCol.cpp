#include "engine/collision/scene/SceneCol.h"

#include "engine/collision/ColSystem.h"
#include "engine/collision/objects/ColObject.h"
#include "engine/collision/scene/ColDebugDraw.h"
#include "engine/collision/scene/Substep.h"
#include "engine/common/log/LogPrint.h"

namespace kivo::collision {

namespace {

constexpr float kMaxUpdate = 1e6f; // so that the number of substeps fits into an int
constexpr char kSimulating[] = "Physics is simulating!";

} // namespace

// Objects that have left the scene, with their script wrappers. The destructor may run script code, which may release
// the scene.
class SceneCol::Departed {
public:
    Departed() = default;
    Departed(Departed &&) = default;
    ~Departed() {
        for (const auto &[object, wrapper] : entries_) {
            object->Release();
            python::ScriptLink::Drop(wrapper);
        }
    }

    void Take(ColObject &object, PhysicsWorld &world) {
        world.removeRigidBody(&object);
        entries_.emplace_back(&object, object.OnRemoveFromScene());
    }

private:
    std::vector<std::pair<ColObject *, _object *>> entries_;
};

// --- Life cycle

SceneCol::SceneCol() : world_(GetColSystem().GetConfiguration()) {
    const auto afterSubstep = [](btDynamicsWorld *world, btScalar) {
        static_cast<PhysicsActors *>(world->getWorldUserInfo())->AfterSubstep(*world->getDispatcher());
    };
    world_.setInternalTickCallback(afterSubstep, &actors_);
}
SceneCol::~SceneCol() = default;

void SceneCol::Release() {
    if (!GetColSystem().RemoveSceneCol(*this)) return;
    _object *wrapper = link_.Unretain();
    link_.Detach();
    commands_.BeginStep();
    commands_.Run(*this, 0);
    actors_.RemoveAll();
    DestroyDebugDrawer();
    const Departed departed = TakeAllObjects();
    delete this;
    python::ScriptLink::Drop(wrapper);
}

void SceneCol::VisitScripts(python::Visitor &visit) const {
    for (ColObject *object : objects_) object->GetScriptLink().ShowRetained(visit);
}

bool SceneCol::Claim(const char *error) const {
    if (isSimulating_) {
        common::LogError("%s", error);
        return false;
    }
    GetColSystem().WaitForStep();
    return true;
}

void SceneCol::SetGravity(const Vector3 &gravity) {
    GetColSystem().WaitForStep();
    if (IsWithinLimits(gravity)) world_.setGravity(ToPhysics(gravity));
}

// --- Objects

bool SceneCol::AddColObject(IColObject *added) {
    auto *object = static_cast<ColObject *>(added);
    if (!object || !Claim(kSimulating)) return false;
    if (!object->getCollisionShape()) {
        common::LogError("collision object has no shape!");
        return false;
    }
    if (object->GetSceneCol()) return false;
    world_.addRigidBody(object);
    objects_.push_back(object);
    object->AddRef();
    object->OnAddToScene(*this);
    return true;
}

bool SceneCol::RemoveColObject(IColObject *removed) {
    auto *object = static_cast<ColObject *>(removed);
    if (!object || !Claim(kSimulating) || object->GetSceneCol() != this) return false;
    Departed departed;
    std::erase(objects_, object);
    departed.Take(*object, world_);
    return true;
}

void SceneCol::MoveWithScene(const Vector3 &offset) {
    if (!IsWithinLimits(offset)) return;
    GetColSystem().WaitForStep();
    world_.MoveAll(ToPhysics(offset));
    actors_.MoveWithScene(offset);
    commands_.MoveWithScene(offset);
    if (drawer_) drawer_->center += offset;
}

SceneCol::Departed SceneCol::TakeAllObjects() {
    GetColSystem().WaitForStep();
    Departed departed;
    for (ColObject *object : std::exchange(objects_, {})) departed.Take(*object, world_);
    queries_.Clear();
    return departed;
}

void SceneCol::RemoveAllColObjects() { TakeAllObjects(); }

IColObject *SceneCol::GetColObject(unsigned index) const { return index < objects_.size() ? objects_[index] : nullptr; }

// --- Queries

bool SceneCol::BeginQuery() {
    if (!Claim("Physics is updating! can not do any query!")) return false;
    world_.ExtendBoundsToShownPoses();
    return true;
}

IColResult *SceneCol::HitByRay(const Vector3 &start, const Vector3 &end, const Filter &filter) {
    return BeginQuery() ? queries_.HitByRay(start, end, filter) : queries_.Clear();
}

IColResult *SceneCol::SweepTest(const IColObject &object, const Vector3 &start, const Vector3 &end,
                                const Filter &filter) {
    return BeginQuery() ? queries_.SweepTest(object, start, end, filter) : queries_.Clear();
}

IColResult *SceneCol::SweepIntersect(const IColObject &object, const Vector3 &start, const Vector3 &end,
                                     const Filter &filter) {
    return BeginQuery() ? queries_.SweepIntersect(object, start, end, filter) : queries_.Clear();
}

IColResult *SceneCol::StaticTest(const IColObject &object, const Filter &filter) {
    return BeginQuery() ? queries_.StaticTest(object, filter) : queries_.Clear();
}

// --- Pushes

void SceneCol::ApplyImpulse(const Vector3 &center, const Vector3 &half, const Vector3 &impulse) {
    if (AreWithinLimits(center, half, impulse)) commands_.Add(ImpulseCommand{center, half, impulse});
}

void SceneCol::Explode(const Vector3 &center, float radius, float impulse) {
    if (AreWithinLimits(center, radius, impulse)) commands_.Add(ExplodeCommand{center, radius, impulse});
}

// --- Update (hot path)

void SceneCol::Update(float seconds) {
    if (!(seconds >= 0)) return;
    AddTime(seconds);
    if (GetColSystem().IsPhysicsThreadEnabled()) return;
    BeginStep();
    Step();
    FinishStep();
}

bool SceneCol::BeginStep() {
    if (!std::exchange(isDue_, false)) return false;
    stepTime_ = std::min(std::exchange(addedTime_, 0), kMaxUpdate);
    commands_.BeginStep();
    return hasBegun_ = true;
}

void SceneCol::Step() {
    if (!std::exchange(hasBegun_, false)) return;
    actors_.BeforeCommands();
    commands_.Run(*this, stepTime_);
    isSimulating_ = true;
    world_.stepSimulation(stepTime_, kMaxSubsteps, kSubstep);
    isSimulating_ = false;
    actors_.AfterSimulation();
    hasResults_ = true;
}

void SceneCol::FinishStep() {
    if (std::exchange(hasResults_, false)) actors_.FinishStep();
}

// --- Debug drawing

void SceneCol::SetDrawing(bool isDrawing) {
    isDrawing_ = isDrawing;
    if (!isDrawing) return DestroyDebugDrawer();
    if (!drawer_ && common::g_interfaces.renderer) drawer_ = std::make_unique<ColDebugDraw>();
}

void SceneCol::DestroyDebugDrawer() { drawer_.reset(); }

void SceneCol::SetDrawingCenter(const Vector3 &center) {
    if (drawer_) drawer_->center = center;
}

void SceneCol::SetDrawingRadius(float radius) {
    if (drawer_) drawer_->radius = radius;
}

void SceneCol::GetDrawingRange(Vector3 &center, float &radius) const {
    if (drawer_) center = drawer_->center, radius = drawer_->radius;
}

void SceneCol::DrawDebug() {
    if (!drawer_) return;
    GetColSystem().WaitForStep();
    drawer_->Draw(world_);
}

} // namespace kivo::collision
