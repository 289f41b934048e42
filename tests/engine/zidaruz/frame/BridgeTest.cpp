// Checks what the bridge passes to the UI kit: settings, time, files, and input.

#include "engine/framework/Clock.h"
#include "engine/game/input/InputHandler2.h"
#include "engine/zidaruz/hal/KivoCocosRenderer.h"
#include "platform/Input.h"
#include "platform/WindowTable.h"
#include "tests/support/uikit/UiRig.h"
#include "uikit/base/Log.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/event/EventKeyboard.h"
#include "uikit/event/EventMouse.h"
#include "uikit/event/EventTouch.h"
#include "uikit/event/IMEDispatcher.h"

#include <SDL.h>

namespace kivo::zidaruz {
namespace {

using namespace cocos2d;
using testing::ElementsAre;
using tests::UiRig;

// Without a configuration the renderer and the kit use these values; starting also writes the
// texture size limit to the log.
TEST(Settings, HaveDefaultsWithoutASection) {
    const UiRig rig;
    const KitSettings &kit = g_kitSettings;
    EXPECT_EQ(std::tuple(hal::g_currentRenderer->getVBSize(), kit.sharedTextureSize, kit.ttfFontCacheHotFrames,
                         kit.ttfLetterCacheRatio, kit.labelUndoPrepare, kit.mergeEnabled, kit.mergeGroups.size()),
              std::tuple(65536, 1024, 200, 0.2f, true, false, 0u));
    EXPECT_TRUE(rig.log.Has("gl.max_texture_size"));
}

TEST(Settings, AreReadOnceForAllRestarts) {
    UiRig rig(8, 8, R"(<zidaruz LogLevel="21" VBSize="7" SharedTextureSize="256" TtfFontCacheHotFrames="-1"
                                TtfLetterCacheRatio="0.5" EnableLabelUndoPrepare="false">
        <MergeSprite Enabled="true">
            <a/>
            <b Name="n" Regex="r" Algorithm="MaxRects" TextureSize="64" PackingTextureLimit="3" Format_PC="ETC1"/>
            <c Format_PC="PVRTC1_4bpp_RGBA, separate compressed alpha"/>
            <d Format_PC="PVRTC1_2bpp_RGB"/>
        </MergeSprite></zidaruz>)");
    // Wipes what the first start applied and ends the director. The next update starts the kit
    // again and has to bring back the configured values.
    setLogLevel(0);
    g_kitSettings = {};
    Director::getInstance()->end();
    rig.ui.Update();

    const KitSettings &kit = g_kitSettings;
    EXPECT_EQ(std::tuple(hal::g_currentRenderer->getVBSize(), kit.sharedTextureSize, kit.ttfFontCacheHotFrames,
                         kit.ttfLetterCacheRatio, kit.labelUndoPrepare, kit.mergeEnabled, kit.mergeVerboseLog),
              std::tuple(7, 256, -1, 0.5f, false, true, true));
    // Groups are named by their Name attribute, not by their element, so the empty one is "Unnamed
    // Group" and shows the defaults. The last two set nothing but a format and otherwise equal a
    // default struct. An alpha format of -1 means there is no separate one; the "separate
    // compressed alpha" format sets both fields to 11.
    EXPECT_THAT(kit.mergeGroups, ElementsAre(MergeGroupConfig{"Unnamed Group", ".*icon.*", "Lines", 1024, 1, 2, -1},
                                             MergeGroupConfig{"n", "r", "MaxRects", 64, 3, 14, -1},
                                             MergeGroupConfig{.pixelFormat = 11, .alphaPixelFormat = 11},
                                             MergeGroupConfig{.pixelFormat = 12}));
    // The configured level is 21, so 20 is dropped and 21 passes. It arrives in the engine's log
    // as level 20, after printf formatting has turned %% into %.
    rig.log.Clear();
    logWithLevel(20, "dropped");
    logWithLevel(21, "100%% written");
    logWithLevel(kLogError, "broken");
    std::vector<tests::CapturedLog::Line> lines = rig.log.Lines();
    // The loader thread may also log that it starts.
    std::erase_if(lines, [](const auto &line) { return line.channel != 14; });
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(std::tuple(lines[0].level, lines[0].text), std::tuple(20, "100% written"));
    EXPECT_TRUE(rig.log.Has("[ERROR] broken"));
}

TEST(Time, AStepIsAsLongAsAFrame) {
    UiRig rig;
    // The first update has no earlier frame to measure from, so its step is 0.
    for (const float step : {0.f, 1 / 30.f, 1 / 30.f}) {
        rig.ui.Update();
        EXPECT_FLOAT_EQ(Director::getInstance()->getDeltaTime(), step);
    }
}

TEST(Files, AreResourcesAndCompressedImagesReplaceOthers) {
    UiRig rig;
    // Each file contains its own name, so the content tells which file was opened. "a.png.cbk" is
    // a decoy: the extension is replaced, not extended.
    for (const char *name :
         {"ui/a.png", "ui/a.cbk", "ui/b.png", "ui/c.cbk", "ui/a.PNG", "ui/a.png.txt", "ui/a.png.cbk"})
        rig.folder.Write(name, name);
    FileUtils &files = *FileUtils::getInstance();
    files.addSearchPath("ui");
    // A .cbk wins over the image of the same name, is found even if that image does not exist, and
    // is not tried for "a.png.txt", where the last extension counts.
    for (auto [name, content] :
         {std::pair("a.png", "ui/a.cbk"), {"b.png", "ui/b.png"}, {"c.jpeg", "ui/c.cbk"}, {"a.png.txt", "ui/a.png.txt"}})
        EXPECT_EQ(files.getStringFromFile(name), content);
    // Not compared with a fixed content, because on a file system that ignores case "a.PNG" and
    // "a.png" are one file.
    EXPECT_NE(files.getStringFromFile("a.PNG"), "ui/a.cbk");
    // There is no c.tga and no c.bmp, only c.cbk: .tga is one of the extensions it replaces, .bmp
    // is not.
    EXPECT_TRUE(files.isFileExist("c.tga") && !files.isFileExist("c.bmp"));
    EXPECT_EQ(files.fullPathForFilename("ui\\b.png"), "ui/b.png");
    EXPECT_TRUE(files.isFileExist("common/shader/zidaruz/labelnormal.vs")); // from the last root
    EXPECT_EQ(files.getWritablePath(), rig.folder.Path().string() + "/");

    // 99 is a marker: a failed read returns null and leaves the size alone.
    size_t size = 99;
    EXPECT_FALSE(files.getFileData("none", "rb", &size) || size != 99);
    // The content is the path "ui/b.png", which has 8 characters and a 'b' at index 3.
    EXPECT_EQ(files.getFileData("b.png", "rb", &size)[3], 'b');
    EXPECT_EQ(size, 8u);
    EXPECT_EQ(rig.GetWarnings(), "[ERROR] getFileData File not found: \"none\",  \"\"!\n");
}

// Listens to keys, mouse and touches and writes what arrives into one string, so a test can
// compare kinds, numbers and order at once. The handlers of `ui` return true to keep an input from
// the game; a test causes this by naming an event in `stops`.
struct Input : testing::Test {
    Input() {
        auto *keys = EventListenerKeyboard::create();
        keys->setOnKeyPressedCallback([this](auto code, Event *event) { Record(event, "key", int(code)); });
        keys->setOnKeyReleasedCallback([this](auto code, Event *event) { Record(event, "up", int(code)); });

        auto *mouse = EventListenerMouse::create();
        mouse->setOnMouseDownCallback(
            [this](EventMouse *e) { Record(e, "press", e->getMouseButton(), e->getCursorY()); });
        mouse->setOnMouseUpCallback([this](EventMouse *e) { Record(e, "release", e->getMouseButton()); });
        mouse->setOnMouseMoveCallback([this](EventMouse *e) { Record(e, "move", e->getCursorX()); });
        mouse->setOnMouseScrollCallback(
            [this](EventMouse *e) { Record(e, "wheel", e->getScrollX(), e->getScrollY()); });

        auto *touches = EventListenerTouchOneByOne::create();
        // The comma expression returns true, which claims the touch; without it the listener would
        // get no moved, ended or cancelled events.
        touches->setOnTouchBeganCallback(
            [this](Touch *t, Event *e) { return Record(e, "began", t->getLocation().y), true; });
        touches->setOnTouchMovedCallback(
            [this](Touch *t, Event *e) { Record(e, "moved", t->getID(), t->getPressure()); });
        touches->setOnTouchEndedCallback([this](Touch *t, Event *e) { Record(e, "ended", t->getID()); });
        touches->setOnTouchCancelledCallback([this](Touch *t, Event *e) { Record(e, "cancelled", t->getID()); });
        // Listeners with a fixed priority need no node in a scene. Priority 0 is reserved for
        // those that have one.
        for (EventListener *listener : std::initializer_list<EventListener *>{keys, mouse, touches})
            EventDispatcher::getInstance()->addEventListenerWithFixedPriority(listener, 1);
    }
    // Appends the name and the numbers, cut to integers, so "press" with 1 and 2 becomes "press 1
    // 2".
    void Record(Event *event, const std::string &what, auto... numbers) {
        events += (events.empty() ? "" : ", ") + (what + ... + (" " + std::to_string(int(numbers))));
        if (what == stops) event->stopPropagation();
    }
    // Empties the record, so the next comparison sees just what came after this one.
    std::string TakeEvents() { return std::exchange(events, {}); }
    static auto Gesture(int kind) {
        auto event = std::make_shared<toolkit::GestureEvent>();
        event->data.kind = kind;
        return event;
    }

