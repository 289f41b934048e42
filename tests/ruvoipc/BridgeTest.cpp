#include "platform/Library.h"
#include "ruvoipc/IPCExports.h"
#include "tests/support/RuvoFolder.h"

#include <gmock/gmock.h>

using namespace kivo::ruvoipc;
using namespace std::literals;
using testing::ElementsAre, testing::HasSubstr, testing::MatchesRegex;
using Lines = std::vector<std::string>;

// Returns an exported function from this test's copy of the library.
#define IPC(name) reinterpret_cast<decltype(&IPC##name)>(platform::FindSymbol(library, "IPC" #name))

namespace {

struct Sink final : IRuvoEventSink, IWeiboEventSink {
    template <class... Arguments>
    void Record(const char *name, const Arguments &...arguments) {
        EXPECT_EQ(std::this_thread::get_id() == thread, name != "WeiboLoggedOut"sv || !isAskedToSignOut) << name;
        std::ostringstream line;
        line << name;
        ((line << ' ' << arguments), ...);
        if (inside) std::exchange(inside, nullptr)();
        std::lock_guard lock(mutex);
        received.push_back(line.str());
    }
    static std::string Bytes(const void *list, int size) { return {static_cast<const char *>(list), size_t(size)}; }

    void OnRuvoStarted(int port) override { Record("Started", port != 0); }
    void OnRuvoLoggedIn(int a) override { Record("LoggedIn", a); }
    void OnChannelCreated(int a, const char *b) override { Record("Created", a, b); }
    void OnChannelJoined(int a, int b) override { Record("Joined", a, b); }
    void OnChannelClosed(int a, int b) override { Record("Left", a, b); }
    void OnRuvoClosed(int a) override { Record("Closed", a); }
    void OnTempRoomOwnerSet(int a, int b) override { Record("Owner", a, b); }
    void OnOwnRoomList(int a, const void *list, int size) override { Record("OwnRooms", a, Bytes(list, size)); }
    void OnRoomIdChecked(int a, const char *b, bool c) override { Record("Checked", a, b, c); }
    void OnRoomMemberChanged(int a, const char *b) override { Record("Member", a, b); }
    void OnGameUserList(int a, const void *list, int size) override { Record("Users", a, Bytes(list, size)); }
    void OnGameRoomList(int a, const void *list, int size) override { Record("Rooms", a, Bytes(list, size)); }
    void OnWeiboLoggedIn(int a, int b, const char *c) override { Record("WeiboLoggedIn", a, b, c); }
    void OnLoginStatus(int a, int b) override { Record("LoginStatus", a, b); }
    void OnRuvoControlled(int a, int b) override { Record("Controlled", a, b); }
    void OnWeiboLoggedOut(int a, int b) override { Record("WeiboLoggedOut", a, b); }
    void OnWeiboShown(int a, int b) override { Record("Shown", a, b); }
    void OnWeiboRelationCreated(int a, int b) override { Record("Relation", a, b); }
    void OnRuvoReset(int a) override { Record("Reset", a); }
    void OnRoomConfigured(int a, int b, const char *c) override { Record("Configured", a, b, c); }
    void OnRoomRecentlyJoined(const char *a) override { Record("Recently", a); }
    void OnRuvoStatusChanged(const char *a) override { Record("Status", a); }
    void OnWeiboReceived(int a, const std::string &b) override { Record("Received", a, b); }

    const std::thread::id thread = std::this_thread::get_id();
    bool isAskedToSignOut = false;
    std::function<void()> inside; // runs once, within the next call
    std::mutex mutex;
    Lines received;
};

struct Bridge : testing::Test, kivo::tests::RuvoFolder {
    ~Bridge() override { platform::FreeLibrary(library); }

