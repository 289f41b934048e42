#include "engine/utils/xml/XmlDoc.h"
#include "engine/math3d/Vector.h"
#include "tests/support/BinaryXml.h"
#include "tests/support/Fuzz.h"

using kivo::utils::XmlDoc;

std::vector<std::string> FuzzSeeds() {
    return {EncodeBinaryXml({"a",
                             {{"b", true}, {"f", 1.5f}, {"i", 1}, {"s", "text"}, {"u", 1u}},
                             std::vector<float>{1, 2, 3},
                             {{"b", {{"f", std::vector<float>{1, 2, 3}}}, "value"}, {"c", {}, {}, {{"b"}, {"b"}}}}}),
            "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n<a s='t&#x41;'><b f=\"1,2,3\">\xE4\xB8\xAD</b>"
            "<!-- n --><c><![CDATA[<x>]]></c></a>"};
}

namespace {

void Visit(const XmlDoc &element) {
    char text[16];
    element->GetName(text, {});
    element->GetValueString("", text, {});
    float floats[2];
    element->GetValueArray("", floats);
    for (const char *name : {"b", "f", "i", "s", "u"}) {
        std::string all;
        element->GetAttributeString("", name, all, {});
        int32_t number;
        element->GetAttributeInt("", name, number, 0);
        element->SetAttributeInt("", name, number + 1u);
    }
    kivo::math3d::Vector3 v;
    element.GetVector3("b", "f", v, {});
    for (int i = 0; i < element->GetChildCount(); ++i) Visit(element.GetChild("", i));
}

} // namespace

void FuzzOne(std::span<const uint8_t> input) {
    XmlDoc doc;
    if (!doc.LoadFromMemory({reinterpret_cast<const char *>(input.data()), input.size()})) return;
    Visit(doc);
    doc->GetXmlText();
}
