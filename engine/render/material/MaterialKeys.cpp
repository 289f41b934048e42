// The keys by which draws are sorted and batched. Both follow the table's version: unchanged, they cost a comparison.
#include "engine/common/Hash.h"
#include "engine/render/material/Material.h"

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

// Unlike its address, a texture's name is the same in every run, and so is the order of the draws.
uint8_t GetSortByte(const ITexture *texture) {
    return HashToByte(texture ? common::HashString(texture->GetName()) : 0);
}

uint64_t HashTextureNames(const IParamTable &table) {
    std::string names;
    for (int32_t i = 0; i < table.GetCount(); ++i)
        if (const ITexture *texture = table.GetValue(i).GetTexture()) names += texture->GetName();
    const size_t half = names.size() / 2;
    // A low word with its top bit set would fill the high word with ones, and hide the first half of the names.
    return uint64_t(common::HashBytes(names.data(), half)) << 32 |
           common::HashBytes(names.data() + half, names.size() - half);
}

} // namespace

uint32_t Material::GetSortKey() {
    if (!table_) return 0;
    if (const uint64_t version = table_->GetVersion(); std::exchange(sortKeyVersion_, version) != version) {
        const ITexture *lightMap = table_->GetTexture(ShaderSemantic::LightMap);
        const ITexture *diffuseMap = table_->GetTexture(ShaderSemantic::DiffuseMap);
        lightMapId_ = GetIdentity(lightMap);
        diffuseMapId_ = GetIdentity(diffuseMap);
        sortKeyOfTextures_ = uint32_t(technique_->GetSortByte()) << 24 | GetSortByte(lightMap) << 16 |
                             (GetSortByte(diffuseMap) & ~1) << 8;
    }
    constexpr uint32_t uncut = 1 << 8;
    return sortKeyOfTextures_ | (mode_ == TransparentMode::AlphaTest ? states_.alphaRef : uncut);
}

MaterialKey Material::GetMaterialKey() {
    if (!table_) return {};
    const uint64_t reference = GetSortKey() & 0xff;
    if (std::exchange(materialKeyVersion_, sortKeyVersion_) != sortKeyVersion_)
        contentKey_ = HashTextureNames(*table_) ^ table_->GetHash();
    return {contentKey_, (reference << 32 | diffuseMapId_) << 24 ^ lightMapId_};
}

} // namespace kivo::render
