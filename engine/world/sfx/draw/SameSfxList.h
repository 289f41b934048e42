#pragma once

#include <cstddef>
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

// How effects of one kind are batched. There is one object for each kind, and its address identifies the kind.
struct SfxBatchRule {
    const char *name = nullptr;      // of the batches, for the log; null: their errors are not logged
    uint32_t maxShapes = UINT32_MAX; // per batch; an effect that would exceed it starts a new one
    uint32_t maxEffects = UINT32_MAX;
    bool waitsWhenFull = false;            // otherwise a full batch is drawn at once, among the sorted effects
    bool isDivisible = false;              // FillVertices can start at any shape, so one effect may fill several blocks
    const char *tooLarge = "vertex count"; // named in the error message if a block is refused
};

// Collects effects that look alike into batches, each drawn with the render item of its first member. Keeps pointers to
// the effects until the scene has been drawn. Main thread only. Its memory is reused in every frame.
class SameSfxList {
public:
    // The list that accepts effects at the moment, or null.
    static SameSfxList *GetOpen() { return s_open; }

    // Call before the scene's transparent objects are drawn. Does nothing if merging is switched off.
    void Open();
    void Add(const SfxDraw &draw, const SfxBatchRule &rule, uint64_t key, render::ISceneContext &context);
    // Call after they have been drawn. Draws the batches in the order in which they were started, and closes the list.
    void Render(render::ISceneContext &context);

    // Other views of the frame, such as mirrors, reuse its draws. Between these two calls, effects submit again what
    // they have drawn alone. The second call adds the batches.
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
    std::vector<Batch> batches_;           // at least one for each label
    std::vector<GeometrySfxBase *> drawn_; // first members of the batches, in drawing order
};

} // namespace kivo::world