    // Must be declared before `ui`, which refers into it. The height of 32 explains the touch
    // positions: they count from the bottom, so a cursor at y = 2 begins a touch at 30.
    UiRig rig{64, 32};
    ZidarUZ &ui = rig.ui;
    std::string events, stops;
};

TEST_F(Input, KeysHaveTheCodesOfTheUiAndDoNotRepeat) {
    // Pairs of the window's key code and the UI's. Keys without a counterpart still cause an
    // event, with code 0.
    const std::pair<int, int> codes[] = {
        {8, 7},   {9, 8},    {13, 10},  {16, 12},  {17, 14},  {18, 16},  {19, 1},   {20, 11},  {27, 6},   {32, 59},
        {35, 24}, {36, 21},  {37, 26},  {38, 28},  {39, 27},  {40, 29},  {42, 3},   {45, 20},  {46, 23},  {48, 76},
        {57, 85}, {65, 124}, {90, 149}, {106, 33}, {107, 31}, {109, 32}, {111, 34}, {112, 47}, {123, 58}, {144, 30},
        {145, 2}, {33, 0},   {58, 0},   {91, 0},   {96, 0},   {124, 0},  {-1, 0}};
    for (auto [key, code] : codes) {
        EXPECT_FALSE(ui.OnKeyDown(key, 0, false));
        EXPECT_EQ(TakeEvents(), "key " + std::to_string(code)) << key;
    }
    stops = "key";
    EXPECT_TRUE(ui.OnKeyDown('A', 0, false));
    // The repeat leaves no event and is not kept from the game, although "key" is still being
    // stopped; neither is the release.
    EXPECT_FALSE(ui.OnKeyDown('A', 0, true) || ui.OnKeyUp('A', 0));
    EXPECT_EQ(TakeEvents(), "key 124, up 124");
}

TEST_F(Input, EachMouseButtonIsAlsoTouchZero) {
    // No call may return true, or || would skip the rest and the record would be too short.
    // Buttons 2 and 1 become 1 and 0. Moving without a button makes no touch event, and the click
    // and the gesture leave no trace.
    EXPECT_FALSE(ui.OnMouseMove(0, {1, 1}) || ui.OnMouseDown(2, 0, {5, 2}) || ui.OnMouseDrag(2, 0, {7, 2}) ||
                 ui.OnMouseUp(2, 0, {}) || ui.OnMouseMove(0, {9, 1}) || ui.OnMouseWheel(0, {}, -120) ||
                 ui.OnMouseClick(1, 0, {}, 1) || ui.OnGesture(Gesture(16)));
    EXPECT_EQ(TakeEvents(), "move 1, press 1 2, began 30, move 7, moved 0 0, release 1, ended 0, move 9, wheel -120 0");
}

TEST_F(Input, TouchZeroFollowsOneButtonAtATime) {
    const auto both = [this] {
        // Two named results, because the order in which arguments of one call are evaluated is not
        // fixed.
        const bool isFirstTaken = ui.OnMouseDown(2, 0, {5, 2}), isSecondTaken = ui.OnMouseDown(1, 0, {5, 3});
        ui.OnMouseUp(2, 0, {});
        ui.OnMouseDrag(1, 0, {7, 2});
        ui.OnMouseUp(1, 0, {});
        return std::pair(isFirstTaken, isSecondTaken);
    };
    for (const bool isPressStopped : {false, true}) {
        stops = isPressStopped ? "press" : "";
        EXPECT_EQ(both(), std::pair(isPressStopped, isPressStopped));
        // The second press cancels the touch and begins it anew at 32 - 3 = 29. From then on the
        // touch belongs to that button, so releasing the first one does not end it.
        EXPECT_EQ(TakeEvents(), "press 1 2, began 30, press 0 3, cancelled 0, began 29, release 1, move 7, moved 0 0, "
                                "release 0, ended 0");
    }
    // Once a touch's beginning is stopped, the touch stays with its button: the second press
    // neither cancels nor restarts it, but is still kept from the game. After the first release,
    // the drag is a mere move.
    stops = "began";
    EXPECT_EQ(both(), std::pair(true, true)) << "whoever drags keeps the mouse to the UI";
    EXPECT_EQ(TakeEvents(), "press 1 2, began 30, press 0 3, release 1, ended 0, move 7, release 0");
}

TEST_F(Input, AStoppedPressAlsoStopsItsClickAndTaps) {
    for (const char *stopped : {"press", "began"}) {
        stops = stopped;
        EXPECT_TRUE(ui.OnMouseDown(1, 0, {}));
        // The release goes through to the game; what is held back is the click and the gestures
        // that follow from the press.
        EXPECT_FALSE(ui.OnMouseUp(1, 0, {}));
        EXPECT_EQ(TakeEvents(), "press 0 0, began 32, release 0, ended 0");
        EXPECT_TRUE(ui.OnMouseClick(1, 0, {}, 1) && ui.OnGesture(Gesture(16)) && ui.OnGesture(Gesture(128)));
        // Another kind of gesture passes even now, and a second click shows that the hold does not
        // last.
        EXPECT_FALSE(ui.OnGesture(Gesture(2)) || ui.OnTouchesBegan({}, {}) || ui.OnMouseClick(1, 0, {}, 1));
    }
}

TEST_F(Input, PassesAllTouchesOfTheFirstList) {
    auto touch = [](int id, int y) {
        return std::make_shared<toolkit::Touch>(toolkit::Touch{.id = id, .y = y, .pressure = 3});
    };
    stops = "began";
    // The touch with id 5 is in the second list and leaves no event. Ids 7 and 9 become 0 and 1 in
    // order of arrival.
    EXPECT_TRUE(ui.OnTouchesBegan({touch(7, 1), touch(9, 2)}, {touch(5, 3)}));
    EXPECT_FALSE(ui.OnTouchesMoved({touch(9, 4)}, {}) || ui.OnTouchesEnded({touch(9, 4)}, {}) ||
                 ui.OnTouchesCancelled({touch(7, 1)}, {}));
    EXPECT_EQ(TakeEvents(), "began 31, began 30, moved 1 3, ended 1, cancelled 0");
}

TEST_F(Input, CharactersGoToTheAttachedField) {
    struct Field : IMEDelegate {
        // A return detaches the field from within the call that delivers it, and that character
        // still counts as taken.
        void insertText(std::string_view more) override { more == "\r" ? void(detachWithIME()) : void(text += more); }
        void deleteBackward() override { text += '<'; }
        std::string text;
    } field;
    auto type = [&](int character) {
        const auto event = std::make_shared<toolkit::CharEvent>();
        event->character = character;
        return ui.OnChar(event);
    };
    EXPECT_FALSE(type('x'));
    field.attachWithIME();
    // All of these are taken, but neither the surrogate halves nor 0x1F600 add any text. Of the
    // three inputs with code 8, two reach deleteBackward.
    for (int character : {int('a'), 0xE9, 0x4E2D, 8, 0xD83D, 0xDE00, 0x1F600}) EXPECT_TRUE(type(character));
    ui.OnKeyDown(8, 0, false);
    ui.OnKeyDown(8, 0, true);
    EXPECT_TRUE(type('\r'));
    EXPECT_FALSE(type('x'));
    EXPECT_EQ(field.text, "aé中<<");

    // The key that opens a text field must not type anything into it, even if it is held down.
    ui.OnKeyDown('T', 0, false);
    field.attachWithIME();
    EXPECT_FALSE(type('t'));
    ui.OnKeyDown('T', 0, true);
    EXPECT_FALSE(type('t'));
    ui.OnKeyUp('T', 0);
    EXPECT_TRUE(type('u'));
    EXPECT_EQ(field.text, "aé中<<u");
}

TEST_F(Input, AnAttachedFieldEnablesTheInputMethod) {
    struct Field : IMEDelegate {
        void insertText(std::string_view) override {}
        void deleteBackward() override {}
        void showComposition(std::string_view text) override { composition = text; }
        Rect findCaret() override { return {10, 20, 0, 5}; }
        std::string composition;
    } field;
    const auto composes = [] { return SDL_EventState(SDL_TEXTEDITING, SDL_QUERY) == SDL_ENABLE; };
    platform::EnableInputMethod(false);
    EXPECT_FALSE(composes());
    field.attachWithIME();
    // The attached field turns the input method on by the next update, and after detaching the one
    // below turns it off.
    ui.Update();
    EXPECT_TRUE(composes());

    // The events carry the window's id so that they count as input to the rig's window.
    const uint32_t window = SDL_GetWindowID(platform::detail::FindWindow(rig.GetWindow())->sdl);
    SDL_Event first{.edit = {.type = SDL_TEXTEDITING, .windowID = window, .text = "ni"}};
    // A composition can come in pieces: this one starts at 2, right after "ni", so the field has
    // to see "nihao".
    SDL_Event second{.edit = {.type = SDL_TEXTEDITING, .windowID = window, .text = "hao", .start = 2}};
    SDL_PushEvent(&first);
    SDL_PushEvent(&second);
    // Handles the pushed events before the update that the field is checked after.
    while (platform::TakeMessage()) {
    }
    ui.Update();
    EXPECT_EQ(field.composition, "nihao");

    field.detachWithIME();
    ui.Update();
    EXPECT_FALSE(composes()) << "the keys are the game's again";
    // This setting is not part of the rig, so it is turned on again for whatever runs next.
    platform::EnableInputMethod(true);
}

TEST_F(Input, StoppedEventsReachTheGameOnlyIfTheUiIsPassing) {
    struct Game : game::PassiveUI<> {
        bool OnKeyDown(int, int, bool) override { return ++keys; }
        const char *GetName() const override { return "pygame"; }
        int keys = 0;
    } game;
    game::InputHandler2 input;
    // The UI comes before the game, so its result decides whether the game is asked.
    input.AddUI(&ui, false);
    input.AddUI(&game, false);
    // Reads and resets the count, so each check covers one key press.
    auto reachesTheGame = [&] { return input.OnKeyDown('A', 0, false), std::exchange(game.keys, 0); };
    EXPECT_TRUE(reachesTheGame());
    stops = "key";
    EXPECT_FALSE(reachesTheGame());
    // A passing UI still gets the key, and stopping the event no longer keeps it from the game.
    ui.SetPassing(true);
    EXPECT_TRUE(reachesTheGame());
}

} // namespace
} // namespace kivo::zidaruz
