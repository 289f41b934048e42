#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

// Chooses which CDN of the service to try next. In this code, a CDN is also called a line.
namespace kivo::lanternplay {

class LineChoice {
public:
    void SetLines(std::vector<std::string> lines) { lines_ = std::move(lines); }
    void Shuffle();
    void MarkFailed(const std::string &line, int64_t unixTime) { failures_[line] = unixTime; }
    // Returns the first other CDN that has never failed. If there is none, returns the one whose last failure is the
    // longest ago, if that is long enough; otherwise an empty text.
    std::string PickRetryCdn(const std::string &current, int64_t unixTime) const;

private:
    std::vector<std::string> lines_;
    std::map<std::string, int64_t> failures_; // time of the last failure of each CDN
};

// Chooses one of the IP addresses in a response of the form http://1.2.3.4/5.6.7.8/host/path.
class AddressChoice {
public:
    // If the URL has another form, keeps the old addresses.
    void SplitMultiIpUrl(const std::string &url);
    // Returns the first address on the first call. Later returns a random one that differs from the previous one, if
    // possible. Returns an empty text if there are no addresses.
    std::string PickIpUrl();

private:
    std::vector<std::string> addresses_;
    std::string rest_; // the URL from the host on
    std::string last_;
};

// `stream` is the last part of the path. If the URL has no scheme or no path, both results keep their values.
void SplitStreamUrl(const std::string &url, std::string &host, std::string &stream);
void AppendFlagParam(std::string &url, const char *name);
bool IsDottedIPv4(const std::string &text);

} // namespace kivo::lanternplay
