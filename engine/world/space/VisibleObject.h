/*
 * Keeps what decides whether and how an object is shown: a mask of reasons to hide it, an opacity,
 * a render level and a sort bias. The object is visible only while the mask is 0. Changes to mask
 * or opacity meet in UpdateVisibility, which informs the node, the derived class and then the
 * nodes below. Render level and camera setting travel down through PropagationQuery instead.
 */
#pragma once

#include "engine/math3d/Vector.h"
#include "engine/world/space/IVisibleObject.h"
#include "engine/world/space/SpaceObject.h"

#include <memory>

namespace kivo::world {

namespace detail {

// Sets a property of the objects on a node's children. They pass it on to their own children.
template <class Value>
class PropagationQuery final : public ISpaceNode::IQueryChild {
public:
    struct Rule {
        void (IVisibleObject::*set)(Value);
        uint32_t inheritFlag; // 0: every child
        bool passesOthers;    // continue below objects without the property, such as cameras
    };

    PropagationQuery(Rule rule, Value value) : rule_(rule), value_(value) {}

    bool Visit(ISpaceNode &child) override {
        ISpaceObject *object = child.GetObject();
        // The mask is nonzero if the child lacks the flag. Such a child, or one without an object,
        // is left out together with its subtree.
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

// Base class of all space objects that can be shown. Draws nothing itself.
template <class I>
class VisibleObject : public SpaceObject<I> {
public:
    IVisibleObject *GetVisibleObject() final { return this; }

    void SetVisible(bool visible) final { SetHidden(HiddenBy::kExplicit, !visible); }
    // Each reason has its own bits, and the object stays hidden until the last is cleared. With a
    // mask of 3, clearing 1 leaves 2: the look has changed, but OnShown is not called.
    void SetHidden(uint8_t by, bool hidden) final {
        const uint8_t before = hiddenBy_;
        hiddenBy_ = uint8_t(hidden ? before | by : before & ~by);
        if (hiddenBy_ != before) UpdateVisibility(before);
    }
    uint8_t GetHiddenBy() const final { return hiddenBy_; }
    void SetOpacity(const void *by, float share) final {
        // A full share on an object that never faded changes nothing, so no Opacity is created for
        // it.
        if ((fading_ || share < 1) && EnsureFading().Set(by, share > 0 ? std::min(share, 1.f) : 0)) OnOpacityChanged();
    }
    const Opacity &GetFading() const final {
        static const Opacity &whole = *new Opacity;
        return fading_ ? *fading_ : whole;
    }
    void InheritVisibility(uint8_t hiddenBy, const Opacity &fading) final {
        if ((fading_ || fading.GetProduct() < 1) && EnsureFading().Inherit(fading)) OnOpacityChanged();
        // Whatever hides the parent, the child records it as the one reason kParent.
        SetHidden(HiddenBy::kParent, hiddenBy);
    }
    void OnLeaveScene(IScene &scene) override {
        SpaceObject<I>::OnLeaveScene(scene);
        if (fading_ && fading_->End()) OnOpacityChanged();
    }
    void SetRenderLevel(int level) override {
        // A level out of range is ignored, not clamped, and the children keep theirs too.
        if (level < I::kMinRenderLevel || level > I::kMaxRenderLevel) return;
        renderLevel_ = int8_t(level);
        Propagate<int>({&IVisibleObject::SetRenderLevel, Inherit::kRenderLevel, false}, level);
    }
    void SetAffectByCamera(bool affected) override {
        affectByCamera_ = affected;
        Propagate<bool>({&IVisibleObject::SetAffectByCamera, 0, true}, affected);
    }
    int GetRenderLevel() const override { return renderLevel_; }
    bool IsAffectByCamera() const override { return affectByCamera_; }

    float GetSortDistance(const math3d::Vector3 &eye) const override {
        const ISpaceNode *node = this->GetSpaceNode();
        if (!node) return 0;
        const math3d::Vector3 offset = node->GetWorldPosition() - eye;
        // The distance stays squared, which keeps the order and saves a root. The bias is added to
        // the square: at distance 10, a bias of 21 sorts like distance 11.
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

protected:
    // The object has become visible or invisible.
    virtual void OnShown(bool /*isVisible*/) {}
    // GetHiddenBy() or the opacity has changed.
    virtual void OnLookChanged() {}

private:
    Opacity &EnsureFading() {
        if (!fading_) fading_ = std::make_unique<Opacity>();
        return *fading_;
    }
    // Derives the kFading reason from the opacity: 0.001 is below the limit of about 0.00196 and
    // hides the object, 0.002 does not. It bypasses SetHidden because the look has changed even if
    // the mask has not.
    void OnOpacityChanged() {
        const uint8_t before = hiddenBy_;
        constexpr float kMin = 0.5f / 255; // lower opacities do not show in an image with 8 bits per channel
        hiddenBy_ = uint8_t(this->GetOpacity() >= kMin ? before & ~HiddenBy::kFading : before | HiddenBy::kFading);
        UpdateVisibility(before);
    }
    // Takes the old mask, since hiddenBy_ already holds the new one. Only a change between zero
    // and nonzero switches the node's entry and calls OnShown. The nodes below are told last,
    // after this object has reacted.
    void UpdateVisibility(uint8_t before) {
        ISpaceNode *node = this->GetSpaceNode();
        const bool isVisible = hiddenBy_ == 0;
        if (isVisible != (before == 0)) {
            if (node) node->EnableVisibilityEntry(isVisible);
            OnShown(isVisible);
        }
        OnLookChanged();
        if (node) node->PropagateVisibility();
    }
    template <class Value>
    void Propagate(typename detail::PropagationQuery<Value>::Rule rule, Value value) {
        detail::PropagationQuery<Value> query(rule, value);
        // Without a node there are no children to tell, and the value stays in this object only.
        if (ISpaceNode *node = this->GetSpaceNode()) node->QueryChildren(query);
    }

    uint8_t hiddenBy_ = 0;
    bool affectByCamera_ = true;
    int8_t renderLevel_ = 0;
    float sortBias_ = 0;
    std::unique_ptr<Opacity> fading_; // created with the first fade
};

} // namespace kivo::world
