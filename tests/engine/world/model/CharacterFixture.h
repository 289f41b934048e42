/*
 * Sets up a two-bone character whose pose can be read from where its colored squares appear. The
 * description and the animations are plain members that reach the files only in AddHero, so a test
 * has to change them, or add sockets and tracks, before that call.
 */
#pragma once

#include "engine/world/anim/Animator.h"
#include "engine/world/model/ModelSkeletal.h"
#include "tests/support/AnimFile.h"
#include "tests/support/world/SfxStage.h"

namespace kivo::tests {

// A character with a red square on its root bone, and a green one on a hand, two letters to the right. Frames take 100
// ms.
class Character : public SfxStage {
protected:
    // These are positions in `anims` below and must follow its order.
    static constexpr world::AnimIndex kReach = 0, kSwing = 1;

    Character() {
        SetFrameTime(0.1f);
        file.mesh.bones = {{"root"}, Bone::At("hand", 0, {4, 0, 0})};
        file.sections = {{"GisFiles", {}, {}, {{"Gis", {{"value", "hero.gis"}}}}}};
    }

    world::ModelSkeletal &AddHero() {
        anims.Save(rig.folder.Path() / "hero");
        return *world::ModelSkeletal::Of(&Add(file, Cell(1)));
    }
    // Binds a blue square to the hand bone. It lies 2 units, the width of a square, to the right
    // of the socket.
    void AddSocket(bool mustShow) {
        const std::string sword = Save("sword", ModelFile::Of(Shape::Square().Moved({2, 0, 0}), Paint(kBlue)));
        file.sections.push_back({"Sockets",
                                 {{"Version", 4}},
                                 {},
                                 {{"Socket",
                                   {{"Name", "grip"}, {"BoneName", "hand"}, {"MustShow", mustShow}},
                                   {},
                                   {{"BoundObject", {}, {}, {{"Object", {{"Name", sword}}}}}}}}});
    }

    // Adds a track to the last socket. It moves `distance` to the right in 400 ms.
    void AddSocketTrack(ModelFile &to, float distance, bool loops = true) {
        const auto key = [](float time, float x) {
            return BinaryXmlNode{"Key", {{"Time", time}, {"Position", std::vector{x, 0.f, 0.f}}}};
        };
        // Reaches the socket through the last section, so AddSocket must come first, and no
        // section may be added in between.
        to.sections.back().children.back().children.push_back(
            {"Track",
             {{"Loop", loops}},
             {},
             {{"TrackKeys", {{"HasPositionKeys", true}}, {}, {key(0, 0), key(400, distance)}}}});
    }
    void Frames(int count) {
        while (count-- > 0) world.Update(0);
    }

    ModelFile file = ModelFile::Of(Shape::Square(), Paint(kRed))
                         .Add(Shape::Square().Moved({4, 0, 0}).OnBone(1), Paint(kGreen), "hand");
    // "reach" moves the hand from 4 to 10 within 300 ms, which is three frames, while "swing"
    // lasts a single frame.
    AnimFile anims = {
        {{"reach", {0, 300}, {{"hand", {.positions = {{4, 0, 0}, {10, 0, 0}}}}}, false},
         {"swing", {0, 100}, {{"root", {.rotations = {{}, {0, 0, 1, 0}}}}, {"hand", {{{2, 0, 0}}}}}, false}}};
};

} // namespace kivo::tests
