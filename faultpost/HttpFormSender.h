#pragma once

#include "faultpost/FormBody.h"

#include <chrono>
#include <stop_token>

namespace kivo::faultpost {

class ProgressNotifier;

// Posts one form and judges the answer. It always ends: the service has so long to answer after the last byte, and so
// long to take the next one before that.
class HttpFormSender {
public:
    struct Patience {
        std::chrono::milliseconds answer{1000};
        std::chrono::milliseconds progress{30'000};
    };

    // With scheme and port written out. It asks for TLS when the address does, or the port is 443.
    static std::string ParseUrl(const std::string &address);

    // Each step is a line for the notifier, and the bytes that are sent are its percentage.
    bool Send(const HttpFormRequest &request, ProgressNotifier &notifier, std::stop_token stop = {}) const;

    Patience patience;
};

} // namespace kivo::faultpost
