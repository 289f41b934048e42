// Checks the rules that the code above the device relies on, for draws, targets, and copies.

#include "engine/fx/States.h"
#include "tests/engine/d3d9device/Rig.h"

namespace kivo::device {
namespace {

using math3d::Color32;
using testing::HasSubstr;

class D3D9Draw : public RigTest {
protected:
    template <class Index = uint16_t>
    static Resource MakeIndices(std::initializer_list<Index> indices) {
        return Resources().CreateResource(
            rm::IndexBufferDesc{sizeof(Index) == 2 ? rm::IndexType::Bits16 : rm::IndexType::Bits32,
                                uint32_t(indices.size() * sizeof(Index)), indices.begin()});
    }
};

TEST_F(D3D9Draw, PixelCentersAreIntegersAndDepthStartsAtZero) {
    const auto effect = gpu.Compile({"float4 main(float4 p : POSITION) : POSITION { return p; }",
                                     "float4 main(float2 at : VPOS) : COLOR { return float4(at / 255, 1, 1); }"});
    const Picture picture = gpu.Show([&] {
        // From pixel 2.9 to 4.1 horizontally, and from 0.9 to 1.1 vertically.
        Draw(*effect, {2.9f / 8 - 1, 1 - 0.9f / 4, 4.1f / 8 - 1, 1 - 1.1f / 4, 0.01f});
        Draw(*effect, {.depth = -0.01f});
    });
    EXPECT_EQ(picture.At(3, 1), Rgb(0x0301ff));
    EXPECT_EQ(picture.At(4, 1), Rgb(0x0401ff));
    EXPECT_EQ(picture.Count(0), kWidth * kHeight - 2);
}

TEST_F(D3D9Draw, ClearObeysViewportAndScissorButNoColorMask) {
    EXPECT_EQ(Show([&] {
                  gpu->ApplyRenderState(fx::RS_ColorWriteMask, 0);
                  Draw(Quad{});
                  gpu->SetViewport({4, 0, 16, 8});
                  gpu->SetScissor({0, 0, 12, 4});
                  gpu->Clear(ClearColor, Color32(kBlue), 1, 0);
                  gpu->ApplyRenderState(fx::RS_ScissorTest, 1);
                  gpu->Clear(ClearColor, Color32(kRed), 1, 0);
              }),
              ".rrb .bbb");
}

TEST_F(D3D9Draw, ResendsTheViewportAfterATargetChange) {
    const Resource texture = MakeTargetTexture();
    Show([&] {
        for (const auto &target : {std::shared_ptr<rm::KVRenderTarget>(), TargetOf(texture)}) {
            gpu->SetRenderTarget(target);
            gpu->SetViewport({0, 0, 8, 4});
            Draw({.color = kGreen});
        }
    });
    EXPECT_EQ(ShowTexture(texture), "gg.. ....");
}

TEST_F(D3D9Draw, DefaultViewportCoversTheTarget) {
    const Resource texture = MakeTargetTexture(image::PF_A8R8G8B8, 64, 64);
    const auto target = TargetOf(texture);
    Show([&] {
        gpu->SetRenderTarget(target);
        gpu->ResetStates();
        Draw({-1, 1, 0, 0, 0.5f, kRed});
        Draw({0, 0, 1, -1, 0.5f, kBlue});
    });
    EXPECT_EQ(ShowTexture(texture), "rr.. ..bb");
    const auto read = gpu->ReadRenderTarget(*target);
    EXPECT_EQ(read->GetPixelFormat(), image::PF_A8B8G8R8);
    EXPECT_EQ(Picture(*read->GetData()).Letters(2, 2), "r. .b");
}

TEST_F(D3D9Draw, DrawsWithIndicesOfBothSizes) {
    const auto draw = MakeDraw<DrawIndiceParam>({.color = kRed});
    draw->primitiveType = PrimitiveType::TriangleList;
    draw->primitiveCount = draw->vertexCount = draw->startIndex = 1;
    auto show = [&] { return Show([&] { UsePlain(), gpu->Draw(draw); }); };
    draw->indexBuffer = MakeIndices({9, 0, 1, 2});
    EXPECT_EQ(show(), "rrr. r...");
    draw->indexBuffer = MakeIndices<uint32_t>({9, 1, 0, 2});
    draw->baseVertex = 1;
    EXPECT_EQ(show(), "...r .rrr");
    draw->startIndex = 2;
    EXPECT_EQ(show(), ".... ....");
    EXPECT_EQ(TakeWarnings(), "[ERROR] [D3D9Device::DrawIndice] Failed to DrawIndexedPrimitive.\n");
}

TEST_F(D3D9Draw, ClonedDrawsReuseTheStreams) {
    const auto draw = MakeDraw<DrawIndiceParam>({.color = kRed}), clone = std::make_shared<DrawIndiceParam>();
    draw->primitiveCount = clone->primitiveCount = 1;
    draw->indexBuffer = MakeIndices({0, 1, 2});
    clone->indexBuffer = MakeIndices({2, 1, 3});
    EXPECT_EQ(Show([&] { UsePlain(), gpu->Draw(draw), gpu->Draw(clone, true); }), "rrrr rrrr");
    EXPECT_EQ(Show([&] { gpu->Draw(draw); }), "rrr. r...");
}

TEST_F(D3D9Draw, InstancingDoesNotAffectLaterDraws) {
    VertexElements elements = GetPosColorTexStreamAssignment()->GetElements();
    elements.Add({Semantic::Normal, ComponentType::Float, 2, false, false});
    StreamAssignment layout(elements);
    layout.SetStream(3, 2);
    layout.SetInstanceData(2, true);
    const float places[][2] = {{0, 0}, {1, 0}, {1.5f, -1}, {0.5f, -1}};

    const auto single = MakeDraw<DrawIndiceParam>({-1, 1, -0.5f, 0});
    single->indexBuffer = MakeIndices({0, 1, 2, 3});
    const auto many = std::make_shared<DrawIndiceInstanceParam>(*single);
    many->format = gpu->CreateVertexFormat(layout);
    many->slots = std::make_shared<BufferSlots>(layout);
    many->slots->SetBuffer(0, single->slots->GetSlot(0).buffer);
    many->slots->SetBuffer(2, Resources().CreateResource(rm::VertexBufferDesc{sizeof places, places}));
    EXPECT_EQ(many->format->GetStreamCount(), 2u);
    const auto effect = gpu.Compile(
        {"float4 main(float4 p : POSITION, float2 place : NORMAL) : POSITION { return p + float4(place, 0, 0); }",
         "float4 main() : COLOR { return float4(0.25, 0, 0, 1); }", "",
         "RS_Blend = true; RS_BlendDstFactor = FactorOne;"});

    for (const uint32_t count : {3u, 1u << 31}) {
        many->instanceCount = count;
        const Picture picture = gpu.Show([&] { gpu.Use(*effect), gpu->Draw(many); });
        EXPECT_EQ(picture.Letters(4, 2), count == 3 ? "?.?. ...?" : ".... ....");
        const Picture after = gpu.Show([&] { gpu->Draw(single); });
        EXPECT_EQ(after.Count(Rgb(0x400000, 1)), 16u); // drawn once, without the offset of an instance
    }
    EXPECT_EQ(TakeWarnings(), "[WARNING] Model (null) with material null doesn't have vertex usage 2\n"
                              "[ERROR] [D3D9Device::DrawIndiceInstance]Failed to set indexed data.\n");
}

TEST_F(D3D9Draw, SkipsIncompleteDraws) {
    const auto noFormat = MakeDraw({}), noStreams = MakeDraw({});
    noFormat->format.reset();
    noStreams->slots->ClearBuffers();
    EXPECT_EQ(Show([&] {
                  gpu->Draw(noFormat);
                  gpu->Draw(noStreams);
                  gpu->Draw(MakeDraw({})); // without shaders
              }),
              ".... ....");
    EXPECT_EQ(TakeWarnings(), "[ERROR] [D3D9Device::DrawVertice] Failed to set up d3d declaration.\n"
                              "[ERROR] [D3D9Device::DrawVertice] Failed to set up d3d streams.\n"
                              "[ERROR] [D3D9Device::DrawVertice] Failed to DrawPrimitive.\n");
}

TEST_F(D3D9Draw, SupportsAllVertexElementTypes) {
    using enum ComponentType;
    const struct {
        VertexElement element;
        const char *semantic;
        uint64_t bytes;
        uint32_t expected; // the first three numbers, times 255 where they are normalized
    } cases[] = {
        {{Semantic::Color0, UByte, 4, true, true}, "COLOR0", 0x102030, 0x102030},
        {{Semantic::Color1, UByte, 4, true, false}, "COLOR1", 0x102030, 0x302010},
        {{Semantic::Color2, Float, 1, true, true}, "COLOR5", 0x102030, 0x102030},
        {{Semantic::BlendIndices, Fixed, 1, false, false}, "BLENDINDICES", 0x102030, 0x302010},
        {{Semantic::BlendWeight, Byte, 4, false, false}, "BLENDWEIGHT", 0x102030, 0x302010},
        {{Semantic::Tangent, Short, 2, false, false}, "TANGENT", 0x00200030, 0x302000},
        {{Semantic::Binormal, Short, 4, false, false}, "BINORMAL", 0x001000200030, 0x302010},
        {{Semantic::Normal, Short, 2, true, false}, "NORMAL", 0x20007fff, 0xff4000},
        {{Semantic::Fog, Short, 4, true, false}, "FOG", 0x100020007fff, 0xff4020},
        {{Semantic::TexCoord0, UShort, 2, true, false}, "TEXCOORD0", 0x2020ffff, 0xff2000},
        {{Semantic::TexCoord7, UShort, 4, true, false}, "TEXCOORD7", 0x10102020ffff, 0xff2010},
    };
    for (const auto &[element, semantic, bytes, expected] : cases) {
        VertexElements elements;
        elements.Add({Semantic::PositionT, Float, 2, false, false});
        elements.Add(element);
        const StreamAssignment layout(elements);
        const struct {
            float x = 0, y = 0;
            uint64_t bytes;
        } point{.bytes = bytes};
        const auto draw = MakeDraw({});
        draw->format = gpu->CreateVertexFormat(layout);
        draw->slots = std::make_shared<BufferSlots>(layout);
        draw->slots->SetBuffer(0, Resources().CreateResource(rm::VertexBufferDesc{sizeof point, &point}));
        draw->primitiveType = PrimitiveType::PointList;
        draw->primitiveCount = 1;
        const auto effect =
            gpu.Compile({"void main(inout float4 p : POSITION, float4 v : " + std::string(semantic) +
                             ", out float4 c : COLOR0) { c = v / " + (element.IsNormalized() ? "1; }" : "255; }"),
                         "float4 main(float4 c : COLOR0) : COLOR { return c; }"});
        EXPECT_EQ(gpu.Show([&] { gpu.Use(*effect), gpu->Draw(draw); }).At(8, 4), Rgb(expected, 1)) << semantic;
    }

    VertexElements elements;
    EXPECT_FALSE(gpu->CreateVertexFormat(StreamAssignment(elements)));
    elements.Add({Semantic::Position, UShort, 2, false, false});
    EXPECT_FALSE(gpu->CreateVertexFormat(StreamAssignment(elements)));
    EXPECT_EQ(TakeWarnings(), "[ERROR] [D3D9VertexFormat::Initialize] Failed to initialize D3D9VertexFormat.\n");
}

TEST_F(D3D9Draw, DrawsToSeveralTargetsAtOnce) {
    const Resource first = MakeTargetTexture(), second = MakeTargetTexture(), copy = MakeTargetTexture();
    const auto effect = gpu.Compile({kVertexShader, "float4 main(float4 c : COLOR0, out float4 other : COLOR1) : COLOR0"
                                                    "{ other = c.bgra; return c; }"});
    EXPECT_EQ(
        Show([&] {
            gpu->SetRenderTarget(Resources().CreateMultipleRenderTarget({SurfaceOf(first), SurfaceOf(second)}, {}, {}));
            Draw(*effect, {.bottom = 0, .color = kRed});
            gpu->CopyTargetToTexture({.source = TargetCopy::Color1}, copy);
            gpu->SetRenderTarget(nullptr);
            Draw(*effect, {.color = kGreen});
        }),
        "gggg gggg");
    EXPECT_EQ(ShowTexture(first), "rrrr ....");
    EXPECT_EQ(ShowTexture(second), "bbbb ....");
    EXPECT_EQ(ShowTexture(copy), "bbbb ....");
}

TEST_F(D3D9Draw, DrawsCopiesAndSamplesDepth) {
    const Resource drawn = MakeTargetTexture(image::PF_D24X8), copied = MakeTargetTexture(image::PF_D24S8);
    Show([&] {
        Draw({.right = 0, .depth = 0.25f});
        gpu->CopyTargetToTexture({.source = TargetCopy::Depth}, copied);
        gpu->SetRenderTarget(Resources().CreateRenderTarget({}, SurfaceOf(drawn), {}));
        gpu->Clear(ClearColor | ClearDepth, Color32(0), 1, 0);
        Draw({.bottom = 0, .depth = 0.25f});
    });
    const char *isQuarter = "abs(tex2D(picture, uv).r - 0.25) < 0.001";
    EXPECT_EQ(ShowTexture(drawn, isQuarter), "wwww ....");
    EXPECT_EQ(ShowTexture(copied, isQuarter), "ww.. ww..");
}

TEST_F(D3D9Draw, CopiesResolveSamplesAndScale) {
    for (const uint32_t samples : {1, 4}) {
        SCOPED_TRACE(samples);
        auto makeSurface = [&](uint32_t side) {
            return Resources().CreateResource(rm::RenderSurfaceDesc{side, side, image::PF_A8R8G8B8, samples});
        };
        const Resource same = MakeTargetTexture(image::PF_A8R8G8B8, 32, 32), part = MakeTargetTexture(),
                       onward = MakeTargetTexture(image::PF_R5G6B5), surface = makeSurface(64);
        const Resource cube = Resources().CreateResource(rm::TextureDesc{
            .type = rm::TextureType::Cube, .width = 8, .height = 8, .mipmaps = true, .format = image::PF_A8R8G8B8});
        Show([&] {
            gpu->SetRenderTarget(Resources().CreateRenderTarget(makeSurface(32), {}, {}));
            gpu->Clear(ClearColor, Color32(0), 1, 0);
            gpu->ApplyRenderState(fx::RS_ScissorTest, 1);
            for (const auto &[edge, color] : {std::pair(0, kRed), std::pair(16, kBlue)}) {
                gpu->SetScissor({edge, edge, edge + 16, edge + 16});
                gpu->Clear(ClearColor, Color32(color), 1, 0);
            }
            gpu->SetScissor({0, 0, 1, 1});
            Draw({.color = kRed});
            gpu->CopyTargetToTexture({}, same);
            gpu->CopyTargetToTexture({.rect = {0, 16, 32, 32}}, part);
            gpu->CopyTargetToTexture({.face = 4, .generateMipmaps = true}, cube);
            gpu->CopyTargetToSurface(surface);
            gpu->SetRenderTarget(Resources().CreateRenderTarget(surface, {}, {}));
            gpu->CopyTargetToTexture({}, onward);
        });
        EXPECT_EQ(ShowTexture(same), "rr.. ..bb");
        EXPECT_EQ(ShowTexture(part), "..bb ..bb");
        EXPECT_EQ(ShowTexture(onward), "rr.. ..bb");
        EXPECT_EQ(ShowTexture(cube, "texCUBElod(picture, float4(uv.x - 0.5, 0.5 - uv.y, 0.5, 1))", "samplerCUBE"),
                  "rr.. ..bb");
    }
    EXPECT_FALSE(gpu->CopyTargetToTexture({.source = TargetCopy::Color1}, MakeTargetTexture()));
    EXPECT_THAT(TakeWarnings(), HasSubstr("Unsupport target type 1 for default rt."));
    EXPECT_FALSE(gpu->CopyTargetToTexture({.rect = {0, 0, 17, 8}}, MakeTargetTexture()));
    EXPECT_THAT(TakeWarnings(), testing::ContainsRegex("Dx9 Error 0x88760001 in .*CopySurface.* at line [0-9]+ in "));
}

} // namespace
} // namespace kivo::device
