#pragma once

#include <cstdint>
#include <vector>

namespace kivo::render {
class ISceneContext;
}

namespace kivo::world {

class GeometrySfxBase;

// An effect, and how many shapes it draws in this frame.
struct SfxDraw {
    GeometrySfxBase *effect;
    uint32_t count;
};

// How the effects of one kind share a draw. A kind has one, whose address tells its batches from the others'.
struct SfxBatchRule {
    const char *name = nullptr;       // of its batches, for the log. Null: they fail in silence
    uint32_t mostShapes = UINT32_MAX; // an effect that would bring more begins a new batch
    uint32_t mostEffects = UINT32_MAX;
    bool waitsWhenFull = false; // else a full batch is drawn at once, amid the sorted effects
    bool isDivisible = false;   // FillVertices can begin at any shape, so that one effect may fill several blocks
    const char *tooLarge = "vertex count"; // what the log blames for a block that is refused
};

// A scene's batches of effects that look alike, each drawn through the render item of its first member. They borrow
// their effects until the scene has been drawn. Main thread only. Hot: their memory serves again in the next frame.
class SameSfxList {
public:
    // The one that takes effects now, or null.
    static SameSfxList *GetOpen() { return s_open; }

    // Before the scene's transparent objects are drawn. Nothing while merging is switched off.
    void Open();
    void Add(const SfxDraw &draw, const SfxBatchRule &rule, uint64_t key, render::ISceneContext &context);
    // After them: draws the batches in the order of their coming, and closes the list.
    void Render(render::ISceneContext &context);

    // The frame's other views, a mirror for one, show the same draws: between these two, effects offer what they have
    // drawn alone, and the second adds the batches.
    void BeginRepeat() { s_isRepeating = true; }
    void Repeat(render::ISceneContext &context);
    static bool IsRepeating() { return s_isRepeating; }

private:
    struct Label {
        uint64_t key;
        const SfxBatchRule *rule; // null: the batch is full
        bool operator==(const Label &) const = default;
    };
    struct Batch {
        std::vector<SfxDraw> members;
        uint32_t count = 0;
    };

    size_t FindOrBegin(const Label &label);
    void Draw(Batch &batch, render::ISceneContext &context);

    static inline SameSfxList *s_open = nullptr;
    static inline bool s_isRepeating = false;
    std::vector<Label> labels_;            // of this frame's batches
    std::vector<Batch> batches_;           // at least as many
    std::vector<GeometrySfxBase *> drawn_; // the first members, in the order of the draws
};

} // namespace kivo::world
