// For the built-in effect: textured and unlit.
BEGIN_INPUTS
    INPUT(float3, position, POSITION)
    INPUT(float2, texcoord0, TEXCOORD0)
END_INPUTS

BEGIN_VARYINGS
    VARYING(float2, uv, TEXCOORD0)
    VARYING(float2, inFog, TEXCOORD1)
END_VARYINGS

#include "fog.inc"
#include "place.inc"
#include "uv.inc"

uniform float4x4 world;
uniform float4x4 texTrans0;

void Shade()
{
    SetPosition(PlaceInView(world, IN(position)));
    OUT(inFog) = GetPlaceInFog(mul(float4(IN(position), 1.0), world).xyz);
    OUT(uv) = TransformUV(IN(texcoord0), texTrans0);
}
