/*
 * Runs one input through the loader, the timeline, cloning and the renderer, with a file system
 * that knows a single name. The device is created once and shared by all calls, while the file
 * delegate is replaced each time. Destroying the loader and draining the pool at the end keeps
 * cached layouts and released nodes from carrying over to the next input.
 */
#pragma once

#include "tests/support/uikit/LayoutFiles.h"
#include "tests/support/uikit/RecordingHal.h"
#include "uikit/base/AutoreleasePool.h"
#include "uikit/base/Director.h"
#include "uikit/file/FileUtils.h"
#include "uikit/loader/ActionTimeline.h"
#include "uikit/loader/CSLoader.h"
#include "uikit/render/IRenderer.h"

namespace cocos2d {

// Loads the input as a layout file with this name, plays its timeline, and draws a clone. No other file exists.
inline void fuzzLayout(const std::string &name, std::span<const uint8_t> input) {
    struct OneFile : FileUtils {
        bool isFileExistInternal(const std::string &path) const override { return path == name; }
        bool readFile(const std::string &, Data &data) override { return data = bytes, true; }
        std::string name;
        Data bytes;
    };
    static auto *const device = new kivo::tests::RecordingHal;
    device->recording = false;
    auto files = std::make_unique<OneFile>();
    files->name = name;
    files->bytes = {input.data(), input.size()};
    FileUtils::setDelegate(std::move(files));

    if (Node *root = CSLoader::createNode(name)) {
        auto *timeline = CSLoader::createTimeline(name);
        // The timeline gets its node here, which the jump to the middle frame needs.
        root->runAction(timeline);
        timeline->gotoFrameAndPause(timeline->getDuration() / 2);
        IRenderer *renderer = Director::getInstance()->getRenderer();
        root->clone()->visit(renderer, Mat4::IDENTITY, 0);
        renderer->render();
    }
    CSLoader::destroyInstance();
    AutoreleasePool::getCurrent()->drain();
}

} // namespace cocos2d
