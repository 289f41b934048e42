#pragma once

#include "tests/support/XmlFile.h"

#include <functional>
#include <set>

namespace kivo::tests {

// A document with one mistake, and the text that the warning about it must contain.
struct Misspelling {
    BinaryXmlNode root;
    std::string warning;
};

// Returns copies of a valid document with one mistake each: a name with a wrong letter, or a text in place of a number
// or bool. `free` has the names of elements that authors may name freely. The wrong values only work in text documents.
inline std::vector<Misspelling> GetMisspelledCopies(const BinaryXmlNode &right, const std::set<std::string> &free) {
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
            all.push_back({root, "unknown attribute " + element.name + '.' + misspell(name)});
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
                all.push_back({root, "unknown element <" + child.name + '>'});
                child.name = name;
            }
            visit(child);
        }
    };
    visit(root);
    return all;
}

} // namespace kivo::tests
