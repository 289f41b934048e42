/*
 * Builds small meshes in memory, uploads them to device buffers and draws them with an engine
 * effect, with the camera, light and fog values filled in by hand. A test first picks a technique
 * with Use or UseModel, then may change slot values, parameters, states or the scene, and finally
 * calls Show, which uploads the mesh and runs Draw while the picture is taken. Draw reads the
 * shared members at the moment of the call, so a change between two pictures affects only the
 * later one. Set and Draw dereference the chosen technique, so one must be picked before either is
 * called.
 */
#pragma once

#include "engine/device/DrawParam.h"
#include "engine/math3d/Matrix.h"
#include "engine/render/effect/StateSlots.h"
#include "engine/rm/ResourceManager.h"
#include "tests/assets/AssetsFixture.h"

#include <numbers>

namespace kivo::render {

using Four = std::array<float, 4>;

// Points are row vectors, so the translation is in the last row and acts after the scale: with x =
// 3 and scale = 2, a point at x = 1 goes to 5.
inline math3d::Matrix Place(float x, float y, float z, float scale = 1) {
    return {{{scale, 0, 0, 0}, {0, scale, 0, 0}, {0, 0, scale, 0}, {x, y, z, 1}}};
}

// Draws shapes with the engine's effects. It sets all values that the renderer would set, so that only the shaders are
// tested. The camera is at z = -5. It sees x and y from -1 to 1, without perspective, up to a depth of 10.
class Studio : public EngineAssets {
public:
    // Goes to the vertex buffer as raw memory, so the order and sizes of the fields must match the
    // elements that Upload declares: 17 floats and 8 bytes, 76 bytes in all. By default the full
    // weight is on bone index 0.
    struct Vertex {
        std::array<float, 3> position, normal, tangent;
        std::array<float, 2> uv, lightMapUV;
        Four weights{1, 0, 0, 0};
        std::array<uint8_t, 4> bones{};
        std::array<uint8_t, 4> color{255, 255, 255, 255};
    };
    // Five groups of four floats, which Upload declares as texture coordinate sets 3 to 7. A
    // change here needs the same change there.
    struct Instance {
        Four lightMapScale, lightMapPart, columns[3];
    };
    // If `instances` is empty, Upload makes an ordinary draw, otherwise an instanced one.
    struct Mesh {
        std::vector<Vertex> vertices;
        std::vector<uint16_t> indices;
        std::vector<Instance> instances;
    };
    // Draw hands lights over as raw memory, so field order and size are part of what the shader
    // receives. The points must follow each other without gaps.
    struct Light {
        Four unused{}, color{}, custom{}, place{135, 0, 0, 0.001f}, cutOff{1, 0, 0, 0};
    };
    // The scene settings that effects receive.
    struct Scene {
        Four ambient{};
        Light directional, shadowCasting;
        std::vector<Light> points;
        int32_t fogMode = 1; // none
        Four fogColour{}, fogInfo{};
    };

    using EngineAssets::EngineAssets;

