/*
 * Checks that write gives fixed bytes and that read takes them back, passes over unknown fields
 * and refuses incomplete input.
 */
#include "core/runtime/ipc_argument.h"

#include <gtest/gtest.h>

#include <sstream>

TEST(IpcArguments, reachTheOtherSideAndSurviveWhatItAdds)
{
    const zdc::ZdcIpcArg sent { "open", { "a", "b" }, { { "k", "v" } } };
    const std::string bytes = sent.write();
    // The bytes hold zeros, so their length stands beside them; without it the text would end
    // after the first byte.
    EXPECT_EQ(zdc::ZdcIpcArg().write(), std::string("\x0B\0\1\0\0\0\0\x0F\0\2\x0B\0\0\0\0\x0D\0\3\x0B\x0B\0\0\0\0\0", 25));

    // A number that this program doesn't know, and a list of structures.
    const std::string extra("\x08\0\4\0\0\0\7\x0F\0\5\x0C\0\0\0\1\x02\0\1\1\0", 20);
    zdc::ZdcIpcArg got;
    ASSERT_TRUE(got.read(extra + bytes));
    std::ostringstream text;
    got.printTo(text);
    EXPECT_EQ(text.str(), "ZdcIpcArg(method=open, argList=[a, b], argMap={k: v})");

    EXPECT_FALSE(got.read(std::string(1, '\0'))) << "all fields are needed";
    // Each size is shorter than the whole, from nothing to all but the last byte.
    for (size_t size = 0; size < bytes.size(); ++size)
        EXPECT_FALSE(got.read(bytes.substr(0, size))) << size;
    EXPECT_FALSE(got.read(std::string("\x0F\0\2\x0B\x7F\xFF\xFF\xFF", 8))) << "a count without elements";
}
