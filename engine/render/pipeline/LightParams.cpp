#include "engine/common/log/LogPrint.h"
#include "engine/render/FrameCounters.h"
#include "engine/render/RenderSwitches.h"
#include "engine/render/pipeline/EngineParams.h"
#include "engine/render/pipeline/LightBase.h"
#include "engine/render/pipeline/SlotWriter.h"
#include "engine/render/pipeline/SpotCone.h"
#include "engine/render/shadow/ShadowMapMgr.h"

#include <optional>
#include <utility>

// Converts a light usage to the light records of the shaders.

namespace kivo::render {

using enum ShaderSemantic;
using math3d::Vector3;

namespace {

// Five rows of four floats. The defaults give no light, and nothing that a shader would divide by zero.
struct LightRecord {
    SlotWriter::Four cone{}; // of a spot light
    Vector3 color;
    float type = 0;
    SlotWriter::Four shaderParam{};
    Vector3 positionOrDirection{std::bit_cast<float>(0x43071a5e), 0,
                                0}; // position of a point or spot light, else direction
    float range = 0.001f;
    SlotWriter::Four cutoffAndBias{1, 0, 0, 0};
};
static_assert(sizeof(LightRecord) == 80);

struct LightRecords {
    LightRecord main, directional;
    std::array<LightRecord, 4> points; // including spot lights
    int32_t pointCount = 0;
    bool hasDirectional = false;

    void SetMain(const LightBase &light);
    void Add(const LightBase &light);
};

LightRecord MakeRecord(const LightBase &light) {
    const math3d::Color &diffuse = light.GetDiffuse(), &reference = light.GetPointLightRef();
    const Vector3 color{diffuse.r - reference.r, diffuse.g - reference.g, diffuse.b - reference.b};
    LightRecord record{.color = color * light.GetIntensity(),
                       .type = float(light.GetType()),
                       .shaderParam = light.GetShaderParam(),
                       .positionOrDirection = light.GetDirection(),
                       .cutoffAndBias = light.GetCutoffAndBias()};
    if (light.GetType() != LightType::Directional) {
        record.positionOrDirection = light.GetPosition();
        record.range = light.GetRange();
    }
    if (light.GetType() == LightType::Spot) record.cone = GetSpotCone(light, light.GetDirection());
    return record;
}

// Shadows need the direction even if the light illuminates nothing.
void LightRecords::SetMain(const LightBase &light) {
    if (light.IsLitEnabled()) main = MakeRecord(light);
    if (light.GetType() == LightType::Directional) main.positionOrDirection = light.GetDirection();
}

// Many draws per frame run into this. It is logged once, and again only after a frame without it.
void ReportExtraDirectionalLight() {
    static std::optional<uint32_t> last;
    const bool isKnown = last && g_frameNumber - *last <= 1;
    last = g_frameNumber;
    if (!isKnown) common::LogError("more than one realtime dir light in the scene");
}

void LightRecords::Add(const LightBase &light) {
    if (!light.IsLitEnabled()) return;
    if (light.GetType() != LightType::Directional) {
        if (size_t(pointCount) < points.size()) points[size_t(pointCount++)] = MakeRecord(light);
    } else if (std::exchange(hasDirectional, true)) {
        ReportExtraDirectionalLight();
    } else {
        directional = MakeRecord(light);
    }
}

// True if the light goes into the record to which shaders apply shadows. A directional light does so even without a
// shadow map if render/OneLightOptimize is on.
bool IsMain(const LightBase &light) {
    if (light.GetType() == LightType::Spot) return false;
    return light.GetShadowMap() || (light.GetType() == LightType::Directional && g_renderSwitches.oneLight);
}

const LightBase *FindLight(const ILightUsage *lights, uint32_t index) {
    return lights ? static_cast<const LightBase *>(lights->GetLight(index)) : nullptr;
}

LightRecords MakeRecords(const ILightUsage *lights, const LightOrder *order) {
    LightRecords records;
    for (uint32_t position = 0; !order || position < order->size(); ++position) {
        const uint32_t index = order ? (*order)[position] : position;
        const LightBase *light = FindLight(lights, index);
        if (!light) break;
        // The main light is the first one of the set, wherever it is in `order`. A light channel may have excluded it.
        if (index == 0 && IsMain(*light))
            records.SetMain(*light);
        else
            records.Add(*light);
    }
    return records;
}

void WriteFirstLight(const SlotWriter &write, const LightBase &light, const ITexture *shadows) {
    if (light.GetType() != LightType::Directional) write(LightPosition, light.GetPosition());
    if (light.GetType() != LightType::Point) write(LightDirection, light.GetDirection());
    write(LightViewProj, light.GetLightMatrix0());
    write(InvLightView, light.GetLightMatrix1());
    const Vector3 &direction = light.GetDirection();
    if (shadows)
        write(ShadowInfo,
              SlotWriter::Four{direction.x, direction.y, light.GetShadowAlpha(), float(shadows->GetSize().height)});
    const float range = light.GetType() == LightType::Point ? light.GetRange() : 0;
    write(ShadowBlendAll, Vector3{float(light.IsShadowBlendAll()), light.GetShadowDepthBias(), range});
}

} // namespace

void ApplyLights(EffectTechnique &technique, const ILightUsage *lights, const LightOrder *order) {
    const SlotWriter write(technique);
    if (write.Wants(LightNum, ShadowLightAttr, DirLightAttr, PointLightAttrs)) {
        const LightRecords records = MakeRecords(lights, order);
        write(ShadowLightAttr, records.main);
        write(DirLightAttr, records.directional);
        write(PointLightAttrs, records.points);
        write(LightNum, records.pointCount);
    }
    const LightBase *first = FindLight(lights, 0);
    ITexture *shadows = first && first->GetShadowMap() ? first->GetShadowMap()->GetShadowTexture() : nullptr;
    if (first) WriteFirstLight(write, *first, shadows);
    if (write.Wants(ShadowMap)) write(ShadowMap, shadows ? shadows : ShadowMapMgr::Instance().GetDefaultShadowMap());
}

} // namespace kivo::render
