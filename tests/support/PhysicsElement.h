#pragma once

#include "engine/math3d/Vector.h"
#include "tests/support/XmlFile.h"

namespace kivo::tests {

// Writes the element "Physics" of a .gim file: a ragdoll's bodies and joints, or a vehicle's chassis. Additional
// attributes win over the builder's own.
//
//     model.physics.AddBody("hip", "Box", {1, 1, 1}).AddBody("leg", "Capsule", {0.5f, 2}, {{"Mass", 3.f}});
//     model.physics.AddJoint("PointConstraint", 0, {0, -1, 0}, 1, {0, 1.5f, 0});
struct PhysicsElement {
    using Vector3 = math3d::Vector3;

    XmlAttributes attributes;
    BinaryXmlNode bodies = {"RigidBodys"}, joints = {"Constraints"}, chassis = {"ChasisBodys"};

    static std::vector<float> Floats(const Vector3 &v) { return {v.x, v.y, v.z}; }

    PhysicsElement &AddBody(std::string bone, std::string type, const Vector3 &size, XmlAttributes more = {}) {
        more.insert({{"BoneName", bone}, {"RBType", type}, {"Size", Floats(size)}});
        bodies.children.push_back({"Body", std::move(more)});
        return *this;
    }
    // Connects the bodies `a` and `b`. `onA` and `onB` are the joint's position on each.
    PhysicsElement &AddJoint(std::string type, int32_t a, const Vector3 &onA, int32_t b, const Vector3 &onB,
                             XmlAttributes more = {}) {
        more.insert({{"ConstraintType", type},
                     {"RigidBodyAIndex", a},
                     {"LocalPositionA", Floats(onA)},
                     {"RigidBodyBIndex", b},
                     {"LocalPositionB", Floats(onB)}});
        joints.children.push_back({"Constraint", std::move(more)});
        return *this;
    }
    PhysicsElement &AddChassis(std::string type, const Vector3 &size, const Vector3 &origin = {}) {
        chassis.children.push_back({"Body", {{"RBType", type}, {"Size", Floats(size)}, {"Origin", Floats(origin)}}});
        return *this;
    }

    bool IsEmpty() const { return attributes.empty() && bodies.children.empty() && chassis.children.empty(); }
    BinaryXmlNode ToNode() const {
        BinaryXmlNode node = {"Physics", attributes};
        for (const BinaryXmlNode *list : {&bodies, &joints, &chassis})
            if (!list->children.empty()) node.children.push_back(*list);
        return node;
    }
};

} // namespace kivo::tests
