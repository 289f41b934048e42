#pragma once

#include "uikit/render/QuadCommand.h"

#include <span>
#include <vector>

namespace cocos2d {

class IRenderer;

// The quads of a label, by texture, and the commands that draw them.
class LetterBatches {
public:
    // All quads once more, moved and in one colour, below them: a shadow is one.
    struct Copy {
        Vec2 offset;
        Color4B color;
    };
    // In the order of drawing. Each may be null, and is then left out.
    struct States {
        GLProgramState *copies = nullptr;
        GLProgramState *effect = nullptr; // the letters' own quads, so that no outline lies on a neighbour's face
        GLProgramState *text = nullptr;
    };

    LetterBatches();
    ~LetterBatches();

    // --- Building. Colours are given without their alpha in them

    void begin();
    void add(Texture2D &texture, const V3F_C4B_T2F_Quad &quad);
    void end(std::span<const Copy> copies);
    // Of all quads.
    const Rect &getBounds() const { return _bounds; }
    bool areAntiAliased() const;

    // One command for each texture and state; none when all is outside the window. Hot.
    void draw(IRenderer &renderer, float globalOrder, const States &states, const Mat4 &transform, uint32_t flags);

private:
    struct Batch;

    std::vector<std::unique_ptr<Batch>> _batches;
    Rect _bounds;
};

} // namespace cocos2d
