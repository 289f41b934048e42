#include "engine/zidaruz/CocosSpaceObject.h"

#include "engine/common/Hash.h"
#include "engine/math3d/Vector.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/render/target/IRenderTarget.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/scene/IScene.h"
#include "engine/zidaruz/script/Callback.h"
#include "engine/zidaruz/script/KitObject.h"
#include "engine/zidaruz/script/PyCocosSpaceObject.h"
#include "uikit/node/Node.h"

namespace kivo::zidaruz {

namespace {

constexpr math3d::Vector2 kOffScreen{100000, 100000}; // pixels; for points that the camera does not see

auto &g_objects = *new std::list<CocosSpaceObject *>;
// The next object in PlaceAll. Moving a node may run scripts, which may destroy any object; the destructor then updates
// this.
std::list<CocosSpaceObject *>::iterator g_next;
cocos2d::Vec2 g_screenOffset;

// Returns the reference to the node's wrapper. Null without a script object.
python::Ref *FindBinding(CocosSpaceObject &object) {
    PyObject *wrapper = object.GetScriptObject();
    return wrapper ? &python::Instance<PyCocosSpaceObject>::Of(wrapper).bound : nullptr;
}

python::Ref TakeBinding(CocosSpaceObject &object) {
    python::Ref *bound = FindBinding(object);
    return bound ? std::move(*bound) : python::Ref();
}

} // namespace

CocosSpaceObject::CocosSpaceObject() : iterator_(g_objects.insert(g_objects.end(), this)) {
    static int count = 0;
    SetName(("CocosSpaceObject_" + std::to_string(count++)).c_str());
}

CocosSpaceObject::~CocosSpaceObject() {
    if (g_next == iterator_) ++g_next;
    g_objects.erase(iterator_);
}

void CocosSpaceObject::Release() {
    const InterpreterLock lock;
    const python::Ref bound = TakeBinding(*this); // released last, because that may run scripts
    if (world::ISpaceNode *node = GetSpaceNode()) {
        common::LogError("SpaceNode was not destroy when releasing cc space object!");
        node->DetachObject();
    }
    SpaceObject::Release();
}

uint32_t CocosSpaceObject::GetTypeId() const {
    static const uint32_t id = common::HashString(GetTypeName());
    return id;
}

void CocosSpaceObject::SetScreenOffset(float x, float y) { g_screenOffset = {x, y}; }

void CocosSpaceObject::UnbindAll() {
    const InterpreterLock lock;
    std::vector<python::Ref> bound; // released last
    for (CocosSpaceObject *object : g_objects) bound.push_back(TakeBinding(*object));
}

void CocosSpaceObject::PlaceAll(const cocos2d::Size &points, const cocos2d::Size &pixels) {
    if (g_objects.empty() || pixels.isEmpty()) return;
    const InterpreterLock lock;
    const cocos2d::Vec2 scale{points.width / pixels.width, points.height / pixels.height};
    for (g_next = g_objects.begin(); g_next != g_objects.end();)
        (*g_next++)->UpdateScreenPosition(scale, pixels.height);
}

void CocosSpaceObject::UpdateScreenPosition(const cocos2d::Vec2 &scale, float targetHeight) {
    const python::Ref *bound = FindBinding(*this);
    const cocos2d::RefPtr follower(bound && *bound ? KitObject::Unwrap<cocos2d::Node>(bound->Get()) : nullptr);
    const world::ISpaceNode *node = GetSpaceNode();
    const world::IScene *scene = follower && node ? node->GetScene() : nullptr;
    const world::ICamera *camera = scene ? scene->GetActiveCamera() : nullptr;
    if (!camera) return;

    math3d::Vector2 pixel;
    const render::ICameraBase &eye = camera->GetRenderCamera(); // includes camera shakes
    if (!eye.WorldToTargetScreen(node->GetWorldPosition(), pixel, render::kBackBuffer)) pixel = kOffScreen;
    follower->setPosition((pixel.x + g_screenOffset.x) * scale.x,
                          (targetHeight - (pixel.y + g_screenOffset.y)) * scale.y);
}

} // namespace kivo::zidaruz
