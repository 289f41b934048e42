// An emitter as the XML element "Emiter".
#include "engine/common/log/LogPrint.h"
#include "engine/game/IResFileSystem.h"
#include "engine/render/resource/RealTexture.h"
#include "engine/world2d/XmlFiles.h"
#include "engine/world2d/particle/Emitter2D.h"

namespace kivo::world2d {

using common::g_interfaces;
using utils::XmlDoc;

// The spelling is part of the file format. It is written when saving, and ReadDocument refuses an
// element with any other name.
static constexpr char kElement[] = "Emiter";
static constexpr size_t kMaxTextureNameLength = 259;

bool Emitter2D::ReadDocument(const XmlDoc &element, const char *path) {
    ClearParticles();
    if (xml::Name(element) != kElement) {
        common::LogError("load EMITTER with not emiter file");
        return false;
    }
    const std::string textureName = xml::String(element, "Texture");
    const EmitterSettings settings = EmitterSettings::Read(element);
    // A name that is too long is not looked up, and is then handled like a texture that could not
    // be loaded.
    const render::TexturePtr texture = textureName.size() <= kMaxTextureNameLength
                                           ? render::LoadRealTexture(textureName.c_str(), {.mipLevels = 1})
                                           : nullptr;
    if (!texture) element->Reject({}, "Texture");
    LogDiagnostics("emiter", path, element);
    // Nothing but the particles has changed up to here. The settings were read into a local
    // variable, so a missing texture leaves the emitter with its old settings and texture.
    if (!texture) {
        common::LogError("load texture error %s", textureName.c_str());
        return false;
    }
    SetTexture(*texture);
    SetSettings(settings);
    // Must follow SetSettings, because it seeds the random numbers from the new settings.
    Reset();
    return true;
}

// Used for both files and strings, so the two have the same content. An emitter without a texture
// gets no such attribute.
void Emitter2D::WriteDocument(const XmlDoc &element) const {
    element->SetAttributeString("", "Version", "0.0");
    if (texture_) {
        std::string name;
        g_interfaces.resFileSystem->MakeRelativePath(name, texture_->GetName());
        element->SetAttributeString("", "Texture", name);
    }
    settings_.Write(element);
}

bool Emitter2D::LoadFromFile(const char *path) {
    const XmlDoc element = ReadElementOfFile(path, kElement, "emiter");
    // If no element was found, ReadDocument is not called, and the emitter keeps its particles.
    return element && ReadDocument(element, path);
}

bool Emitter2D::LoadFromString(const char *text) { return ReadDocument(ReadElementOfText(text), kText); }

bool Emitter2D::SaveToFile(const char *path) const {
    const XmlDoc element = MakeElementOfFile(kElement);
    WriteDocument(element);
    return element->SaveFile(path);
}

std::string Emitter2D::SaveToString() const {
    const XmlDoc element = MakeElementOfText(kElement);
    WriteDocument(element);
    return element->GetXmlText();
}

} // namespace kivo::world2d
