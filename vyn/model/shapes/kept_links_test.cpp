#include "vyn/model/shapes/kept_links.h"

#include <gtest/gtest.h>

// Whoever opened people's talk in another program told a stranger's server of it.
TEST(KeptLinks, loseTheServersThatOnlyOtherProgramsAsk)
{
    const struct {
        const char *owner, *kind, *target;
        bool stays;
    } cases[] = {
        { "alternate#rId1", "/image", "https://one.example/seen.png", false },
        { "alternate#rId2", "/hyperlink", "https://one.example/", true },
        { "alternate#rId3", "/image", "photos/plan.png", true },
        { "graphicData#rId1", "/oleObject", "https://one.example/prices.xlsx", true },
        { "nvPr/media#rId1", "/video", "https://one.example/film.mp4", true },
    };
    for (const auto &c : cases) {
        zav::RawParts kept;
        kept.append({ QString::fromLatin1(c.owner), QString::fromLatin1(c.kind), {}, zbase::byteSource(c.target), true });
        KeptLinks { [](const QString &link) { return link; }, [](const auto &) { return true; }, true }.changeIn(kept);
        EXPECT_EQ(c.stays, !kept.isEmpty()) << c.target;
    }
}