    void Start() {
        ASSERT_EQ(IPC(StartRuvoEx)(Client("Ruvo").c_str(), "game", "u1", 0, 2, "-x \"a b\"", &sink, 0), 1);
        ASSERT_THAT(TakeEvents(1), ElementsAre("Started 1"));
        ASSERT_THAT(Texts(1), ElementsAre(MatchesRegex(R"(0 \{"type":"start-ruvo","port":[0-9]+,"rid":-12\})")));
    }
    void Do(const std::string &python) { EXPECT_TRUE(IPC(RuvoControl)(0, 0, python.c_str())); }

    // Both functions wait until at least `count` lines have arrived. They return and remove them.
    Lines TakeEvents(size_t count) {
        Until([&] {
            std::lock_guard lock(sink.mutex);
            return sink.received.size() >= count;
        });
        std::lock_guard lock(sink.mutex);
        return std::exchange(sink.received, {});
    }
    Lines Texts(size_t count, decltype(&IPCGetJsonData) take = nullptr) {
        Lines texts;
        Until([&] {
            char buffer[200];
            for (int code; (take ? take : IPC(GetRuvoNotify))(buffer, sizeof buffer, &code);)
                std::erase_if(texts.emplace_back(std::to_string(code) + " " + buffer),
                              [](char c) { return c == '\t' || c == '\n'; });
            return texts.size() >= count;
        });
        return texts;
    }
    std::string Channel(int size) {
        char text[20];
        const int result = IPC(GetRuvoChannelId)(text, size);
        return result ? std::to_string(result) : text;
    }

