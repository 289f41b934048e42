#pragma once

#include "tests/engine/world2d/World2DRig.h"
#include "tests/support/Fuzz.h"

// Shared code of the fuzz targets for files of the 2D world.
namespace kivo::world2d {

inline std::vector<std::string> InBothForms(const BinaryXmlNode &element) {
    return {tests::EncodeTextXml(tests::InFile(element)), EncodeBinaryXml(tests::InFile(element))};
}

// `load` gets a canvas, and the name of a file with the input. All objects that it adds to the canvas are then played
// with short and long frames.
template <class Load>
void PlayInput(std::span<const uint8_t> input, Load load) {
    static World2DRig rig;
    rig.folder.Write("input.xml", {reinterpret_cast<const char *>(input.data()), input.size()});
    load(rig, "input.xml");
    for (float milliseconds : {16.f, 16.f, 0.001f, 90.f, 1e6f, 16.f}) {
        rig.SetFrameTime(milliseconds);
        rig.Queue();
    }
    rig.canvas->Pick(0, 0, true, ~0u);
    rig.canvas->Clear();
    rig.renderer.RefreshTextures();
    rig.log.Clear();
    common::g_interfaces.resFileSystem->ClearResourceCache();
}

template <class Animation>
void PlayAnimation(std::span<const uint8_t> input) {
    PlayInput(input, [](World2DRig &rig, const char *file) {
        const common::Held<Animation> animation(new Animation(nullptr));
        if (animation->LoadFromFile(file) && !animation->LoadFromString(animation->SaveToString()->c_str()))
            std::abort();
        animation->LoadFromFile(file);
        rig.AddImage("rgbw.png").GetNode()->Attach(*animation);
    });
}

} // namespace kivo::world2d
