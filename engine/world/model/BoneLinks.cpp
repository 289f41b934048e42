#include "engine/world/model/BoneLinks.h"

#include "engine/world/model/Model.h"

namespace kivo::world {

namespace {

std::vector<ModelLink> g_links;

const IScene *SceneOf(const Model &model) { return model.GetSpaceNode() ? model.GetSpaceNode()->GetScene() : nullptr; }

} // namespace

bool AttachByBone(const ModelLink &link) {
    const IScene *scene = SceneOf(*link.follower);
    if (!scene || scene != SceneOf(*link.leader) || link.follower == link.leader) return false;
    if (std::ranges::count(g_links, link.follower, &ModelLink::follower)) return false;
    g_links.push_back(link);
    return true;
}

void DetachByBone(const Model &follower) {
    std::erase_if(g_links, [&](const ModelLink &link) { return link.follower == &follower; });
}

void ForgetBoneLinks(const Model &model) {
    std::erase_if(g_links, [&](const ModelLink &link) { return link.follower == &model || link.leader == &model; });
}

void PlaceLinkedModels(const IScene &scene) {
    for (size_t i = 0; i < g_links.size(); ++i) {
        const auto [follower, leader, ownSocket, leaderSocket] = g_links[i];
        if (SceneOf(*follower) != &scene || SceneOf(*leader) != &scene) continue;
        math3d::Matrix place = leader->GetSpaceNode()->GetWorldMatrix(), own;
        leader->GetSocketMatrix(uint32_t(leaderSocket), place, BoundsSpace::World);
        if (follower->GetSocketMatrix(uint32_t(ownSocket), own, BoundsSpace::Local) && own.Inverse())
            math3d::Multiply(own, place, place);
        follower->GetSpaceNode()->SetWorldMatrix(place);
    }
}

} // namespace kivo::world
