#include "uikit/texture/TextureAtlas.h"

#include "uikit/base/Director.h"
#include "uikit/base/Log.h"
#include "uikit/hal/Renderer.h"
#include "uikit/render/BufferPools.h"
#include "uikit/render/IRenderer.h"
#include "uikit/texture/TextureCache.h"

namespace cocos2d {

namespace {

constexpr int kQuadSize = sizeof(TextureAtlas::Quad);

bool isValidRange(int index, int amount, int size) { return index >= 0 && amount >= 0 && amount <= size - index; }

} // namespace

TextureAtlas *TextureAtlas::create(const std::string &file, int capacity) {
    auto *atlas = makeAutoreleased<TextureAtlas>();
    return atlas->initWithFile(file, capacity) ? atlas : nullptr;
}

TextureAtlas *TextureAtlas::createWithTexture(Texture2D *texture, int capacity) {
    auto *atlas = makeAutoreleased<TextureAtlas>();
    return atlas->initWithTexture(texture, capacity) ? atlas : nullptr;
}

TextureAtlas::~TextureAtlas() { logWithLevel(kLogNotice, "deallocing TextureAtlas: %p", static_cast<void *>(this)); }

bool TextureAtlas::initWithFile(const std::string &file, int capacity) {
    Texture2D *texture = Director::getInstance()->getTextureCache()->addImage(file);
    return texture && initWithTexture(texture, capacity);
}

bool TextureAtlas::initWithTexture(Texture2D *texture, int capacity) {
    resizeCapacity(0);
    const bool hasRoom = resizeCapacity(capacity);
    _texture = hasRoom ? texture : nullptr;
    return hasRoom;
}

// --- The quads

bool TextureAtlas::resizeCapacity(int capacity) {
    if (capacity == getCapacity()) return true;
    const bool possible = capacity >= 0 && capacity <= kMaxCapacity;
    if (!possible) logWithLevel(kLogDetail, "cocos2d: TextureAtlas: not enough memory");
    _quads.resize(possible ? size_t(capacity) : 0);
    _totalQuads = std::min(_totalQuads, getCapacity());
    _dirty = _buffersDirty = true;
    return possible;
}

void TextureAtlas::updateQuad(const Quad &quad, int index) {
    if (!isValidRange(index, 1, getCapacity())) return;
    getQuads()[index] = quad;
    _totalQuads = std::max(_totalQuads, index + 1);
}

void TextureAtlas::insertQuads(std::span<const Quad> quads, int index) {
    if (!isValidRange(index, 0, _totalQuads) || quads.size() > size_t(getCapacity() - _totalQuads)) return;
    const int end = _totalQuads;
    std::ranges::copy(quads, getQuads() + end);
    _totalQuads += int(quads.size());
    moveQuadsFromIndex(end, int(quads.size()), index);
}

void TextureAtlas::moveQuadsFromIndex(int oldIndex, int amount, int newIndex) {
    if (!isValidRange(oldIndex, amount, _totalQuads) || !isValidRange(newIndex, amount, _totalQuads)) return;
    Quad *from = getQuads() + oldIndex, *to = getQuads() + newIndex;
    to < from ? std::rotate(to, from, from + amount) : std::rotate(from, from + amount, to + amount);
}

void TextureAtlas::removeQuadsAtIndex(int index, int amount) {
    if (!isValidRange(index, amount, _totalQuads)) return;
    std::shift_left(getQuads() + index, getQuads() + _totalQuads, amount);
    _totalQuads -= amount;
}

void TextureAtlas::fillWithEmptyQuadsFromIndex(int index, int amount) {
    if (isValidRange(index, amount, getCapacity())) std::fill_n(getQuads() + index, amount, Quad());
}

void TextureAtlas::increaseTotalQuadsWith(int amount) {
    if (isValidRange(_totalQuads, amount, getCapacity())) _totalQuads += amount;
}

// --- Drawing

void TextureAtlas::setupBuffers() {
    if (!std::exchange(_buffersDirty, false)) return;
    hal::Renderer &renderer = *hal::g_currentRenderer;
    std::vector<uint16_t> indices;
    for (int quad = 0; quad < std::min(getCapacity(), kMaxQuadsPerDraw); ++quad)
        for (int corner : {0, 1, 2, 3, 2, 1}) indices.push_back(uint16_t(4 * quad + corner));
    _indexBuffer = renderer.createIndexBuffer(indices.data(), int(indices.size() * sizeof indices[0]));

    _ranges.clear();
    for (int first = 0; first < getCapacity(); first += kMaxQuadsPerDraw) {
        Range &range = _ranges.emplace_back();
        const int count = std::min(getCapacity() - first, kMaxQuadsPerDraw);
        range.vertexBuffer = renderer.createVertexBuffer(nullptr, count * kQuadSize);
        range.bufferSlots = createQuadSlots(range.vertexBuffer);
    }
}

void TextureAtlas::drawNumberOfQuads(int count, int start) {
    if (count == 0 || !isValidRange(start, count, getCapacity()) || !_texture || !_texture->getHalTexture()) return;
    setupBuffers();
    if (std::exchange(_dirty, false))
        for (Range &range : _ranges) range.uploaded = 0;
    _texture->getHalTexture()->bind(0);

    IRenderer &counts = *Director::getInstance()->getRenderer();
    for (const int end = start + count; start < end;) {
        Range &range = _ranges[size_t(start / kMaxQuadsPerDraw)];
        const int from = start % kMaxQuadsPerDraw, base = start - from, to = std::min(end - base, kMaxQuadsPerDraw);
        // Starts at the first quad of the range, because a write discards everything outside of the written bytes.
        if (range.uploaded < to && range.vertexBuffer->update(0, to * kQuadSize, peekQuads(base))) range.uploaded = to;
        hal::g_currentRenderer->drawIndexedPrimitives(hal::PrimitiveType::TRIANGLES, range.bufferSlots, _indexBuffer,
                                                      6 * from, 2 * (to - from));
        counts.addDrawnBatches(1);
        counts.addDrawnVertices(6 * (to - from));
        start = base + to;
    }
}

} // namespace cocos2d