    // Seen from the camera, u points to the right and v down.
    static Mesh MakeGrid(int parts, const std::function<void(Vertex &, float u, float v)> &shape) {
        // Makes (parts + 1) x (parts + 1) vertices, row by row. More than 255 parts would need
        // indices that do not fit into 16 bits.
        Mesh mesh;
        for (int row = 0; row <= parts; ++row)
            for (int column = 0; column <= parts; ++column) {
                const float u = float(column) / parts, v = float(row) / parts;
                // The texture coordinates are set before `shape` runs, so it can replace them. Its
                // reference is good only during the call, because the next emplace_back may move
                // the vertices.
                shape(mesh.vertices.emplace_back(Vertex{.uv = {u, v}, .lightMapUV = {u, v}}), u, v);
                // The last row and column have no cell after them and add no indices. With one
                // part, the only cell gives 0, 1, 2 and 2, 1, 3: two triangles that both run
                // clockwise as the camera sees them.
                if (const int here = row * (parts + 1) + column, below = here + parts + 1;
                    row < parts && column < parts)
                    for (int index : {here, here + 1, below, below, here + 1, below + 1}) mesh.indices.push_back(index);
            }
        return mesh;
    }
    // A square that fills the picture.
    static Mesh MakeWall() {
        return MakeGrid(1, [](Vertex &vertex, float u, float v) {
            // Turns v around, because v grows downwards and y upwards: u = 0, v = 0 is the upper
            // left corner (-1, 1).
            vertex.position = {2 * u - 1, 1 - 2 * v, 0};
            vertex.normal = {0, 0, -1};
            vertex.tangent = {1, 0, 0};
        });
    }
    static Mesh MakeBall() {
        return MakeGrid(48, [](Vertex &vertex, float u, float v) {
            // u goes once around the y axis and v from the top pole to the bottom one. The columns
            // at u = 0 and u = 1 share their positions but stay separate vertices, so that u does
            // not jump back within a cell.
            const float around = 2 * std::numbers::pi_v<float> * u, down = std::numbers::pi_v<float> * v;
            // The middle of the texture faces the camera: u = v = 0.5 gives (0, 0, -1), and a
            // larger u lies further to the right.
            vertex.position = {-std::sin(around) * std::sin(down), std::cos(down), std::cos(around) * std::sin(down)};
            vertex.normal = vertex.position;
            // The direction in which the position moves as u grows. The factor sin(down) is left
            // out, so the length stays 1 even at the poles, where it would be 0.
            vertex.tangent = {-std::cos(around), 0, -std::sin(around)};
        });
    }

    std::shared_ptr<device::DrawParam> Upload(const Mesh &mesh) {
        using enum device::Semantic;
        // Counts on the texture coordinate semantics having consecutive values.
        auto set = [](uint32_t number) { return device::Semantic(uint32_t(TexCoord0) + number); };
        device::VertexElements elements;
        auto addFloats = [&](device::Semantic semantic, uint32_t count) {
            elements.Add({semantic, device::ComponentType::Float, count, false, false});
        };
        for (auto semantic : {Position, Normal, Tangent}) addFloats(semantic, 3);
        for (auto semantic : {set(0), set(1)}) addFloats(semantic, 2);
        addFloats(BlendWeight, 4);
        elements.Add({BlendIndices, device::ComponentType::UByte, 4, false, false});
        elements.Add({Color0, device::ComponentType::UByte, 4, true, true});
        // Elements from this index on belong to the instances and are moved to stream 4 below. The
        // ones before it describe Vertex.
        const uint32_t ownCount = elements.GetCount();
        for (uint32_t number = 3; number < 8 && !mesh.instances.empty(); ++number) addFloats(set(number), 4);
        device::StreamAssignment layout(elements);
        for (uint32_t element = ownCount; element < elements.GetCount(); ++element) layout.SetStream(element, 4);
        layout.SetInstanceData(4, true);

        rm::ResourceManager &resources = rm::ResourceManager::Instance();
        auto bytes = [](const auto &list) { return uint32_t(std::span(list).size_bytes()); };
        device::DrawIndiceParam draw;
        draw.format = gpu->CreateVertexFormat(layout);
        draw.slots = std::make_shared<device::BufferSlots>(layout);
        draw.slots->SetBuffer(
            0, resources.CreateResource(rm::VertexBufferDesc{bytes(mesh.vertices), mesh.vertices.data()}));
        draw.indexBuffer = resources.CreateResource(
            rm::IndexBufferDesc{rm::IndexType::Bits16, bytes(mesh.indices), mesh.indices.data()});
        // Three indices make a triangle, so the wall has 6 / 3 = 2 and the ball 48 * 48 * 2 =
        // 4608.
        draw.primitiveCount = uint32_t(mesh.indices.size() / 3);
        if (mesh.instances.empty()) return draw.Clone();

        auto many = std::make_shared<device::DrawIndiceInstanceParam>(draw);
        many->slots->SetBuffer(
            4, resources.CreateResource(rm::VertexBufferDesc{bytes(mesh.instances), mesh.instances.data()}));
        many->instanceCount = uint32_t(mesh.instances.size());
        return many;
    }

