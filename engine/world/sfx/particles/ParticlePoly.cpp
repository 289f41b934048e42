#include "engine/world/sfx/particles/ParticlePoly.h"

#include "engine/world/WorldState.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/SpriteRate.h"
#include "engine/world/sfx/data/ParticleFxData.h"

#include <numbers>

namespace kivo::world {

using math3d::Vector3;
using Record = ParticlePolyFxData;

namespace {

constexpr SfxBatchRule kRule = {.name = "SameParticlePolies", .mostShapes = 1999, .isDivisible = true};
constexpr float kLeastMergedAlpha = 0.9f;
constexpr float kAgainstTruncation = 0.002f; // 200 / 255 * 255 is to be 200

bool MayTurn(const Record &record) {
    return record.randomOrigRotate || record.textureClockRotate != 0 || record.origRotation != 0 ||
           record.origRotationRandom != 0 || record.spin != 0 || record.spinRandom != 0;
}

} // namespace

// --- Making

bool ParticlePoly::InitFromData(const SfxBaseData &base, int level) {
    if (!Emitter::InitFromData(base, level)) return false;
    const Record &record = GetRecord<Record>();
    if (!record.texture) {
        common::LogError("Particle's texture load failed!");
        return false;
    }
    if (record.isSprBlend && record.sprWorkMode != kLastFrame)
        CheckSpriteRate(record.sprWorkMode != 0, *record.texture, record.minSpriteLifespan, record.sprSpeedRate, *this);
    keepsPrevious_ = record.alongMoveDir;
    EstimateBounds(record.maxRadius * GetLargestExtent());
    PrepareDrawing();
    return true;
}

void ParticlePoly::PrepareDrawing() {
    const Record &record = GetRecord<Record>();
    curves_.Init(record);
    writer_.Init(record, record.outline, record.isSprBlend);
    CreateRenderItem({kRule, writer_.GetShape(), record.isSprBlend});
    writer_.FindFadeParams(GetParams());
}

float ParticlePoly::GetLargestExtent() const {
    const Record &record = GetRecord<Record>();
    const float width = record.spriteScaleFrame.GetKeyCount() > 0 ? record.spriteScaleFrame.GetMaxValue() : 1;
    return std::max(width, record.sizeRatio.GetMaxValue() * (record.scaleStyle == 0 ? width : 1));
}

void ParticlePoly::InitParticle(uint32_t index) {
    const Record &record = GetRecord<Record>();
    utils::Random &random = root_->GetRandom();
    const float halfTurn = record.randomOrigRotate ? std::numbers::pi_v<float> : 0;
    const float rotation = random.NextFloat(-record.origRotationRandom, record.origRotationRandom + halfTurn);
    const float spin = random.NextFloat(-record.spinRandom, record.spinRandom);
    const float size = random.NextFloat(record.minRadius, record.maxRadius);
    const float start = record.HasSheet() && record.sprStartRandom
                            ? random.NextFloat(0, 1)
                            : GetStartPhase(*record.texture, record.sprStartIdx, record.sprWorkMode != 0);

    particles_.look[index] = {.rotation =
                                  record.textureClockRotate + (rotation + record.origRotation) * record.rotationSign,
                              .spin = (spin + record.spin) / particles_.life[index] * record.rotationSign,
                              .phase = start * record.texture->GetFrameTimeLength()};
    particles_.scale[index] *= size;
    if (record.alongMoveDir) {
        lastDirections_.resize(particles_.slot.size());
        lastDirections_[particles_.slot[index]] = {};
    }
}

// --- A frame

void ParticlePoly::UpdateGeometry(const math3d::Matrix &view, const math3d::Matrix &) {
    if (state_ == SfxState::Shutdown) return;
    const Record &record = GetRecord<Record>();
    Step();
    effectColor_ = record.colorFrame.Sample(LifeFraction());
    axes_ = ParticleAxes::Of(record, view, GetSpaceNode()->GetWorldRotation());
    reference_ = GetReferencePlacement();
}

float ParticlePoly::GetSortDistance(const Vector3 &eye) const {
    return IsOrderless() ? 0 : SfxBase::GetSortDistance(eye);
}

bool ParticlePoly::CanMergeRender() const {
    return Emitter::CanMergeRender() && GetRecord<Record>().effectColorName.empty() &&
           alphaPercent_ > kLeastMergedAlpha;
}

void ParticlePoly::Draw(render::ISceneContext &context) {
    g_worldCounters.renderParticles += int(particles_.count);
    Submit(context, particles_.count);
}

// --- The quads

ParticlePoly::Tint ParticlePoly::GetTint() const {
    const Float4 own = UnpackBytes(ToVertexColor(effectColor_)), one = {1, 1, 1, 1};
    const uint32_t type = GetRecord<Record>().colorType;
    const Tint mixed = type == kOfEffect  ? Tint{{}, own}
                       : type == kProduct ? Tint{own / 255, {}}
                       : type == kAverage ? Tint{one / 2, own / 2}
                                          : Tint{one, {}};
    const Float4 alpha = {1, 1, 1, std::clamp(alphaPercent_, 0.f, 1.f)};
    return {mixed.factor * alpha, mixed.offset * alpha + kAgainstTruncation};
}

float ParticlePoly::GetSheetTime() const { return curTime_ * 1000 * GetRecord<Record>().sprSpeedRate; }

SheetFrame ParticlePoly::GetFrame(uint32_t index, float lifeFraction) const {
    const Record &record = GetRecord<Record>();
    const float length = record.texture->GetFrameTimeLength();
    const float played =
        record.sprWorkMode == kByTime ? particles_.age[index] * 1000 * record.sprSpeedRate : lifeFraction * length;
    const float time =
        record.sprWorkMode < kLastFrame ? std::fmod(played + particles_.look[index].phase, length) : length;
    return SheetFrame::At(*record.texture, time, record.isSprBlend);
}

// In the world, of the length 1. One that has come to rest keeps the last that it had.
Vector3 ParticlePoly::FindMoveDirection(uint32_t index) {
    Vector3 direction = particles_.velocity[index];
    Vector3 &last = lastDirections_[particles_.slot[index]];
    if (direction.IsZero()) direction = GetDrawnPositions()[index] - particles_.previous[index];
    if (!direction.IsZero()) last = direction;
    direction = Turned(last, reference_.rotation);
    return direction.IsZero() ? axes_.up : direction.Normalized();
}

Vector3 ParticlePoly::GetSideOf(const Vector3 &moveDirection) const {
    if (GetRecord<Record>().dirType != ParticleAxes::AlongDirection)
        return moveDirection.Cross(axes_.facing).Normalized();
    return moveDirection.Cross(axes_.up).Cross(moveDirection).Normalized();
}

// Simple quads are plain, show all of their texture, and do not lie along their way.
template <bool isSimple>
void ParticlePoly::WriteQuads(std::byte *out, uint32_t first, uint32_t end) {
    // Copies: for all that the compiler knows, writing a vertex changes any member.
    const Record &record = GetRecord<Record>();
    const bool hasSheet = record.HasSheet(), isHeightARatio = record.scaleStyle == 0;
    const bool isInWorld = IsInWorldSpace(), mayTurn = MayTurn(record);
    const float flip = record.textureFlip ? -1 : 1;
    const Tint tint = GetTint();
    const Vector3 scale = reference_.scale;
    math3d::Matrix toWorld;
    reference_.ToMatrix(toWorld);
    const Float4 toX = Load4(toWorld.m[0]), toY = Load4(toWorld.m[1]), toZ = Load4(toWorld.m[2]),
                 origin = Load4(toWorld.m[3]);
    const Float4 commonRight = ToFloat4(axes_.right), commonUp = ToFloat4(axes_.up);
    const Vector3 *positions = GetDrawnPositions(), *sizes = GetDrawnScales();
    const float *ages = particles_.age.data(), *lives = particles_.life.data();
    const ParticleLook *looks = particles_.look.data();
    const size_t stride = GetShape().GetBytes();

    // The curves are read ahead, in a loop that is short enough for the processor to overlap many of its rounds.
    constexpr uint32_t kAhead = 64;
    LifeCurves::Value values[kAhead];
    for (uint32_t i = first; i < end; ++i, out += stride) {
        const uint32_t read = (i - first) % kAhead;
        if (read == 0) [[unlikely]]
            curves_.Read(ages + i, lives + i, {values, std::min(kAhead, end - i)});
        const auto &[color, factors] = values[read];
        const float halfWidth = sizes[i].x * scale.x * factors[0];
        const float halfHeight = sizes[i].y * scale.y * factors[1] * (isHeightARatio ? factors[0] : 1);
        Float4 center = Load4(&positions[i].x);
        if (!isInWorld) center = toX * center[0] + toY * center[1] + toZ * center[2] + origin;
        Float4 right = commonRight, up = commonUp;
        if (!isSimple && record.alongMoveDir) {
            const Vector3 direction = FindMoveDirection(i);
            right = ToFloat4(GetSideOf(direction));
            up = ToFloat4(direction);
            center += up * halfHeight;
        }
        if (mayTurn) {
            float angle = looks[i].rotation + ages[i] * looks[i].spin;
            if (halfWidth * halfHeight * scale.z < 0) angle = -angle;
            const Float4 turn = SineAndCosine(angle), unturned = right;
            right = up * turn[0] + unturned * turn[1];
            up = up * turn[1] - unturned * turn[0];
        }
        right *= halfWidth * flip;
        up *= halfHeight;

        if constexpr (isSimple) {
            SfxQuadWriter::WritePlain(center, right, up, tint.Apply(color), render::kWholeTexture, out);
        } else {
            const float lifeFraction = ages[i] / lives[i];
            if (GetShape().layout == SfxLayout::Fade)
                writer_.SampleFadeParams(GetParams(), &shaderParams_, lifeFraction);
            writer_.Write({center, right, up, tint.Apply(color), hasSheet ? GetFrame(i, lifeFraction) : SheetFrame()},
                          out);
        }
    }
}

uint32_t ParticlePoly::FillVertices(std::span<std::byte> out, uint32_t first) {
    const Record &record = GetRecord<Record>();
    const uint32_t end = std::min(first + uint32_t(out.size() / GetShape().GetBytes()), particles_.count);
    if (writer_.IsPlain() && !record.HasSheet() && !record.alongMoveDir)
        WriteQuads<true>(out.data(), first, end);
    else
        WriteQuads<false>(out.data(), first, end);

    // The last particle's. ToVertexColor is its own inverse.
    if (!record.effectColorName.empty() && end > first)
        SetEffectColor(
            ToVertexColor(GetTint().Apply(curves_.Sample(particles_.age[end - 1] / particles_.life[end - 1]).color)));
    return end - first;
}

} // namespace kivo::world
