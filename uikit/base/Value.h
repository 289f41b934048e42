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

// A value from a property list or the configuration. Any value can be read as any type, so code that reads files needs
// no checks: if there is no conversion, the result is 0, false or empty. Lists and maps are immutable, and copies share
// them.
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

    // A string is true unless it is empty, "0" or "false".
    bool asBool() const;
    // Truncates toward zero, and clamps to the range of the type. A string gives the number that it starts with.
    int asInt() const;
    float asFloat() const;
    double asDouble() const;
    std::string asString() const;
    const ValueVector &asValueVector() const;
    const ValueMap &asValueMap() const;
    // Looks up a key in a map. Returns Null if there is none.
    const Value &operator[](std::string_view key) const;

    // Readable text: a map as "key: value" lines in the order of its keys, with nested values indented by tabs.
    std::string getDescription() const;

    bool operator==(const Value &other) const;

private:
    // Same order as Type.
    std::variant<std::monostate, bool, int, double, std::string, std::shared_ptr<const ValueVector>,
                 std::shared_ptr<const ValueMap>>
        _value;
};

// Returns Value::Null if the key does not exist.
const Value &findValue(const ValueMap &map, std::string_view key);

} // namespace cocos2d
