#pragma once

#include "engine/common/Log.h"
#include "engine/kvimage/ImageLog.h"

namespace kivo::render {

// What the image library has to say goes into the engine's log.
class ImageLogger final : public image::KVImageLogInterface {
public:
    void Error(const char *text) override { common::LogError("%s", text); }
    void Warning(const char *text) override { common::LogWarning("%s", text); }
    void Print(int level, const char *text) override { common::LogPrint(level, "%s", text); }
};

} // namespace kivo::render
