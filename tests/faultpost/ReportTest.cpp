#include "engine/common/ByteWriter.h"
#include "faultpost/Attachments.h"
#include "faultpost/Handover.h"
#include "faultpost/ReportCollector.h"
#include "platform/AddressSpace.h"
#include "platform/CommandLine.h"
#include "platform/Files.h"
#include "tests/faultpost/Service.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

#include <future>

namespace kivo::faultpost {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::Not;

std::string TextPart(const std::string &name, const std::string &value) {
    return "--AaB03x5fs1045fcc7\r\nContent-disposition: form-data; name=\"" + name + "\"\r\n\r\n" + value + "\r\n";
}

std::string FilePart(const std::string &field, const std::string &name, const std::string &type,
                     const std::string &bytes) {
    return "--AaB03x5fs1045fcc7\r\nContent-disposition: form-data; name=\"" + field + "\"; filename=\"" + name +
           "\"\r\nContent-Type: application/" + type + "\r\nContent-Transfer-Encoding: binary\r\n\r\n" + bytes + "\r\n";
}

const std::string kEnd = "--AaB03x5fs1045fcc7--\r\n";

constexpr HttpFormSender::Timeouts kPatient{.response = 60s, .progress = 60s};

struct Upload : testing::Test {
    tests::Service::Request Send(const std::string &files, const char *project, const char *identifier,
                                 int status = 200) {
        collector.CollectFromArguments({files, service.Url(), project, identifier});
        collector.AppendUserDescription("a:b,c");
        collector.StartUpload();
        auto request = service.Serve(status);
        while (!collector.IsDone()) std::this_thread::yield();
        return request;
    }

