#pragma once

#include <initializer_list>
#include <memory>
#include <string>
#include <variant>

struct cJSON;

namespace kivo::ruvoipc {

// Each takes a null object, and then does nothing or answers 0 or "".
struct JsonDelete {
    void operator()(cJSON *object) const;
};
using Json = std::unique_ptr<cJSON, JsonDelete>;

Json JsonParse(const std::string &text);
int JsonGetInt(const Json &object, const char *key);
std::string JsonGetString(const Json &object, const char *key);

Json JsonCreateObject();
void JsonAddNumber(const Json &object, const char *key, int number);
void JsonAddString(const Json &object, const char *key, const std::string &text);
std::string JsonPrint(const Json &object); // a member to a line, set in by a tab

std::string JsonQuote(const std::string &text); // for a message that is laid out by hand

struct JsonMember {
    const char *key;
    std::variant<int, std::string> value;
};
// The printed object with a "type" and these.
std::string EventText(const char *type, std::initializer_list<JsonMember> members);

} // namespace kivo::ruvoipc
