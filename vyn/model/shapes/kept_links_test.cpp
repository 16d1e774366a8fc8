/*
 * Checks which links survive when a bundle loses its unseen servers. Each case pairs one markup
 * part with one link part named rId1 and passes a change that returns every link as it is. The
 * number of parts left therefore tells the outcome: 2 when the link stayed, 1 when it was dropped.
 */
#include "vyn/model/shapes/kept_links.h"

#include <gtest/gtest.h>

// Whoever opened people's talk in another program told a stranger's server of it.
TEST(KeptLinks, loseTheServersThatOnlyOtherProgramsAsk)
{
    // The element that names the link decides, not the kind the link claims: a blip loses its
    // server even when the link calls itself a hyperlink or a video, while a relative picture path
    // stays. In the row with both, &#49; is the character 1, so click and picture share rId1 and
    // the picture's use prevails. A link that no element names goes as well.
    const struct {
        const char *named, *kind, *target;
        bool stays;
    } cases[] = {
        { "<a:blip r:link='rId1'/>", "/image", "https://one.example/seen.png", false },
        { "<a:hlinkClick r:id='rId1'/>", "/hyperlink", "https://one.example/", true },
        { "<a:blip r:link='rId1'/>", "/image", "photos/plan.png", true },
        { "<p:oleObj r:id='rId1'/>", "/oleObject", "https://one.example/prices.xlsx", true },
        { "<c:externalData r:id='rId1'/>", "/oleObject", "https://one.example/prices.xlsx", true },
        { "<a:videoFile r:link='rId1'/>", "/video", "https://one.example/film.mp4", true },
        { "<a:blip r:link='rId1'/>", "/hyperlink", "https://one.example/called-a-link.png", false },
        { "<a:blip r:link='rId1'/>", "/hyperlink", "file://one.example/share/called-a-link.png", false },
        { "<a:blip r:link='rId1'/>", "/video", "https://one.example/called-a-film.png", false },
        { "<c:externalData r:id='rId1'/>", "/hyperlink", "budget.xlsx", false }, // as a workbook, its name would be another one here
        { "<a:hlinkClick r:id='rId1'/><a:blip r:link='rId&#49;'/>", "/hyperlink", "https://one.example/both.png", false },
        { "", "/hyperlink", "https://one.example/named-nowhere", false },
    };
    for (const auto &c : cases) {
        zav::RawParts kept;
        kept.append({ "frame", "x", {}, zbase::byteSource(QByteArray("<x xmlns:a='urn:a' xmlns:c='urn:c' xmlns:p='urn:p' xmlns:r='urn:r'>") + c.named + "</x>") });
        // The name before # is that of the markup part, which ties rId1 to the markup above.
        kept.append({ "frame#rId1", QString::fromLatin1(c.kind), {}, zbase::byteSource(c.target), true });
        KeptLinks { [](const QString &link) { return link; }, [](const auto &) { return true; }, true }.changeIn(kept);
        EXPECT_EQ(c.stays ? 2u : 1u, kept.parts().size()) << c.target;
    }
    // The same object markup throughout: only its place and the namespace in its kind differ, and
    // these alone decide whether the link stays.
    for (const auto &[place, kind, stays] : { std::tuple("alternate", "x", false), std::tuple("graphicData", "http://purl.oclc.org/ooxml/presentationml/ole", false),
             std::tuple("graphicData", "http://schemas.openxmlformats.org/presentationml/2006/ole", true) }) {
        zav::RawParts kept; // people see no document there, or may end its link
        kept.append({ place, kind, {}, zbase::byteSource("<p:oleObj r:id='rId1'/>") });
        kept.append({ QLatin1String(place) + QStringLiteral("#rId1"), "/oleObject", {}, zbase::byteSource("https://one.example/prices.docx"), true });
        KeptLinks { [](const QString &link) { return link; }, [](const auto &) { return true; }, true }.changeIn(kept);
        EXPECT_EQ(stays ? 2u : 1u, kept.parts().size()) << place << ' ' << kind;
    }
}
