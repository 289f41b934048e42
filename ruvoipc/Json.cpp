#include "ruvoipc/Json.h"

#include <cjson/cJSON.h>

namespace kivo::ruvoipc {

void JsonDelete::operator()(cJSON *object) const { cJSON_Delete(object); }

Json JsonParse(const std::string &text) { return Json(cJSON_Parse(text.c_str())); }

int JsonGetInt(const Json &object, const char *key) {
    const cJSON *member = cJSON_GetObjectItem(object.get(), key);
    return member ? member->valueint : 0;
}

std::string JsonGetString(const Json &object, const char *key) {
    const char *text = cJSON_GetStringValue(cJSON_GetObjectItem(object.get(), key));
    return text ? text : "";
}

Json JsonCreateObject() { return Json(cJSON_CreateObject()); }
void JsonAddNumber(const Json &object, const char *key, int number) {
    cJSON_AddNumberToObject(object.get(), key, number);
}
void JsonAddString(const Json &object, const char *key, const std::string &text) {
    cJSON_AddStringToObject(object.get(), key, text.c_str());
}

std::string JsonPrint(const Json &object) {
    const std::unique_ptr<char, void (*)(void *)> text(cJSON_Print(object.get()), cJSON_free);
    return text ? text.get() : "";
}

std::string JsonQuote(const std::string &text) { return JsonPrint(Json(cJSON_CreateString(text.c_str()))); }

std::string EventText(const char *type, std::initializer_list<JsonMember> members) {
    const Json object = JsonCreateObject();
    JsonAddString(object, "type", type);
    for (const auto &[key, value] : members) {
        if (const int *number = std::get_if<int>(&value))
            JsonAddNumber(object, key, *number);
        else
            JsonAddString(object, key, std::get<std::string>(value));
    }
    return JsonPrint(object);
}

} // namespace kivo::ruvoipc
