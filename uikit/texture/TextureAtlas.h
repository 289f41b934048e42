#pragma once

#include "uikit/hal/Buffers.h"
#include "uikit/render/Vertices.h"
#include "uikit/texture/Texture2D.h"

#include <vector>

namespace cocos2d {

// An array of quads that show one texture. It draws them itself, with buffers that are created at the first draw, or
// lends them to a QuadCommand. Operations on an invalid range do nothing. Main thread only.
class TextureAtlas : public Ref {
public:
    using Quad = V3F_C4B_T2F_Quad;
    // About 400 MB. A larger capacity is refused like a lack of memory.
    static constexpr int kMaxCapacity = 1 << 22;

    // These return null if the initialization fails.
    static TextureAtlas *create(const std::string &file, int capacity);
    static TextureAtlas *createWithTexture(Texture2D *texture, int capacity);
    ~TextureAtlas() override;

    bool initWithFile(const std::string &file, int capacity);
    bool initWithTexture(Texture2D *texture, int capacity);
    Texture2D *getTexture() const { return _texture; }
    void setTexture(Texture2D *texture) { _texture = texture; }

    // --- Quads. The first getTotalQuads() of getCapacity() are in use

    int getTotalQuads() const { return _totalQuads; }
    int getCapacity() const { return int(_quads.size()); }
    // New quads are zero. If this fails, the atlas is empty.
    bool resizeCapacity(int capacity);
    // For writing: all quads are uploaded again at the next draw. Valid until the capacity changes.
    Quad *getQuads() {
        _dirty = true;
        return _quads.data();
    }
    const Quad *peekQuads(int index = 0) const { return _quads.data() + index; }

    // `index` may be anywhere below the capacity. All quads up to it are then in use.
    void updateQuad(const Quad &quad, int index);
    void insertQuad(const Quad &quad, int index) { insertQuads({&quad, 1}, index); }
    void insertQuads(std::span<const Quad> quads, int index);
    void insertQuadFromIndex(int oldIndex, int newIndex) { moveQuadsFromIndex(oldIndex, 1, newIndex); }
    // The quads in between move to make room.
    void moveQuadsFromIndex(int oldIndex, int amount, int newIndex);
    void removeQuadAtIndex(int index) { removeQuadsAtIndex(index, 1); }
    void removeQuadsAtIndex(int index, int amount);
    void removeAllQuads() { _totalQuads = 0; }
    void fillWithEmptyQuadsFromIndex(int index, int amount);
    void increaseTotalQuadsWith(int amount);

    // --- Drawing with the current program and blending. Without a texture, nothing is drawn

    void drawQuads() { drawNumberOfQuads(_totalQuads); }
    void drawNumberOfQuads(int count, int start = 0);
    void listenRendererRecreated() { _dirty = _buffersDirty = true; }

private:
    // 16-bit indices reach only kMaxQuadsPerDraw quads, so each such range has its own buffer.
    struct Range {
        std::shared_ptr<hal::VertexBuffer> vertexBuffer;
        std::shared_ptr<hal::BufferSlots> bufferSlots;
        int uploaded = 0; // number of quads, from the first on, that are up to date on the device
    };

    void setupBuffers();

    RefPtr<Texture2D> _texture;
    std::vector<Quad> _quads;
    int _totalQuads = 0;
    bool _dirty = false;
    bool _buffersDirty = true;
    std::vector<Range> _ranges;
    std::shared_ptr<hal::IndexBuffer> _indexBuffer;
};

} // namespace cocos2d
