#include "vyn/automation/shapes/actions/link_rules.h"

#include <gtest/gtest.h>

TEST(LinkRules, addressesAreCompletedAndToldApart)
{
    const struct {
        const char *typed, *stored;
        int kind;
    } cases[] = {
        { "www.example.com", "http://www.example.com", ToWeb },
        { "www.example.org", "www.example.org", ToFile }, // may be a file beside the presentation
        { "https://example.org/a.ppt", "https://example.org/a.ppt", ToWeb },
        { "mailto:ann@example.org", "mailto:ann@example.org", ToWeb },
        { "talks/Old.PPT", "talks/Old.PPT", ToPresentation },
        { "notes.txt", "notes.txt", ToFile },
        { "", "", ToFile },
    };
    for (const auto &c : cases) {
        const QString stored = completeHyperlinkAddress(QString::fromLatin1(c.typed));
        EXPECT_EQ(c.stored, stored.toStdString());
        // Prints the typed text on failure, as two differing kinds don't tell which row failed.
        EXPECT_EQ(c.kind, classifyHyperlinkAddress(stored)) << c.typed;
    }
}
