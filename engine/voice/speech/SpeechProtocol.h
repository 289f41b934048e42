#pragma once

#include "engine/voice/IVoiceRecognizer.h"

#include <string_view>

// What both speech services are asked, and what they answer.
namespace kivo::voice {

inline RecognizeResult Failure(std::string message) { return {-1, std::move(message)}; }

// The service's address with the request's query. It holds the token: it is never logged.
std::string MakeRequestUrl(std::string_view url, const RecognizeRequest &request);
// Anything but a JSON object is a failure.
RecognizeResult ParseAnswer(std::string_view json);

} // namespace kivo::voice
