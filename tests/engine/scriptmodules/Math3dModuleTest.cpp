#include "tests/support/Script.h"

using namespace kivo::tests;

class Math3dModule : public testing::Test {
protected:
    void SetUp() override { ASSERT_EQ(Execute("from math3d import *\nimport math3d"), ""); }
};

TEST_F(Math3dModule, Vectors) {
    ExpectResults({
        {"vector(1, 2, 3)", "<1.000000, 2.000000, 3.000000>"},
        {"vector(vector(1, 2, 3))", "<1.000000, 2.000000, 3.000000>"},
        {"vector(1)", "TypeError: a math3d.vector or float3 is required!"},
        {"vector(1, 2, 3) + vector(1, 1, 1)", "<2.000000, 3.000000, 4.000000>"},
        {"vector(1, 2, 3) + 1", "TypeError: a math3d.vector is required!"},
        {"vector(1, 2, 3) * vector(2, 2, 0)", "<2.000000, 4.000000, 0.000000>"},
        {"vector(1, 2, 3) * 2L", "<2.000000, 4.000000, 6.000000>"},
        {"2 * vector(1, 2, 3)", "TypeError: unsupported operand type(s) for *: 'int' and 'math3d.vector'"},
        {"vector(1, 2, 3) / vector(2, 4, 0)", "<0.500000, 0.500000, inf>"},
        {"__import__('operator').truediv(vector(1, 2, 3), vector(2, 4, 1))", "<0.500000, 0.500000, 3.000000>"},
        {"-vector(1, 2, 3)", "<-1.000000, -2.000000, -3.000000>"},
        {"abs(vector(0, 3, 4))", "5.0"},
        {"vector(1, 2, 3) == vector(1.00005, 2, 3)", "True"},
        {"vector2(1, 2) == vector2(1.00005, 2)", "False"},
        {"vector(1e-5, 0, 0).is_zero, vector2(1e-5, 0).is_zero, vector2(0, 0).is_zero", "(True, False, True)"},
        {"vector(1, 0, 0).cross(vector(0, 1, 0))", "<0.000000, 0.000000, 1.000000>"},
        {"vector(1, 2, 3).dot(vector2(1, 2))", "TypeError: a math3d.vector is required!"},
        {"vector(1, 2, 3).dot()", "TypeError: function takes exactly 1 argument (0 given)"},
        {"vector(0.00001, 1, 2).to_string()", "'0.000000,1.000000,2.000000'"},
        {"vector2(vector2(3, 4)).length", "5.0"},
        {"vector2(5)", "TypeError: a math3d.vector2 is required!"},
        {"vector2(1, 2) * 2L", "<2.000000, 4.000000>"},
        {"vector2(0, 0).normalize()", "ValueError: Attemp to normalize a zero vector2!"},
        {"type('sub', (vector,), {})(1, 2, 3).x", "1.0"},
        {"type('sub', (vector2,), {})", "TypeError: type 'math3d.vector2' is not an acceptable base type"},
    });
}

TEST_F(Math3dModule, ChangesVectors) {
    EXPECT_EQ(Execute("v = vector(3, 4, 0)\nv.normalize(10)\nw = vector(v)\nw.from_string('1,2')\nw.x = True"), "");
    EXPECT_EQ(Evaluate("v, w"), "(<6.000000, 8.000000, 0.000000>, <1.000000, 8.000000, 0.000000>)");
    EXPECT_EQ(Execute("w.from_string('4,5,6')\nw.intrp(w, v, 0.5)"), "");
    EXPECT_EQ(Evaluate("w"), "<5.000000, 6.500000, 3.000000>");
    EXPECT_EQ(Execute("v.x = 1L"), "TypeError: a float or int is required!");
    EXPECT_EQ(Execute("del v.x"), "ValueError: cannot be null!");
    EXPECT_EQ(Execute("v.length = 1"), "AttributeError: attribute 'length' of 'math3d.vector' objects is not writable");
}

