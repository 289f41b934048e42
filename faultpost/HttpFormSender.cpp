#include "faultpost/HttpFormSender.h"

#include "faultpost/ProgressNotifier.h"
#include "platform/Network.h"

#include <curl/curl.h>

#include <cctype>
#include <cstdlib>
#include <memory>

namespace kivo::faultpost {

namespace {

using Clock = std::chrono::steady_clock;

constexpr size_t kMaxResponseSize = 4095; // bytes of the response that are read
constexpr long kMaxRedirects = 5;

struct Cleanup {
    void operator()(CURL *handle) const { curl_easy_cleanup(handle); }
    void operator()(curl_slist *list) const { curl_slist_free_all(list); }
};

// A running request.
struct Transfer {
    FormBody &body;
    ProgressNotifier &notifier;
    HttpFormSender::Timeouts timeouts;
    std::stop_token stop;
    Clock::time_point lastProgress = Clock::now();
    uint64_t sent = 0;
    std::string response;
    std::vector<curl_socket_t> sockets; // one for each address that was tried

    static int OnSocketCreated(void *self, curl_socket_t socket, curlsocktype) {
        static_cast<Transfer *>(self)->sockets.push_back(socket);
        return CURL_SOCKOPT_OK;
    }
    static size_t ReadBody(char *out, size_t, size_t room, void *self) {
        return static_cast<Transfer *>(self)->body.Take({out, room}).value_or(CURL_READFUNC_ABORT);
    }
    // The service has redirected the request, so the form is sent again from the start.
    static int Rewind(void *self, curl_off_t, int) {
        static_cast<Transfer *>(self)->body.Rewind();
        return CURL_SEEKFUNC_OK;
    }
    // If this returns less than `count`, the transfer ends.
    static size_t OnResponse(char *bytes, size_t, size_t count, void *self) {
        std::string &response = static_cast<Transfer *>(self)->response;
        count = std::min(count, kMaxResponseSize - response.size());
        response.append(bytes, count);
        return count;
    }
    // Called at least once a second. Returns true to cancel the transfer.
    static int OnProgress(void *self, curl_off_t, curl_off_t, curl_off_t, curl_off_t written) {
        return static_cast<Transfer *>(self)->HasStalled(uint64_t(written));
    }

    // The system buffers megabytes immediately, but a slow connection needs many seconds to send them. So only count
    // bytes that the server has confirmed.
    bool HasStalled(uint64_t written) {
        uint64_t unconfirmed = 0;
        for (curl_socket_t socket : sockets)
            unconfirmed = std::max(unconfirmed, platform::CountUnconfirmedBytes(socket));
        const uint64_t sentNow = written - std::min(unconfirmed, written);
        if (sentNow != std::exchange(sent, sentNow)) {
            lastProgress = Clock::now();
            notifier.SetPercent(int(double(sent) * 100 / double(body.GetSize())), false);
            if (sent == body.GetSize()) notifier.SetProgress("Ending HTTP request...");
        }
        return stop.stop_requested() ||
               Clock::now() - lastProgress > (sent == body.GetSize() ? timeouts.response : timeouts.progress);
    }

