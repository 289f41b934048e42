/*
 * Builds the script module `social` and carries the library's results back to scripts. get_channel
 * creates the channel object on first use, and scripts put their callbacks on it.
 * DispatchSdkEvents then takes the queued events, finds the callback for each kind, converts the
 * payload to arguments and calls it. The channel object and the share callback are held in two
 * static references, which ReleaseScriptObjects gives up.
 */
#include "engine/social/SocialModule.h"

#include "engine/common/log/LogPrint.h"
#include "engine/script/Containers.h"
#include "engine/script/Errors.h"
#include "engine/script/Module.h"
#include "engine/script/PyCallback.h"
#include "engine/social/PyChannel.h"
#include "engine/social/Sharing.h"
#include "engine/social/farrowsdk/Bridge.h"

namespace kivo::social {

using namespace python;
using farrowsdk::SdkEvent;

namespace {

// Static references to script objects. They must be released while the interpreter still exists,
// which is what ReleaseScriptObjects is for.
Ref s_channel, s_shareCallback;

Ref GetChannel(Arguments) {
    if (!s_channel) {
        s_channel = Instance<PyChannel>::New();
        // This pointer is what sets the object apart from one that a script creates itself: New
        // leaves it null, and methods would raise "Invalid Channel". Channel::Instance() also
        // loads the library if nothing has done so yet.
        Instance<PyChannel>::Of(s_channel.Get()).channel = &Channel::Instance();
    }
    return s_channel;
}

void Share(Arguments arguments) {
    int platform, cycle;
    const char *title, *message, *link, *image;
    // The types of the variables must match the format letter by letter. "z" accepts None and then
    // stores null, while "s" refuses it, so only image needs the null test below.
    arguments.Parse("issszi", &platform, &title, &message, &link, &image, &cycle);
    // The number is converted without a range check; ShareToFriend ignores a value that is not in
    // its table. The string views point into the script's strings, which live until the call ends.
    ShareToFriend({SharePlatform(platform), title, message, link, image ? image : "", cycle != 0});
}

// Unlike the callback attributes of the channel, a value that is not callable keeps the previous
// callback and returns False. Only None removes it.
bool SetShareCallback(PyObject *callback) {
    if (callback != Py_None && !PyCallable_Check(callback)) return false;
    s_shareCallback = Ref::Share(callback == Py_None ? nullptr : callback);
    return true;
}

// The desktop's library does not know the platforms' applications, and does not need keys for them.
constexpr PyMethodDef kFunctions[] = {
    Function<GetChannel>("get_channel", "get_channel() -> channel\n"
                                        "Returns the publishing channel. There is only one."),
    Function<Share>(
        "qzsdk_share_to_friend",
        "qzsdk_share_to_friend(sns_platform, title, message, link, img_path, cycle)\n"
        "Shares a text, a link, and an image file through the channel. The platform is a SOCIAL_ constant, but not "
        "SOCIAL_UNKNOWN. img_path can be None. On the desktop, the channel does not learn the platform or cycle."),
    Function<[](int) { return false; }>("qzsdk_has_share_app", "qzsdk_has_share_app(platform) -> bool\n"
                                                               "Returns False on the desktop."),
    Function<SetShareCallback>("qzsdk_set_share_callback",
                               "qzsdk_set_share_callback(callback(pf, res, err)) -> bool\n"
                               "Sets a function for the results of sharing, or None. On the desktop it is never "
                               "called. Returns False if it is not callable."),
    Function<[](int, const char *) {}>("qzsdk_update_api", "qzsdk_update_api(sns_platform, key)\n"
                                                           "Has no effect on the desktop."),
};

// Scripts see these names and numbers. Several groups share the same values, so a number has a
// meaning only within its group: 0 is both OK and S_PREPARING.
constexpr Constant kConstants[] = {
    {"SOCIAL_UNKNOWN", SharePlatform::Unknown},
    {"SOCIAL_LIRRA", SharePlatform::Lirra},
    {"SOCIAL_WEIXIN", SharePlatform::Weixin},
    {"SOCIAL_SINA_WEIBO", SharePlatform::Weibo},
    {"SOCIAL_QQ", SharePlatform::QQ},
    {"E_LS_NOT_LOGIN", 0},
    {"E_LS_LOGIN_OK", 1},
    {"E_LS_NEED_GS_CONFIRM", 2},
    {"OK", 0},
    {"FAILED", 1},
    {"NOLOGIN", 2},
    {"NEED_RELOGIN", 3},
    {"S_PREPARING", 0},
    {"S_SDK_CHECKING", 1},
    {"S_SDK_CHECK_OK", 2},
    {"S_SDK_CHECK_ERR", 3},
    {"S_GS_CHECKING", 4},
    {"S_GS_CHECK_OK", 5},
    {"S_GS_CHECK_ERR", 6},
    {"S_WRONG_PRODUCT_ID", 7},
    {"RUVO_PERFORMANCE_NOT_SUPPORT", -1},
    {"RUVO_PERFORMANCE_GOOD", 0},
    {"RUVO_PERFORMANCE_SOSO", 1},
};

// Links event kinds to the attributes of the channel object. Share is absent because its callback
// belongs to the module, and leave_sdk_callback has no event.
constexpr std::pair<SdkEvent::Kind, Ref PyChannel::*> kCallbacks[] = {
    {SdkEvent::Init, &PyChannel::init_sdk_callback},
    {SdkEvent::Login, &PyChannel::login_callback},
    {SdkEvent::Logout, &PyChannel::logout_callback},
    {SdkEvent::Order, &PyChannel::order_callback},
    {SdkEvent::WebView, &PyChannel::web_view_callback},
    {SdkEvent::CodeScanner, &PyChannel::code_scanner_callback},
    {SdkEvent::TovelUpdated, &PyChannel::is_tovel_updated_callback},
};

// Returns a reference of its own, so the callback stays alive even if it replaces or removes
// itself while it runs. Empty if no callback is set or if no script has asked for the channel yet.
Ref FindCallback(SdkEvent::Kind wanted) {
    if (wanted == SdkEvent::Share) return s_shareCallback;
    for (const auto &[kind, callback] : kCallbacks)
        if (kind == wanted && s_channel) return Instance<PyChannel>::Of(s_channel.Get()).*callback;
    return {};
}

// Creates the arguments of a callback. Empty if the event cannot be converted.
struct MakeArguments {
    Ref operator()(std::integral auto value) const { return MakeTuple(value); }
    template <class First>
    Ref operator()(const std::pair<First, std::string> &both) const {
        return MakeTuple(both.first, both.second);
    }
    Ref operator()(const std::shared_ptr<farrowsdk::OrderInfo> &order) const {
        std::string json;
        return order && order->toJson(json) ? MakeTuple(json) : Ref();
    }
    Ref operator()(const SdkEvent::ShareResult &result) const {
        // The platform's name becomes the number of its SOCIAL_ constant, or 0 if it is not in the
        // table. The second value is 0 for success and 1 for failure.
        return MakeTuple(int(FindSharePlatform(result.platform)), result.succeeded ? 0 : 1, result.error);
    }
};

} // namespace

// Can be called again: once the channel type exists, it returns at once.
void CreateScriptModule() {
    if (g_type<PyChannel>) return;
    PyObject *module = CreateModule({.name = "social",
                                     .doc = "Social software / publish channel",
                                     .functions = kFunctions,
                                     .constants = kConstants});
    if (!module || !AddChannelType(module)) CheckScriptError();
}

void DispatchSdkEvents() {
    // The queue is emptied before the first callback runs. Events that arrive during the callbacks
    // wait for the next call, so a callback that causes new events cannot keep this loop going.
    for (const SdkEvent &event : farrowsdk::TakeEvents()) {
        common::LogPrint(0, "Process FarrowSDK Event %d", int(event.kind));
        const Ref callback = FindCallback(event.kind);
        // An event without a callback, or one that cannot be converted, is dropped and not kept
        // for later.
        if (const Ref arguments = callback ? std::visit(MakeArguments(), event.payload) : Ref())
            PyCallback(callback.Get(), arguments.Get()).Invoke();
    }
}

// If scripts hold no other reference, releasing the channel object runs its destructor, which
// signs the player out. GetSdk() must still be usable then.
void ReleaseScriptObjects() {
    s_shareCallback = {};
    s_channel = {};
}

} // namespace kivo::social
