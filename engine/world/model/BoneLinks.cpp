/*
 * Keeps one list of links between models, for all scenes, and moves each follower so that its
 * socket meets the leader's. A follower without physics gets a new world matrix; one with physics
 * is held by a ragdoll constraint, which is created on demand and given a new target on each pass.
 * The list holds plain pointers, so links must be removed while both models still exist.
 */
#include "engine/world/model/BoneLinks.h"

#include "engine/collision/IRagdoll.h"
#include "engine/world/anim/Animator.h"
#include "engine/world/mesh/SocketData.h"
#include "engine/world/model/ModelSkeletal.h"

namespace kivo::world {

namespace {

std::vector<ModelLink> g_links;

const IScene *SceneOf(const Model &model) { return model.GetSpaceNode() ? model.GetSpaceNode()->GetScene() : nullptr; }

// Creates the constraint at the bone of the follower's socket, or at the nearest bone above that has a physics body. If
// there is no socket, holds the model's origin by the topmost bone that has a body.
int AddPin(const ModelLink &link, collision::IRagdoll &ragdoll) {
    const auto hold = [&](int bone, const math3d::Matrix &transform) {
        return ragdoll.AddBoneConstraint(bone, transform, link.angularLower, link.angularUpper);
    };
    ModelSkeletal *follower = ModelSkeletal::Of(link.follower);
    if (!follower) return -1;
    const Rig &rig = follower->GetAnimPlayer().GetRig();
    const Skeleton &skeleton = rig.GetSkeleton();
    int pin = -1;
    if (const SocketData *socket = follower->GetSocket(uint32_t(link.ownSocket))) {
        int bone = follower->GetPhysicsBones()->GetBoneIndex(socket->boneName.c_str());
        if (bone < 0) return -1;
        // The product is the socket's placement in the model's bind pose. Multiplied by a bone's
        // inverse bind matrix, it becomes relative to that bone: the first attempt gives back
        // `matrixToBone`, and each step up expresses the same point relative to the parent. If no
        // bone up to the root accepts a constraint, the result stays -1.
        const math3d::Matrix transform = Product(socket->matrixToBone, skeleton.bindMatrices[size_t(bone)]);
        for (; pin < 0 && bone != kNoBone; bone = rig.GetLinks()[size_t(bone)].parent)
            pin = hold(bone, Product(transform, skeleton.inverseBindMatrices[size_t(bone)]));
        return pin;
    }
    // The inverse bind matrix alone is the model's origin as seen from the bone. The first bone in
    // the rig's order that accepts the constraint ends the search.
    for (size_t i = 0; pin < 0 && i < rig.GetOrder().size(); ++i)
        pin = hold(rig.GetOrder()[i], skeleton.inverseBindMatrices[rig.GetOrder()[i]]);
    return pin;
}

// Moves the constraint. It ends whenever the ragdoll is switched off, and is then created again.
void Pin(ModelLink &link, collision::IRagdoll &ragdoll, const math3d::Matrix &transform) {
    // A new link starts with pin -1, so its first constraint is created on this path too. The
    // target is then set again, as the new constraint has not received it yet.
    if (ragdoll.SetBoneConstraintTarget(link.pin, transform)) return;
    link.pin = AddPin(link, ragdoll);
    ragdoll.SetBoneConstraintTarget(link.pin, transform);
}

void EraseLinks(auto isGone) {
    std::erase_if(g_links, [&](const ModelLink &link) {
        if (!isGone(link)) return false;
        // The constraint must go with the link, since the link holds the only record of its index.
        if (auto *ragdoll = collision::IRagdoll::Of(*link.follower)) ragdoll->RemoveBoneConstraint(link.pin);
        return true;
    });
}

} // namespace

bool AttachByBone(const ModelLink &link) {
    const IScene *scene = SceneOf(*link.follower);
    if (!scene || scene != SceneOf(*link.leader) || link.follower == link.leader) return false;
    // A follower can have only one link, or two leaders would compete for its placement. A leader
    // can have many followers.
    if (std::ranges::count(g_links, link.follower, &ModelLink::follower)) return false;
    g_links.push_back(link);
    return true;
}

void DetachByBone(const Model &follower) {
    EraseLinks([&](const ModelLink &link) { return link.follower == &follower; });
}

void RemoveBoneLinks(const Model &model) {
    EraseLinks([&](const ModelLink &link) { return link.follower == &model || link.leader == &model; });
}

const Model *FindLeader(const Model &follower) {
    const auto link = std::ranges::find(g_links, &follower, &ModelLink::follower);
    return link == g_links.end() ? nullptr : link->leader;
}

void PlaceLinkedModels(const IScene &scene) {
    for (size_t i = 0; i < g_links.size(); ++i) {
        Model *follower = g_links[i].follower, *leader = g_links[i].leader;
        // The list spans all scenes. This test also proves that both models have a node, which the
        // code below dereferences.
        if (SceneOf(*follower) != &scene || SceneOf(*leader) != &scene) continue;
        // Starts as the leader's own matrix, which remains in use if there is no socket to replace
        // it.
        math3d::Matrix transform = leader->GetSpaceNode()->GetWorldMatrix(), own;
        leader->GetSocketMatrix(uint32_t(g_links[i].leaderSocket), transform, BoundsSpace::World);
        if (follower->IsPhysicsEnable()) {
            if (auto *ragdoll = collision::IRagdoll::Of(*follower)) Pin(g_links[i], *ragdoll, transform);
            // With physics enabled the node is left alone, even if there is no ragdoll to pin.
            continue;
        }
        // Undoes the follower's own socket offset before applying the target. Without rotation, a
        // socket at (0, 1, 0) and a target at (5, 3, 0) put the follower at (5, 2, 0). If the
        // socket is missing or its matrix cannot be inverted, the follower's origin goes to the
        // target.
        if (follower->GetSocketMatrix(uint32_t(g_links[i].ownSocket), own, BoundsSpace::Local) && own.Inverse())
            math3d::Multiply(own, transform, transform);
        follower->GetSpaceNode()->SetWorldMatrix(transform);
    }
}

} // namespace kivo::world
