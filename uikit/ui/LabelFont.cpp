#include "uikit/ui/LabelFont.h"

#include "uikit/file/FileUtils.h"
#include "uikit/label/Label.h"

namespace cocos2d::ui {

LabelFont::LabelFont(float size) : LabelFont(Label::getDefaultFont(), size) {}

void LabelFont::setName(const std::string &name) {
    FileUtils &files = *FileUtils::getInstance();
    _name = name;
    std::string found;
    // A family goes by its name, for a file may hold several.
    _path = name.empty() || !files.getFontPathByName(name, found) ? ""
            : found == name                                       ? files.fullPathForFilename(name)
                                                                  : name;
}

void LabelFont::applyTo(Label &label) const {
    TTFConfig config = label.getTTFConfig();
    config.fontFilePath = _path;
    config.fontSize = _size;
    config.outlineSize = label.getOutlineSize();
    if (!_path.empty() && label.setTTFConfig(config)) return;
    label.setSystemFontName(_name);
    label.setSystemFontSize(_size);
    label.requestSystemFontRefresh();
}

} // namespace cocos2d::ui
