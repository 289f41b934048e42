#include "engine/world/model/MeshSegment.h"
#include "engine/world/model/Model.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

using common::LogError;

namespace {

constexpr uint32_t kSocketChildFlags = 0xF8; // all that a child inherits from its model, except the placement
constexpr int kTraceLevel = -100;

} // namespace

int Model::GetSocketIndex(std::string_view name) const {
    for (uint32_t i = 0; const SocketData *socket = GetSocket(i); ++i)
        if (socket->name == name) return int(i);
    return -1;
}

bool Model::GetSocketMatrix(uint32_t socket, math3d::Matrix &out, BoundsSpace space) {
    if (!GetSocket(socket)) return false;
    out = GetLocalSocketMatrix(socket);
    if (space == BoundsSpace::Local) return true;
    const ISpaceNode *node = GetSpaceNode();
    if (!node) {
        LogError("Model::GetSocketMatrix failed: can not get WORLD/PARENT socket matrix when is has no space node");
        return true;
    }
    math3d::Matrix placement = node->GetWorldMatrix();
    if (space == BoundsSpace::Parent && node->GetParent()) node->GetLocalMatrix(placement);
    out.PostMultiply(placement);
    return true;
}

math3d::Matrix Model::GetLocalSocketMatrix(uint32_t socket) const { return GetSocket(socket)->matrixToBone; }

bool Model::GetAttachmentMatrix(Mode mode, uint16_t index, math3d::Matrix &out) {
    if (mode != Mode::Socket || !GetSocketMatrix(index, out, BoundsSpace::World)) return false;
    uint32_t own = index;
    const MeshMotion *motion = LocateSocket(own)->GetMotion();
    if (const ITrack *track = motion ? motion->GetSocketTrack(own) : nullptr) {
        math3d::Matrix transform;
        track->GetMatrix(transform);
        math3d::Multiply(transform, out, out);
    }
    return true;
}

SpaceNode &Model::EnsureNode() {
    if (!GetSpaceNode()) {
        NewSpaceNode()->AttachObject(this);
        common::LogPrint(kTraceLevel, "auto create space node for model");
    }
    return *SpaceNode::Of(GetSpaceNode());
}

ISpaceNode *Model::AttachToSocket(ISpaceObject *object, uint32_t socket, uint16_t slot, uint32_t flagsOverride) {
    const GraphOperation operation;
    if (!object) {
        LogError("AttachToSocket failed: invalid child pointer!");
        return nullptr;
    }
    const SpaceNode &node = EnsureNode();
    const ISpaceNode *parent = object->GetSpaceNode() ? object->GetSpaceNode()->GetParent() : nullptr;
    if (!GetSocket(socket)) {
        LogError("Model::AttachToSocket failed: Invalid socket index!");
    } else if (slot != ModelBinding::kNone && node.FindChildByBinding(uint16_t(socket), slot)) {
        LogError("AttachToSocket failed: it has obj_idx %d int socket_idx %d already!", slot, int(socket));
    } else if (parent) {
        LogError("object %s has parent %s already! it can't be attach to another parent!", object->GetName().c_str(),
                 (parent->GetObject() ? parent->GetObject()->GetName() : parent->GetName()).c_str());
    } else {
        uint32_t flags = GetSocket(socket)->bindType & ~Inherit::kVisible;
        if (flagsOverride) flags = (flags | ~Inherit::kPlacement) & flagsOverride;
        if (ISpaceNode *child = Carry(*object, {this, uint16_t(socket), slot}, flags | kSocketChildFlags)) return child;
        LogError("AttachToSocket failed!");
    }
    return nullptr;
}

ISpaceNode *Model::Carry(ISpaceObject &object, const ModelBinding &binding, uint32_t inheritFlags) {
    SpaceNode *child = EnsureNode().AddChild(&object, false);
    // A listener may have removed it again.
    if (!child || child->GetParent() != GetSpaceNode()) return nullptr;
    child->SetInheritFlags(inheritFlags);
    child->SetAttachment(binding.model, binding.index, binding.slot, binding.mode);
    child->OnTransformChanged();
    return child;
}

void Model::PlaceAttachedObjects() {
    const SpaceNode *node = SpaceNode::Of(GetSpaceNode());
    for (uint32_t i = 0; SpaceNode *child = node ? node->GetChild(i) : nullptr; ++i)
        if (child->GetAttachment().model) child->OnTransformChanged();
}

} // namespace kivo::world