    Sink sink;
    platform::Library library = platform::LoadLibrary(Client("ruvoipc.dll"));
};

TEST_F(Bridge, SendsCommandsInOrder) {
    EXPECT_FALSE(IPC(SetTempRoomOwner)(1)) << "there is no client yet";
    EXPECT_TRUE(IPC(CloseRuvo)());
    Start();
    EXPECT_EQ(IPC(IsStartRuvo)(), 2);
    EXPECT_EQ(IPC(StartRuvo)(Client("Ruvo").c_str(), "game", nullptr, 0, nullptr, 0), 0);
    EXPECT_FALSE(IPC(JoinRuvoChannelNotAuth)(1, nullptr) || IPC(SetRoomConfig)(nullptr) || IPC(WeiboShow)(1, 2));

    const std::string abc = "'900150983cd24fb0d6963f7d28e17f72'", empty = "'d41d8cd98f00b204e9800998ecf8427e'";
    const std::pair<bool, std::string> commands[] = {
        {IPC(LoginRuvo)("<a&", nullptr, "abc", false, "c", "d", 1, 2),
         "LoginRuvo['<a&', '', " + abc + ", 'c', 'd', 1, 2]"},
        {IPC(CreateRuvoChannel)(1, "a", "b", 2), "CreateRuvoChannel['a', 'b', 2, 1]"},
        {IPC(CreateRuvoTeamChannel)(1, "a", "b", 2, "c"), "CreateRuvoTeamChannel['a', 'b', 2, 1, 'c']"},
        {IPC(JoinRuvoChannel)(1, "123-456", "abc", true), "JoinRuvoChannel[123, 'abc', 1, 1, 0, 456]"},
        {IPC(JoinRuvoChannelNotAuth)(1, "T77"), "JoinRuvoChannel[-77, " + empty + ", 1, 0, 0, 0]"},
        {IPC(JoinRuvoChannelByForceId)(1, "abc", "abc", false), "JoinRuvoChannel[0, " + abc + ", 1, 0, 1, 0]"},
        {IPC(JoinRuvoChannelByTag)(1, "a"), "JoinRuvoChannelByTag['a', '', 1, '']"},
        {IPC(JoinRuvoTeamChannel)(1, "t7", nullptr, "a", false), "JoinRuvoTeamChannel[-7, " + empty + ", 1, 'a']"},
        {IPC(CloseRuvoChannel)(1, "15"), "CloseRuvoChannel[1, 15]"},
        {IPC(GetRuvoLoginStatus)(9, "a", "b"), "GetRuvoLoginStatus['a', 'b', 9]"},
        {IPC(SetTempRoomOwner)(1), "SetTempRoomOwner[1]"},
        {IPC(SetDockWnd)(0x500000007, 2, 0x12345), "SetDockWnd[7, 140101]"},
        {IPC(GetOwnRoomBySelf)(1), "GetOwnRoomBySelf[1]"},
        {IPC(CheckRoomId)(1, "1a"), "CheckRoomId[1, 0]"},
        {IPC(GetGameUserList)(1), "GetGameUserList[1]"},
        {IPC(ShowRoomForm)(true), "ShowRoomForm[1]"},
        {IPC(SetRoomConfig)("a"), "SetRoomConfig['a']"},
        {IPC(GetGameRoomList)(1), "GetGameRoomList[1]"},
        {IPC(RuvoControl)(1, 2, nullptr), "RuvoControl[1, 2, '']"},
        {IPC(OpenRuvoLive)(1, "a"), "WeiboLogin[1, 'a']"},
        {IPC(WeiboSend)(1, "a"), "WeiboSend[1, 'a']"},
        {IPC(WeiboRelationCreate)(1, "a", "b"), "WeiboRelationCreate[1, 'a', 'b']"},
        {IPC(ResetRuvo)(), "ResetRuvo[]"}};
    const Lines calls = Calls(std::size(commands) + 1);
    EXPECT_THAT(
        calls.at(0),
        MatchesRegex(
            R"(Ruvo in client: -app\|game\|-ruvolibfm\|-?[0-9]+_[0-9]+\|-port\|[0-9]+\|-uid\|u1\|-silent2\|-x\|a b)"));
    for (size_t i = 0; const auto &[isQueued, call] : commands) EXPECT_EQ(isQueued ? calls.at(++i) : "refused", call);
    EXPECT_THAT(TakeEvents(1), ElementsAre("LoginStatus 9 3"));
    EXPECT_THAT(Texts(1), ElementsAre(R"(9 {"type":"login-status","status":3})"));
    EXPECT_EQ(IPC(GetWeiboDefaultPage)(), 4);
    EXPECT_EQ(platform::ReadSetting("Ostrel/Ruvo", "WeiboResPath_game"), Client());

    IPC(CloseRuvo)();
    EXPECT_EQ(Calls(calls.size() + 1).back(), "CloseRuvo[]");
    EXPECT_TRUE(Until([&] { return !IPC(IsStartRuvo)() && !IPC(SetTempRoomOwner)(1); }));
    platform::FreeLibrary(std::exchange(library, nullptr));
    EXPECT_THAT(Read("client/Trace_Log.txt"),
                MatchesRegex(R"(\[[0-9/]+ [0-9:]{12}\]\[[0-9]+\]\[[0-9]{4,}\] ClientStartRuvo begin)"
                             "\r\n.*Process Success\n\r\n"));
}

TEST_F(Bridge, PassesClientCallsToTheSinkAndAsText) {
    Start();
    EXPECT_THAT((Lines{Channel(3), Channel(4)}), ElementsAre("-2", "T12"));
    const std::array<std::string, 3> events[] = {
        {"'onLoginRuvo'", "LoggedIn 0", R"(0 {"type":"login-ruvo","res":0})"},
        {"'onLoginRuvo', 'wrong kind'"},
        {"'OnCreateRuvoChannel', -5, 2", "Created 2 T5", R"(2 {"type":"create-channel","res":-5})"},
        {"'OnJoinRuvoChannel', 1, 2", "Joined 2 1", R"(2 {"type":"join-channel","res":1})"},
        {"'OnCloseRuvoChannel', 1, 2", "Left 1 2", R"(2 {"type":"close-channel","res":1})"},
        {"'OnSetChannelID', 44"},
        {"'OnSetTempRoomOwner', 1, 2", "Owner 2 1"},
        {"'OnGetOwnRoomBySelf', 7, 2, -15, 3", "OwnRooms 7 \2\0\0\0\3\0T15\1\0"s
                                               "3"},
        {"'OnGetGameUserList', 7, 2, 'x'", "Users 7 \2\0\0\0\1\0x\0\0"s},
        {"'OnGetGameUserList', 7, 2000000000"},
        {"'OnGetGameRoomList', 7, 1, 258, -1, 'x'", "Rooms 7 \1\0\0\0\2\1\0\0\xFF\xFF\xFF\xFF\1\0x"s},
        {"'PushRoomRecentlyJoin', 5"},
        {"'PushRoomRecentlyJoin', '<x>'", "Recently <x>"},
        {"'OnCheckRoomId', 1, -2, 7", "Checked 1 T2 1"},
        {"'OnRoomMemberChange', 1, 'a\"'", "Member 1 a\"", R"(0 {"type":"room-member-change","nrid":1,"nick":"a\""})"},
        {"'OnWeiboSend', 1"},
        {"'OnWeiboShow', 1, 2"},
        {"'OnWeiboLogout', 1"},
        {"'OnWeiboRelationCreate', 1, 2", "Relation 1 2"},
        {"'OnRuvoControl', 7, 8", "Controlled 7 8", R"(7 {"type":"control-ruvo","res":8})"},
        {"'OnRoomConfig', 5, 'x'", "Configured 1 5 x", R"(0 {"type":"room-config","res":5,"data":"x"})"}};
    Lines received, texts;
    for (const auto &[call, line, text] : events) {
        Do("call(" + call + ")");
        if (!line.empty()) received.push_back(line);
        if (!text.empty()) texts.push_back(text);
    }
    EXPECT_EQ(TakeEvents(received.size()), received);
    EXPECT_EQ(Texts(texts.size()), texts);
    EXPECT_EQ(Channel(20), "44");