TEST_F(Math3dModule, Matrices) {
    EXPECT_EQ(
        Execute(
            "def near(a, b): return all(abs(a.get(i, j) - b.get(i, j)) < 1e-4 for i in range(4) for j in range(4))\n"
            "m = matrix.make_translation(1, 2, 3)\n"
            "m.do_scale(vector(2, 3, -4))\n"
            "r = matrix.make_rotation_y(0.5)"),
        "");
    ExpectResults({
        {"matrix()", "(1.000000, 0.000000, 0.000000, 0.000000) (0.000000, 1.000000, 0.000000, 0.000000) "
                     "(0.000000, 0.000000, 1.000000, 0.000000) (0.000000, 0.000000, 0.000000, 1.000000)"},
        {"matrix(5)", "TypeError: arg must be a math3d.matrix!"},
        {"vector(1, 1, 1) * m", "<3.000000, 5.000000, -1.000000>"},
        {"m.mulvec3x3(vector(1, 1, 1))", "<2.000000, 3.000000, -4.000000>"},
        {"m.scale", "<-2.000000, 3.000000, 4.000000>"}, // a mirrored matrix has a negative x scale
        {"m * 2L", "TypeError: matrix * matrix, vecotr * matrix or matirx * int/float is allowed!"},
        {"2 * m", "TypeError: matrix * matrix, vecotr * matrix or matirx * int/float is allowed!"},
        {"m - m == m * 0", "True"},
        {"+m is m", "True"},
        {"m.get(4, 0)", "ValueError: index must be in [0,3]!"},
        {"m.set(0, -1, 1)", "ValueError: index must be in [0,3]!"},
        {"m.set_all(1, 2)", "TypeError: a tuple or 16 floats is required!"},
        {"vector(1, 0, 0) * matrix.make_rotation_z(3.14159265 / 2)", "<-0.000000, 1.000000, 0.000000>"},
        {"matrix.make_rotation(vector(0, 0, 0), 1)", "TypeError: axis must be a non-zero vector!"},
        {"near(matrix.make_rotation(vector(0, 1, 0), 0.5), r)", "True"},
        {"matrix.make_rotation_between(vector(1, 0, 0), vector(1, 0, 0)) == matrix()", "True"},
        {"vector(1, 0, 0) * matrix.make_rotation_between(vector(1, 0, 0), vector(-1, 0, 0)) == vector(-1, 0, 0)",
         "True"},
        {"vector(1, 2, 2) * matrix.make_rotation_between(vector(1, 2, 2), vector(-1, -2, -2)) == vector(-1, -2, -2)",
         "True"},
        {"vector(0, 0, 1) * matrix.make_rotation_between(vector(1, 0, 1e-25), vector(-1, 0, 0)) == vector(0, 0, 1)",
         "True"},
        {"vector(1, 2, 3) * matrix.make_reflection(vector(0, 1, 0), vector(0, 5, 0))",
         "<1.000000, 8.000000, 3.000000>"},
        {"matrix.make_orient(vector(1, 0, 0), vector(0, 1, 0)).forward", "<1.000000, 0.000000, 0.000000>"},
        {"near(rotation_to_matrix(matrix_to_rotation(r)), r)", "True"},
        {"rotation_to_euler(euler_to_rotation(vector(0.1, 0.2, 0.3))) == vector(0.1, 0.2, 0.3)", "True"},
        {"(matrix.make_rotation_y(0.2) * matrix.make_rotation_z(0.3) * matrix.make_rotation_x(0.1)) == "
         "rotation_to_matrix(euler_to_rotation(vector(0.1, 0.2, 0.3)))",
         "True"},
    });
}

TEST_F(Math3dModule, ChangesMatrices) {
    EXPECT_EQ(Execute("m = matrix.make_translation(1, 2, 3)\n"
                      "m.rotation = matrix.make_rotation_x(0.5)\n"
                      "m.scale = vector(2, 2, 2)\n"
                      "i = matrix(m)\ni.inverse()\n"
                      "z = m * 0\nz.inverse()\n"
                      "t = matrix()\nt.set_all(tuple(range(16)))\nt.transpose()\n"
                      "n = matrix()\nn.set_all(1,0,0,0, 1,1,0,0, 0,0,2,0, 7,8,9,1)\nn.normalize()"),
              "");
    ExpectResults({
        {"m.translation, m.scale", "(<1.000000, 2.000000, 3.000000>, <2.000000, 2.000000, 2.000000>)"},
        {"m.rotation == matrix.make_rotation_x(0.5)", "True"},
        {"m * i == matrix()", "True"},
        {"z == m * 0", "True"},
        {"t.get(0, 1), t.get(3, 2)", "(4.0, 11.0)"},
        {"n.forward, n.translation", "(<0.000000, 0.000000, 1.000000>, <7.000000, 8.000000, 9.000000>)"},
        {"n.right.dot(n.up), round(n.right.length, 5)", "(0.0, 1.0)"},
    });
}

TEST_F(Math3dModule, Rotations) {
    EXPECT_EQ(Execute("q = rotation(0, 0, 0, 1)\n"
                      "q.set_axis_angle(vector(0, 1, 0), 3.14159265 / 2)\n"
                      "half = rotation(0, 0, 0, 1)\n"
                      "half.slerp(half, q, 0.5)\n"
                      "still = rotation(0, 0, 0, 1)\n"
                      "slight = rotation(1e-5, 0, 0, 1)"),
              "");
    ExpectResults({
        {"rotation(1, 2, 3)", "TypeError: function takes exactly 4 arguments (3 given)"},
        {"q.rotate_vector(vector(0, 0, 1)) == vector(1, 0, 0)", "True"},
        {"q.get_forward() == vector(1, 0, 0), q.get_up() == vector(0, 1, 0)", "(True, True)"},
        {"half.get_axis_angle()[0] == vector(0, 1, 0), round(half.get_axis_angle()[1] * 4, 4)", "(True, 3.1416)"},
        {"round(still.get_axis_angle()[0].length, 5), still.get_axis_angle()[1]", "(1.0, 0.0)"},
        {"slight.get_axis_angle()[0], round(slight.get_axis_angle()[1], 7)", "(<1.000000, 0.000000, 0.000000>, 2e-05)"},
        {"half.slerp(1, q, 0.5)", "TypeError: a math3d.rotation is required!"},
        {"q.to_string()", "'0.000000,0.707107,0.000000,0.707107'"},
    });
}

TEST_F(Math3dModule, CopiesAndPicklesValues) {
    EXPECT_EQ(Execute("import copy, pickle\n"
                      "m = matrix()\nm.set_all(range(16))\n"
                      "values = {'v': vector(1, 2, 3), 'p': vector2(4, 5), 'r': rotation(0, 1, 2, 3), 'm': m}"),
              "");
    for (const char *copied : {"copy.deepcopy(values)", "dict((name, copy.copy(values[name])) for name in values)",
                               "pickle.loads(pickle.dumps(values))", "pickle.loads(pickle.dumps(values, 2))"})
        EXPECT_EQ(Evaluate(copied), Evaluate("values")) << copied;
}
