#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <variant>
#include <vector>

namespace XmlRpc {

// The server sends this exception as a fault. It is never thrown out of the library.
struct XmlRpcException {
    std::string message;
    int code = -1;
};

// A parameter or result. Copies are deep.
//
// An invalid value takes the type as which it is first used, and is then empty or 0. Arrays grow when an element beyond
// their end is accessed. So a missing parameter reads as 0 or "". Using a value as another type throws an exception.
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
    // Reads a value, and moves `position` behind it. The result is invalid if there is no value at this position.
    XmlRpcValue(const std::string &xml, size_t &position);

    template <class... Elements>
    static XmlRpcValue arrayOf(const Elements &...elements) {
        XmlRpcValue array;
        (array.as<Array>().emplace_back(elements), ...);
        return array;
    }

    // `Kind` is bool, int, double, std::string, or one of the four types above.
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
    const XmlRpcValue &operator[](size_t index) const; // throws an exception if out of range
    XmlRpcValue &member(const std::string &name);
    bool hasMember(const std::string &name) const;
    size_t size() const;       // for texts, bytes, arrays, and structs
    void setSize(size_t size); // for arrays, which never shrink

    std::string toXml() const; // empty if invalid

private:
    std::variant<std::monostate, bool, int, double, std::string, DateTime, Bytes, Array, Struct> content_;
};

// Reads the values of a message. `xml` and `position` must outlive the reader. Never throws.
class ValueReader {
public:
    static constexpr int kMaxDepth = 64;

    ValueReader(const std::string &xml, size_t &position);
    // If no value can be read, returns an invalid one and does not change the position.
    XmlRpcValue read() { return read(1); }
    // Returns whether the message is nested too deeply, or so malformed that the same parts would be searched
    // repeatedly.
    bool hasFailed() const { return budget_ < 0; }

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
    int64_t budget_; // number of bytes that may still be searched without a result
};

} // namespace XmlRpc
