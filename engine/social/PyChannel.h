#pragma once

#include "engine/script/Visitor.h"

#include <string>
#include <vector>

namespace kivo::social {

// The publishing channel. There is only one. Its strings are those that the library returned when scripts first asked
// for the channel.
struct Channel {
    static Channel &Instance();

    std::string name, distributionChannel, sdkVersion, udid, platform;
    std::vector<std::string> priceLocaleIds{}; // currencies that it may use; empty: all
};

// The value of a `social.channel`. Destroying it logs the player out.
struct PyChannel {
    PyChannel() = default;
    PyChannel(const PyChannel &) = delete;
    ~PyChannel();
    void VisitScripts(python::Visitor &visit) {
        for (python::Ref *callback :
             {&init_sdk_callback, &leave_sdk_callback, &login_callback, &logout_callback, &order_callback,
              &is_tovel_updated_callback, &web_view_callback, &code_scanner_callback})
            visit(*callback);
    }

    Channel *channel = nullptr; // null if a script has created the object itself
    python::Ref init_sdk_callback, leave_sdk_callback, login_callback, logout_callback, order_callback,
        is_tovel_updated_callback, web_view_callback, code_scanner_callback;
};

bool AddChannelType(PyObject *module);

} // namespace kivo::social
