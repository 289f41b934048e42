#pragma once

#include <map>
#include <memory>
#include <string>
#include <variant>
#include <vector>

namespace cocos2d {

class Value;
using ValueVector = std::vector<Value>;
using ValueMap = std::map<std::string, Value, std::less<>>;

// What a property list or the configuration holds. Any value can be read as any type, so that a reader of files needs
// no checks: what does not convert is 0, false or empty. Lists and maps are constant, and copies share them.
class Value {
public:
    enum class Type { NONE, BOOLEAN, INTEGER, DOUBLE, STRING, VECTOR, MAP };

    static const Value Null;

    Value() = default;
    explicit Value(bool value) : _value(value) {}
    explicit Value(int value) : _value(value) {}
    explicit Value(double value) : _value(value) {}
    explicit Value(const char *value) : _value(std::string(value)) {}
    explicit Value(std::string value) : _value(std::move(value)) {}
    explicit Value(ValueVector value);
    explicit Value(ValueMap value);

    Type getType() const { return Type(_value.index()); }
    bool isNull() const { return getType() == Type::NONE; }

    // A text is true unless it is empty, "0" or "false".
    bool asBool() const;
    // Cut towards zero, and held within the type. A text counts as the number that it begins with.
    int asInt() const;
    float asFloat() const;
    double asDouble() const;
    std::string asString() const;
    const ValueVector &asValueVector() const;
    const ValueMap &asValueMap() const;
    // Of a map; Null when there is no such key.
    const Value &operator[](std::string_view key) const;

    // For people: a map as "key: value" lines in the order of its keys, what is nested indented by tabs.
    std::string getDescription() const;

    bool operator==(const Value &other) const;

private:
    // In the order of Type.
    std::variant<std::monostate, bool, int, double, std::string, std::shared_ptr<const ValueVector>,
                 std::shared_ptr<const ValueMap>>
        _value;
};

// Null when there is no such key.
const Value &findValue(const ValueMap &map, std::string_view key);

} // namespace cocos2d
