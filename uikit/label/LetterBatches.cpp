#include "uikit/label/LetterBatches.h"

#include "uikit/render/IRenderer.h"
#include "uikit/texture/Texture2D.h"

namespace cocos2d {

struct LetterBatches::Batch {
    RefPtr<Texture2D> texture;
    std::vector<V3F_C4B_T2F_Quad> quads; // the letters, then their copies
    size_t letterCount = 0;
    QuadCommand copies, effect, text;

    std::span<const V3F_C4B_T2F_Quad> getLetters() const { return std::span(quads).first(letterCount); }
    std::span<const V3F_C4B_T2F_Quad> getCopies() const { return std::span(quads).subspan(letterCount); }
};

namespace {

auto getVertices(V3F_C4B_T2F_Quad &quad) { return std::array{&quad.tl, &quad.bl, &quad.tr, &quad.br}; }

} // namespace

LetterBatches::LetterBatches() = default;
LetterBatches::~LetterBatches() = default;

void LetterBatches::begin() {
    for (const auto &batch : _batches) batch->quads.clear();
}

void LetterBatches::add(Texture2D &texture, const V3F_C4B_T2F_Quad &quad) {
    auto batch = std::ranges::find(_batches, &texture, [](const auto &other) { return other->texture.get(); });
    if (batch == _batches.end()) {
        batch = _batches.insert(batch, std::make_unique<Batch>());
        (*batch)->texture = &texture;
    }
    (*batch)->quads.push_back(quad);
}

void LetterBatches::end(std::span<const Copy> copies) {
    std::erase_if(_batches, [](const auto &batch) { return batch->quads.empty(); });
    Vec2 low{INFINITY, INFINITY}, high = -low;
    for (const auto &batch : _batches) {
        std::vector<V3F_C4B_T2F_Quad> &quads = batch->quads;
        batch->letterCount = quads.size();
        for (const Copy &copy : copies)
            for (size_t letter = 0; letter < batch->letterCount; ++letter) {
                V3F_C4B_T2F_Quad quad = quads[letter];
                quad.setColor(Color4B(copy.color.toColor3B(), uint8_t(copy.color.a * quad.tl.colors.a / 255)));
                for (V3F_C4B_T2F *vertex : getVertices(quad))
                    vertex->vertices = vertex->vertices + Vec3{copy.offset.x, copy.offset.y, 0};
                quads.push_back(quad);
            }

        const bool premultiplied = batch->texture->hasPremultipliedAlpha();
        for (V3F_C4B_T2F_Quad &quad : quads) {
            if (premultiplied) quad.setColor(quad.tl.colors.premultiplied());
            for (const V3F_C4B_T2F *vertex : getVertices(quad)) {
                low = {std::min(low.x, vertex->vertices.x), std::min(low.y, vertex->vertices.y)};
                high = {std::max(high.x, vertex->vertices.x), std::max(high.y, vertex->vertices.y)};
            }
        }
        // The commands may still be queued from an extra visit, with pointers to the old quads.
        batch->copies.setQuads(batch->getCopies().data(), int(batch->getCopies().size()));
        for (QuadCommand *command : {&batch->effect, &batch->text})
            command->setQuads(quads.data(), int(batch->letterCount));
    }
    _bounds = Rect::fromEdges(low.x, low.y, high.x, high.y);
}

bool LetterBatches::areAntiAliased() const {
    return std::ranges::any_of(_batches, [](const auto &batch) { return batch->texture->isAntiAliased(); });
}

void LetterBatches::draw(IRenderer &renderer, float globalOrder, const States &states, const Mat4 &transform,
                         uint32_t flags) {
    if (_batches.empty()) return;
    Mat4 fromCorner = transform;
    fromCorner.setColumn(3, transform.getColumn(0) * _bounds.origin.x + transform.getColumn(1) * _bounds.origin.y +
                                transform.getColumn(3));
    if (!renderer.checkVisibility(fromCorner, _bounds.size)) return;

    auto queue = [&](GLProgramState *state, QuadCommand Batch::*command, auto getQuads) {
        for (const auto &batch : _batches) {
            const std::span quads = std::invoke(getQuads, batch);
            if (!state || quads.empty() || !batch->texture->getHalTexture()) continue;
            (*batch.*command)
                .init(globalOrder, batch->texture, state, BlendFunc::forAlpha(batch->texture->hasPremultipliedAlpha()),
                      quads.data(), int(quads.size()), transform, flags);
            renderer.addCommand(&(*batch.*command));
        }
    };
    queue(states.copies, &Batch::copies, &Batch::getCopies);
    queue(states.effect, &Batch::effect, &Batch::getLetters);
    queue(states.text, &Batch::text, &Batch::getLetters);
}

} // namespace cocos2d
