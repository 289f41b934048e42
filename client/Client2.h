#pragma once

#include "client/ClientServices.h"
#include "engine/framework/DriverService.h"
#include "engine/game/loop/CppGame.h"

namespace kivo::client {

// The client's main object. Reads kivo.xml, sets up the log and the main window, passes the game its start parameters,
// and implements IClient, through which the engine and scripts use the platform. Owns the main window. A singleton that
// lives until the process ends.
class Client2 final : public ClientServices {
public:
    static Client2 &Instance();

    // Reads kivo.xml and prepares everything, up to a game that is ready to start. On failure it logs the reason, and
    // Shutdown may be called.
    bool Create(game::CppGame &game, toolkit::KivoApp &app);
    // Call before Create to record or replay a run. The function returns the open recorder. If it returns null, Create
    // fails.
    using RecorderSource = std::function<game::IEventRecorder *(utils::XmlDoc &config)>;
    void UseRecorder(RecorderSource source) { recorderSource_ = std::move(source); }
    // Closes the main window. Shut down the game first.
    void Shutdown();

    game::CppGame *GetGame() const { return game_; } // null until Create
    // Also keeps CenterWindow from moving the window.
    bool SetWindowPos(int x, int y) override;
    // Called when the game has started, because it may have changed the size of the window.
    void CenterWindow();
    // Sets the game's resolution to the size that the window has now.
    void AdoptWindowSize(int width, int height);

private:
    Client2();
    bool Init();
    bool LoadConfig();
    bool InitWindow();
    void InitGame();
    bool ResizeWindow(int width, int height, bool isFullScreen);
    void InitLog(const utils::XmlDoc &config);
    void InitDumper(const utils::XmlDoc &config);

    framework::ServiceDriver driver_{0};
    framework::DriverService services_{driver_};
    game::CppGame *game_ = nullptr;
    game::GameParams params_; // moved to the game by Create
    RecorderSource recorderSource_;
    bool isFullScreen_ = false; // as last requested
    bool isPlaced_ = false;     // the game has chosen the window's position
};

} // namespace kivo::client
