#include "colored.inc"

void Shade()
{
    HandOn();
}
