#include "ruvoipc/xmlrpc/Tags.h"

#include <algorithm>

namespace XmlRpc {

namespace {

struct Entity {
    char character;
    std::string_view text;
};
constexpr Entity kEntities[] = {{'<', "&lt;"}, {'>', "&gt;"}, {'&', "&amp;"}, {'\'', "&apos;"}, {'"', "&quot;"}};

size_t SkipBlanks(std::string_view xml, size_t position) {
    return std::min(xml.find_first_not_of(" \t\n\v\f\r", position), xml.size());
}

} // namespace

bool findTag(std::string_view tag, std::string_view xml, size_t &position) {
    const size_t found = xml.find(tag, position);
    if (found != xml.npos) position = found + tag.size();
    return found != xml.npos;
}

bool nextTagIs(std::string_view tag, std::string_view xml, size_t &position) {
    const size_t start = SkipBlanks(xml, position);
    if (!xml.substr(start).starts_with(tag)) return false;
    position = start + tag.size();
    return true;
}

std::string_view parseTag(std::string_view tag, std::string_view xml, size_t &position) {
    const std::string closing = "</" + std::string(tag.substr(1));
    size_t start = position;
    if (!findTag(tag, xml, start)) return {};
    size_t end = start;
    if (!findTag(closing, xml, end)) return {};
    position = end;
    return xml.substr(start, end - closing.size() - start);
}

std::string_view nextTag(std::string_view xml, size_t &position) {
    const size_t start = SkipBlanks(xml, position);
    if (!xml.substr(start).starts_with('<')) return {};
    position = std::min(xml.find('>', start), xml.size() - 1) + 1;
    return xml.substr(start, position - start);
}

std::string encodeEntities(std::string_view text) {
    std::string xml;
    for (const char &character : text) {
        const Entity *entity = std::ranges::find(kEntities, character, &Entity::character);
        xml += entity == std::end(kEntities) ? std::string_view(&character, 1) : entity->text;
    }
    return xml;
}

std::string decodeEntities(std::string_view xml) {
    std::string text;
    while (!xml.empty()) {
        const Entity *entity =
            std::ranges::find_if(kEntities, [&](const Entity &each) { return xml.starts_with(each.text); });
        const bool isEntity = entity != std::end(kEntities);
        text += isEntity ? entity->character : xml.front();
        xml.remove_prefix(isEntity ? entity->text.size() : 1);
    }
    return text;
}

} // namespace XmlRpc
