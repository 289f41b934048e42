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
        std::string name; // as the service hears it
        std::string contentType;
    };

    std::string address;
    // Both go out in the order of their names, the texts first.
    std::map<std::string, std::string> texts;
    std::map<std::string, File> files;
};

// A request's multipart form as a stream of bytes whose count is known before. Files are read as they are wanted, and
// only as far as they reached when they were counted.
class FormBody {
public:
    static constexpr char kBoundary[] = "AaB03x5fs1045fcc7";

    // Nothing when a file cannot be read.
    static std::optional<FormBody> Make(const HttpFormRequest &request);

    uint64_t GetSize() const { return size_; }
    uint64_t GetTaken() const { return taken_; }
    // The next bytes; 0 at the end. Nothing when a file has become shorter.
    std::optional<size_t> Take(std::span<char> out);
    // All is to be taken once more.
    void Rewind();
    // What to say when the bytes in hand do not get through.
    const char *GetComplaint() const;

private:
    struct Piece {
        const char *complaint;
        uint64_t size;
        std::string text;
        std::ifstream file; // in place of the text, when it is open
    };

    void AddText(const char *complaint, std::string text);

    std::vector<Piece> pieces_;
    uint64_t size_ = 0;
    uint64_t taken_ = 0;
    size_t current_ = 0;
    uint64_t takenOfCurrent_ = 0;
};

} // namespace kivo::faultpost
