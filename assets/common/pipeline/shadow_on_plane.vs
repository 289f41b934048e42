BEGIN_INPUTS
#include "mesh_inputs.inc"
    INPUT(float2, texcoord0, TEXCOORD0)
END_INPUTS

#include "shadow_on_plane.inc"
#include "mesh.inc"
#include "fog.inc"
#include "uv.inc"

uniform float4x4 texTrans0;
uniform float plane_height;
uniform float3 LightDir;

void Shade()
{
    float3 place;
    float4 unused;
    PlaceVertex(place, unused);
    // A light that is parallel to the plane casts no shadow on it.
    float way = abs(LightDir.y) > 1e-6 ? (plane_height - place.y) / LightDir.y : -1.0;
    place += way * LightDir;
    place.y = plane_height;
    SetPosition(PlaceInView(place, float3(0.0, 0.0, 0.0)));
    OUT(inFog) = GetPlaceInFog(place);
    OUT(uvAndWay) = float3(TransformUV(IN(texcoord0), texTrans0), way);
}
