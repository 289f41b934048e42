#include "engine/zidaruz/FilterChain.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/geometry/IVertexBuffer.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/rm/ResourceManager.h"

namespace kivo::zidaruz {

using namespace render;

namespace {

// Creates a triangle strip that covers a whole target. If the device refuses, logs that and returns an empty pointer.
common::Held<IVertexBuffer> CreateQuad(IRenderer &renderer, TextureSize size, bool isUpsideDown) {
    struct Vertex {
        float x, y, z, u, v;
    };
    Vertex corners[] = {{-1, -1, 0, 0, 1}, {-1, 1, 0, 0, 0}, {1, -1, 0, 1, 1}, {1, 1, 0, 1, 0}};
    constexpr uint16_t kIndices[] = {0, 1, 2, 3};
    const float shift = device::KivoDevice::Current()->GetCaps().halfPixelOffset ? 1 : 0;
    for (Vertex &corner : corners) {
        corner.x -= shift / float(size.width);
        corner.y = (isUpsideDown ? -corner.y : corner.y) + shift / float(size.height);
    }

    rm::ResourceManager &resources = rm::ResourceManager::Instance();
    auto indices = resources.CreateResource(rm::IndexBufferDesc{rm::IndexType::Bits16, sizeof kIndices, kIndices});
    auto vertices = indices ? resources.CreateResource(rm::VertexBufferDesc{sizeof corners, corners}) : nullptr;
    if (!vertices) {
        common::LogError(indices ? "error:device CreateVertexBuffer" : "error:device CreateIndexBuffer");
        return nullptr;
    }
    common::Held<IVertexBuffer> quad(renderer.CreateVertexBuffer(
        {.layout = device::GetPosTexStreamAssignment(), .indexed = true}, "cocos ui - post process"));
    quad->SetPrimitiveType(device::PrimitiveType::TriangleStrip);
    quad->SetIndexBuffer(std::move(indices));
    quad->SetStream(0, std::move(vertices));
    return quad;
}

struct CopyStep final : ICustomStep {
    explicit CopyStep(ITexture &destination) : texture(Hold(&destination)) {}
    void Render() override {
        if (const auto surface = texture->GetDeviceTexture())
            device::KivoDevice::Current()->CopyTargetToTexture({.topRowFirst = true}, surface);
    }

    const TexturePtr texture;
};

void SetPixelSize(IMaterial &material, TextureSize size) {
    material.GetParamTable()->SetFloat("inv_width", 1 / float(size.width));
    material.GetParamTable()->SetFloat("inv_height", 1 / float(size.height));
}

// Sets the effect's own parameter, too, because the effect may set the texture stage from it.
void SetPicture(IRenderContext &context, ITexture &picture) {
    context.SetTexture(0, &picture);
    context.GetMaterial()->GetParamTable()->GetValue(context.GetTechnique()->GetSamplerParam(0)).SetTexture(&picture);
}

} // namespace

// Everything that depends on the size of the target.
class FilterChain::Pictures {
public:
    Pictures(IRenderer &renderer, TextureSize targetSize) : size(targetSize), renderer_(renderer) {
        for (size_t i = 0; i < 2; ++i) {
            textures[i] =
                renderer.CreateTextureByFormat(size.width, size.height, image::PF_A8R8G8B8, TextureUsage::RenderTarget);
            if (!textures[i]) return;
            targets[i] = renderer.CreateTextureTargetWithDepth(textures[i].get(), nullptr, image::PF_D24S8);
            if (!targets[i]) return;
        }
        copy = std::make_shared<CopyStep>(*textures[0]);
        targetQuad = CreateQuad(renderer, size, false);
        // If rendered textures begin with the bottom row on this device, draw upside down to get one that begins with
        // the top row.
        if (targetQuad)
            textureQuad = CreateQuad(renderer, size, device::KivoDevice::Current()->GetCaps().bottomLeftTargets);
    }
    ~Pictures() {
        for (TargetId target : targets)
            if (target) renderer_.ReleaseRenderTarget(target);
    }
    bool IsComplete() const { return textureQuad != nullptr; }

    const TextureSize size;
    TexturePtr textures[2];
    TargetId targets[2] = {};
    std::shared_ptr<ICustomStep> copy;
    common::Held<IVertexBuffer> targetQuad, textureQuad;

private:
    IRenderer &renderer_;
};

FilterChain::FilterChain(IRenderer &renderer, TargetId target) : renderer_(renderer), target_(target) {}
FilterChain::~FilterChain() = default;

void FilterChain::Add(IMaterial &material) {
    constexpr DepthDesc kNoDepth{.test = false, .write = false};
    constexpr SamplerDesc kClamped{.addressU = fx::AddressClamp, .addressV = fx::AddressClamp};
    filters_.push_back({renderer_.CreateRenderContext(), renderer_.CreateSceneContext()});
    IRenderContext &context = *filters_.back().context;
    context.SetMaterial(&material);
    context.SetSortLayer(layer::Gui);
    context.SetDepthStates(&kNoDepth);
    context.SetSamplerStates(0, &kClamped);
    context.SetCullMode(fx::CullNone);
    context.SetRange({.primitiveCount = 2, .vertexCount = 4});
    if (const IRenderTarget *target = renderer_.GetRenderTarget(target_)) SetPixelSize(material, target->GetSize());
}

bool FilterChain::UpdateSize() {
    const IRenderTarget *target = renderer_.GetRenderTarget(target_);
    if (!target) return false;
    const TextureSize size = target->GetSize();
    if (!pictures_ || pictures_->size != size) {
        pictures_.reset();
        pictures_ = std::make_unique<Pictures>(renderer_, size);
        for (const Filter &filter : filters_) SetPixelSize(*filter.context->GetMaterial(), size);
    }
    return pictures_->IsComplete();
}

void FilterChain::Queue() {
    if (!UpdateSize()) return;
    renderer_.AddCustomStep(pictures_->copy, target_);
    for (size_t i = 0; i < filters_.size(); ++i) {
        const auto &[context, scene] = filters_[i];
        const bool isLast = i + 1 == filters_.size();
        SetPicture(*context, *pictures_->textures[i % 2]);
        context->SetSource((isLast ? pictures_->targetQuad : pictures_->textureQuad).get());
        scene->Reset();
        renderer_.AddRenderStep(StepType::UI, isLast ? target_ : pictures_->targets[(i + 1) % 2], scene.get());
        scene->AddRenderContext(*context);
    }
}

} // namespace kivo::zidaruz
