#include "client/KivoPlugin.h"
#include "client/PluginHost.h"
#include "engine/game/crash/ExceptDumper.h"

int main(int argumentCount, char **arguments) {
    kivo::game::ExceptDumper &dumper = kivo::game::ExceptDumper::Instance();
    dumper.InstallFilter(); // before anything that may fail
    constexpr int width = 1024;
    constexpr int height = 768;
    platform::Size screen = platform::GetScreenSize();
    int x = (screen.width - width) / 2;
    int y = (screen.height - height) / 2;
    kivo::win32::AppParams params{.title = "Kivo", .client = {x, y, x + width, y + height}};
    for (int i = 1; i < argumentCount; ++i) {
        if (i > 1) params.commandLine += ' ';
        params.commandLine += arguments[i];
    }
    auto plugin = std::make_shared<kivo::client::KivoPlugin>();
    kivo::win32::PluginHost::Instance().RegisterPlugin(plugin->GetName(), plugin, false);
    int result = kivo::win32::RunApplication(params);
    dumper.RemoveFilter();
    return result;
}
