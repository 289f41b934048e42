/*
 * Keeps two tables for the whole process under one mutex: the values that each macro may take, and
 * the numbers that named constants stand for. LoadMacros parses its file without the lock and
 * hands the result to SetDefinitions, which swaps the table in under the lock. The constants are
 * not loaded with it, but read by the first GetNumber that needs them. Reset empties both, and
 * after that IsValid accepts everything until new definitions arrive.
 */
#include "engine/render/effect/ShaderMacroMgr.h"

#include "engine/common/NumberText.h"
#include "engine/game/ResourceFiles.h"
#include "engine/render/effect/ShaderMacro.h"
#include "engine/utils/xml/Diagnostics.h"
#include "engine/utils/xml/XmlFields.h"

namespace kivo::render {

ShaderMacroMgr &ShaderMacroMgr::Instance() {
    static ShaderMacroMgr &manager = *new ShaderMacroMgr;
    return manager;
}

ShaderMacroPtr ShaderMacroMgr::CreateMacroSet() { return ShaderMacroPtr(new ShaderMacro); }

void ShaderMacroMgr::Reset() {
    std::lock_guard lock(lock_);
    definitions_.clear();
    definitionsLoaded_ = false;
    constants_.reset();
}

// --- Definitions

bool ShaderMacroMgr::LoadMacros(std::string_view path) {
    const utils::XmlDoc document = game::LoadXmlDocument(path), macros = xml::FindTop(document, "Macros");
    Definitions definitions;
    for (int i = 0, count = macros->GetChildCount(); i < count; ++i) {
        const utils::XmlDoc macro = macros.GetChild({}, i);
        std::string name;
        macro->GetAttributeString({}, "MacroName", name, {});
        std::vector<std::string> values(macro->GetChildCount());
        for (size_t j = 0; j < values.size(); ++j) macro->GetChildAttributeString({}, int(j), "Value", values[j], {});
        // The first entry wins: if a macro name occurs twice in the file, the values of the second
        // one are dropped.
        definitions.emplace(std::move(name), std::move(values));
    }
    xml::LogDiagnostics("shader macros", std::string(path).c_str(), document);
    // The table is replaced only if `macros` is valid, so a failed load keeps the previous
    // definitions.
    return macros && SetDefinitions(definitions);
}

bool ShaderMacroMgr::SetDefinitions(const Definitions &definitions) {
    std::lock_guard lock(lock_);
    definitions_.clear();
    for (const auto &[name, values] : definitions) definitions_[name].insert(values.begin(), values.end());
    definitionsLoaded_ = true;
    return true;
}

bool ShaderMacroMgr::IsValid(std::string_view name, std::string_view value) const {
    // The flag is atomic because it is read before the lock is taken. An empty table that was set
    // still counts as loaded, and then no name is valid.
    if (!definitionsLoaded_) return true;
    std::lock_guard lock(lock_);
    const auto found = definitions_.find(name);
    return found != definitions_.end() && found->second.contains(value);
}

int32_t ShaderMacroMgr::GetMacroValues(std::string_view name, std::vector<std::string> &values) const {
    std::lock_guard lock(lock_);
    const auto found = definitions_.find(name);
    if (found == definitions_.end()) return -1;
    values.assign(found->second.begin(), found->second.end());
    return int32_t(values.size());
}

// --- Constants

ShaderMacroMgr::Constants ShaderMacroMgr::ReadConstants() {
    Constants constants;
    static constexpr char kPath[] = "common\\shader\\macro_const.xml";
    const utils::XmlDoc document = game::LoadXmlDocument(kPath), macros = xml::FindTop(document, "Macros");
    for (int i = 0, count = macros->GetChildCount(); i < count; ++i) {
        std::string name;
        int32_t value;
        macros->GetChildAttributeString({}, i, "Name", name, {});
        macros->GetChildAttributeInt({}, i, "Value", value, 0);
        constants.emplace(std::move(name), value);
    }
    xml::LogDiagnostics("shader macros", kPath, document);
    return constants;
}

std::optional<int32_t> ShaderMacroMgr::GetNumber(std::string_view value) {
    std::unique_lock lock(lock_);
    if (!constants_) {
        // The file is read without the lock, so that other look-ups do not wait for it. Two
        // threads may both read it at first use; the later one replaces the table, which is why
        // the search below starts only after locking again.
        lock.unlock();
        Constants constants = ReadConstants();
        lock.lock();
        constants_ = std::move(constants);
    }
    const auto found = constants_->find(value);
    return found != constants_->end() ? found->second : common::ParseNumber<int32_t>(value);
}

} // namespace kivo::render
