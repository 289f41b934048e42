#pragma once

#include "engine/script/Visitor.h"

#include <string>
#include <vector>

namespace kivo::social {

// The publishing channel. There is one; its texts are what the library said when scripts first asked for it.
struct Channel {
    static Channel &Instance();

    std::string name, distributionChannel, sdkVersion, udid, platform;
    std::vector<std::string> priceLocaleIds{}; // the currencies that it may charge in; none: all
};

// What a `social.channel` holds. Its end signs the player out.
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

    Channel *channel = nullptr; // none in an object that a script has made itself
    python::Ref init_sdk_callback, leave_sdk_callback, login_callback, logout_callback, order_callback,
        is_tovel_updated_callback, web_view_callback, code_scanner_callback;
};

bool AddChannelType(PyObject *module);

} // namespace kivo::social
