// Shapes, which blend as premultiplied colours.

#include "colored.inc"

void Shade()
{
    HandOn();
    OUT(color) = float4(IN(diffuse).rgb * IN(diffuse).a, IN(diffuse).a);
}
