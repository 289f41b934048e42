#pragma once

#include <cstdint>
#include <fstream>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace kivo::faultpost {

struct HttpFormRequest {
    struct File {
        std::string path;
        std::string name; // as sent to the service
        std::string contentType;
    };

    std::string address;
    // Sent in the order of their names. Texts are sent first.
    std::map<std::string, std::string> texts;
    std::map<std::string, File> files;
};

// The multipart form of a request as a stream of bytes, whose size is known in advance. Files are read when they are
// sent, and only up to the size that they had when the form was created.
class FormBody {
public:
    static constexpr char kBoundary[] = "AaB03x5fs1045fcc7";

    // Returns nothing if a file cannot be read.
    static std::optional<FormBody> Make(const HttpFormRequest &request);

    uint64_t GetSize() const { return size_; }
    uint64_t GetTaken() const { return taken_; }
    // Copies the next bytes, and returns their number; 0 at the end. Returns nothing if a file has become shorter.
    std::optional<size_t> Take(std::span<char> out);
    // Starts again from the beginning.
    void Rewind();
    // Returns the error message to use if the current part cannot be sent.
    const char *GetErrorMessage() const;

private:
    struct Piece {
        const char *errorMessage;
        uint64_t size;
        std::string text;
        std::ifstream file; // used instead of `text` if it is open
    };

    void AddText(const char *errorMessage, std::string text);

    std::vector<Piece> pieces_;
    uint64_t size_ = 0;
    uint64_t taken_ = 0;
    size_t current_ = 0;
    uint64_t takenOfCurrent_ = 0;
};

} // namespace kivo::faultpost
