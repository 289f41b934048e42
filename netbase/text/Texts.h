#pragma once

#include "netbase/text/StringList.h"

namespace kivo::netbase {

NETBASE_BEGIN

// These functions expect texts that end with a zero, and only handle ASCII letters.
const char *netbase_text_find_nocase(const char *text, const char *pattern);
int netbase_text_compare_nocase(const char *a, const char *b, size_t count); // does not stop at a zero
// Returns the next token, and modifies the text.
char *netbase_text_sep(char **cursor, const char *delimiters);
char *netbase_text_strip(char *text, const char *characters);

// Escapes control characters and backslashes with a backslash, and doubles double quotes. Both functions write a final
// zero, and return the length without it. If `output` is null, they return a sufficient buffer size.
int netbase_text_escape(const char *text, int length, char *output);
int netbase_text_unescape(const char *text, int length, char *output);

// Convert a line of comma-separated fields, which are escaped as above. Fields with a zero, comma, or double quote are
// enclosed in double quotes.
StringList *netbase_csv_split(const char *text, int length);
Value *netbase_csv_join(const StringList *list, Value *target);
// Returns the field at `position` without unescaping it, and moves `position` to the next field. Returns null after the
// last field.
const char *netbase_csv_next_field(const char *text, int *position, int *length);

NETBASE_END

} // namespace kivo::netbase
