#pragma once

#include "samples/assets/Assets.h"
#include "tests/support/ModelFile.h"

// What the sample's models are made of.

namespace kivo::samples {

using math3d::Vector2;
using math3d::Vector3;
using tests::Shape;
using tests::ShapeVertex;

inline constexpr float kTurn = 2 * std::numbers::pi_v<float>;

// The colours of all models lie in one picture, a column each, which is darker at its foot (Camp.cpp paints it).
enum Dye {
    kScarlet,
    kCream,
    kSkin,
    kInk,
    kIndigo,
    kLeather,
    kGold,
    kBark,
    kFir,
    kGrass,
    kAutumn,
    kBirch,
    kStone,
    kWood,
    kCoal,
    kLight
};
inline constexpr int kDyes = kLight + 1;

// From its lowest vertex to its highest.
Shape Dyed(const Shape &shape, Dye dye);

// Whatever it consists of, one material draws it.
tests::ModelFile Painted(const Shape &shape);

// People walk round that shape, and step over what is lower than half a metre.
tests::ModelFile Solid(tests::ModelFile model, const Shape &shape);

// Turned about the y axis. The outline runs from the top down, as radius and height.
Shape Turned(const std::vector<Vector2> &outline, int columns = 12);

// A round rod from one point to another, with round ends.
Shape Rod(const Vector3 &from, const Vector3 &to, float fromRadius, float toRadius, int columns = 8);

// A ball that is stretched along the axes.
Shape Egg(const Vector3 &half, int columns = 14, int rows = 9);

} // namespace kivo::samples
