#pragma once

#include "uikit/render/QuadCommand.h"

#include <span>
#include <vector>

namespace cocos2d {

class IRenderer;

// The quads of a label, by texture, and the commands that draw them.
class LetterBatches {
public:
    // A copy of all quads, drawn below the letters, moved and in one color. Used for shadows.
    struct Copy {
        Vec2 offset;
        Color4B color;
    };
    // In drawing order. If a state is null, that step is left out.
    struct States {
        GLProgramState *copies = nullptr;
        GLProgramState *effect = nullptr; // the text's quads, drawn first so that no outline covers a neighbor
        GLProgramState *text = nullptr;
    };

    LetterBatches();
    ~LetterBatches();

    // --- Building. Colors are not premultiplied

    void begin();
    void add(Texture2D &texture, const V3F_C4B_T2F_Quad &quad);
    void end(std::span<const Copy> copies);
    // Bounds of all quads.
    const Rect &getBounds() const { return _bounds; }
    bool areAntiAliased() const;

    // Queues one command for each texture and state, or none if everything is outside of the window. Hot path.
    void draw(IRenderer &renderer, float globalOrder, const States &states, const Mat4 &transform, uint32_t flags);

private:
    struct Batch;

    std::vector<std::unique_ptr<Batch>> _batches;
    Rect _bounds;
};

} // namespace cocos2d
