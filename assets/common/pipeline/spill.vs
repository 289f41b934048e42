BEGIN_INPUTS
    INPUT(float3, position, POSITION)
    INPUT(float2, texcoord0, TEXCOORD0)
END_INPUTS

#include "spill_varyings.inc"

uniform float4x4 box_mat;
uniform float4 PictureArea;

void Shade()
{
    float2 low = float2(1e9, 1e9), high = -low;
    for (int i = 0; i < 8; ++i)
    {
        float3 bits = floor(frac((float(i) + 0.5) / float3(2.0, 4.0, 8.0)) * 2.0);
        float4 corner = mul(float4(2.0 * bits - 1.0, 1.0), box_mat);
        // A box that reaches behind the camera may cover any part of the view.
        low = corner.w > 1e-6 ? min(low, corner.xy / corner.w) : float2(-1e9, -1e9);
        high = corner.w > 1e-6 ? max(high, corner.xy / corner.w) : float2(1e9, 1e9);
    }
    float2 margin = 2.0 * float(SPILL_REACH + 2) * targetSize.zw / (PictureArea.zw - PictureArea.xy);
    SetPosition(float4(IN(position), 1.0));
    OUT(uv) = IN(texcoord0);
    OUT(inside) = float4(IN(position).xy - max(low, -2.0) + margin, min(high, 2.0) + margin - IN(position).xy);
}
