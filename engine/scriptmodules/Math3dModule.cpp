#include "engine/framework/Format.h"
#include "engine/math3d/CameraMatrices.h"
#include "engine/math3d/TextForms.h"
#include "engine/script/Conversions.h"
#include "engine/script/Module.h"
#include "engine/scriptmodules/MathValues.h"

#include <algorithm>
#include <cmath>

namespace kivo::python {

namespace {

using math3d::Matrix;
using math3d::Matrix3;
using math3d::Quaternion;
using math3d::Vector2;
using math3d::Vector3;

// For tp_compare. These types have no order: returns 0 for equal values, and 1 for all others.
template <class T, bool (*isEqual)(const T &, const T &)>
int Compare(PyObject *a, PyObject *b) {
    return isEqual(Instance<T>::Of(a), Instance<T>::Of(b)) ? 0 : 1;
}

// Functions that vector2 and vector have in common.
template <class V>
struct Vector {
    static V Add(const V &a, const V &b) { return a + b; }
    static V Subtract(const V &a, const V &b) { return a - b; }
    static V Divide(const V &a, const V &b) {
        V result = a;
        result.x /= b.x, result.y /= b.y;
        if constexpr (requires { b.z; }) result.z /= b.z;
        return result;
    }
    static V Negate(const V &v) { return -v; }
    static float Length(const V &v) { return v.Length(); }
    static float LengthSquared(const V &v) { return v.Dot(v); }
    static float Dot(const V &v, const V &other) { return v.Dot(other); }
    static void Interpolate(V &self, const V &from, const V &to, float t) { self = (to - from) * t + from; }

    // Multiplies component by component, or by a number on the right.
    static PyObject *Multiply(PyObject *a, PyObject *b) {
        if (!Instance<V>::Check(a)) return Ref::Share(Py_NotImplemented).Release();
        V result = Instance<V>::Of(a);
        if (Instance<V>::Check(b)) {
            const V &factor = Instance<V>::Of(b);
            result.x *= factor.x, result.y *= factor.y;
            if constexpr (requires { factor.z; }) result.z *= factor.z;
        } else if (PyFloat_Check(b) || PyInt_Check(b) || PyLong_Check(b)) {
            double factor = PyFloat_AsDouble(b);
            if (factor == -1 && PyErr_Occurred()) RaisePending();
            result = result * float(factor);
        } else {
            return Ref::Share(Py_NotImplemented).Release();
        }
        return MakeValue(result).Release();
    }

