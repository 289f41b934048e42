#pragma once

#include <cstdint>
#include <vector>

namespace kivo::world {
class IScene;
}

namespace kivo::zidaruz {

// Fractions of the frame, from its top left.
struct FrameRect {
    float left = 0, top = 0, right = 1, bottom = 1;
};

// Scenes of the world that are drawn with the UI, each into a rectangle of the window and with a depth of its own.
// They are not held: one that has gone keeps its place, and is passed over.
class AttachedScenes {
public:
    // Answers its index; -1, and nothing changes, when the renderer has no target for it.
    int Attach(world::IScene *scene, const FrameRect &rect = {});
    void DetachLast();
    void DetachAll();
    // Queues their steps.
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
