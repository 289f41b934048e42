#pragma once

#include "engine/render/resource/ITexture.h"

#include <string>

namespace kivo::render {
class IPrimitives;
}

namespace kivo::world {

// Two pictures, mixed, that fill the window behind a scene's objects.
class SceneBackground {
public:
    bool isVisible = true;

    SceneBackground() = default;
    SceneBackground(const SceneBackground &) = delete;
    ~SceneBackground();

    // `mix` goes from 0, the first, to 1. Without a first one nothing is drawn. False is logged.
    bool Set(const char *first, const char *second, float mix);
    const std::string &GetPath() const { return pictures_[0].path; }
    // Into the current step.
    void Render();

private:
    struct Picture {
        std::string path;
        render::TexturePtr texture;

        bool Load(const char *newPath);
    };

    bool CreateQuad();
    void FitQuad();

    Picture pictures_[2];
    render::IPrimitives *quad_ = nullptr;
    render::TextureSize window_; // that the quad covers
};

} // namespace kivo::world
