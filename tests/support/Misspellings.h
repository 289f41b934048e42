#pragma once

#include "tests/support/XmlFile.h"

#include <functional>
#include <set>

namespace kivo::tests {

// A document with one slip, and what a warning has to say of it.
struct Misspelling {
    BinaryXmlNode root;
    std::string told;
};

// The right document with one letter changed in each name in turn, and with a word, and with a number and a word, for
// each number or bool. `free` are elements whose names are the author's own. Words are for text documents.
inline std::vector<Misspelling> MisspellEach(const BinaryXmlNode &right, const std::set<std::string> &free) {
    std::vector<Misspelling> all;
    BinaryXmlNode root = right;
    const auto misspell = [](std::string name) {
        name.back() = name.back() == 'q' ? 'z' : 'q';
        return name;
    };
    const std::function<void(BinaryXmlNode &)> visit = [&](BinaryXmlNode &element) {
        const XmlAttributes attributes = element.attributes;
        for (const auto &[name, value] : attributes) {
            element.attributes.erase(name);
            element.attributes.emplace(misspell(name), value);
            all.push_back({root, element.name + '.' + misspell(name) + " means nothing here"});
            element.attributes = attributes;
            if (std::holds_alternative<std::string>(value)) continue;
            for (const std::string text : {"blue", "1 o'clock"}) {
                element.attributes[name] = text;
                all.push_back({root, element.name + '.' + name + " cannot be \"" + text + '"'});
            }
            element.attributes = attributes;
        }
        for (BinaryXmlNode &child : element.children) {
            if (const std::string name = child.name; !free.contains(name)) {
                child.name = misspell(name);
                all.push_back({root, '<' + child.name + "> means nothing here"});
                child.name = name;
            }
            visit(child);
        }
    };
    visit(root);
    return all;
}

} // namespace kivo::tests
