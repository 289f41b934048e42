/*
 * Fills, copies, prints and frees the plain structs that carry orders and shares to and from the
 * library. A constructor gives each text field one reference, the setters in the header swap it
 * through AssignText, and the destructor gives back whatever the field holds by then. The two
 * field tables drive both ends, so creation and release cover the same fields.
 */
#include "engine/social/farrowsdk/Records.h"

#include <cjson/cJSON.h>

namespace kivo::farrowsdk {

using Order = QzFarrowSDK::QzOrderData;
using Share = QzFarrowSDK::QzShareData;

// Holds all reference-counted fields of an order. In a copied order, a field missing here would
// keep the library's pointer without a reference.
static constexpr QzString Order::*kOrderTexts[] = {&Order::orderId,          &Order::productId,  &Order::productName,
                                                   &Order::channelProductId, &Order::sdkOrderId, &Order::orderDesc,
                                                   &Order::orderEtc,         &Order::signature,  &Order::orderChannel,
                                                   &Order::orderCurrency,    &Order::userData};
static constexpr QzString Share::*kShareTexts[] = {&Share::type,  &Share::unused1,     &Share::title,
                                                   &Share::text,  &Share::furtherText, &Share::link,
                                                   &Share::image, &Share::unused2};

OrderInfo::OrderInfo(std::string_view productId) {
    for (const auto field : kOrderTexts) data_.*field = MakeText(field == &Order::productId ? productId : "");
    data_.productCount = 1;
}

// The plain copy first takes over the library's pointers. Each must then be replaced, as this
// object has no reference to them. MakeOwnText is used even for empty texts, because other threads
// may not touch the count of MakeText's shared block.
OrderInfo::OrderInfo(const Order &reported) : data_(reported) {
    for (const auto field : kOrderTexts) data_.*field = MakeOwnText(ReadText(reported.*field));
    if (reported.orderErrReason) data_.orderErrReason = (errorReason_ = reported.orderErrReason).c_str();
}

OrderInfo::~OrderInfo() {
    for (const auto field : kOrderTexts) ReleaseText(data_.*field);
}

bool OrderInfo::toJson(std::string &out) const {
    const std::unique_ptr<cJSON, decltype(&cJSON_Delete)> json(cJSON_CreateObject(), cJSON_Delete);
    const auto text = [&](const char *key, QzString value) {
        return cJSON_AddStringToObject(json.get(), key, ReadText(value));
    };
    const auto number = [&](const char *key, double value) { return cJSON_AddNumberToObject(json.get(), key, value); };
    // Each add returns null if it fails, also when the object itself could not be created, so one
    // pass over this array finds either failure. Braces evaluate from left to right, which fixes
    // the order of the members.
    const cJSON *const members[] = {
        text("orderId", data_.orderId),
        text("pid", data_.productId),
        number("productCount", data_.productCount),
        number("productCurrentPrice", data_.productCurrentPrice),
        cJSON_AddStringToObject(json.get(), "orderErrReason", errorReason_.c_str()),
        text("productName", data_.productName),
        text("channelProuctId", data_.channelProductId),
        number("orderStatus", data_.orderStatus),
        text("sdkOrderId", data_.sdkOrderId),
        text("orderDesc", data_.orderDesc),
        text("orderEtc", data_.orderEtc),
        text("signature", data_.signature),
        text("orderChannel", data_.orderChannel),
        text("orderCurrency", data_.orderCurrency),
        text("userData", data_.userData),
        number("orderErrCode", data_.orderErrCode),
        cJSON_AddFalseToObject(json.get(), "webPayment"),
        text("qrCodeParams", nullptr),
    };
    for (const cJSON *member : members)
        if (!member) return false;
    const std::unique_ptr<char, decltype(&cJSON_free)> printed(cJSON_Print(json.get()), cJSON_free);
    if (printed) out = printed.get();
    return bool(printed);
}

ShareInfo::ShareInfo() {
    for (const auto field : kShareTexts) data_.*field = MakeText(field == &Share::type ? "TYPE_SHARE" : "");
}

ShareInfo::~ShareInfo() {
    for (const auto field : kShareTexts) ReleaseText(data_.*field);
}

} // namespace kivo::farrowsdk
