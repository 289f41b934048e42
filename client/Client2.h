#pragma once

#include "client/ClientServices.h"
#include "engine/framework/DriverService.h"
#include "engine/game/loop/CppGame.h"

namespace kivo::client {

// The client's side of the engine: reads kivo.xml, sets up the log and the main window, gives the game what it starts
// with, and offers the platform to engine and scripts. It owns the main window. There is one; it lives until the
// process ends.
class Client2 final : public ClientServices {
public:
    static Client2 &Instance();

    // From kivo.xml to a game that is ready to start. After a failure the log says why, and Shutdown may follow.
    bool Create(game::CppGame &game, toolkit::KivoApp &app);
    // Before Create, for a run that records or replays. The function answers the open recorder; null ends the start.
    using RecorderSource = std::function<game::IEventRecorder *(utils::XmlDoc &config)>;
    void UseRecorder(RecorderSource source) { recorderSource_ = std::move(source); }
    // The window's end. The game has been shut down before.
    void Shutdown();

    game::CppGame *GetGame() const { return game_; } // null until Create
    void CenterWindow();
    // Draws in the size that the window has got, whoever has chosen it.
    void FollowWindow(int width, int height);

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
    game::GameParams params_; // handed to the game
    RecorderSource recorderSource_;
    bool isFullScreen_ = false; // as last asked for
};

} // namespace kivo::client
