/*
 * Performs one HTTP or file transfer, blocking the caller until it ends, times out or is stopped.
 * Transfer checks the request, sets up an easy handle and passes it to Perform, which drives it
 * through a multi handle so that a stop request can wake it. Received data goes through Receiver
 * into the response, up to the size limit. Threads share nothing but the library's start and, on
 * request, the cache of looked-up names.
 */
#include "engine/http/Transfer.h"

#include "engine/http/CurlLibrary.h"

#include <filesystem>
#include <mutex>

namespace kivo::http {

namespace {

constexpr long kNameSeconds = 300;

// The function is part of the type, so the pointer needs no room for a deleter. A unique_ptr skips
// it for null.
template <class T, const auto &release>
struct Release {
    void operator()(T *resource) const { release(resource); }
};
template <class T, const auto &release>
using Owned = std::unique_ptr<T, Release<T, release>>;

struct Receiver {
    static size_t Append(const char *data, size_t, size_t size, void *self) {
        auto &[body, limit] = *static_cast<Receiver *>(self);
        // Written as a subtraction so that it cannot overflow; the body never exceeds the limit.
        // With a limit of 10 and 8 bytes held, 3 more are refused, and the short count makes
        // libcurl end the transfer with CURLE_WRITE_ERROR.
        if (size > limit - body.size()) return 0;
        body.append(data, size);
        return size;
    }

    std::string &body;
    size_t limit;
};

// libcurl would block on a pipe or a terminal, and ignore time limits and stop requests.
bool NamesIrregularFile(const std::string &address) {
    const Owned<CURLU, curl_url_cleanup> url(curl_url());
    auto get = [&](CURLUPart part, unsigned flags) {
        char *text = nullptr;
        curl_url_get(url.get(), part, &text, flags);
        const Owned<char, curl_free> owner(text);
        return std::string(text ? text : "");
    };
    // If the address cannot be parsed, the scheme stays empty and the result is false; the
    // transfer itself then reports the error.
    curl_url_set(url.get(), CURLUPART_URL, address.c_str(), 0);
    std::error_code ignored;
    // A missing file is not a regular file either, so it is also turned away here.
    return get(CURLUPART_SCHEME, 0) == "file" &&
           !std::filesystem::is_regular_file(get(CURLUPART_PATH, CURLU_URLDECODE), ignored);
}

CURLSH *GetSharedNames() {
    static std::recursive_mutex mutex;
    // Made once, even if several threads arrive together, and kept until the process ends.
    static CURLSH *const share = [] {
        CURLSH *made = curl_share_init();
        // The exact pointer types matter: curl_share_setopt is variadic and would not convert a
        // lambda.
        const curl_lock_function lock = [](CURL *, curl_lock_data, curl_lock_access, void *) { mutex.lock(); };
        const curl_unlock_function unlock = [](CURL *, curl_lock_data, void *) { mutex.unlock(); };
        curl_share_setopt(made, CURLSHOPT_LOCKFUNC, lock);
        curl_share_setopt(made, CURLSHOPT_UNLOCKFUNC, unlock);
        curl_share_setopt(made, CURLSHOPT_SHARE, CURL_LOCK_DATA_DNS);
        return made;
    }();
    return share;
}

// Like curl_easy_perform, but can be interrupted.
CURLcode Perform(CURL *handle, std::stop_token stop) {
    const Owned<CURLM, curl_multi_cleanup> multi(curl_multi_init());
    if (!multi || curl_multi_add_handle(multi.get(), handle) != CURLM_OK) return CURLE_FAILED_INIT;
    // Declared after multi, so it is destroyed first; its destructor waits for a running callback,
    // which still needs the handle.
    const std::stop_callback wake(stop, [&] { curl_multi_wakeup(multi.get()); });
    int running = 0, queued = 0;
    // A wakeup that arrives between the check and the poll is not lost: it makes the next poll
    // return at once.
    while (!stop.stop_requested() && curl_multi_perform(multi.get(), &running) == CURLM_OK && running > 0)
        curl_multi_poll(multi.get(), nullptr, 0, /*ms at most*/ 1000, nullptr);
    const CURLMsg *end = curl_multi_info_read(multi.get(), &queued);
    // No message means that the loop ended before the transfer did. The result is copied before
    // the handle is removed, which invalidates the message.
    const CURLcode code = end ? end->data.result : CURLE_ABORTED_BY_CALLBACK;
    curl_multi_remove_handle(multi.get(), handle);
    return code;
}

} // namespace

bool StartCurl() {
    // Runs once, and later calls get the same result, even after a failure.
    static const bool isStarted = curl_global_init(CURL_GLOBAL_ALL) == CURLE_OK;
    return isStarted;
}

Response Transfer(const Request &request, std::stop_token stop) {
    const Owned<CURL, curl_easy_cleanup> owner(StartCurl() ? curl_easy_init() : nullptr);
    CURL *handle = owner.get();
    if (!handle) return {.error = curl_easy_strerror(CURLE_FAILED_INIT), .result = kNoHandle};
    if (NamesIrregularFile(request.url)) return {curl_easy_strerror(CURLE_FILE_COULDNT_READ_FILE)};

    // The empty "Expect" prevents that a large body waits for a "100 Continue", which simple servers never send.
    const Owned<curl_slist, curl_slist_free_all> headers(curl_slist_append(nullptr, "Expect:"));
    for (const std::string &header : request.headers) {
        // A line end would split the header into two.
        if (header.find_first_of("\r\n") != header.npos) return {"A header holds a line end"};
        curl_slist_append(headers.get(), header.c_str());
    }
    Response response;
    // Refers to response.body, so the response must stay in place until Perform returns.
    Receiver receiver{response.body, request.sizeLimit};
    curl_easy_setopt(handle, CURLOPT_URL, request.url.c_str());
    curl_easy_setopt(handle, CURLOPT_PROTOCOLS_STR, "http,https,file");
    curl_easy_setopt(handle, CURLOPT_HTTPHEADER, headers.get());
    curl_easy_setopt(handle, CURLOPT_CONNECTTIMEOUT_MS, long(request.connectLimit.count()));
    curl_easy_setopt(handle, CURLOPT_TIMEOUT_MS, long(request.timeLimit.count()));
    curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(handle, CURLOPT_QUICK_EXIT, 1L); // do not wait for a name server at the end
    curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, Receiver::Append);
    curl_easy_setopt(handle, CURLOPT_WRITEDATA, &receiver);
    if (request.sharesNames) {
        curl_easy_setopt(handle, CURLOPT_SHARE, GetSharedNames());
        curl_easy_setopt(handle, CURLOPT_DNS_CACHE_TIMEOUT, kNameSeconds);
    }
    if (request.body) {
        // The explicit size allows zero bytes in the body. libcurl does not copy the data, so the
        // request must outlive the transfer.
        curl_easy_setopt(handle, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(request.body->size()));
        curl_easy_setopt(handle, CURLOPT_POSTFIELDS, request.body->data());
    }

    const CURLcode code = Perform(handle, stop);
    long status = 0;
    curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &status);
    response.status = int(status);
    response.result = code;
    if (code != CURLE_OK) {
        // Append refuses data only beyond the limit, hence this text for a write error.
        response.error = code == CURLE_WRITE_ERROR ? "The answer is too large" : curl_easy_strerror(code);
        // Drops a partial body, but the status received so far stays.
        response.body = {};
    }
    return response;
}

} // namespace kivo::http
