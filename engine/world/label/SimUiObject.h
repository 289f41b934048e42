#pragma once

#include "engine/common/memory/Held.h"
#include "engine/render/resource/ITexture.h"
#include "engine/render/resource/ITextureGroup.h"
#include "engine/world/label/ISimUiObject.h"
#include "engine/world/label/SimUiPart.h"
#include "engine/world/objects/ObjectFactory.h"
#include "engine/world/objects/RegisteredObject.h"

#include <optional>

namespace kivo::render {
struct Viewport;
}

namespace kivo::world {

class SimUiObjectMgr;

class SimUiObjectRegistry final : public ObjectFactory {
public:
    static constexpr uint32_t kTypeId = TypeId::kSimUiObject;
    static SimUiObjectRegistry &Instance();

    // Creates a panel without a node and without parts. The caller owns it. If it has a group, its texture is the
    // group's first.
    ISimUiObject *CreateFromTexture(render::ITexture *texture, int32_t depth);
    ISimUiObject *CreateFromTextureGroup(render::ITextureGroup &group, int32_t depth);

private:
    SimUiObjectRegistry() : ObjectFactory("SimUiObject") {}
    void ReportLeaks() override;
};

class SimUiObject final : public RegisteredObject<ISimUiObject, SimUiObjectRegistry> {
public:
    // Sort key among the panels of a scene: by depth, and then in the order in which they got that depth.
    struct Rank {
        int32_t depth = 0;
        uint64_t serial = 0;
        auto operator<=>(const Rank &) const = default;
    };

    SimUiObject(render::ITexture *texture, render::ITextureGroup *group, int32_t depth);

    // Called by the manager. `isScreen` means that the scene is drawn into the whole window. Hot path.
    void Draw(SimUiBatch &batch, const render::Viewport &viewport, bool isScreen);

    int32_t AddImageUi(const char *clip, const Vector2 &position, int32_t layer) override;
    int32_t AddImageUi(const Vector2 &origin, const Vector2 &size, const Vector2 &position, int32_t layer) override;
    int32_t AddTextUi(std::string text, render::FontPtr font, const Vector2 &position, foundation::Encoding encoding,
                      int32_t layer) override;
    bool RemoveUi(int32_t id) override;
    bool SetUiPos(int32_t id, const Vector2 &position) override { return Set(id, &SimUiPart::position, position); }
    bool SetUiAlign(int32_t id, const Vector2 &align) override { return Set(id, &SimUiPart::align, align); }
    bool SetUiSize(int32_t id, const Vector2 &size) override { return Set(id, &SimUiPart::size, size); }
    bool GetUiSize(int32_t id, Vector2 &out) const override { return Get(id, &SimUiPart::size, out); }
    bool SetUiScale(int32_t id, const Vector2 &scale) override { return Set(id, &SimUiPart::scale, scale); }
    bool GetUiScale(int32_t id, Vector2 &out) const override { return Get(id, &SimUiPart::scale, out); }
    bool SetUiRotateZ(int32_t id, float angle) override { return Set(id, &SimUiPart::rotation, angle); }
    bool GetUiRotateZ(int32_t id, float &out) const override { return Get(id, &SimUiPart::rotation, out); }
    bool SetUiColor(int32_t id, Color32 color) override { return Set(id, &SimUiPart::color, color); }
    bool GetUiColor(int32_t id, Color32 &out) const override { return Get(id, &SimUiPart::color, out); }
    bool SetUiSaturate(int32_t id, int32_t value) override { return Set(id, &SimUiPart::isGrey, value < 255); }
    bool SetUiFillZ(int32_t id, bool on, float factor) override;
    bool SetUiTextureFlip(int32_t id, bool x, bool y) override;
    bool SetImageUiHorPercent(int32_t id, const Vector2 &range) override;
    bool SetImageUiVerPercent(int32_t id, const Vector2 &range) override;
    bool SetText(int32_t id, std::string text, foundation::Encoding encoding) override;

    void SetScale(const Vector2 &scale) override { scale_ = scale; }
    const Vector2 &GetScale() const override { return scale_; }
    void SetSpaceType(SimUiSpace space) override { space_ = space; }
    SimUiSpace GetSpaceType() const override { return space_; }
    void SetScreenPos(const Vector2 &position) override { screenPosition_ = position; }
    bool GetScreenPos(Vector2 &out) const override;
    void SetDepth(int32_t depth) override;
    int32_t GetDepth() const override { return rank_.depth; }
    void SetCullingDist(float distance) override { cullingDistance_ = distance; }
    void SetAutoScaleRate(float rate, float min, float max) override;

private:
    friend class SimUiObjectMgr; // sets `manager_` and `rank_`

    int32_t AddPart(int32_t layer, const Vector2 &position, const Vector2 &size, decltype(SimUiPart::content) content);
    SimUiPart *FindPart(int32_t id);
    SimUiImage *FindImage(int32_t id);
    template <class T>
    bool Set(int32_t id, T SimUiPart::*field, const T &value) {
        SimUiPart *part = FindPart(id);
        if (part) part->*field = value;
        return part != nullptr;
    }
    template <class T>
    bool Get(int32_t id, T SimUiPart::*field, T &out) const {
        const auto part = std::ranges::find(parts_, id, &SimUiPart::id);
        if (part != parts_.end()) out = (*part).*field;
        return part != parts_.end();
    }

    // Also updates the automatic scale. False if the panel is not drawn at that distance.
    bool TakeDistance(float distance);
    bool UpdateFromNode(SimUiPlacement &placement, const render::Viewport &viewport, bool isScreen);

    const render::TexturePtr texture_;
    const common::Held<render::ITextureGroup> group_;
    std::vector<SimUiPart> parts_; // in the order of drawing
    int32_t lastId_ = 0;

    SimUiSpace space_ = SimUiSpace::World;
    Vector2 scale_{1, 1}, screenPosition_;
    float cullingDistance_ = 0;
    float autoScaleRate_ = -1, minAutoScale_ = 0, maxAutoScale_ = 1;
    float autoScale_ = 1;

    SimUiObjectMgr *manager_ = nullptr;
    Rank rank_;
};

} // namespace kivo::world
