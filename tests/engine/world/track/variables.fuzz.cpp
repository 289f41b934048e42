/*
 * Feeds arbitrary bytes through XML loading, variable reading and sampling, starting from a seed
 * that mixes plain values, own keys and keys in a named element.
 */
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/track/Variable.h"
#include "tests/support/Fuzz.h"

using namespace kivo;

std::vector<std::string> FuzzSeeds() {
    return {R"(<U><Variables><V Type="FloatKeyFrame" Name="a" Value="R"/><V Type="Color" Value="1,2,3,4"/>
        <V Type="Rotation" Value="0,0,0,1"/><V Type="BoolKeyFrame" ChangeType="4"><K Time="1" Value="true"/><K/></V>
        <V Type="ColorKeyFrame" ChangeType="1"><K Time="1e9" Value="1,2,3,4"/><K/></V></Variables>
        <R ChangeType="3"><K Time="-1" Value="2"/><K Time="4"/></R></U>)"};
}

void FuzzOne(std::span<const uint8_t> input) {
    utils::XmlDoc document;
    if (!document.LoadFromMemory({reinterpret_cast<const char *>(input.data()), input.size()})) return;
    std::vector<world::Variable> variables;
    world::ReadVariables(document, variables);
    for (const world::Variable &variable : variables) {
        // The times lie before, near and far beyond typical keys. The getters may refuse and leave
        // their outputs unset, so the outputs are never read here.
        for (const float time : {-3.f, 0.5f, 1e30f}) {
            float number;
            bool flag;
            math3d::Color32 color;
            variable.GetFloatAt(number, time);
            variable.GetBoolAt(flag, time);
            variable.GetColorAt(color, time);
        }
    }
}
