// For shapes with premultiplied colors.

#include "colored.inc"

void Shade()
{
    HandOn();
    OUT(color) = float4(IN(diffuse).rgb * IN(diffuse).a, IN(diffuse).a);
}
