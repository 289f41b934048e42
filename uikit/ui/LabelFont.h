#pragma once

#include <string>

namespace cocos2d {
class Label;
}

namespace cocos2d::ui {

// A widget's font. A name that is a file or an installed family makes a TrueType label; any other, and a file that is
// broken, a system-font label.
class LabelFont {
public:
    // With Label's default font.
    explicit LabelFont(float size);
    LabelFont(const std::string &name, float size) : _size(size) { setName(name); }

    void setName(const std::string &name);
    // Of a file the path under which it was found: it can be given again, wherever files are looked for by then.
    const std::string &getName() const { return _name; }
    void setSize(float size) { _size = size; }
    float getSize() const { return _size; }

    // The label keeps its outline or glow.
    void applyTo(Label &label) const;

private:
    std::string _name;
    bool _isFound = false; // there is such a file or family
    float _size;
};

} // namespace cocos2d::ui
