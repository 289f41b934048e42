/*
 * Holds what is known about a technique apart from its passes: its names, macros, description and
 * attributes. The constructor sets the identity from the request, and Describe later adds what the
 * annotations of the effect say. TechniqueMgr finds a technique by its key text and the address of
 * its macro text, so neither changes after construction.
 */
#include "engine/render/effect/Technique.h"

#include "engine/common/Hash.h"
#include "engine/render/effect/Annotations.h"
#include "engine/render/effect/ShaderMacro.h"
#include "engine/render/effect/ShaderMacroMgr.h"
#include "engine/render/effect/TechniqueMgr.h"

#include <algorithm>

namespace kivo::render {
namespace {

constexpr size_t kMaxTextLength = 255; // of name and description

std::atomic<int32_t> g_nextSerial = 0;

// Takes the next word from the text; empty when there is none.
std::string_view TakeWord(std::string_view &text) {
    // With only spaces left, the search gives npos, and the minimum limits the removal to the
    // length of the text.
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    const std::string_view word = text.substr(0, text.find(' '));
    text.remove_prefix(word.size());
    return word;
}

} // namespace

// The text "a b c d;" gives one record with these four words, and further words before the ';' are
// ignored. Empty text is valid and gives no records, but text after the last ';' is an error.
bool ParseSupportedMacros(std::string_view text, std::vector<SupportedMacro> &records) {
    records.clear();
    while (!text.empty()) {
        const size_t end = text.find(';');
        if (end == text.npos) return false;
        std::string_view words = text.substr(0, end);
        SupportedMacro record;
        for (std::string *field : {&record.label, &record.name, &record.control, &record.defaultValue})
            *field = TakeWord(words);
        // Words are taken from left to right, so if the fourth is present, the other three are
        // too.
        if (record.defaultValue.empty()) return false;
        records.push_back(std::move(record));
        text.remove_prefix(end + 1);
    }
    return true;
}

// effectPath_ is cut from keyText_, so keyText_ must stay declared before it. macroText_ is a
// reference, not a copy, and must outlive the macro set of the request.
Technique::Technique(const Identity &identity)
    : SharedObject(ResType::Unknown), serial_(g_nextSerial++),
      macroKey_(identity.macros ? identity.macros->GetKey() : 0),
      macroText_(identity.macros ? identity.macros->GetText() : ShaderMacro::kNoText), keyText_(identity.keyText),
      requestedName_(identity.requestedName), effectPath_(keyText_.substr(0, keyText_.find("::"))),
      macroSet_(ShaderMacroMgr::CreateMacroSet()) {
    SetName(keyText_.c_str());
    SetNameKey(common::HashString(keyText_.c_str()));
}

Technique::~Technique() = default;

// Only the last reference takes the way through the manager and its lock.
void Technique::Release() {
    if (!DecRefUnlessLast()) TechniqueMgr::Instance().ReleaseTechnique(*this);
}

void Technique::Describe(const fx::Annotation *global, const fx::Annotation *own, const IShaderMacro *macros) {
    if (const char *text = GetAnnotationText(global, "SasEffectDescription")) description_ = std::string(text) + "    ";
    description_ += GetAnnotationText(own, "Description", "");
    description_.resize(std::min(description_.size(), kMaxTextLength));
    ReadAttributes(GetAnnotationText(global, "SasEffectAttr", ""));

    supportedMacroText_ = GetAnnotationText(global, "SasSuportedMacros", "");
    // The macros must be declared first, because TakeValuesFrom copies values only for macros that
    // both sets declare. If the text is malformed, none is declared, although the records before
    // the error stay in supportedMacros_.
    if (ParseSupportedMacros(supportedMacroText_, supportedMacros_))
        for (const SupportedMacro &macro : supportedMacros_) macroSet_->AddMacro(macro.name, macro.defaultValue);
    // All users with these values share the technique, so it must not have the overrides of the first one.
    if (macros) static_cast<ShaderMacro &>(*macroSet_).TakeValuesFrom(static_cast<const ShaderMacro &>(*macros));
    macroSet_->GetKey(); // computes the key now, because threads share the set from here on
}

// "KEY=VALUE;KEY=VALUE;"
void Technique::ReadAttributes(std::string_view text) {
    // The text "A=1;B;C=2;" gives A and C: for B, the next '=' lies behind its ';', so it is
    // skipped. Anything after the last ';' is ignored.
    for (size_t end; (end = text.find(';')) != text.npos; text.remove_prefix(end + 1))
        if (const size_t equals = text.find('='); equals < end)
            attributes_.emplace_back(text.substr(0, equals), text.substr(equals + 1, end - equals - 1));
}

uint32_t Technique::GetKeyHash() const { return common::HashString(requestedName_.c_str()); }

void Technique::SetName(const char *name) {
    displayName_ = std::string_view(name ? name : "").substr(0, kMaxTextLength);
}

const SupportedMacro *Technique::GetSupportedMacro(uint32_t index) const {
    return index < supportedMacros_.size() ? &supportedMacros_[index] : nullptr;
}

const SupportedMacro *Technique::FindSupportedMacro(std::string_view name) const {
    const auto found = std::ranges::find(supportedMacros_, name, &SupportedMacro::name);
    return found == supportedMacros_.end() ? nullptr : &*found;
}

const char *Technique::GetAttribute(std::string_view key) const {
    // If a key occurs twice, the first one counts.
    for (const auto &[name, value] : attributes_)
        if (name == key) return value.c_str();
    return nullptr;
}

} // namespace kivo::render
