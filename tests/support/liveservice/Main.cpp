// The fake live service for a game. It runs in the game's folder until its standard input ends, and writes its address
// to ruvolive_bin/ruvoplayer.xml. Broadcaster 33 has the bit rates "low" and "high" (low.flv and high.flv), and three
// lines: one that does not work, which is offered first, a peer-to-peer line, and a good one. For each line on standard
// input, it writes all reports and messages so far to told.txt.

#include "engine/common/WholeFile.h"
#include "tests/support/FakeLiveService.h"

#include <iostream>

using namespace kivo;

static void Write(const char *path, const std::string &text) { common::WriteWholeFile(path, text.data(), text.size()); }

int main() {
    tests::FakeLiveService service;
    const auto offer = [&](const std::string &request, const std::string &line, const std::string &rate) {
        const std::string url = service.Url() + (line == "good" ? "/live/" + rate + ".flv" : "/gone.flv");
        service.Set(request,
                    {200, R"({"vbrname_list": ["low", "high"], "cdn_list": ["wy", "bad", "good"], "cdn_sel": ")" +
                              line + R"(", "vbrname_sel": ")" + rate + R"(", "videourl": ")" + url + "\"}"});
    };
    offer("_url/33?", "bad", "low");
    offer("&vbrname=low&cdn=wy", "wy", "low");
    for (const std::string rate : {"low", "high"}) {
        offer("&vbrname=" + rate + "&cdn=good", "good", rate);
        std::string stream;
        common::ReadWholeFile(rate + ".flv", stream);
        service.Set("/live/" + rate + ".flv", {200, stream, true});
    }
    Write("ruvolive_bin/ruvoplayer.xml", service.ConfigFile());

    for (std::string line; std::getline(std::cin, line);) {
        std::string lines;
        for (const std::string &report : service.Reports("")) lines += "http " + report + '\n';
        for (const std::string &message : service.link.Messages()) lines += "link " + message + '\n';
        Write("told.txt", lines);
    }
}