    static PyNumberMethods Numbers() {
        PyNumberMethods numbers{};
        numbers.nb_add = Operator<Add>;
        numbers.nb_subtract = Operator<Subtract>;
        numbers.nb_multiply = Operator<Multiply>;
        numbers.nb_divide = numbers.nb_true_divide = Operator<Divide>; // true division needs a `__future__` import
        numbers.nb_negative = Slot<V, Negate>;
        numbers.nb_absolute = Slot<V, Length>;
        return numbers;
    }
};

void SetNumbers(PyTypeObject &type, PyNumberMethods &numbers) {
    type.tp_as_number = &numbers;
    type.tp_flags |= Py_TPFLAGS_CHECKTYPES; // operands are not converted
}

// vector2

void InitVector2(Vector2 &self, Arguments arguments) {
    if (arguments.TryParse("ff", &self.x, &self.y)) return;
    PyObject *other;
    arguments.Parse("O", &other);
    self = Value<Vector2>::Read(other, nullptr);
}

void SetVector2(Vector2 &self, float x, float y) { self = {x, y}; }
bool IsZeroVector2(const Vector2 &v) { return v == Vector2(); }
bool IsEqualVector2(const Vector2 &a, const Vector2 &b) { return a == b; }
std::string PrintVector2(const Vector2 &v) { return sys::Format("<%f, %f>", v.x, v.y); }

void NormalizeVector2(Vector2 &self, Opt<float, 1.0f> length) {
    if (IsZeroVector2(self)) Raise(PyExc_ValueError, "Attemp to normalize a zero vector2!");
    self = self * (length / self.Length());
}

constexpr Methods<Vector2> kVector2Methods = {
    Method<SetVector2>("set", "set(x, y)\n"
                              "Sets both components."),
    Method<Vector<Vector2>::Dot>("dot", "dot(v) -> float\n"
                                        "Returns the dot product."),
    Method<NormalizeVector2>("normalize", "normalize(f = 1.0)\n"
                                          "Gives the vector this length. Raises ValueError if both components are 0."),
    Method<Vector<Vector2>::Interpolate>("intrp", "intrp(v1, v2, u)\n"
                                                  "Sets this vector to a point between v1 (u = 0) and v2 (u = 1)."),
};
constexpr Attributes<Vector2> kVector2Attributes = {
    Field<&Vector2::x>("x", nullptr, "float"),
    Field<&Vector2::y>("y", nullptr, "float"),
    ReadOnly<Vector<Vector2>::Length>("length", "float, read-only"),
    ReadOnly<Vector<Vector2>::LengthSquared>("length_sqr",
                                             "float, read-only: The square of the length, which is faster to compute."),
    ReadOnly<IsZeroVector2>("is_zero", "bool, read-only: Whether both components are 0."),
};

void FinishVector2(PyTypeObject &type) {
    static PyNumberMethods numbers = Vector<Vector2>::Numbers();
    SetNumbers(type, numbers);
    type.tp_compare = Compare<Vector2, IsEqualVector2>;
}

// vector

// Reads a plain float or int, as nearly all numbers are, without the slower argument parser.
bool ReadPlainNumber(PyObject *number, float &out) {
    if (PyFloat_CheckExact(number))
        out = float(PyFloat_AS_DOUBLE(number));
    else if (PyInt_CheckExact(number))
        out = float(double(PyInt_AS_LONG(number)));
    else
        return false;
    return true;
}

void InitVector(Vector3 &self, Arguments arguments) {
    if (Vector3 v; arguments.Count() == 3 && ReadPlainNumber(arguments[0], v.x) && ReadPlainNumber(arguments[1], v.y) &&
                   ReadPlainNumber(arguments[2], v.z))
        self = v;
    else if (arguments.Count() == 1 && Instance<Vector3>::Check(arguments[0]))
        self = Instance<Vector3>::Of(arguments[0]);
    else if (!arguments.TryParse("fff", &self.x, &self.y, &self.z))
        Raise(PyExc_TypeError, "a math3d.vector or float3 is required!");
}

void SetVector(Vector3 &self, float x, float y, float z) { self = {x, y, z}; }
bool IsEqualVector(const Vector3 &a, const Vector3 &b) { return a.IsEqual(b, math3d::kTolerance); }
std::string PrintVector(const Vector3 &v) { return sys::Format("<%f, %f, %f>", v.x, v.y, v.z); }
void ReadVector(Vector3 &self, const char *text) { math3d::Vector3FromString(self, text); }
Vector3 CopyVector(const Vector3 &v) { return v; }

void NormalizeVector(Vector3 &self, Opt<float, 1.0f> length) {
    if (self.IsZero()) Raise(PyExc_ValueError, "Attemp to normalize a zero vector!");
    self *= length / self.Length();
}

constexpr Methods<Vector3> kVectorMethods = {
    Method<SetVector>("set", "set(x, y, z)\n"
                             "Sets all components."),
    Method<Vector<Vector3>::Dot>("dot", "dot(v) -> float\n"
                                        "Returns the dot product."),
    Method<NormalizeVector>("normalize", "normalize(f = 1.0)\n"
                                         "Gives the vector this length. Raises ValueError if is_zero is True."),
    Method<&Vector3::Cross>("cross", "cross(v) -> vector\n"
                                     "Returns the cross product, which is perpendicular to both vectors."),
    Method<Vector<Vector3>::Interpolate>("intrp", "intrp(v1, v2, u)\n"
                                                  "Sets this vector to a point between v1 (u = 0) and v2 (u = 1)."),
    Method<ReadVector>("from_string", "from_string(s)\n"
                                      "Reads the components from a string that to_string has made."),
    Method<math3d::Vector3ToString>("to_string", "to_string() -> str\n"
                                                 "Returns the components as a string with commas."),
};
constexpr Attributes<Vector3> kVectorAttributes = {
    Field<&Vector3::x>("x", nullptr, "float"),
    Field<&Vector3::y>("y", nullptr, "float"),
    Field<&Vector3::z>("z", nullptr, "float"),
    ReadOnly<&Vector3::Length>("length", "float, read-only"),
    ReadOnly<Vector<Vector3>::LengthSquared>("length_sqr",
                                             "float, read-only: The square of the length, which is faster to compute."),
    ReadOnly<&Vector3::IsZero>(
        "is_zero", "bool, read-only: Whether all components are within 0.0001 of 0. The vector then has no direction."),
};

// Reuses the memory of vectors, because scripts create thousands of them, and usually release each before the next.
// Derived types use the interpreter's own allocation.
class VectorFreeList {
public:
    static PyObject *Allocate(PyTypeObject *type, Py_ssize_t count) {
        if (!s_count || type != g_type<Vector3>) return PyType_GenericAlloc(type, count);
        auto *spare = static_cast<PyObject *>(s_free[--s_count]);
        return PyObject_INIT(spare, type); // a macro that uses its argument several times
    }
    static void Free(void *object) {
        if (s_count < std::size(s_free))
            s_free[s_count++] = object;
        else
            PyObject_Free(object);
    }

private:
    static inline void *s_free[64];
    static inline size_t s_count = 0;
};

void FinishVector(PyTypeObject &type) {
    type.tp_alloc = VectorFreeList::Allocate;
    type.tp_free = VectorFreeList::Free;
    static PyNumberMethods numbers = Vector<Vector3>::Numbers();
    numbers.nb_positive = Slot<Vector3, CopyVector>;
    SetNumbers(type, numbers);
    type.tp_compare = Compare<Vector3, IsEqualVector>;
}

// matrix: element (i, j) is m[i][j], row 3 is the translation.

void InitMatrix(Matrix &self, std::optional<Arg<Matrix, "arg must be a math3d.matrix!">> other) {
    self = other ? other->value : math3d::kIdentity;
}

template <int row>
Vector3 GetRow(const Matrix &self) {
    return self.GetRow(row);
}
void SetTranslation(Matrix &self, const Vector3 &translation) { self.SetRow(3, translation); }

Vector3 GetScale(const Matrix &self) {
    Vector3 scale;
    self.GetScale(scale);
    return scale;
}
void DoScale(Matrix &self, const Vector3 &scale) {
    self.SetRow(0, self.GetRow(0) * scale.x);
    self.SetRow(1, self.GetRow(1) * scale.y);
    self.SetRow(2, self.GetRow(2) * scale.z);
}
void SetScale(Matrix &self, const Vector3 &scale) {
    self.NormalizeAxes();
    DoScale(self, scale);
}

Matrix GetRotation(const Matrix &self) {
    Vector3 translation, scale;
    Matrix rotation;
    self.Decompose(translation, rotation, scale);
    return rotation;
}
void SetRotation(Matrix &self, const Matrix &rotation) {
    const Vector3 scale = GetScale(self);
    Matrix axes = rotation;
    axes.NormalizeAxes();
    self.SetAxes(axes.GetAxes());
    DoScale(self, scale);
}

float &At(Matrix &self, int row, int column) {
    if (row < 0 || row > 3 || column < 0 || column > 3) Raise(PyExc_ValueError, "index must be in [0,3]!");
    return self.m[row][column];
}
float GetElement(Matrix &self, int row, int column) { return At(self, row, column); }
void SetElement(Matrix &self, int row, int column, float value) { At(self, row, column) = value; }

Ref GetAll(const Matrix &self) { return TupleOf(std::span(&self.m[0][0], 16)); }
void SetAll(Matrix &self, Arguments arguments) {
    Matrix m;
    auto parse = [&](const char *format) {
        float *r0 = m.m[0], *r1 = m.m[1], *r2 = m.m[2], *r3 = m.m[3];
        return arguments.TryParse(format, r0, r0 + 1, r0 + 2, r0 + 3, r1, r1 + 1, r1 + 2, r1 + 3, r2, r2 + 1, r2 + 2,
                                  r2 + 3, r3, r3 + 1, r3 + 2, r3 + 3);
    };
    if (!parse("(ffffffffffffffff)") && !parse("ffffffffffffffff"))
        Raise(PyExc_TypeError, "a tuple or 16 floats is required!");
    self = m;
}

void DoRotation(Matrix &self, const Matrix &matrix) { self.PostMultiply(ToMatrix(matrix.GetAxes())); }
void DoTranslate(Matrix &self, const Vector3 &offset) { self.SetRow(3, self.GetRow(3) + offset); }
void Invert(Matrix &self) { self.Inverse(); }

void Transpose(Matrix &self) {
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < row; ++column) std::swap(self.m[row][column], self.m[column][row]);
}

// Makes rows 0 to 2 perpendicular unit vectors. Row 2 keeps its direction.
void NormalizeMatrix(Matrix &self) {
    const Vector3 z = self.GetRow(2), x = self.GetRow(1).Cross(z);
    self.SetRow(0, x.Normalized());
    self.SetRow(1, z.Cross(x).Normalized());
    self.SetRow(2, z.Normalized());
}

// Transforms a direction, without the translation.
Vector3 TurnVector(const Matrix &self, const Vector3 &v) { return Rotated(v, self); }

Matrix MakeTranslation(float x, float y, float z) {
    Matrix matrix;
    matrix.MakeTranslation(x, y, z);
    return matrix;
}

template <void (Matrix3::*rotate)(float)>
Matrix MakeAxisRotation(float angle) {
    Matrix3 axes;
    (axes.*rotate)(angle);
    return ToMatrix(axes);
}

Matrix MakeRotation(const Vector3 &axis, float angle) {
    if (axis.IsZero()) Raise(PyExc_TypeError, "axis must be a non-zero vector!");
    return Matrix::MakeRotation(axis, angle);
}

// Returns a vector perpendicular to a unit vector, as the axis of a half turn. If z is almost 0, the division would
// give a vector that is too long to be normalized.
Vector3 AcrossOf(const Vector3 &a) {
    return std::abs(a.z) < 1e-10f ? Vector3{0, 0, 1} : Vector3{1, 1, (-a.x - a.y) / a.z};
}

Matrix MakeRotationBetween(const Vector3 &from, const Vector3 &to) {
    if (from.IsZero() || to.IsZero()) Raise(PyExc_TypeError, "vec1 and vec2 must be a non-zero vector!");
    const Vector3 a = from.Normalized(), b = to.Normalized();
    const float cosine = std::clamp(a.Dot(b), -1.0f, 1.0f);
    Vector3 axis = a.Cross(b);
    if (axis.IsZero()) axis = cosine < 0 ? AcrossOf(a) : a;
    return Matrix::MakeRotation(axis.Normalized(), std::acos(cosine));
}

Matrix MakeOrient(const Vector3 &forward, const Vector3 &up) {
    if (forward.IsZero() || up.IsZero()) Raise(PyExc_TypeError, "forward or up must be a non-zero vector!");
    Matrix matrix;
    matrix.MakeOrient(forward, up);
    return matrix;
}

Matrix MakeReflection(const Vector3 &normal, const Vector3 &origin) {
    if (normal.IsZero()) Raise(PyExc_TypeError, "normal must be a non-zero vector!");
    return math3d::MakeReflection({normal, normal.Dot(origin)});
}

// Computes each element of the result from the same element of the operands.
template <class Compute>
Matrix ForEach(Compute compute) {
    Matrix result;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column) result.m[row][column] = compute(row, column);
    return result;
}
Matrix AddMatrix(const Matrix &a, const Matrix &b) {
    return ForEach([&](int i, int j) { return a.m[i][j] + b.m[i][j]; });
}
Matrix SubtractMatrix(const Matrix &a, const Matrix &b) {
    return ForEach([&](int i, int j) { return a.m[i][j] - b.m[i][j]; });
}
Matrix NegateMatrix(const Matrix &a) {
    return ForEach([&](int i, int j) { return -a.m[i][j]; });
}
PyObject *SameMatrix(PyObject *self) { return Ref::Share(self).Release(); }

