// The keys by which draws are sorted and batched. Every draw needs the sort key, which costs only a comparison while
// the table does not change.
#include "engine/common/Hash.h"
#include "engine/render/material/Material.h"

#include <utility>

namespace kivo::render {
namespace {

// Bob Jenkins' seven-shift hash, folded.
uint8_t HashToByte(uint32_t x) {
    x -= x << 6;
    x ^= x >> 17;
    x -= x << 9;
    x ^= x << 4;
    x -= x << 3;
    x ^= x << 10;
    x ^= x >> 15;
    return uint8_t(x >> 24 ^ x >> 16 ^ x >> 8 ^ x);
}

uint32_t GetIdentity(const ITexture *texture) {
    const auto address = reinterpret_cast<uintptr_t>(texture);
    return uint32_t(address ^ address >> 32);
}

// Hashes the name, because it is the same in every run, unlike the texture's address. So the order of the draws is the
// same, too.
uint8_t GetSortByte(const ITexture *texture) {
    return HashToByte(texture ? common::HashString(texture->GetName()) : 0);
}

uint64_t HashTextureNames(const IParamTable &table) {
    std::string names;
    for (int32_t i = 0; i < table.GetCount(); ++i)
        if (const ITexture *texture = table.GetEffectiveValue(i).GetTexture()) names += texture->GetName();
    const size_t half = names.size() / 2;
    // Both hashes must be unsigned: a signed one with its top bit set would fill the high word with ones, and hide the
    // first half of the names.
    return uint64_t(common::HashBytes(names.data(), half)) << 32 |
           common::HashBytes(names.data() + half, names.size() - half);
}

} // namespace

uint32_t Material::GetSortKey() {
    if (!table_) return 0;
    if (const uint64_t version = table_->GetVersion(); std::exchange(sortKeyVersion_, version) != version) {
        const uint8_t lightMap = GetSortByte(table_->GetTexture(ShaderSemantic::LightMap));
        const uint8_t diffuseMap = GetSortByte(table_->GetTexture(ShaderSemantic::DiffuseMap));
        sortKeyOfTextures_ = uint32_t(technique_->GetSortByte()) << 24 | lightMap << 16 | (diffuseMap & ~1) << 8;
    }
    constexpr uint32_t uncut = 1 << 8;
    return sortKeyOfTextures_ | (mode_ == TransparentMode::AlphaTest ? states_.alphaRef : uncut);
}

MaterialKey Material::GetMaterialKey() {
    if (!table_) return {};
    const uint64_t reference = GetSortKey() & 0xff;
    const uint32_t diffuseMap = GetIdentity(table_->GetTexture(ShaderSemantic::DiffuseMap));
    return {HashTextureNames(*table_) ^ table_->GetHash(),
            (reference << 32 | diffuseMap) << 24 ^ GetIdentity(table_->GetTexture(ShaderSemantic::LightMap))};
}

} // namespace kivo::render
