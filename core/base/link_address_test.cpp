#include "core/base/link_address.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>

TEST(LinkAddress, wordsSayWhereLinksLeadOrSomethingElse)
{
    const struct {
        const char *words, *address;
        LinkWords kind;
    } cases[] = {
        { "www.acme.org", "https://www.yourfirm.org/", LinkWords::OtherAddress },
        { "https://acme.it", "https://yourfirm.it/", LinkWords::OtherAddress },
        { "you@acme.com", "https://yourfirm.com/mail", LinkWords::OtherAddress },
        { "acme.com.au", "https://yourfirm.com.au/", LinkWords::OtherAddress },
        { "Visit acme.it", "https://www.acme.it/shop", LinkWords::Address },
        { "Read report.pdf", "https://acme.it/report.pdf", LinkWords::Free },
        { "Version 2.0", "https://acme.it/", LinkWords::Free },
        { "Our offer", "https://acme.it/", LinkWords::Free },
        { "report.pl", "report.pl", LinkWords::Free },
        { "E-mail: you@acme.it", "mailto:you@acme.it?subject=Offer", LinkWords::Address },
        { "you@acme.it", "mailto:you@yourfirm.it", LinkWords::OtherAddress },
        { "Phone: +49 30 123", "tel:+4930123", LinkWords::Address },
        { "+49 30 124", "tel:+4930123", LinkWords::OtherAddress },
    };
    for (const auto &c : cases)
        EXPECT_EQ(int(c.kind), int(linkWords(c.words, c.address))) << c.words;
}

TEST(LinkAddress, longWordsAreReadAtOnce)
{
    const QString words = QLatin1Char('@') + QString(1000000, QLatin1Char('a'));
    QElapsedTimer time;
    time.start();
    for (const char *address : { "mailto:you@acme.it", "https://acme.it/", "tel:123" })
        EXPECT_EQ(int(LinkWords::Free), int(linkWords(words, address))) << address;
    EXPECT_LT(time.elapsed(), 2000);
}
