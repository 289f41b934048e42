BEGIN_INPUTS
    INPUT(float3, position, POSITION)
    INPUT(float4, diffuse, COLOR0)
    INPUT(float2, texcoord0, TEXCOORD0)
END_INPUTS

#include "water_vertex.inc"

void Shade()
{
    PlaceWater();
    OUT(uv) = IN(texcoord0);
}
