#include "engine/world/sfx/particles/ParticlePoly.h"

#include "engine/math3d/Angles.h"
#include "engine/world/WorldState.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/SpriteRate.h"
#include "engine/world/sfx/data/ParticleFxData.h"

namespace kivo::world {

using math3d::Vector3;
using Record = ParticlePolyFxData;

namespace {

constexpr SfxBatchRule kRule = {.name = "SameParticlePolies", .maxShapes = 1999, .isDivisible = true};
constexpr float kMinMergedAlpha = 0.9f;
constexpr float kAgainstTruncation = 0.002f; // so that 200 / 255 * 255 gives 200

bool MayTurn(const Record &record) {
    return record.randomOrigRotate || record.textureClockRotate != 0 || record.origRotation != 0 ||
           record.origRotationRandom != 0 || record.spin != 0 || record.spinRandom != 0;
}

// Sines and cosines of the rotations of up to LifeCurves::Block::kMax particles. Hot path.
struct Turns {
    void Read(const ParticleLook *looks, const float *ages, uint32_t count) {
        constexpr float kTurnsPerRadian = 0.15915494f;
        const auto turnOf = [=](uint32_t i) { return (looks[i].rotation + ages[i] * looks[i].spin) * kTurnsPerRadian; };
        uint32_t i = 0;
        for (; i + 4 <= count; i += 4) {
            const Float4 turns = {turnOf(i), turnOf(i + 1), turnOf(i + 2), turnOf(i + 3)};
            Store4(sines + i, SineOfTurns(turns));
            Store4(cosines + i, SineOfTurns(turns + 0.25f));
        }
        for (; i < count; ++i) {
            const Float4 both = SineOfTurns(Float4{0, 0.25f} + turnOf(i));
            sines[i] = both[0], cosines[i] = both[1];
        }
    }

    alignas(16) float sines[LifeCurves::Block::kMax], cosines[LifeCurves::Block::kMax];
};

} // namespace

// --- Creation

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
    writer_.Init(record, record.outline, record.isSprBlend);
    DescribeRenderItem({kRule, writer_.GetShape(), record.isSprBlend});
    if (GetShape().layout == SfxLayout::Fade) writer_.FindFadeParams(GetParams());
}

float ParticlePoly::GetLargestExtent() const {
    const Record &record = GetRecord<Record>();
    const float width = record.spriteScaleFrame.GetKeyCount() > 0 ? record.spriteScaleFrame.GetMaxValue() : 1;
    return std::max(width, record.sizeRatio.GetMaxValue() * (record.scaleStyle == 0 ? width : 1));
}

