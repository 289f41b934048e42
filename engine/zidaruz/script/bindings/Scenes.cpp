#include "engine/zidaruz/script/Class.h"
#include "uikit/node/LayerColor.h"
#include "uikit/node/Scene.h"

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

constexpr Methods<Scene> kScene = {
    Static<"create", &Scene::create>,
    Method<"getDefaultCamera", &Scene::getDefaultCamera>,
    Method<"getCameras", &Scene::getCameras>,
};

constexpr Methods<Layer> kLayer = {
    Static<"create", &Layer::create>,
};

constexpr Methods<LayerColor> kLayerColor = {
    Static<"create", Pick<>(&LayerColor::create), Pick<const Color4B &>(&LayerColor::create),
           Pick<const Color4B &, float, float>(&LayerColor::create)>,
    Method<"setBlendFunc", &LayerColor::setBlendFunc>,
    Method<"getBlendFunc", &LayerColor::getBlendFunc>,
};

constexpr Methods<Camera> kCamera = {
    Static<"create", &Camera::create>,
    Static<"createPerspective", &Camera::createPerspective>,
    Static<"createOrthographic", &Camera::createOrthographic>,
    Static<"getVisitingCamera", &Camera::getVisitingCamera>,
    Method<"setCameraFlag", &Camera::setCameraFlag>,
    Method<"getCameraFlag", &Camera::getCameraFlag>,
    Method<"getProjectionMatrix", &Camera::getProjectionMatrix>,
    Method<"getViewMatrix", &Camera::getViewMatrix>,
    Method<"getViewProjectionMatrix", &Camera::getViewProjectionMatrix>,
};

} // namespace

void BindScenes() {
    BindClass<Scene, Node>(kCore, "Scene", kScene);
    BindClass<Layer, Node>(kCore, "Layer", kLayer);
    BindClass<LayerColor, Layer>(kCore, "LayerColor", kLayerColor);
    BindClass<Camera, Node>(kCore, "Camera", kCamera);
    BindEnum<CameraFlag>();
}

} // namespace kivo::zidaruz
