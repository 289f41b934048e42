#include "client/ClientMain.h"

#include "client/KivoPlugin.h"
#include "client/PluginHost.h"
#include "engine/common/log/LogPrint.h"
#include "engine/game/crash/ExceptDumper.h"
#include "engine/kvapp/KVAppPlugin.h"
#include "engine/kvmedia/KVMediaPlugin.h"
#include "engine/kvruvolive/KVRuvoLivePlugin.h"
#include "platform/Descriptor.h"
#include "platform/DisplayLoss.h"
#include "platform/Process.h"

namespace kivo::client {

int RunClient(std::span<char *const> arguments) {
    platform::FillStandardDescriptors();
    game::ExceptDumper &dumper = game::ExceptDumper::Instance();
    dumper.InstallFilter(); // before anything that may fail
    platform::RaiseDescriptorLimit();
    platform::OnDisplayLoss([] { common::LogError("The connection to the display was lost, so the game ends"); });
    constexpr int width = 1024;
    constexpr int height = 768;
    const auto [x, y] = platform::CenterOnScreen({width, height});
    win32::AppParams params{.title = "Kivo", .client = {x, y, x + width, y + height}};
    for (size_t i = 0; i < arguments.size(); ++i) {
        if (i > 0) params.commandLine += ' ';
        params.commandLine += arguments[i];
    }
    const auto kivo = std::make_shared<KivoPlugin>();
    const std::shared_ptr<win32::IPlugin> plugins[] = {kivo, app::GetAppPlugin(), media::KVMediaPlugin::Instance(),
                                                       ruvolive::GetRuvoLivePlugin()};
    for (const auto &plugin : plugins) win32::PluginHost::Instance().RegisterPlugin(plugin->GetName(), plugin, false);
    int result = win32::RunApplication(params);
    dumper.RemoveFilter();
    platform::DisablePipeLocking();
    return kivo->GetApp()->Relaunch() ? result : 1;
}

} // namespace kivo::client