    Do("note(len(call('system.listMethods'))); call('OnResetRuvo', 3)");
    EXPECT_THAT(TakeEvents(1), ElementsAre("Reset 3"));
    EXPECT_THAT(Texts(1), ElementsAre(R"(0 {"type":"reset-ruvo","res":3})"));
    EXPECT_EQ(Calls(0).back(), "27");
    EXPECT_EQ(Channel(20), "-1");
    EXPECT_EQ(IPC(IsStartRuvo)(), 0);
    EXPECT_TRUE(Until([&] { return !IPC(SetTempRoomOwner)(1); }));
}

TEST_F(Bridge, SkipsNestedCallsAndDropsPendingOnesAtTheEnd) {
    Start();
    sink.inside = [&] {
        Do("call('OnRoomMemberChange', 1, 'skipped'); call('OnRoomConfig', 1, 'skipped')");
        Texts(3);
        Until([] { return true; });
    };
    Do("call('onLoginRuvo', 1)");
    EXPECT_THAT(TakeEvents(1), ElementsAre("LoggedIn 1"));

    // The client reports its port again during a call, while this thread dispatches no messages.
    Do("call('OnRoomConfig', 1, 'dropped'); call('OnStartRuvo', port)");
    IPC(WeiboDestroyRpcService)(0);
    while (IPC(IsStartRuvo)()) std::this_thread::yield();
    EXPECT_EQ(platform::TakeMessage(), std::nullopt);
    EXPECT_THAT(TakeEvents(0), ElementsAre());
}

