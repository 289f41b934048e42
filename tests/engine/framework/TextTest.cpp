/*
 * Checks the text helpers: case, comparison, spelling, trimming, replacing and splitting. The
 * splitting functions differ in which empty pieces they keep and in what they do without a
 * separator, so one cannot simply stand in for another. Several tests start with old content in
 * the output to show that it is replaced.
 */
#include "engine/framework/Text.h"

#include <gmock/gmock.h>

namespace kivo::sys {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Pieces = std::vector<std::string>;

TEST(Text, ChangesTheCaseOfAsciiLettersOnly) {
    // The brackets and braces come right after Z and z in ASCII, so a range that is one too long
    // would change them.
    EXPECT_EQ(ToLowerCopy("Audio[1].DLL \xC4\xD6"), "audio[1].dll \xC4\xD6");
    EXPECT_EQ(ToUpperCopy("Audio{1}.dll \xE4\xF6"), "AUDIO{1}.DLL \xE4\xF6");
    char buffer[] = "Tree";
    ToLower(buffer);
    EXPECT_STREQ(buffer, "tree");
    ToUpper(buffer);
    EXPECT_STREQ(buffer, "TREE");
}

TEST(Text, ComparesWithAndWithoutCase) {
    EXPECT_TRUE(EqualsNoCase("Audio.DLL", "audio.dll"));
    EXPECT_FALSE(EqualsNoCase("a", "ab"));
    EXPECT_FALSE(EqualsNoCase("[", "{")) << "32 apart like a letter's two cases, but no letters";
    EXPECT_TRUE(StartsWithNoCase("Model/tree", "mODEL"));
    EXPECT_TRUE(StartsWithNoCase("a", ""));
    EXPECT_FALSE(StartsWithNoCase("ab", "abc"));
    EXPECT_TRUE(EndsWithNoCase("a.MTL", ".mtl"));
    EXPECT_FALSE(EndsWithNoCase("tl", ".mtl"));
    EXPECT_FALSE(StartsWith("Model", "model"));
    EXPECT_FALSE(EndsWith("a.MTL", ".mtl"));
}

TEST(Text, DetectsMisspelledWords) {
    // Each word is one slip away: a letter missing, added, wrong or in the other case, or two
    // neighbours swapped.
    for (const char *word : {"rotatd", "rotateed", "rotqted", "rtoated", "Rotated", "otated", "rotatedd"})
        EXPECT_TRUE(IsMisspelled(word, "rotated")) << word;
    // The exact word is no misspelling, and two slips are too many: "rotat" lacks two letters and
    // "rtotaed" has two swaps.
    for (const char *word : {"rotated", "textureRotated", "rotation", "detator", "", "rotat", "rtotaed"})
        EXPECT_FALSE(IsMisspelled(word, "rotated")) << word;
}

TEST(Text, TrimsBothEnds) {
    EXPECT_EQ(TrimCopy("\t  Some  CPU \r\n"), "Some  CPU");
    EXPECT_EQ(TrimCopy("   "), "");
}

TEST(Text, ReplacesFromTheLeft) {
    struct Case {
        // The last two are the results of ReplaceAllCopy and ReplaceAllRescan. For "aaa" with "aa"
        // to "a", one pass gives "aa", because it goes on behind the replacement; the rescan finds
        // that new "aa" and ends with "a".
        const char *text, *search, *replacement, *all, *rescan;
    };
    for (const Case &c : std::initializer_list<Case>{
             {"aaa", "aa", "b", "ba", "ba"},
             {"aaa", "aa", "a", "aa", "a"},
             {"a.b.c", ".", "::", "a::b::c", "a::b::c"},
             {"a.b", ".", "..", "a..b", "a..b"}, // would never end if it were searched again
             {"abc", "", "x", "abc", "abc"},
             {"abc", "b", "b", "abc", "abc"},
         }) {
        EXPECT_EQ(ReplaceAllCopy(c.text, c.search, c.replacement), c.all) << c.text;
        std::string text = c.text;
        ReplaceAllRescan(text, c.search, c.replacement);
        EXPECT_EQ(text, c.rescan) << c.text;
    }
}

TEST(Text, SplitDropsEmptyPiecesExceptTheLast) {
    Pieces pieces{"old"};
    Split(pieces, "a,,b,", ",");
    EXPECT_THAT(pieces, ElementsAre("a", "b", ""));
    // Without a separator Split yields nothing, not the whole text, and ",a" yields nothing
    // either.
    for (const char *text : {"abc", ",a", ""}) {
        Split(pieces, text, ",");
        EXPECT_THAT(pieces, IsEmpty()) << text;
    }
}

TEST(Text, SplitStringKeepsEmptyPieces) {
    Pieces pieces;
    // Each character of the second argument separates by itself, and the end after ";" counts as
    // an empty piece.
    EXPECT_TRUE(SplitString("a,,b;", ",;", pieces));
    EXPECT_THAT(pieces, ElementsAre("a", "", "b", ""));
    // The literal is in two parts because a, b and c are hex digits and would be read as part of
    // the escape.
    EXPECT_TRUE(SplitString("\xE4"
                            "abc",
                            ",", pieces));
    EXPECT_THAT(pieces, ElementsAre("\xE4"
                                    "abc"));
    // A byte outside ASCII may stand in the text but is refused as a separator.
    EXPECT_FALSE(SplitString("a\xE4", "\xE4", pieces));
    EXPECT_FALSE(SplitString("", ",", pieces));
    EXPECT_FALSE(SplitString("a", "", pieces));
    EXPECT_THAT(pieces, IsEmpty());

    EXPECT_TRUE(SplitStringBy("a::b:::c", "::", pieces));
    // Here the separator is the whole "::". It is matched from the left, so the third colon
    // belongs to the last piece.
    EXPECT_THAT(pieces, ElementsAre("a", "b", ":c"));
    EXPECT_FALSE(SplitStringBy("a", "", pieces));

    // SplitPieces keeps the empty piece in the middle but drops the one at the end.
    EXPECT_THAT(SplitPieces("a=1&&b=2&", "&"), ElementsAre("a=1", "", "b=2"));
    EXPECT_THAT(SplitPieces("", "&"), IsEmpty());
}

} // namespace
} // namespace kivo::sys
