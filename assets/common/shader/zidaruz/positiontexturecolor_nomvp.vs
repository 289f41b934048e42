#undef USE_NO_MV
#define USE_NO_MV 1
#include "colored.inc"

void Shade()
{
    HandOn();
}
