BEGIN_INPUTS
#include "mesh_inputs.inc"
    INPUT(float3, normal, NORMAL)
    INPUT(float4, diffuse, COLOR0)
    INPUT(float2, texcoord0, TEXCOORD0)
    INPUT(float2, texcoord1, TEXCOORD1)
#if TERRAIN_NORMAL_MAP_ENABLE
    INPUT(float3, tangent, TANGENT)
#endif
END_INPUTS

#include "terrain.inc"
#include "mesh.inc"
#include "fog.inc"
#include "uv.inc"

#if LIGHT_MAP_ENABLE
uniform float4x4 lightmapTrans;
uniform float4 LightMapScale;
#endif

void Shade()
{
    float3 worldPosition;
    float4 clipPosition;
    PlaceVertex(worldPosition, clipPosition);
    SetPosition(clipPosition);

    OUT(uvAndFog) = float3(IN(texcoord0), GetFogDepth(worldPosition));
    OUT(worldPosition) = worldPosition;
    OUT(worldNormal) = PlaceNormal(IN(normal));
    OUT(tint) = IN(diffuse).rgb;
    // Blend maps have the same orientation as the cells. The first texture coordinates may be transposed, but the
    // second ones are only mirrored.
    OUT(blendUV) = float2(1.0 - IN(texcoord1).x, IN(texcoord1).y);
#if TERRAIN_NORMAL_MAP_ENABLE
    OUT(worldTangent) = PlaceTangent(IN(tangent));
#endif
#if LIGHT_MAP_ENABLE
    OUT(lightMapUV) = TransformUV(IN(texcoord1), lightmapTrans);
    OUT(lightMapScale) = LightMapScale.yzw;
#endif
}