TEST_F(Bridge, RemembersTheRoleOfTheMicroblog) {
    Start();
    EXPECT_THAT((std::array{IPC(WeiboRegCallback)(&sink), IPC(WeiboRegCallback)(&sink)}), ElementsAre(0, -1));
    Do("call('OnWeiboLogin', 1, 0, 'role'); call('OnWeiboRecv', 2, 'a'); call('OnWeiboRelationCreateGetRoleId', 3, 0, "
       "'a', 'b')");
    EXPECT_THAT(TakeEvents(1), ElementsAre("WeiboLoggedIn 1 0 role"))
        << "without the overlay's libraries nobody is signed in";
    EXPECT_THAT(Calls(4), ElementsAre(testing::_, testing::_, "OnWeiboRecvError[2, 'a']",
                                      R"(WeiboSend[3, '{"roleid":"a","roleid2":"b","msg":1291}'])"));

    for (const char *name : {"libpipwarden.so", "libruvod3d9.so"})
        std::filesystem::copy_file(KIVO_RUVO_STUB, Client(name));
    IPC(WeiboLogin)(0, "");
    Do("call('OnWeiboLogin', 1, 0, 'role', 4, 5, 'videos'); call('OnWeiboRecv', 2, 'a'); call('OnWeiboShow', 1, 2);"
       "call('OnWeiboRelationCreateGetRoleId', 3, 5)");
    EXPECT_THAT(TakeEvents(4), ElementsAre("WeiboLoggedIn 1 0 role", "Received 2 a", "Shown 1 2", "Relation 3 5"));
    std::thread([&] { // its thread-local text must not keep the library loaded after the thread has ended
        EXPECT_STREQ(IPC(WeiboGetRoleId)(), "role");
        EXPECT_STREQ(IPC(WeiboGetVideos)(), "videos");
    })
        .join();
    EXPECT_THAT((std::array{IPC(WeiboGetRoleInitCode)(), IPC(WeiboGetRoleFirstUse)()}), ElementsAre(4, 5));

    Do("call('OnWeiboLogout', 6); call('OnWeiboLogin', 1, 1, 'other')");
    EXPECT_THAT(TakeEvents(2), ElementsAre("WeiboLoggedOut 6 0", "WeiboLoggedIn 1 1 other"));
    EXPECT_EQ(IPC(WeiboRegCallback)(&sink), 0);
    sink.isAskedToSignOut = true;
    EXPECT_TRUE(IPC(WeiboLogout)(7, ""));
    EXPECT_THAT(TakeEvents(1), ElementsAre("WeiboLoggedOut 7 0"));
    EXPECT_EQ(Read("overlay.txt"), "init 1;end;end;");
}

TEST_F(Bridge, ReportsTheClientStatusAndItsDeath) {
    Start();
    Do("hang_up(); status(14)");
    EXPECT_THAT(TakeEvents(1), ElementsAre(R"(Status {"type": "RuvoStatusChanged", "status": 14, "pre_status": 0})"));
    EXPECT_EQ(IPC(GetRuvoStatus)(), 14);
    Do("status(11, -100000); die()");
    EXPECT_THAT(TakeEvents(2), ElementsAre(HasSubstr(R"("status": 15, "pre_status": 14)"), "Closed 0"))
        << "the older write does not count";
    EXPECT_THAT(Texts(2), ElementsAre(testing::_, R"(0 {"type":"status-changed","status":15,"prestatus":14})"));
    EXPECT_EQ(IPC(GetRuvoStatus)(), 0);

    // This client does not update its status when it dies. The bridge notices the closed connection.
    Start();
    Do("status(12, -100000); die()");
    EXPECT_THAT(TakeEvents(1), testing::Contains("Closed 0"));
    IPC(CloseRuvo)();
    Start();
}

TEST_F(Bridge, StartsNoSecondClient) {
    Start();
    Do("status(10); call('OnCloseRuvo', 4)");
    EXPECT_TRUE(Until([&] { return !IPC(IsStartRuvo)(); }));
    EXPECT_EQ(IPC(StartRuvo)(Client("Ruvo").c_str(), "", "", 0, &sink, 0), 1);
    EXPECT_TRUE(Until([&] { return Read("client/Trace_Log.txt").find("Update return") != std::string::npos; }));
    EXPECT_EQ(IPC(GetRuvoStatus)(), 10);
    EXPECT_EQ(Calls(0).size(), 2u);
}

TEST_F(Bridge, EndsDuringAnUnansweredCallAndDeletesItsSharedNames) {
    Start();
    Do("time.sleep(1000)");
    const std::string start = Calls(2).front(),
                      name = start.substr(start.find("fm|") + 3, start.find("|-port") - start.find("fm|") - 3);
    const auto countNamed = [&] {
        return std::ranges::count_if(std::filesystem::directory_iterator("/dev/shm"),
                                     [&](const auto &entry) { return entry.path().string().ends_with(name); });
    };
    EXPECT_EQ(countNamed(), 2);
    EXPECT_TRUE(IPC(ShowRoomForm)(true));
    platform::FreeLibrary(std::exchange(library, nullptr));
    EXPECT_EQ(countNamed(), 0);
}

