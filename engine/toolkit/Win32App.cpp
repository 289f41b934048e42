#include "engine/toolkit/Win32App.h"

#include "engine/common/log/DebugPrintf.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Path.h"
#include "engine/framework/SystemInfo.h"
#include "engine/framework/Utf16.h"
#include "engine/toolkit/IDialogs.h"
#include "engine/toolkit/Win32Window.h"
#include "platform/Desktop.h"
#include "platform/Files.h"
#include "platform/Network.h"
#include "platform/Process.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>

namespace kivo::toolkit {

namespace {

using platform::AdapterKind;
using platform::NetworkAdapter;

bool IsInUse(const NetworkAdapter &adapter) { return adapter.address != "0.0.0.0"; }

std::string FindHardwareAddress() {
    for (const NetworkAdapter &adapter : platform::ListNetworkAdapters()) {
        if (adapter.kind == AdapterKind::Other || !IsInUse(adapter)) continue;
        const auto &bytes = adapter.hardware;
        char text[18];
        std::snprintf(text, sizeof text, "%02X-%02X-%02X-%02X-%02X-%02X", bytes[0], bytes[1], bytes[2], bytes[3],
                      bytes[4], bytes[5]);
        return text;
    }
    return {};
}

void UpdateWindows() {
    // Loop over the handles, because a frame may close windows.
    std::vector<platform::WindowHandle> handles;
    for (const auto &[handle, window] : Win32Window::GetRegistry()) handles.push_back(handle);
    for (platform::WindowHandle handle : handles) {
        Win32Window *window = Win32Window::FindWindowByHandle(handle);
        if (!window || !window->IsUpdateEnabled()) continue;
        if (auto listener = window->GetWindowListener()) listener->OnUpdate(*window);
    }
}

} // namespace

Win32App::Win32App(std::string_view commandLine)
    : Implements(commandLine), folder_(framework::GetCurrentDir().ToString()) {
    countryCode_ = platform::CountryDiallingCode();
    appName_ = framework::GetExecutablePath().GetFileName();
}

void Win32App::Quit() { platform::PostQuitMessage(0); }

int Win32App::RunMessageLoop() {
    for (;;) {
        if (auto message = platform::TakeMessage()) {
            if (message->id == platform::message::Quit) return static_cast<int>(message->wParam);
            platform::DispatchMessage(*message);
            continue;
        }
        UpdateWindows();
        if (Win32Window::GetRegistry().empty()) platform::WaitMessage();
    }
}

std::string Win32App::GetUdid() {
    static std::string found;
    if (found.empty()) found = FindHardwareAddress();
    return found;
}

std::vector<std::string> Win32App::GetIpInfos() {
    for (const NetworkAdapter &adapter : platform::ListNetworkAdapters())
        if (adapter.kind == AdapterKind::Ethernet && IsInUse(adapter)) return {adapter.address, adapter.mask};
    return {};
}

std::string Win32App::GetUniversalLogInfo() {
    // Sorted by key, as the readers of the log expect.
    const std::pair<const char *, std::string> facts[] = {
        {"device_manufacturer", sys::GetDeviceManufacturer()},
        {"device_model", sys::GetDeviceModel()},
        {"isp", ""},
        {"mac_addr", GetUdid()},
        {"os_name", "windows"},
        {"os_ver", "1.0"},
        {"udid", GetUdid()},
    };
    std::string line;
    for (auto [key, value] : facts) {
        std::replace(value.begin(), value.end(), ',', '_');
        if (!line.empty()) line += ',';
        line.append(key).append("=").append(value);
    }
    return line;
}

bool Win32App::OpenUrl(const char *url) {
    if (!platform::OpenUrl(url)) common::LogWarning("Cannot open %s: install xdg-open (package xdg-utils).", url);
    return true;
}

void Win32App::OpenWebView(const char *url) {
    IWebBrowser *browser = Dialogs::Instance().webBrowser;
    if (!browser) return;
    const auto &windows = Win32Window::GetRegistry();
    if (!browser->HasParent() && !windows.empty()) browser->SetParentWindow(windows.begin()->first);
    if (browser->HasParent()) browser->Open(url);
}

void Win32App::RemoveWebView() {
    IWebBrowser *browser = Dialogs::Instance().webBrowser;
    if (browser && browser->HasParent()) browser->Close();
}

bool Win32App::SetClipboardText(const char *text) {
    std::u16string units; // checks the text, because other programs only accept valid UTF-8
    return sys::Utf8ToUtf16(text, units) && platform::SetClipboardText(text);
}

bool Win32App::GetClipboardText(std::string &text) {
    auto found = platform::GetClipboardText();
    if (found)
        text = *found;
    else
        common::DebugPrintf("GetClipBoardText: Error Code %d", ENODATA);
    return found.has_value();
}

bool Win32App::Restart() {
    if (isRestarted_) return true;
    isRestarted_ = platform::CanStart(framework::GetExecutablePath().ToString(), folder_);
    if (isRestarted_) Quit();
    return isRestarted_;
}

bool Win32App::Relaunch() {
    if (!isRestarted_ || platform::IsTerminationRequested()) return true; // Ctrl+C ends the game without a next run
    const int error = platform::ExecProgram({framework::GetExecutablePath().ToString(), "--Restart"}, folder_);
    common::DebugPrintf("Cannot restart the game: %s", std::strerror(error));
    return false;
}

int Win32App::SaveImageToAlbum(const char *path) {
    namespace fs = std::filesystem;
    const fs::path album = platform::PicturesFolder(), image = platform::FindPathNoCase(path);
    if (album.empty()) return EACCES;
    std::error_code error;
    std::string name = image.filename();
    for (int number = 1; !fs::copy_file(image, album / name, error) && error == std::errc::file_exists; ++number)
        name = image.stem().string() + " (" + std::to_string(number) + ")" + image.extension().string();
    if (error) common::LogWarning("Cannot copy %s to the player's pictures: %s", path, error.message().c_str());
    return error.value();
}

} // namespace kivo::toolkit
