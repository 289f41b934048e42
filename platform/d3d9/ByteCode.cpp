#include "platform/d3d9/ByteCode.h"

#include <algorithm>

namespace platform::d3d9 {
namespace {

constexpr uint32_t kMagic = FourCC("KSH2");

uint32_t Checksum(std::string_view bytes) {
    uint32_t hash = 2166136261;
    for (const char byte : bytes) hash = (hash ^ uint8_t(byte)) * 16777619;
    return hash;
}

// --- The layout, for both directions

void Fields(auto &io, D3DXCONSTANT_DESC &c) {
    io(c.Name, c.RegisterSet, c.RegisterIndex, c.RegisterCount, c.Columns, c.Bytes, c.DefaultValue);
}
void Fields(auto &io, ShaderCode::Uniform &u) {
    io(u.name, u.number, u.columns, u.rows, u.elements, u.isPackedByColumns, u.set, u.firstRegister);
}
void Fields(auto &io, ShaderCode::Sampler &s) { io(s.name, s.kind, s.unit); }
void Fields(auto &io, D3DXSEMANTIC &a) { io(a.Usage, a.UsageIndex); }
void Fields(auto &io, ShaderCode &c) {
    io(c.stage, c.glsl, c.constants, c.uniforms, c.samplers, c.attributes, c.varyings);
}

template <class T>
concept Number = std::is_scalar_v<T>;

struct Writer {
    void operator()(auto &&...values) { (Put(values), ...); }

    void Put(Number auto value) {
        for (int shift = 0; shift < 32; shift += 8) bytes += char(uint32_t(value) >> shift);
    }
    void Put(std::string &text) {
        Put(text.size());
        bytes += text;
    }
    template <class T>
    void Put(std::vector<T> &list) {
        Put(list.size());
        for (T &entry : list) Put(entry);
    }
    template <class Record>
    requires std::is_aggregate_v<Record>
    void Put(Record &record) { Fields(*this, record); }

    std::string bytes;
};

// Reads zeros beyond the end of the data, and sets hasFailed.
struct Reader {
    void operator()(auto &...values) { (Get(values), ...); }

    std::string_view Take(size_t size) {
        hasFailed |= size > rest.size();
        const std::string_view taken = hasFailed ? std::string_view() : rest.substr(0, size);
        rest.remove_prefix(taken.size());
        return taken;
    }
    uint32_t TakeNumber() {
        uint32_t value = 0, shift = 0;
        for (const char byte : Take(4)) value |= uint32_t(uint8_t(byte)) << 8 * shift++;
        return value;
    }

    template <Number T>
    void Get(T &value) {
        value = T(TakeNumber());
    }
    void Get(std::string &text) { text = Take(TakeNumber()); }
    template <class T>
    void Get(std::vector<T> &list) {
        for (uint32_t left = TakeNumber(); left && !hasFailed; --left) Get(list.emplace_back());
    }
    template <class Record>
    requires std::is_aggregate_v<Record>
    void Get(Record &record) { Fields(*this, record); }

    std::string_view rest;
    bool hasFailed = false;
};

// --- What the device relies on

bool AreRegisters(D3DXREGISTER_SET set, uint32_t first, uint32_t count) {
    return set <= D3DXRS_SAMPLER && uint64_t(first) + count <= kRegisterCounts[set];
}

bool IsSound(const ShaderCode::Uniform &uniform) {
    using Kind = ShaderCode::Uniform::Number;
    const bool isMatrix = uniform.rows > 1;
    return uniform.number <= Kind::Bool && uniform.columns - 1 < 4 && uniform.rows - 1 < 4 &&
           (!isMatrix || (uniform.number == Kind::Float && uniform.columns > 1)) &&
           uniform.elements - 1 < kRegisterCounts[D3DXRS_FLOAT4] && uniform.set != D3DXRS_SAMPLER &&
           AreRegisters(uniform.set, uniform.firstRegister, uniform.GetRegisterCount());
}
bool IsSound(const D3DXCONSTANT_DESC &c) {
    return AreRegisters(c.RegisterSet, c.RegisterIndex, c.RegisterCount) &&
           (c.DefaultValue.empty() || c.DefaultValue.size() == c.RegisterCount * GetRegisterWidth(c.RegisterSet));
}
bool IsSound(const ShaderCode::Sampler &s) { return s.kind <= SamplerKind::Volume && s.unit < kSamplerCount; }
bool IsSound(const D3DXSEMANTIC &a) { return a.Usage < kUsageCount && a.UsageIndex < kUsageIndexCount; }

bool IsSound(const ShaderCode &code) {
    auto all = [](const auto &list) { return std::ranges::all_of(list, [](auto &entry) { return IsSound(entry); }); };
    return code.stage <= Stage::Pixel && all(code.constants) && all(code.uniforms) && all(code.samplers) &&
           all(code.attributes) && code.attributes.size() <= kMaxAttributes;
}

} // namespace

std::string SealByteCode(std::string_view fields) {
    Writer header;
    header(kMagic, Checksum(fields));
    return header.bytes.append(fields);
}

std::string WriteByteCode(const ShaderCode &code) {
    Writer writer;
    writer(ShaderCode(code));
    return SealByteCode(writer.bytes);
}

std::optional<ShaderCode> ReadByteCode(std::string_view bytes) {
    Reader reader{bytes};
    uint32_t magic = 0, checksum = 0;
    reader(magic, checksum);
    if (magic != kMagic || checksum != Checksum(reader.rest)) return std::nullopt;
    ShaderCode code;
    reader(code);
    if (reader.hasFailed || !reader.rest.empty() || !IsSound(code)) return std::nullopt;
    return code;
}

} // namespace platform::d3d9