TEST_F(Bridge, PreStartsClientsAndIgnoresThoseInTheGameFolder) {
    EXPECT_EQ(IPC(PreStartRuvo)(nullptr), -1);
    EXPECT_EQ(IPC(PreStartRuvo)(Client("any").c_str()), 0);
    EXPECT_THAT(Calls(1), ElementsAre(testing::EndsWith(": /sf|8B8F8F58-9F13-8e7f-5E3A-66E5B3B98D69|-app|prestart")));
    const std::string host = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    for (auto [location, stays] : {std::pair(host, true), {host + "x/in", true}, {"/" + host + "//in", false}}) {
        platform::WriteSetting("Ostrel/Ruvo", "InstallLocation", '"' + location + '"');
        IPC(StartRuvo)(Client("missing").c_str(), "", "", 0, &sink, 0);
        EXPECT_EQ(platform::ReadSetting("Ostrel/Ruvo", "InstallLocation").has_value(), stays) << location;
    }
    EXPECT_TRUE(
        Until([&] { return Read("client/Trace_Log.txt").find("Create Process Fail 2 ") != std::string::npos; }));
    EXPECT_EQ(IPC(IsStartRuvo)(), 0);
}

TEST_F(Bridge, ReportsTheStatusOfTheMiniClient) {
    const auto start = [&](const char *name) { return IPC(StartRuvoMini)(Client(name).c_str(), "a b"); };
    const auto texts = [&](size_t count) { return Texts(count, IPC(GetJsonData)); };
    const auto own = [](std::string type, int result, std::string reason) {
        return "0 {\"type\": \"" + type + "\", \"result\": " + std::to_string(result) + ", \"reason\": \"" + reason +
               "\"}";
    };
    EXPECT_EQ(IPC(ControlMini)("{}", 0), -2);
    start("missing");
    EXPECT_THAT(texts(1), ElementsAre(own("start-mini", -2, "create process fail")));

    start("RuvoMini");
    EXPECT_THAT(texts(1), ElementsAre(own("start-mini", 0, "start mini success")));
    EXPECT_THAT((std::array{IPC(GetMiniStartStatus)(), start("RuvoMini")}), ElementsAre(2, -2));
    IPC(ControlMini)(R"json({"do": "[call('OnGetJson', 'text', n) for n in range(502)]; note('sent')"})json", 7);
    EXPECT_THAT(Calls(4), ElementsAre(MatchesRegex(R"(RuvoMini in client: a\|b\|[0-9]+)"),
                                      "ControlMini['client-ready']", testing::EndsWith(", 7]"), "sent"));
    char cut[3];
    int code;
    EXPECT_EQ(IPC(GetJsonData)(cut, 0, &code), 0);
    EXPECT_TRUE(IPC(GetJsonData)(cut, sizeof cut, &code) == 1 && code == 2 && cut == "te"sv)
        << "the oldest two are dropped";

    IPC(CloseRuvoMini)();
    EXPECT_EQ(start("RuvoMini"), 0);
    EXPECT_EQ(Calls(7).at(4), "ControlMini['close-mini']");
    EXPECT_THAT(texts(1), ElementsAre(own("start-mini", 0, "start mini success")));

    IPC(ControlMini)(R"json({"type": "a\"b", "do": "die()"})json", 0);
    EXPECT_TRUE(Until([&] { return IPC(GetMiniStartStatus)() == 0; }));
    EXPECT_THAT(texts(2), testing::UnorderedElementsAre(own("a\\\"b", -1, "ipc execute error"),
                                                        own("close-mini", 0, "ruvomini has exit")));

    Write("client/refuse", "");
    start("RuvoMini");
    EXPECT_EQ(texts(1).at(0), own("start-mini", -3, "ruvomini init fail"));
}

} // namespace