    // Uses the technique for the next draws, with a new copy of its values.
    void Use(TechniquePtr chosen) {
        // Keeps the technique alive while the raw pointer `technique` is in use. Both must change
        // together.
        held_ = std::move(chosen);
        technique = static_cast<EffectTechnique *>(held_.get());
        values = technique->GetParamTable()->Clone();
    }
    void UseModel(const Macros &macros = {}) {
        Use(TechniqueMgr::Instance().CreateTechniqueByName("common/shader/model.fx::TShader",
                                                           MakeMacroSet(macros).get(), false));
    }
    template <class Value>
    void Set(ShaderSemantic semantic, const Value &value) {
        // Passes the bytes of the value as they are, so its type must have exactly the size and
        // layout that the slot expects. Nothing is converted.
        technique->SetSlotValue(semantic, &value, sizeof value);
    }
    // `rows` are in the format of TextureFiles::WritePicture.
    TexturePtr MakeTexture(std::string_view rows) {
        // The counter gives each picture of a test its own file, so a later one does not overwrite
        // an earlier one.
        const std::string name = "picture" + std::to_string(pictureCount_++) + ".png";
        WritePicture(name, rows);
        return TextureMgr::Instance().CreateTexture(name.c_str());
    }

    void Draw(const std::shared_ptr<device::DrawParam> &shape, const math3d::Matrix &world = Place(0, 0, 0)) {
        using enum ShaderSemantic;
        // The view moves z by 5 and the next line scales it by 0.1: z = -5 becomes depth 0, z = 0
        // becomes 0.5 and z = 5 becomes 1.
        math3d::Matrix viewProjection = Place(0, 0, 5), whole = world;
        viewProjection.PostMultiply({{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 0.1f, 0}, {0, 0, 0, 1}}});
        // The world matrix must come first, because row vectors pass through the factors from left
        // to right.
        whole.PostMultiply(viewProjection);
        Set(World, world);
        Set(View, Place(0, 0, 5));
        Set(ViewProjection, viewProjection);
        Set(WorldViewProjection, whole);
        // With the view origin at zero, the matrix relative to that origin is the same as the
        // normal one.
        Set(ViewOrigin, math3d::Vector3());
        Set(OriginViewProjection, viewProjection);
        Set(CameraPosition, Four{0, 0, -5});

        Set(Ambient, scene.ambient);
        Set(DirLightAttr, scene.directional);
        Set(ShadowLightAttr, scene.shadowCasting);
        // The cast matters: Set passes sizeof value, and size() has a type that is wider than 32
        // bits on 64-bit platforms.
        Set(LightNum, int32_t(scene.points.size()));
        technique->SetSlotValue(PointLightAttrs, scene.points.data(), std::span(scene.points).size_bytes());
        Set(FogMode, scene.fogMode);
        Set(FogColor, scene.fogColour);
        Set(FogInfo, scene.fogInfo);

        states.Apply(*gpu);
        technique->ApplyParamTable(*values);
        // A pass that cannot begin is skipped, so that the shape is not drawn with whatever
        // shaders were active before.
        for (uint32_t pass = 0; pass < technique->GetPassCount(); ++pass)
            if (technique->BeginPass(pass)) gpu->Draw(shape);
    }
    tests::Picture Show(const Mesh &mesh, const math3d::Matrix &world = Place(0, 0, 0)) {
        return gpu.Show([&] { Draw(Upload(mesh), world); });
    }

    Scene scene;
    StateSlots states;
    // Points into held_ and is null until Use is called.
    EffectTechnique *technique = nullptr;
    ParamTablePtr values;

private:
    TechniquePtr held_;
    int pictureCount_ = 0;
};

} // namespace kivo::render
