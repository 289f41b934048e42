// Reads .pipe files. Each input is also read with correct checksums, so that the fields after them are reached.

#include "engine/common/ByteWriter.h"
#include "engine/fx/Effect.h"
#include "engine/fx/Pass.h"
#include "platform/d3d9/ByteCode.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/Fuzz.h"
#include "tests/support/headless/HeadlessDevice.h"

using namespace kivo;

namespace {

// The header holds two sizes of 4 bytes and is padded to 24. The seal is the start of each
// shader's code, which is replaced below.
constexpr size_t kHeaderSize = 24, kSealSize = 8;

tests::HeadlessDevice &GetDevice() {
    // The device is made once for all inputs and is never destroyed.
    static tests::HeadlessDevice &gpu = *new tests::HeadlessDevice(1, 1, tests::HeadlessDevice::Drawing::Direct3D9);
    return gpu;
}

void Load(std::string_view file) {
    const auto pipeline = GetDevice()->LoadPipeline(file.data(), uint32_t(file.size()), nullptr);
    // A file that loads is also applied, so that its contents are used.
    if (pipeline) fx::Effect::FromPipeline(pipeline)->ApplyPass(1, 1, &*GetDevice());
}

} // namespace

// The shaders use an array, an integer, a bool and a sampler, so the seed has many kinds of fields
// to vary.
std::vector<std::string> FuzzSeeds() {
    const auto effect = GetDevice().Compile(
        {"float4x3 m[2]; int i; float4 main(float4 p : POSITION) : POSITION { return mul(p, m[i]).xyzz; }",
         "bool b; sampler2D s; float4 main(float2 uv : TEXCOORD0) : COLOR { return b * tex2D(s, uv); }"});
    GetDevice().Use(*effect);
    uint32_t size = 0;
    const std::shared_ptr<char> file = effect->GetPass(1, 1)->GetPipeline()->ToBinary(&size);
    return {{file.get(), size}};
}

void FuzzOne(std::span<const uint8_t> input) {
    const tests::CapturedLog quiet;
    const std::string_view file(reinterpret_cast<const char *>(input.data()), input.size());
    Load(file);
    if (file.size() < kHeaderSize) return;

    const std::string_view both = file.substr(kHeaderSize);
    // The first number is the size of the vertex shader. With 76 bytes after the header and a size
    // of 200, middle is 76 and the pixel shader is empty.
    const size_t middle = std::min<size_t>(common::LoadNumber<uint32_t>(input.data()), both.size());
    auto seal = [](std::string_view code) {
        // Code shorter than a seal becomes empty, where substr would otherwise throw.
        return platform::d3d9::SealByteCode(code.substr(std::min(kSealSize, code.size())));
    };
    const std::string vertex = seal(both.substr(0, middle)), pixel = seal(both.substr(middle));
    common::ByteWriter sealed;
    sealed.Write<uint32_t>(uint32_t(vertex.size()));
    sealed.Write<uint32_t>(uint32_t(pixel.size()));
    sealed.AlignTo(kHeaderSize);
    Load(sealed.Take() + vertex + pixel);
}
