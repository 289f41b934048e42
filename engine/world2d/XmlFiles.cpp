/*
 * Moves single XML elements between files or strings and the classes that are stored in them.
 * Reading from a file opens it, parses it, and looks for the wanted child of the root. Failures
 * are logged here and come back as an empty element, so callers test the element itself.
 */
#include "engine/world2d/XmlFiles.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/ResourceFiles.h"
#include "engine/math3d/Color.h"
#include "engine/utils/xml/Diagnostics.h"

namespace kivo::world2d {

using utils::XmlDoc;

std::optional<XmlDoc> ReadDocumentFile(const char *path) {
    game::IResFileSystem *files = common::g_interfaces.resFileSystem;
    const game::FilePtr file = files ? files->Open(path) : nullptr;
    return file ? std::optional(game::ParseXmlDocument(file.get(), path)) : std::nullopt;
}

void LogDiagnostics(const char *noun, const char *path, const XmlDoc &element) {
    // A file may contain one element of each kind.
    static constexpr std::string_view kNotNeeded[] = {".Version", ".Name",    "<Track>",
                                                      "<Color>",  "<Sprite>", "<Emiter>"};
    xml::LogDiagnostics(noun, path, element, kNotNeeded);
}

XmlDoc ReadElementOfFile(const char *path, const char *element, const char *noun) {
    const std::optional<XmlDoc> root = ReadDocumentFile(path);
    XmlDoc found = root ? root->FindChild(element) : XmlDoc();
    // An absent root means that the file could not be opened. A root without the wanted child,
    // which includes a damaged file, counts as a format error, and then the root's own diagnostics
    // are logged too.
    if (!found) {
        common::LogError("%s file %s %s failed!", noun, path, root ? "format" : "open");
        if (root) LogDiagnostics(noun, path, *root);
    }
    return found;
}

XmlDoc ReadElementOfText(const char *text) {
    XmlDoc root;
    // A fresh document is returned on failure, so nothing of a half-read text gets out.
    return root.LoadFromMemory(text) ? root : XmlDoc();
}

XmlDoc MakeElementOfFile(const char *element) { return MakeElementOfText("Kivo").AddChild(element); }

XmlDoc MakeElementOfText(const char *element) {
    XmlDoc root;
    root.CreateRoot(element);
    return root;
}

void SetColorAttribute(const XmlDoc &element, const char *attribute, math3d::Color32 color) {
    std::string text = std::to_string(color.Alpha());
    // Alpha 128, red 255, green 64, and blue 0 give "128,255,64,0". The channels are bytes, but
    // to_string writes them as numbers and not as characters.
    for (uint8_t channel : {color.Red(), color.Green(), color.Blue()}) text += ',' + std::to_string(channel);
    element->SetAttributeString("", attribute, text);
}

} // namespace kivo::world2d
