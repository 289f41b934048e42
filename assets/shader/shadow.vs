BEGIN_INPUTS
#include "mesh_inputs.inc"
#if ALPHA_TEST_ENABLE
    INPUT(float2, texcoord0, TEXCOORD0)
#endif
END_INPUTS

#include "caster.inc"
#include "mesh.inc"
#include "uv.inc"

uniform float4x4 view;
uniform float4x4 texTrans0;

void Shade()
{
    float3 worldPosition;
    float4 clipPosition;
    PlaceVertex(worldPosition, clipPosition);
    float3 inHemisphere = TurnToHemisphere(mul(float4(worldPosition, 1.0), view).xyz, Direction);
    if (Direction != 0.0)
    {
        // Do not clip at the light's range: a triangle may reach into it although its corners are outside.
        float away = length(inHemisphere);
        clipPosition = float4(ProjectHemisphere(inHemisphere), away / (away + FarPlane), 1.0);
    }
    OUT(place) = clipPosition;
    // Do not clip objects in front of a directional light's map either, because their shadows fall into it.
    clipPosition.z = max(clipPosition.z, 0.0);
    SetPosition(clipPosition);
    OUT(inHemisphere) = inHemisphere;
#if ALPHA_TEST_ENABLE
    OUT(uv) = TransformUV(IN(texcoord0), texTrans0);
#endif
}
