#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <variant>
#include <vector>

namespace XmlRpc {

// A server answers it as a fault. It never leaves the library.
struct XmlRpcException {
    std::string message;
    int code = -1;
};

// An argument or a result. It owns its content, and a copy is deep.
//
// An invalid value takes the kind that it is first used as, empty or zero, and an array grows to the index that is
// asked for: a parameter that was not sent reads as 0 or "". Using a value as another kind than it has throws.
class XmlRpcValue {
public:
    struct DateTime {
        int year, month, day, hour, minute, second;
    };
    using Bytes = std::vector<char>;
    using Array = std::vector<XmlRpcValue>;
    using Struct = std::map<std::string, XmlRpcValue>;

    XmlRpcValue() = default;
    XmlRpcValue(int number) : content_(number) {}
    XmlRpcValue(std::string text) : content_(std::move(text)) {}
    XmlRpcValue(const char *text) : content_(std::string(text ? text : "")) {}
    // Reads one, and moves the position behind it. Invalid when none stands there.
    XmlRpcValue(const std::string &xml, size_t &position);

    template <class... Elements>
    static XmlRpcValue arrayOf(const Elements &...elements) {
        XmlRpcValue array;
        (array.as<Array>().emplace_back(elements), ...);
        return array;
    }

    // Kinds are bool, int, double, std::string and the four above.
    template <class Kind>
    bool is() const {
        return std::holds_alternative<Kind>(content_);
    }
    bool valid() const { return !is<std::monostate>(); }
    template <class Kind>
    Kind &as(const char *error = "type error") {
        if (!valid()) content_.emplace<Kind>();
        if (!is<Kind>()) throw XmlRpcException{error};
        return std::get<Kind>(content_);
    }

    XmlRpcValue &operator[](size_t index);
    const XmlRpcValue &operator[](size_t index) const; // throws beyond the end
    XmlRpcValue &member(const std::string &name);
    bool hasMember(const std::string &name) const;
    size_t size() const;       // of a text, bytes, an array or a struct
    void setSize(size_t size); // of an array, which never shrinks

    std::string toXml() const; // empty for an invalid one

private:
    std::variant<std::monostate, bool, int, double, std::string, DateTime, Bytes, Array, Struct> content_;
};

// Reads the values of one message, which it borrows. Never throws.
class ValueReader {
public:
    static constexpr int kMaxDepth = 64;

    ValueReader(const std::string &xml, size_t &position);
    // Invalid, and the position stays, when none can be read.
    XmlRpcValue read() { return read(1); }
    // The message is nested too deeply, or so broken that reading it has come to search it over and over.
    bool hasGivenUp() const { return budget_ < 0; }

private:
    XmlRpcValue read(int depth);
    bool readContent(XmlRpcValue &value, int depth);
    bool readInteger(int &number);
    bool readText(std::string &text);
    bool readArray(XmlRpcValue::Array &array, int depth);
    bool readStruct(XmlRpcValue::Struct &members, int depth);
    void chargeSearch(size_t start);

    const std::string &xml_;
    size_t &position_;
    int64_t budget_; // bytes that may still be looked at in vain
};

} // namespace XmlRpc
