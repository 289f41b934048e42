#include "netbase/text/CsvFile.h"

#include "engine/common/NumberText.h"
#include "netbase/Inside.h"
#include "netbase/text/Numbers.h"
#include "netbase/text/Texts.h"

#include <climits>
#include <memory>
#include <optional>

namespace kivo::netbase {

namespace {

struct Release {
    void operator()(FILE *file) const { std::fclose(file); }
    void operator()(StringList *list) const { netbase_list_delete(list); }
};
using File = std::unique_ptr<FILE, Release>;
using List = std::unique_ptr<StringList, Release>;

File Open(const char *path, const char *mode) { return File(path ? std::fopen(path, mode) : nullptr); }

std::optional<std::string> ReadLine(FILE *file) {
    std::string line;
    for (int byte; !line.ends_with('\n') && (byte = std::fgetc(file)) != EOF;) line += char(byte);
    if (line.empty()) return std::nullopt;
    return std::string(StripEnd(line, "\r\n"));
}

std::optional<std::string> ReadAll(const char *path) {
    const File file = Open(path, "rbe");
    std::string bytes;
    char piece[1024];
    while (file && bytes.size() < INT_MAX && !std::feof(file.get()) && !std::ferror(file.get()))
        bytes.append(piece, std::fread(piece, 1, sizeof piece, file.get()));
    if (!file || !std::feof(file.get()) || bytes.size() >= INT_MAX) return std::nullopt;
    return bytes;
}

template <class Number, class Parse>
int GetNumber(const CsvReader *reader, int index, Number *number, Parse parse) {
    const Value *field = netbase_csv_field(reader, index);
    StoreResult(number, field ? parse(field->data.text, nullptr, 0) : 0);
    return field ? 0 : -1;
}

float ParseFloat(const char *text, char **, int) {
    float number = 0;
    common::ReadNumber(text, number);
    return number;
}

int WriteInteger(CsvWriter *writer, int64_t number, int base) {
    char text[24] = "";
    if (base == 16) netbase_num_format_u32(uint32_t(number), text + WriteText(text, "0x"), 16);
    if (base == 0 || base == 10) netbase_num_format_s64(number, text, 10);
    return netbase_csv_write_text(writer, text, -1);
}

} // namespace

struct CsvReader {
    List lines; // only used when reading from a text
    int nextLine = 0;
    File file;
    List fields;
};

struct CsvWriter {
    List fields{netbase_list_create()};
    File file;
    std::string output;
};

CsvReader *netbase_csv_open_file(const char *path) {
    auto *reader = New<CsvReader>();
    if (reader && !(reader->file = Open(path, "rbe"))) Delete(std::exchange(reader, nullptr));
    return reader;
}

CsvReader *netbase_csv_open_text(const char *text, int length) {
    auto *reader = New<CsvReader>();
    if (reader && !(reader->lines = List(netbase_list_split(text, length, "\n", 1))))
        Delete(std::exchange(reader, nullptr));
    return reader;
}

void netbase_csv_close(CsvReader *reader) { Delete(reader); }

int netbase_csv_read_row(CsvReader *reader) {
    reader->fields.reset();
    std::optional<std::string> line;
    if (reader->file)
        line = ReadLine(reader->file.get());
    else if (const Value *item = netbase_list_item(reader->lines.get(), reader->nextLine))
        line = TextOf(item);
    if (!line) return *reader = {}, -1;
    ++reader->nextLine;
    const std::string_view row = Strip(*line, "\r\n");
    reader->fields.reset(netbase_csv_split(row.data(), int(row.size())));
    return reader->fields ? reader->fields->count : -1;
}

int netbase_csv_at_end(const CsvReader *reader) { return !reader->lines && !reader->file; }
int netbase_csv_field_count(const CsvReader *reader) { return reader->fields ? reader->fields->count : 0; }
const Value *netbase_csv_field(const CsvReader *reader, int index) {
    return netbase_list_item(reader->fields.get(), index);
}

int netbase_csv_get_length(const CsvReader *reader, int index) {
    const Value *field = netbase_csv_field(reader, index);
    return field ? field->size : -1;
}

int netbase_csv_get_text(const CsvReader *reader, int index, char *buffer, int size) {
    const Value *field = netbase_csv_field(reader, index);
    if (size > 0) buffer[0] = 0;
    if (!field || size < field->size) return -1;
    std::copy_n(field->data.text, std::min(field->size + 1, size), buffer);
    return field->size;
}

int netbase_csv_get_value(const CsvReader *reader, int index, Value *value) {
    return SetText(value, TextOf(netbase_csv_field(reader, index))) ? netbase_csv_get_length(reader, index) : -1;
}

int netbase_csv_get_int(const CsvReader *reader, int index, int32_t *number) {
    return GetNumber(reader, index, number, netbase_parse_long);
}
int netbase_csv_get_uint(const CsvReader *reader, int index, uint32_t *number) {
    return GetNumber(reader, index, number, netbase_parse_ulong);
}
int netbase_csv_get_int64(const CsvReader *reader, int index, int64_t *number) {
    return GetNumber(reader, index, number, netbase_parse_llong);
}
int netbase_csv_get_uint64(const CsvReader *reader, int index, uint64_t *number) {
    return GetNumber(reader, index, number, netbase_parse_ullong);
}
int netbase_csv_get_float(const CsvReader *reader, int index, float *number) {
    return GetNumber(reader, index, number, ParseFloat);
}
int netbase_csv_get_double(const CsvReader *reader, int index, double *number) {
    return GetNumber(reader, index, number, ParseFloat);
}

CsvWriter *netbase_csv_create_writer(const char *path, int append) {
    auto *writer = New<CsvWriter>();
    if (writer && (!writer->fields || (path && !(writer->file = Open(path, append ? "ae" : "we")))))
        Delete(std::exchange(writer, nullptr));
    return writer;
}

void netbase_csv_close_writer(CsvWriter *writer) { Delete(writer); }
int netbase_csv_write_value(CsvWriter *writer, const Value *value) {
    return netbase_list_append(writer->fields.get(), value);
}
int netbase_csv_write_text(CsvWriter *writer, const char *text, int length) {
    return netbase_list_append_text(writer->fields.get(), text, length);
}
int netbase_csv_write_int(CsvWriter *writer, int32_t number, int base) { return WriteInteger(writer, number, base); }
int netbase_csv_write_uint(CsvWriter *writer, uint32_t number, int base) { return WriteInteger(writer, number, base); }
int netbase_csv_write_float(CsvWriter *writer, float number) {
    return netbase_csv_write_text(writer, common::NumberText(number).CStr(), -1);
}
int netbase_csv_write_double(CsvWriter *writer, double number) {
    return netbase_csv_write_float(writer, float(number));
}
int netbase_csv_pending_fields(const CsvWriter *writer) { return writer->fields->count; }

int netbase_csv_write_row(CsvWriter *writer) {
    Value line;
    netbase_val_init(&line, kString);
    bool isWritten = netbase_csv_join(writer->fields.get(), &line) && AppendText(&line, "\n");
    if (FILE *file = writer->file.get(); isWritten && file)
        isWritten = std::fwrite(line.data.text, line.size, 1, file) == 1 && std::fflush(file) == 0;
    else if (isWritten)
        writer->output += TextOf(&line);
    netbase_val_clear(&line);
    netbase_csv_clear_row(writer);
    return isWritten ? 0 : -1;
}

void netbase_csv_clear_row(CsvWriter *writer) { netbase_list_clear(writer->fields.get()); }
void netbase_csv_get_output(const CsvWriter *writer, Value *output) { SetText(output, writer->output); }
void netbase_csv_clear_output(CsvWriter *writer) { writer->output.clear(); }

void *netbase_file_read_all(const char *path, int *size) {
    const std::optional<std::string> bytes = ReadAll(path);
    char *block = bytes ? static_cast<char *>(netbase_kmem_malloc(bytes->size())) : nullptr;
    StoreResult(size, block ? bytes->copy(block, bytes->size()) : 0);
    return block;
}

int netbase_file_read_value(const char *path, Value *value) {
    const std::optional<std::string> bytes = ReadAll(path);
    return SetText(value, bytes.value_or("")) && bytes ? 0 : -1;
}

int netbase_file_read_line(FILE *file, Value *line) {
    const std::optional<std::string> text = ReadLine(file);
    return SetText(line, text.value_or("")) && text ? 0 : -1;
}

} // namespace kivo::netbase