Ref MultiplyMatrix(PyObject *a, PyObject *b) {
    if (Instance<Matrix>::Check(b)) {
        const Matrix &matrix = Instance<Matrix>::Of(b);
        if (Instance<Matrix>::Check(a)) return MakeValue(Product(Instance<Matrix>::Of(a), matrix));
        if (Instance<Vector3>::Check(a)) return MakeValue(Transformed(Instance<Vector3>::Of(a), matrix));
    } else if (PyFloat_Check(b) || PyInt_Check(b)) {
        const Matrix &matrix = Instance<Matrix>::Of(a);
        const float factor = PyNumberToFloat(b);
        return MakeValue(ForEach([&](int i, int j) { return matrix.m[i][j] * factor; }));
    }
    Raise(PyExc_TypeError, "matrix * matrix, vecotr * matrix or matirx * int/float is allowed!");
}

bool IsEqualMatrix(const Matrix &a, const Matrix &b) { return a.NearlyEquals(b); }

std::string PrintMatrix(const Matrix &self) {
    std::string text;
    for (const auto &row : self.m) {
        if (!text.empty()) text += ' ';
        text += sys::Format("(%f, %f, %f, %f)", row[0], row[1], row[2], row[3]);
    }
    return text;
}

constexpr Methods<Matrix> kMatrixMethods = {
    Method<GetElement>("get", "get(i, j) -> float\n"
                              "Returns the number in row i and column j, both from 0 to 3. Row 3 is the translation."),
    Method<SetElement>("set", "set(i, j, value)\n"
                              "Sets the number in row i and column j, both from 0 to 3."),
    Method<SetAll>("set_all", "set_all((m00, m01, ..., m33))\nset_all(m00, m01, ..., m33)\n"
                              "Sets all 16 numbers, row by row."),
    Method<&Matrix::SetIdentity>("set_identity", "set_identity()\n"
                                                 "Resets the matrix, so that it changes nothing."),
    Method<DoScale>("do_scale", "do_scale(v)\n"
                                "Multiplies the scale by the components of a vector. The translation stays."),
    Method<DoRotation>(
        "do_rotation",
        "do_rotation(m)\n"
        "Rotates the matrix and its translation by another matrix. The scale of m is applied as well, but "
        "not its translation."),
    Method<DoTranslate>("do_translate", "do_translate(v)\n"
                                        "Moves the translation by a vector."),
    Method<Invert>("inverse", "inverse()\n"
                              "Inverts the matrix in place. A matrix that has no inverse stays as it is."),
    Method<Transpose>("transpose", "transpose()\n"
                                   "Swaps rows and columns, in place. This inverts a matrix that only rotates."),
    Method<NormalizeMatrix>("normalize",
                            "normalize()\n"
                            "Makes the axes perpendicular and their length 1. The forward direction stays."),
    Method<TurnVector>("mulvec3x3",
                       "mulvec3x3(v) -> vector\n"
                       "Returns the vector, turned and scaled but not moved. For points, use vector * matrix."),
    StaticMethod<MakeTranslation, AnyThread>("make_translation", "matrix.make_translation(x, y, z) -> matrix\n"
                                                                 "Returns a matrix that moves."),
    StaticMethod<MakeAxisRotation<&Matrix3::MakeRotationX>, AnyThread>(
        "make_rotation_x", "matrix.make_rotation_x(rad) -> matrix\n"
                           "Returns a matrix that rotates about the x axis. The angle is in radians."),
    StaticMethod<MakeAxisRotation<&Matrix3::MakeRotationY>, AnyThread>(
        "make_rotation_y", "matrix.make_rotation_y(rad) -> matrix\n"
                           "Returns a matrix that rotates about the y axis. The angle is in radians."),
    StaticMethod<MakeAxisRotation<&Matrix3::MakeRotationZ>, AnyThread>(
        "make_rotation_z", "matrix.make_rotation_z(rad) -> matrix\n"
                           "Returns a matrix that rotates about the z axis. The angle is in radians."),
    StaticMethod<MakeRotation, AnyThread>(
        "make_rotation", "matrix.make_rotation(axis, rad) -> matrix\n"
                         "Returns a matrix that rotates about a vector of length 1. The angle is in radians."),
    StaticMethod<MakeRotationBetween, AnyThread>("make_rotation_between",
                                                 "matrix.make_rotation_between(vec1, vec2) -> matrix\n"
                                                 "Returns a matrix that turns the first direction into the second."),
    StaticMethod<MakeOrient, AnyThread>("make_orient", "matrix.make_orient(forward, up) -> matrix\n"
                                                       "Returns the rotation of an object that looks in a direction."),
    StaticMethod<MakeReflection, AnyThread>(
        "make_reflection",
        "matrix.make_reflection(normal, origin) -> matrix\n"
        "Returns a matrix that mirrors in a plane, which is given by a normal of length 1 and a point."),
};
constexpr Attributes<Matrix> kMatrixAttributes = {
    Property<GetRow<3>, SetTranslation>("translation", nullptr, "vector: Where the matrix moves the origin to."),
    Property<GetRotation, SetRotation>("rotation", nullptr, "matrix: The rotation without translation and scale."),
    ReadOnly<GetRow<0>>("right", "vector, read-only: Where the x axis points. Its length is the scale of this axis."),
    ReadOnly<GetRow<1>>("up", "vector, read-only: Where the y axis points. Its length is the scale of this axis."),
    ReadOnly<GetRow<2>>("forward", "vector, read-only: Where the z axis points. Its length is the scale of this axis."),
    Property<GetScale, SetScale>("scale", nullptr, "vector: The factors along the three axes."),
};