    tests::TempFolder folder;
    tests::Service service;
    ReportCollector collector{kPatient};
    ProgressNotifier notifier;
};

TEST_F(Upload, SendsTheFormInTheOrderOfItsNames) {
    std::string list, files;
    for (int i = 1; i <= 9; ++i) {
        folder.Write("a.b/" + std::to_string(i), std::string(size_t(i - 1) * 20000, char(i)));
        list += "a.b/" + std::to_string(i) + "|";
        files +=
            FilePart("file" + std::to_string(i), std::to_string(i), "unknown", folder.Read("a.b/" + std::to_string(i)));
        if (i == 1) files += FilePart("file10", "crash_mem_info.log", "log", "free");
    }
    folder.Write("crash_mem_info.log", "free");
    const auto request = Send(list + "crash_mem_info.log|", "tamo", "");
    EXPECT_THAT(request.head, testing::StartsWith("POST /up HTTP/1.1\r\n"));
    EXPECT_THAT(request.head, HasSubstr("\r\nContent-type: multipart/form-data; boundary=AaB03x5fs1045fcc7\r\n"));
    EXPECT_THAT(request.head, Not(HasSubstr("Expect")));
    EXPECT_TRUE(request.body == TextPart("basicinfo", "vrn:0,dump_indentify:startgate_error,user_desc:a b c\n") +
                                    TextPart("encode", "utf8") + TextPart("game", "tamo") + files + kEnd);
    EXPECT_TRUE(collector.HasArrived());
    EXPECT_EQ(collector.Notifier().GetProgress().percent, 100);
    EXPECT_FALSE(std::filesystem::exists("crash_mem_info.log"));
}

TEST_F(Upload, KeepsFilesAfterAFailedUpload) {
    folder.Write("crash_mem_info.log", "free");
    Send("crash_mem_info.log", "tamo", "x", 500);
    EXPECT_FALSE(collector.HasArrived());
    EXPECT_TRUE(std::filesystem::exists("crash_mem_info.log"));
}

TEST_F(Upload, SendsInfoAsFieldsAndKeepsTheLogOfARunningClient) {
    folder.Write("a.dmp", "dump");
    folder.Write("mine.log", "mine");
    folder.Write("log.txt", "another's");
    const platform::FileLock running("log.txt");
    EXPECT_EQ(Send("a.dmp|mine.log", "W58", "7,encode:x,a:b:c,plain,vrn:1").body,
              TextPart("dump_indentify", "7") + TextPart("encode", "utf8") + TextPart("user_desc", "a b c\n") +
                  TextPart("vrn", "1") + FilePart("file1", "a.dmp", "dmp", "dump") +
                  FilePart("file2", "log.txt", "txt", "mine") + kEnd);
    EXPECT_EQ(folder.Read("log.txt"), "another's");
}

TEST_F(Upload, ADigitInTheBodyOverridesTheStatus) {
    const std::tuple<int, std::string, bool> cases[] = {{200, "", true},
                                                        {200, "fine", true},
                                                        {404, "", false},
                                                        {500, "200 Success", true},
                                                        {200, "500", false},
                                                        {200, "2000", false},
                                                        {200, std::string(100000, 'x'), true}};
    for (const auto &[status, body, arrives] : cases) {
        auto sent = std::async([&] { return HttpFormSender{kPatient}.Send({service.Url()}, notifier); });
        EXPECT_EQ(service.Serve(status, body).body, kEnd);
        EXPECT_EQ(sent.get(), arrives) << status << ' ' << body.substr(0, 9);
    }
}

TEST_F(Upload, RepeatsTheUploadAfterARedirect) {
    folder.Write("dump", std::string(100'000, 'x'));
    for (const int status : {301, 302, 307}) {
        auto sent = std::async([&] {
            return HttpFormSender{kPatient}.Send({service.Url(), {}, {{"f", {"dump"}}}}, notifier);
        });
        const auto first = service.Serve(status, "moved", "Location: /new\r\n"), second = service.Serve();
        EXPECT_THAT(second.head, testing::StartsWith("POST /new HTTP/1.1\r\n"));
        EXPECT_TRUE(first.body.size() > 100'000 && first.body == second.body);
        EXPECT_TRUE(sent.get());
    }
}

TEST_F(Upload, TheAnswerTimeoutStartsAfterTheLastByte) {
    folder.Write("dump", std::string(200'000, 'x')); // fits into the system's send buffer
    const HttpFormSender sender{{.response = 1ms, .progress = 60s}};
    auto sent = std::async([&] { return sender.Send({service.Url(), {}, {{"f", {"dump"}}}}, notifier); });
    EXPECT_EQ(sent.wait_for(1500ms), std::future_status::timeout);
    EXPECT_LT(notifier.GetProgress().percent, 50);
    service.Serve();
    EXPECT_TRUE(sent.get());
}

TEST_F(Upload, EndsWithAnyMisbehavingService) {
    // On a busy machine, this side may time out before it gets to the expected error. So try again with longer times.
    auto complains = [&](const HttpFormRequest &request, const char *line) {
        for (auto timeout = 200ms; timeout < 60s; timeout *= 4) {
            EXPECT_FALSE((HttpFormSender{{.response = timeout / 4, .progress = timeout}}.Send(request, notifier)));
            if (std::ranges::count(notifier.GetProgress().lines, line)) return true;
        }
        return false;
    };
    EXPECT_TRUE(complains({service.Url()}, "HttpEndRequest has failed."));
    folder.Write("large", "");
    std::filesystem::resize_file("large", 200 << 20);
    EXPECT_TRUE(complains({service.Url(), {}, {{"f", {"large"}}}}, "Error uploading attachment part data."));
    EXPECT_TRUE(complains({service.Url(), {}, {{"f", {"none"}}}}, "Error calculating size of data to send!"));
    const std::string gone = tests::Service().Url();
    EXPECT_TRUE(complains({gone}, "Error connecting to server"));
}

TEST_F(Upload, SendsTheAnnouncedNumberOfBytes) {
    for (const char *later : {"12345678", "12"}) {
        folder.Write("log", "1234");
        auto body = FormBody::Make({"", {}, {{"f", {"log", "log", "application/x"}}}});
        folder.Write("log", later);
        std::string bytes(1000, '\0');
        const auto count = body->Take(bytes);
        EXPECT_EQ(bytes.substr(0, count.value_or(0)), later[2] ? FilePart("f", "log", "x", "1234") + kEnd : "");
    }
}

TEST(Report, AddressesSelectTlsBySchemeOrPort) {
    const std::pair<const char *, const char *> cases[] = {{"host", "http://host:80"},
                                                           {"host:81x/a:b", "http://host:81/a:b"},
                                                           {"https://host/a", "https://host:443/a"},
                                                           {"https://host:8443/", "https://host:8443/"},
                                                           {"http://host:443", "https://host:443"},
                                                           {"file:///etc", "http://:80/etc"}};
    for (const auto &[address, url] : cases) EXPECT_EQ(HttpFormSender::ParseUrl(address), url);
}

TEST(Report, TheUidEndsAtAComma) {
    for (auto [info, uid] : {std::pair("a:1,uid:42,b:2", "42"), {"a:1,uid:42", ""}, {"a:1,b:2", ""}})
        EXPECT_EQ(ReportInfo{.info = info}.ExtractUid(), uid);
}

TEST(Report, SplitsCommandLinesLikeWindows) {
    const std::pair<const char *, std::vector<std::string>> cases[] = {
        {" a\t\"b c\" \"\" ", {"a", "b c", ""}},
        {R"(a\\b d"e f"g)", {R"(a\\b)", "de fg"}},
        {R"(a\\\"b c\\"d e" "x""y" "open )", {R"(a\"b)", R"(c\d e)", "x\"y", "open "}}};
    for (const auto &[line, words] : cases) EXPECT_EQ(platform::SplitCommandLine(line), words);
}

TEST(Report, RefusesBlocksWithInvalidOffsets) {
    auto read = [](uint32_t offset, uint32_t length) {
        common::ByteWriter block;
        block.WriteZeros(212);
        block.Overwrite<uint32_t>(60, offset);
        block.Write<uint32_t>(length);
        block.WriteText({"a.dmp", 6});
        const auto handover = Handover::Read({reinterpret_cast<const uint8_t *>(block.Bytes().data()), block.Size()});
        return handover ? handover->dumpFile : "refused";
    };
    EXPECT_EQ(read(212, 6), "a.dmp");
    EXPECT_EQ(read(212, 7), "refused");
    EXPECT_EQ(read(0xFFFFFFFE, 6), "refused");
}

TEST(Report, MemoryReportCountsSmallFreeFragments) {
    using enum platform::MemoryRegion::Kind;
    constexpr uint64_t kLast = 0x800000 + 0x2000;
    EXPECT_EQ(MakeMemoryReport({{{0x400000, 0x1000, Image, true},
                                 {0x800000, 0x2000, Private, true},
                                 {kLast, platform::kMaxAddress - kLast, Mapped, false}},
                                5 << 10,
                                3 << 10}),
              "Max Address : 7fffffffffff\n\nFree:           8188\n\n"
              "Reserve:    137438945271\n  Private:         0\n  Image:           0\n  Mapped:   137438945271\n\n"
              "Commit:           12\n  Private:         8\n  Image:           4\n  Mapped:          0\n\n"
              "Free Fragment Size:      4092   49.98%\nFree Counter:\n      4092 : 1\n      4096 : 1\n\n"
              "working_size   =        5\ncommit_size    =        3\n");
}

} // namespace
} // namespace kivo::faultpost
