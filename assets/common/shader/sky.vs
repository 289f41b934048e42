BEGIN_INPUTS
    INPUT(float3, position, POSITION)
    INPUT(float2, texcoord0, TEXCOORD0)
END_INPUTS

#include "sky.inc"
#include "uv.inc"

uniform float4x4 view;
uniform float4x4 projection;
uniform float4x4 texTrans0;
uniform float RotationY;

void Shade()
{
    float3 own = IN(position);
    float c = cos(RotationY), s = sin(RotationY);
    float3 direction = float3(own.x * c + own.z * s, own.y, own.z * c - own.x * s);

    // Rotate the sky with the camera, but do not move it. Its depth is halfway between the planes that would clip it.
    float4 clipPosition = mul(float4(mul(float4(direction, 0.0), view).xyz, 1.0), projection);
    clipPosition.z = 0.5 * clipPosition.w;
    SetPosition(clipPosition);

    OUT(uv) = TransformUV(IN(texcoord0), texTrans0);
    OUT(direction) = direction;
}
