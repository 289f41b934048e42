#include "engine/world/sfx/SfxFileData.h"

#include "engine/game/ResourceFiles.h"
#include "engine/utils/xml/Diagnostics.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/sfx/SfxDataMgr.h"
#include "engine/world/sfx/SfxFileChain.h"
#include "engine/world/sfx/data/SfxBaseData.h"

namespace kivo::world {

SfxFileData::SfxFileData() : SharedObject(ResType::Sfx) {}
SfxFileData::~SfxFileData() = default;

int32_t SfxFileData::Load() {
    const char *path = GetName().c_str();
    const common::TraceLogScope trace("Loading sfx file: %s", path);
    const SfxFileChain link(SfxFileChain::kLoading, path);
    game::IResFileSystem &files = *common::g_interfaces.resFileSystem;

    game::FilePtr file = files.Open(path);
    if (!file) {
        common::LogError("Sfx file %s is not found!", path);
        isPlaceholder_ = true;
        file = files.Open(SfxDataMgr::Instance().GetReplacement());
    }
    const utils::XmlDoc document = game::ParseXmlDocument(file.get(), path);
    if (!document) return -1;

    const std::string companion = std::string(path) + "music";
    const utils::XmlDoc music = files.Exists(companion) ? game::LoadXmlDocument(companion) : utils::XmlDoc();
    root_ = FxGroupData::LoadFile(document, music);
    xml::LogDiagnostics("Sfx file", path, document);
    // The companion's root element is ignored, so only its children are checked.
    xml::ForEachChild(music, {},
                      [&](const utils::XmlDoc &record) { xml::LogDiagnostics("Sfx file", companion.c_str(), record); });
    return 0;
}

void SfxFileData::ReleaseData() { root_.reset(); }

void SfxFileData::Release() {
    if (Count(-1) < 0) common::LogError("invalid ref count on %s", GetName().c_str());
}

} // namespace kivo::world
