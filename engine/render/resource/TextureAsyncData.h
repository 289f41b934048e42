#pragma once

#include "engine/loading/AsyncRecordTask.h"
#include "engine/render/resource/TextureBase.h"

namespace kivo::render {

// Loads one texture, and keeps a reference to it until the task is released.
class TextureAsyncData final : public common::AsyncRecordTask {
public:
    TextureAsyncData(TextureBase &texture, common::AsyncPriority taskPriority);

    void Execute() override;
    bool IsFor(const void *object) const override;
    common::SharedString GetName() const override { return texture_.SharedObject::GetName(); }
    SharedObject *GetResource() override { return &texture_; }

private:
    TextureBase &texture_;
    const TexturePtr reference_;
};

} // namespace kivo::render
