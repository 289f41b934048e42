/*
 * Exposes RuvoLivePlayer to scripts as the type ruvolive.player, together with a few module
 * functions. InitRuvoLiveModule registers the tables below, which bind C++ functions at compile
 * time and carry the help texts. Script calls go straight to the player that InitPlayer has
 * created. In the other direction, DispatchRuvoLiveEvents takes the queued events and Deliver
 * calls the callback whose index is the event's kind, for the player with the event's id.
 * Callbacks thus run in the thread that dispatches, and not in the library's thread that posted
 * the event.
 */
#include "engine/kvruvolive/script/RuvoLiveScript.h"

#include "engine/kvruvolive/MsgSdk.h"
#include "engine/kvruvolive/RuvoLiveLog.h"
#include "engine/kvruvolive/RuvoLivePlayer.h"
#include "engine/script/Errors.h"
#include "engine/scriptmodules/PlayerObject.h"

namespace kivo::ruvolive {

using namespace python;

namespace {

using Player = RuvoLivePlayer;
using PyPlayer = PlayerObject<Player, kEventKindCount>;

// Accepts any arguments.
int InitPlayer(PyObject *self, PyObject *, PyObject *) {
    // Each script object gets a player of its own. This does not load the library yet, which
    // happens at the first play command. The result 0 tells the interpreter that the construction
    // succeeded.
    Instance<PyPlayer>::Of(self).Adopt(std::make_shared<Player>());
    return 0;
}

// Adapts a method that takes a std::string to the C string that comes from a script. The method is
// a template argument, so each use is a plain function that the table can name.
template <void (Player::*operation)(const std::string &)>
void WithText(Player &self, const char *text) {
    (self.*operation)(text);
}

void Login(Self<PyPlayer> self, Arguments arguments) {
    const char *src, *vrn, *password = nullptr;
    // Two texts are required, and the third may be a text or None. password stays null if it is
    // left out, and Login then omits it. src and vrn have no initial value, so they may be used
    // only after parsing has succeeded.
    if (!arguments.TryParse("ss|z", &src, &vrn, &password)) Raise(PyExc_RuntimeError, "invalid login info.");
    self->Login(src, vrn, password);
}

// Exists so that the device id arrives as a C string, and is converted to the std::string that the
// player takes.
void SetUserInfo(Player &self, int gameUid, const char *deviceId) { self.SetUserInfo(gameUid, deviceId); }

Ref FetchDataProvider(Self<PyPlayer> self) {
    // FetchProvider supplies the device, and the lambda looks up the player's provider for it.
    // Before the first frame that is null.
    return self.Held().FetchProvider([&](dyntex::DeviceType device) { return self->GetDataProvider(device); });
}

// The order of the entries has no meaning for the player, but their names are what scripts call,
// so renaming one breaks scripts. play and play_live bind the same function. login has no Refused
// text, because it parses its arguments and raises its error itself. The texts are shown to script
// authors, so change them together with the behaviour.
constexpr Methods<PyPlayer> kMethods = {
    Method<WithText<&Player::PlayLive>, Refused<"Invalid play url.">>("play", "play(url)\n"
                                                                              "The same as play_live."),
    Method<WithText<&Player::PlayLive>, Refused<"Invalid play url.">>(
        "play_live",
        "play_live(url)\n"
        "Plays a broadcast, given by the broadcaster's id, or by an address that contains file= and the id. Has no "
        "effect until the previous video has been stopped."),
    Method<WithText<&Player::PlayVod>, Refused<"Invalid play url.">>(
        "play_vod",
        "play_vod(url)\n"
        "Plays a video, given by its file or address. Has no effect until the previous video has been stopped."),
    Method<Login>("login", "login(src, vrn, password = None)\n"
                           "Sets what later broadcasts tell the service about the player: where they come from, and "
                           "their name. The password is not sent."),
    Method<SetUserInfo, Refused<"Invalid user info.">>(
        "set_user_info",
        "set_user_info(game_uid, device_id)\n"
        "Sets the session id (device_id) for broadcasts that are given by an address. game_uid has no effect."),
    Method<WithText<&Player::SetExtraInfo>, Refused<"extra_info.">>(
        "set_extra_info", "set_extra_info(extra_info)\n"
                          "Takes a JSON string with \"server\", \"udid\", and \"desc\". Has no effect on the desktop."),
    Method<&Player::Stop>("stop", "stop()\n"
                                  "Ends the video. The texture keeps the last frame."),
    Method<&Player::SetVolume, Refused<"Invalid volume.">>("set_volume",
                                                           "set_volume(vol)\n"
                                                           "Sets the volume of the current video, from 0 to 1."),
    Method<WithText<&Player::SetVbr>, Refused<"Invalid vbr.">>(
        "set_vbr", "set_vbr(vbr)\n"
                   "Chooses a bit rate of a broadcast, by a name that get_vbr_list_callback has got."),
    Method<FetchDataProvider>("fetch_data_provider",
                              "fetch_data_provider() -> dyntex.data_provider\n"
                              "Returns the picture for render.texture, or None before the first frame."),
    Method<&Player::Pause>("pause", "pause()\n"
                                    "Pauses the video. Has no effect on broadcasts."),
    Method<&Player::Resume>("resume", "resume()\n"
                                      "Continues the video after pause()."),
    Method<&Player::SeekTo, Refused<"must seek to a valid time">>(
        "seek_to", "seek_to(time)\n"
                   "Jumps to the last key frame before a time in milliseconds. Call it when duration is known. Has no "
                   "effect on broadcasts."),
};
// Each callback is stored under its event kind, and kEventKindCount gives PyPlayer the number of
// kinds. A new kind therefore belongs before kEventKindCount, and needs an entry here. If its
// callback takes more than the player, it also needs a branch in Deliver. Position and duration
// read the atomics that progress reports update, so two reads in a row may belong to different
// reports.
constexpr Attributes<PyPlayer> kAttributes = {
    PlayerCallback<PyPlayer, RUVOLIVE_EVENT_GET_VBR_LIST>(
        "get_vbr_list_callback",
        "callable: Called as callback(player, current, names) with the bit rates of a broadcast. names is a list."),
    PlayerCallback<PyPlayer, RUVOLIVE_EVENT_ERROR>(
        "error_callback", "callable: Called as callback(player) after a video could not be opened, or has failed."),
    PlayerCallback<PyPlayer, RUVOLIVE_EVENT_VIDEO_READY>(
        "video_ready_callback", "callable: Called as callback(player) for the first frame of the first video."),
    PlayerCallback<PyPlayer, RUVOLIVE_EVENT_VIDEO_COMPLETE>(
        "video_complete_callback", "callable: Called as callback(player) at the end of a video."),
    PlayerCallback<PyPlayer, RUVOLIVE_EVENT_REPORT_STAT>("report_stat_callback",
                                                         "callable: Never called on the desktop."),
    PlayerCallback<PyPlayer, RUVOLIVE_EVENT_SEEK_COMPLETE>("seek_complete_callback",
                                                           "callable: Called as callback(player) after a seek."),
    ReadOnly<&Player::GetCurrentPosition>("current_position",
                                          "int, read-only: The current time in milliseconds. 0 for broadcasts."),
    ReadOnly<&Player::GetDuration>(
        "duration", "int, read-only: The length in milliseconds. 0 for broadcasts, and until it is known."),
};

Ref FetchMessages() {
    const std::vector<std::string> messages = MsgSdkFetch();
    // An empty Ref makes the script get None instead of an empty list, so scripts must test the
    // result before looping over it.
    return messages.empty() ? Ref() : MakeValue(messages);
}

// These belong to the module and need no player. The two message functions use the separate
// message library, and the last one is a constant answer.
constexpr PyMethodDef kFunctions[] = {
    Function<MsgSdkControl>("control_msg", "control_msg(msg, context) -> int\n"
                                           "Sends a command as JSON to the streaming client's library, and returns its "
                                           "result. Returns 0 without this library, which does not come with Kivo."),
    Function<FetchMessages>("fetch_msg",
                            "fetch_msg() -> list or None\n"
                            "Returns the messages of the streaming client's library, or None if there are none."),
    Function<[] { return false; }>("support_hardware_decoder", "support_hardware_decoder() -> bool\n"
                                                               "Returns False on the desktop."),
};

void Deliver(const RuvoLiveEvent &event) {
    // The number of arguments is part of the contract with scripts: the bit rate callback gets the
    // player, the current name and the list, the report callback gets the player and one text, and
    // the others get the player alone. Passing more would break callbacks that scripts have
    // already defined.
    if (event.kind == RUVOLIVE_EVENT_GET_VBR_LIST)
        PyPlayer::Call(event.player, event.kind, event.text, event.names);
    else if (event.kind == RUVOLIVE_EVENT_REPORT_STAT)
        PyPlayer::Call(event.player, event.kind, event.text);
    else
        PyPlayer::Call(event.player, event.kind);
}

} // namespace

void InitRuvoLiveModule() {
    if (PyObject *module = CreateModule({.name = "ruvolive", .doc = "kivo ruvolive module", .functions = kFunctions})) {
        // The type outlives one load of the module. Adding the existing type again keeps old
        // player objects and new ones of the same type, whereas a second type would make them
        // differ.
        if (g_type<PyPlayer>) // the library has been loaded before
            AddType(module, g_type<PyPlayer>);
        else
            AddType<PyPlayer>(module, {.name = "ruvolive.player",
                                       .doc = "ruvolive.player\nThe video player of ruvolive.\n__init__()",
                                       .methods = kMethods,
                                       .attributes = kAttributes,
                                       .init = InitPlayer,
                                       .text = "ruvolive.player"});
    }
    // Also reached if CreateModule has returned null, so that its error does not stay pending in
    // the interpreter.
    CheckScriptError();
}

void DispatchRuvoLiveEvents() {
    // The whole batch leaves the queue before the first callback runs. Events that are posted
    // meanwhile, for example because a callback starts a video, wait for the next call, so this
    // loop has a fixed length.
    for (const RuvoLiveEvent &event : TakeRuvoLiveEvents()) {
        LogText(0, "Process RuvoLive Event %d", event.kind);
        // Errors are checked for each event and not once for the batch, so that an error is dealt
        // with next to the callback that raised it.
        CheckRaised([&] { Deliver(event); });
    }
}

// Given to the module class as a template argument, so that the module can drop the callbacks
// without knowing the script type.
void DropPlayerCallbacks() { PyPlayer::DropAllCallbacks(); }

} // namespace kivo::ruvolive
