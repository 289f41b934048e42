#pragma once

namespace kivo::render {

// Fonts and the texts on the screen, as the renderer takes them through its life and its frames. There are none yet.
class TextManager {
public:
    static TextManager &Instance() {
        static TextManager manager;
        return manager;
    }

    void Init() {}
    void BeginFrame() {}
    // Queues a UI step with all texts.
    void DrawAll() {}
    void EndFrame() {}
    void OnDeviceLost() {}
    void Prerelease() {}
};

} // namespace kivo::render
