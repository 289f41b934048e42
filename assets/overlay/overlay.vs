BEGIN_INPUTS
    INPUT(float3, position, POSITION)
    INPUT(float2, texcoord0, TEXCOORD0)
END_INPUTS

BEGIN_VARYINGS
    VARYING(float2, uv, TEXCOORD0)
END_VARYINGS

void Shade()
{
    SetPosition(float4(IN(position), 1.0));
    OUT(uv) = IN(texcoord0);
}
