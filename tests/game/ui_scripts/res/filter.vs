void main(float3 position : POSITION, float2 texcoord0 : TEXCOORD0, out float4 place : POSITION, out float2 uv : TEXCOORD0)
{
    place = float4(position, 1);
    uv = texcoord0;
}
