/*
 * Maps an effect path and a variant key to file names, and reads and writes those files below one
 * cache folder. The path functions only build strings and do not touch the disk. Load and Save
 * take such a path and check that it lies inside the folder before they open anything, so a caller
 * has to pass paths that were built for the same folder.
 */
#include "engine/fx/EffectCacheSL.h"

#include "engine/common/WholeFile.h"
#include "engine/framework/Path.h"
#include "engine/fx/SharedBytes.h"

#include <cstdio>
#include <filesystem>
#include <limits>

namespace fs = std::filesystem;

namespace kivo::fx {
namespace {

std::string EffectFolder(const std::string &folder, const std::string &effect) {
    return folder + '/' + framework::ToMachinePath(effect) + '/';
}

// The path of an effect can contain "..", but cache entries must stay inside the cache folder.
bool IsInsideFolder(const std::string &path, const std::string &folder) {
    // Purely lexical, so it also works for files that do not exist yet. With the folder
    // "effect_cache", the path "effect_cache/../a.kfxo" becomes "../a.kfxo" and is rejected. The
    // result "." is the folder itself.
    fs::path relative = fs::path(path).lexically_normal().lexically_relative(fs::path(folder).lexically_normal());
    return !relative.empty() && *relative.begin() != ".." && relative != ".";
}

} // namespace

std::string GetVariantName(uint64_t key) {
    // 16 hexadecimal digits and the terminating zero. The key 42 gives "000000000000002a".
    char text[17];
    std::snprintf(text, sizeof(text), "%016llx", static_cast<unsigned long long>(key));
    return text;
}

std::string GetPassName(uint64_t key, uint32_t technique, uint32_t pass) {
    return GetVariantName(key) + '_' + std::to_string(technique) + '_' + std::to_string(pass);
}

std::shared_ptr<DefaultEffectCacheSL> DefaultEffectCacheSL::Instance() {
    static const auto instance = std::make_shared<DefaultEffectCacheSL>();
    return instance;
}

std::string DefaultEffectCacheSL::GetEffectPath(const std::string &effect, uint64_t key) {
    return EffectFolder(folder_, effect) + GetVariantName(key) + ".kfxo";
}

std::string DefaultEffectCacheSL::GetShaderPath(const std::string &effect, uint64_t key, uint32_t technique,
                                                uint32_t pass, bool pixel) {
    return EffectFolder(folder_, effect) + GetPassName(key, technique, pass) + (pixel ? ".ps" : ".vs");
}

std::string DefaultEffectCacheSL::GetPipelinePath(const std::string &effect, uint64_t key, uint32_t technique,
                                                  uint32_t pass) {
    return EffectFolder(folder_, effect) + GetPassName(key, technique, pass) + ".pipe";
}

std::shared_ptr<char> DefaultEffectCacheSL::Load(const std::string &path, uint32_t *size) {
    std::string content;
    if (!IsInsideFolder(path, folder_) || !common::ReadWholeFile(path, content)) return nullptr;
    // The size is returned in 32 bits, so a larger file would get a wrong length.
    if (content.size() > std::numeric_limits<uint32_t>::max()) return nullptr;
    return ShareBytes(std::move(content), size);
}

bool DefaultEffectCacheSL::Save(const std::string &path, const char *data, uint32_t size) {
    return IsInsideFolder(path, folder_) && common::WriteWholeFile(path, data, size);
}

void DefaultEffectCacheSL::Clear() {
    // With an error code, remove_all reports a failure there instead of throwing.
    std::error_code ignored;
    fs::remove_all(folder_, ignored);
}

} // namespace kivo::fx
