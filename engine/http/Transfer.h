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
};

struct Response {
    std::string error; // empty when an answer came, whatever its status. It never quotes the address
    int status = 0;
    std::string body;
};

// A stop ends it at once, with an error.
Response Transfer(const Request &request, std::stop_token stop = {});

} // namespace kivo::http
