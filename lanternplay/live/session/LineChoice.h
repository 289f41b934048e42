#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

// Which line of the service, and which of its addresses, is tried next.
namespace kivo::lanternplay {

class LineChoice {
public:
    void SetLines(std::vector<std::string> lines) { lines_ = std::move(lines); }
    void Shuffle();
    void MarkFailed(const std::string &line, int64_t unixTime) { failures_[line] = unixTime; }
    // The first other line that has never failed; else the one that has rested longest, and long enough; else none.
    std::string PickRetryCdn(const std::string &current, int64_t unixTime) const;

private:
    std::vector<std::string> lines_;
    std::map<std::string, int64_t> failures_; // the last of each
};

// Of an answer in the form http://1.2.3.4/5.6.7.8/host/path.
class AddressChoice {
public:
    // Another form leaves the addresses as they were.
    void SplitMultiIpUrl(const std::string &url);
    // The first time the first; then by chance, but not the one before. Empty without any.
    std::string PickIpUrl();

private:
    std::vector<std::string> addresses_;
    std::string rest_; // from the host on
    std::string last_;
};

// The stream is the last piece of the path. Both stay as they are for an address without a scheme or a path.
void SplitStreamUrl(const std::string &url, std::string &host, std::string &stream);
void AppendFlagParam(std::string &url, const char *name);
bool IsDottedIPv4(const std::string &text);

} // namespace kivo::lanternplay
