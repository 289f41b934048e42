#pragma once

#include "engine/math3d/BoxMaking.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/space/VisibleObject.h"

#include <functional>
#include <string>
#include <vector>

namespace kivo::tests {

// Records the events of test objects as "name.event", separated by spaces.
class Journal {
public:
    void Write(std::string_view name, std::string_view event) {
        text_.append(text_.empty() ? "" : " ").append(name).append(".").append(event);
    }
    // Returns the events since the last call.
    std::string Take() { return std::exchange(text_, {}); }

private:
    std::string text_;
};

// A scene object that reports what happens to it. I is IVisibleObject or an interface derived from it.
template <class I, class Base = world::VisibleObject<I>>
class BasicProbe : public Base {
public:
    explicit BasicProbe(const char *name = "probe") { this->SetName(name); }

    // Called with "enter", "leave", "update", "prepare", "lights", "opaque", "extra", "transparent" or "end". May
    // delete the object.
    std::function<void(std::string_view event)> onEvent;
    // Records these events in the journal.
    void Record(Journal &journal, std::vector<std::string_view> events) {
        onEvent = [=, &journal, name = this->GetName()](std::string_view event) {
            for (std::string_view wanted : events)
                if (wanted == event) journal.Write(name.View(), event);
        };
    }

    bool needsUpdate = false;
    bool isTransparent = false;
    render::ILightUsage *lights = nullptr;
    int moves = 0;

    bool NeedsUpdate() const override { return needsUpdate; }
    void Update() override { Report("update"); }
    void OnMoved() override { ++moves; }
    void OnEnterScene(world::IScene &scene) override {
        Base::OnEnterScene(scene);
        Report("enter");
    }
    void OnLeaveScene(world::IScene &scene) override {
        Base::OnLeaveScene(scene);
        Report("leave");
    }
    bool IsTransparent() override { return isTransparent; }
    bool PrepareRender() override {
        Report("prepare");
        return true;
    }
    void UpdateLights(render::ILightUsage *usage) override {
        lights = usage;
        Report("lights");
    }
    void Render(render::ISceneContext &, world::RenderPass pass) override {
        Report(pass == world::RenderPass::Opaque ? "opaque" : "transparent");
    }
    void RenderExtra(render::ISceneContext &) override { Report("extra"); }

protected:
    ~BasicProbe() override { Report("end"); }

    void Report(std::string_view event) {
        if (const auto callback = onEvent) callback(event);
    }
};

using Probe = BasicProbe<world::IVisibleObject>;

// Adds the object to the scene, with the bounds of a cube around `position`.
template <class Object>
Object &Place(world::IScene &scene, Object *object, const math3d::Vector3 &position, float half = 1) {
    world::ISpaceNode *node = scene.AddObject(object);
    node->SetBounding(CubeAround({}, half), world::BoundsSpace::Local);
    node->SetPosition(position);
    return *object;
}

} // namespace kivo::tests
