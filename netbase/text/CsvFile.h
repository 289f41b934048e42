#pragma once

#include "netbase/text/Value.h"

#include <cstdio>

namespace kivo::netbase {

// Reads CSV data from a file or text, and writes it to a file or to memory. Not thread-safe.
struct CsvReader;
struct CsvWriter;

NETBASE_BEGIN

CsvReader *netbase_csv_open_file(const char *path);
CsvReader *netbase_csv_open_text(const char *text, int length);
void netbase_csv_close(CsvReader *reader);
int netbase_csv_read_row(CsvReader *reader);     // returns the number of fields; -1 at the end
int netbase_csv_at_end(const CsvReader *reader); // 1 after a read has reached the end
int netbase_csv_field_count(const CsvReader *reader);

// If the field does not exist, these functions return null or -1, and set the result to an empty text or 0.
const Value *netbase_csv_field(const CsvReader *reader, int index);
// These return the length of the field. If the buffer has no room for a final zero, it gets none. If it is even
// smaller, the function fails.
int netbase_csv_get_length(const CsvReader *reader, int index);
int netbase_csv_get_text(const CsvReader *reader, int index, char *buffer, int size);
int netbase_csv_get_value(const CsvReader *reader, int index, Value *value);
// These return 0. Integers may have a prefix for their base. Doubles only have the precision of a float.
int netbase_csv_get_int(const CsvReader *reader, int index, int32_t *number);
int netbase_csv_get_uint(const CsvReader *reader, int index, uint32_t *number);
int netbase_csv_get_int64(const CsvReader *reader, int index, int64_t *number);
int netbase_csv_get_uint64(const CsvReader *reader, int index, uint64_t *number);
int netbase_csv_get_float(const CsvReader *reader, int index, float *number);
int netbase_csv_get_double(const CsvReader *reader, int index, double *number);

CsvWriter *netbase_csv_create_writer(const char *path, int append); // if `path` is null, writes to memory
void netbase_csv_close_writer(CsvWriter *writer);
// These add a field to the current row. They return 0, or a negative value if there is not enough memory. If `base` is
// not 0, 10, or 16, the field is empty.
int netbase_csv_write_value(CsvWriter *writer, const Value *value);
int netbase_csv_write_text(CsvWriter *writer, const char *text, int length);
int netbase_csv_write_int(CsvWriter *writer, int32_t number, int base);
int netbase_csv_write_uint(CsvWriter *writer, uint32_t number, int base);
int netbase_csv_write_float(CsvWriter *writer, float number);
int netbase_csv_write_double(CsvWriter *writer, double number);
int netbase_csv_pending_fields(const CsvWriter *writer);
int netbase_csv_write_row(CsvWriter *writer); // returns 0; -1 if the file cannot be written
void netbase_csv_clear_row(CsvWriter *writer);
void netbase_csv_get_output(const CsvWriter *writer, Value *output);
void netbase_csv_clear_output(CsvWriter *writer);

void *netbase_file_read_all(const char *path, int *size); // allocated with kmem; null if the file cannot be read
int netbase_file_read_value(const char *path, Value *value);
int netbase_file_read_line(FILE *file, Value *line); // without the line end; returns -1 at the end of the file

NETBASE_END

} // namespace kivo::netbase
