/*
 * Loads XML documents through the resource file system and finds sections in them. Failures give
 * an empty document, not an error.
 */
#include "engine/render/material/XmlResource.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/game/IResFileSystem.h"

namespace kivo::render {

utils::XmlDoc LoadXmlResource(std::string_view path) {
    game::IResFileSystem *files = common::g_interfaces.resFileSystem;
    const game::FilePtr file = files ? files->Open(path) : nullptr;
    utils::XmlDoc document;
    return file && document.LoadFromMemory({file->GetData(), file->GetSize()}) ? std::move(document) : utils::XmlDoc();
}

utils::XmlDoc FindSection(const utils::XmlDoc &root, std::string_view name) {
    // A child has priority. Otherwise the root itself may be the section, for files that contain
    // nothing else.
    if (utils::XmlDoc child = root.FindChild(name)) return child;
    char rootName[260];
    root->GetName(rootName, {});
    return rootName == name ? root : utils::XmlDoc();
}

} // namespace kivo::render
