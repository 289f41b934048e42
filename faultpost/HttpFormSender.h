#pragma once

#include "faultpost/FormBody.h"

#include <chrono>
#include <stop_token>

namespace kivo::faultpost {

class ProgressNotifier;

// Sends a form and checks the response. There are time limits, so that this always ends: for the progress of the
// upload, and for the response after the last byte was sent.
class HttpFormSender {
public:
    struct Timeouts {
        std::chrono::milliseconds response{1000};
        std::chrono::milliseconds progress{30'000};
    };

    // Adds the scheme and port if they are missing. Uses TLS if the scheme is https, or if the port is 443.
    static std::string ParseUrl(const std::string &address);

    // Reports each step to the notifier as a line of text, and the sent bytes as a percentage.
    bool Send(const HttpFormRequest &request, ProgressNotifier &notifier, std::stop_token stop = {}) const;

    Timeouts timeouts;
};

} // namespace kivo::faultpost
