#pragma once

#include "engine/common/SharedString.h"
#include "engine/world/sfx/SfxTypes.h"
#include "engine/world/track/SfxTrackData.h"

#include <memory>

// The records of an effect file, one for each element that names a kind. All effects of the file share them: they are
// filled once, on any thread, and only read afterwards.
//
// A member bears the name of its field in the file, spelt right, and starts as that field's default. Times are seconds
// and angles radians unless a comment says otherwise; a curve whose name ends in "Frame" runs over a life fraction.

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
    static constexpr int kDeepest = 64;         // below the root
    static constexpr int kMostRecords = 10'000; // of a file

    virtual ~SfxBaseData();
    SfxBaseData(const SfxBaseData &) = delete;
    SfxBaseData &operator=(const SfxBaseData &) = delete;

    SfxType GetKind() const { return kind_; }
    // Its effect has no node, and the group updates it.
    virtual bool IsControl() const { return false; }

    common::SharedString name = Unknown();
    bool mode2d = false;
    bool canMergeRender = true;
    bool inheritEndLessPlay = true;
    bool ignore = false; // it gets no effect, nor do its children
    bool inheritPrsOnce = false;
    float startTime = 0; // on the clock of the top group, however deep the record lies
    float lifeSpan = 0;
    math3d::Vector3 posOffset; // of its track; without one it means nothing
    int32_t renderOrder = 0;   // taken off its squared distance when effects are sorted
    int32_t renderLevel = 0;   // the lowest effect level that has it, or one of its children
    int32_t renderBias = 0;    // its effect's render level
    int32_t socketType = 0;
    std::string socketName;
    int32_t billboardType = 0;
    std::unique_ptr<SfxTrackData> track;
    std::vector<std::unique_ptr<SfxBaseData>> children;

protected:
    explicit SfxBaseData(SfxType kind) : kind_(kind) {}

    // The record's own fields, those of its base first. False when a resource is missing: the fields after that keep
    // their defaults, and the record stays in the tree.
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

    // The tree of a document's root element. The records of the companion, which may hold nothing, follow the root's.
    static std::unique_ptr<FxGroupData> LoadFile(const utils::XmlDoc &document, const utils::XmlDoc &companion);

    bool loop = false; // never when it is endless
    bool endLessPlay = false;
    float displayPercent = 1; // the chance, from 0 to 1, that it plays at all

private:
    bool Load(const utils::XmlDoc &element) override;
};

} // namespace kivo::world
