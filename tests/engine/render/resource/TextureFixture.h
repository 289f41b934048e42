#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/game/IFileSystem.h"
#include "engine/game/loader/AsyncLoader.h"
#include "engine/game/record/EventRecorderNull.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/SurfaceDataBitmap.h"
#include "engine/render/resource/TextureMgr.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/ResourceFolder.h"

#include <gmock/gmock.h>

#include <cstring>

namespace kivo::render {

// A resource folder with images, and the loader thread. The test has to create the device.
class TextureFiles : game::IFileListener {
public:
    // Files that are not in the folder are loaded from `lastRoot`. Pass kAssetsFolder for the engine's own resources.
    explicit TextureFiles(const std::string &lastRoot = {}) : folder(lastRoot) {
        common::g_interfaces.resFileSystem->AddFileListener(this);
        common::g_interfaces.asyncLoader = &loader;
        utils::XmlDoc config;
        config.LoadFromMemory("<kivo/>");
        loader.Init(recorder_, config);
        log.Clear();
    }
    ~TextureFiles() {
        loader.Shutdown();
        common::g_interfaces.asyncLoader = nullptr;
    }

    // Returns the errors and warnings so far. Leaves out warnings about unused effect fields, because the tests set the
    // same fields for all kinds of effects.
    std::string GetWarnings() const {
        std::string text;
        for (const auto &line : log.Lines())
            if ((line.text.starts_with("[ERROR]") || line.text.starts_with("[WARNING]")) &&
                !(line.text.starts_with("[WARNING] Sfx file") && line.text.find(": unknown ") != std::string::npos))
                text += line.text + "\n";
        return text;
    }

    // Rows of letters from the top down, for example "rg bw". Small letters are opaque colors; '-' is transparent.
    void WritePicture(const std::string &name, std::string_view rows,
                      image::ImageFileType type = image::ImageFileType::PNG) const {
        const auto width = uint32_t(rows.find(' ') == rows.npos ? rows.size() : rows.find(' '));
        const auto height = uint32_t((rows.size() + 1) / (width + 1));
        auto pixels = image::SurfaceDataBitmap::Create(width, height, image::PF_A8R8G8B8, 2);
        for (uint32_t y = 0; y < height; ++y)
            for (uint32_t x = 0; x < width; ++x) {
                const uint32_t color = ToColor(rows[y * (width + 1) + x]);
                std::memcpy(pixels->GetData() + y * pixels->GetPitch() + 4 * x, &color, 4);
            }
        uint32_t size = 0;
        const image::SharedBytes file = pixels->Save(type, size);
        if (!file) throw std::runtime_error("no such kind of picture");
        folder.Write(name, {reinterpret_cast<const char *>(file.get()), size});
    }
    static uint32_t ToColor(char letter) {
        switch (letter) {
        case 'r':
            return 0xffff0000;
        case 'g':
            return 0xff00ff00;
        case 'b':
            return 0xff0000ff;
        case 'w':
            return 0xffffffff;
        case 'k':
            return 0xff000000;
        default:
            return 0;
        }
    }

    tests::CapturedLog log;
    tests::ResourceFolder folder;
    std::atomic<int> opened = 0; // files
    std::atomic<int> frame = 0;
    game::AsyncLoader loader{frame};

private:
    void OnFileOpened(std::string_view, const game::IFile *file) override { opened += file != nullptr; }

    game::EventRecorderNull recorder_;
};

} // namespace kivo::render
