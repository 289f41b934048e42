#pragma once

#include <cstdint>

// Scripts and files use these numbers. The comment behind each type names the value that is used for unknown numbers.

namespace cocos2d::hal {

enum class BlendFactor : int32_t { // ZERO
    ZERO = 1,
    ONE,
    SRC_COLOR,
    ONE_MINUS_SRC_COLOR,
    SRC_ALPHA,
    ONE_MINUS_SRC_ALPHA,
    DST_ALPHA,
    ONE_MINUS_DST_ALPHA,
    DST_COLOR,
    ONE_MINUS_DST_COLOR,
    SRC_ALPHA_SATURATE,
    CONSTANT_COLOR,
    ONE_MINUS_CONSTANT_COLOR,
};
enum class BlendOperation : int32_t { ADD, SUBTRACT, REVERSE_SUBTRACT, MIN, MAX }; // ADD
enum class CompareFunction : int32_t {                                             // ALWAYS
    NEVER,
    LESS,
    EQUAL,
    LESS_EQUAL,
    GREATER,
    NOT_EQUAL,
    GREATER_EQUAL,
    ALWAYS,
};
// INCR and DECR saturate.
enum class StencilOperation : int32_t { KEEP, ZERO, REPLACE, INCR, DECR, INVERT, INCR_WRAP, DECR_WRAP }; // KEEP

struct DepthState {
    bool depthTest = false;
    bool depthWrite = false;
    CompareFunction depthFunc = CompareFunction::LESS_EQUAL;
    bool operator==(const DepthState &) const = default;
};

// The same for front and back faces.
struct StencilState {
    bool enabled = false;
    CompareFunction func = CompareFunction::NEVER;
    StencilOperation failOp = StencilOperation::KEEP;
    StencilOperation depthFailOp = StencilOperation::KEEP;
    StencilOperation passOp = StencilOperation::KEEP;
    uint32_t readMask = 0;
    uint32_t writeMask = 0;
    int32_t ref = 0;
    bool operator==(const StencilState &) const = default;
};

// The same for color and alpha.
struct BlendState {
    bool enabled = false;
    BlendFactor srcFactor = BlendFactor::ONE;
    BlendFactor dstFactor = BlendFactor::ZERO;
    BlendOperation op = BlendOperation::ADD;
    bool operator==(const BlendState &) const = default;
};

struct RasterState {
    int32_t fillMode = 2; // stored, but not used
    int32_t cullMode = 0; // the UI never culls: 0, 1 and 2 turn culling off, other values leave it as it is
    bool frontFaceCCW = true;
    bool scissorTest = false;
    bool operator==(const RasterState &) const = default;
};

// The four groups of states. A setter copies `state` into its member and sends it to the device. With null it sends the
// member as it is, so callers may change single fields directly. Sending an unchanged state is cheap.
class RenderStates {
public:
    virtual void setDepthState(const DepthState *state) = 0;
    virtual void setStencilState(const StencilState *state) = 0;
    virtual void setBlendState(const BlendState *state) = 0;
    virtual void setRasterState(const RasterState *state) = 0;

    DepthState depth;
    StencilState stencil;
    BlendState blend;
    RasterState raster;

protected:
    ~RenderStates() = default;
};

} // namespace cocos2d::hal
