// A texture transform as the attributes of a material file's element "Stage0" to "Stage7".
#include "engine/math3d/TextForms.h"
#include "engine/render/effect/ISerializer.h"
#include "engine/render/material/MaterialTexTrans.h"

#include <array>

namespace kivo::render {
namespace {

// The attribute names of one axis. A pointer to one of these members picks the same attribute for
// U and V, so that saving and loading need the code for an axis only once.
struct AxisNames {
    const char *offset, *scale, *loop, *time, *endOffset, *autoPlay, *speed;
};
constexpr AxisNames kU{"UOffset", "UScale", "ULoop", "UTime", "UEndOffset", "UAutoPlay", "USpeed"};
constexpr AxisNames kV{"VOffset", "VScale", "VLoop", "VTime", "VEndOffset", "VAutoPlay", "VSpeed"};

} // namespace

bool MaterialTexTrans::Save(ISerializer &out) const {
    // Writes one attribute for U, then for V. `name` picks the attribute, `value` reads its
    // content from the axis.
    auto writeBoth = [&](const char *AxisNames::*name, auto value) {
        for (const auto &[names, axis] : {std::pair{&kU, &u_}, {&kV, &v_}}) {
            // Decided at compile time by what `value` returns: a bool is written as such, anything
            // else as a float.
            if constexpr (std::is_same_v<decltype(value(*axis)), bool>)
                out.WriteBool(names->*name, value(*axis));
            else
                out.WriteFloat(names->*name, value(*axis));
        }
    };
    // Also true for each animated transform, so an animation is never written without its
    // placement and the times of its clocks.
    if (HasTransform()) {
        out.WriteBool("TextureTrans", true);
        writeBoth(&AxisNames::offset, [](const Axis &axis) { return axis.offset; });
        out.WriteFloat("RotateAngle", angle_);
        writeBoth(&AxisNames::scale, [](const Axis &axis) { return axis.scale; });
        out.WriteText("RotateCenter", math3d::Vector2ToString(center_));
        out.WriteInt("MirrorRepeat", mirror_);
        writeBoth(&AxisNames::loop, [](const Axis &axis) { return axis.clock.loop; });
        // Load also uses the presence of this attribute to tell how the speed is meant.
        writeBoth(&AxisNames::time, [](const Axis &axis) { return float(axis.clock.GetLength()); });
        writeBoth(&AxisNames::endOffset, [](const Axis &axis) { return axis.endOffset; });
    }
    if (IsAnimated()) {
        writeBoth(&AxisNames::autoPlay, [](const Axis &axis) { return axis.autoPlay; });
        out.WriteBool("TextureAnim", true);
        out.WriteText("UVOffsetCurvePath", curvePath_);
        out.WriteText("UVOffsetCurveName", curveName_);
        writeBoth(&AxisNames::speed, [](const Axis &axis) { return axis.speed; });
        out.WriteFloat("RotateSpeed", rotateSpeed_);
    }
    return true;
}

bool MaterialTexTrans::Load(ISerializer &in) {
    // The object may have been in use before, and a file names only what differs. So everything
    // starts from the defaults.
    u_ = v_ = {};
    mirror_ = 0;
    angle_ = rotateSpeed_ = 0;
    center_ = {0.5f, 0.5f};
    rotateClock_ = {};
    curve_.reset();
    curvePath_.clear();
    curveName_.clear();
    const bool isPlaced = in.ReadBool("TextureTrans", false), isAnimated = in.ReadBool("TextureAnim", false);
    // The placement comes first, because LoadAnimation derives the rates from the clock lengths
    // that are read here.
    if (isPlaced) LoadPlacement(in);
    if (isAnimated) LoadAnimation(in);
    // With a default of true, this is false only if the attribute is present and says so. A stage
    // without the attribute is not skipped.
    if (!isAnimated && !in.ReadBool("TextureTrans", true)) in.Skip(); // switched off
    UpdateMatrix();
    return true;
}

void MaterialTexTrans::LoadPlacement(const ISerializer &in) {
    angle_ = in.ReadFloat("RotateAngle");
    // Starts with the default center, so that it remains if ReadValue writes nothing.
    std::array center{center_.x, center_.y};
    in.ReadValue(ParamValueType::Vector2, "RotateCenter", center);
    center_ = {center[0], center[1]};
    mirror_ = uint8_t(in.ReadInt("MirrorRepeat", 0));
    for (const auto &[names, axis] : {std::pair{&kU, &u_}, {&kV, &v_}}) {
        axis->scale = in.ReadFloat(names->scale);
        axis->offset = in.ReadFloat(names->offset);
        // Set directly rather than by SetLoop. The end offset is still kNoEnd here, and the file
        // may give one below even for a loop.
        axis->clock.loop = in.ReadBool(names->loop, true);
        // A time that is too short for a clock is ignored and leaves the default length of 100.
        axis->SetTime(in.ReadFloat(names->time));
        if (in.HasAttribute(names->endOffset)) axis->endOffset = in.ReadFloat(names->endOffset);
    }
}

void MaterialTexTrans::LoadAnimation(const ISerializer &in) {
    // The path and the name must both be set before LoadUVKeyframes, which uses them to find the
    // curve. The clocks keep the lengths from the file instead of taking that of the curve.
    curvePath_ = in.ReadText("UVOffsetCurvePath");
    curveName_ = in.ReadText("UVOffsetCurveName");
    LoadUVKeyframes();
    // For example, an old file with a speed of 0.001 gets 0.001 * 100 = 0.1. The clock then runs
    // at 0.1 with a rate of 0.01, which is again 0.001 per millisecond.
    for (const auto &[names, axis] : {std::pair{&kU, &u_}, {&kV, &v_}}) {
        // Old files have no length for the clocks. Their speed is the offset per millisecond.
        axis->SetSpeed(in.ReadFloat(names->speed) * (in.HasAttribute(names->time) ? 1 : Axis::kDefaultTime));
        axis->autoPlay = in.ReadBool(names->autoPlay, true);
        axis->StartAutoPlay();
    }
    // Also gives the rotation clock its length, which is not in the file.
    SetRotateSpeed(in.ReadFloat("RotateSpeed"));
}

} // namespace kivo::render
