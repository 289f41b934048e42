#include "engine/game/record/EventRecorder.h"
#include "engine/game/files/FileSystem.h"
#include "engine/game/files/ResFileSystem.h"
#include "engine/game/input/InputHandler2.h"
#include "engine/game/input/InputRecordData.h"
#include "engine/game/modules/InterfaceMgr.h"
#include "engine/game/record/EventReplayer.h"
#include "engine/game/record/RenderRecordData.h"
#include "engine/loading/RecordData.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/FakeGame.h"
#include "tests/support/RecordBytes.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

namespace kivo::game {
namespace {

using common::BoolRecordData;
using common::DwordRecordData;

class RecordingTest : public testing::Test {
protected:
    struct Game : tests::FakeGame {
        int GetLogicFrameCount() const override { return frame; }
        RecordMode GetRecordMode() const override { return mode; }
        void Exit() override { ++exits; }
        int frame = 0;
        int exits = 0;
        RecordMode mode = RecordMode::None;
    };

    RecordingTest() { kivo::game::SetCurrent(&game_); }
    ~RecordingTest() override { kivo::game::SetCurrent(nullptr); }

    // Records one number in frame 2, and two numbers in frame 4.
    void MakeRecording(const char *path) {
        EventRecorder recorder;
        recorder.SetConfig(&config_, "kivo.xml");
        recorder.SetGameVersion(7);
        ASSERT_TRUE(recorder.Open(path));
        recorder.SetClientSize(320, 240);
        for (auto [frame, value] : {std::pair(2, 11u), {4, 12u}, {4, 13u}}) {
            if (frame != game_.frame) recorder.EndFrame();
            game_.frame = frame;
            recorder.Record(DwordRecordData::kKind, new DwordRecordData(value), &value);
        }
        recorder.EndFrame();
        recorder.Close();
        game_.mode = RecordMode::Replaying;
        game_.frame = 0;
    }
    void EndFrame(EventReplayer &replayer, int frame) {
        game_.frame = frame;
        replayer.EndFrame();
    }

