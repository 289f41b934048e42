#pragma once

#include "tests/support/XmlFile.h"

// Writes the files of the 2D world, for tests and for the sample's assets. Each function gives an element; InFile puts
// it where a file has it, for EncodeTextXml or EncodeBinaryXml.
namespace kivo::tests {

inline BinaryXmlNode InFile(BinaryXmlNode element) { return {"Kivo", {}, {}, {std::move(element)}}; }

struct Clip {
    std::string name;
    float x, y, width, height; // pixels
};

// Of one picture, which lies beside the group's file.
inline BinaryXmlNode MakeTextureGroup(const std::string &picture, const std::vector<Clip> &clips) {
    BinaryXmlNode list{"Clips"};
    for (const Clip &clip : clips)
        list.children.push_back({"Clip",
                                 {{"Name", clip.name},
                                  {"TexName", picture},
                                  {"Pos", std::vector{clip.x, clip.y}},
                                  {"Size", std::vector{clip.width, clip.height}}}});
    return {"TextureGroup",
            {},
            {},
            {{"Textures", {}, {}, {{"Texture", {{"Name", picture}, {"Filename", picture}}}}}, list}};
}

} // namespace kivo::tests
