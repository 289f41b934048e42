#pragma once

#include "engine/voice/IVoiceRecognizer.h"

#include <string_view>

// The requests to both speech services, and their replies.
namespace kivo::voice {

inline RecognizeResult Failure(std::string message) { return {-1, std::move(message)}; }

// The service's address with the query of the request. Never log it, because it contains the token.
std::string MakeRequestUrl(std::string_view url, const RecognizeRequest &request);
// Returns a failure for anything but a JSON object.
RecognizeResult ParseResponse(std::string_view json);

} // namespace kivo::voice
