#pragma once

#include "engine/math3d/AABB.h"
#include "engine/render/extended/IExtTechnique.h"
#include "engine/render/pipeline/RenderContext.h"
#include "engine/render/target/IRenderCommand.h"
#include "tests/engine/render/Yard.h"

#include <gtest/gtest.h>

namespace kivo::render {

// A yard with a sun. Its objects can use extended techniques, like models.
class TechniqueYard : public testing::Test, protected Yard {
protected:
    struct Shown {
        IExtTechnique *technique;
        IRenderContext *object;
        ParamTablePtr values;
        bool withScene = true;
        std::optional<AABB> bounds;
    };

    explicit TechniqueYard(const std::string &settings = {}) : Yard(settings) { AddSun({1, -2, 1}); }

    IExtTechnique &Get(ext::Kind kind) { return *renderer.GetExtTechnique(kind, CapsCheck::Refuse); }
    Shown &ShowOn(IRenderContext &object, ext::Kind kind, std::array<float, 4> color = {0, 1, 0, 1}) {
        Shown &added = shown.emplace_back(&Get(kind), &object, Get(kind).GetParamTable()->Clone());
        added.values->SetVector4("Color", color.data());
        return added;
    }
    Picture Look(const std::function<void()> &more = [] {}) {
        return Show([&] {
            Queue(StepType::Forward, kBackBuffer, commands.get());
            for (const Shown &each : shown) {
                scene->SetExtTechnique(each.technique);
                scene->SetTransform(static_cast<RenderContext &>(*each.object).GetTransform().world);
                scene->SetExtObject(each.values.get());
                scene->AddExtRenderContext(*each.object, each.bounds ? &*each.bounds : nullptr, each.withScene);
            }
            more();
        });
    }
    // Looks straight ahead, with 20 pixels per unit. The origin is at 160, 120.
    void FaceFront() {
        camera->SetOrtho(16, 12, 1, 100);
        camera->SetWorldMatrix(At({0, 0, -20}));
    }

    std::list<Shown> shown;
    common::Held<IRenderCommand> commands;
};

inline int Green(Rgb color) { return int(color.value >> 8 & 255); }

} // namespace kivo::render
