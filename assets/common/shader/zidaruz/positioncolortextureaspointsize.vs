// For points. The first texture coordinate is the size in pixels.

#define HAS_POINT_SIZE 1
#include "colored.inc"

void Shade()
{
    HandOn();
#ifdef KIVO_GLSL
    gl_PointSize = IN(texcoord0).x;
#else
    OUT(pointSize) = IN(texcoord0).x;
#endif
}
