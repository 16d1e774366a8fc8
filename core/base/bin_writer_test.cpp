/*
 * Checks a small block byte by byte, then reads a mixed one back as text.
 */
#include "core/base/bin_writer.h"

#include <gtest/gtest.h>

TEST(BinWriter, namesStandOnceInFront)
{
    binary_rw::BinWriter writer;
    writer.writeBool("k_follow", true);
    // Two bytes of count, 13 of definition (2 + 1 + 8 + 2), three of id and value.
    EXPECT_EQ(QByteArray("\1\0\1\0\10k_follow\13\0\1\0\1", 2 + 13 + 3), writer.takeBuffer());
    writer.writeInt("a", 5);
    writer.writeInt("a", 6);
    writer.writeInt("b", 70000);
    writer.writeFloat("f", 1.5f);
    writer.writeText("t", "text");
    const QByteArray block = writer.takeBuffer();
    // Five values but four names, as both "a" are short.
    EXPECT_EQ(4, block[0]);
    EXPECT_EQ("a=5\na=6\nb=70000\nf=1.5\nt=text\n", binary_rw::readable(block));
    for (int cut = 0; cut < block.size(); ++cut)
        binary_rw::readable(block.left(cut));
}