void ParticlePoly::InitParticle(uint32_t index) {
    const Record &record = GetRecord<Record>();
    utils::Random &random = root_->GetRandom();
    const float halfTurn = record.randomOrigRotate ? math3d::kPi : 0;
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

// --- Every frame

void ParticlePoly::AdvanceTime() {
    Emitter::AdvanceTime();
    UpdateOffScreen();
}

void ParticlePoly::UpdateGeometry(const math3d::Matrix &view, const math3d::Matrix &) {
    if (state_ == SfxState::Shutdown) return;
    const Record &record = GetRecord<Record>();
    Step();
    effectColor_ = record.colorFrame.Sample(LifeFraction());
    axes_ = ParticleAxes::Of(record, view, GetSpaceNode()->GetWorldRotation());
    reference_ = GetReferencePlacement();
}

float ParticlePoly::GetSortDistance(const Vector3 &eye) const {
    return IsOrderIndependent() ? 0 : SfxBase::GetSortDistance(eye);
}

bool ParticlePoly::CanMergeRender() const {
    return Emitter::CanMergeRender() && GetRecord<Record>().effectColorName.empty() && alphaPercent_ > kMinMergedAlpha;
}

void ParticlePoly::Draw(render::ISceneContext &context) {
    g_worldCounters.renderParticles += int(particles_.count);
    Submit(context, particles_.count);
}

// --- The quads

ParticleTint ParticlePoly::GetTint() const {
    const Float4 own = UnpackBytes(ToVertexColor(effectColor_)), one = {1, 1, 1, 1};
    const uint32_t type = GetRecord<Record>().colorType;
    const ParticleTint mixed = type == kOfEffect  ? ParticleTint{{}, own}
                               : type == kProduct ? ParticleTint{own / 255, {}}
                               : type == kAverage ? ParticleTint{one / 2, own / 2}
                                                  : ParticleTint{one, {}};
    const Float4 alpha = {1, 1, 1, std::clamp(alphaPercent_, 0.f, 1.f)};
    return {mixed.factor * alpha, mixed.offset * alpha + kAgainstTruncation};
}

float ParticlePoly::GetSheetTime() const { return WithinSheet(curTime_ * 1000 * GetRecord<Record>().sprSpeedRate); }

SheetFrame ParticlePoly::GetFrame(uint32_t index, float lifeFraction) const {
    const Record &record = GetRecord<Record>();
    const float length = record.texture->GetFrameTimeLength();
    const float played =
        record.sprWorkMode == kByTime ? particles_.age[index] * 1000 * record.sprSpeedRate : lifeFraction * length;
    const float time =
        record.sprWorkMode < kLastFrame ? std::fmod(played + particles_.look[index].phase, length) : length;
    return SheetFrame::At(*record.texture, time, record.isSprBlend);
}

// World-space unit vector. A particle that has stopped keeps its last direction.
Vector3 ParticlePoly::FindMoveDirection(uint32_t index) {
    Vector3 direction = particles_.velocity[index];
    Vector3 &last = lastDirections_[particles_.slot[index]];
    if (direction.IsZero()) direction = GetDrawnPositions()[index] - particles_.previous[index];
    if (!direction.IsZero()) last = direction;
    direction = Rotated(last, reference_.rotation);
    return direction.IsZero() ? axes_.up : direction.Normalized();
}

Vector3 ParticlePoly::GetSideOf(const Vector3 &moveDirection) const {
    if (GetRecord<Record>().dirType != ParticleAxes::AlongDirection)
        return moveDirection.Cross(axes_.facing).Normalized();
    return moveDirection.Cross(axes_.up).Cross(moveDirection).Normalized();
}

// Simple quads have plain vertices, show the whole texture, and are not aligned with the motion.
template <bool isSimple, bool turns>
void ParticlePoly::WriteQuads(std::byte *out, uint32_t first, uint32_t end) {
    // Local copies, because the compiler has to assume that writing a vertex changes any member.
    const Record &record = GetRecord<Record>();
    const bool hasSheet = record.HasSheet(), isInWorld = IsInWorldSpace();
    const ParticleTint tint = GetTint();
    const Float4 scale = ToFloat4(reference_.scale);
    math3d::Matrix toWorld;
    reference_.ToMatrix(toWorld);
    const Float4 toX = Load4(toWorld.m[0]), toY = Load4(toWorld.m[1]), toZ = Load4(toWorld.m[2]),
                 origin = Load4(toWorld.m[3]);
    const Float4 commonRight = ToFloat4(axes_.right), commonUp = ToFloat4(axes_.up);
    const float flip = record.textureFlip ? -1 : 1;
    const size_t stride = isSimple ? SfxShape::Quad().GetBytes() : GetShape().GetBytes();

    // Look up curves and angles first, in short loops whose iterations the processor can overlap.
    LifeCurves::Block curves;
    Turns angles;
    for (uint32_t count; first < end; first += count) {
        count = std::min(LifeCurves::Block::kMax, end - first);
        const float *ages = particles_.age.data() + first, *lives = particles_.life.data() + first;
        const Vector3 *positions = GetDrawnPositions() + first, *sizes = GetDrawnScales() + first;
        record.curves.Read(ages, lives, count, tint, curves);
        if constexpr (turns) angles.Read(particles_.look.data() + first, ages, count);

        for (uint32_t i = 0; i < count; ++i, out += stride) {
            const Float4 size = Load4(&sizes[i].x) * scale * curves.sizes[i];
            const Float4 halfWidth = _mm_shuffle_ps(size, size, 0), halfHeight = _mm_shuffle_ps(size, size, 0x55);
            Float4 center = Load4(&positions[i].x);
            if (!isInWorld) center = toX * center[0] + toY * center[1] + toZ * center[2] + origin;
            Float4 right = commonRight, up = commonUp;
            if (!isSimple && record.alongMoveDir) {
                const Vector3 direction = FindMoveDirection(first + i);
                right = ToFloat4(GetSideOf(direction));
                up = ToFloat4(direction);
                center += up * halfHeight;
            }
            if constexpr (turns) {
                const bool isMirrored = size[0] * size[1] * scale[2] < 0;
                const Float4 unturned = right;
                const float sine = isMirrored ? -angles.sines[i] : angles.sines[i], cosine = angles.cosines[i];
                right = up * sine + unturned * cosine;
                up = up * cosine - unturned * sine;
            }
            right *= halfWidth * flip;
            up *= halfHeight;

            if constexpr (isSimple) {
                SfxQuadWriter::WritePlain(center, right, up, curves.colors[i], render::kWholeTexture, out);
            } else {
                const float lifeFraction = ages[i] / lives[i];
                if (GetShape().layout == SfxLayout::Fade)
                    writer_.SampleFadeParams(GetParams(), &shaderParams_, lifeFraction);
                const SheetFrame frame = hasSheet ? GetFrame(first + i, lifeFraction) : SheetFrame();
                writer_.Write({center, right, up, curves.colors[i], frame}, out);
            }
        }
    }
}

uint32_t ParticlePoly::FillVertices(std::span<std::byte> out, uint32_t first) {
    const Record &record = GetRecord<Record>();
    const uint32_t end = std::min(first + uint32_t(out.size() / GetShape().GetBytes()), particles_.count);
    const auto write = [&]<bool isSimple>(std::bool_constant<isSimple>) {
        MayTurn(record) ? WriteQuads<isSimple, true>(out.data(), first, end)
                        : WriteQuads<isSimple, false>(out.data(), first, end);
    };
    if (writer_.IsPlain() && !record.HasSheet() && !record.alongMoveDir)
        write(std::true_type());
    else
        write(std::false_type());

    // The color of the last particle. ToVertexColor is its own inverse.
    if (!record.effectColorName.empty() && end > first)
        SetEffectColor(ToVertexColor(PackBytes(
            GetTint().Apply(record.curves.Sample(particles_.age[end - 1] / particles_.life[end - 1]).color))));
    return end - first;
}

} // namespace kivo::world
