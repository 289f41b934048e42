// Reads packed XML, and the values of a parameter table in it. Mutations of packed texts rarely pass the checksum, so
// each input is also packed as a text. The input is also read as a shader configuration, and as a list of supported
// macros.
#include "tests/support/PackedXml.h"
#include "engine/render/effect/ParamTable.h"
#include "engine/render/effect/ShaderConfig.h"
#include "engine/render/effect/Technique.h"
#include "engine/render/effect/XmlSerializer.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/Fuzz.h"

using namespace kivo;
using namespace kivo::render;

std::vector<std::string> FuzzSeeds() {
    const std::string table = "<Kivo><ParamTable><p1 Value='True'/><p2 Value='-3'/><p4 Value='255,1,2,3'/>"
                              "<p5 Value='1.5'/><p6 Value='1,2,3'/><p7 Value='1,2,3,4'/><p10 Value='some text'/>"
                              "<p8 Value='1,0,0,0,0,1,0,0,0,0,1,0,0,0,0,1'/><p11 Value='1'/></ParamTable></Kivo>";
    return {table, tests::PackedXmlFile{table}.Bytes(), tests::PackedXmlFile{.text = table, .level = 0}.Bytes(),
            "<Effects><e Name='a.fx::T' Level1='b.fx::T' Level2='c.fx::T'/></Effects>",
            "Fog FOG_TYPE Enum 0; a b c d;"};
}

static void ReadTable(std::string_view bytes) {
    XmlZLibSerializer serializer;
    if (!serializer.Open(bytes)) return;
    const auto table = ParamTable::Create();
    for (int32_t type = 0; type <= int32_t(ParamValueType::Vector2); ++type)
        if (ParamValueType(type) != ParamValueType::Texture)
            table->AddParam({.name = "p" + std::to_string(type), .type = ParamValueType(type), .count = 8});
    table->Load(serializer, true);
    for (int32_t position = 0; position < table->GetCount(); ++position) table->ToString(position);
    serializer.GetData();
}

void FuzzOne(std::span<const uint8_t> input) {
    tests::CapturedLog log;
    const std::string bytes(input.begin(), input.end());
    ReadTable(bytes);
    ReadTable(tests::PackedXmlFile{bytes}.Bytes());
    if (ShaderConfig::Instance().Parse(bytes)) ShaderConfig::Instance().GetLevelName("a.fx::T", -1);
    std::vector<SupportedMacro> macros;
    ParseSupportedMacros(bytes, macros);
}
