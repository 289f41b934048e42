/*
 * Gives every extended technique a converted description, and pairs the loaded effect variants
 * with an own, changeable clone of their default values.
 */
#include "engine/render/extended/ExtTechnique.h"

#include "engine/framework/EncodingConverter.h"
#include "engine/render/extended/EffectVariants.h"

namespace kivo::render {

ExtTechnique::ExtTechnique(int32_t kind, const char *name, const char *description) : kind_(kind), name_(name) {
    foundation::ConvertText(description, foundation::Encoding::Utf8, foundation::Encoding::Gbk, description_);
}

// Defined here because the header only declares EffectVariants, and deleting it needs the complete
// type.
ExtTechnique::~ExtTechnique() = default;

bool ExtTechnique::LoadEffect(std::string_view effectPath, std::string_view techniqueName) {
    // A failed load leaves params_ null, so the next call starts again with new variants.
    if (params_) return true;
    variants_ = std::make_unique<EffectVariants>();
    variants_->Load(effectPath, techniqueName);
    if (const IParamTable *defaults = variants_->GetParamTable()) params_ = defaults->Clone();
    return params_ != nullptr;
}

void ExtTechnique::Release() {
    params_.reset();
    variants_.reset();
}

} // namespace kivo::render
