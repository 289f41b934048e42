#include "uikit/file/PropertyList.h"

#include "engine/framework/Text.h"
#include "uikit/base/Log.h"

#include <charconv>
#include <cmath>
#include <cstring>
#include <pugixml.hpp>

namespace cocos2d {

namespace {

pugi::xml_node skipToElement(pugi::xml_node node) {
    while (node && node.type() != pugi::node_element) node = node.next_sibling();
    return node;
}
pugi::xml_node firstElement(pugi::xml_node parent) { return skipToElement(parent.first_child()); }
pugi::xml_node nextElement(pugi::xml_node node) { return skipToElement(node.next_sibling()); }

// Comments and CDATA sections divide a text into several nodes.
std::string getText(pugi::xml_node element) {
    std::string text;
    for (pugi::xml_node piece : element.children()) text += piece.value();
    return text;
}

// After the first error, nothing more is read.
class Reader {
public:
    const std::string &getFault() const { return _fault; } // empty if there was no error

    Value read(pugi::xml_node element, int depth) {
        const std::string_view tag = element.name();
        if (tag == "dict" || tag == "array") {
            if (depth >= kMaxPropertyListDepth) return fail("nested too deeply");
            return tag == "dict" ? readMap(element, depth + 1) : readVector(element, depth + 1);
        }
        if (tag == "string" || tag == "data" || tag == "date") return Value(getText(element));
        if (tag == "real") return readNumber(element);
        if (tag == "integer") return readInteger(element);
        if (tag == "true" || tag == "false") return Value(tag == "true");
        return fail("a value is missing or has an unknown type");
    }

private:
    Value fail(std::string fault) {
        _fault = std::move(fault);
        return {};
    }

    Value readMap(pugi::xml_node element, int depth) {
        ValueMap map;
        for (auto key = firstElement(element); key && _fault.empty(); key = nextElement(nextElement(key))) {
            if (std::strcmp(key.name(), "key") != 0) return fail("a value has no key");
            map[getText(key)] = read(nextElement(key), depth);
        }
        return Value(std::move(map));
    }

    Value readVector(pugi::xml_node element, int depth) {
        ValueVector vector;
        for (auto item = firstElement(element); item && _fault.empty(); item = nextElement(item))
            vector.push_back(read(item, depth));
        return Value(std::move(vector));
    }

    // Editors write 0 as an empty number.
    Value readNumber(pugi::xml_node element) {
        const std::string text = kivo::sys::TrimCopy(getText(element));
        const char *const begin = text.c_str() + text.starts_with('+'), *const end = text.c_str() + text.size();
        double number = 0;
        const auto [rest, error] = std::from_chars(begin, end, number);
        if (!text.empty() && (error != std::errc() || rest != end || !std::isfinite(number)))
            return fail("\"" + text + "\" is not a number");
        return Value(number);
    }

    // A number that does not fit into an int, such as a time in milliseconds, becomes a real.
    Value readInteger(pugi::xml_node element) {
        const Value number = readNumber(element);
        return number.asInt() == std::trunc(number.asDouble()) ? Value(number.asInt()) : number;
    }

    std::string _fault;
};

} // namespace

Value parsePropertyList(std::string_view text, const std::string &name) {
    pugi::xml_document document;
    const pugi::xml_parse_result parsed =
        document.load_buffer(text.data(), text.size(), pugi::parse_default | pugi::parse_ws_pcdata_single);
    std::string fault = parsed.description();
    if (parsed) {
        const pugi::xml_node list = document.child("plist");
        Reader reader;
        Value value = reader.read(firstElement(list ? list : document.root()), 0);
        fault = reader.getFault();
        if (fault.empty()) return value;
    }
    logWithLevel(kLogError, "cocos2d: Cannot read the property list %s: %s", name.c_str(), fault.c_str());
    return {};
}

} // namespace cocos2d
