/*
 * Tries both answers of isRelativeReference: "httpx" lacks the colon of a scheme and stays
 * relative, while capital letters in a scheme change nothing.
 */
#include "vyn/model/document/document_queries.h"

#include <QString>
#include <gtest/gtest.h>

TEST(References, RelativeOnesLeadToFilesNearby)
{
    for (const char *text : { "images/a.png", "../a.html", "/a", "httpx", "" })
        EXPECT_TRUE(isRelativeReference(QString::fromLatin1(text))) << text;
    for (const char *text : { "HTTPS://example.org", "\\\\server\\a", "//server/a", "C:\\a.png", "mailto:a@b.c" })
        EXPECT_FALSE(isRelativeReference(QString::fromLatin1(text))) << text;
}
