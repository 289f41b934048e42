/*
 * Tests the text functions of the library: values with inline strings, searching and editing,
 * number parsing, encoders, the dictionary, string lists and CSV. The tests compare exact results,
 * including the codes for failures and the sizes of buffers. The fixture reads the kmem usage
 * before the test body and again after its local objects are gone. Lists, dictionaries, readers
 * and writers therefore have to be released within the body, while a Text gives back its memory by
 * itself.
 */
#include "tests/netbase/Helpers.h"
#include "tests/support/GermanNumbers.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

using namespace kivo::netbase;
using namespace std::literals;
using testing::ElementsAre;

namespace {

// At the end of a test, all memory from kmem must have been freed.
struct Texts : testing::Test {
    ~Texts() override { EXPECT_EQ(netbase_kmem_usage(nullptr, nullptr), before); }
    const size_t before = netbase_kmem_usage(nullptr, nullptr);
};

TEST_F(Texts, ShortStringsAreStoredInline) {
    Text text("abc"), other;
    EXPECT_EQ(text.data.text, text.inline_bytes);
    netbase_val_append_cstr(&text, "d");
    // "abcd" and its final zero take 5 bytes, which no longer fit inline, so the text moves to a
    // block of 8.
    EXPECT_EQ(netbase_kmem_size(text.data.text), 8u);
    // The text is appended to itself, so its bytes must survive the growth of their own buffer.
    // The 11 characters and the final zero then need 12 bytes and get 16.
    netbase_val_append_int(netbase_val_append(&text, &text), -255, 16);
    EXPECT_EQ(text.Get(), "abcdabcd-ff");
    EXPECT_EQ(netbase_kmem_size(text.data.text), 16u);
    other.tag = 7;
    netbase_val_assign(&other, &text);
    // Shrinking to 3 characters moves the text back inline. other has its own copy and keeps the
    // long text.
    netbase_val_resize(&text, 3);
    EXPECT_EQ(text.data.text, text.inline_bytes);
    EXPECT_STREQ(text.data.text, "abc");
    EXPECT_EQ(other.Get(), "abcdabcd-ff");

    Value number;
    netbase_val_init_int(&number, 5);
    // Assigning replaces type and data but keeps the tag 7 of the target. Appending a text to an
    // integer changes nothing.
    netbase_val_append_cstr(netbase_val_assign(&other, &number), "ignored");
    EXPECT_EQ(std::tuple(other.type, other.data.integer, other.tag), std::tuple(kInteger, 5, 7));
}

TEST_F(Texts, ComparesValues) {
    Value low, high;
    netbase_val_init_int(&low, INT32_MIN);
    netbase_val_init_int(&high, 5);
    // The result is the difference, held within 32 bits: INT32_MIN - 5 stays at INT32_MIN and 5 -
    // INT32_MIN at INT32_MAX.
    EXPECT_EQ(netbase_val_compare(&low, &high), INT32_MIN);
    EXPECT_EQ(netbase_val_compare(&high, &low), INT32_MAX);
    const Text a("a"), ab("ab"), top("\xFF");
    // A number comes before a text and a prefix before the longer text. Bytes are compared without
    // a sign, so \xFF is above "a".
    EXPECT_THAT(
        (std::array{netbase_val_compare(&high, &a), netbase_val_compare(&a, &ab), netbase_val_compare(&top, &ab)}),
        ElementsAre(-1, -1, 1));
    // The length -1 means up to the final zero. The position -1 is the last character, so "b"
    // meets "B".
    EXPECT_EQ(netbase_val_compare_text_at_nocase(&ab, "B", -1, -1), 0);
    EXPECT_EQ(netbase_val_compare_text_at(&ab, "B", -1, 1), 1);
    // A is 65 and lies below the underscore, 95. A small a, 97, would lie above it.
    EXPECT_EQ(netbase_val_compare_text_at_nocase(&a, "_", -1, 0), -1) << "by capitals";
}

TEST_F(Texts, SearchesWithinARange) {
    const Text text("abcABCabc");
    struct Case {
        const char *pattern;
        int start, end, ignoreCase, fromEnd, found;
    };
    // Negative positions count from the end, and both are clipped to the text: -1 is 8, and -99
    // becomes 0. A match must end by the end position, so "bc" at 7 is not found when that is 8.
    // An empty pattern is found where the search begins, but not if start is the length of the
    // text.
    for (const Case &each : {Case{"bc", 2, 99, 0, 0, 7},
                             {"bc", 2, 99, 1, 0, 4},
                             {"bc", 2, 8, 0, 0, -1},
                             {"bc", 0, -1, 1, 1, 4},
                             {"bc", -3, 9, 0, 0, 7},
                             {"a", -99, 9, 0, 0, 0},
                             {"", 2, 9, 0, 0, 2},
                             {"", 2, 5, 0, 1, 5},
                             {"", 9, 9, 0, 0, -1}}) {
        const Text pattern(each.pattern);
        EXPECT_EQ(netbase_val_search(&text, &pattern, each.start, each.end, each.ignoreCase, each.fromEnd), each.found)
            << each.pattern << each.start;
    }
}

TEST_F(Texts, EditsStringsInPlace) {
    for (auto [pattern, count, result] :
         {std::tuple("a", -1, "b<>n<>n<>"), {"an", 1, "b<>ana"}, {"a", 0, "banana"}, {"", -1, "banana"}}) {
        Text text("banana"), from(pattern), to("<>");
        // The text is source and target at once. A count of -1 replaces all matches and 0 none,
        // and an empty pattern has no matches.
        netbase_val_replace(&text, &text, &from, &to, count);
        EXPECT_EQ(text.Get(), result);
    }
    Text text(" .aB. ");
    // "ab" needs 5 more characters to reach 7, and the odd one goes to the left: "---ab--".
    netbase_val_pad_center(netbase_val_case(netbase_val_strip_text(&text, ". "), 1), 7, '-');
    netbase_val_pad_left(netbase_val_pad_right(&text, 8, '>'), 9, '<');
    EXPECT_EQ(text.Get(), "<---ab-->");
    // The end -2 counts from the back: of 9 characters, those from index 3 up to but not including
    // 7 remain.
    netbase_val_substr(&text, &text, 3, -2);
    EXPECT_EQ(text.Get(), "-ab-");
}

TEST_F(Texts, ParsesNumbersByTheirPrefix) {
    struct Case {
        const char *text;
        int base;
        int64_t number;
        int taken;
    };
    // Base 0 follows the prefix: 0x is 16, 0b is 2 and 0 is 8. "0108" therefore stops before its
    // 8, and 010 is 8. In base 16, the b of "0b1" is a digit.
    for (const Case &each : {Case{"0x1Ag", 0, 26, 4},
                             {"0b101", 0, 5, 5},
                             {"0108", 0, 8, 3},
                             {" +-7;", 0, -7, 4},
                             {"0b1", 16, 0xB1, 3},
                             {"zZ", 36, 1295, 2},
                             {"0x", 0, 0, 0},
                             {"--1", 0, 0, 0},
                             {"1", 1, 0, 0},
                             {"2147483648", 10, INT32_MAX, 10},
                             {"-99999999999999999999", 0, INT32_MIN, 21}}) {
        const char *end;
        EXPECT_EQ(netbase_parse_long(each.text, &end, each.base), each.number) << each.text;
        // Digits beyond the range are still taken, while the number stays at its limit. Without a
        // valid number, end is the start of the text, even after a sign or "0x".
        EXPECT_EQ(end - each.text, each.taken) << each.text;
    }
    EXPECT_EQ(netbase_parse_ulong("4294967296", nullptr, 0), UINT32_MAX);
    // Unlike strtoull, which would wrap around, this gives 0 for a negative number.
    EXPECT_EQ(netbase_parse_ullong("-1", nullptr, 0), 0u);
    EXPECT_EQ(netbase_parse_llong("-9223372036854775809", nullptr, 0), INT64_MIN);

    // The longest case is 64 binary digits with a minus sign and the final zero.
    char text[66];
    EXPECT_EQ(netbase_num_format_s64(INT64_MIN, nullptr, 2), 65);
    netbase_num_format_s32(INT32_MIN, text, 36);
    EXPECT_STREQ(text, "-zik0zk");
    // A put function returns the position behind its bytes, so the outer result is the end of all
    // six. Without "_be", the low byte comes first.
    EXPECT_EQ(std::string_view(text, netbase_put_u32_be(netbase_put_u16(text, 0x0102), 0x03040506)), "\2\1\3\4\5\6");
    uint16_t half;
    EXPECT_EQ(netbase_get_u16_be(text, &half), text + 2);
    EXPECT_EQ(half, 0x0201);
}

TEST_F(Texts, EncodesAndDecodesIntoBuffersOfTheReportedSize) {
    struct Case {
        decltype(&netbase_hex_encode) encode;
        decltype(&netbase_hex_decode) decode;
        std::string bytes, text;
        int encodeRoom, decodeRoom;
    };
    // The room may be larger than the result. The Base32 and Base64 encoders add a byte, so 8
    // characters ask for 9. Their decoders add a group: 8 characters of Base32 hold 5 bytes but
    // ask for 10.
    for (const Case &each : {Case{netbase_hex_encode, netbase_hex_decode, "\x0F\xA0", "0FA0", 4, 2},
                             {netbase_base32_encode, netbase_base32_decode, "fooba", "MZXW6YTB", 9, 10},
                             {netbase_base32_encode, netbase_base32_decode, "foobar", "MZXW6YTBOI======", 17, 15},
                             {netbase_base64_encode, netbase_base64_decode, "f", "Zg==", 5, 6}}) {
        char out[20];
        EXPECT_EQ(each.encode(nullptr, int(each.bytes.size()), nullptr), each.encodeRoom);
        EXPECT_EQ(each.decode(nullptr, int(each.text.size()), nullptr), each.decodeRoom);
        EXPECT_EQ(std::string(out, each.encode(each.bytes.data(), int(each.bytes.size()), out)), each.text);
        // The line break in front must be skipped.
        EXPECT_EQ(std::string(out, each.decode(("\n" + each.text).data(), int(each.text.size()) + 1, out)), each.bytes);
    }
    EXPECT_EQ(netbase_text_hash("a\xFF", 2), 61u ^ 2064u) << "2 ^ 63, then 61 ^ (1952 + 15 + 97)";
}

TEST_F(Texts, DictionaryFindsItsKeys) {
    Dict *dict = netbase_dict_create();
    for (int key = 0; key < 127; ++key) EXPECT_EQ(netbase_dict_add_int_int(dict, key * 16, key), key);
    // The table doubles with the 128th entry, so 127 entries still share 64 buckets.
    EXPECT_EQ(dict->bucket_count, 64);
    EXPECT_EQ(netbase_dict_set_text_text(dict, "a long key", -1, "a\0b c", 5), 127);
    EXPECT_EQ(dict->bucket_count, 128);
    // Both attempts fail because the key exists, and its old number 1 stays, as the loop below
    // shows.
    EXPECT_EQ(netbase_dict_add_int_int(dict, 16, 9), -2);
    EXPECT_EQ(netbase_dict_add_int_int(dict, 16, 9), -1) << "it is a recent one now";
    EXPECT_EQ(netbase_dict_set_int_ptr(dict, 32, dict), 2);

    int32_t number;
    for (int key = 0; key < 128; ++key) {
        // Key 32 now holds a pointer, so asking for a number gives 1. The key 127 * 16 was never
        // added, which gives -1. Both set the number to 0.
        EXPECT_EQ(netbase_dict_get_int_int(dict, key * 16, &number), key == 2 ? 1 : key == 127 ? -1 : 0);
        EXPECT_EQ(number, key == 2 || key == 127 ? 0 : key);
    }
    const char *text;
    // The length 10 leaves out the "!", so this is the stored key.
    EXPECT_EQ(netbase_dict_get_text_text(dict, "a long key!", 10, &text, &number), 0);
    EXPECT_EQ(std::string(text, number), "a\0b c"s);

    EXPECT_EQ(netbase_dict_delete_int(dict, 126 * 16), 0);
    EXPECT_EQ(netbase_dict_delete_int(dict, 126 * 16), -1);
    // The order runs from the newest entry back: the first is 127, and the next passes over the
    // deleted 126.
    EXPECT_EQ(netbase_dict_next(dict, netbase_dict_first(dict)), 125);
    EXPECT_EQ(netbase_dict_order(dict, 126), -1);
    // The new entry takes the free index 126 but is newer than 127, so an index says nothing about
    // age.
    EXPECT_EQ(netbase_dict_add_text_int(dict, "", 0, 1), 126);
    EXPECT_EQ(netbase_dict_order(dict, 126), netbase_dict_order(dict, 127) + 1);
    netbase_dict_destroy(dict);
}

TEST_F(Texts, SplitsAndJoinsLists) {
    EXPECT_THAT(ItemsOf(netbase_list_split("", 0, ",", 1)), ElementsAre(""));
    // Both characters separate, which gives "a", "" and "b". An insertion at 5 fills the gap with
    // an empty item, and one at -2 makes the new item the last but one. Of the 7 items, -5 is then
    // index 2, the first empty one. Index 6 is past the end by then, so that removal does nothing.
    StringList *list = netbase_list_split("a,;b", -1, ",;", 2);
    netbase_list_insert_text(list, 1, "second", -1);
    netbase_list_insert_text(list, 5, "far", -1);
    netbase_list_insert_text(list, -2, "near", -1);
    netbase_list_remove(list, -5);
    netbase_list_remove(list, 6);
    Text joined;
    netbase_list_join(list, "|", 1, &joined);
    EXPECT_EQ(joined.Get(), "a|second|b||near|far");
    netbase_list_delete(list);

    char text[] = "..One,two.", *cursor = netbase_text_strip(text, ".");
    // netbase_text_sep puts a zero in place of the comma, so the search across the comma has to
    // come first.
    EXPECT_STREQ(netbase_text_find_nocase(cursor, "E,T"), "e,two");
    EXPECT_STREQ(netbase_text_sep(&cursor, ","), "One");
    // The length decides and not the zero byte, so B is still compared with D.
    EXPECT_EQ(netbase_text_compare_nocase("a\0b", "A\0D", 3), -2);
}

TEST_F(Texts, QuotesAndEscapesCsvLines) {
    using Fields = std::vector<std::string>;
    for (auto [line, fields] : {std::pair<std::string, Fields>("", {}),
                                {"a,", {"a", ""}},
                                {R"("a,b","""",\r\n\t\\\x01')", {"a,b", "\"", "\r\n\t\\\1'"}},
                                {R"("\x00")", {"\0"s}}}) {
        // The line breaks end the line and must not add a field, even to an empty line.
        StringList *list = netbase_csv_split((line + "\n\n").c_str(), -1);
        Text joined;
        netbase_csv_join(list, &joined);
        EXPECT_EQ(joined.Get(), line);
        EXPECT_EQ(ItemsOf(list), fields);
    }
    // Escapes also work outside quotes. An unknown one, "\x" with a single digit and a backslash
    // at the end stay as they are.
    EXPECT_THAT(ItemsOf(netbase_csv_split(R"(\0\'\q\Xg1\x4,b\)", -1)), ElementsAre("\0'\\q\1\\x4"s, "b\\"));
    EXPECT_EQ(netbase_text_escape("a'\n\1", -1, nullptr), 12);
}

TEST_F(Texts, ReadsAndWritesCsvFiles) {
    const kivo::tests::GermanNumbers german;
    kivo::tests::TempFolder folder;
    folder.Write("table", "abc,010\r\n");
    CsvWriter *writer = netbase_csv_create_writer("table", 1);
    netbase_csv_write_uint(writer, 255, 16);
    netbase_csv_write_int(writer, 255, 8);
    netbase_csv_write_int(writer, -3, 0);
    netbase_csv_write_double(writer, 0.1);
    EXPECT_EQ(netbase_csv_write_row(writer), 0);
    netbase_csv_close_writer(writer);
    Text whole;
    EXPECT_EQ(netbase_file_read_value("table", &whole), 0);
    // The writer appends, so the first row is kept. Base 16 gets its prefix, base 8 leaves an
    // empty field and base 0 writes decimal digits. The last number needs a point, since a comma
    // would end the field.
    ASSERT_EQ(whole.Get(), "abc,010\r\n0xff,,-3,0.100000\n");

    // The text lacks the last line break, and its last row must be read all the same.
    for (CsvReader *reader : {netbase_csv_open_file("table"), netbase_csv_open_text(whole.data.text, whole.size - 1)}) {
        EXPECT_EQ(netbase_csv_read_row(reader), 2);
        // With room for 2, "abc" does not fit and the buffer becomes an empty string. With 3 it
        // fits without a final zero, with 4 it gets one.
        for (auto [size, result, text] : {std::tuple(2, -1, "\0###"sv), {3, 3, "abc#"}, {4, 3, "abc\0"sv}}) {
            char buffer[] = "####";
            EXPECT_EQ(netbase_csv_get_text(reader, 0, buffer, size), result);
            EXPECT_EQ(std::string_view(buffer, 4), text);
        }
        int32_t number;
        double real;
        EXPECT_TRUE(netbase_csv_get_int(reader, 1, &number) == 0 && number == 8);
        // The first row has two fields. A missing one gives -1 and sets the number to 0.
        EXPECT_TRUE(netbase_csv_get_int(reader, 2, &number) == -1 && number == 0);
        EXPECT_EQ(netbase_csv_read_row(reader), 4);
        // The number passes through a float, so it equals 0.1f and not 0.1.
        EXPECT_TRUE(netbase_csv_get_double(reader, 3, &real) == 0 && real == double(0.1f));
        // The reader reports the end after a read has failed, not right after the last row.
        EXPECT_EQ(netbase_csv_at_end(reader), 0);
        EXPECT_EQ(netbase_csv_read_row(reader), -1);
        EXPECT_EQ(netbase_csv_at_end(reader), 1);
        netbase_csv_close(reader);
    }
    // Without a path, the rows are collected in memory.
    writer = netbase_csv_create_writer(nullptr, 0);
    netbase_csv_write_text(writer, "a,b", -1);
    netbase_csv_write_row(writer);
    netbase_csv_get_output(writer, &whole);
    EXPECT_EQ(whole.Get(), "\"a,b\"\n");
    netbase_csv_close_writer(writer);
    int size = 1;
    EXPECT_TRUE(!netbase_file_read_all(".", &size) && size == 0);
    EXPECT_EQ(netbase_csv_open_file("missing"), nullptr);
}

} // namespace
