#include "engine/render/TurningCube.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/device/KivoDevice.h"
#include "engine/fx/Effect.h"
#include "engine/fx/EffectCompiler.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/render/material/IncludeReader.h"
#include "engine/render/resource/TextureFile.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"

namespace kivo::render {
namespace {

constexpr char kEffectPath[] = "cube\\cube.kfx";
constexpr char kPicturePath[] = "cube\\cube.png";

struct Vertex {
    float position[3]; // from -1 to 1
    float normal[3];
    float uv[2];
};

std::shared_ptr<rm::KVResource> LoadPicture() {
    const std::shared_ptr<image::Pyramid> levels = ReadTextureFile(kPicturePath).levels;
    if (!levels) return nullptr;
    levels->GenerateMipmaps();
    return rm::ResourceManager::Instance().CreateResource(rm::TextureDesc{.levels = levels});
}

// Two triangles a side, seen counter-clockwise from outside.
std::shared_ptr<device::DrawIndiceParam> MakeCube(device::KivoDevice &device) {
    constexpr uint32_t sides = 6, corners = 4;
    Vertex vertices[sides * corners]{};
    uint16_t indices[sides * 6];
    for (uint32_t side = 0; side < sides; ++side) {
        const uint32_t axis = side / 2;
        const float direction = side % 2 ? -1 : 1;
        for (uint32_t corner = 0; corner < corners; ++corner) {
            const float right = corner & 1, up = corner >> 1;
            Vertex &vertex = vertices[side * corners + corner];
            vertex.normal[axis] = vertex.position[axis] = direction;
            vertex.position[(axis + 1) % 3] = (2 * right - 1) * direction;
            vertex.position[(axis + 2) % 3] = 2 * up - 1;
            vertex.uv[0] = right;
            vertex.uv[1] = 1 - up;
        }
        constexpr uint16_t order[] = {0, 1, 2, 2, 1, 3};
        for (uint32_t i = 0; i < std::size(order); ++i)
            indices[side * std::size(order) + i] = uint16_t(side * corners + order[i]);
    }

    rm::ResourceManager &resources = rm::ResourceManager::Instance();
    const device::SharedAssignment layout = device::GetPosNormalTexStreamAssignment();
    auto cube = std::make_shared<device::DrawIndiceParam>();
    cube->format = device.CreateVertexFormat(*layout);
    cube->slots = std::make_shared<device::BufferSlots>(*layout);
    cube->slots->SetBuffer(0, resources.CreateResource(rm::VertexBufferDesc{sizeof vertices, vertices}));
    cube->indexBuffer = resources.CreateResource(rm::IndexBufferDesc{rm::IndexType::Bits16, sizeof indices, indices});
    cube->primitiveCount = std::size(indices) / 3;
    return cube;
}

} // namespace

std::unique_ptr<TurningCube> TurningCube::Load(device::KivoDevice &device) {
    std::string source;
    if (!common::g_interfaces.resFileSystem || !GetIncludeReader()->Open(kEffectPath, source)) return nullptr;
    fx::EffectCompiler compiler(*device.GetDefineMap());
    compiler.SetPath(kEffectPath);
    compiler.SetOpener(GetIncludeReader());
    auto effect = compiler.Compile(source.c_str(), source.size(), &device, GetVertexSemanticNames());
    return effect ? std::unique_ptr<TurningCube>(new TurningCube(device, effect)) : nullptr;
}

TurningCube::TurningCube(device::KivoDevice &device, std::shared_ptr<fx::Effect> effect)
    : device_(device), effect_(std::move(effect)), draw_(MakeCube(device)) {
    if (uint32_t picture = effect_->FindParam("picture")) effect_->SetParamData(picture, LoadPicture());
}

void TurningCube::SetFloat(const char *param, float value) {
    if (uint32_t number = effect_->FindParam(param)) *effect_->GetParamFloatData(number) = value;
}

void TurningCube::Draw() {
    const auto &window = device_.GetPrimarySwapChain();
    if (!window->GetWidth() || !window->GetHeight()) return;
    SetFloat("aspect", float(window->GetWidth()) / float(window->GetHeight()));
    SetFloat("seconds", std::chrono::duration<float>(std::chrono::steady_clock::now() - start_).count());
    if (effect_->ApplyPass(1, 1, &device_)) device_.Draw(draw_);
}

} // namespace kivo::render
