#pragma once

#include "engine/render/resource/ITexture.h"

#include <string>

namespace kivo::render {
class IPrimitives;
}

namespace kivo::world {

// A mix of two images that fills the window behind a scene's objects.
class SceneBackground {
public:
    bool isVisible = true;

    SceneBackground() = default;
    SceneBackground(const SceneBackground &) = delete;
    ~SceneBackground();

    // `mix` goes from 0 (the first image) to 1 (the second). Without a first image, nothing is drawn. Returns false and
    // logs an error if it fails.
    bool Set(const char *first, const char *second, float mix);
    const std::string &GetPath() const { return images_[0].path; }
    // Draws into the current render step.
    void Render();

private:
    struct Image {
        std::string path;
        render::TexturePtr texture;

        bool Load(const char *newPath);
    };

    bool CreateQuad();
    void FitQuad();

    Image images_[2];
    render::IPrimitives *quad_ = nullptr;
    render::TextureSize window_; // the size that the quad covers
};

} // namespace kivo::world
