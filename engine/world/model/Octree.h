#pragma once

#include "engine/common/log/DebugPrintf.h"
#include "engine/math3d/AABB.h"
#include "engine/math3d/RayTests.h"
#include "engine/world/mesh/PointBounds.h"

#include <algorithm>
#include <array>
#include <functional>
#include <string>
#include <utility>
#include <vector>

namespace kivo::world {

// Finds the items that a ray may hit, for example the triangles of a mesh. An item is in the deepest cube that contains
// its whole box. A cube splits when it has `splitCount` items, down to four levels below the root. Several threads may
// query a tree at once, as long as nobody changes it.
template <class Item, size_t splitCount = 32>
class Octree {
public:
    // Returns an item's box. Only its corners are used.
    using BoundsOf = std::function<AABB(const Item &)>;

    class IQueryCallBack {
    public:
        // Returns the fraction of the segment up to which hits still matter; 0 ends the query.
        virtual float OnItem(const Item &item) = 0;

    protected:
        ~IQueryCallBack() = default;
    };

    // `bounds` must contain all items that will be inserted.
    Octree(const AABB &bounds, BoundsOf boundsOf) : bounds_(bounds), boundsOf_(std::move(boundsOf)), nodes_(1) {}

    void Insert(const Item &item) {
        InsertInto(0, GetRoot(), item, boundsOf_(item));
        items_.push_back(item);
    }

    // Lowers `best` to the values that the callback returns. Returns false if the callback has ended the query.
    bool Query(const math3d::Line3 &segment, float &best, IQueryCallBack &callback) const {
        const Ray ray = {segment.start, segment.vector.Normalized(), segment.vector.Length(),
                         math3d::BoxProbe(segment)};
        return Walk(0, GetRoot(), ray, best, callback);
    }

    // Builds the tree again if the root contains at least this share of all items. Moves the middle plane that most
    // items cross.
    void Rebuild(float ratio);

    void Dump() const {
        common::DebugPrintf("Octree Size = %d", GetNodeCount());
        common::DebugPrintf("Root Size = %d", GetRootItemCount());
        DumpNode(0, 0, 0);
    }
    int GetNodeCount() const { return int(nodes_.size()); }
    int GetRootItemCount() const { return int(nodes_[0].items.size()); }

private:
    using Vector3 = math3d::Vector3;
    using NodeIndex = uint16_t; // four levels have 4681 nodes at most

    static constexpr int kDepth = 4;
    static constexpr size_t kRun = 16;
    static constexpr NodeIndex kNoNode = 0; // the root is never a child
    static constexpr float Vector3::*kAxes[3] = {&Vector3::x, &Vector3::y, &Vector3::z};

    struct Node {
        std::array<NodeIndex, 8> children = {}; // bits 0, 1, 2 of the index: above the center in x, y, z
        bool isSplit = false;
        std::vector<Item> items;
        // The bounds of each kRun items. Many items cross the middle planes of a cube, and most of them are inserted
        // next to their neighbors.
        std::vector<PointBounds> runs;
    };

    struct Cube {
        Vector3 center;
        float half;
        int levelsBelow;

        Cube GetChild(int octant) const {
            Cube child = {center, half / 2, levelsBelow - 1};
            for (int axis = 0; axis < 3; ++axis) child.center.*kAxes[axis] += octant >> axis & 1 ? half / 2 : -half / 2;
            return child;
        }
        bool IsStraddled(const AABB &box, int axis) const {
            const float middle = center.*kAxes[axis];
            return !(middle > box.max.*kAxes[axis] || middle <= box.min.*kAxes[axis]);
        }
    };

    struct Ray {
        Vector3 start, direction;
        float length;
        math3d::BoxProbe probe;
    };

    Cube GetRoot() const {
        return {bounds_.GetCenter(), std::max({bounds_.half.x, bounds_.half.y, bounds_.half.z}), kDepth};
    }

