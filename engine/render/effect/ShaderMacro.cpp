/*
 * Holds the macros of a shader in three lists: declared ones, overrides that hide declared values,
 * and extras that only add to the text. Names and values are interned, so entries are small pairs
 * of pointers, and equal strings have equal pointers. Changes go through Put and Remove, which
 * mark the set as dirty only if something really changed. GetText and GetKey then rebuild the text
 * and its hash on the next call. ApplyToDefines passes the numeric values on to the effect
 * compiler's defines.
 */
#include "engine/render/effect/ShaderMacro.h"

#include "engine/common/Hash.h"
#include "engine/common/TextMap.h"
#include "engine/common/log/LogPrint.h"
#include "engine/fx/DefineMap.h"
#include "engine/render/effect/ShaderMacroMgr.h"

#include <algorithm>

namespace kivo::render {
namespace {

// Returns the only copy of a name, a value, or the text of a set. It never moves, and is never destroyed.
const std::string *Intern(std::string_view text) {
    static struct MacroStringPool {
        std::mutex lock;
        common::TextSet texts;
    } &pool = *new MacroStringPool;

    std::lock_guard lock(pool.lock);
    const auto found = pool.texts.find(text);
    // Callers keep this pointer without a reference count, which works because the pool removes
    // nothing.
    return found != pool.texts.end() ? &*found : &*pool.texts.emplace(text).first;
}

// A set has a dozen entries: searching it is faster than asking the pool.
template <class Entries>
auto *Find(Entries &entries, std::string_view name) {
    const auto found = std::ranges::find_if(entries, [&](const auto &entry) { return *entry.name == name; });
    return found == entries.end() ? nullptr : &*found;
}

bool IsAllowed(std::string_view name, std::string_view value, MacroSource source) {
    // Macros that the engine sets skip the check against the macro manager.
    return source == MacroSource::Engine || ShaderMacroMgr::Instance().IsValid(name, value);
}

} // namespace

const std::string ShaderMacro::kNoText;

ShaderMacroPtr ShaderMacro::Clone() const {
    auto *clone = new ShaderMacro;
    clone->declared_ = declared_;
    clone->overrides_ = overrides_;
    // Extras are not cloned, but the cached text and key contain them. So the clone may take these
    // over only if there are no extras.
    clone->dirty_ = dirty_ || !extras_.empty() || declared_.empty();
    if (!clone->dirty_) {
        clone->key_ = key_;
        clone->text_ = text_;
    }
    return ShaderMacroPtr(clone);
}

// --- Changes

void ShaderMacro::Put(Entries &entries, MacroEntry entry) {
    const auto found = std::ranges::find(entries, entry.name, &MacroEntry::name);
    // Compares pointers, not texts. This works only because both sides come from Intern, so an
    // entry must never point to any other string.
    if (found != entries.end() && found->value == entry.value) return;
    if (found == entries.end())
        entries.push_back(entry);
    else
        *found = entry;
    // A replaced entry keeps its place in the list, so the order of the text does not change.
    dirty_ = true;
}

void ShaderMacro::Remove(Entries &entries, std::string_view name) {
    if (std::erase_if(entries, [&](const MacroEntry &entry) { return *entry.name == name; })) dirty_ = true;
}

bool ShaderMacro::AddMacro(std::string_view name, std::string_view value, MacroSource source) {
    // A name that is declared already keeps its value; SetMacro is the way to change it.
    if (Find(declared_, name) || !IsAllowed(name, value, source)) return false;
    Put(declared_, {Intern(name), Intern(value)});
    return true;
}

bool ShaderMacro::SetMacro(std::string_view name, std::string_view value, MacroSource source) {
    const MacroEntry *declared = Find(declared_, name);
    if (!declared || !IsAllowed(name, value, source)) return false;
    // Compares the texts first, which saves the lock of the pool if nothing changes. An override
    // of the same name stays and still hides the new value.
    if (*declared->value != value) Put(declared_, {declared->name, Intern(value)});
    return true;
}

bool ShaderMacro::OverrideMacro(std::string_view name, std::string_view value, MacroSource source) {
    const MacroEntry *declared = Find(declared_, name);
    if (!declared || !IsAllowed(name, value, source)) return false;
    // The declared value remains below the override. An override needs a declared macro, because
    // the text replaces values only while it goes through declared_.
    Put(overrides_, {declared->name, Intern(value)});
    return true;
}

// Needs no declaration and is not checked. GetMacro does not find extras; they appear only in the
// text.
bool ShaderMacro::SetExtraMacro(std::string_view name, std::string_view value) {
    Put(extras_, {Intern(name), Intern(value)});
    return true;
}

void ShaderMacro::CopyFrom(const IShaderMacro &set) {
    const auto &other = static_cast<const ShaderMacro &>(set);
    for (const MacroEntry &entry : other.declared_)
        if (Find(declared_, *entry.name)) Put(declared_, entry);
    for (const MacroEntry &entry : other.overrides_) Put(overrides_, entry);
    for (const MacroEntry &entry : other.extras_) Put(extras_, entry);
}

void ShaderMacro::TakeValuesFrom(const ShaderMacro &other) {
    for (const MacroEntry &entry : other.declared_) {
        // The other set's overrides become plain declared values here. If it declares A as 1 and
        // overrides it with 2, this set declares A as 2. Its own overrides stay, and still win.
        const MacroEntry *replacement = Find(other.overrides_, *entry.name);
        if (Find(declared_, *entry.name)) Put(declared_, replacement ? *replacement : entry);
    }
    for (const MacroEntry &entry : other.extras_) Put(extras_, entry);
}

void ShaderMacro::MergeDeclared(const IShaderMacro &set) {
    // Adds only what is missing, so values that are declared here already win.
    for (const MacroEntry &entry : static_cast<const ShaderMacro &>(set).declared_)
        if (!Find(declared_, *entry.name)) Put(declared_, entry);
}

// --- Queries

const char *ShaderMacro::GetMacro(std::string_view name) const {
    // Overrides come first. The returned text stays valid even after the macro changes, because
    // interned strings are never destroyed.
    const MacroEntry *entry = Find(overrides_, name);
    if (!entry) entry = Find(declared_, name);
    return entry ? entry->value->c_str() : nullptr;
}

const char *ShaderMacro::NameAt(int32_t index) const {
    // A negative index counts as 0 and gives the first name. An index past the end gives null.
    const auto position = size_t(std::max(index, 0));
    return position < declared_.size() ? declared_[position].name->c_str() : nullptr;
}

const std::string &ShaderMacro::GetText() const {
    if (dirty_) Rebuild();
    return *text_;
}

uint32_t ShaderMacro::GetKey() const {
    if (dirty_) Rebuild();
    return key_;
}

void ShaderMacro::Rebuild() const {
    dirty_ = false;
    if (declared_.empty() && extras_.empty()) return;
    // Both passes below must produce the same pieces, because the second one writes into a buffer
    // that the first one measured. For A = 1 and B = 2, with A overridden by 3 and an extra C = 4,
    // the text is "(A, 3),(B, 2),(C, 4),", which is 21 characters.
    auto forEachPiece = [&](auto take) {
        auto takeEntry = [&](const MacroEntry &entry) {
            using namespace std::string_view_literals;
            take("("sv), take(*entry.name), take(", "sv), take(*entry.value), take("),"sv);
        };
        for (const MacroEntry &entry : declared_) {
            const MacroEntry *replacement = Find(overrides_, *entry.name);
            takeEntry(replacement ? *replacement : entry);
        }
        std::ranges::for_each(extras_, takeEntry);
    };
    // Computes the size first. Every material needs this when it is loaded, and a text that grows piece by piece takes
    // twice the time.
    size_t size = 0;
    forEachPiece([&](std::string_view piece) { size += piece.size(); });
    std::string text(size, '\0');
    char *end = text.data();
    forEachPiece([&](std::string_view piece) { end += piece.copy(end, piece.size()); });
    // Sets with the same text share one string. The order of declaration counts: the same macros
    // in another order give another text.
    text_ = Intern(text);
    key_ = common::HashString(text.c_str());
}

void ShaderMacro::ApplyToDefines(fx::DefineMap &defines) const {
    // Overrides come second, after the declared values that they replace. Extras are not passed
    // on.
    for (const Entries *entries : {&declared_, &overrides_})
        for (const auto &[name, value] : *entries) {
            // Skip overrides of undeclared macros, which CopyFrom may have added. They are not in the text, by which
            // compiled effects are shared.
            if (!Find(declared_, *name)) continue;
            // Only values that have a number can become defines. Others are logged and left out,
            // and the loop goes on.
            if (const std::optional<int32_t> number = ShaderMacroMgr::Instance().GetNumber(*value))
                defines.Set(*name, *number, true);
            else
                common::LogError("Macro %s const value cannot be derived! %s cannot be \"%s\"", value->c_str(),
                                 name->c_str(), value->c_str());
        }
}

} // namespace kivo::render
