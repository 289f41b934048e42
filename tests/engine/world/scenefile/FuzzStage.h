#pragma once

#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/World.h"
#include "engine/world/scene/IScene.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/support/Fuzz.h"

namespace kivo::tests {

// A scene with a camera for a single input. All inputs use the same world.
class FuzzStage {
public:
    explicit FuzzStage(std::span<const uint8_t> input)
        : bytes(reinterpret_cast<const char *>(input.data()), input.size()) {
        scene.CreateCamera(true);
    }
    ~FuzzStage() {
        scene.Release();
        world::World::Instance().ClearGarbage();
        rig.log.Clear();
    }

    const std::string_view bytes;
    render::RendererRig &rig = GetRig();
    world::IScene &scene = *world::World::Instance().CreateScene({});

private:
    static render::RendererRig &GetRig() {
        // Never destroyed, because its destructor would need static objects that are destroyed earlier.
        static render::RendererRig &rig = []() -> auto & {
            auto &made = *new render::RendererRig;
            world::World::Instance().Init(30);
            std::atexit([] { std::filesystem::remove_all(GetRig().folder.Path()); });
            return made;
        }
        ();
        return rig;
    }
};

} // namespace kivo::tests