void FinishMatrix(PyTypeObject &type) {
    static PyNumberMethods numbers{};
    numbers.nb_add = Operator<AddMatrix>;
    numbers.nb_subtract = Operator<SubtractMatrix>;
    numbers.nb_multiply = Operator<MultiplyMatrix>;
    numbers.nb_negative = Slot<Matrix, NegateMatrix>;
    numbers.nb_positive = Slot<Matrix, SameMatrix>;
    SetNumbers(type, numbers);
    type.tp_compare = Compare<Matrix, IsEqualMatrix>;
}

// rotation

Ref GetRotationParts(const Quaternion &q) { return MakeTuple(q.x, q.y, q.z, q.w); }
void SetRotationParts(Quaternion &self, float x, float y, float z, float w) { self = {x, y, z, w}; }
void SetAxisAngle(Quaternion &self, const Vector3 &axis, float angle) { self.SetAxisAngle(axis, angle); }
void Slerp(Quaternion &self, const Quaternion &from, const Quaternion &to, float t, Opt<bool, true> shortestPath) {
    self.Slerp(from, to, t, shortestPath);
}

template <int row>
Vector3 GetDirection(const Quaternion &self) {
    Matrix3 axes;
    math3d::QuaternionToMatrix3(self, axes);
    return axes.GetRow(row);
}
// Without any rotation there is still an axis, so that a script can set a fraction of the angle with it.
Ref GetAxisAngle(const Quaternion &self) {
    const double sine = std::hypot(double(self.x), double(self.y), double(self.z));
    const Vector3 axis =
        sine > 0 ? Vector3{float(self.x / sine), float(self.y / sine), float(self.z / sine)} : Vector3{0, 1, 0};
    return MakeTuple(axis, float(2 * std::atan2(sine, double(self.w))));
}

