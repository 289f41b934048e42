#include "engine/kvmedia/Transcoder.h"
#include "tests/engine/video/VideoFolder.h"
#include "tests/support/HttpServer.h"

#include <csignal>
#include <sys/resource.h>
#include <sys/stat.h>

namespace kivo::media {
namespace {

using namespace tests;

class ToolsTest : public VideoFolder {
protected:
    TranscodeVideoParam Transcode(const TranscodeVideoParam &task) {
        const int32_t id = StartTranscode(task);
        std::vector<MediaEvent> events;
        EXPECT_TRUE(id > 0 && Eventually([&] { return !(events = DrainMediaEvents()).empty(); }));
        const auto result = std::get<TranscodeVideoParam>(events.at(0).payload);
        EXPECT_EQ(result.task_id, id);
        return result;
    }
    ToolsTest() { DrainMediaEvents(); }
};

TEST_F(ToolsTest, ReadsAProbeReport) {
    const std::pair<std::string, VideoInfo> streams[] = {
        {R"("width":64,"height":48,"duration":"12.345000","bit_rate":"1500000")", {64, 48, 12345, 1500}},
        {R"("duration":"0.7","tags":{"DURATION":"00:00:09.0"})", {.duration = 700}},
        {R"("duration":"N/A","bit_rate":"-5","tags":{"DURATION":"00:01:23.456900000"})", {.duration = 83456}},
        {R"("tags":{"DURATION":"-1:00,02.5"})", {.duration = -3602500}},
        {R"("start_time":"5.0","tags":{"DURATION":"00:00:06.0"})", {.duration = 1000}},
        {R"("start_time":"5.0","duration":"6.0")", {.duration = 6000}},
        {R"("width":64,"height":48,"side_data_list":[{},{"rotation":-90}])", {48, 64}},
        {R"("width":64,"height":48,"side_data_list":[{"rotation":180}])", {64, 48}},
        {R"("width":64,"height":48,"sample_aspect_ratio":"3:2")",
         {.width = 96, .height = 48, .hasSquarePixels = false}},
        {R"("width":64,"height":48,"sample_aspect_ratio":"0:1")", {64, 48}},
        {R"("duration":7,"tags":{"DURATION":"1:2:3.x"})", {}},
        {R"("duration":"1e30","tags":["DURATION"],"width":"9")", {}},
    };
    for (const auto &[members, info] : streams)
        EXPECT_EQ(ReadProbeReport(R"({"streams":[{)" + members + "}]}"), info) << members;
    for (const char *report : {"{}", "[[1]]", R"({"streams":[]})", R"({"a":1,"streams":[{"width":1}]})"})
        EXPECT_EQ(ReadProbeReport(report), VideoInfo{}) << report;
}

TEST_F(ToolsTest, ProbesFiles) {
    for (const char *name : {"./-a \"b\" $c.mp4", "./http:x.mkv"}) {
        MakeClip(name, CountingPictures(25));
        const auto info = RetrieveVideoInfo(name + 2);
        ASSERT_TRUE(info) << name;
        EXPECT_EQ(std::tuple(info->width, info->height, info->duration), std::tuple(64, 48, 1000));
    }
    const HttpServer server(200, folder.Read("http:x.mkv"));
    EXPECT_EQ(RetrieveVideoInfo(server.Url() + "/x.mkv"), RetrieveVideoInfo("HTTP:x.MKV"));
    EXPECT_FALSE(RetrieveVideoInfo(MakeClip("a.wav", Sound("0", 1))));
    EXPECT_FALSE(log.Has("[ERROR]"));
    EXPECT_FALSE(RetrieveVideoInfo("none.mp4"));
    EXPECT_TRUE(log.Has("[ERROR] ffprobe failed, return value 1"));
    EXPECT_FALSE(
        RetrieveVideoInfo(MakeClip("long.mkv", CountingPictures(1) + "-metadata:s:v a=" + std::string(4000, 'x'))));
    EXPECT_TRUE(log.Has("[ERROR] Json parse error: {"));
}

TEST_F(ToolsTest, BuildsTheArguments) {
    const VideoInfo wide{1920, 1080, 60000}, tall{1080, 1920, 4000000};
    const std::tuple<VideoInfo, TranscodeVideoParam, std::string> cases[] = {
        {wide,
         {.start_time = 1500, .output_width = 640, .output_height = 640, .keep_aspect = true},
         "-b:v 1000k -vf crop=(in_h*640/640):in_h,scale=640:640,setsar=1 -ss 1.5 -t 58.5"},
        {wide,
         {.duration_limit = 70000, .bit_rate = -1, .keep_aspect = true},
         "-vf scale=1920:1080,setsar=1 -ss 0 -t 60"},
        {wide,
         {.start_time = 1000, .duration_limit = -500, .output_width = 64},
         "-b:v 1000k -vf scale=64:1080,setsar=1 -ss 1 -t 59"},
        {tall,
         {.start_time = 3723456, .duration_limit = 250, .output_width = 640, .output_height = 360, .keep_aspect = true},
         "-b:v 1000k -vf crop=in_w:(in_w*360/640),scale=640:360,setsar=1 -ss 3723.46 -t 0.25"},
        {{.width = 96, .height = 48, .duration = 1000, .hasSquarePixels = false},
         {.output_width = 48, .output_height = 48, .keep_aspect = true},
         "-b:v 1000k -vf scale=96:48,crop=(in_h*48/48):in_h,scale=48:48,setsar=1 -ss 0 -t 1"},
    };
    for (auto [input, task, middle] : cases) {
        task.input_path = "in";
        task.output_path = "out";
        ASSERT_TRUE(FitTaskToInput(task, input));
        std::string line;
        for (const std::string &argument : MakeTranscodeArguments(task, input)) line += " " + argument;
        EXPECT_EQ(line, " -hide_banner -y -i in -vcodec h264 " + middle + " out");
    }
    for (const int32_t start : {60000, -1}) {
        log.Clear();
        TranscodeVideoParam task{.start_time = start};
        EXPECT_FALSE(FitTaskToInput(task, wide));
        EXPECT_TRUE(log.Has("Transcode start time overflow!"));
    }
}

TEST_F(ToolsTest, TranscodesAPartWithAThumbnail) {
    MakeClip("in \"1\".avi", CountingPictures(30) + "-q 2");
    const auto result = Transcode({"in \"1\".avi", "new/out.mp4", "other/first.ppm", 400, 5000, 300, 32, 32, true});
    EXPECT_TRUE(result.is_successful);
    EXPECT_EQ(result.output_path, folder.Path() / "new/out.mp4");
    EXPECT_EQ(result.thumbnail_path, folder.Path() / "other/first.ppm");
    EXPECT_EQ(result.duration_limit, 800);
    const VideoInfo made = RetrieveVideoInfo("new/out.mp4").value();
    EXPECT_EQ(std::tuple(made.width, made.height, made.duration), std::tuple(32, 32, 800));
    EXPECT_THAT(folder.Read("new/out.mp4"), testing::HasSubstr("avc1"));
    const std::string picture = folder.Read("other/first.ppm");
    EXPECT_EQ(NumberOfPicture(reinterpret_cast<const uint8_t *>(&picture.at(picture.size() - 3))), 10);

    const std::string numbered = std::to_string(result.task_id + 1) + "-flat.mp4";
    folder.Write(numbered, "another film");
    Transcode({.input_path = "new/out.mp4", .output_path = "flat.mp4", .output_width = 64, .output_height = 16});
    EXPECT_EQ(folder.Read(numbered), "another film");
    const VideoInfo flat = RetrieveVideoInfo("flat.mp4").value();
    EXPECT_EQ(std::pair(flat.width, flat.height), std::pair(64, 16)) << "it is shown in the shape that was asked for";
}

TEST_F(ToolsTest, KeepsTheOrientationOfAPhoneVideo) {
    // Upright it is 47 x 64: white above black.
    MakeClip("lying.mp4", "-f lavfi -i color=white:s=32x47:d=0.2,format=yuv444p,pad=64:47:32 -c:v mpeg4");
    folder.Write("Phone/Clip.mp4", TurnClip(folder.Read("lying.mp4"), 0, -1, 1, 0));
    EXPECT_EQ(RetrieveVideoInfo("phone\\clip.MP4").value().width, 47);
    struct Case {
        int32_t width, height;
        std::string header;
    };
    for (const auto &[width, height, header] : {Case{0, 0, "P6\n46 64\n255\n"}, {32, 32, "P6\n32 32\n255\n"}}) {
        const auto made = Transcode({.input_path = "phone\\clip.MP4",
                                     .output_path = "PHONE\\new\\out.mp4",
                                     .thumbnail_path = "phone\\first.ppm",
                                     .output_width = width,
                                     .output_height = height,
                                     .keep_aspect = true});
        ASSERT_TRUE(made.is_successful);
        EXPECT_EQ(made.output_path, folder.Path() / "Phone/new/out.mp4");
        const std::string picture = folder.Read("Phone/first.ppm");
        ASSERT_TRUE(picture.starts_with(header)) << picture.substr(0, 15);
        EXPECT_GT(uint8_t(picture[header.size()]), 200);
        EXPECT_LT(uint8_t(picture.back()), 50);
    }
}

TEST_F(ToolsTest, LogsWhyTranscodingFails) {
    MakeClip("in.mp4", CountingPictures(2));
    const std::pair<TranscodeVideoParam, std::string> refused[] = {
        {{"", "out.mp4"}, "Input path or output path can't be empty"},
        {{"none.mp4", "out.mp4"}, "none.mp4 not exist!"},
        {{"in.mp4", "in.mp4/a/out.mp4"}, "Create output video directory "},
    };
    for (const auto &[task, line] : refused) {
        EXPECT_EQ(StartTranscode(task), 0);
        EXPECT_TRUE(log.Has(line)) << line;
    }
    folder.Write("out.mp4", "old");
    const auto odd =
        Transcode({.input_path = "in.mp4", .output_path = "out.mp4", .thumbnail_path = "a.png", .output_width = 33});
    EXPECT_TRUE(!odd.is_successful && odd.thumbnail_path.empty());
    EXPECT_EQ(folder.Read("out.mp4"), "old");
    EXPECT_TRUE(log.Has("ffmpeg failed, return value "));
    EXPECT_FALSE(Transcode({MakeClip("a.wav", Sound("0", 1)), "out.mp4"}).is_successful);
    EXPECT_TRUE(log.Has("Can't determine size and duration of input video."));
    for (const char *thumbnail : {"first.unknown", "in.mp4/a/first.png"}) {
        const auto result = Transcode({"in.mp4", "out.mp4", thumbnail});
        EXPECT_TRUE(result.is_successful && result.thumbnail_path.empty());
    }
    EXPECT_TRUE(log.Has("thumbnail failed, return value ") && log.Has("Create output thumb directory "));
}

TEST_F(ToolsTest, ReportsAFullDiskAsAFailure) {
    MakeClip("in.mp4", CountingPictures(30));
    const auto limit = [](rlim_t bytes) {
        const rlimit size = {bytes, RLIM_INFINITY};
        return setrlimit(RLIMIT_FSIZE, &size);
    };
    std::signal(SIGXFSZ, SIG_IGN);
    ASSERT_EQ(limit(1024), 0);
    const bool isSuccessful = Transcode({"in.mp4", "out.mp4"}).is_successful;
    limit(RLIM_INFINITY);
    EXPECT_FALSE(isSuccessful);
}

TEST_F(ToolsTest, StopsAToolThatHangs) {
    ASSERT_EQ(mkfifo("silent.mp4", 0600), 0);
    ASSERT_GT(StartTranscode({"silent.mp4", "out.mp4"}), 0);
    AbortTranscodes();
    EXPECT_FALSE(std::get<TranscodeVideoParam>(DrainMediaEvents().at(0).payload).is_successful);
    EXPECT_FALSE(log.Has("[ERROR]"));
}

} // namespace
} // namespace kivo::media
