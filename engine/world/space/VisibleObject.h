#pragma once

#include "engine/math3d/Vector.h"
#include "engine/world/space/IVisibleObject.h"
#include "engine/world/space/SpaceObject.h"

namespace kivo::world {

namespace detail {

// Hands one property to the objects on a node's children, which hand it on themselves.
template <class Value>
class PropagationQuery final : public ISpaceNode::IQueryChild {
public:
    struct Rule {
        void (IVisibleObject::*set)(Value);
        uint32_t inheritFlag; // 0: every child
        bool passesOthers;    // goes on below an object that has no such property, a camera for one
    };

    PropagationQuery(Rule rule, Value value) : rule_(rule), value_(value) {}

    bool Visit(ISpaceNode &child) override {
        ISpaceObject *object = child.GetObject();
        if (!object || (rule_.inheritFlag & ~child.GetInheritFlags())) return true;
        if (IVisibleObject *visible = object->GetVisibleObject())
            (visible->*rule_.set)(value_);
        else if (rule_.passesOthers)
            child.QueryChildren(*this);
        return true;
    }

private:
    Rule rule_;
    Value value_;
};

} // namespace detail

// What every kind that can be shown shares. As it stands it draws nothing.
template <class I>
class VisibleObject : public SpaceObject<I> {
public:
    IVisibleObject *GetVisibleObject() final { return this; }

    void SetVisible(bool visible) override {
        visible_ = visible;
        if (ISpaceNode *node = this->GetSpaceNode()) node->EnableVisibilityEntry(visible);
        Propagate<bool>({&IVisibleObject::SetVisible, Inherit::kVisible, true}, visible);
    }
    void SetRenderLevel(int level) override {
        if (level < I::kLowestRenderLevel || level > I::kHighestRenderLevel) return;
        renderLevel_ = int8_t(level);
        Propagate<int>({&IVisibleObject::SetRenderLevel, Inherit::kRenderLevel, false}, level);
    }
    void SetAffectByCamera(bool affected) override {
        affectByCamera_ = affected;
        Propagate<bool>({&IVisibleObject::SetAffectByCamera, 0, true}, affected);
    }
    bool IsVisible() const override { return visible_; }
    int GetRenderLevel() const override { return renderLevel_; }
    bool IsAffectByCamera() const override { return affectByCamera_; }

    float GetSortDistance(const math3d::Vector3 &eye) const override {
        const ISpaceNode *node = this->GetSpaceNode();
        if (!node) return 0;
        const math3d::Vector3 offset = node->GetWorldPosition() - eye;
        return offset.Dot(offset) + sortBias_;
    }
    float GetSortDistanceAlong(const math3d::Vector3 &eye, const math3d::Vector3 &direction) const override {
        const ISpaceNode *node = this->GetSpaceNode();
        if (!node) return 0;
        const float depth = direction.Dot(node->GetWorldPosition() - eye);
        return depth * depth + sortBias_;
    }
    void SetSortBias(float bias) override { sortBias_ = bias; }
    float GetSortBias() const override { return sortBias_; }

    bool IsTransparent() override { return false; }
    bool PrepareRender() override { return false; }
    void UpdateLights(render::ILightUsage *) override {}
    void Render(render::ISceneContext &, RenderPass) override {}
    void RenderExtra(render::ISceneContext &) override {}
    void SetPostProcessEnable(bool) override {}

private:
    template <class Value>
    void Propagate(typename detail::PropagationQuery<Value>::Rule rule, Value value) {
        detail::PropagationQuery<Value> query(rule, value);
        if (ISpaceNode *node = this->GetSpaceNode()) node->QueryChildren(query);
    }

    bool visible_ = true;
    bool affectByCamera_ = true;
    int8_t renderLevel_ = 0;
    float sortBias_ = 0;
};

} // namespace kivo::world
