#include "uncolored.inc"

void Shade()
{
    HandOn(float4(1.0, 1.0, 1.0, 1.0));
}