void ReadRotation(Quaternion &self, const char *text) { math3d::QuaternionFromString(self, text); }
bool IsEqualRotation(const Quaternion &a, const Quaternion &b) {
    auto near = [](float a, float b) { return std::abs(a - b) <= math3d::kTolerance; };
    return near(a.x, b.x) && near(a.y, b.y) && near(a.z, b.z) && near(a.w, b.w);
}
std::string PrintRotation(const Quaternion &q) { return sys::Format("<%f, %f, %f, %f>", q.x, q.y, q.z, q.w); }

constexpr Methods<Quaternion> kRotationMethods = {
    Method<SetRotationParts>("set", "set(x, y, z, w)\n"
                                    "Sets the components of the quaternion."),
    Method<SetAxisAngle>("set_axis_angle", "set_axis_angle(axis, angle)\n"
                                           "Sets the rotation about a vector of length 1. The angle is in radians."),
    Method<Slerp>(
        "slerp",
        "slerp(r1, r2, u, b = True)\n"
        "Sets this rotation to one between r1 (u = 0) and r2 (u = 1). If b is True, it turns the shorter way."),
    Method<GetDirection<1>>("get_up", "get_up() -> vector\n"
                                      "Returns where the rotation turns the y axis."),
    Method<GetDirection<2>>("get_forward", "get_forward() -> vector\n"
                                           "Returns where the rotation turns the z axis."),
    Method<GetDirection<0>>("get_right", "get_right() -> vector\n"
                                         "Returns where the rotation turns the x axis."),
    Method<GetAxisAngle>("get_axis_angle", "get_axis_angle() -> (vector, float)\n"
                                           "Returns the axis, and the angle in radians."),
    Method<&Quaternion::Rotate>("rotate_vector", "rotate_vector(v) -> vector\n"
                                                 "Returns the rotated vector."),
    Method<ReadRotation>("from_string", "from_string(s)\n"
                                        "Reads the components from a string that to_string has made."),
    Method<math3d::QuaternionToString>("to_string", "to_string() -> str\n"
                                                    "Returns the components as a string with commas."),
};
constexpr Attributes<Quaternion> kRotationAttributes = {
    Field<&Quaternion::x>("x", nullptr, "float"),
    Field<&Quaternion::y>("y", nullptr, "float"),
    Field<&Quaternion::z>("z", nullptr, "float"),
    Field<&Quaternion::w>("w", nullptr, "float"),
};

