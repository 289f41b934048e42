#pragma once

#include <string_view>

namespace kivo::utils {

// Follows a path of child names, joined by '/', from an element. `findChild(element, name)` returns the first child
// with that name, or `none`. An empty path returns the element itself. If a name in the path is empty, the result is
// `none`.
template <class Element, class FindChild>
Element FollowXmlPath(Element element, std::string_view path, Element none, FindChild findChild) {
    if (path.empty()) return element;
    while (element != none) {
        const size_t end = path.find('/');
        const std::string_view name = path.substr(0, end);
        element = name.empty() ? none : findChild(element, name);
        if (end == path.npos) break;
        path.remove_prefix(end + 1);
    }
    return element;
}

} // namespace kivo::utils