    CURLcode Run(CURL *handle, const std::string &url) {
        const std::string type = std::string("Content-type: multipart/form-data; boundary=") + FormBody::kBoundary;
        const std::unique_ptr<curl_slist, Cleanup> headers(
            curl_slist_append(curl_slist_append(nullptr, type.c_str()), "Expect:"));
        curl_easy_setopt(handle, CURLOPT_URL, url.c_str());
        curl_easy_setopt(handle, CURLOPT_PATH_AS_IS, 1L);
        curl_easy_setopt(handle, CURLOPT_HTTP_VERSION, long(CURL_HTTP_VERSION_1_1));
        curl_easy_setopt(handle, CURLOPT_USERAGENT, "CrashRpt");
        curl_easy_setopt(handle, CURLOPT_HTTPHEADER, headers.get());
        curl_easy_setopt(handle, CURLOPT_POST, 1L);
        curl_easy_setopt(handle, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(body.GetSize()));
        curl_easy_setopt(handle, CURLOPT_READFUNCTION, ReadBody);
        curl_easy_setopt(handle, CURLOPT_READDATA, this);
        curl_easy_setopt(handle, CURLOPT_SEEKFUNCTION, Rewind);
        curl_easy_setopt(handle, CURLOPT_SEEKDATA, this);
        curl_easy_setopt(handle, CURLOPT_FOLLOWLOCATION, 1L);
        curl_easy_setopt(handle, CURLOPT_MAXREDIRS, kMaxRedirects);
        curl_easy_setopt(handle, CURLOPT_POSTREDIR, long(CURL_REDIR_POST_ALL));
        // If the report has to be encrypted, do not follow redirects to unencrypted URLs.
        curl_easy_setopt(handle, CURLOPT_REDIR_PROTOCOLS_STR, url.starts_with("https") ? "https" : "http,https");
        curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, OnResponse);
        curl_easy_setopt(handle, CURLOPT_WRITEDATA, this);
        curl_easy_setopt(handle, CURLOPT_XFERINFOFUNCTION, OnProgress);
        curl_easy_setopt(handle, CURLOPT_XFERINFODATA, this);
        curl_easy_setopt(handle, CURLOPT_SOCKOPTFUNCTION, OnSocketCreated);
        curl_easy_setopt(handle, CURLOPT_SOCKOPTDATA, this);
        curl_easy_setopt(handle, CURLOPT_NOPROGRESS, 0L);
        return curl_easy_perform(handle);
    }
};

bool WasDelivered(long status, const std::string &response, ProgressNotifier &notifier) {
    notifier.SetProgress("Reading server response...");
    notifier.SetProgress("Server responce code: " + std::to_string(status));
    notifier.SetProgress("Server responce body:" + response);
    const bool hasCode = !response.empty() && std::isdigit(uint8_t(response[0]));
    if (hasCode)
        notifier.SetProgress("Assuming legacy method of determining delivery status (from HTTP responce body).");
    const bool arrived = (hasCode ? std::strtol(response.c_str(), nullptr, 10) : status) == 200;
    notifier.SetProgress(arrived   ? "Error report was sent OK!"
                         : hasCode ? "Failed (HTTP responce body doesn't start with code 200)."
                                   : "Failed (HTTP responce code is not equal to 200).",
                         100, false);
    return arrived;
}

bool Post(const HttpFormRequest &request, ProgressNotifier &notifier, HttpFormSender::Timeouts timeouts,
          std::stop_token stop) {
    auto fail = [&](const char *line) {
        notifier.SetProgress(line);
        return false;
    };
    notifier.SetProgress("Calculating size of data to send.");
    std::optional<FormBody> body = FormBody::Make(request);
    if (!body) return fail("Error calculating size of data to send!");
    notifier.SetProgress("Opening Internet connection.");
    const std::unique_ptr<CURL, Cleanup> handle(curl_easy_init());
    if (!handle) return fail("Error opening Internet session");
    for (const char *line : {"Connecting to server", "Opening HTTP request...", "Sending HTTP request..."})
        notifier.SetProgress(line);

    Transfer transfer{*body, notifier, timeouts, stop};
    const CURLcode result = transfer.Run(handle.get(), HttpFormSender::ParseUrl(request.address));
    long status = 0;
    curl_easy_getinfo(handle.get(), CURLINFO_RESPONSE_CODE, &status);
    // Once the response has started, it does not matter how it ends.
    if (status && body->GetTaken() == body->GetSize()) return WasDelivered(status, transfer.response, notifier);
    if (result == CURLE_URL_MALFORMAT) return fail("HttpOpenRequest has failed.");
    if (result == CURLE_COULDNT_RESOLVE_HOST || result == CURLE_COULDNT_CONNECT)
        return fail("Error connecting to server");
    return fail(body->GetTaken() ? body->GetErrorMessage() : "HttpSendRequestEx has failed.");
}

} // namespace

std::string HttpFormSender::ParseUrl(const std::string &address) {
    const size_t colon = address.find(':');
    const bool hasScheme = colon != address.npos && address[colon + 1] == '/';
    std::string scheme = hasScheme ? address.substr(0, colon) : "http";
    for (char &letter : scheme) letter = char(std::tolower(uint8_t(letter)));
    const std::string rest = hasScheme ? address.substr(std::min(colon + 3, address.size())) : address;
    const std::string place = rest.substr(0, rest.find('/')), host = place.substr(0, place.find(':'));
    const long port = host != place       ? std::strtol(place.c_str() + host.size() + 1, nullptr, 10)
                      : scheme == "https" ? 443
                                          : 80;
    return (scheme == "https" || port == 443 ? "https://" : "http://") + host + ':' + std::to_string(port) +
           rest.substr(place.size());
}

bool HttpFormSender::Send(const HttpFormRequest &request, ProgressNotifier &notifier, std::stop_token stop) const {
    if (Post(request, notifier, timeouts, stop)) return true;
    notifier.SetProgress("Error sending HTTP request.", 100, false);
    return false;
}

} // namespace kivo::faultpost
