#include "engine/collision/scene/SceneCol.h"

#include "engine/collision/ColSystem.h"
#include "engine/collision/objects/ColObject.h"
#include "engine/collision/ragdoll/Ragdoll.h"
#include "engine/collision/scene/ColDebugDraw.h"
#include "engine/collision/vehicle/BulletVehicle.h"
#include "engine/common/log/LogPrint.h"

namespace kivo::collision {

namespace {

constexpr int kMostSubsteps = 8;
constexpr float kSubstep = 1.f / 60;
constexpr float kLongestUpdate = 1e6f; // so that its count of substeps is an int
constexpr float kRestDistanceInMargins = 15;
constexpr char kSimulating[] = "Physics is simulating!";

} // namespace

// Objects that have left, with their wrappers. Its end may run script code, which may end the scene.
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

// --- Its life

SceneCol::SceneCol() : world_(GetColSystem().GetConfiguration()) {}
SceneCol::~SceneCol() = default;

void SceneCol::Release() {
    if (!GetColSystem().RemoveSceneCol(*this)) return;
    _object *wrapper = link_.Unretain();
    link_.Detach();
    BeginStep();
    ProcessCommands(0);
    while (!guests_.empty()) guests_.back()->LeaveSceneCol();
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
    GetColSystem().JoinStep();
    return true;
}

void SceneCol::SetGravity(const Vector3 &gravity) {
    GetColSystem().JoinStep();
    if (IsSound(gravity)) world_.setGravity(ToPhysics(gravity));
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

SceneCol::Departed SceneCol::TakeAllObjects() {
    GetColSystem().JoinStep();
    Departed departed;
    for (ColObject *object : std::exchange(objects_, {})) departed.Take(*object, world_);
    result_.Reset();
    return departed;
}

void SceneCol::RemoveAllColObjects() { TakeAllObjects(); }

IColObject *SceneCol::GetColObject(unsigned index) const { return index < objects_.size() ? objects_[index] : nullptr; }

// --- Commands

void SceneCol::ApplyImpulse(const Vector3 &center, const Vector3 &half, const Vector3 &impulse) {
    if (AreSound(center, half, impulse)) QueueCommand(ImpulseCommand{center, half, impulse});
}

void SceneCol::Explode(const Vector3 &center, float radius, float impulse) {
    if (AreSound(center, radius, impulse)) QueueCommand(ExplodeCommand{center, radius, impulse});
}

void SceneCol::RemoveCommands(const Ragdoll &ragdoll) {
    const auto isItsOwn = [&](const auto &command) {
        if constexpr (requires { command.ragdoll; }) return command.ragdoll == &ragdoll;
        return false;
    };
    for (std::vector<Command> *commands : {&queued_, &running_})
        std::erase_if(*commands, [&](const Command &command) { return std::visit(isItsOwn, command); });
}

void SceneCol::ProcessCommands(float seconds) {
    const auto run = [&](const auto &command) { return command.Run(*this, seconds); };
    std::erase_if(running_, [&](const Command &command) { return std::visit(run, command); });
}

// --- An update. Hot

void SceneCol::Update(float seconds) {
    if (!(seconds >= 0)) return;
    GetColSystem().JoinStep();
    BeginStep();
    Step(seconds);
    FinishStep();
}

void SceneCol::BeginStep() {
    running_.insert(running_.end(), queued_.begin(), queued_.end());
    queued_.clear();
}

void SceneCol::Step(float seconds) {
    for (Ragdoll *ragdoll : ragdolls_) ragdoll->BeforeCommands();
    ProcessCommands(seconds);
    if (!ragdolls_.empty()) {
        RagdollPart::FindSupport(*world_.getDispatcher(), simulatedTime_);
        const float restDistance = kRestDistanceInMargins * GetColSystem().GetDefaults().margin;
        for (Ragdoll *ragdoll : ragdolls_) ragdoll->CheckRest(simulatedTime_, restDistance);
        impacts_.Gather(*world_.getDispatcher());
    }
    isSimulating_ = true;
    const int due = world_.stepSimulation(std::min(seconds, kLongestUpdate), kMostSubsteps, kSubstep);
    isSimulating_ = false;
    simulatedTime_ += 1000 * kSubstep * std::min(due, kMostSubsteps);
    for (Ragdoll *ragdoll : ragdolls_) ragdoll->UpdateBounds();
    hasResults_ = true;
}

void SceneCol::FinishStep() {
    if (!std::exchange(hasResults_, false)) return;
    for (size_t i = 0; i < ragdolls_.size(); ++i) ragdolls_[i]->PostStepUpdate();
    for (size_t i = 0; i < vehicles_.size(); ++i) vehicles_[i]->PostStepUpdate();
    impacts_.Play();
}

// --- Outlines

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
    GetColSystem().JoinStep();
    drawer_->Draw(world_);
}

} // namespace kivo::collision
