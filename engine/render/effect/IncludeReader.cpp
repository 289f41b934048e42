/*
 * Turns the names of files that an effect refers to into resource paths, reads these files, and
 * supplies the names of the vertex semantics. Locate only computes a path; whether the file can be
 * opened shows when Open gets that path. The reader and the names are created at the first request
 * and then shared by all callers.
 */
#include "engine/render/effect/IncludeReader.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/device/KivoDevice.h"
#include "engine/filesystem/PathRules.h"
#include "engine/fx/PipelineContext.h"
#include "engine/game/IResFileSystem.h"

namespace kivo::render {
namespace {

// The suffix goes before the three characters of the extension: "skin.vs" has 7, so "_gl" is
// inserted at 4. Other names stay as they are, as do all names while there is no current device.
std::string GetDeviceVariant(std::string name) {
    const device::KivoDevice *device = device::KivoDevice::Current();
    if (device && (name.ends_with(".vs") || name.ends_with(".ps")))
        name.insert(name.size() - 3, device->GetShaderSuffix());
    return name;
}

} // namespace

bool IncludeReader::Locate(const std::string &current, const std::string &name, std::string &path) {
    // An effect that is not from a file has no folder.
    const auto file = filesystem::NormalizePath(current.starts_with('<') ? std::string_view() : current);
    const auto found =
        file ? filesystem::JoinPath(filesystem::ParentPath(*file), GetDeviceVariant(name)) : std::nullopt;
    // On failure, `path` keeps its old value.
    if (found) path = *found;
    return found.has_value();
}

bool IncludeReader::Open(const std::string &path, std::string &text) {
    game::FilePtr file = common::g_interfaces.resFileSystem->Open(path);
    if (!file) return false;
    text.assign(file->GetData(), file->GetSize());
    return true;
}

const std::shared_ptr<IncludeReader> &GetIncludeReader() {
    static const auto reader = std::make_shared<IncludeReader>();
    return reader;
}

const std::shared_ptr<fx::PipelineContext> &GetVertexSemanticNames() {
    using device::Semantic;
    static const auto names = [] {
        auto context = std::make_shared<fx::PipelineContext>();
        auto add = [&](Semantic semantic, std::string name) {
            context->attributes.push_back({uint32_t(semantic), std::move(name)});
        };
        add(Semantic::Position, "position");
        add(Semantic::BlendWeight, "blendWeights");
        add(Semantic::Color0, "diffuse");
        add(Semantic::Color1, "specular");
        add(Semantic::Normal, "normal");
        add(Semantic::BlendIndices, "blendIndices");
        add(Semantic::Tangent, "tangent");
        // Relies on eight consecutive values from TexCoord0 on: set 3 is TexCoord0 + 3, with the
        // name "texcoord3".
        for (uint32_t set = 0; set < 8; ++set)
            add(Semantic(uint32_t(Semantic::TexCoord0) + set), "texcoord" + std::to_string(set));
        return context;
    }();
    return names;
}

} // namespace kivo::render
