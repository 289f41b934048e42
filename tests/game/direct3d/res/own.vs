float4x4 toClip;

void Place(inout float4 position : POSITION, inout float2 uv : TEXCOORD0)
{
    position = mul(position, toClip);
}
