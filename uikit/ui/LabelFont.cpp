#include "uikit/ui/LabelFont.h"

#include "uikit/file/FileUtils.h"
#include "uikit/label/Label.h"

namespace cocos2d::ui {

LabelFont::LabelFont(float size) : LabelFont(Label::getDefaultFont(), size) {}

void LabelFont::setName(const std::string &name) {
    FileUtils &files = *FileUtils::getInstance();
    std::string found;
    _isFound = !name.empty() && files.getFontPathByName(name, found);
    // A family keeps its name, because a file may contain several.
    _name = _isFound && found == name ? files.fullPathForFilename(name) : name;
}

void LabelFont::applyTo(Label &label) const {
    TTFConfig config = label.getTTFConfig();
    config.fontFilePath = _name;
    config.fontSize = _size;
    config.outlineSize = label.getOutlineSize();
    if (_isFound && label.setTTFConfig(config)) return;
    label.setSystemFontName(_name);
    label.setSystemFontSize(_size);
    label.requestSystemFontRefresh();
}

} // namespace cocos2d::ui
