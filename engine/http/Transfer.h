#pragma once

#include <chrono>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

// Sends a complete HTTP request and waits for the complete response, with libcurl. Thread-safe. Blocks the calling
// thread.
namespace kivo::http {

// For code that uses libcurl directly. Initializes libcurl once for the whole process.
bool StartCurl();

struct Request {
    std::string url; // http, https, or file for a regular file. Redirects are not followed
    std::vector<std::string> headers;
    std::optional<std::string> body; // if set, the request is a POST
    size_t sizeLimit = 1 << 20;      // of the response, in bytes
    std::chrono::milliseconds timeLimit = std::chrono::seconds(30);
    std::chrono::milliseconds connectLimit = std::chrono::seconds(15);
    bool sharesNames = false; // cache host addresses for five minutes, together with other such requests
};

inline constexpr int kNoHandle = -3, kNotRun = -1;

struct Response {
    std::string error;    // empty if there was a response with any status. Never contains the URL
    int status = 0;       // also set if the response was interrupted
    std::string body;     // empty if there was an error
    int result = kNotRun; // libcurl's result code (0 for success), or one of the constants above
};

// A stop request ends the transfer immediately with an error.
Response Transfer(const Request &request, std::stop_token stop = {});

} // namespace kivo::http
