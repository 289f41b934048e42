#pragma once

#include "engine/common/FrameTimeControl.h"
#include "engine/world2d/World2D.h"
#include "engine/world2d/objects/Image2D.h"
#include "engine/world2d/tree/Canvas.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/support/Files2D.h"

namespace kivo::world2d {

// The 2D world with the real renderer and a canvas. "rgbw.png" has these four pixels, in two rows. The group "dots.txg"
// contains each of them as a clip, named after its color. A frame takes 10 ms.
class World2DRig : public render::RendererRig {
public:
    explicit World2DRig(int32_t width = 64, int32_t height = 32) : RendererRig(width, height) {
        WritePicture("rgbw.png", "rg bw");
        folder.Write("dots.txg",
                     tests::EncodeTextXml(tests::InFile(tests::MakeTextureGroup(
                         "rgbw.png", {{"r", 0, 0, 1, 1}, {"g", 1, 0, 1, 1}, {"b", 0, 1, 1, 1}, {"w", 1, 1, 1, 1}}))));
        SetFrameTime(10);
        world.Init();
        canvas.reset(static_cast<Canvas *>(world.CreateCanvas()));
    }
    ~World2DRig() {
        canvas.reset();
        world.Shutdown();
    }

    static void SetFrameTime(float milliseconds) { FrameTimeControl::Instance().SetFixedFrameTime(milliseconds); }

    // The canvas owns the object.
    template <class Object>
    Object &Add(Object *made, float x = 0, float y = 0) {
        canvas->AddObject(*made);
        made->Release();
        made->SetPosition({x, y, 0});
        return *made;
    }
    Image2D &AddImage(const char *texture, float x = 0, float y = 0) {
        return Add(world.CreateImage(*renderer.CreateTexture(texture), nullptr), x, y);
    }

    // Runs a frame until the vertex pools are filled, without drawing it.
    void Queue() {
        renderer.BeginFrame();
        world.Update();
        world.Draw();
    }
    tests::Picture ShowFrame() {
        world.Update();
        return Show([this] { world.Draw(); });
    }

    World2D &world = World2D::Instance();
    common::Held<Canvas> canvas;
};

} // namespace kivo::world2d
