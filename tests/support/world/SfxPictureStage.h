#pragma once

#include "tests/support/world/SfxStage.h"

namespace kivo::tests {

// An SfxStage with textures, for effects that draw something. At a depth of 4, a unit is 8 pixels.
//
//   white.png     white
//   corners.png   red, green, blue, and white quarters, from the top left, row by row
//   frames.spr    red, green, blue, and white, a quarter of a second each
class SfxPictureStage : public SfxStage {
protected:
    SfxPictureStage() {
        rig.WritePicture("white.png", "ww ww");
        rig.WritePicture("corners.png", "rrrrgggg rrrrgggg rrrrgggg rrrrgggg bbbbwwww bbbbwwww bbbbwwww bbbbwwww");
        rig.folder.Write("frames.spr", "1\n4\n1000\ncorners.png 1 1 3 3\ncorners.png 5 1 7 3\n"
                                       "corners.png 1 5 3 7\ncorners.png 5 5 7 7\n");
    }

    static SfxFile Only(SfxElement record, XmlAttributes group = {}) { return {std::move(group), {std::move(record)}}; }
    static SfxElement Tint(std::string curve, math3d::Color32 color) {
        return SfxColorCurve(std::move(curve), {{0, color}});
    }
    // A sprite. By default it is white, as large as a letter, alpha blended, and lives for 100 seconds.
    static SfxElement Sprite(XmlAttributes fields = {}, SfxElements children = {}) {
        fields.insert({{"Texture", "white.png"}, {"Radius", 1.f}, {"BlendMode", 0}, {"FxLifeSpan", 100.f}});
        return SfxRecord("Sprite", "sprite", std::move(fields), std::move(children));
    }
    // An emitter of any kind, named "emitter". By default it spawns one particle at its node in the first frame, which
    // stays there for 10 seconds.
    static SfxElement Emitting(std::string kind, XmlAttributes fields = {}, SfxElements children = {}) {
        for (const auto &[name, usual] :
             {std::pair{"SpriteVelocity", 0.f}, {"SpriteLifespan", 10.f}, {"Radius", 1.f}}) {
            // "Radius" sets both "MinRadius" and "MaxRadius". The same applies to the other names.
            const auto value = fields.insert({name, usual}).first->second;
            for (const char *end : {"Min", "Max"}) fields.insert({end + std::string(name), value});
        }
        fields.insert({{"Texture", "white.png"}, {"BlendMode", 0}, {"FxLifeSpan", 100.f}, {"EmissionType", 1}});
        fields.insert({{"ParticlesPerSecond", 1.f}, {"EmitEven", false}, {"EmitUnevenTime", 100.f}});
        return SfxRecord(std::move(kind), "emitter", std::move(fields), std::move(children));
    }
    // An emitter whose particles look like Sprite().
    static SfxElement Quads(XmlAttributes fields = {}, SfxElements children = {}) {
        children.push_back(SfxCurve("SpriteScaleFrame", {{0, 1}})); // ignored if `children` has this curve
        return Emitting("ParticleSystem", std::move(fields), std::move(children));
    }
    // Fields for Quads: the particles fly in this direction.
    static XmlAttributes Flying(float speed, std::vector<float> direction, XmlAttributes fields = {}) {
        fields.insert({{"EmissionType", 2}, {"PlaneDir", std::move(direction)}, {"SpriteVelocity", speed}});
        return fields;
    }

    // Updates and draws `frames` frames. Returns the last one.
    Picture Run(int frames = 1) {
        Picture picture;
        while (frames-- > 0) picture = Show();
        return picture;
    }
    std::string Letters(int frames = 1) { return Run(frames).Letters(8, 4); }
    // Returns the four letters in the middle, as two rows.
    std::string Square(int frames = 1) {
        const std::string letters = Letters(frames);
        return letters.substr(12, 2) + ' ' + letters.substr(21, 2);
    }
    Rgb Middle(int frames = 1) { return Run(frames).At(64, 32); }
    // Counts the pixels that differ. Both pictures must be from this stage.
    static uint32_t CountDifferences(const Picture &a, const Picture &b, int tolerance = 0) {
        uint32_t count = 0;
        for (uint32_t y = 0; y < a.GetHeight(); ++y)
            for (uint32_t x = 0; x < a.GetWidth(); ++x) count += a.At(x, y) != Rgb(b.Argb(x, y), tolerance);
        return count;
    }
    // Number of draw calls for effects in the last frame.
    int GetDraws() const { return rig.renderer.GetDrawCount(2); }
    void Remove(world::SfxGroup &effect) { effect.GetSpaceNode()->Release(); }
    // Moves the camera to `eye`, and points it at the place where effects are played.
    void LookFrom(const math3d::Vector3 &eye, const math3d::Vector3 &up = {0, 1, 0}) {
        camera->GetSpaceNode()->SetWorldOrientation(eye, math3d::Vector3{0, 0, 4} - eye, up);
    }
    static void Merge(bool on) { world::WorldController::Instance().SetSfxMergeRender(on); }
};

} // namespace kivo::tests
