BEGIN_INPUTS
    INPUT(float3, position, POSITION)
    INPUT(float4, diffuse, COLOR0)
END_INPUTS

#include "water_vertex.inc"

void Shade()
{
    PlaceWater();
    OUT(uv) = float2(0.0, 0.0);
}