void FinishRotation(PyTypeObject &type) { type.tp_compare = Compare<Quaternion, IsEqualRotation>; }

// Conversions. Euler angles are in radians and turn about Y first, then Z, then X.

Matrix RotationToMatrix(const Quaternion &rotation) {
    Matrix matrix;
    math3d::QuaternionToMatrix(rotation, matrix);
    return matrix;
}
Quaternion EulerToRotation(const Vector3 &angles) {
    Quaternion rotation;
    math3d::QuaternionFromEuler(angles.x, angles.y, angles.z, rotation, math3d::EulerOrder::YZX);
    return rotation;
}
Vector3 RotationToEuler(const Quaternion &rotation) {
    Vector3 angles;
    math3d::QuaternionToEuler(rotation, angles.x, angles.y, angles.z, math3d::EulerOrder::YZX);
    return angles;
}

constexpr PyMethodDef kFunctions[] = {
    Function<math3d::QuaternionFromMatrix, AnyThread>(
        "matrix_to_rotation",
        "matrix_to_rotation(m) -> rotation\n"
        "Returns the rotation of a matrix that does not scale. For other matrices, pass m.rotation."),
    Function<RotationToMatrix, AnyThread>("rotation_to_matrix", "rotation_to_matrix(r) -> matrix\n"
                                                                "Returns a matrix that rotates in the same way."),
    Function<EulerToRotation, AnyThread>(
        "euler_to_rotation",
        "euler_to_rotation(v) -> rotation\n"
        "Returns the rotation by three angles in radians, which turns about y first, then z, then x."),
    Function<RotationToEuler, AnyThread>(
        "rotation_to_euler", "rotation_to_euler(r) -> vector\n"
                             "Returns the three angles of a rotation, in radians, as euler_to_rotation takes them."),
};

} // namespace

