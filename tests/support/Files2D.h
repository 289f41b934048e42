#pragma once

#include "tests/support/XmlFile.h"

// Writes the files of the 2D world, for tests and for the sample's assets. Each function returns an element. InFile
// wraps it as a file does, for EncodeTextXml or EncodeBinaryXml.
namespace kivo::tests {

inline BinaryXmlNode InFile(BinaryXmlNode element) { return {"Kivo", {}, {}, {std::move(element)}}; }

struct ImageClip {
    std::string name;
    float x, y, width, height; // pixels
};

// A group with a single image, which is in the same folder as the group's file.
inline BinaryXmlNode MakeTextureGroup(const std::string &picture, const std::vector<ImageClip> &clips) {
    BinaryXmlNode list{"Clips"};
    for (const ImageClip &clip : clips)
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

// `time` is the duration of all frames together, in milliseconds.
inline BinaryXmlNode MakeSprite(const std::string &group, const std::vector<std::string> &clips, float time,
                                bool loops) {
    BinaryXmlNode sequence{"Sequence", {{"TextureFile", group}, {"Time", time}, {"PlayOnce", loops}}};
    for (const std::string &clip : clips) sequence.children.push_back({"Frame", {{"Clip", clip}}});
    return {"Sprite", {}, {}, {sequence}};
}

// `element` is "Track" or "Color". `keys` has the attributes of each key.
inline BinaryXmlNode MakeAnimation(const std::string &element, XmlAttributes settings,
                                   const std::vector<XmlAttributes> &keys) {
    BinaryXmlNode animation{element, std::move(settings)};
    for (const XmlAttributes &key : keys) animation.children.push_back({"Frame", key});
    return animation;
}

inline BinaryXmlNode MakeEmitter(const std::string &texture, XmlAttributes settings) {
    settings["Texture"] = texture;
    return {"Emiter", std::move(settings)};
}

} // namespace kivo::tests
