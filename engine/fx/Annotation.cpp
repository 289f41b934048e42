#include "engine/fx/Annotation.h"

namespace kivo::fx {

std::shared_ptr<Annotation> Annotation::Create(const std::shared_ptr<Param> *params, size_t count) {
    auto annotation = std::make_shared<Annotation>();
    annotation->params_.assign(params, params + count);
    return annotation;
}

uint32_t Annotation::Find(std::string_view name) const {
    for (uint32_t i = 0; i < params_.size(); ++i)
        if (params_[i]->GetName() == name) return i + 1;
    return 0;
}

size_t Annotation::MemorySize() const {
    size_t size = sizeof(Annotation);
    for (const auto &param : params_) size += param->GetSize();
    return size;
}

} // namespace kivo::fx
