#pragma once

#include "engine/social/farrowsdk/Records.h"

#include <variant>
#include <vector>

// The one place where the client touches the account and payment library. Main thread, unless it says otherwise.
namespace kivo::farrowsdk {

// The first call loads the library. Without one this is an object that does nothing and answers false, 0 and "".
QzFarrowSDK::IQzFarrowSdk &GetSdk();
// For good, once the library has said so.
bool IsSdkInited();

// What wants counted texts.
int32_t GetPropInt(std::string_view key, int32_t otherwise); // 0 without a library
void SetPropInt(std::string_view key, int32_t value);
std::string GetPropStr(std::string_view key);
void SetPropStr(std::string_view key, std::string_view value);
// With its own texts.
std::unique_ptr<OrderInfo> CreateOrderInfo(std::string_view productId);
std::unique_ptr<ShareInfo> CreateShareInfo();

// An answer of the library. The desktop's gives only the first four kinds.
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

void PushEvent(SdkEvent event); // any thread
// Lets the library work, then takes all that waits, in its order.
std::vector<SdkEvent> TakeEvents();

// Gets every line of the library, on any thread.
using LogInterface = void (*)(const char *line);
void SetLogInterface(LogInterface sink);
// The client ends, though the library may go on talking: its answers and lines are dropped from now on.
void Disconnect();

} // namespace kivo::farrowsdk
