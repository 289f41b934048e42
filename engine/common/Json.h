#pragma once

#include "engine/common/NumberText.h"

#include <cjson/cJSON.h>

#include <concepts>
#include <initializer_list>
#include <memory>
#include <string>
#include <vector>

// Helpers for cJSON: an owning pointer, functions to read documents from outside, and functions to write messages. When
// reading, names are not case-sensitive. If a value is null, missing, or has another type, the result is the default.
// Targets that include this file must link cjson.
namespace kivo::common {

struct JsonDeleter {
    void operator()(cJSON *value) const { cJSON_Delete(value); }
};
using Json = std::unique_ptr<cJSON, JsonDeleter>;

inline Json JsonParse(const std::string &text) { return Json(cJSON_Parse(text.c_str())); } // null if invalid
inline Json JsonObject() { return Json(cJSON_CreateObject()); }

// Without spaces and line breaks.
inline std::string JsonPrint(const cJSON *value) {
    const std::unique_ptr<char, decltype(&cJSON_free)> text(cJSON_PrintUnformatted(value), cJSON_free);
    return text ? text.get() : "";
}
// Returns a text in the form that it has in JSON, including its quotes.
inline std::string JsonQuote(const std::string &text) {
    return JsonPrint(Json(cJSON_CreateString(text.c_str())).get());
}

// A value in the form that it has in JSON. Does not depend on the locale.
struct JsonValue {
    JsonValue(const std::string &value) : text(JsonQuote(value)) {}
    JsonValue(const char *value) : JsonValue(std::string(value ? value : "")) {}
    JsonValue(std::integral auto number) : text(std::to_string(number)) {}
    JsonValue(double number, int decimals) : text(NumberText(number, decimals).View()) {}
    JsonValue(const std::vector<std::string> &list) : text("[") {
        for (const std::string &item : list) text += (&item == list.data() ? "" : ",") + JsonQuote(item);
        text += ']';
    }
    std::string text;
};
struct JsonLayout {
    const char *start, *colon, *comma, *end;
};
inline constexpr JsonLayout kJsonTight{"{", ":", ",", "}"}, kJsonSpaced{"{", ": ", ", ", "}"},
    kJsonLines{"{\n\t", ":\t", ",\n\t", "\n}"};

// Returns an object with these members.
inline std::string JsonWrite(std::initializer_list<std::pair<const char *, JsonValue>> members,
                             const JsonLayout &layout = kJsonTight) {
    std::string text = layout.start;
    for (const auto &member : members)
        text += (&member == members.begin() ? "" : layout.comma) + JsonQuote(member.first) + layout.colon +
                member.second.text;
    return text + layout.end;
}

inline std::string JsonGetString(const cJSON *object, const char *name, const std::string &otherwise = {}) {
    const cJSON *member = cJSON_GetObjectItem(object, name);
    return cJSON_IsString(member) ? member->valuestring : otherwise;
}
inline int JsonGetInt(const cJSON *object, const char *name, int otherwise = 0) {
    const cJSON *member = cJSON_GetObjectItem(object, name);
    return cJSON_IsNumber(member) ? member->valueint : otherwise;
}
inline double JsonGetNumber(const cJSON *object, const char *name, double otherwise = 0) {
    const cJSON *member = cJSON_GetObjectItem(object, name);
    return cJSON_IsNumber(member) ? member->valuedouble : otherwise;
}
inline int JsonGetArrayInt(const cJSON *array, int index, int otherwise = 0) {
    const cJSON *item = cJSON_GetArrayItem(array, index);
    return cJSON_IsNumber(item) ? item->valueint : otherwise;
}
inline std::string JsonGetFirstString(const cJSON *array) {
    const cJSON *item = cJSON_GetArrayItem(array, 0);
    return cJSON_IsString(item) ? item->valuestring : "";
}
// Returns all items that are strings.
inline std::vector<std::string> JsonGetStrings(const cJSON *array) {
    std::vector<std::string> texts;
    for (const cJSON *item = cJSON_IsArray(array) ? array->child : nullptr; item; item = item->next)
        if (cJSON_IsString(item)) texts.emplace_back(item->valuestring);
    return texts;
}

} // namespace kivo::common
