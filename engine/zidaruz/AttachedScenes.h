#pragma once

#include <cstdint>
#include <vector>

namespace kivo::world {
class IScene;
}

namespace kivo::zidaruz {

// A rectangle in fractions of the frame, from the frame's top left.
struct FrameRect {
    float left = 0, top = 0, right = 1, bottom = 1;
};

// Scenes of the world that are drawn with the UI, each into a rectangle of the window and with its own depth buffer.
// They are not kept alive: a scene that has been destroyed keeps its index, and is skipped.
class AttachedScenes {
public:
    // Returns the scene's index. If the renderer cannot create a target for it, returns -1 and changes nothing.
    int Attach(world::IScene *scene, const FrameRect &rect = {});
    void DetachLast();
    void DetachAll();
    // Queues the render steps of the scenes.
    void Render(float frameWidth, float frameHeight) const;

private:
    struct Entry {
        world::IScene *scene; // to be used only while the world finds it by its serial
        int serial;
        uint8_t target;
        FrameRect rect;
    };

    std::vector<Entry> entries_;
};

} // namespace kivo::zidaruz
