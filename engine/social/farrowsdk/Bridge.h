#pragma once

#include "engine/social/farrowsdk/Records.h"

#include <variant>
#include <vector>

// All access of the client to the account and payment library. Main thread only, unless noted otherwise.
namespace kivo::farrowsdk {

// The first call loads the library. If there is none, returns an object whose functions do nothing, and return false, 0
// and "".
QzFarrowSDK::IQzFarrowSdk &GetSdk();
// Whether the library has reported that it is initialized. Never changes back to false.
bool IsSdkInited();

// The library's functions that use reference-counted strings.
int32_t GetPropInt(std::string_view key, int32_t otherwise); // 0 without a library
void SetPropInt(std::string_view key, int32_t value);
std::string GetPropStr(std::string_view key);
void SetPropStr(std::string_view key, std::string_view value);
// Create records with their own strings.
std::unique_ptr<OrderInfo> CreateOrderInfo(std::string_view productId);
std::unique_ptr<ShareInfo> CreateShareInfo();

// A result from the library. The desktop's library only sends the first four kinds.
struct SdkEvent {
    enum Kind : uint32_t { Init, Login, Logout, Order, WebView = 8, CodeScanner, TovelUpdated = 13, Share = 18 };
    struct ShareResult {
        std::string platform;
        bool succeeded;
        std::string error;
    };
    using Payload = std::variant<int32_t, std::shared_ptr<OrderInfo>, std::pair<std::string, std::string>,
                                 std::pair<int32_t, std::string>, bool, ShareResult>;

    Kind kind;
    Payload payload;
};

void PushEvent(SdkEvent event); // thread-safe
// Updates the library, and then returns all waiting events in their order.
std::vector<SdkEvent> TakeEvents();

// Gets every log line of the library, on any thread.
using LogInterface = void (*)(const char *line);
void SetLogInterface(LogInterface sink);
// Call when the client ends. The library may continue to send results and log lines, which are then dropped.
void Disconnect();

} // namespace kivo::farrowsdk
