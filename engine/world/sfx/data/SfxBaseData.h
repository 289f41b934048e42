#pragma once

#include "engine/common/SharedString.h"
#include "engine/world/sfx/SfxTypes.h"
#include "engine/world/track/SfxTrackData.h"

#include <memory>

// The records of an effect file, one for each element whose name is a kind of effect. All effects of the file share
// them: they are filled once, on any thread, and read-only afterwards.
//
// Each member is named after its field in the file (spelled correctly), and its initial value is the field's default.
// Times are in seconds and angles in radians unless a comment says otherwise. A curve whose name ends in "Frame" is
// sampled by life fraction, 0 to 1.

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

template <class Value>
BasicKeyCurve<Value> ConstantCurve(Value value) {
    BasicKeyCurve<Value> curve;
    curve.AddKey(0, value);
    return curve;
}

class SfxBaseData {
public:
    static constexpr int kMaxDepth = 64;       // below the root
    static constexpr int kMaxRecords = 10'000; // of a file

    virtual ~SfxBaseData();
    SfxBaseData(const SfxBaseData &) = delete;
    SfxBaseData &operator=(const SfxBaseData &) = delete;

    SfxType GetKind() const { return kind_; }
    // Whether its effect is a control effect, which has no node and is updated by the group.
    virtual bool IsControl() const { return false; }

    common::SharedString name = Unknown();
    bool mode2d = false;
    bool canMergeRender = true;
    bool inheritEndLessPlay = true;
    bool ignore = false; // no effects are created for it and its children
    bool inheritPrsOnce = false;
    float startTime = 0; // on the top group's clock, at any depth
    float lifeSpan = 0;
    math3d::Vector3 posOffset; // offset of the track; ignored without one
    int32_t renderOrder = 0;   // subtracted from the squared distance when effects are sorted
    int32_t renderLevel = 0;   // lowest quality level that shows it, or one of its children
    int32_t renderBias = 0;    // its effect's render level
    int32_t socketType = 0;
    std::string socketName;
    int32_t billboardType = 0;
    std::unique_ptr<SfxTrackData> track;
    std::vector<std::unique_ptr<SfxBaseData>> children;

protected:
    explicit SfxBaseData(SfxType kind) : kind_(kind) {}

    // Reads the fields, those of the base class first. Returns false if a resource is missing. The fields after that
    // keep their defaults, and the record stays in the tree.
    virtual bool Load(const utils::XmlDoc &element);

private:
    friend class SfxTreeReader;
    static const common::SharedString &Unknown();

    const SfxType kind_;
};

class DummyFxData final : public SfxBaseData {
public:
    DummyFxData() : SfxBaseData(SfxType::Dummy) {}
};

class FxGroupData final : public SfxBaseData {
public:
    FxGroupData() : SfxBaseData(SfxType::Group) {}

    // Builds the tree of records below the document's root element. Appends the records of the companion, which may be
    // empty.
    static std::unique_ptr<FxGroupData> LoadFile(const utils::XmlDoc &document, const utils::XmlDoc &companion);

    bool loop = false; // never if endLessPlay is set
    bool endLessPlay = false;
    float displayPercent = 1; // the chance, from 0 to 1, that it plays at all

private:
    bool Load(const utils::XmlDoc &element) override;
};

} // namespace kivo::world
