#include "uikit/base/Value.h"

#include "engine/common/NumberText.h"
#include "engine/common/Truncate.h"

#include <algorithm>
#include <cfloat>
#include <charconv>
#include <climits>
#include <cmath>

namespace cocos2d {

namespace {

void describe(const Value &value, size_t depth, std::string &text) {
    const bool isMap = value.getType() == Value::Type::MAP;
    if (!isMap && value.getType() != Value::Type::VECTOR) {
        text += value.asString() + "\n";
        return;
    }
    auto addLine = [&](const std::string &key, const Value &item) {
        text.append(depth + 1, '\t').append(key).append(": ");
        describe(item, depth + 1, text);
    };
    text += isMap ? "{\n" : "[\n";
    for (const auto &[key, item] : value.asValueMap()) addLine(key, item);
    for (size_t index = 0; const Value &item : value.asValueVector()) addLine(std::to_string(index++), item);
    text.append(depth, '\t').append(isMap ? "}\n" : "]\n");
}

// Returns the container that the variant points to, or an empty one if the variant holds something else.
template <class Container>
const Container &getOrEmpty(const auto &variant) {
    static const Container empty;
    const auto *pointer = std::get_if<std::shared_ptr<const Container>>(&variant);
    return pointer && *pointer ? **pointer : empty;
}

} // namespace

constinit const Value Value::Null;

Value::Value(ValueVector value) : _value(std::make_shared<const ValueVector>(std::move(value))) {}
Value::Value(ValueMap value) : _value(std::make_shared<const ValueMap>(std::move(value))) {}

bool Value::asBool() const {
    if (const auto *text = std::get_if<std::string>(&_value)) return !text->empty() && *text != "0" && *text != "false";
    return asDouble() != 0;
}

int Value::asInt() const { return kivo::common::TruncateWithin(asDouble()); }
float Value::asFloat() const { return float(std::clamp<double>(asDouble(), -FLT_MAX, FLT_MAX)); }

double Value::asDouble() const {
    double number = 0;
    if (const auto *flag = std::get_if<bool>(&_value)) number = *flag;
    if (const auto *integer = std::get_if<int>(&_value)) number = *integer;
    if (const auto *real = std::get_if<double>(&_value)) number = *real;
    if (const auto *text = std::get_if<std::string>(&_value)) kivo::common::ReadNumber(*text, number);
    return std::isnan(number) ? 0 : number;
}

std::string Value::asString() const {
    switch (getType()) {
    case Type::BOOLEAN:
        return asBool() ? "true" : "false";
    case Type::INTEGER:
        return std::to_string(asInt());
    case Type::DOUBLE: {
        char text[32];
        return {text, std::to_chars(text, std::end(text), std::get<double>(_value)).ptr};
    }
    case Type::STRING:
        return std::get<std::string>(_value);
    default:
        return {};
    }
}

const ValueVector &Value::asValueVector() const { return getOrEmpty<ValueVector>(_value); }
const ValueMap &Value::asValueMap() const { return getOrEmpty<ValueMap>(_value); }
const Value &Value::operator[](std::string_view key) const { return findValue(asValueMap(), key); }

std::string Value::getDescription() const {
    std::string text;
    describe(*this, 0, text);
    return text;
}

bool Value::operator==(const Value &other) const {
    if (getType() != other.getType()) return false;
    if (getType() == Type::VECTOR) return asValueVector() == other.asValueVector();
    if (getType() == Type::MAP) return asValueMap() == other.asValueMap();
    return _value == other._value;
}

const Value &findValue(const ValueMap &map, std::string_view key) {
    const auto found = map.find(key);
    return found == map.end() ? Value::Null : found->second;
}

} // namespace cocos2d
