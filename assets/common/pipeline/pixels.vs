// For the command DrawQuad, and for blur areas.
BEGIN_INPUTS
    INPUT(float3, position, POSITION)
    INPUT(float2, texcoord0, TEXCOORD0)
END_INPUTS

#include "quad_varyings.inc"

uniform float4x4 toClip;

void Shade()
{
    float4 place = mul(float4(IN(position), 1.0), toClip);
    SetPosition(place);
    OUT(uv) = IN(texcoord0);
    OUT(place) = place.xy;
}
