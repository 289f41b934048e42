from math3d import vector

from init import on_ground, take, wait, write

# The engine's shader for the ground, with a second pass that darkens the edges of the triangles.
PASS = """
    pass
    {%s
        VertexShader = "terrain.vs" vs_3_0 main;
        PixelShader = "terrain.ps" ps_3_0 main;
    }"""
EDGES = """
        RS_FillMode = FillLine;
        RS_ZTest = false;
        RS_Blend = true;
        RS_BlendSrcFactor = FactorZero;
        RS_BlendDstFactor = FactorSrcColor;"""
write("shader/terrain.kfx", """#include "../common/shader/lib/terrain.kfx"
technique TerrainTech
{%s%s
}
""" % (PASS % "", PASS % EDGES))


def levels():
    """The same ground from three distances. The camera has no perspective, so that the ground does not become smaller."""
    scene.vegetation_enable = False
    scene.set_fog(1, 1, 0)
    for model in scene.get_models():
        model.visible = False
    sun.direction, sun.diffuse = vector(0.9, -0.5, 0.2), (255, 250, 235)
    ahead = vector(0.3, -0.75, 1)
    ahead.normalize()
    camera.set_ortho(72, 54, 0, 600)
    for distance in 35, 75, 120:
        camera.set_placement(on_ground(6, 0, -73) - ahead * distance, ahead, vector(0, 1, 0))
        yield wait(0.1)
        yield take("terrain.jpg", 264, 180, "%d m" % distance)


PICTURES = levels,