    // Refers to nodes by index, because the array grows during the insertion.
    void InsertInto(NodeIndex node, const Cube &cube, const Item &item, const AABB &box) {
        if (nodes_[node].isSplit && PlaceInChild(node, cube, item, box)) return;
        Node &home = nodes_[node];
        if (home.items.size() % kRun == 0) home.runs.emplace_back();
        home.runs.back().Add(box.min), home.runs.back().Add(box.max);
        home.items.push_back(item);
        if (home.isSplit || home.items.size() < splitCount) return;
        home.isSplit = true;
        home.runs.clear();
        for (const Item &kept : std::exchange(nodes_[node].items, {})) InsertInto(node, cube, kept, boundsOf_(kept));
    }

    bool PlaceInChild(NodeIndex node, const Cube &cube, const Item &item, const AABB &box) {
        if (cube.levelsBelow <= 0) return false;
        int octant = 0;
        for (int axis = 0; axis < 3; ++axis) {
            if (cube.IsStraddled(box, axis)) return false;
            if (cube.center.*kAxes[axis] <= box.min.*kAxes[axis]) octant |= 1 << axis;
        }
        if (nodes_[node].children[octant] == kNoNode) {
            nodes_[node].children[octant] = NodeIndex(nodes_.size());
            nodes_.emplace_back();
        }
        InsertInto(nodes_[node].children[octant], cube.GetChild(octant), item, box);
        return true;
    }

    bool Walk(NodeIndex index, const Cube &cube, const Ray &ray, float &best, IQueryCallBack &callback) const {
        const float radius = cube.half * 1.7321f;
        const Vector3 toCenter = cube.center - ray.start;
        if ((toCenter - ray.direction * toCenter.Dot(ray.direction)).Length() > radius) return true;
        if (toCenter.Length() - radius > ray.length * best) return true;

        const Node &node = nodes_[index];
        for (size_t run = 0; run < node.runs.size(); ++run) {
            const auto &[min, max] = node.runs[run];
            if (!ray.probe.MayHitIn((min + max) * 0.5f, (max - min) * 0.5f)) continue;
            for (size_t i = run * kRun; i < std::min((run + 1) * kRun, node.items.size()); ++i) {
                const float fraction = callback.OnItem(node.items[i]);
                if (fraction == 0) return false;
                best = std::min(best, fraction);
            }
        }
        for (int octant = 0; octant < 8; ++octant) {
            const NodeIndex child = node.children[octant];
            if (child != kNoNode && !Walk(child, cube.GetChild(octant), ray, best, callback)) return false;
        }
        return true;
    }

    void DumpNode(NodeIndex index, int octant, size_t depth) const {
        const Node &node = nodes_[index];
        common::DebugPrintf("%s[%d] Node size = %d", std::string(depth, '\t').c_str(), octant, int(node.items.size()));
        for (int i = 0; i < 8; ++i)
            if (node.children[i] != kNoNode) DumpNode(node.children[i], i, depth + 1);
    }

    AABB bounds_;
    BoundsOf boundsOf_;
    std::vector<Node> nodes_;
    std::vector<Item> items_; // in the order of insertion
};

template <class Item, size_t splitCount>
void Octree<Item, splitCount>::Rebuild(float ratio) {
    if (items_.empty() || ratio > float(GetRootItemCount()) / float(items_.size())) return;
    const Cube root = GetRoot();
    std::array<int, 3> straddling = {};
    for (const Item &item : items_) {
        const AABB box = boundsOf_(item);
        for (int axis = 0; axis < 3; ++axis) straddling[axis] += root.IsStraddled(box, axis);
    }
    const auto axis = kAxes[std::ranges::max_element(straddling) - straddling.begin()];
    Vector3 low = bounds_.min;
    low.*axis -= 2 * bounds_.half.*axis;
    bounds_.SetMinMax(low, bounds_.max);

    nodes_.assign(1, {});
    for (const Item &item : std::exchange(items_, {})) Insert(item);
}

} // namespace kivo::world
