#include "engine/math3d/Matrix.h"

#include "engine/math3d/Angles.h"

#include <cmath>
#include <iterator>
#include <utility>

namespace kivo::math3d {

namespace {

constexpr float kHalfPi = 1.5707963f;
// If the cosine or sine is above this, two directions are treated as parallel.
constexpr float kNearlyOne = 0.9999f;

// The order in which the rotations around the axes are applied.
struct AxisSequence {
    int first, middle, last;

    // 1 if the axes are in the cyclic order X, Y, Z, X, otherwise -1.
    float Sign() const { return (first + 1) % 3 == middle ? 1.f : -1.f; }
};

// Returns null if the order is invalid.
const AxisSequence *FindSequence(EulerOrder order) {
    static constexpr AxisSequence sequences[] = {{0, 1, 2}, {1, 2, 0}, {2, 0, 1}, {0, 2, 1}, {1, 0, 2}, {2, 1, 0}};
    const unsigned index = unsigned(order) - 1;
    return index < std::size(sequences) ? &sequences[index] : nullptr;
}

Matrix3 AxisRotation(int axis, float angle) {
    const auto [sine, cosine] = SinCos(angle);
    const int next = (axis + 1) % 3, last = (axis + 2) % 3;
    Matrix3 rotation;
    rotation.m[axis][axis] = 1;
    rotation.m[next][next] = rotation.m[last][last] = cosine;
    rotation.m[next][last] = sine;
    rotation.m[last][next] = -sine;
    return rotation;
}

Matrix3 Product(const Matrix3 &a, const Matrix3 &b) {
    Matrix3 result;
    for (int row = 0; row < 3; ++row) {
        result.SetRow(row, b.GetRow(0) * a.m[row][0] + b.GetRow(1) * a.m[row][1] + b.GetRow(2) * a.m[row][2]);
    }
    return result;
}

float ArcTangent(float y, float x) { return float(std::atan2(double(y), double(x))); }

} // namespace

void Matrix3::MakeRotationX(float angle) { *this = AxisRotation(0, angle); }
void Matrix3::MakeRotationY(float angle) { *this = AxisRotation(1, angle); }
void Matrix3::MakeRotationZ(float angle) { *this = AxisRotation(2, angle); }

void Matrix3::MakeAxisAngle(const Vector3 &n, float angle) {
    const auto [s, c] = SinCos(angle);
    const float k = 1 - c;
    *this = {{{n.x * n.x * k + c, n.y * n.x * k + n.z * s, n.z * n.x * k - n.y * s},
              {n.x * n.y * k - n.z * s, n.y * n.y * k + c, n.z * n.y * k + n.x * s},
              {n.x * n.z * k + n.y * s, n.y * n.z * k - n.x * s, n.z * n.z * k + c}}};
}

void Matrix3::MakeOrient(const Vector3 &forward, const Vector3 &up) {
    const Vector3 f = forward.Normalized();
    Vector3 u = up.Normalized();
    if (std::abs(f.Dot(u)) > kNearlyOne) {
        const float x = std::abs(f.x), y = std::abs(f.y), z = std::abs(f.z);
        if (z < x && z < y) {
            u = {0, 0, 1};
        } else {
            u = x > y ? Vector3{0, 1, 0} : Vector3{1, 0, 0};
        }
    }
    const Vector3 right = u.Cross(f).Normalized();
    SetRows(right, f.Cross(right), f);
}

void Matrix3::MakeDirectionRoll(const Vector3 &direction, float roll) {
    const Vector3 d = direction.IsZero() ? Vector3{0, 0, 1} : direction.Normalized();
    Matrix3 base;
    if (d.z < kNearlyOne) {
        const Vector3 up = std::abs(d.y) > kNearlyOne ? Vector3{1, 0, 0} : Vector3{0, 1, 0};
        const Vector3 right = up.Cross(d).Normalized();
        base.SetRows(right, d.Cross(right), d);
    } else {
        base.SetIdentity();
    }
    Multiply(AxisRotation(2, roll), base, *this);
}

void Matrix3::FromEuler(float x, float y, float z, EulerOrder order) {
    const AxisSequence *sequence = FindSequence(order);
    if (!sequence) return;
    const float angles[3] = {x, y, z};
    auto turn = [&](int axis) { return AxisRotation(axis, angles[axis]); };
    *this = Product(Product(turn(sequence->first), turn(sequence->middle)), turn(sequence->last));
}

// For rotations around the axes i, j, and k in this order, element (i, k) is the sine of the middle angle. The other
// elements of row i and column k give the outer angles. If the middle angle is 90 degrees in either direction, these
// elements are 0 and only the sum of the outer angles is known. The last angle is then set to 0.
void Matrix3::ToEuler(float &x, float &y, float &z, EulerOrder order) const {
    const AxisSequence *sequence = FindSequence(order);
    if (!sequence) return;
    const auto [i, j, k] = *sequence;
    const float sign = sequence->Sign(), sine = -sign * m[i][k];
    float angles[3];
    angles[j] = sine <= -1 ? -kHalfPi : sine >= 1 ? kHalfPi : float(std::asin(double(sine)));
    constexpr float kQuarterTurn = 0.9999998f; // just below this, the outer angles are wrong by up to 0.1 degrees
    if (std::abs(sine) > kQuarterTurn) {
        angles[i] = ArcTangent(-sign * m[k][j], m[j][j]);
        angles[k] = 0;
    } else {
        angles[i] = ArcTangent(sign * m[j][k], m[k][k]);
        angles[k] = ArcTangent(sign * m[i][j], m[i][i]);
    }
    x = angles[0], y = angles[1], z = angles[2];
}

void Matrix3::Multiply(const Matrix3 &a, const Matrix3 &b, Matrix3 &out) {
    out = Product(a, b);
    out.OrthonormalizeRows();
}

void Matrix3::OrthonormalizeRows() {
    const Vector3 x = GetRow(0).Normalized();
    Vector3 y = GetRow(1), z = GetRow(2);
    y = (y - x * y.Dot(x)).Normalized();
    z = (z - y * z.Dot(y) - x * z.Dot(x)).Normalized();
    SetRows(x, y, z);
}

bool Matrix::NearlyEquals(const Matrix &other, const float &epsilon) const {
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) {
            if (std::abs(m[row][column] - other.m[row][column]) > epsilon) return false;
        }
    }
    return true;
}

