#pragma once

#include <cstdint>

// Scripts and files know the numbers of these codes. Beside each stands what any other number is taken for.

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

// For front and back faces alike.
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

// For colour and alpha alike.
struct BlendState {
    bool enabled = false;
    BlendFactor srcFactor = BlendFactor::ONE;
    BlendFactor dstFactor = BlendFactor::ZERO;
    BlendOperation op = BlendOperation::ADD;
    bool operator==(const BlendState &) const = default;
};

struct RasterState {
    int32_t fillMode = 2; // only kept
    int32_t cullMode = 0; // the UI never culls: 0, 1 and 2 switch it off, anything else leaves the device's setting
    bool frontFaceCCW = true;
    bool scissorTest = false;
    bool operator==(const RasterState &) const = default;
};

// The four groups of states. A setter copies the record into its member and sends that to the device; without a record
// it sends the member as it is, so callers may change single fields in place. Sending what is unchanged is cheap.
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
