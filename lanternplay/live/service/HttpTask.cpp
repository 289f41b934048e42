#include "lanternplay/live/service/HttpTask.h"

#include "engine/common/ByteText.h"
#include "engine/http/Transfer.h"
#include "lanternplay/util/PlayerText.h"

namespace kivo::lanternplay {

namespace {

constexpr std::chrono::seconds kTimeLimit{20};
constexpr size_t kMaxBodySize = 16 << 20;

} // namespace

HttpTask::HttpTask(const LiveService &service, const std::string &url)
    : service_(service),
      url_(url.starts_with("http://") ? url : "http://" + service.config.live_cgi_server + '/' + url) {}

HttpTask::HttpTask(const LiveService &service, const std::string &url, CallbackId id, CallbackTable::Owner owner,
                   Callback callback)
    : HttpTask(service, url) {
    id_ = id;
    if (id_ == 0) return;
    service.table.AddOneShotCallback(id, owner, [callback](CallbackId posted, IAsync_CallbackParam *argument) {
        if (const auto *response = dynamic_cast<HttpTaskCallbackParam *>(argument)) callback(posted, *response);
    });
}

void HttpTask::Perform(const std::string &url, std::stop_token stop) {
    // Ids and names are in the URL without encoding, and libcurl rejects URLs with spaces or control characters.
    http::Response response = http::Transfer({.url = common::EncodeBlanks(url),
                                              .sizeLimit = kMaxBodySize,
                                              .timeLimit = kTimeLimit,
                                              .connectLimit = kTimeLimit,
                                              .sharesNames = true},
                                             stop);
    answer_.body = std::move(response.body);
    answer_.status = response.status;
    answer_.result = response.result;
}

void HttpTask::OnDone() {
    if (id_ != 0) service_.table.PostCallback(id_, std::make_unique<HttpTaskCallbackParam>(answer_));
}

void SendSimpleLogTask::Run(std::stop_token stop) {
    Perform(Format("http://%s?type=video&t=%d&content=", service_.config.querycgi.c_str(), int(service_.unixTime())) +
                common::EncodePercent(text_),
            stop);
}

} // namespace kivo::lanternplay
