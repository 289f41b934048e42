BEGIN_INPUTS
    INPUT(float3, position, POSITION)
    INPUT(float4, diffuse, COLOR0)
    INPUT(float2, texcoord0, TEXCOORD0)
#if SFX_TWO_TEXTURES
    INPUT(float4, specular, COLOR1)
    INPUT(float2, texcoord1, TEXCOORD1)
#endif
END_INPUTS

#include "sfx.inc"

uniform float4x4 world;

void Shade()
{
    PlaceSfxVertex(mul(float4(IN(position), 1.0), world).xyz, IN(diffuse), IN(texcoord0));
#if SFX_TWO_TEXTURES
    OUT(next) = float3(IN(texcoord1), IN(specular).a);
#endif
}
