#pragma once

#include "netbase/text/StringList.h"

namespace kivo::netbase {

NETBASE_BEGIN

// Texts that end with a zero. Only ASCII letters have a case.
const char *netbase_text_find_nocase(const char *text, const char *pattern);
int netbase_text_compare_nocase(const char *a, const char *b, size_t count); // a zero does not end it
char *netbase_text_sep(char **cursor, const char *delimiters);               // the next token, cut off in place
char *netbase_text_strip(char *text, const char *characters);

// Control bytes and the backslash are written behind a backslash, a double quote twice. Each writes a zero behind the
// result and answers its length; without an output, how much room is enough.
int netbase_text_escape(const char *text, int length, char *output);
int netbase_text_unescape(const char *text, int length, char *output);

// One line of fields between commas, escaped as above; one that holds a zero, a comma or a quote stands in quotes.
StringList *netbase_csv_split(const char *text, int length);
Value *netbase_csv_join(const StringList *list, Value *target);
// The field at the position as it is written, and the position moves behind it; null after the last.
const char *netbase_csv_next_field(const char *text, int *position, int *length);

NETBASE_END

} // namespace kivo::netbase
