#include "lanternplay/live/session/LineChoice.h"

#include "engine/common/NumberText.h"
#include "lanternplay/util/PlayerText.h"

#include <algorithm>

namespace kivo::lanternplay {

namespace {

constexpr int64_t kRestSeconds = 30000;
constexpr std::string_view kHttp = "http://";

} // namespace

void LineChoice::Shuffle() {
    for (size_t i = 1; i < lines_.size(); ++i) std::swap(lines_[i], lines_[size_t(std::rand()) % (i + 1)]);
}

std::string LineChoice::PickRetryCdn(const std::string &current, int64_t unixTime) const {
    for (const std::string &line : lines_)
        if (line != current && !failures_.contains(line)) return line;
    const auto oldest = std::ranges::min_element(failures_, {}, [](const auto &failure) { return failure.second; });
    return oldest != failures_.end() && unixTime - oldest->second > kRestSeconds ? oldest->first : "";
}

void AddressChoice::SplitMultiIpUrl(const std::string &url) {
    if (!url.starts_with(kHttp)) return;
    std::vector<std::string> pieces = SplitPieces(std::string_view(url).substr(kHttp.size()), "/");
    std::erase(pieces, "");
    const auto host = std::ranges::find_if_not(pieces, IsDottedIPv4);
    rest_ = url.substr(host == pieces.end() ? 0 : url.find(*host));
    addresses_.assign(pieces.begin(), host);
}

std::string AddressChoice::PickIpUrl() {
    std::vector<std::string> others = addresses_;
    std::erase(others, last_);
    if (last_.empty() || others.empty())
        last_ = addresses_.empty() ? "" : addresses_.front();
    else
        last_ = others[size_t(std::rand()) % others.size()];
    return last_.empty() ? "" : std::string(kHttp) + last_ + '/' + rest_;
}

void SplitStreamUrl(const std::string &url, std::string &host, std::string &stream) {
    const size_t scheme = url.find("://");
    const size_t path = scheme == url.npos ? url.npos : url.find('/', scheme + 3);
    if (path == url.npos) return;
    host = url.substr(scheme + 3, path - scheme - 3);
    const size_t name = url.rfind('/') + 1;
    stream = url.substr(name, url.find('?', name) - name);
}

void AppendFlagParam(std::string &url, const char *name) {
    url += Format("%c%s=1", url.find('?') == url.npos ? '?' : '&', name);
}

bool IsDottedIPv4(const std::string &text) {
    const std::vector<std::string> numbers = SplitPieces(text, ".");
    return numbers.size() == 4 && std::ranges::all_of(numbers, [](const std::string &number) {
               return number.find_first_not_of("0123456789") == number.npos && common::ReadClamped(number) <= 255;
           });
}

} // namespace kivo::lanternplay
