// For the command DrawQuadVP.
BEGIN_INPUTS
    INPUT(float3, position, POSITION)
    INPUT(float2, texcoord0, TEXCOORD0)
END_INPUTS

#include "quad_varyings.inc"

uniform float4 ViewArea;

void Shade()
{
    SetPosition(float4(IN(position), 1.0));
    OUT(uv) = IN(texcoord0);
    OUT(place) = (IN(position).xy - ViewArea.xy) / ViewArea.zw;
}
