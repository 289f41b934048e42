#pragma once

#include "engine/fx/Annotation.h"

#include <cstring>
#include <optional>

// Functions that find an effect's annotations, which are in angle brackets, by name. The list may be null. An entry of
// the wrong type counts as missing.

namespace kivo::render {

inline const fx::Param *FindAnnotation(const fx::Annotation *annotations, std::string_view name) {
    const uint32_t entry = annotations ? annotations->Find(name) : 0;
    return entry ? &annotations->GetParam(entry) : nullptr;
}

inline const char *GetAnnotationText(const fx::Annotation *annotations, std::string_view name,
                                     const char *fallback = nullptr) {
    const fx::Param *entry = FindAnnotation(annotations, name);
    if (!entry || entry->GetType() != fx::ParamType::String) return fallback;
    return static_cast<const std::string *>(entry->GetData().get())->c_str();
}

// The first 32 bits of a number of any type.
inline std::optional<uint32_t> GetAnnotationWord(const fx::Annotation *annotations, std::string_view name) {
    const fx::Param *entry = FindAnnotation(annotations, name);
    if (!entry || !entry->GetSize()) return std::nullopt;
    uint32_t word = 0;
    std::memcpy(&word, entry->GetData().get(), std::min<size_t>(sizeof word, entry->GetSize()));
    return word;
}

} // namespace kivo::render
