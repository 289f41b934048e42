#include "faultpost/FormBody.h"

#include <algorithm>
#include <filesystem>

namespace kivo::faultpost {

void FormBody::AddText(const char *errorMessage, std::string text) {
    pieces_.push_back({errorMessage, text.size(), std::move(text)});
}

std::optional<FormBody> FormBody::Make(const HttpFormRequest &request) {
    const std::string boundary = std::string("--") + kBoundary;
    auto disposition = [&](const std::string &name) {
        return boundary + "\r\nContent-disposition: form-data; name=\"" + name + '"';
    };
    FormBody body;
    for (const auto &[name, value] : request.texts) {
        body.AddText("Error uploading text part header.", disposition(name) + "\r\n\r\n");
        body.AddText("Error uploading text part data.", value);
        body.AddText("Error uploading text part footer.", "\r\n");
    }
    for (const auto &[name, file] : request.files) {
        std::error_code error;
        const uint64_t size = std::filesystem::file_size(file.path, error);
        if (error) return std::nullopt;
        std::ifstream content(file.path, std::ios::binary);
        if (!content) return std::nullopt;
        body.AddText("Error uploading attachment part header.", disposition(name) + "; filename=\"" + file.name +
                                                                    "\"\r\nContent-Type: " + file.contentType +
                                                                    "\r\nContent-Transfer-Encoding: binary\r\n\r\n");
        body.pieces_.push_back({"Error uploading attachment part data.", size, {}, std::move(content)});
        body.AddText("Error uploading attachment part footer.", "\r\n");
    }
    body.AddText("HttpEndRequest has failed.", boundary + "--\r\n");
    for (const Piece &piece : body.pieces_) body.size_ += piece.size;
    return body;
}

std::optional<size_t> FormBody::Take(std::span<char> out) {
    size_t filled = 0;
    while (filled < out.size() && taken_ < size_) {
        if (takenOfCurrent_ == pieces_[current_].size) {
            ++current_;
            takenOfCurrent_ = 0;
        }
        Piece &piece = pieces_[current_];
        const size_t count = std::min<uint64_t>(out.size() - filled, piece.size - takenOfCurrent_);
        if (!piece.file.is_open()) {
            piece.text.copy(&out[filled], count, takenOfCurrent_);
        } else if (!piece.file.read(&out[filled], std::streamsize(count))) {
            piece.errorMessage = "Error reading data from attachment file.";
            return std::nullopt;
        }
        filled += count;
        taken_ += count;
        takenOfCurrent_ += count;
    }
    return filled;
}

void FormBody::Rewind() {
    taken_ = current_ = takenOfCurrent_ = 0;
    for (Piece &piece : pieces_) {
        piece.file.clear();
        piece.file.seekg(0);
    }
}

const char *FormBody::GetErrorMessage() const { return pieces_[current_].errorMessage; }

} // namespace kivo::faultpost
