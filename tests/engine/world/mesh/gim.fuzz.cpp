/*
 * Feeds arbitrary bytes to the XML parser and passes each document that it accepts to the reader
 * of model descriptions. The seeds hold one model in both the text and the binary encoding, with
 * properties, cut bones, a socket and a track, so that mutations start close to valid input.
 */
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/mesh/GimFile.h"
#include "tests/support/Fuzz.h"
#include "tests/support/ModelFile.h"

using namespace kivo;

std::vector<std::string> FuzzSeeds() {
    tests::ModelFile model = tests::ModelFile::Of(tests::Shape::Square());
    model.mesh.subMeshes[0].attributes = {{"UniqueMtlValue", "1-2-3-4"}, {"BoundingInfo", "(1,2,3),(4,5,6),7"}};
    const BinaryXmlNode track = {
        "Track", {}, {}, {{"TrackKeys", {}, {}, {{"Key", {{"Time", 0.f}}}, {"Key", {{"Time", 5.f}}}}}}};
    const BinaryXmlNode bound = {"BoundObject", {{"ObjectFile", "a.gim"}}, {}, {{"Object", {{"Name", "b.sfx"}}}}};
    model.sections = {
        {"LogicProperties", {}, {}, {{"Kind", {{"type", 2}, {"value", "door"}}}}},
        {"CutBones", {}, {}, {{"Bone", {{"BoneIdx", 3}}}}},
        {"Sockets",
         {{"Version", 4}},
         {},
         {{"Socket", {{"Name", "hand"}, {"MatrixToBone", std::vector<float>(16, 1)}}, {}, {track, bound}}}}};
    return {tests::EncodeTextXml(model.ToNode()), EncodeBinaryXml(model.ToNode())};
}

void FuzzOne(std::span<const uint8_t> input) {
    utils::XmlDoc document;
    // Input that is no document ends here, so the reader below sees only parsed trees.
    if (!document.LoadFromMemory({reinterpret_cast<const char *>(input.data()), input.size()})) return;
    world::GimFile::GetMeshPath(document, "model.gim");
    world::GimFile().Read(document, {}, false);
}
