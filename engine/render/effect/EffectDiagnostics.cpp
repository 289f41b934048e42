/*
 * Compares the names in a compiled effect file with the words that the engine reads, and logs the
 * ones that look like slips. CheckFile comes first and looks at the file alone; it returns the
 * numbers of the parameters for which it found no source of a value. CheckValues takes that list
 * after a material has written to the effect, and looks at what the parameters then contain. Both
 * report through Warn, which drops a text that it has logged before.
 */
#include "engine/render/effect/EffectDiagnostics.h"

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Format.h"
#include "engine/framework/Text.h"
#include "engine/fx/Effect.h"
#include "engine/render/effect/Annotations.h"
#include "engine/render/effect/Effect.h"
#include "engine/render/effect/ShaderSemantics.h"

#include <cstdarg>
#include <map>

namespace kivo::render {
namespace {

// The annotations that the engine reads. Other names are for editors, or for the game's own use.
constexpr const char *kAnnotations[] = {"Description",       "RenderTarget", "SasEffectAttr",   "SasEffectDescription",
                                        "SasSuportedMacros", "SasUiControl", "SasUiLabel",      "SasUiMax",
                                        "SasUiMin",          "SasUiSteps",   "SasUiStepsPower", "SasUiStride",
                                        "TextureFile",       "TextureType"};

// True if the texts are the same, apart from upper and lower case, and from one letter that is wrong, missing, or
// extra.
bool IsSimilar(std::string_view a, std::string_view b) {
    if (a.size() > b.size()) std::swap(a, b);
    size_t same = 0;
    while (same < a.size() && sys::ToLower(a[same]) == sys::ToLower(b[same])) ++same;
    if (same == b.size()) return true;
    // Skips the one differing letter, in both texts if they are equally long, otherwise in the
    // longer one, and requires the rest to match. "SasSupportedMacros" and "SasSuportedMacros"
    // share six letters; the longer one then skips its second p, and both leave "ortedMacros". If
    // the lengths differ by two or more, the rests cannot be equal.
    return sys::EqualsNoCase(a.substr(same + (a.size() == b.size())), b.substr(same + 1));
}

bool HasValue(const fx::Param &param) {
    const auto *bytes = static_cast<const char *>(param.GetData().get());
    // The data of a texture parameter is the resource itself, so the pointer is the answer. For
    // other types, a value whose bytes are all zero counts as not set.
    if (param.GetType() == fx::ParamType::Texture) return bytes;
    return std::any_of(bytes, bytes + param.GetSize(), [](char byte) { return byte != 0; });
}

// Needed beside HasValue, because a value of zero that the material has attached by name looks
// unset in the parameter.
bool HasAttached(const ParamTable &table, std::string_view name) {
    return std::ranges::any_of(table.GetAttached(), [&](const RuntimeParamValuePtr &value) {
        return !value->GetKey().bySemantic && value->GetKey().name == name;
    });
}

} // namespace

EffectDiagnostics &EffectDiagnostics::Instance() {
    static EffectDiagnostics &diagnostics = *new EffectDiagnostics;
    return diagnostics;
}

void EffectDiagnostics::Warn(const Effect &effect, const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string text =
        std::string("Effect ") + effect.GetName().c_str() + ": " + sys::FormatList(format, arguments);
    va_end(arguments);
    // The text contains the effect's file but not its macros, so the same message from several
    // variants is logged once. Passing it through "%s" keeps percent signs in names from being
    // read as a format.
    if (logged_.Add(text)) common::LogWarning("%s", text.c_str());
}

void EffectDiagnostics::CheckAnnotations(const Effect &effect, const std::string &owner,
                                         const fx::Annotation *annotations) {
    for (uint32_t entry = 1; annotations && entry <= annotations->GetCount(); ++entry) {
        const std::string &name = annotations->GetParam(entry).GetName();
        const auto known = std::ranges::find_if(kAnnotations, [&](const char *word) { return IsSimilar(name, word); });
        // The search above stops at the first similar word, so the exact spelling is looked up in
        // the whole list before anything is reported.
        if (known != std::end(kAnnotations) && !std::ranges::count(kAnnotations, name))
            Warn(effect, "unknown annotation %s of %s, did you mean %s?", name.c_str(), owner.c_str(), *known);
    }
}

std::vector<uint32_t> EffectDiagnostics::CheckFile(const Effect &effect) {
    const fx::Effect &file = *effect.GetFxEffect();
    for (uint32_t number = 1; number <= file.GetChildCount(); ++number)
        CheckAnnotations(effect, file.GetChild(number)->GetName(), file.GetTechniqueAnnotations(number).get());

    std::vector<uint32_t> unfed;
    std::map<ShaderSemantic, const char *> fed; // the last parameter for each semantic
    // Runs backwards, so that the last parameter with a semantic enters the map first. If
    // parameters 2 and 5 both have the semantic World, 5 is entered and 2 gets the warning.
    for (uint32_t number = file.GetParamCount(); number; --number) {
        const fx::Param &param = *file.GetParams()[number - 1];
        CheckAnnotations(effect, param.GetName(), param.GetAnnotations().get());
        const char *name = param.GetName().c_str(), *word = param.GetSemantic().c_str();
        if (!*word) continue;
        if (param.GetSemantic() == "SasGlobal") {
            if (param.GetName() != kGlobalParameter)
                Warn(effect, "parameter %s cannot have the semantic SasGlobal: only %s can", name, kGlobalParameter);
            continue;
        }
        // FindWord can return a word that is spelled differently from the one in the file. If it
        // finds none, nothing is logged here, but the parameter can still end up in the result.
        if (const char *known = ShaderSemantics::FindWord(word); known && param.GetSemantic() != known) {
            Warn(effect, "unknown semantic %s of parameter %s, did you mean %s?", word, name, known);
            continue;
        }
        const ParamItem *item = effect.GetParamTable().GetItemByName(name); // null for types that the engine cannot set
        if (item && item->semantic != ShaderSemantic::None) {
            // The flag is true if the semantic was new to the map. A repeated semantic that is not
            // the engine's is no mistake in itself, and goes on to the test for a value.
            const auto [last, isFed] = fed.emplace(item->semantic, name);
            if (isFed) continue;
            if (IsEngineSemantic(item->semantic)) {
                Warn(effect, "parameters %s and %s have the same semantic %s: only %s is set", name, last->second, word,
                     last->second);
                continue;
            }
        }
        if (!param.HasOwnValue() && !(item && item->IsVisible())) unfed.push_back(number);
    }
    return unfed;
}

void EffectDiagnostics::CheckValues(const Effect &effect, const std::vector<uint32_t> &params,
                                    const ParamTable &material) {
    for (const uint32_t number : params) {
        // The numbers from CheckFile start at 1, the array at 0.
        const fx::Param &param = *effect.GetFxEffect()->GetParams()[number - 1];
        const char *name = param.GetName().c_str();
        if (!HasValue(param) && !HasAttached(material, name))
            Warn(effect, "parameter %s with the semantic %s is never set", name, param.GetSemantic().c_str());
    }
}

} // namespace kivo::render
