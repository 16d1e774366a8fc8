/*
 * Runs the link functions over tables of addresses and words, and one of them over a very long
 * text. Most expectations print their row when they fail, so a new case needs just another line in
 * its table. The cases for linkWords and addressAfter belong together, since the second relies on
 * what the first finds in the words.
 */
#include "core/base/link_address.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>

TEST(LinkAddress, wordsSayWhereLinksLeadOrSomethingElse)
{
    const struct {
        const char *words, *address;
        LinkWords::Kind kind;
        // Rows that expect Free leave this out, which also checks that nothing is said.
        const char *said = "";
    } cases[] = {
        { "www.acme.org", "https://www.yourfirm.org/", LinkWords::OtherAddress, "acme.org" },
        { "https://acme.it", "https://yourfirm.it/", LinkWords::OtherAddress, "acme.it" },
        { "you@acme.com", "https://yourfirm.com/mail", LinkWords::OtherAddress, "acme.com" },
        { "acme.com.au", "https://yourfirm.com.au/", LinkWords::OtherAddress, "acme.com.au" },
        { "Visit acme.it", "https://www.acme.it/shop", LinkWords::Address, "acme.it" },
        { "(see acme.it/shop/new).", "https://www.acme.it/shop", LinkWords::Address, "acme.it/shop/new" },
        { "Read report.pdf", "https://acme.it/report.pdf", LinkWords::Free },
        { "Version 2.0", "https://acme.it/", LinkWords::Free },
        { "Our offer", "https://acme.it/", LinkWords::Free },
        { "report.pl", "report.pl", LinkWords::Free },
        { "E-mail: you@acme.it", "mailto:you@acme.it?subject=Offer", LinkWords::Address, "you@acme.it" },
        { "you@acme.it", "mailto:you@yourfirm.it", LinkWords::OtherAddress, "you@acme.it" },
        { "Phone: +49 30 123", "tel:+4930123", LinkWords::Address, "4930123" },
        { "+49 30 124", "tel:+4930123", LinkWords::OtherAddress, "4930124" },
    };
    for (const auto &c : cases) {
        const LinkWords found = linkWords(c.words, c.address);
        EXPECT_EQ(c.kind, found.kind) << c.words;
        EXPECT_EQ(QLatin1String(c.said), found.said) << c.words;
    }
}

TEST(LinkAddress, addressesFollowTheWordsThatShowThem)
{
    // The address, its words before and after the change, and the address expected then. Where
    // "then" equals "address", the change must not be carried over.
    const struct {
        const char *address, *before, *words, *then;
    } cases[] = {
        { "https://www.old.it/", "see www.old.it", "see www.new.it", "https://www.new.it/" },
        { "https://old.it/shop", "old.it/shop", "old.it/store", "https://old.it/store" },
        { "http://old.it/", "http://old.it", "https://old.it", "https://old.it/" },
        { "https://www.old.it/", "www.old.it", "shop.old.it", "https://shop.old.it/" },
        { "http://intranet/wiki", "http://intranet/wiki", "http://portal/wiki", "http://portal/wiki" },
        { "https://old.it/shop", "old.it", "new.it", "https://old.it/shop" }, // nobody knows that page
        { "https://old.it/", "old offer", "new offer", "https://old.it/" },
        { "https://old.it/", "old.it", "our site", "https://old.it/" },
        { "https://trap.it/", "old.it", "new.it", "https://trap.it/" },
        { "mailto:you@old.it?subject=Hi", "E-mail: you@old.it", "E-mail: you@new.it", "mailto:you@new.it?subject=Hi" },
        { "tel:+4930123", "+49 30 123", "+49 30 124", "tel:+4930124" },
        { "Plan 2026.pdf", "Plan 2026.pdf", "Plan 2027.pdf", "Plan 2027.pdf" },
    };
    for (const auto &c : cases)
        EXPECT_EQ(QLatin1String(c.then), addressAfter(c.address, c.before, c.words)) << c.before << " in " << c.address;
}

TEST(LinkAddress, namesOfFilesAreNoSites)
{
    for (const char *site : { "firm.example/page", "www.plan.pptx", "firm.example" })
        EXPECT_TRUE(meansSite(site)) << site;
    // The first two show their ending before anything is decoded. "a%252Epptx" shows it only after
    // two decodings, and "plan.v2/" in front must not mislead the search.
    for (const char *file : { "plan.v2/100%25.pptx", "plan.v2/100%.pptx", "plan.v2/a%252Epptx", "plan.pptx" })
        EXPECT_FALSE(meansSite(file)) << file;
}

TEST(LinkAddress, longWordsAreReadAtOnce)
{
    // Nothing stands before the "@" and no dot or digit follows, so there is no mail address, site
    // or number to find. A pattern that began anew at each letter would take a time that grows
    // with the square of the length.
    const QString words = QLatin1Char('@') + QString(1000000, QLatin1Char('a'));
    QElapsedTimer time;
    time.start();
    for (const char *address : { "mailto:you@acme.it", "https://acme.it/", "tel:123" })
        EXPECT_EQ(LinkWords::Free, linkWords(words, address).kind) << address;
    // The limit is for the three addresses together, in milliseconds.
    EXPECT_LT(time.elapsed(), 2000);
}
