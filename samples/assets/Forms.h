#pragma once

#include "samples/assets/Assets.h"
#include "tests/support/ModelFile.h"

// Building blocks for the sample's models.

namespace kivo::samples {

using math3d::Vector2;
using math3d::Vector3;
using tests::Shape;
using tests::ShapeVertex;

inline constexpr float kTurn = 2 * std::numbers::pi_v<float>;

// All models share one texture with a column for each color, which is darker at the bottom. Camp.cpp paints it.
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

// Gives the shape a color, which gets darker from its highest vertex to its lowest.
Shape Dyed(const Shape &shape, Dye dye);

// Returns a model that draws the whole shape with one material. Its parts must be Dyed.
tests::ModelFile Painted(const Shape &shape);

// Adds a collision shape. Characters walk around it, or over it if it is lower than half a meter.
tests::ModelFile Solid(tests::ModelFile model, const Shape &shape);

// The surface of revolution of an outline around the y axis. The outline runs from top to bottom, as (radius, height).
Shape Revolved(const std::vector<Vector2> &outline, int columns = 12);

// A round rod from one point to another, with round ends.
Shape Rod(const Vector3 &from, const Vector3 &to, float fromRadius, float toRadius, int columns = 8);

// An ellipsoid. `half` is its radius along each axis.
Shape Egg(const Vector3 &half, int columns = 14, int rows = 9);

} // namespace kivo::samples
