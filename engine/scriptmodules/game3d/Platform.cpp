#include "engine/common/module/IClient.h"
#include "engine/script/Services.h"
#include "engine/scriptmodules/game3d/Functions.h"

namespace kivo::python::game3d {

namespace {

using client::IClient;

IClient &Client() { return Service<IClient>::Get(); }

Long ScheduleNotice(Opt<int, 60> delay, Opt<int, 1> badge, OptText<""> text, OptText<"default"> sound) {
    return {Client().ScheduleNotice(delay, badge, text.value, sound.value)};
}

Ref GetIpInfos() {
    const std::vector<std::string> infos = Client().GetIpInfos();
    return infos.size() < 2 ? MakeTuple("", "") : MakeTuple(infos[0], infos[1]);
}

// Always empty, because the player's other programs do not concern the game. See also profiling.get_all_process_info.
const char *GetRunningProcesses() { return ""; }

const std::string &GetUniversalLogInfo() {
    static std::string info; // stays once it is known
    if (info.empty()) info = Client().GetUniversalLogInfo();
    return info;
}

std::string GetSnagwellDeviceInfo(Arguments arguments) {
    const char *name;
    if (!arguments.TryParse("s", &name)) Raise(PyExc_RuntimeError, "GetSnagwellDeviceInfo error!");
    return Client().GetSnagwellDeviceInfo(name);
}

template <bool (IClient::*hand)(const IClient::SearchItem &)>
bool CallClient(const char *type, const char *title, const char *description, const char *image, const char *identifier,
                const char *keywords) {
    return (Client().*hand)({type, title, description, image, identifier, keywords});
}

constexpr PyMethodDef kFunctions[] = {
    Function<&IClient::OpenUrl>("open_url", "open_url(url) -> bool\n"
                                            "Opens an address in the player's browser. Always returns True."),
    Function<&IClient::OpenWebView>("open_web_view",
                                    "open_web_view(url)\n"
                                    "Shows a web page over the game, until the player or remove_web_view closes it."),
    Function<&IClient::RemoveWebView>("remove_web_view", "remove_web_view()\n"
                                                         "Closes the page of open_web_view."),
    Function<&IClient::SaveImageToAlbum>("save_image_to_album",
                                         "save_image_to_album(path)\n"
                                         "Copies an image file to the player's pictures folder. The path is one on the "
                                         "computer, not that of a resource."),

    Function<&IClient::GetUdid>("get_udid", "get_udid() -> str\n"
                                            "Returns a text that identifies this computer."),
    Function<GetIpInfos>("get_ip_infos",
                         "get_ip_infos() -> (address, mask)\n"
                         "Returns the network address of this computer and its mask, or two empty strings."),
    Function<&IClient::GetMacAddress>("get_mac_address", "get_mac_address() -> str\n"
                                                         "For hand-held devices. On the desktop, use get_udid."),
    Function<&IClient::GetNetworkType>("get_network_type", "get_network_type() -> int\n"
                                                           "For hand-held devices. Returns a NETWORK_ constant."),
    Function<&IClient::GetCountryCode>(
        "get_country_code", "get_country_code() -> str\n"
                            "Returns the international dialing code of the player's country, for example \"49\". "
                            "Returns an empty string if the language settings of the computer contain none."),
    Function<&IClient::GetAppName>("get_app_name", "get_app_name() -> str\n"
                                                   "Returns the file name of the client."),
    Function<&IClient::GetDistroId>("get_distro_id", "get_distro_id() -> str\n"
                                                     "For hand-held devices."),
    Function<&IClient::GetInfoPlist>("get_info_plist", "get_info_plist(key) -> str\n"
                                                       "For hand-held devices."),
    Function<&IClient::GetBatteryLevel>("get_battery_level", "get_battery_level() -> percent\n"
                                                             "For hand-held devices. Returns 100 on the desktop."),
    Function<GetRunningProcesses>("get_running_processes", "get_running_processes() -> ''\n"
                                                           "Always returns an empty string."),
    Function<&IClient::IsRunningOnEmulator>("is_running_on_emulator",
                                            "is_running_on_emulator() -> bool\n"
                                            "For hand-held devices. Returns True on the desktop."),
    Function<GetUniversalLogInfo>("ostrel_universal_log_info",
                                  "ostrel_universal_log_info() -> 'key=value,...'\n"
                                  "Returns facts about this computer in one line, for the log of a server."),

    Function<&IClient::SetDumpGame>("set_dump_game", "set_dump_game(game)\n"
                                                     "For hand-held devices."),
    Function<&IClient::SetDumpGameVersion>("set_dump_game_version", "set_dump_game_version(version)\n"
                                                                    "For hand-held devices."),
    Function<&IClient::SetDumpBasicInfo>("set_dump_basicinfo", "set_dump_basicinfo(info)\n"
                                                               "For hand-held devices."),
    Function<&IClient::SetDumpUserDesc>("set_dump_userdesc", "set_dump_userdesc(description)\n"
                                                             "For hand-held devices."),
    Function<&IClient::SetDumpInfo>("set_dump_info", "set_dump_info(key, value)\n"
                                                     "For hand-held devices."),
    Function<&IClient::PostScriptError>("post_script_error", "post_script_error(identify, content)\n"
                                                             "For hand-held devices."),
    Function<&IClient::PostSnagwellMessage>("post_snagwell_message", "post_snagwell_message(title, message)\n"
                                                                     "For hand-held devices."),
    Function<GetSnagwellDeviceInfo>("get_snagwell_device_info", "get_snagwell_device_info(name) -> str\n"
                                                                "For hand-held devices."),

    // Hand-held devices from here on.
    Function<ScheduleNotice>(
        "schedule_notice",
        "schedule_notice(delay_seconds = 60, badge_number = 1, text = '', sound_name = 'default') -> id\n"
        "For hand-held devices."),
    Function<&IClient::CancelNotice>("cancel_notice", "cancel_notice(id) -> bool\n"
                                                      "For hand-held devices."),
    Function<&IClient::RequestPushService>("request_push_service", "request_push_service()\n"
                                                                   "For hand-held devices."),
    Function<&IClient::CancelAllNotifications>("cancel_all_notifications", "cancel_all_notifications()\n"
                                                                           "For hand-held devices."),
    Function<&IClient::StartVibrate>("start_vibrate", "start_vibrate(milliseconds)\n"
                                                      "For hand-held devices."),
    Function<&IClient::StopVibrate>("stop_vibrate", "stop_vibrate()\n"
                                                    "For hand-held devices."),
    Function<&IClient::OpenGmWebView>("open_gm_web_view", "open_gm_web_view(role_id)\n"
                                                          "For hand-held devices."),
    Function<&IClient::ShowGmFloatButton>("show_gm_float_button", "show_gm_float_button(is_show, role_id, message)\n"
                                                                  "For hand-held devices."),
    Function<&IClient::SetCarelinkToken>("set_servdesk_token", "set_servdesk_token(token)\n"
                                                               "For hand-held devices."),
    Function<&IClient::StartUpdatingLocation>("start_updating_location", "start_updating_location() -> bool\n"
                                                                         "For hand-held devices."),
    Function<&IClient::StopUpdatingLocation>("stop_updating_location", "stop_updating_location()\n"
                                                                       "For hand-held devices."),
    Function<&IClient::OpenLocationSetting>("open_location_setting", "open_location_setting()\n"
                                                                     "For hand-held devices."),
    Function<&IClient::StartScreenRecording>("start_screen_recording", "start_screen_recording() -> bool\n"
                                                                       "For hand-held devices."),
    Function<&IClient::StopScreenRecording>("stop_screen_recording", "stop_screen_recording() -> bool\n"
                                                                     "For hand-held devices."),
    Function<&IClient::StartBroadcastLive>("start_broadcast_live",
                                           "start_broadcast_live(enableMic, enableCam) -> bool\n"
                                           "For hand-held devices."),
    Function<&IClient::StopBroadcastLive>("stop_broadcast_live", "stop_broadcast_live() -> bool\n"
                                                                 "For hand-held devices."),
    Function<&IClient::IsSupportBroadcastLive>("is_support_broadcast_live", "is_support_broadcast_live() -> bool\n"
                                                                            "For hand-held devices."),
    Function<&IClient::IsMicInBroadcastLiveEnabled>("is_mic_in_broadcast_live_enabled",
                                                    "is_mic_in_broadcast_live_enabled() -> bool\n"
                                                    "For hand-held devices."),
    Function<&IClient::IsCamInBroadcastLiveEnabled>("is_cam_in_broadcast_live_enabled",
                                                    "is_cam_in_broadcast_live_enabled() -> bool\n"
                                                    "For hand-held devices."),
    Function<&IClient::EnableMicInBroadcastLive>("enable_mic_in_broadcast_live",
                                                 "enable_mic_in_broadcast_live(enable)\n"
                                                 "For hand-held devices."),
    Function<&IClient::EnableCamInBroadcastLive>("enable_cam_in_broadcast_live",
                                                 "enable_cam_in_broadcast_live(enable)\n"
                                                 "For hand-held devices."),
    Function<&IClient::SetCoreSpotlightDomainIdentifier>("set_core_spotlight_domain_identifier",
                                                         "set_core_spotlight_domain_identifier(identifier)\n"
                                                         "For hand-held devices."),
    Function<CallClient<&IClient::AddCoreSpotlight>>(
        "add_core_spotlight", "add_core_spotlight(type, title, desc, image, unique_identifier, keywords) -> bool\n"
                              "For hand-held devices."),
    Function<&IClient::RemoveCoreSpotlightWithDomainIdentifier>(
        "remove_core_spotlight_with_domain_identifier", "remove_core_spotlight_with_domain_identifier(identifier)\n"
                                                        "For hand-held devices."),
    Function<&IClient::RemoveCoreSpotlightWithUniqueIdentifier>(
        "remove_core_spotlight_with_unique_identifier", "remove_core_spotlight_with_unique_identifier(identifier)\n"
                                                        "For hand-held devices."),
    Function<&IClient::RemoveAllCoreSpotlight>("remove_all_core_spotLight", "remove_all_core_spotLight()\n"
                                                                            "For hand-held devices."),
    Function<&IClient::SetUserActivityType>("set_user_acitivity_type", "set_user_acitivity_type(type)\n"
                                                                       "For hand-held devices."),
    Function<CallClient<&IClient::SetUserActivity>>(
        "set_user_activity", "set_user_activity(type, title, desc, image, userInfo, keywords) -> bool\n"
                             "For hand-held devices."),
};

} // namespace

FunctionTable PlatformFunctions() { return kFunctions; }

} // namespace kivo::python::game3d
