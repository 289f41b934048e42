#include "simpletech.inc"
#include "uv.inc"
#if !POSI_SCREEN
#include "place.inc"
#endif
#if FOG_ENABLE
#include "fog.inc"
#endif

BEGIN_INPUTS
    INPUT(float3, position, POSITION)
#if HAS_VERTEX_COLOUR
    INPUT(float4, diffuse, COLOR0)
#endif
#if HAS_TEXTURE
    INPUT(float2, texcoord0, TEXCOORD0)
#endif
END_INPUTS

#if POSI_SCREEN
uniform float4x4 toClip;
#endif
uniform float4x4 world;
uniform float4x4 texTrans0;
uniform float4 factor;

void Shade()
{
#if POSI_SCREEN
    SetPosition(mul(float4(IN(position), 1.0), toClip));
#else
    SetPosition(PlaceInView(world, IN(position)));
#endif

#if FOG_ENABLE
    OUT(inFog) = GetPlaceInFog(mul(float4(IN(position), 1.0), world).xyz);
#endif

    float4 tint = float4(1.0, 1.0, 1.0, 1.0);
#if MUL_CONSTANT
    tint *= factor;
#endif
#if MUL_DIFFUSE
    tint *= IN(diffuse);
#endif
#if MUL_ALPHA_CONSTANT
    tint.a *= factor.a;
#endif
#if MUL_ALPHA_DIFFUSE
    tint.a *= IN(diffuse).a;
#endif
    OUT(tint) = tint;

#if HAS_TEXTURE
    float2 uv = IN(texcoord0);
#if REVERT_V
    uv.y = 1.0 - uv.y;
#endif
    OUT(uv) = TransformUV(uv, texTrans0);
#endif
}
