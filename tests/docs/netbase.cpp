#include "netbase/Netbase.h"
#include "tests/support/HttpServer.h"

#include <gtest/gtest.h>

using namespace kivo::netbase;

#include "examples/netbase.h"

TEST(NetbasePage, FetchesText) {
    const kivo::tests::HttpServer right(200, "1.2.3"), wrong(404, "Nothing here");
    EXPECT_EQ(Fetch(right.Url().c_str(), nullptr), "1.2.3");
    EXPECT_EQ(Fetch(wrong.Url().c_str(), nullptr), "");
}
