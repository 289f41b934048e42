#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>

namespace kivo::render {

class ISerializer;

// Flags for mirroring. A mirrored axis shows the image and its reflection side by side.
enum TexMirror : uint8_t { kMirrorU = 1, kMirrorV = 2 };

// How a stage repeats its texture. The values are the device's address modes.
enum class TexAddressMode : int32_t { Wrap = 1, Mirror = 2 };

// Offsets, rotates, scales, and mirrors the texture coordinates of one stage of a material. It can also animate them:
// U, V, and the angle each have a clock, or U and V follow a curve. Times are in milliseconds, angles in radians. Owned
// by its material. Main thread only.
class IMaterialTexTrans {
public:
    // --- For drawing (hot path)

    virtual bool HasTransform() const = 0; // the matrix is not the identity
    virtual bool IsAnimated() const = 0;   // some speed is not 0
    // For the row vector (u, v, 1, 0), at the current time of the clocks.
    virtual const math3d::Matrix &GetMatrix() = 0;
    virtual TexAddressMode GetUAddressMode() const = 0;
    virtual TexAddressMode GetVAddressMode() const = 0;
    virtual int32_t GetStage() const = 0;

    // --- Static transform

    // The U offset is subtracted from the coordinates, the V offset is added.
    virtual void SetUVOffset(float u, float v) = 0;
    virtual void GetUVOffset(float &u, float &v) const = 0;
    virtual void SetUVScale(float u, float v) = 0;
    virtual void GetUVScale(float &u, float &v) const = 0;
    virtual void SetRotation(float angle, const math3d::Vector2 &center) = 0;
    virtual void GetRotation(float &angle, math3d::Vector2 &center) const = 0;
    virtual void SetMirrorRepeat(uint8_t bits) = 0;
    virtual uint8_t GetMirrorRepeat() const = 0;

    // --- Animation

    // The speed of the axis' clock. The sign is the direction. One cycle of the clock moves the offset by 1.
    virtual void SetUSpeed(float speed) = 0;
    virtual void SetVSpeed(float speed) = 0;
    virtual float GetUSpeed() const = 0;
    virtual float GetVSpeed() const = 0;
    // Radians per millisecond. The rotation does not need Play.
    virtual void SetRotateSpeed(float speed) = 0;
    virtual float GetRotateSpeed() const = 0;
    // The offsets follow x and y of the curve with the empty name in this file. Both clocks get the length of the
    // curve.
    virtual void SetUVOffsetCurvePath(const char *path) = 0;
    virtual const char *GetUVOffsetCurvePath() const = 0;

    // If the clock is already playing, it starts again.
    virtual bool PlayU() = 0;
    virtual bool PlayV() = 0;
    virtual void StopU() = 0;
    virtual void StopV() = 0;
    virtual bool IsUPlaying() const = 0;
    virtual bool IsVPlaying() const = 0;
    // Whether the clock starts when the material is loaded.
    virtual void SetUAutoPlay(bool on) = 0;
    virtual void SetVAutoPlay(bool on) = 0;
    virtual bool GetUAutoPlay() const = 0;
    virtual bool GetVAutoPlay() const = 0;

    // The length of one cycle of the clock.
    virtual void SetUTime(float time) = 0;
    virtual void SetVTime(float time) = 0;
    virtual float GetUTime() const = 0;
    virtual float GetVTime() const = 0;
    // Switching it on also removes the end offset.
    virtual void SetULoop(bool on) = 0;
    virtual void SetVLoop(bool on) = 0;
    virtual bool GetULoop() const = 0;
    virtual bool GetVLoop() const = 0;
    // Return false if the clock loops or has no speed, and if `time` is not within its length.
    virtual bool SetUPosition(float time) = 0;
    virtual bool SetVPosition(float time) = 0;
    virtual float GetUPosition() const = 0;
    virtual float GetVPosition() const = 0;
    // The offset at which the animation stops. If there is a curve, the offset wraps there.
    virtual void SetUEndOffset(float offset) = 0;
    virtual void SetVEndOffset(float offset) = 0;
    virtual float GetUEndOffset() const = 0;
    virtual float GetVEndOffset() const = 0;
    // The offsets of the last animated matrix.
    virtual float GetCurrentUOffset() const = 0;
    virtual float GetCurrentVOffset() const = 0;

    // Attributes of the serializer's current element.
    virtual bool Save(ISerializer &out) const = 0;
    virtual bool Load(ISerializer &in) = 0;

protected:
    virtual ~IMaterialTexTrans() = default;
};

} // namespace kivo::render
