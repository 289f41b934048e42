BEGIN_INPUTS
    INPUT(float3, position, POSITION)
END_INPUTS

BEGIN_VARYINGS
    VARYING(float3, place, TEXCOORD0)
END_VARYINGS

void Shade()
{
    SetPosition(float4(2.0, 2.0, 2.0, 1.0)); // off screen
    OUT(place) = IN(position);
}
