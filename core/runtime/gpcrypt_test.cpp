/*
 * Checks the way through Encode and Decode with a short text, with nothing and with 100000
 * letters, and that wrong passwords and altered bytes are refused.
 */
#include "core/runtime/gpcrypt.h"

#include <gtest/gtest.h>

using namespace zrt;

TEST(GpCrypt, onlyTheRightPasswordOpensWhatNobodyTouched)
{
    // The length is given because a zero byte stands in the text, which would end it after 12.
    const QByteArray plain("What we earn\0 and why", 21);
    for (const QByteArray &bytes : { plain, QByteArray(), QByteArray(100000, 'x') }) {
        QByteArray locked = bytes, again = bytes;
        ASSERT_TRUE(gpcrypt::Encode(QStringLiteral("pässword"), locked) && gpcrypt::Encode(QStringLiteral("pässword"), again));
        EXPECT_NE(locked, again);
        const QByteArray before = locked;
        EXPECT_FALSE(gpcrypt::Decode(QStringLiteral("password"), locked));
        EXPECT_EQ(locked, before);
        // One place each in the mark, the salt, the start value and the seal.
        for (const int place : { 0, 10, 30, locked.size() - 1 }) {
            QByteArray changed = locked;
            changed[place] = char(changed[place] ^ 1);
            EXPECT_FALSE(gpcrypt::VerifyPasswd(QStringLiteral("pässword"), changed)) << place;
        }
        // Shorter than the 52 bytes of head and seal.
        EXPECT_FALSE(gpcrypt::VerifyPasswd(QStringLiteral("pässword"), locked.left(40)));
        EXPECT_TRUE(gpcrypt::Decode(QString::fromUtf8("pa\xCC\x88ssword"), locked)) << "typed on another keyboard";
        EXPECT_EQ(locked, bytes);
    }
}
