/*
 * Keeps track of what a prepared effect cache was made from and which records it has. LoadIdentity
 * reads effects, macro lists, dependencies and their recorded hashes from an XML document.
 * CheckDepends then hashes the files as they are now and decides whether the index is valid, and
 * SaveIdentity writes those current hashes out. The preload list is kept in a second document. The
 * set of record keys has a lock of its own, which does not cover the other members.
 */
#include "engine/render/cache/EffectCacheIndex.h"

#include "engine/common/ByteReader.h"
#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"
#include "engine/game/IResFileSystem.h"
#include "engine/game/ResourceFiles.h"
#include "engine/utils/xml/XmlFields.h"

namespace kivo::render {
namespace {

using common::g_interfaces;
using utils::XmlDoc;

// A missing file is logged and comes back as null, which the callers skip.
game::FilePtr OpenListedFile(const std::string &name) {
    game::FilePtr file = g_interfaces.resFileSystem->Open(name);
    if (!file) common::LogPrint(0, "Effect cache depend file %s is not found!", name.c_str());
    return file;
}

bool SaveDocument(const std::string &name, const XmlDoc &document) {
    return document->SaveFile(g_interfaces.resFileSystem->GetWritePath(name));
}

// If all resources of a game are in archives, the resource file system does not find what SaveDocument has written. So
// look in the write path as well.
XmlDoc LoadDocument(const std::string &name) {
    XmlDoc document = game::LoadXmlDocument(name);
    if (!document) document.LoadFile(g_interfaces.resFileSystem->GetWritePath(name));
    return document;
}

// Hashes and ids are stored as signed numbers.
uint32_t GetId(const XmlDoc &element, const char *attribute) { return uint32_t(xml::Int(element, attribute)); }

// Calls `action` for the named children of a section.
void ForEachEntry(const XmlDoc &document, const char *sectionName, const char *nameAttribute, auto action) {
    const XmlDoc section = document.FindChild(sectionName);
    // The count is taken once, so `action` must not add or remove children. Entries without a name
    // are passed over.
    for (int i = 0, count = section->GetChildCount(); i < count; ++i) {
        const XmlDoc entry = section.GetChild("", i);
        const std::string name = xml::String(entry, nameAttribute);
        if (!name.empty()) action(name, entry);
    }
}

// Returns the new entry so that the caller can add further attributes to it.
XmlDoc AddEntry(const XmlDoc &section, const char *nameAttribute, const std::string &name) {
    XmlDoc entry = section.AddChild("file");
    entry->SetAttributeString("", nameAttribute, name);
    return entry;
}

} // namespace

EffectCacheIndex &EffectCacheIndex::Instance() {
    static EffectCacheIndex &index = *new EffectCacheIndex; // effects that outlive the renderer still use it
    return index;
}

// Adds to what the index already holds. Loading twice without Clear in between would list the
// effects twice. If the document cannot be read, nothing changes and the result is false.
bool EffectCacheIndex::LoadIdentity(const std::string &file, std::set<std::string> &cacheNames) {
    const XmlDoc document = LoadDocument(file);
    if (!document) return false;
    ForEachEntry(document, "Effects", "Name", [&](const std::string &name, const XmlDoc &entry) {
        effects_.push_back(name);
        recordedHashes_[name] = GetId(entry, "Id");
        // Effects without macros get no entry, and GetMacroList returns an empty string for them.
        if (std::string macros = xml::String(entry, "ShaderMacro"); !macros.empty())
            macroLists_[name] = std::move(macros);
    });
    ForEachEntry(document, "Depends", "Name", [&](const std::string &name, const XmlDoc &entry) {
        depends_.push_back(name);
        // Effects and dependencies share this map, so a name in both sections keeps the hash from
        // the second.
        recordedHashes_[name] = GetId(entry, "Id");
    });
    ForEachEntry(document, "Caches", "Name", [&](const std::string &name, const XmlDoc &) { cacheNames.insert(name); });
    return true;
}

bool EffectCacheIndex::SaveIdentity(const std::string &file, std::span<const EffectKey> variants) const {
    auto writeHash = [&](const XmlDoc &entry, const std::string &name) {
        // A file that CheckDepends could not open has no current hash and is written with 0. The
        // others are stored signed: 4294967295 becomes -1, and GetId turns it back.
        const auto found = currentHashes_.find(name);
        entry->SetAttributeInt("", "Id", found == currentHashes_.end() ? 0 : int32_t(found->second));
    };
    XmlDoc document;
    document.CreateRoot("Kivo");
    const XmlDoc effects = document.AddChild("Effects");
    for (const std::string &name : effects_) {
        const XmlDoc entry = AddEntry(effects, "Name", name);
        entry->SetAttributeString("", "ShaderMacro", GetMacroList(name));
        writeHash(entry, name);
    }
    const XmlDoc depends = document.AddChild("Depends");
    for (const std::string &name : depends_) writeHash(AddEntry(depends, "Name", name), name);
    const XmlDoc caches = document.AddChild("Caches");
    // The name of a record file consists of both ids as signed numbers, so path hash 4294967295
    // with macro id 5 gives -1_5.fxo. LoadIdentity returns these names for LoadCacheRecords.
    for (const auto [fileId, macroId] : variants)
        AddEntry(caches, "Name", std::to_string(int32_t(fileId)) + '_' + std::to_string(int32_t(macroId)) + ".fxo");
    return SaveDocument(file, document);
}

// Compares the files of today with the recorded hashes. It has to follow LoadIdentity, which
// supplies the names and the hashes.
void EffectCacheIndex::CheckDepends() {
    currentHashes_.clear();
    for (const std::vector<std::string> *names : {&effects_, &depends_})
        for (const std::string &name : *names) {
            // A name can stand in both lists, and its file is read only once.
            if (currentHashes_.contains(name)) continue;
            if (const game::FilePtr file = OpenListedFile(name))
                currentHashes_[name] = common::HashBytes(file->GetData(), file->GetSize());
        }
    // One missing or changed file is enough to make the index invalid. The loop still runs to its
    // end, so that the log names each of them.
    isValid_ = true;
    for (const auto &[name, hash] : recordedHashes_) {
        const auto current = currentHashes_.find(name);
        if (current != currentHashes_.end() && current->second == hash) continue;
        isValid_ = false;
        common::LogPrint(30, "effect cache file %s changed", name.c_str());
    }
    // Preloads that belong to outdated effects are of no use.
    if (!isValid_) preloads_.clear();
}

std::string EffectCacheIndex::GetMacroList(const std::string &effect) const {
    const auto found = macroLists_.find(effect);
    return found == macroLists_.end() ? std::string() : found->second;
}

// "A,B" gives A and B. Spaces are kept, and the part after the last comma is always added, so an
// empty text gives one empty name. CreateAllEffect therefore tests for an empty list before it
// calls this.
std::vector<std::string> EffectCacheIndex::SplitMacroList(std::string_view text) {
    std::vector<std::string> names;
    for (size_t comma; (comma = text.find(',')) != text.npos; text.remove_prefix(comma + 1))
        names.emplace_back(text.substr(0, comma));
    names.emplace_back(text);
    return names;
}

bool EffectCacheIndex::LoadPreloadList(const std::string &file) {
    const XmlDoc document = LoadDocument(file);
    if (!document) return false;
    ForEachEntry(document, "Caches", "EffectName", [&](const std::string &name, const XmlDoc &entry) {
        // An entry with the same pair of ids replaces the former one, and others already in the
        // map remain.
        preloads_[{GetId(entry, "FileId"), GetId(entry, "MacroId")}] = name;
    });
    return true;
}

// Earlier entries of the preload list are kept and the loaded effects are added to them, so the
// list grows from run to run while the index is valid.
bool EffectCacheIndex::SavePreloadList(const std::string &file, const std::map<EffectKey, std::string> &loaded) {
    std::set<uint32_t> listed;
    // The keys contain only the hash of a path, so the names are hashed as well to find out which
    // loaded effects belong to this cache. Others are left out.
    for (const std::string &name : effects_) listed.insert(common::HashString(name.c_str()));
    for (const auto &[key, name] : loaded)
        if (listed.contains(key.pathHash)) preloads_[key] = name;

    XmlDoc document;
    document.CreateRoot("Kivo");
    const XmlDoc caches = document.AddChild("Caches");
    for (const auto &[key, name] : preloads_) {
        const XmlDoc entry = AddEntry(caches, "EffectName", name);
        entry->SetAttributeInt("", "FileId", int32_t(key.pathHash));
        entry->SetAttributeInt("", "MacroId", int32_t(key.macroId));
    }
    return SaveDocument(file, document);
}

// A record file contains an unused uint32, the file id, the macro id, a size, and as many bytes.
void EffectCacheIndex::LoadCacheRecords(const std::string &folder, const std::set<std::string> &names) {
    for (const std::string &name : names) {
        const std::string path = folder + '\\' + name;
        const game::FilePtr file = OpenListedFile(path);
        if (!file) continue;
        common::ByteReader reader(file->GetData(), file->GetSize());
        reader.Read<uint32_t>();
        // The braces guarantee that the reads happen from left to right. With parentheses the
        // order would be open and the two ids could be swapped.
        const EffectKey key{reader.Read<uint32_t>(), reader.Read<uint32_t>()};
        // The bytes are not kept. Reading them only proves that the file is complete: after the 16
        // bytes of the four numbers, a size of 100 requires at least 116 in total.
        reader.ReadBytes(reader.Read<uint32_t>());
        if (reader.Ok())
            AddCacheRecord(key);
        else
            common::LogError("Effect cache record %s is cut short", path.c_str());
    }
}

// Returns false when the key was already there.
bool EffectCacheIndex::AddCacheRecord(EffectKey key) {
    std::lock_guard lock(recordsLock_);
    return records_.insert(key).second;
}

void EffectCacheIndex::RemoveCacheRecord(EffectKey key) {
    std::lock_guard lock(recordsLock_);
    records_.erase(key);
}

// Only the records are cleared under the lock. Nothing else may use the other members meanwhile.
void EffectCacheIndex::Clear() {
    effects_.clear();
    depends_.clear();
    recordedHashes_.clear();
    currentHashes_.clear();
    macroLists_.clear();
    preloads_.clear();
    isValid_ = false;
    std::lock_guard lock(recordsLock_);
    records_.clear();
}

} // namespace kivo::render
