/*
 * Keeps the bones of a draw as a borrowed pointer, and answers what a pass with its own technique
 * asks about the material by reading the material on each call, so no copy here can become stale.
 */
#include "engine/render/pipeline/RenderGeometry.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/effect/ParamTable.h"
#include "engine/render/material/Material.h"
#include "engine/render/resource/TextureMgr.h"

namespace kivo::render {

bool RenderGeometry::SetSkinConst(const float *rows, uint32_t count) {
    // A rejected count leaves the previous rows in place. A count of 0 clears the pointer, even if
    // rows is not null.
    if (count > kMaxSkinRows) {
        common::LogWarning("[RenderGeometry::SetSkinConst] count:%d out of range.", int(count));
        return false;
    }
    skinRows_ = count ? rows : nullptr;
    skinRowCount_ = uint16_t(count);
    return true;
}

void RenderGeometry::Release() {
    SetSource(nullptr);
    SetRanges({});
    SetIndices({});
    SetSkinConst(nullptr, 0);
}

uint8_t RenderGeometry::GetAlphaTest() const {
    return material_ ? static_cast<Material *>(material_)->GetAlphaTest() : 0;
}

float RenderGeometry::GetAlphaReference() const {
    if (!material_) return -1;
    static_cast<Material *>(material_)->ApplyAlphaParam();
    const auto *table = static_cast<const ParamTable *>(static_cast<const Material *>(material_)->GetParamTable());
    return table ? table->GetFloatOr(ShaderSemantic::AlphaMtl, 1) : 1;
}

ITexture *RenderGeometry::GetMaterialTexture(ShaderSemantic map) const {
    const IParamTable *table = material_ ? material_->GetParamTable() : nullptr;
    ITexture *texture = table ? table->GetTexture(map) : nullptr;
    // A missing diffuse map stays null, so that the caller can choose the substitute, as
    // UpdateGeometryMaterial does.
    if (texture || map == ShaderSemantic::DiffuseMap) return texture;
    return TextureMgr::Instance().GetDefaultTexture(0, TextureKind::Normal);
}

} // namespace kivo::render
