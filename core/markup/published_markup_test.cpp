/*
 * Each test sends small pieces of markup through the filter and looks at what is left of them. The
 * first one places every case on a page that declares the prefixes, asks namesWithin for the list
 * that holds for that element, cuts the element out with fragment() and compares the local names
 * that stay. The second passes a set of alternatives without a list of names and looks at the
 * namespaces of the result.
 */
#include "core/markup/published_markup.h"

#include "core/markup/element.h"

#include <gtest/gtest.h>

// Local names in document order, parents before their children, with one blank between them. Depth
// doesn't show in the result: a child and a sibling that follows read alike.
static QByteArray namesIn(const xml::Element &element)
{
    // Without a colon indexOf gives -1, so mid(0) keeps the whole name.
    QByteArray names = element.name.mid(element.name.indexOf(':') + 1);
    for (const xml::Element &child : element.children)
        names += ' ' + namesIn(child);
    return names;
}

// Another program showed a stranger's words, boxes and slides in place of people's, out of whatever had been kept.
TEST(PublishedMarkup, holdsNothingThatAnotherProgramCouldShow)
{
    const QByteArray names = " xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\" xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\""
                             " xmlns:dsp=\"http://schemas.microsoft.com/office/drawing/2008/diagram\" xmlns:p14=\"http://schemas.microsoft.com/office/powerpoint/2010/main\""
                             " xmlns:p15=\"http://schemas.microsoft.com/office/powerpoint/2012/main\"";
    // The second entry is harmless in each case, so "ext modId" at the end shows that dropping the
    // first one leaves its neighbour alone.
    const auto list = [](const QByteArray &inside) { return "<p:extLst><p:ext uri=\"{1}\">" + inside + "</p:ext><p:ext uri=\"{2}\"><p14:modId val=\"1\"/></p:ext></p:extLst>"; };
    const struct {
        QByteArray element;
        const char *left; ///< names of what stays, in order
    } cases[] = {
        { list("<p14:creationId val=\"2\"/>"), "extLst ext creationId ext modId" },
        { list("<p14:media><p14:trim st=\"2\"/><p14:extLst><p14:ext><x:file xmlns:x=\"urn:vyn:medium\"/></p14:ext></p14:extLst></p14:media>"),
            "extLst ext media trim extLst ext file ext modId" },
        { list("<p:txBody/>"), "extLst ext modId" },
        { list("<dsp:cNvPr hidden=\"1\"/>"), "extLst ext modId" },
        { list("<p15:prstTrans><p:txBody/></p15:prstTrans>"), "extLst ext modId" },
        { list("<p14:media><p:cNvPr hidden=\"1\"/></p14:media>"), "extLst ext media ext modId" },
        { list("<p14:creationId/><p:sp/>"), "extLst ext creationId ext modId" },
        { "<p:extLst><p:cNvPr hidden=\"1\"/></p:extLst>", "extLst" },
        { "<p:ext><p:sldIdLst/></p:ext>", "" },
        { "<p:custData><p:cNvPr hidden=\"1\"/></p:custData>", "custData" },
        { "<p:timing><p:tnLst><p:par><p:spTree/></p:par></p:tnLst></p:timing>", "timing tnLst par" },
        { "<p:cNvPr hidden=\"1\"/>", "" },
        { "<p:sldId/>", "" },
        { "<p15:prstTrans><p:sldId/></p15:prstTrans>", "" },
        { "<dsp:txBody/>", "" },
    };
    for (const auto &c : cases) {
        // The prefixes are declared on the page and not on the element, so fragment() has to bring
        // along those that are used.
        xml::Reader reader("<p:page" + names + '>' + c.element + "</p:page>");
        ASSERT_TRUE(reader.readRoot());
        xml::Children child(reader);
        ASSERT_TRUE(child.next());
        // Ask before fragment(), which reads on to the end of the element. Null means that it may
        // not stand by itself, which the cases write as an empty string.
        const dml::Names *within = dml::namesWithin(reader, "here");
        const QByteArray left = within ? dml::publishedMarkup(reader.fragment(), within) : QByteArray();
        EXPECT_EQ(c.left, namesIn(xml::Element::parse(left))) << c.element.constData();
    }
}

// Strict programs refuse the whole file.
TEST(PublishedMarkup, declaresWhatItRequires)
{
    // Only the value of Requires uses the prefix v, no name of an element or attribute does. The
    // foreign x:y has to go together with its namespace, while v has to stay declared.
    const QByteArray form = "<mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\" xmlns:v=\"urn:schemas-microsoft-com:vml\">"
                            "<mc:Choice Requires=\"v\"><p:oleObj xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"><p:extLst><p:ext uri=\"{1}\"><x:y xmlns:x=\"urn:x\"/></p:ext></p:extLst>"
                            "</p:oleObj></mc:Choice></mc:AlternateContent>";
    const QByteArray left = dml::publishedMarkup(form);
    EXPECT_FALSE(left.contains("urn:x"));
    EXPECT_TRUE(left.contains("xmlns:v=\"urn:schemas-microsoft-com:vml\"")) << left.constData();
}
