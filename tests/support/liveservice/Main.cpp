// The fake live service for a game, in whose folder it runs until its input ends. It names itself in
// ruvolive_bin/ruvoplayer.xml. Broadcaster 33 has the bit rates "low" and "high", which are low.flv and high.flv, and
// three lines: a broken one, which is offered first, a peer-to-peer one and a good one. Each line of input has it write
// what it has been told into told.txt.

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
        std::string told;
        for (const std::string &report : service.Reports("")) told += "http " + report + '\n';
        for (const std::string &message : service.link.Messages()) told += "link " + message + '\n';
        Write("told.txt", told);
    }
}
