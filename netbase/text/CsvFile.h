#pragma once

#include "netbase/text/Value.h"

#include <cstdio>

namespace kivo::netbase {

// Rows of fields, read from a file or a text and written to one. One thread at a time.
struct CsvReader;
struct CsvWriter;

NETBASE_BEGIN

CsvReader *netbase_csv_open_file(const char *path);
CsvReader *netbase_csv_open_text(const char *text, int length);
void netbase_csv_close(CsvReader *reader);
int netbase_csv_read_row(CsvReader *reader);     // how many fields it has; -1 at the end
int netbase_csv_at_end(const CsvReader *reader); // 1 once a read has met the end
int netbase_csv_field_count(const CsvReader *reader);

// Without such a field: null or -1, and an empty text or 0 as the result.
const Value *netbase_csv_field(const CsvReader *reader, int index);
// These answer the field's length. A buffer that holds just the field gets no zero; a smaller one is a failure.
int netbase_csv_get_length(const CsvReader *reader, int index);
int netbase_csv_get_text(const CsvReader *reader, int index, char *buffer, int size);
int netbase_csv_get_value(const CsvReader *reader, int index, Value *value);
// These answer 0. An integer's prefix tells its base; a double has the precision of a float.
int netbase_csv_get_int(const CsvReader *reader, int index, int32_t *number);
int netbase_csv_get_uint(const CsvReader *reader, int index, uint32_t *number);
int netbase_csv_get_int64(const CsvReader *reader, int index, int64_t *number);
int netbase_csv_get_uint64(const CsvReader *reader, int index, uint64_t *number);
int netbase_csv_get_float(const CsvReader *reader, int index, float *number);
int netbase_csv_get_double(const CsvReader *reader, int index, double *number);

CsvWriter *netbase_csv_create_writer(const char *path, int append); // without a path, into memory
void netbase_csv_close_writer(CsvWriter *writer);
// Each adds a field to the pending row: 0, or negative without memory. A base other than 0, 10 and 16 adds an empty
// one.
int netbase_csv_write_value(CsvWriter *writer, const Value *value);
int netbase_csv_write_text(CsvWriter *writer, const char *text, int length);
int netbase_csv_write_int(CsvWriter *writer, int32_t number, int base);
int netbase_csv_write_uint(CsvWriter *writer, uint32_t number, int base);
int netbase_csv_write_float(CsvWriter *writer, float number);
int netbase_csv_write_double(CsvWriter *writer, double number);
int netbase_csv_pending_fields(const CsvWriter *writer);
int netbase_csv_write_row(CsvWriter *writer); // 0; -1 when the file has not taken it
void netbase_csv_clear_row(CsvWriter *writer);
void netbase_csv_get_output(const CsvWriter *writer, Value *output);
void netbase_csv_clear_output(CsvWriter *writer);

void *netbase_file_read_all(const char *path, int *size); // a block of kmem; null when the file can't be read
int netbase_file_read_value(const char *path, Value *value);
int netbase_file_read_line(FILE *file, Value *line); // without its line end; -1 at the end of the file

NETBASE_END

} // namespace kivo::netbase
