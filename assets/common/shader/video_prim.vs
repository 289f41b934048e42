BEGIN_INPUTS
    INPUT(float3, position, POSITION) // in clip space
    INPUT(float2, texcoord0, TEXCOORD0)
END_INPUTS

BEGIN_VARYINGS
    VARYING(float2, uv, TEXCOORD0)
END_VARYINGS

uniform float4 videoScale;

void Shade()
{
    SetPosition(float4(IN(position).xy * videoScale.xy, IN(position).z, 1.0));
    OUT(uv) = IN(texcoord0);
}
