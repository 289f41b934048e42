#define INSTANCE_HAS_LIGHT_MAP (INSTANCE_TYPE == INSTANCE_TYPE_PRS_LM || INSTANCE_TYPE == INSTANCE_TYPE_VEGETATION)
#define SWAYS (SWAY_ENABLE && !GPU_SKIN_ENABLE && INSTANCE_TYPE == INSTANCE_TYPE_VEGETATION)

BEGIN_INPUTS
#include "mesh_inputs.inc"
    INPUT(float3, normal, NORMAL)
    INPUT(float2, texcoord0, TEXCOORD0)
#if SWAYS
    INPUT(float4, blendIndices, BLENDINDICES) // index of the plant in its batch
#endif
#if NORMAL_MAP_ENABLE
    INPUT(float3, tangent, TANGENT)
#endif
#if LIGHT_MAP_ENABLE
    INPUT(float2, texcoord1, TEXCOORD1)
#if INSTANCE_HAS_LIGHT_MAP
    INPUT(float4, texcoord3, TEXCOORD3) // yzw: the scale of the light map
    INPUT(float4, texcoord4, TEXCOORD4) // size and corner of the instance's part of the light map
#endif
#endif
END_INPUTS

#include "model.inc"
#include "mesh.inc"
#include "fog.inc"
#include "uv.inc"
#if SWAYS
#include "sway.inc"
#endif

uniform float4x4 texTrans0;
uniform float4 SprTrans;

#if LIGHT_MAP_ENABLE && !INSTANCE_HAS_LIGHT_MAP
uniform float4x4 lightmapTrans;
uniform float4 LightMapScale;
uniform float lightMapOfRecord;
#endif

void Shade()
{
    float3 worldPosition;
    float4 clipPosition;
    PlaceVertex(worldPosition, clipPosition);
#if SWAYS
    float3 sway = GetSway(worldPosition);
    worldPosition += sway;
    clipPosition += mul(float4(sway, 0.0), originViewProjection);
#endif
    SetPosition(clipPosition);

    float2 uv = TransformUV(IN(texcoord0), texTrans0);
    if (SprTrans.x != 0.0)
        uv = IN(texcoord0) * SprTrans.xy + SprTrans.zw;
    OUT(uvAndFog) = float3(uv, GetFogDepth(worldPosition));
    OUT(worldPosition) = worldPosition;
    OUT(worldNormal) = PlaceNormal(IN(normal));
#if NORMAL_MAP_ENABLE
    OUT(worldTangent) = PlaceTangent(IN(tangent));
#endif
#if LIGHT_MAP_ENABLE && INSTANCE_HAS_LIGHT_MAP
    OUT(lightMapUV) = IN(texcoord1) * IN(texcoord4).xy + IN(texcoord4).zw;
    OUT(lightMapScale) = IN(texcoord3).yzw;
#elif LIGHT_MAP_ENABLE
    OUT(lightMapUV) = TransformUV(IN(texcoord1), lightmapTrans);
    OUT(lightMapScale) = lightMapOfRecord > 0.0 ? LightMapScale.xyz : LightMapScale.yzw;
#endif
}