Matrix3 Matrix::GetAxes() const {
    Matrix3 axes;
    axes.SetRows(GetRow(0), GetRow(1), GetRow(2));
    return axes;
}

void Matrix::SetAxes(const Matrix3 &axes) {
    for (int row = 0; row < 3; ++row) SetRow(row, axes.GetRow(row));
}

Matrix ToMatrix(const Matrix3 &axes) {
    Matrix matrix = kIdentity;
    matrix.SetAxes(axes);
    return matrix;
}

void Matrix::MakeOrient(const Vector3 &forward, const Vector3 &up) {
    Matrix3 axes;
    axes.MakeOrient(forward, up);
    *this = ToMatrix(axes);
}

Matrix Matrix::MakeRotation(const Vector3 &axis, float angle) {
    Matrix3 axes;
    axes.MakeAxisAngle(axis, angle);
    return ToMatrix(axes);
}

// Gauss-Jordan elimination of [M | I] with partial pivoting. The translation is never used as a pivot for the axes. It
// may be a thousand times as large, and most of their precision would be lost.
bool Matrix::Inverse() {
    struct Row {
        detail::Float4 left, right;
    };
    Row rows[4];
    for (int row = 0; row < 4; ++row) rows[row] = {detail::LoadRow(m[row]), detail::LoadRow(kIdentity.m[row])};

    const bool isAffine = m[0][3] == 0 && m[1][3] == 0 && m[2][3] == 0;
    for (int column = 0; column < 4; ++column) {
        int best = column;
        float largest = 0;
        for (int row = column; row < (isAffine && column < 3 ? 3 : 4); ++row) {
            const float size = std::abs(rows[row].left[column]);
            if (size > largest) best = row, largest = size;
        }
        if (largest == 0) return false;
        std::swap(rows[best], rows[column]);

        Row &pivot = rows[column];
        const float divisor = pivot.left[column];
        pivot.left /= divisor;
        pivot.right /= divisor;
        for (int row = 0; row < 4; ++row) {
            if (row == column) continue;
            const float factor = rows[row].left[column];
            rows[row].left -= factor * pivot.left;
            rows[row].right -= factor * pivot.right;
        }
    }
    for (int row = 0; row < 4; ++row) detail::StoreRow(rows[row].right, m[row]);
    return true;
}

void Matrix::GetScale(Vector3 &scale) const {
    scale = {GetRow(0).Length(), GetRow(1).Length(), GetRow(2).Length()};
    if (IsMirrored()) scale.x = -scale.x;
}

void Matrix::DecomposeTRS(Vector3 &translation, Matrix3 &rotation, Vector3 &scale) const {
    translation = GetRow(3);
    GetScale(scale);
    rotation = GetAxes();
    rotation.OrthonormalizeRows();
    if (scale.x < 0) rotation.SetRow(0, -rotation.GetRow(0));
}

void Matrix::Decompose(Vector3 &translation, Matrix &rotation, Vector3 &scale) const {
    Matrix3 axes;
    DecomposeTRS(translation, axes, scale);
    rotation = ToMatrix(axes);
}

void Matrix::RemoveScale() {
    for (int row = 0; row < 3; ++row) SetRow(row, GetRow(row).Normalized());
}

void Matrix::NormalizeAxes() {
    RemoveScale();
    if (!IsMirrored()) return;
    for (float &element : m[0]) element = -element;
}

void EulerToMatrix(float x, float y, float z, Matrix &out, EulerOrder order) {
    Matrix3 axes = out.GetAxes();
    axes.FromEuler(x, y, z, order);
    out = ToMatrix(axes);
}

} // namespace kivo::math3d
