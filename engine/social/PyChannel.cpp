/*
 * Gives scripts a channel object whose methods and attributes forward to the publishing library.
 * Small templates turn plain functions and members of the library's interface into methods at
 * compile time, and the two tables bind them to script names. A forwarded call first passes
 * through Require, which refuses an object without a Channel, and then reaches GetSdk(). Results
 * of initialize, login, logout and orders do not come back from these calls: they arrive later as
 * events, which SocialModule.cpp passes to the callbacks stored on the object. AddChannelType
 * registers the type and must run before such an object can be created.
 */
#include "engine/social/PyChannel.h"

#include "engine/script/Containers.h"
#include "engine/script/Module.h"
#include "engine/social/farrowsdk/Bridge.h"

namespace kivo::social {

using namespace python;
using farrowsdk::GetSdk;
using QzFarrowSDK::IQzFarrowSdk;

// Constructing a std::string from a null pointer is undefined, so a null from the library becomes
// an empty string here.
static std::string Copy(const char *text) { return text ? text : ""; }

// The library is asked once, on the first call, and the copies stay the same from then on. The
// values are positional, so they must keep the order in which Channel declares its strings.
// priceLocaleIds is left out and starts empty.
Channel &Channel::Instance() {
    static Channel channel = {Copy(GetSdk().getChannel()), Copy(GetSdk().getAppChannel()),
                              Copy(GetSdk().getSdkVersion()), Copy(GetSdk().getUdid()), Copy(GetSdk().getPlatform())};
    return channel;
}

// An object that a script created itself has a null channel, and its end must not sign the player
// out. Only an object that was connected to the Channel does that.
PyChannel::~PyChannel() {
    if (channel) GetSdk().logout();
}

namespace {

// Relies on Raise leaving by an exception, since the return would otherwise dereference null.
// Callers can therefore use self.channel directly once this has returned.
Channel &Require(const PyChannel &self) {
    if (!self.channel) Raise(PyExc_RuntimeError, "Invalid Channel");
    return *self.channel;
}

// Turns a function that does not use the object into a method.
template <auto function>
struct Forward;
// Matches pointers to free functions and deduces their result and parameter types. Call gets the
// same signature with the object in front: for GetPayChannelByPid it takes (const PyChannel &,
// Text) and returns std::optional<std::string>.
template <class Result, class... Parameters, Result (*function)(Parameters...)>
struct Forward<function> {
    static Result Call(const PyChannel &self, Parameters... parameters) {
        // The comma operator runs Require first, so that an invalid object raises before the
        // function has any effect. Its reference is dropped. The form also compiles when the
        // function returns void.
        return Require(self), function(parameters...);
    }
};
// The same for member functions of the library's interface. The object to call is fetched with
// GetSdk() at each call, so no pointer to the library is stored here, and the first call can be
// the one that loads it.
template <class Result, class... Parameters, Result (IQzFarrowSdk::*operation)(Parameters...)>
struct Forward<operation> {
    static Result Call(const PyChannel &self, Parameters... parameters) {
        return Require(self), (GetSdk().*operation)(parameters...);
    }
};
// Shortens the tables: a function pointer that is a compile-time constant and can itself be a
// template argument.
template <auto function>
constexpr auto kOf = Forward<function>::Call;

// Methods that the desktop's library does not support. They accept their arguments, and do nothing or return a
// constant.
using Text = const char *;
// The parameter types are listed although the values are dropped, because they are part of the
// method's signature for scripts. An object without a channel still raises, as it does for the
// forwarded methods.
template <class... Parameters>
void Ignore(const PyChannel &self, Parameters...) {
    Require(self);
}
// The result type follows the constant, so Answer<false> returns a bool and Answer<0> an int.
// Write the constant with the type that scripts should see.
template <auto answer, class... Parameters>
auto Answer(const PyChannel &self, Parameters...) -> decltype(answer) {
    return Require(self), answer;
}

// The flag is set only when the library reports code 0 to the delegate, not when initSdk returns.
// A script can therefore call initialize again after a failed attempt. The result of initSdk is
// dropped, because the outcome arrives as an Init event.
void Initialize(Text) {
    if (!farrowsdk::IsSdkInited()) GetSdk().initSdk();
}

void SetUserInfo(std::string_view key, std::string_view value) {
    if (!key.empty()) farrowsdk::SetPropStr(key, value);
}

// Only checks the type of the last argument, so that scripts get the same kind of error for a
// wrong dict as for other wrong arguments. Nothing is stored or sent.
void RegProduct(Text, Text, float, int, Opt<PyObject *> given) {
    PyObject *pids = given, *key, *value;
    // An omitted argument arrives as null and is treated like None. This test must come before
    // PyDict_Check, which reads the object's type.
    if (!pids || pids == Py_None) return;
    if (!PyDict_Check(pids)) Raise(PyExc_TypeError, "Type of fifth parameter must be dict");
    // PyDict_Next lends its references, so neither key nor value is released here. The position
    // must start at 0 and belongs to the iteration. An empty dict passes.
    for (Py_ssize_t position = 0; PyDict_Next(pids, &position, &key, &value);)
        if (!ScriptText(key) || !ScriptText(value))
            Raise(PyExc_TypeError, "Type of fifth parameter must be dict with key type string and value type string.");
}

// Fills an order and hands it to the library. The order is destroyed on return, so the pointer
// given to checkOrder is valid only during that call. The outcome comes later through
// onOrderCheckDone and order_callback, which is why the result here is a constant and says nothing
// about the purchase.
bool OrderProductEx(Text id, Text orderId, Text extra, Opt<int, 1> count, OptText<" "> description) {
    const auto order = farrowsdk::CreateOrderInfo(id);
    order->setOrderId(orderId);
    order->setOrderEtc(extra);
    order->setOrderDesc(Text(description));
    // The inner conversion takes the number out of the optional argument, which is 1 if the script
    // leaves it out. The outer one matches the unsigned field.
    order->setProductCount(uint32_t(int(count)));
    GetSdk().checkOrder(&order->GetData());
    return true;
}

// Only the order of the arguments differs: extra comes last and is optional here, but is third and
// required in OrderProductEx. So order_product('p', '7', 3) passes 3 as the fourth argument there.
// Both parameter lists are visible to scripts and must not be reordered.
bool OrderProduct(Text id, Text orderId, Opt<int, 1> count, OptText<" "> description, OptText<""> extra) {
    return OrderProductEx(id, orderId, extra, count, description);
}

Ref GetCheckedOrders() { return Checked(PyTuple_New(0)); } // the desktop's library keeps none

// Copy has already turned null into an empty string, so both answers of the library end up as
// nullopt, which scripts see as None.
std::optional<std::string> GetPayChannelByPid(Text id) {
    std::string name = Copy(GetSdk().getPayChannelByPid(id));
    return name.empty() ? std::nullopt : std::optional(std::move(name));
}

// Each entry picks its wrapper by what the desktop can do: kOf forwards, Ignore does nothing, and
// Answer returns a constant. The entries with types after kOf are those whose functions take
// std::string_view; the list names the plain C types for the script's arguments instead. Names and
// argument orders are what scripts depend on.
constexpr Methods<PyChannel> kMethods = {
    Method<kOf<Initialize>>("initialize", "initialize(app_id)\n"
                                          "Connects to the channel, and then calls init_sdk_callback. Has no effect "
                                          "once this has succeeded. The channel does not learn app_id."),
    Method<kOf<RegProduct>>("reg_product", "reg_product(id, name, price, ratio, pids = None)\n"
                                           "Has no effect on the desktop."),
    Method<Answer<false, Text>>("has_product", "has_product(id) -> bool\n"
                                               "Returns False on the desktop."),
    Method<kOf<&IQzFarrowSdk::login>>("login", "login()\n"
                                               "Signs the player in, and then calls login_callback."),
    Method<kOf<&IQzFarrowSdk::logout>>("logout", "logout()\n"
                                                 "Signs the player out, and then calls logout_callback."),
    Method<Ignore<>>("game_login_success", "game_login_success()\n"
                                           "Has no effect on the desktop."),
    Method<kOf<OrderProduct>>(
        "order_product", "order_product(id, order_id, count = 1, desc = ' ', etc = '') -> bool\n"
                         "Orders a product, and then calls order_callback. order_id is your own number for the order, "
                         "as a string. The channel does not learn etc. Returns True, even if there is no channel."),
    Method<kOf<OrderProductEx>>("order_product_ex",
                                "order_product_ex(id, order_id, etc, count = 1, desc = ' ') -> bool\n"
                                "Does the same as order_product, with another order of the arguments."),
    Method<kOf<GetCheckedOrders>>("get_checked_orders", "get_checked_orders() -> tuple\n"
                                                        "Returns an empty tuple on the desktop."),
    Method<Ignore<Text>>("remove_checked_orders", "remove_checked_orders(order_id)\n"
                                                  "Has no effect on the desktop."),
    Method<kOf<farrowsdk::GetPropInt>, Text, int>("get_prop_int",
                                                  "get_prop_int(prop, default_value) -> int\n"
                                                  "Returns a property of the channel that is a number, or "
                                                  "default_value if there is none. Returns 0 if there is no channel."),
    Method<kOf<farrowsdk::SetPropInt>, Text, int>("set_prop_int", "set_prop_int(prop, val)\n"
                                                                  "Sets a property of the channel to a number."),
    Method<kOf<farrowsdk::GetPropStr>, Text>(
        "get_prop_str", "get_prop_str(prop) -> str\n"
                        "Returns a property of the channel that is a string, or an empty string if there is none."),
    Method<kOf<farrowsdk::SetPropStr>, Text, Text>("set_prop_str", "set_prop_str(prop, val)\n"
                                                                   "Sets a property of the channel to a string."),
    Method<kOf<SetUserInfo>, Text, Text>("set_user_info", "set_user_info(prop, val)\n"
                                                          "Does the same as set_prop_str, but ignores an empty name."),
    Method<kOf<&IQzFarrowSdk::openManager>>("open_manager", "open_manager()\n"
                                                            "Opens the player's account page."),
    Method<Ignore<>>("get_announcement_info", "get_announcement_info()\n"
                                              "Has no effect on the desktop."),
    Method<Answer<0>>("get_auth_type", "get_auth_type() -> int\n"
                                       "Returns 0 on the desktop."),
    Method<kOf<&IQzFarrowSdk::exitApp>>("exit_app", "exit_app()\n"
                                                    "Tells the channel that the game ends. The game continues."),
    Method<Ignore<>>("guest_bind", "guest_bind()\n"
                                   "Has no effect on the desktop."),
    Method<kOf<&IQzFarrowSdk::openWebView>>("open_web_view", "open_web_view(url)\n"
                                                             "Opens a web page in the channel."),
    Method<Answer<false>>("try_exit", "try_exit() -> bool\n"
                                      "Returns False on the desktop."),
    Method<Ignore<Text>>("anti_addiction", "anti_addiction(s)\n"
                                           "Has no effect on the desktop."),
    Method<Ignore<Text, double>>("update_rank", "update_rank(rankType, score)\n"
                                                "Has no effect on the desktop."),
    Method<Ignore<bool>>("show_float_button", "show_float_button(visible)\n"
                                              "Has no effect on the desktop."),
    Method<Ignore<>>("open_pause_view", "open_pause_view()\n"
                                        "Has no effect on the desktop."),
    Method<Answer<false, Text>>("has_feature", "has_feature(feature) -> bool\n"
                                               "Returns False on the desktop."),
    Method<Ignore<>>("show_tovel", "show_tovel()\n"
                                   "Has no effect on the desktop."),
    Method<Answer<false>>("is_tovel_updated", "is_tovel_updated() -> bool\n"
                                              "Returns False on the desktop."),
    Method<kOf<GetPayChannelByPid>>("get_pay_channel_by_pid",
                                    "get_pay_channel_by_pid(pid) -> str or None\n"
                                    "Returns how the player pays for a product, or None if the channel does not know."),
    Method<Answer<0, Text>>("telvo", "telvo(json) -> int\n"
                                     "Has no effect on the desktop, and returns 0."),
    Method<Ignore<Text, int>>("open_qrcode_scanner", "open_qrcode_scanner(extra, requestCode)\n"
                                                     "Has no effect on the desktop."),
    Method<Ignore<>>("switch_account", "switch_account()\n"
                                       "Has no effect on the desktop."),
    Method<Ignore<Opt<PyObject *>>>("show_compact_view", "show_compact_view(show = False)\n"
                                                         "Has no effect on the desktop."),
    Method<Ignore<>>("ruvo_start_service", "ruvo_start_service()\n"
                                           "Has no effect on the desktop."),
    Method<Ignore<>>("ruvo_stop_service", "ruvo_stop_service()\n"
                                          "Has no effect on the desktop."),
    Method<Answer<-1>>("get_ruvo_performance", "get_ruvo_performance() -> int\n"
                                               "Returns RUVO_PERFORMANCE_NOT_SUPPORT on the desktop."),
    Method<Answer<0>>("get_ruvo_window_state", "get_ruvo_window_state() -> int\n"
                                               "Returns 0 on the desktop."),
    Method<Answer<false>>("is_ruvo_recording", "is_ruvo_recording() -> bool\n"
                                               "Returns False on the desktop."),
    Method<Answer<false>>("is_ruvo_record_mic", "is_ruvo_record_mic() -> bool\n"
                                                "Returns False on the desktop."),
};

// One getter for the string members of Channel, chosen by a member pointer. The returned reference
// stays valid because the Channel is a static object. It reads the stored copy and does not ask
// the library again.
template <std::string Channel::*text>
const std::string &GetText(const PyChannel &self) {
    return Require(self).*text;
}

// Deleting the attribute, or setting it to something that is not callable, removes the callback.
template <Ref PyChannel::*callback>
struct CallbackAttribute {
    // Unlike the other attributes, callbacks can be read and set without a channel. FindCallback
    // in SocialModule.cpp looks only at the object that get_channel returns, so those set on
    // another object are not found there.
    static Ref Get(const PyChannel &self) { return self.*callback; }
    static int Set(PyObject *self, PyObject *value, void *) {
        // The interpreter passes null when a script deletes the attribute, so value is tested
        // before PyCallable_Check sees it. A value that is not callable is accepted without an
        // error and clears the callback.
        Instance<PyChannel>::Of(self).*callback = Ref::Share(value && PyCallable_Check(value) ? value : nullptr);
        return 0;
    }
};
// Derives getter and setter from the same member pointer, so that an attribute cannot read one
// callback and write another.
template <Ref PyChannel::*callback>
consteval auto Callback(const char *name, const char *doc) {
    return Property<CallbackAttribute<callback>::Get, CallbackAttribute<callback>::Set>(name, nullptr, doc);
}

// An empty list means no restriction and is returned as an empty Ref, for None. A script that sets
// an empty tuple therefore reads back None. Require has run by the time the second branch
// dereferences self.channel.
Ref GetPriceLocaleIds(const PyChannel &self) {
    return Require(self).priceLocaleIds.empty() ? Ref() : TupleOf(self.channel->priceLocaleIds);
}

// The interpreter calls this through a C function pointer, and no C++ exception may pass through
// it. The function's try block therefore covers the whole body, including Require, and turns an
// exception into a script error and -1.
int SetPriceLocaleIds(PyObject *self, PyObject *value, void *) try {
    Channel &channel = Require(Instance<PyChannel>::Of(self));
    const auto refuse = [] { Raise(PyExc_TypeError, "price_locale_ids must be a tuple of strings or None"); };
    // The new list is built aside and moved into the Channel only at the end. If the second of
    // three items is not a string, the error leaves the previous list unchanged.
    std::vector<std::string> ids;
    // Deleting the attribute (null) and setting it to None both skip the loop, so the list becomes
    // empty, which stands for all currencies.
    if (value && value != Py_None) {
        if (!PyTuple_Check(value)) refuse();
        // These macros read the tuple's memory without checking its type, so the PyTuple_Check
        // above must come first. The items are borrowed from the tuple.
        for (PyObject *item : std::span(PySequence_Fast_ITEMS(value), size_t(PyTuple_GET_SIZE(value)))) {
            const ScriptText id(item);
            id ? ids.push_back(id.Get()) : refuse();
        }
    }
    channel.priceLocaleIds = std::move(ids);
    return 0;
} catch (...) {
    // SetCaughtError has to be called inside the handler, where the exception is still current.
    // The interpreter expects -1 together with a pending error.
    return SetCaughtError(), -1;
}

// is_init and is_login ask for the current state at each read. The attributes made with GetText
// show the strings copied when the Channel was created, so they do not follow later changes in the
// library.
constexpr Attributes<PyChannel> kAttributes = {
    ReadOnly<kOf<farrowsdk::IsSdkInited>>("is_init", "bool, read-only: Whether initialize has succeeded."),
    ReadOnly<kOf<&IQzFarrowSdk::hasLogin>>("is_login", "bool, read-only: Whether the player is signed in."),
    ReadOnly<GetText<&Channel::name>>("name", "str, read-only: The name of the channel. Empty if there is no channel."),
    ReadOnly<[](const PyChannel &self) { return Require(self), Text(""); }>("available_pay_channels",
                                                                            "str, read-only: Empty on the desktop."),
    ReadOnly<GetText<&Channel::distributionChannel>>("distribution_channel",
                                                     "str, read-only: The name of the store that offers the game."),
    ReadOnly<GetText<&Channel::sdkVersion>>("sdk_version", "str, read-only: The version of the channel's library."),
    ReadOnly<GetText<&Channel::udid>>("udid", "str, read-only: The channel's id for this computer."),
    ReadOnly<GetText<&Channel::platform>>("platform", "str, read-only: The channel's name for this kind of computer."),
    Callback<&PyChannel::init_sdk_callback>(
        "init_sdk_callback", "callable: Called as callback(code) after initialize. A code of 0 means success."),
    Callback<&PyChannel::leave_sdk_callback>("leave_sdk_callback", "callable: Never called on the desktop."),
    Callback<&PyChannel::login_callback>("login_callback",
                                         "callable: Called as callback(code) after login. A code of 0 means success."),
    Callback<&PyChannel::logout_callback>(
        "logout_callback", "callable: Called as callback(code) after logout. A code of 0 means success."),
    Callback<&PyChannel::web_view_callback>("web_view_callback", "callable: Never called on the desktop."),
    Callback<&PyChannel::order_callback>(
        "order_callback",
        "callable: Called as callback(order) when the channel reports an order. The order is a JSON string."),
    Callback<&PyChannel::is_tovel_updated_callback>("is_tovel_updated_callback",
                                                    "callable: Never called on the desktop."),
    Callback<&PyChannel::code_scanner_callback>("code_scanner_callback", "callable: Never called on the desktop."),
    Property<GetPriceLocaleIds, SetPriceLocaleIds>(
        "price_locale_ids", nullptr,
        "tuple: The currencies that the channel may use, as strings, or None for all. Has no effect on the desktop."),
};

// Does not use Require, so that printing an object without a channel gives a text instead of
// raising an error.
std::string ToText(const PyChannel &self) { return self.channel ? self.channel->name : "Invalid Channel"; }

} // namespace

// Joins the two tables and the text function into one script type. The caller, CreateScriptModule,
// checks the result and handles a pending script error.
bool AddChannelType(PyObject *module) {
    return AddType<PyChannel>(module, {.name = "social.channel",
                                       .doc = "The publishing channel: see get_channel().",
                                       .methods = kMethods,
                                       .attributes = kAttributes,
                                       .text = Repr<ToText>});
}

} // namespace kivo::social
