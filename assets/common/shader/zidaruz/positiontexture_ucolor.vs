#include "uncolored.inc"

uniform float4 u_color;

void Shade()
{
    HandOn(u_color);
}
