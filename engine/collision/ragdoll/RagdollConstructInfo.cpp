/*
 * Turns the XML description of a ragdoll into plain records of bodies and constraints, with
 * defaults for entries that are left out. Read collects all records first and then checks their
 * numbers, so a single bad one rejects the whole description. Sounds can also be read on their own
 * and put into existing records, which leaves the physical values untouched.
 */
#include "engine/collision/ragdoll/RagdollConstructInfo.h"

#include "engine/collision/Limits.h"
#include "engine/common/log/LogPrint.h"
#include "engine/math3d/Angles.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/space/Transform.h"

#include <algorithm>

namespace kivo::collision {

using math3d::kPi;
using utils::XmlDoc;

namespace {

math3d::Matrix3 ReadRotation(const XmlDoc &element, std::string_view name) {
    math3d::Matrix3 rotation;
    element.GetMatrix3({}, name, rotation, world::Transform::kNoRotation);
    return rotation;
}

// "Static" wins over "Mass": such a body gets mass 0, whatever mass is given. A missing size
// becomes -1 on each axis and is not judged here.
BodyRecord ReadBody(const XmlDoc &element) {
    BodyRecord body = {.boneName = xml::String(element, "BoneName"),
                       .type = xml::String(element, "RBType"),
                       .sound = xml::String(element, "Sound"),
                       .size = xml::Vector3(element, "Size", {-1, -1, -1}),
                       .scale = xml::Vector3(element, "Scale", {1, 1, 1}),
                       .mass = xml::Bool(element, "Static") ? 0 : xml::Float(element, "Mass", 10),
                       .friction = xml::Float(element, "Friction", 0.5f),
                       .restitution = xml::Float(element, "Restitution"),
                       .rotation = ReadRotation(element, "Rotation"),
                       .position = xml::Vector3(element, "Position")};
    element.GetVector2({}, "Damping", body.damping, {0.5f, 0.15f});
    return body;
}

// Without a limit, the joint can turn all the way. A hinge has a lower and an upper limit, but a cone has the sizes of
// its ranges.
ConstraintRecord ReadConstraint(const XmlDoc &element) {
    // The type is needed before the limits, as it decides their default. A hinge without limits
    // gets -pi as its lower and pi as its upper one, while other types get pi for all three
    // values.
    const std::string type = xml::String(element, "ConstraintType");
    return {type,
            {xml::Int(element, "RigidBodyAIndex"), ReadRotation(element, "LocalRotationA"),
             xml::Vector3(element, "LocalPositionA")},
            {xml::Int(element, "RigidBodyBIndex"), ReadRotation(element, "LocalRotationB"),
             xml::Vector3(element, "LocalPositionB")},
            xml::Vector3(element, "Limit", {type == "HingeConstraint" ? -kPi : kPi, kPi, kPi})};
}

bool IsSoundBody(const BodyRecord &body) {
    // Mass 0 passes, since it marks a static body. The comparison also fails for NaN.
    return body.mass >= 0 && AreWithinLimits(body.size, body.scale, body.mass, body.friction, body.restitution,
                                             body.damping.x, body.damping.y, body.rotation, body.position);
}

bool IsSoundConstraint(const ConstraintRecord &joint) {
    return AreWithinLimits(joint.a.rotation, joint.a.position, joint.b.rotation, joint.b.position, joint.limit);
}

} // namespace

SoundNames SoundNames::Read(const XmlDoc &element) {
    SoundNames names = {xml::String(element, "ActiveSound")};
    // Goes through the same reader as the full description, so the names have the order of the
    // bodies there. A body without a sound still adds an entry, which keeps the later ones from
    // shifting.
    xml::ForEachChild(element, "RigidBodys", [&](const XmlDoc &body) { names.bodies.push_back(ReadBody(body).sound); });
    element.FindChild("Constraints")->Skip({}); // marks it as read: this may be a copy of the whole description
    return names;
}

std::unique_ptr<RagdollConstructInfo> RagdollConstructInfo::Read(const XmlDoc &element) {
    auto info = std::make_unique<RagdollConstructInfo>();
    info->activeSound = xml::String(element, "ActiveSound");
    xml::ForEachChild(element, "RigidBodys", [&](const XmlDoc &body) { info->bodies.push_back(ReadBody(body)); });
    xml::ForEachChild(element, "Constraints",
                      [&](const XmlDoc &joint) { info->constraints.push_back(ReadConstraint(joint)); });
    if (info->bodies.empty())
        common::LogError("CreateRagdoll() failed, no rigid body is in config file!");
    else if (!std::ranges::all_of(info->bodies, IsSoundBody) ||
             !std::ranges::all_of(info->constraints, IsSoundConstraint))
        common::LogError("CreateRagdoll() failed, invalid number in config file!");
    else
        return info;
    return nullptr;
}

void RagdollConstructInfo::ReloadSounds(const XmlDoc &element) {
    const SoundNames names = SoundNames::Read(element);
    activeSound = names.active;
    // Sounds are matched to bodies by position alone. If the new description has 3 bodies and this
    // one has 5, the last two keep their old sounds, and surplus names are ignored.
    for (size_t i = 0; i < std::min(bodies.size(), names.bodies.size()); ++i) bodies[i].sound = names.bodies[i];
}

} // namespace kivo::collision