void CreateMath3dModule() {
    PyObject *module = CreateModule(
        {.name = "math3d", .doc = "Module math3d includes all the 3d math objects.", .functions = kFunctions});
    AddType<Vector3>(
        module, {.name = "math3d.vector",
                 .doc = "vector(x, y, z)\nvector(v)\n"
                        "A point, a direction, or a size in 3D. Supports +, -, *, and / between vectors, component by "
                        "component, vector * number, vector * matrix, and abs().",
                 .methods = kVectorMethods,
                 .attributes = kVectorAttributes,
                 .init = Init<InitVector>,
                 .text = Repr<PrintVector>,
                 .parts = Parts<[](const Vector3 &v) { return MakeTuple(v.x, v.y, v.z); }, SetVector>,
                 .finish = FinishVector});
    AddType<Vector2>(
        module, {.name = "math3d.vector2",
                 .doc = "vector2(x, y)\nvector2(v)\n"
                        "A point, a direction, or a size in 2D. Supports +, -, *, and / between vectors, component "
                        "by component, vector2 * number, and abs().",
                 .methods = kVector2Methods,
                 .attributes = kVector2Attributes,
                 .init = Init<InitVector2>,
                 .text = Repr<PrintVector2>,
                 .parts = Parts<[](const Vector2 &v) { return MakeTuple(v.x, v.y); }, SetVector2>,
                 .isSubclassable = false,
                 .finish = FinishVector2});
    AddType<Matrix>(
        module,
        {.name = "math3d.matrix",
         .doc = "matrix()\nmatrix(m)\n"
                "Moves, rotates, and scales. a * b does a first, and then b. vector * matrix transforms a point.",
         .methods = kMatrixMethods,
         .attributes = kMatrixAttributes,
         .init = Init<InitMatrix>,
         .text = Repr<PrintMatrix>,
         .parts = Parts<GetAll, SetAll>,
         .finish = FinishMatrix});
    AddType<Quaternion>(module, {.name = "math3d.rotation",
                                 .doc = "rotation(x, y, z, w)\n"
                                        "A rotation as a quaternion. rotation(0, 0, 0, 1) does not rotate.",
                                 .methods = kRotationMethods,
                                 .attributes = kRotationAttributes,
                                 .init = Init<SetRotationParts>,
                                 .text = Repr<PrintRotation>,
                                 .parts = Parts<GetRotationParts, SetRotationParts>,
                                 .isSubclassable = false,
                                 .finish = FinishRotation});
}

} // namespace kivo::python
