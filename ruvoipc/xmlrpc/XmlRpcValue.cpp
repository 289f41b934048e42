#include "ruvoipc/xmlrpc/XmlRpcValue.h"

#include "engine/common/ByteText.h"
#include "engine/common/NumberText.h"
#include "ruvoipc/xmlrpc/Tags.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <utility>

namespace XmlRpc {

namespace {

constexpr char kNoArray[] = "type error: expected an array";

std::string Tagged(const std::string &name, const std::string &content) {
    return "<" + name + ">" + content + "</" + name + ">";
}

struct ContentWriter {
    std::string operator()(std::monostate) const { return {}; }
    std::string operator()(bool truth) const { return Tagged("boolean", truth ? "1" : "0"); }
    std::string operator()(int number) const { return Tagged("int", std::to_string(number)); }
    std::string operator()(double number) const {
        return Tagged("double", std::string(kivo::common::NumberText(number, 6).View()));
    }
    std::string operator()(const std::string &text) const { return encodeEntities(text); }

    std::string operator()(const XmlRpcValue::DateTime &time) const {
        char text[80];
        std::snprintf(text, sizeof text, "%4d%02d%02dT%02d:%02d:%02d", time.year, time.month, time.day, time.hour,
                      time.minute, time.second);
        return Tagged("dateTime.iso8601", text);
    }

    std::string operator()(const XmlRpcValue::Bytes &bytes) const {
        constexpr size_t kLine = 72;
        const std::string text = kivo::common::EncodeBase64({bytes.data(), bytes.size()});
        std::string lines;
        for (size_t at = 0; at < text.size(); at += kLine)
            lines.append(text, at, kLine).append(at + kLine <= text.size() ? "\n" : "");
        return Tagged("base64", lines);
    }

    std::string operator()(const XmlRpcValue::Array &array) const {
        std::string elements;
        for (const XmlRpcValue &element : array) elements += element.toXml();
        return Tagged("array", Tagged("data", elements));
    }

    std::string operator()(const XmlRpcValue::Struct &members) const {
        std::string text;
        for (const auto &[name, value] : members)
            text += Tagged("member", Tagged("name", encodeEntities(name)) + value.toXml());
        return Tagged("struct", text);
    }
};

} // namespace

XmlRpcValue::XmlRpcValue(const std::string &xml, size_t &position) : XmlRpcValue(ValueReader(xml, position).read()) {}

XmlRpcValue &XmlRpcValue::operator[](size_t index) {
    setSize(index + 1);
    return as<Array>()[index];
}

const XmlRpcValue &XmlRpcValue::operator[](size_t index) const {
    if (!is<Array>()) throw XmlRpcException{kNoArray};
    if (index >= size()) throw XmlRpcException{"range error: array index too large"};
    return std::get<Array>(content_)[index];
}

XmlRpcValue &XmlRpcValue::member(const std::string &name) { return as<Struct>("type error: expected a struct")[name]; }
bool XmlRpcValue::hasMember(const std::string &name) const {
    return is<Struct>() && std::get<Struct>(content_).contains(name);
}

size_t XmlRpcValue::size() const {
    const auto sizeOf = [](const auto &content) -> size_t {
        if constexpr (requires { content.size(); }) return content.size();
        throw XmlRpcException{"type error"};
    };
    return std::visit(sizeOf, content_);
}

void XmlRpcValue::setSize(size_t size) {
    if (Array &array = as<Array>(kNoArray); array.size() < size) array.resize(size);
}

std::string XmlRpcValue::toXml() const { return valid() ? Tagged("value", std::visit(ContentWriter(), content_)) : ""; }

ValueReader::ValueReader(const std::string &xml, size_t &position)
    : xml_(xml), position_(position), budget_(8 * int64_t(xml.size()) + 65536) {}

// If a search has not moved the position, it has searched everything up to the end.
void ValueReader::chargeSearch(size_t start) {
    if (position_ == start) budget_ -= int64_t(xml_.size() - start);
}

XmlRpcValue ValueReader::read(int depth) {
    const size_t start = position_;
    if (hasFailed() || !nextTagIs("<value>", xml_, position_)) return {};
    if (depth > kMaxDepth) budget_ = -1;
    XmlRpcValue value;
    if (hasFailed() || !readContent(value, depth) || hasFailed()) {
        budget_ -= int64_t(std::exchange(position_, start) - start);
        return {};
    }
    const size_t end = position_;
    findTag("</value>", xml_, position_);
    chargeSearch(end);
    return value;
}

bool ValueReader::readContent(XmlRpcValue &value, int depth) {
    const size_t start = position_;
    const std::string_view tag = nextTag(xml_, position_);
    if (tag == "<i4>" || tag == "<int>") return readInteger(value.as<int>());
    if (tag == "<array>") return readArray(value.as<XmlRpcValue::Array>(), depth);
    if (tag == "<struct>") return readStruct(value.as<XmlRpcValue::Struct>(), depth);
    if (tag == "<boolean>") {
        int number;
        if (!readInteger(number) || (number != 0 && number != 1)) return false;
        value.as<bool>() = number;
        return true;
    }
    if (tag == "<double>") {
        const size_t start = std::min(xml_.find_first_not_of(" \t\r\n+", position_), xml_.size());
        const auto [end, error] = std::from_chars(&xml_[start], xml_.data() + xml_.size(), value.as<double>());
        position_ = size_t(end - xml_.data());
        return error != std::errc::invalid_argument;
    }

    if (tag == "</value>") position_ = start;
    const bool isText = tag.empty() || tag == "<string>" || tag == "</value>";
    std::string text;
    if ((!isText && tag != "<base64>" && tag != "<dateTime.iso8601>") || !readText(text)) return false;
    if (isText) {
        value = decodeEntities(text);
    } else if (tag == "<base64>") {
        const std::string bytes = kivo::common::DecodeBase64(text);
        value.as<XmlRpcValue::Bytes>().assign(bytes.begin(), bytes.end());
    } else {
        auto &[year, month, day, hour, minute, second] = value.as<XmlRpcValue::DateTime>();
        return std::sscanf(text.c_str(), "%4d%2d%2dT%2d:%2d:%2d", &year, &month, &day, &hour, &minute, &second) == 6;
    }
    return true;
}

bool ValueReader::readInteger(int &number) {
    char *end;
    number = int(std::clamp<long long>(std::strtoll(&xml_[position_], &end, 10), INT_MIN, INT_MAX));
    return std::exchange(position_, size_t(end - xml_.data())) != size_t(end - xml_.data());
}

bool ValueReader::readText(std::string &text) {
    const size_t end = xml_.find('<', position_);
    if (end == xml_.npos) return false;
    text = xml_.substr(position_, end - position_);
    position_ = end;
    return true;
}

bool ValueReader::readArray(XmlRpcValue::Array &array, int depth) {
    if (!nextTagIs("<data>", xml_, position_)) return false;
    for (XmlRpcValue element; (element = read(depth + 1)).valid();) array.push_back(std::move(element));
    nextTagIs("</data>", xml_, position_);
    return true;
}

bool ValueReader::readStruct(XmlRpcValue::Struct &members, int depth) {
    while (nextTagIs("<member>", xml_, position_)) {
        const size_t start = position_;
        const std::string_view name = parseTag("<name>", xml_, position_);
        chargeSearch(start);
        XmlRpcValue value = read(depth + 1);
        if (!value.valid()) return false;
        members.emplace(decodeEntities(name), std::move(value));
        nextTagIs("</member>", xml_, position_);
    }
    return true;
}

} // namespace XmlRpc
