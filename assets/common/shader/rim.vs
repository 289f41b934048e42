// Draws a mesh for a pass that shades it by its angle to the camera.
BEGIN_INPUTS
#include "mesh_inputs.inc"
    INPUT(float3, normal, NORMAL)
    INPUT(float2, texcoord0, TEXCOORD0)
END_INPUTS

#include "rim.inc"
#include "mesh.inc"
#include "uv.inc"

uniform float4x4 texTrans0;
uniform float3 cameraPosition;

void Shade()
{
    float3 worldPosition;
    float4 clipPosition;
    PlaceVertex(worldPosition, clipPosition);
    SetPosition(clipPosition);
    OUT(uv) = TransformUV(IN(texcoord0), texTrans0);
    OUT(worldNormal) = PlaceNormal(IN(normal));
    OUT(toCamera) = cameraPosition - worldPosition;
}
