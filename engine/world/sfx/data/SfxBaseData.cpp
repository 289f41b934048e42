/*
 * Fills the fields that every effect record shares, and the extra ones of a group, from an XML
 * element. A derived record's Load runs the base Load first and then reads its own fields over the
 * defaults that its members were constructed with.
 */
#include "engine/world/sfx/data/SfxBaseData.h"

#include "engine/world/sfx/data/Fields.h"

namespace kivo::world {

using namespace fields;

SfxBaseData::~SfxBaseData() = default;

const common::SharedString &SfxBaseData::Unknown() {
    // The string is created once and deliberately not destroyed, so the returned reference stays
    // valid even while other static objects are torn down.
    static const auto &name = *new common::SharedString("Unknown");
    return name;
}

bool SfxBaseData::Load(const utils::XmlDoc &element) {
    char text[40];
    element->GetAttributeString({}, "Name", text, name.View());
    name = text;
    ReadFields(element, {
                            {"Mode2d", mode2d},
                            {"CanMergeRender", canMergeRender},
                            {"InheritEndLessPlay", inheritEndLessPlay},
                            {"FxIgnore", ignore},
                            {"FxStartTime", startTime},
                            {"FxLifeSpan", lifeSpan},
                            {"PosOffset", posOffset},
                            {"RenderOrder", renderOrder},
                            {"InheritPrsOnce", inheritPrsOnce},
                            {"RenderLevel", renderLevel},
                            {"RenderBias", renderBias},
                            {"SocketType", socketType},
                            {"SocketName", socketName, Longest(31)},
                        });
    return true;
}

bool FxGroupData::Load(const utils::XmlDoc &element) {
    SfxBaseData::Load(element);
    ReadFields(element, {{"Loop", loop}, {"EndLessPlay", endLessPlay}, {"DisplayPercent", displayPercent}});
    // Endless play has no end to restart from, so it wins when a file sets both flags.
    if (endLessPlay) loop = false;
    return true;
}

} // namespace kivo::world
