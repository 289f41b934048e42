/*
 * Connects the inputs of a vertex shader with vertex buffers, by way of the declaration. The
 * setters only store and set `isDue_`; `Apply` then runs `Match`, which goes through the
 * attributes and lets `Feed` point each one at its stream. While nothing has changed, `Apply` only
 * prepares the buffers found by the last match. `locations_` mirrors OpenGL's attributes so that
 * equal settings are not sent twice.
 */
#include "platform/d3d9/gl/Streams.h"

#include "platform/d3d9/gl/Buffer.h"

#include <bit>
#include <utility>

namespace platform::d3d9 {
namespace {

// These flags share a number with a count, which is in the remaining bits.
constexpr uint32_t kFrequencyKinds = D3DSTREAMSOURCE_INDEXEDDATA | D3DSTREAMSOURCE_INSTANCEDATA;

struct ElementType {
    // GL_BGRA stands here for four components with blue first, as a D3DCOLOR lies in memory.
    GLint size;
    GLenum type;
    bool isNormalized = false;
};
// Indexed by D3DDECLTYPE.
constexpr ElementType kElementTypes[] = {
    {1, GL_FLOAT},
    {2, GL_FLOAT},
    {3, GL_FLOAT},
    {4, GL_FLOAT},
    {GL_BGRA, GL_UNSIGNED_BYTE, true},
    {4, GL_UNSIGNED_BYTE},
    {2, GL_SHORT},
    {4, GL_SHORT},
    {4, GL_UNSIGNED_BYTE, true},
    {2, GL_SHORT, true},
    {4, GL_SHORT, true},
    {2, GL_UNSIGNED_SHORT, true},
    {4, GL_UNSIGNED_SHORT, true},
};
// Catches a missing entry, but not two that are swapped.
static_assert(std::size(kElementTypes) == D3DDECLTYPE_USHORT4N + 1);

} // namespace

void Streams::SetDeclaration(const Ref<IDirect3DVertexDeclaration9> &declaration) {
    declaration_ = declaration;
    isDue_ = true;
}

void Streams::SetSource(uint32_t stream, const Ref<IDirect3DVertexBuffer9> &buffer, uint32_t offset, uint32_t stride) {
    Stream &own = streams_[stream];
    own.buffer = buffer;
    own.offset = offset;
    own.stride = stride;
    isDue_ = true;
}

bool Streams::SetFrequency(uint32_t stream, uint32_t frequency) {
    // Needs exactly one flag and a count that is not 0. D3DSTREAMSOURCE_INDEXEDDATA | 100 passes;
    // both flags together, or a flag alone, do not. The plain value 1 is accepted below.
    const bool isCounted = std::has_single_bit(frequency & kFrequencyKinds) && frequency & ~kFrequencyKinds;
    if (frequency != 1 && !isCounted) return false;
    streams_[stream].frequency = frequency;
    return isDue_ = true;
}

void Streams::InvalidateBindings() {
    locations_ = {};
    boundIndices_ = 0;
    isDue_ = true;
}

bool Streams::Apply(Context &context, std::span<const D3DXSEMANTIC> inputs) {
    if (!declaration_) return false;
    // The other branch visits the set bits of `read_`, lowest first: 0b101 gives the streams 0 and
    // 2. Their buffers are not null, because only streams with a buffer get a bit and `SetSource`
    // forces a new match.
    if (std::exchange(isDue_, false))
        Match(context, inputs);
    else
        for (uint32_t left = read_; left; left &= left - 1)
            streams_[size_t(std::countr_zero(left))].buffer->GetBuffer().Prepare(context);
    return true;
}

void Streams::Match(Context &context, std::span<const D3DXSEMANTIC> inputs) {
    read_ = instances_ = 0;
    // For D3DSTREAMSOURCE_INDEXEDDATA | 100 this is 100. If several streams have the flag, the
    // last one counts.
    for (const Stream &stream : streams_)
        if (stream.frequency & D3DSTREAMSOURCE_INDEXEDDATA) instances_ = stream.frequency & ~kFrequencyKinds;

    // An input's position in `inputs` is its attribute location. The loop goes on past the inputs
    // to disable attributes left over from another shader.
    for (GLuint location = 0; location < kMaxAttributes; ++location) {
        D3DVERTEXELEMENT9 element;
        if (location < inputs.size())
            element = declaration_->elements[inputs[location].Usage][inputs[location].UsageIndex];
        const bool isFed = element.Type != D3DDECLTYPE_UNUSED && streams_[element.Stream].buffer;
        std::optional<Location> &known = locations_[location];
        // Assumes the opposite of what is needed, so that the exchange below sees a difference and
        // sends the first command.
        if (!known) known = Location{.isEnabled = !isFed};
        if (std::exchange(known->isEnabled, isFed) != isFed)
            isFed ? glEnableVertexAttribArray(location) : glDisableVertexAttribArray(location);
        if (isFed) Feed(context, location, element);
    }
}

void Streams::Feed(Context &context, GLuint location, const D3DVERTEXELEMENT9 &element) {
    const Stream &stream = streams_[element.Stream];
    read_ |= 1u << element.Stream;
    Location &known = *locations_[location];

    // Instance data advances once per that many instances, other data with each vertex. The
    // initial ~0u cannot occur here, so the first divisor is sent.
    const uint32_t divisor = stream.frequency & D3DSTREAMSOURCE_INSTANCEDATA ? stream.frequency & ~kFrequencyKinds : 0;
    if (std::exchange(known.divisor, divisor) != divisor) glVertexAttribDivisor(location, divisor);

    // The buffer is prepared before the comparison, which needs its name. The sum is made in 64
    // bits so that it cannot overflow.
    const Pointer pointer{stream.buffer->GetBuffer().Prepare(context), stream.stride,
                          uint64_t(stream.offset) + element.Offset, element.Type};
    if (std::exchange(known.pointer, pointer) == pointer) return;
    const ElementType &type = kElementTypes[element.Type];
    // glVertexAttribPointer records the buffer that is bound at this moment, so the binding must
    // come first.
    glBindBuffer(GL_ARRAY_BUFFER, pointer.buffer);
    glVertexAttribPointer(location, type.size, type.type, type.isNormalized, GLsizei(pointer.stride),
                          reinterpret_cast<const void *>(pointer.offset));
}

const IDirect3DIndexBuffer9 *Streams::ApplyIndices(Context &context) {
    if (!indices_) return nullptr;
    const GLuint name = indices_->GetBuffer().Prepare(context);
    if (std::exchange(boundIndices_, name) != name) glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, name);
    return indices_.get();
}

} // namespace platform::d3d9
