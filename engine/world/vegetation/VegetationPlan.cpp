#include "engine/world/vegetation/VegetationPlan.h"

#include "engine/common/Truncate.h"
#include "engine/world/mesh/IMeshData.h"
#include "engine/world/mesh/PointBounds.h"
#include "engine/world/space/ISpaceNode.h"

#include <cmath>
#include <utility>

namespace kivo::world {

using math3d::Vector3;

namespace {

constexpr size_t kMaxAdvance = 1 << 16; // reserve no more than this, because a file's count is only a limit

// Sort key of a plant as one number: whether it is a detail, its x as an integer, and its index.
struct SortKey {
    static uint64_t Of(const PlantVertex &plant, size_t index) {
        const uint32_t x = uint32_t(common::Truncate<int32_t>(plant.columns[0][3])) ^ 0x80000000;
        return uint64_t((uint32_t(plant.index) & NodeFlag::kDetail) != 0) << 63 | uint64_t(x) << 31 | index;
    }
    static size_t GetIndex(uint64_t key) { return key & 0x7FFFFFFF; }
    static bool IsDetail(uint64_t key) { return key >> 63; }
};

} // namespace

// --- PlantGroup

void PlantGroup::ComputeBoxes() {
    const auto &[center, half, radius] = mesh->GetMeshBounds();
    const auto middleAlong = [&](const float(&c)[4]) {
        return c[0] * center.x + c[1] * center.y + c[2] * center.z + c[3];
    };
    const auto halfAlong = [&](const float(&c)[4]) {
        return std::abs(c[0] * half.x) + std::abs(c[1] * half.y) + std::abs(c[2] * half.z);
    };
    PointBounds all;
    boxes.clear();
    boxes.reserve(vertices.size());
    for (const PlantVertex &plant : vertices) {
        const auto &[x, y, z] = plant.columns;
        const AABB &box = boxes.emplace_back(
            ToBox({{middleAlong(x), middleAlong(y), middleAlong(z)}, {halfAlong(x), halfAlong(y), halfAlong(z)}}));
        all.Add(box.min);
        all.Add(box.max);
    }
    bounds = all.ToBox();
}

void PlantGroup::Place(const math3d::Matrix &placement) {
    using math3d::detail::Float4;
    using math3d::detail::LoadRow;
    if (placement == math3d::kIdentity) return;
    const auto &m = placement.m;
    for (PlantVertex &plant : vertices) {
        const Float4 x = LoadRow(plant.columns[0]), y = LoadRow(plant.columns[1]), z = LoadRow(plant.columns[2]);
        for (size_t i = 0; i < 3; ++i)
            math3d::detail::StoreRow(x * m[0][i] + y * m[1][i] + z * m[2][i] + Float4{0, 0, 0, m[3][i]},
                                     plant.columns[i]);
    }
    ComputeBoxes();
}

// --- VegetationPlan

void VegetationPlan::Reserve(IMeshData &mesh, render::ITexture *lightMap, uint32_t count) {
    const Key key = {&mesh, lightMap};
    const auto [entry, isNew] = bedIndices_.try_emplace(key, beds_.size());
    (isNew ? beds_.emplace_back() : beds_[entry->second]) = {key, count};
}

bool VegetationPlan::AddInstance(IMeshData &mesh, render::ITexture *lightMap, const Transform &transform,
                                 const LightMapRegion &region, uint32_t flags) {
    // Plants with the same mesh usually follow each other.
    if (const Key key = {&mesh, lightMap}; lastBed_ >= beds_.size() || beds_[lastBed_].key != key) {
        const auto found = bedIndices_.find(key);
        if (found == bedIndices_.end()) return false;
        lastBed_ = found->second;
    }
    auto &[key, capacity, plants] = beds_[lastBed_];
    if (plants.size() >= capacity) return true;
    if (plants.empty() && capacity <= kMaxAdvance) plants.reserve(capacity);

    render::InstanceRecord record = {.lightMapRect = region.rect, .lightMapScale = region.scale};
    transform.ToMatrix(record.world);
    PlantVertex &plant = plants.emplace_back(render::InstanceEntry::Of(record), int32_t(flags));
    plant.lightMapScale[0] = float(region.encodeType);
    return true;
}

void VegetationPlan::Divide(const Bed &bed, std::vector<PlantGroup> &groups) {
    std::vector<uint64_t> order(bed.plants.size());
    for (size_t i = 0; i < order.size(); ++i) order[i] = SortKey::Of(bed.plants[i], i);
    std::ranges::sort(order);

    for (auto next = order.begin(); next != order.end();) {
        PlantGroup &group = groups.emplace_back(bed.key.first, bed.key.second, 0);
        const auto end = next + std::min(order.end() - next, ptrdiff_t(PlantGroup::kMaxPlants));
        group.vertices.reserve(size_t(end - next));
        for (const bool isDetail = SortKey::IsDetail(*next); next != end && SortKey::IsDetail(*next) == isDetail;
             ++next) {
            PlantVertex &plant = group.vertices.emplace_back(bed.plants[SortKey::GetIndex(*next)]);
            group.flags |= uint32_t(std::exchange(plant.index, int32_t(group.vertices.size() - 1)));
        }
        group.ComputeBoxes();
    }
}

std::vector<PlantGroup> VegetationPlan::Build() {
    std::ranges::stable_sort(beds_, {}, [](const Bed &bed) { return bed.key.first->GetName().View(); });
    std::vector<PlantGroup> groups;
    for (const Bed &bed : beds_) Divide(bed, groups);
    *this = {};
    return groups;
}

} // namespace kivo::world
