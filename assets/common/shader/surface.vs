// Draws a mesh for a pass that needs only its shape and its texture.
BEGIN_INPUTS
#include "mesh_inputs.inc"
#if SURFACE_HAS_PICTURE
    INPUT(float2, texcoord0, TEXCOORD0)
#endif
END_INPUTS

#include "surface.inc"
#include "mesh.inc"
#include "uv.inc"
#ifdef SURFACE_IN_FOG
#include "fog.inc"
#endif

uniform float4x4 texTrans0;

void Shade()
{
    float3 worldPosition;
    float4 clipPosition;
    PlaceVertex(worldPosition, clipPosition);
    SetPosition(clipPosition);
    OUT(place) = clipPosition;
#ifdef SURFACE_IN_FOG
    OUT(inFog) = GetPlaceInFog(worldPosition);
#endif
#if SURFACE_HAS_PICTURE
    OUT(uv) = TransformUV(IN(texcoord0), texTrans0);
#endif
}
