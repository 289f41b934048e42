#include "uikit/loader/LayoutFile.h"

#include "uikit/base/Log.h"
#include "uikit/file/FileUtils.h"

#include <flatbuffers/idl.h>
#include <layout_generated.h>

namespace cocos2d {

namespace {

constexpr char kSchema[] =
#include <layout_schema.inc>
    ;

constexpr size_t kMaxFileSize = 64 << 20; // bytes; also compiled, it stays far below what the library can address
// Every reference to a table counts, so the second limit bounds the verifier's time.
constexpr flatbuffers::uoffset_t kMaxNestedTables = 64, kMaxTables = 500'000;

std::nullopt_t refuse(const std::string &name, const std::string &reason) {
    logWithLevel(kLogError, "cocos2d: CSLoader: the layout %s cannot be loaded: %s", name.c_str(), reason.c_str());
    return std::nullopt;
}

// ParseJson() accepts only data, so a file cannot declare or include anything.
std::optional<Data> compile(std::string_view json, const std::string &name) {
    flatbuffers::IDLOptions options;
    options.no_warnings = true;
    flatbuffers::Parser parser(options);
    if (!parser.Parse(kSchema) || !parser.ParseJson(std::string(json).c_str())) return refuse(name, parser.error_);
    return Data(parser.builder_.GetBufferPointer(), parser.builder_.GetSize());
}

} // namespace

std::optional<LayoutFile::Form> LayoutFile::getFormOf(std::string_view name) {
    const std::string_view suffix = getSuffixOf(name);
    if (suffix == "csb") return Form::Binary;
    if (suffix == "json" || suffix == "ExportJson") return Form::Json;
    return std::nullopt;
}

std::optional<LayoutFile> LayoutFile::parse(Data bytes, Form form, const std::string &name) {
    if (bytes.isNull() || bytes.getSize() > kMaxFileSize)
        return refuse(name, bytes.isNull() ? "it is empty" : "it is too large");
    if (form == Form::Json) {
        std::optional<Data> compiled = compile(bytes.asText(), name);
        if (!compiled) return std::nullopt;
        bytes = std::move(*compiled);
    }
    flatbuffers::Verifier verifier(bytes.getBytes(), bytes.getSize(), kMaxNestedTables, kMaxTables);
    if (!schema::VerifyLayoutBuffer(verifier))
        return refuse(name, "it is damaged, nested too deeply, or has another schema");
    return LayoutFile(std::move(bytes));
}

std::optional<LayoutFile> LayoutFile::read(const std::string &name, Form form) {
    FileUtils &files = *FileUtils::getInstance();
    if (files.isFileExist(name)) return parse(files.getDataFromFile(name), form, name);
    logWithLevel(kLogError, "nodeWithFlatBuffersFile: %s not found", name.c_str());
    return std::nullopt;
}

const schema::Layout &LayoutFile::getRoot() const { return *schema::GetLayout(_bytes.getBytes()); }

} // namespace cocos2d
