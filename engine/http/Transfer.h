#pragma once

#include <chrono>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

// Whole requests and whole answers, over libcurl. Any thread; each call blocks its own.
namespace kivo::http {

// For whoever uses libcurl by itself: starts it, once for the process and for good.
bool StartCurl();

struct Request {
    std::string url; // http, https, or file for a regular file. Redirections are not followed
    std::vector<std::string> headers;
    std::optional<std::string> body; // makes it a POST
    size_t sizeLimit = 1 << 20;      // of the answer, in bytes
    std::chrono::milliseconds timeLimit = std::chrono::seconds(30);
    std::chrono::milliseconds connectLimit = std::chrono::seconds(15);
    bool sharesNames = false; // all that do look a host up once in five minutes
};

inline constexpr int kNoHandle = -3, kNotRun = -1;

struct Response {
    std::string error;    // empty when an answer came, whatever its status. It never quotes the address
    int status = 0;       // also of an answer that has broken off
    std::string body;     // empty with an error
    int result = kNotRun; // libcurl's, 0 for success; or one of the two above
};

// A stop ends it at once, with an error.
Response Transfer(const Request &request, std::stop_token stop = {});

} // namespace kivo::http
