/*
 * Builds a cart from two separate models, the body with its lamps and one wheel, and stores them
 * under cart/. The body alone carries a physics chassis.
 */
#include "tests/game/props/Assets.h"
#include "tests/support/ModelFile.h"

namespace kivo::props {

using namespace tests;
using math3d::Vector3;

namespace {

MaterialFile Lacquer(std::vector<float> color) { return {.values = {{"DiffuseMtl", std::move(color)}}, .mode = 1}; }

ModelFile MakeCart() {
    constexpr Vector3 kHalf = {0.23f, 0.05f, 0.44f};
    constexpr Vector3 kOnChassis = {0, -1, 0}; // the origin of a driven model is that far above the chassis
    Shape tray = Shape::Box(kHalf), lamps;
    for (const float side : {-1.f, 1.f}) {
        tray.Add(Shape::Box({0.02f, 0.07f, kHalf.z}).Moved({side * 0.21f, 0.12f, 0}));
        tray.Add(Shape::Box({0.19f, 0.07f, 0.02f}).Moved({0, 0.12f, side * 0.42f}));
        lamps.Add(Shape::Ball(0.045f).Moved({side * 0.13f, 0.05f, -kHalf.z}));
    }
    ModelFile cart = ModelFile::Of(tray.Moved(kOnChassis), Lacquer({0.85f, 0.25f, 0.18f, 1}), "tray")
                         .Add(lamps.Moved(kOnChassis), Lacquer({1, 1, 0.85f, 1}), "lamps");
    // This box is relative to the chassis, so it is not moved by kOnChassis. It reaches from -0.05
    // to 0.19 in height, which is exactly from the underside of the tray to the top of its walls.
    cart.physics.AddChassis("Box", {0.3f, 0.12f, kHalf.z}, {0, 0.07f, 0}).chassis.attributes = {{"Mass", 40.f}};
    return cart;
}

// A flattened ball with a cross, which shows that it turns.
ModelFile MakeWheel() {
    const Shape tyre = Shape::Ball(0.14f).With([](ShapeVertex &vertex) { vertex.position.x *= 0.3f; });
    // The tyre is 0.14 * 0.3 = 0.042 thick on either side, so spokes of 0.045 stick out just
    // enough to be seen.
    const Shape spokes = Shape::Box({0.045f, 0.09f, 0.014f}).Add(Shape::Box({0.045f, 0.014f, 0.09f}));
    return ModelFile::Of(tyre, Lacquer({0.13f, 0.13f, 0.15f, 1}), "tyre")
        .Add(spokes, Lacquer({0.9f, 0.88f, 0.8f, 1}), "spokes");
}

} // namespace

void AddCart(Assets &assets) {
    Add(assets, "cart/cart", MakeCart());
    Add(assets, "cart/wheel", MakeWheel());
}

} // namespace kivo::props
