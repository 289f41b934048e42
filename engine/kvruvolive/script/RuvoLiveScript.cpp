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
    Instance<PyPlayer>::Of(self).Adopt(std::make_shared<Player>());
    return 0;
}

template <void (Player::*operation)(const std::string &)>
void WithText(Player &self, const char *text) {
    (self.*operation)(text);
}

void Login(Self<PyPlayer> self, Arguments arguments) {
    const char *src, *vrn, *password = nullptr;
    if (!arguments.TryParse("ss|z", &src, &vrn, &password)) Raise(PyExc_RuntimeError, "invalid login info.");
    self->Login(src, vrn, password);
}

void SetUserInfo(Player &self, int gameUid, const char *deviceId) { self.SetUserInfo(gameUid, deviceId); }

Ref FetchDataProvider(Self<PyPlayer> self) {
    return self.Held().FetchProvider([&](dyntex::DeviceType device) { return self->GetDataProvider(device); });
}

constexpr Methods<PyPlayer> kMethods = {
    Method<WithText<&Player::PlayLive>, Refused<"Invalid play url.">>("play", "play(url); the same as play_live"),
    Method<WithText<&Player::PlayLive>, Refused<"Invalid play url.">>("play_live",
                                                                      "play_live(url); a stream's address or ruvo id"),
    Method<WithText<&Player::PlayVod>, Refused<"Invalid play url.">>(
        "play_vod", "play_vod(url); a recorded video's file or address"),
    Method<Login>("login", "login(src, vrn, password = None)"),
    Method<SetUserInfo, Refused<"Invalid user info.">>("set_user_info", "set_user_info(game_uid, device_id)"),
    Method<WithText<&Player::SetExtraInfo>, Refused<"extra_info.">>(
        "set_extra_info", "set_extra_info(extra_info); a JSON text with \"server\", \"udid\" and \"desc\""),
    Method<&Player::Stop>("stop", "stop()"),
    Method<&Player::SetVolume, Refused<"Invalid volume.">>("set_volume", "set_volume(vol); 0 to 1"),
    Method<WithText<&Player::SetVbr>, Refused<"Invalid vbr.">>("set_vbr", "set_vbr(vbr); the name of a bit rate"),
    Method<FetchDataProvider>("fetch_data_provider",
                              "fetch_data_provider() -> dyntex.data_provider; None before the first frame"),
    Method<&Player::Pause>("pause", "pause()"),
    Method<&Player::Resume>("resume", "resume()"),
    Method<&Player::SeekTo, Refused<"must seek to a valid time">>("seek_to", "seek_to(time); milliseconds"),
};
constexpr Attributes<PyPlayer> kAttributes = {
    PlayerCallback<PyPlayer, RUVOLIVE_EVENT_GET_VBR_LIST>("get_vbr_list_callback", "callback(player, current, names)"),
    PlayerCallback<PyPlayer, RUVOLIVE_EVENT_ERROR>("error_callback", "callback(player)"),
    PlayerCallback<PyPlayer, RUVOLIVE_EVENT_VIDEO_READY>("video_ready_callback",
                                                         "callback(player), for its very first frame"),
    PlayerCallback<PyPlayer, RUVOLIVE_EVENT_VIDEO_COMPLETE>("video_complete_callback", "callback(player)"),
    PlayerCallback<PyPlayer, RUVOLIVE_EVENT_REPORT_STAT>("report_stat_callback", "callback(player, url)"),
    PlayerCallback<PyPlayer, RUVOLIVE_EVENT_SEEK_COMPLETE>("seek_complete_callback", "callback(player)"),
    ReadOnly<&Player::GetCurrentPosition>("current_position", "milliseconds"),
    ReadOnly<&Player::GetDuration>("duration", "milliseconds"),
};

Ref FetchMessages() {
    const std::vector<std::string> messages = MsgSdkFetch();
    return messages.empty() ? Ref() : MakeValue(messages);
}

constexpr PyMethodDef kFunctions[] = {
    Function<MsgSdkControl>("control_msg", "control_msg(msg, context) -> int; sends a JSON command"),
    Function<FetchMessages>("fetch_msg", "fetch_msg() -> the messages that wait, as a list of JSON texts, or None"),
    Function<[] { return false; }>("support_hardware_decoder", "support_hardware_decoder() -> bool"),
};

void Deliver(const RuvoLiveEvent &event) {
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
    CheckScriptError();
}

void DispatchRuvoLiveEvents() {
    for (const RuvoLiveEvent &event : TakeRuvoLiveEvents()) {
        LogText(0, "Process RuvoLive Event %d", event.kind);
        CheckRaised([&] { Deliver(event); });
    }
}

void DropPlayerCallbacks() { PyPlayer::DropAllCallbacks(); }

} // namespace kivo::ruvolive
