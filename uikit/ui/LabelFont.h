#pragma once

#include <string>

namespace cocos2d {
class Label;
}

namespace cocos2d::ui {

// The font of a widget. If the name is a file or an installed family, the label becomes a TrueType label. For any other
// name, and for a broken file, it becomes one with a system font.
class LabelFont {
public:
    // Uses Label's default font.
    explicit LabelFont(float size);
    LabelFont(const std::string &name, float size) : _size(size) { setName(name); }

    void setName(const std::string &name);
    // For a file, this is the path where it was found, so it can be passed again even if the search folders have
    // changed.
    const std::string &getName() const { return _name; }
    void setSize(float size) { _size = size; }
    float getSize() const { return _size; }

    // Keeps the label's outline or glow.
    void applyTo(Label &label) const;

private:
    std::string _name;
    bool _isFound = false; // the file or family exists
    float _size;
};

} // namespace cocos2d::ui
