BEGIN_INPUTS
    INPUT(float3, position, POSITION)
END_INPUTS

#include "varyings.inc"
#include "place.inc"

uniform float4 u_color;

void Shade()
{
    Place(IN(position));
    OUT(color) = u_color;
    OUT(uv) = float2(0.0, 0.0);
}
