// Loading a document as text and in the binary encoding, compared with TinyXML and pugixml, which load the same text.

#include "engine/utils/xml/XmlDoc.h"
#include "tests/support/BinaryXml.h"

#include <benchmark/benchmark.h>
#include <pugixml.hpp>
#include <tinyxml.h>

#include <malloc.h>

namespace {

// Keeps memory in the heap. Otherwise, depending on what ran before, the heap returns its memory to the system and
// requests it again in every round, but only for some of the parsers.
[[maybe_unused]] const bool heapKeepsMemory = mallopt(M_MMAP_THRESHOLD, 1 << 30) && mallopt(M_TRIM_THRESHOLD, 1 << 30);

// A scene as the editor writes it: objects with a dozen attributes and one child each.
BinaryXmlNode MakeScene(int objects) {
    BinaryXmlNode scene = {"Scene", {{"Version", 12}}};
    for (int i = 0; i < objects; ++i) {
        const std::string number = std::to_string(i);
        scene.children.push_back({"Model",
                                  {{"Name", "object_" + number},
                                   {"File", "scene\\town\\model_" + number + ".gim"},
                                   {"Position", std::vector<float>{float(i), 0.5f, -2.25f}},
                                   {"Scale", std::vector<float>{1, 1, 1}},
                                   {"Visible", true},
                                   {"CastShadow", false},
                                   {"Lod", i % 4},
                                   {"Color", "255,128,128,128"},
                                   {"Distance", 150.5f},
                                   {"Group", "buildings"}},
                                  {},
                                  {{"Sound", {{"Event", "ambient/wind"}, {"Volume", 0.75f}}}}});
    }
    return scene;
}

void AppendText(const BinaryXmlNode &node, std::string &out) {
    kivo::utils::XmlDoc doc;
    out += "<" + node.name;
    for (const auto &[name, value] : node.attributes) {
        // Gets the value's text from the binary document.
        const std::string file = EncodeBinaryXml({"a", {}, value});
        doc.LoadFromMemory(file);
        std::string text;
        doc->GetValueString("", text, "");
        out += " " + name + "=\"" + text + "\"";
    }
    out += ">\r\n";
    for (const BinaryXmlNode &child : node.children) AppendText(child, out);
    out += "</" + node.name + ">\r\n";
}

struct Scene {
    explicit Scene(int objects) : root(MakeScene(objects)), binary(EncodeBinaryXml(root)) { AppendText(root, text); }
    BinaryXmlNode root;
    std::string binary, text;
};

const Scene &GetScene(benchmark::State &state) {
    static const Scene small(2), large(2000);
    return state.range(0) == 2 ? small : large;
}

void KivoLoad(benchmark::State &state, std::string Scene::*data) {
    const std::string &file = GetScene(state).*data;
    for (auto _ : state) {
        kivo::utils::XmlDoc doc;
        if (!doc.LoadFromMemory(file)) {
            state.SkipWithError("refused");
        }
    }
}
BENCHMARK_CAPTURE(KivoLoad, Binary, &Scene::binary)->Arg(2)->Arg(2000);
BENCHMARK_CAPTURE(KivoLoad, Text, &Scene::text)->Arg(2)->Arg(2000);

void TinyXmlLoad(benchmark::State &state) {
    for (auto _ : state) {
        TiXmlDocument doc;
        doc.Parse(GetScene(state).text.c_str());
        benchmark::DoNotOptimize(doc.RootElement());
    }
}
BENCHMARK(TinyXmlLoad)->Arg(2)->Arg(2000);

void PugiXmlLoad(benchmark::State &state) {
    const std::string &text = GetScene(state).text;
    for (auto _ : state) {
        pugi::xml_document doc;
        if (!doc.load_buffer(text.data(), text.size())) state.SkipWithError("refused");
    }
}
BENCHMARK(PugiXmlLoad)->Arg(2)->Arg(2000);

// Reads all attributes of every object through handles.
void KivoRead(benchmark::State &state, std::string Scene::*data) {
    const std::string &file = GetScene(state).*data;
    kivo::utils::XmlDoc doc;
    doc.LoadFromMemory(file);
    for (auto _ : state) {
        for (int i = 0; i < doc->GetChildCount(); ++i) {
            const kivo::utils::XmlDoc object = doc.GetChild("", i);
            char name[64];
            object->GetAttributeString("", "Name", name, "");
            int32_t lod;
            object->GetAttributeInt("", "Lod", lod, 0);
            float distance;
            object->GetAttributeFloat("", "Distance", distance, 0);
            benchmark::DoNotOptimize(distance);
        }
    }
}
BENCHMARK_CAPTURE(KivoRead, Binary, &Scene::binary)->Arg(2000);
BENCHMARK_CAPTURE(KivoRead, Text, &Scene::text)->Arg(2000);

} // namespace