    tests::TempFolder folder_;
    tests::CapturedLog log_;
    Game game_;
    utils::XmlDoc config_;
};

TEST_F(RecordingTest, ReplaysEachRecordBeforeItsFrame) {
    config_.LoadFromMemory(
        R"(<kivo><client RecordDebug="true"/><configfiles><file Path="a/b.xml"/></configfiles></kivo>)");
    MakeRecording("test.rec");

    EventReplayer replayer;
    config_.LoadFromMemory(R"(<kivo><configfiles Path="alone.cfg"/><configfiles Path="d.cfg" Replace="e.cfg"/>
                              <configfiles Path="./f.cfg"/>
                              <configfiles><file Path="a/b.xml" Replace="c.xml"/></configfiles></kivo>)");
    replayer.SetConfig(&config_, "kivo.xml");
    replayer.RegisterKind({DwordRecordData::kKind, DwordRecordData::Create});
    ASSERT_TRUE(replayer.Open("test.rec"));
    int width, height;
    replayer.GetClientSize(width, height);
    EXPECT_EQ(std::pair(width, height), std::pair(320, 240));
    EXPECT_TRUE(replayer.IsRecordDebug());
    EXPECT_STREQ(replayer.GetReplacedPath("a/b.xml"), "c.xml");
    EXPECT_STREQ(replayer.GetReplacedPath("alone.cfg"), "alone_temp.cfg");
    EXPECT_STREQ(replayer.GetReplacedPath("d.cfg"), "e.cfg");
    EXPECT_STREQ(replayer.GetReplacedPath("f.cfg"), "_temp./f.cfg");
    EXPECT_TRUE(std::filesystem::is_directory("_temp."));

    EndFrame(replayer, 0);
    EXPECT_EQ(common::ReplayPopDword(), 0u);
    EXPECT_TRUE(log_.Has("data[DwordRecordData] miss in Replay."));
    EndFrame(replayer, 1);
    EXPECT_EQ(common::ReplayPopDword(), 11u);
    EndFrame(replayer, 2);
    EXPECT_EQ(game_.exits, 0);
    EndFrame(replayer, 3);
    EXPECT_EQ(common::ReplayPopDword(), 12u);
    EXPECT_EQ(common::ReplayPopDword(), 13u);
    EXPECT_EQ(game_.exits, 1); // the recording has ended
}

TEST_F(RecordingTest, FindsAReplacedFileUnderAnySpelling) {
    namespace fs = std::filesystem;
    fs::create_directories("save/old");
    fs::create_directory_symlink("save", "link");
    folder_.Write("elsewhere.txt", "");
    fs::create_symlink("../elsewhere.txt", "save/Options.txt");
    EventRecorder recorder;
    recorder.SetReplacedPath("save\\Options.txt", "substitute.txt");
    const std::string folder = folder_.Path().string();
    for (const std::string &name :
         {std::string("save/Options.txt"), std::string("./save//options.txt"), std::string("link/Options.txt"),
          std::string("save/old/../Options.txt"), folder + "/save/Options.txt", folder + "/link/../save/Options.txt"})
        EXPECT_STREQ(recorder.GetReplacedPath(name.c_str()), "substitute.txt") << name;
    for (const char *name :
         {"", ".", "/", "Options.txt", "elsewhere.txt", "save", "save/old/Options.txt", "no/Options.txt"})
        EXPECT_EQ(recorder.GetReplacedPath(name), nullptr) << name;
    fs::current_path("save");
    EXPECT_STREQ(recorder.GetReplacedPath("Options.txt"), "substitute.txt");
    EXPECT_EQ(recorder.GetReplacedPath("save/Options.txt"), nullptr);
    fs::current_path(folder_.Path());
}

TEST_F(RecordingTest, WritesThePublishedFormat) {
    MakeRecording("test.rec");
    std::string bytes = folder_.Read("test.rec");
    common::ByteReader file(bytes.data(), bytes.size());
    EXPECT_EQ(file.ReadText(4), "KVER");
    for (uint32_t field : {0x00010010u, 320u, 240u, 128u + 3 * 36, 7u}) EXPECT_EQ(file.Read<uint32_t>(), field);
    file.Seek(128);
    for (uint32_t field : {2u, 1537u, 4u}) EXPECT_EQ(file.Read<uint32_t>(), field);
    file.Skip(20);
    EXPECT_EQ(file.Read<uint32_t>(), 11u);
    EXPECT_EQ(file.Size(), 128u + 3 * 36 + 4);
}

TEST_F(RecordingTest, WritesEachFrameToDisk) {
    EventRecorder recorder;
    ASSERT_TRUE(recorder.Open("test.rec"));
    uint32_t value = 5;
    recorder.Record(DwordRecordData::kKind, new DwordRecordData(value), &value);
    recorder.EndFrame();
    EXPECT_EQ(folder_.Read("test.rec").size(), 128u + 36);
}

TEST_F(RecordingTest, OpensTheNewestRecordingByDefault) {
    MakeRecording(nullptr);
    folder_.Write("record/kivo[1999-12-31][23-59-59.999].rec", "old");
    folder_.Write("record/notes.txt", "none");
    EventReplayer replayer;
    EXPECT_TRUE(replayer.Open(nullptr));
    EXPECT_FALSE(EventReplayer().Open("missing.rec"));
    EXPECT_TRUE(log_.Has("Failed to open record file \"missing.rec\""));
    EXPECT_FALSE(EventReplayer().Open("kivo[1999-12-31][23-59-59.999].rec"));
    EXPECT_TRUE(log_.Has("Invalid record file"));
}

TEST_F(RecordingTest, ABrokenRecordingEndsTheReplay) {
    MakeRecording("test.rec");
    const std::string whole = folder_.Read("test.rec");
    struct {
        size_t offset;
        char value;
        int frame;
        const char *error;
    } cases[] = {
        {128, 2, 5, "Invalid frame sequence (current frame: 5, next frame: 2)!"},
        {128 + 4, 2, 1, "Handler #602 not found!"},
        {128 + 8, 3, 1, "Invalid record data for #601"},
        {128 + 8, 5, 1, "Invalid record size for #601"},
        {128 + 11, 0x7F, 1, "Invalid record data for #601"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.error);
        std::string bytes = whole;
        bytes[c.offset] = c.value;
        folder_.Write("broken.rec", bytes);
        EventReplayer replayer;
        replayer.RegisterKind({DwordRecordData::kKind, DwordRecordData::Create});
        ASSERT_TRUE(replayer.Open("broken.rec"));
        game_.exits = 0;
        EndFrame(replayer, c.frame);
        EXPECT_EQ(game_.exits, 1);
        EXPECT_TRUE(log_.Has(c.error));
    }
}

TEST_F(RecordingTest, ReplaysARecordingThatWasNotClosed) {
    MakeRecording("test.rec");
    std::string bytes = folder_.Read("test.rec");
    std::fill_n(bytes.begin() + 16, 4, '\0');
    bytes.resize(bytes.size() - 4);
    folder_.Write("test.rec", bytes);
    EventReplayer replayer;
    replayer.RegisterKind({DwordRecordData::kKind, DwordRecordData::Create});
    ASSERT_TRUE(replayer.Open("test.rec"));
    EndFrame(replayer, 1);
    EXPECT_EQ(common::ReplayPopDword(), 11u);
    EXPECT_EQ(game_.exits, 0);
    EndFrame(replayer, 3);
    EXPECT_EQ(common::ReplayPopDword(), 12u);
    EXPECT_EQ(common::ReplayPopDword(), 13u);
}

TEST_F(RecordingTest, LogsResourcesThatHaveChanged) {
    const auto openAll = [this](IEventRecorder &recording) {
        FileSystem files;
        ASSERT_TRUE(files.GetFiles().Init({{.root = "res"}}));
        ResFileSystem resources(files);
        InterfaceMgr::Instance().Register("IResFileSystem_1.3", static_cast<IResFileSystem *>(&resources));
        recording.InstallFileHook();
        InterfaceMgr::Instance().Clear();
        for (const char *name : {"same", "changed", "gone", "come", "ui/../same", "streamed"})
            resources.Open(name, name == std::string_view("streamed"));
        for (const char *name : {"mesh", "new_mesh"}) // streamed, then read as a whole
            for (bool stream : {true, false, true}) resources.Open(name, stream);
        if (recording.GetMode() == RecordMode::Replaying) resources.Open("new");
        recording.Close();
        resources.Open("late");
    };
    for (const char *name : {"same", "changed", "gone", "streamed", "mesh", "new_mesh"})
        folder_.Write("res/" + std::string(name), name);
    EventRecorder recorder;
    ASSERT_TRUE(recorder.Open("test.rec"));
    openAll(recorder);
    const std::string bytes = folder_.Read("test.rec");
    common::ByteReader table(bytes.data() + 128, bytes.size() - 128);
    EXPECT_EQ(table.Read<uint32_t>(), 7u);
    EXPECT_EQ(table.Remaining(), 7u * 8);

    folder_.Write("res/changed", "Changed");
    folder_.Write("res/new_mesh", "another");
    folder_.Write("res/come", "come");
    std::filesystem::remove("res/gone");
    EventReplayer replayer;
    ASSERT_TRUE(replayer.Open("test.rec"));
    openAll(replayer);
    EXPECT_TRUE(log_.Has("[File Diff]file[changed] in play mode is different from in record mode"));
    EXPECT_TRUE(log_.Has("[File Diff]file[new_mesh] in play mode is different from in record mode"));
    EXPECT_TRUE(log_.Has("[File Diff]file[come] in play mode is different from in record mode"));
    EXPECT_TRUE(log_.Has("[File Diff]file[gone] miss in record mode"));
    EXPECT_TRUE(log_.Has("[File Diff]file[new] didn't exist in recored"));
    for (const char *name : {"same", "streamed", "mesh", "late"})
        EXPECT_FALSE(log_.Has("[File Diff]file[" + std::string(name) + "]")) << name;
}

TEST_F(RecordingTest, AReplayCanDumpItsRecords) {
    config_.LoadFromMemory(R"(<kivo><configfiles><file Path="a/b.xml"/></configfiles></kivo>)");
    MakeRecording("test.rec");
    EventReplayer replayer;
    replayer.SetConfig(&config_, "kivo.xml");
    replayer.RegisterKind({DwordRecordData::kKind, DwordRecordData::Create});
    EXPECT_FALSE(replayer.IsDumping());
    ASSERT_TRUE(replayer.OpenDump("dump.txt"));
    EXPECT_TRUE(replayer.IsDumping());
    ASSERT_TRUE(replayer.Open("test.rec"));
    EndFrame(replayer, 1);
    EXPECT_EQ(common::ReplayPopDword(), 11u);
    replayer.Close();
    EXPECT_FALSE(replayer.IsDumping());
    const std::string dump = folder_.Read("dump.txt");
    size_t at = 0;
    for (const char *line : {"client_width: 320 client_height: 240", "game_version: 7\n", "old kivo.xml:\n",
                             "<file Path=", "config file:\n", "file name: a/b.xml\nfile content:\na/b_temp.xml\n",
                             "header: frame_no:2 type:1537 length:4\n", "DwordRecordData:value:11\n"}) {
        at = dump.find(line, at);
        ASSERT_NE(at, dump.npos) << line << " is missing, or not in its place, in\n" << dump;
    }
}

TEST_F(RecordingTest, RepliesAreReadInOrderAndExpireWithTheirFrame) {
    EventReplayer replayer;
    auto take = [&](uint32_t key) {
        auto *record = static_cast<common::AsyncReplyRecordData *>(replayer.TakeReply(0, key));
        if (!record) return -1;
        int id = record->GetReply().id;
        record->Release();
        return id;
    };
    for (uint32_t key : {1, 2}) {
        for (int frame : {1, 2}) {
            game_.frame = frame;
            for (int id : {10, 20})
                replayer.StoreReply(0, key, new common::AsyncReplyRecordData({frame + id, 0}, 0, key));
        }
        EXPECT_EQ(take(key), 12);
    }
    EXPECT_EQ(take(1), 22);
    EXPECT_EQ(take(1), -1);
}

TEST(RecordDataTest, ReadsWritesAndPrintsAllKinds) {
    using namespace std::string_literals;
    using common::IRecordData;
    struct {
        common::RecordReader create;
        std::string bytes;
        const char *text;
    } cases[] = {
        {RenderFrameRecordData::Create, "\3\0\0\0"s, "RenderFrameRecordData: 3"},
        {RenderTimeRecordData::Create, "\0\0\x84\x41"s, "RenderTimeRecordData: 16.50"},
        {InputRecordData::Create, "\6\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\xFD\xFF\7\0"s,
         "InputRecordData: Mouse Move: (-3, 7)"},
        {InputRecordData::Create, "\7\0\0\0\0\0\0\0\4\0\x88\xFF\0\0\0\0\0\0\0\0"s,
         "InputRecordData: Mouse Wheel: -120, 4"},
        {InputRecordData::Create, "\1\0\0\0\x41\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"s, "InputRecordData: Key Down: 65"},
        {InputRecordData::Create, "\x63\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"s, "InputRecordData: Unknown"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.text);
        tests::RecordBytes in, out;
        in.written = c.bytes;
        IRecordData *record = c.create(in);
        ASSERT_TRUE(record);
        EXPECT_EQ(record->ToString(), c.text);
        EXPECT_TRUE(record->Write(out));
        EXPECT_EQ(out.written, c.bytes);
        record->Release();
        EXPECT_FALSE(c.create(in)); // nothing is left
    }
}

TEST_F(RecordingTest, RecordsInputOfTheGame) {
    EventRecorder recorder;
    ASSERT_TRUE(recorder.Open("input.rec"));
    common::g_interfaces.eventRecorder = &recorder;
    InputHandler2 handler;
    handler.OnKeyDown(65, 0, false);
    handler.OnMouseMove(0, {3, 4});
    common::g_interfaces.eventRecorder = nullptr;
    handler.OnKeyUp(65, 0);
    recorder.EndFrame();
    recorder.Close();
    EXPECT_EQ(folder_.Read("input.rec").size(), 128u + 2 * (32 + 20) + 4);
}

TEST_F(RecordingTest, LogsAnErrorWithoutAFile) {
    EventRecorder recorder;
    uint32_t value = 0;
    recorder.Record(DwordRecordData::kKind, new DwordRecordData(1), &value);
    EXPECT_TRUE(log_.Has("Event recorder is not initialized!"));
}

} // namespace
} // namespace kivo::game
