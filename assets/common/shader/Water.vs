BEGIN_INPUTS
    INPUT(float3, position, POSITION)
    INPUT(float4, diffuse, COLOR0)
END_INPUTS

#include "water_varyings.inc"
#include "fog.inc"

uniform float4x4 world;
uniform float4x4 wvp;
uniform float4x4 reflection_matrix;
uniform float4x4 refraction_matrix;
uniform float4 camera_and_water;

void Shade()
{
    float4 own = float4(IN(position), 1.0), raised = own + float4(0.0, camera_and_water.w, 0.0, 0.0);
    float3 place = mul(own, world).xyz;
    SetPosition(mul(own, wvp));
    OUT(colour) = IN(diffuse);
    OUT(placeAndFog) = float4(place, GetFog(place));
    OUT(toCamera) = mul(float4(camera_and_water.xyz - raised.xyz, 0.0), world).xyz;
    OUT(inReflection) = mul(raised, reflection_matrix).xyw;
    OUT(inRefraction) = mul(raised, refraction_matrix).xyw;
}
