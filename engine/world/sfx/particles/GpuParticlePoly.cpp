/*
 * Draws particle systems as instances of one shared quad, which the shader turns, scales and
 * colors. PrepareDrawing decides whether the record qualifies, and the other overrides follow that
 * decision or fall back to ParticlePoly. ApplyLook uploads the curves and picture frames as tables
 * that the whole batch shares. For each draw, SetSystems passes on what differs between the
 * systems, and FillInstances writes the particles next to a stream that names the system of each.
 */
#include "engine/world/sfx/particles/GpuParticlePoly.h"

#include "engine/device/KivoDevice.h"
#include "engine/math3d/ColorChannels.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/geometry/IInstanceInfo.h"
#include "engine/render/geometry/IVertexBuffer.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/rm/ResourceManager.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/ParticleFxData.h"

#include <bit>

namespace kivo::world {

using common::g_interfaces;
using common::LogError;
using Record = ParticlePolyFxData;

namespace {

// The sizes of the shader's arrays.
constexpr uint32_t kMaxSystems = 20, kTableSize = 32, kMaxFrames = 64;
// An instance takes 48 bytes, so 87381 of them make 4,194,288 bytes, 16 less than 4 MiB.
constexpr uint32_t kMaxInstances = 87381; // of one draw: just under 4 MiB
// SetSystems relies on maxEffects: its arrays hold kMaxSystems entries and it does not check the
// number of members.
constexpr SfxBatchRule kRule = {
    .name = "SameGpuParticlePolies", .maxShapes = kMaxInstances, .maxEffects = kMaxSystems, .waitsWhenFull = true};

using Row = std::array<float, 4>;

Row ToRow(const math3d::Vector3 &v, float w) { return {v.x, v.y, v.z, w}; }

void SetRows(render::IParamTable &params, const char *name, const Row *rows, size_t count) {
    params.SetFloats(name, rows->data(), uint32_t(4 * count));
}

// One normal quad, and one with a flipped picture.
auto &g_unitQuads = *new std::array<common::Held<render::IVertexBuffer>, 2>;

common::Held<render::IVertexBuffer> CreateUnitQuad(bool isFlipped) {
    // Flipping swaps the horizontal texture coordinates, 0 and 1, and leaves the corners alone.
    // These run from -1 to 1, which is why an instance carries half its size.
    const float left = isFlipped, right = !isFlipped;
    const float vertices[][5] = {{-1, -1, 0, left, 1}, {-1, 1, 0, left, 0}, {1, 1, 0, right, 0}, {1, -1, 0, right, 1}};
    const uint16_t indices[] = {0, 1, 2, 0, 2, 3};
    rm::ResourceManager &resources = rm::ResourceManager::Instance();
    auto indexBuffer = resources.CreateResource(rm::IndexBufferDesc{.size = sizeof indices, .data = indices});
    auto vertexBuffer = resources.CreateResource(rm::VertexBufferDesc{sizeof vertices, vertices});
    if (!indexBuffer || !vertexBuffer) {
        indexBuffer ? LogError("error:device->CreateVertexBuffer") : LogError("error:device->CreateIndexBuffer");
        return nullptr;
    }
    common::Held<render::IVertexBuffer> quad(g_interfaces.renderer->CreateVertexBuffer(
        {.layout = device::GetPosTexStreamAssignment(), .indexed = true}, "GpuParticlePoly - poly_unit_vb"));
    quad->SetPrimitiveType(device::PrimitiveType::TriangleList);
    quad->SetStream(0, std::move(vertexBuffer));
    quad->SetIndexBuffer(std::move(indexBuffer));
    return quad;
}

// Null when the device refuses.
render::IVertexBuffer *GetUnitQuad(bool isFlipped) {
    // A failed attempt leaves the entry null, so the next call tries again.
    if (!g_unitQuads[isFlipped]) g_unitQuads[isFlipped] = CreateUnitQuad(isFlipped);
    return g_unitQuads[isFlipped].get();
}

// The cast is unchecked: every member of the batch must be a GpuParticlePoly.
const GpuParticlePoly &SystemOf(const SfxDraw &member) { return static_cast<GpuParticlePoly &>(*member.effect); }

} // namespace

// --- Creation and release

void GpuParticlePoly::ReleaseUnitQuads() { g_unitQuads = {}; }

// Refuses whatever the shader cannot reproduce, so that such records take the path of the base
// class. The record must have a texture by now.
bool GpuParticlePoly::CanDrawOnGpu() const {
    const Record &record = GetRecord<Record>();
    const device::KivoDevice *device = device::KivoDevice::Current();
    if (!device || !device->GetCaps().instancing || !record.decalTech.empty()) return false;
    if (record.isSprBlend || record.alongMoveDir || record.depthBiasWorld != 0) return false;
    // The shader does not support outlines, and the glow pass does not support instances.
    if (!record.outline.vertices.empty() || HasGlow()) return false;
    // The limit also protects SetTables, whose array for the frames has kMaxFrames entries.
    if (record.texture->IsSingleTexture()) return record.texture->GetFrameCount() <= int(kMaxFrames);
    LogError("spr file %s used in fx %s not standard", record.texture->GetName(), root_->GetFileName().c_str());
    return false;
}

void GpuParticlePoly::PrepareDrawing() {
    // The cheap checks come first, so that no quad is created for a record that cannot use it. The
    // result has to be settled before the render item, the tables and the batch key are made, as
    // all of them depend on it.
    isOnGpu_ = CanDrawOnGpu() && GetUnitQuad(GetRecord<Record>().textureFlip) && GetOwnTechnique();
    isOnGpu_ ? DescribeRenderItem({kRule}) : ParticlePoly::PrepareDrawing();
}

void GpuParticlePoly::CreateRenderItem() {
    ParticlePoly::CreateRenderItem();
    if (!IsOnGpu()) return;
    // The base class has just created the item; here its source becomes the unit quad, two
    // triangles with four vertices.
    GetRenderItem()->SetSource(GetUnitQuad(GetRecord<Record>().textureFlip));
    GetRenderItem()->SetRange({.primitiveCount = 2, .vertexCount = 4});
}

void GpuParticlePoly::ApplyLook() {
    ParticlePoly::ApplyLook();
    if (IsOnGpu()) SetTables();
}

render::ITechnique *GpuParticlePoly::GetOwnTechnique() const {
    const Record &record = GetRecord<Record>();
    return SfxSharedRes::Instance().GetGpuTechnique(record.colorType, record.sprWorkMode,
                                                    IsHsvBlendMode(record.blendMode));
}

render::ITechnique *GpuParticlePoly::GetTechnique(SfxPassKind kind) {
    if (!IsOnGpu()) return ParticlePoly::GetTechnique(kind);
    // A debug technique takes precedence over the one for the record.
    render::ITechnique *debug = SfxSharedRes::Instance().GetDebugTechnique(kind, true);
    return debug ? debug : GetOwnTechnique();
}

void GpuParticlePoly::SetTables() {
    const Record &record = GetRecord<Record>();
    render::IParamTable &params = GetParams();
    Row colors[kTableSize], sizes[kTableSize];
    for (uint32_t i = 0; i < kTableSize; ++i) {
        // Dividing by 31 rather than 32 puts the first sample exactly at birth, 0, and the last
        // exactly at death, 1.
        const float time = float(i) / (kTableSize - 1);
        colors[i] = math3d::ToChannels(record.colorFramePar.Sample(time));
        sizes[i] = {record.spriteScaleFrame.Sample(time), record.sizeRatio.Sample(time), 1, 1};
    }
    SetRows(params, "color_key", colors, kTableSize);
    SetRows(params, "wh_key", sizes, kTableSize);
    // Other styles leave the parameter as it is.
    if (record.scaleStyle == 0 || record.scaleStyle == 1)
        params.SetFloat("scale_control_ration_wh", record.scaleStyle == 0 ? 1 : -1);
    if (!record.HasSheet()) return;

    const int32_t count = record.texture->GetFrameCount();
    Row frames[kMaxFrames];
    for (int32_t i = 0; i < count; ++i) {
        render::TextureFrame frame;
        record.texture->GetFrame(i, frame);
        frames[i] = {frame.uv.left, frame.uv.top, frame.uv.right, frame.uv.bottom};
    }
    // The second value is the time of a single frame: a length of 800 with 16 frames gives 50.
    const Row info = {float(count), record.texture->GetFrameTimeLength() / float(count), record.sprSpeedRate, 0};
    SetRows(params, "spr_key", frames, size_t(count));
    SetRows(params, "spr_info", &info, 1);
}

// --- Drawing

// All members of a batch share one set of tables and one alpha.
uint64_t GpuParticlePoly::GetOwnBatchKey() const {
    // The address of the record is combined with the bits of the alpha in the upper half. An alpha
    // of 1 contributes 0x3F800000 there. The bits are compared exactly, so even a tiny difference
    // in alpha separates two systems. OnAlphaChanged must therefore invalidate the key.
    return IsOnGpu() ? uintptr_t(&GetRecord()) ^ uint64_t(std::bit_cast<uint32_t>(alphaPercent_)) << 32 : 0;
}

// Fills one entry per member, in the order by which DrawShapes numbers them. The alpha and the
// facing direction are taken from this system alone and apply to the whole batch.
void GpuParticlePoly::SetSystems(std::span<const SfxDraw> members) {
    Row ups[kMaxSystems], rights[kMaxSystems], matrices[3 * kMaxSystems], colors[kMaxSystems];
    for (size_t i = 0; i < members.size(); ++i) {
        const GpuParticlePoly &system = SystemOf(members[i]);
        ups[i] = ToRow(system.axes_.up, system.reference_.scale.x);
        rights[i] = ToRow(system.axes_.right, system.reference_.scale.y);
        colors[i] = math3d::ToChannels(system.effectColor_);
        math3d::Matrix toWorld;
        system.reference_.ToMatrix(toWorld);
        // Each matrix is passed as three rows made from its first three columns, so the
        // translation in m[3] ends up in the fourth lanes. The fourth column is left out.
        const auto &m = toWorld.m;
        for (size_t column = 0; column < 3; ++column)
            matrices[3 * i + column] = {m[0][column], m[1][column], m[2][column], m[3][column]};
    }
    render::IParamTable &params = GetParams();
    SetRows(params, "InstUpDir", ups, members.size());
    SetRows(params, "InstRightDir", rights, members.size());
    SetRows(params, "InstWorldMat", matrices, 3 * members.size());
    SetRows(params, "InstColor_g", colors, members.size());
    params.SetFloat("script_alpha", alphaPercent_);
    params.SetVector3("forward_dir", &axes_.facing.x);
}

bool GpuParticlePoly::DrawShapes(render::ISceneContext &context, std::span<const SfxDraw> members, uint32_t count,
                                 const math3d::Matrix *world) {
    // `count` is the sum over all members. It exceeds kMaxInstances only for a lone system:
    // 100,000 particles are drawn as 87,381 and then 12,619. With several members there is a
    // single round and `done` stays 0, so subtracting it from each member's count is correct.
    if (!IsOnGpu()) return ParticlePoly::DrawShapes(context, members, count, world);
    SetSystems(members);
    // Only a single large system needs more than one draw.
    for (uint32_t done = 0; done < count; done += kMaxInstances) {
        const uint32_t drawn = std::min(count - done, kMaxInstances);
        render::IInstanceInfo &instances = *g_interfaces.renderer->GetInstanceInfo(true);
        instances.SetLayoutVariant(render::InstanceLayout::Particle);
        constexpr uint32_t stream = render::kFirstInstanceStream;
        auto *blocks = static_cast<ParticleInstance *>(instances.AddStream(stream, sizeof(ParticleInstance), drawn));
        auto *owners = static_cast<uint32_t *>(instances.AddStream(stream + 1, sizeof(uint32_t), drawn));
        // Without memory for either stream the rest is not drawn; rounds that were already
        // submitted stay.
        if (!blocks || !owners) return false;
        for (size_t i = 0; i < members.size(); ++i) {
            const uint32_t own = std::min(members[i].count - done, drawn);
            SystemOf(members[i]).FillInstances({blocks, own}, done);
            // Sets every byte of an entry to the member's number, so member 3 writes 0x03030303. A
            // number below kMaxSystems fits into a byte.
            std::memset(owners, int(i), own * sizeof *owners);
            blocks += own;
            owners += own;
        }
        SubmitRenderItem(context, nullptr, &instances);
    }
    return true;
}

// Load4 reads four floats even from a Vector3, so the arrays of positions and scales must be
// readable one float beyond the last particle. `first` and the length of `out` must stay within
// the living particles.
void GpuParticlePoly::FillInstances(std::span<ParticleInstance> out, uint32_t first) const {
    const math3d::Vector3 *positions = GetDrawnPositions() + first, *sizes = GetDrawnScales() + first;
    const float *ages = particles_.age.data() + first, *lives = particles_.life.data() + first;
    const ParticleLook *looks = particles_.look.data() + first;
    // `times` has the life fraction and the age in its first two lanes.
    const auto write = [&](size_t i, Float4 times) {
        // This also writes a stray fourth lane over `phase`, so the phase has to be stored
        // afterwards.
        Store4(&out[i].position, Load4(&positions[i].x));
        out[i].phase = looks[i].phase;
        // Joins the first two lanes of each: width, height, life fraction, age.
        Store4(&out[i].width, _mm_movelh_ps(Load4(&sizes[i].x), times));
        Store4(&out[i].rotation, Load4(&looks[i].rotation));
    };
    size_t i = 0;
    for (; i + 4 <= out.size(); i += 4) {
        const Float4 age = Load4(ages + i), fraction = age / Load4(lives + i);
        // Interleaves four particles into pairs: `low` is f0 a0 f1 a1 and `high` is f2 a2 f3 a3.
        // Moving the upper half down then yields the second particle of each.
        const Float4 low = _mm_unpacklo_ps(fraction, age), high = _mm_unpackhi_ps(fraction, age);
        write(i, low);
        write(i + 1, _mm_movehl_ps(low, low));
        write(i + 2, high);
        write(i + 3, _mm_movehl_ps(high, high));
    }
    for (; i < out.size(); ++i) write(i, Float4{ages[i] / lives[i], ages[i]});
}

} // namespace kivo::world
