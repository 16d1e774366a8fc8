/*
 * Tests the export of web pages and mails, and the reading of a mail, through the loaded module.
 * hostileDeck builds a presentation in memory, and written reads it, exports it to a path and
 * gives back the bytes of that file. The tests look at these bytes and at what lies in the folder
 * around them. One test goes the other way, from a mail to a document.
 */
#include "modules/pptxrw/small_file_for_tests.h"
#include "core/markup/snapshot.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

using namespace pptxrw_test;

namespace {

// Both parts go into the XML as they are, so callers escape the text themselves. The link is an
// element within the run's properties, or nothing.
QString paragraph(const char *text, const char *link)
{
    return QStringLiteral("<a:p><a:r><a:rPr>%1</a:rPr><a:t>%2</a:t></a:r></a:p>").arg(QLatin1String(link), QLatin1String(text));
}

/// Texts and addresses that would run something, were they not escaped; a link to the second slide.
QByteArray hostileDeck()
{
    // The numbers follow the order of the relations given with ppt/s1.xml below: rId2 is the
    // script address, rId3 the web address, rId4 the second slide.
    const QString texts = paragraph("&lt;script&gt;bad()&lt;/script&gt;", "<a:hlinkClick r:id=\"rId2\"/>")
        + paragraph("safe", "<a:hlinkClick r:id=\"rId3\"/>")
        + paragraph("on", "<a:hlinkClick r:id=\"rId4\" action=\"ppaction://hlinksldjump\"/>");
    // Three shapes: one that is seen and takes the texts, a hidden one, and one below the slide,
    // as it starts at 7000000 while the slide is 6858000 high. The last has a colour and a link of
    // its own, by which a leak would show.
    const QString slide = QStringLiteral(
        "<p:sld><p:cSld><p:spTree><p:nvGrpSpPr><p:cNvPr id=\"1\" name=\"\"/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>"
        "<p:sp><p:nvSpPr><p:cNvPr id=\"2\" name=\"a\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x=\"0\" y=\"0\"/>"
        "<a:ext cx=\"5000000\" cy=\"3000000\"/></a:xfrm><a:prstGeom prst=\"rect\"/><a:pattFill prst=\"pct50\"/>"
        "<a:ln w=\"99999\"><a:gradFill><a:gsLst><a:gs pos=\"0\"><a:srgbClr val=\"FF0000\"/></a:gs><a:gs pos=\"100000\">"
        "<a:srgbClr val=\"0000FF\"/></a:gs></a:gsLst><a:lin ang=\"0\"/></a:gradFill></a:ln></p:spPr><p:txBody><a:bodyPr/>%1</p:txBody>"
        "</p:sp><p:sp><p:nvSpPr><p:cNvPr id=\"3\" name=\"b\" hidden=\"1\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x=\"0\" y=\"0\"/>"
        "<a:ext cx=\"5000000\" cy=\"3000000\"/></a:xfrm><a:prstGeom prst=\"rect\"/></p:spPr><p:txBody><a:bodyPr/><a:p><a:r><a:t>unseen</a:t></a:r></a:p></p:txBody>"
        "</p:sp><p:sp><p:nvSpPr><p:cNvPr id=\"4\" name=\"c\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x=\"0\" y=\"7000000\"/>"
        "<a:ext cx=\"5000000\" cy=\"3000000\"/></a:xfrm><a:prstGeom prst=\"rect\"/><a:solidFill><a:srgbClr val=\"12AB34\"/></a:solidFill></p:spPr>"
        "<p:txBody><a:bodyPr/><a:p><a:r><a:rPr><a:hlinkClick r:id=\"rId5\"/></a:rPr><a:t>below</a:t></a:r></a:p></p:txBody></p:sp>"
        "</p:spTree></p:cSld></p:sld>");
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main",
        "<p:presentation><p:sldMasterIdLst><p:sldMasterId id=\"2147483648\" r:id=\"rId1\"/></p:sldMasterIdLst>"
        "<p:sldIdLst><p:sldId id=\"256\" r:id=\"rId2\"/><p:sldId id=\"257\" r:id=\"rId3\"/></p:sldIdLst>"
        "<p:sldSz cx=\"9144000\" cy=\"6858000\"/><p:notesSz cx=\"6858000\" cy=\"9144000\"/></p:presentation>",
        { { "slideMaster", "ppt/master.xml" }, { "slide", "ppt/s1.xml" }, { "slide", "ppt/s2.xml" } });
    file.add("ppt/master.xml", "slideMaster",
        page("sldMaster", box(2, "<p:ph type=\"title\"/>"),
            "<p:sldLayoutIdLst><p:sldLayoutId id=\"2147483649\" r:id=\"rId1\"/></p:sldLayoutIdLst>"),
        { { "slideLayout", "ppt/layout.xml" } });
    file.add("ppt/layout.xml", "slideLayout", page("sldLayout", box(2, "<p:ph type=\"title\"/>")),
        { { "slideMaster", "ppt/master.xml" } });
    // Browsers drop line breaks within an address, so the first hyperlink would run as a script
    // though it doesn't contain that word in one piece. The second has an ampersand and a quote,
    // which could end the attribute.
    file.add("ppt/s1.xml", "slide", slide.arg(texts),
        { { "slideLayout", "ppt/layout.xml" }, { "hyperlink", "java\nscript:bad()" },
            { "hyperlink", "https://example.org/?a=1&b=\"2" }, { "slide", "ppt/s2.xml" },
            { "hyperlink", "https://below.example.org" } });
    // The same shapes with no paragraphs in the first, and no title, so the slide is named by its
    // number.
    file.add("ppt/s2.xml", "slide", slide.arg(QString()), { { "slideLayout", "ppt/layout.xml" } });
    return file.bytes();
}

QByteArray written(const QString &path, uint32_t format, bool hidesFirst = false)
{
    TestPresentation document;
    EXPECT_EQ(S_OK, readBytes(document, hostileDeck()));
    // Hidden after reading and before the export, so the deck itself is the same for all tests.
    if (hidesFirst)
        static_cast<IPresentation *>(document.document.get())->slides()->item(0)->setHidden(true);
    KModule module(QStringLiteral("vynhtmlrw"));
    auto *write = module.load() ? module.resolve<FilterSnapshot>("filterpluginExportSnapshot") : nullptr;
    tagFILTERMEDIUM medium;
    medium.kind = MediumFile;
    medium.name = bstrFrom(path);
    const KFilterMediumGuardian guardian(medium);
    EXPECT_EQ(S_OK, writeNow(write, format, nullptr, static_cast<IPresentation *>(document.document.get()), &medium));
    QFile file(path);
    file.open(QIODevice::ReadOnly);
    return file.readAll();
}

}

TEST(WebPage, holdsTextsAndLinksButRunsNothingOfTheDocument)
{
    QTemporaryDir folder;
    // The blank and the ampersand in the name also go into the names of what is stored beside the
    // page.
    const QByteArray page = written(folder.filePath(QStringLiteral("a & b.html")), 0xFFF0000D);
    EXPECT_TRUE(page.contains("&lt;script&gt;bad()&lt;/script&gt;</text>"));
    // The one script is the page's own.
    EXPECT_EQ(1, page.count("<script"));
    // The colour is looked for in both spellings, as hexadecimal digits may be written either way.
    for (const char *nobodySees : { "unseen", "below", "12AB34", "12ab34" })
        EXPECT_FALSE(page.contains(nobodySees)) << nobodySees;
    // Without the first half of the word, this also finds the address that is broken in two.
    EXPECT_FALSE(page.contains("script:"));
    // Stops before the quote, so it doesn't matter which entity stands for it.
    EXPECT_TRUE(page.contains("href=\"https://example.org/?a=1&amp;b="));
    EXPECT_EQ(2, page.count("href=\"#slide2\"")); // in the list, and on the slide
    EXPECT_TRUE(page.contains("stroke=\"url(#")) << "a line with a gradient";
    for (const QString &name : QDir(folder.path()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot))
        EXPECT_TRUE(name.startsWith(QStringLiteral("a & b"))) << qPrintable(name);

    const QByteArray message = written(folder.filePath(QStringLiteral("one.mht")), 0xFFF0000C);
    // The body of a part begins after the empty line that ends its headers; 4 is the length of the
    // two line breaks. It goes on to the next boundary.
    const int start = message.indexOf("\r\n\r\n", message.indexOf("Content-Location")) + 4;
    const QByteArray inside = QByteArray::fromBase64(message.mid(start, message.indexOf("----page--") - start));
    EXPECT_TRUE(inside.startsWith("<!DOCTYPE html>") && inside.trimmed().endsWith("</html>"));
    // A mail carries its pictures within, so no folder may appear beside it.
    EXPECT_FALSE(QDir(folder.path()).exists(QStringLiteral("one_files")));
}

TEST(WebPage, isNotNamedAfterAHiddenSlide)
{
    QTemporaryDir folder;
    // The first slide is hidden, so the title comes from the second, which keeps its number.
    EXPECT_TRUE(written(folder.filePath(QStringLiteral("a.html")), 0xFFF0000D, true).contains("<title>Slide 2</title>"));
}

// Unpacked folders bring links under the names that pages give their pictures.
TEST(WebPage, putsItsPicturesNowhereElse)
{
    QTemporaryDir folder;
    const QDir page(folder.filePath(QStringLiteral("page"))), own(folder.filePath(QStringLiteral("own")));
    ASSERT_TRUE(page.mkpath(QStringLiteral(".")) && own.mkpath(QStringLiteral(".")));
    // The folder for the pictures is there already, as a link to another one. Writing must put a
    // real folder in its place: if it followed the link, the pictures would lie in own.
    ASSERT_TRUE(QFile::link(own.path(), page.filePath(QStringLiteral("a_files"))));
    written(page.filePath(QStringLiteral("a.html")), 0xFFF0000D);
    const QDir pictures(page.filePath(QStringLiteral("a_files")));
    const QStringList names = pictures.entryList(QDir::Files);
    ASSERT_FALSE(names.isEmpty());
    EXPECT_TRUE(own.isEmpty());

    const QString kept = own.filePath(QStringLiteral("kept"));
    // Now the same for a single file: a picture moves away, is cut to one byte, and a link takes
    // its name. If the next export wrote through the link, kept would grow again.
    ASSERT_TRUE(QFile::rename(pictures.filePath(names[0]), kept) && QFile::resize(kept, 1) && QFile::link(kept, pictures.filePath(names[0])));
    written(page.filePath(QStringLiteral("a.html")), 0xFFF0000D);
    EXPECT_EQ(1, QFileInfo(kept).size());
}

TEST(WebPage, ofAMailMayShowOnePictureEndlessly)
{
    // 100000 bytes shown 50000 times would be 5 GB if each use had a copy of its own. Reading and
    // saving must get by with far less.
    const QByteArray picture = QByteArray(100000, 'x').toBase64();
    QTemporaryDir folder;
    QFile file(folder.filePath(QStringLiteral("a.mht")));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    // The address a in the page is the Content-Location of the second part, so all these images
    // mean the same picture.
    file.write("MIME-Version: 1.0\nContent-Type: multipart/related; boundary=\"B\"\n\n--B\nContent-Type: text/html\n\n<html><p>words</p>" + QByteArray("<img src=\"a\">").repeated(50000)
        + "\n--B\nContent-Type: image/png\nContent-Transfer-Encoding: base64\nContent-Location: a\n\n" + picture + "\n--B--\n");
    // Closed first, so that the reader finds the whole mail on disk.
    file.close();
    tagFILTERMEDIUM medium;
    medium.kind = MediumFile;
    medium.name = bstrFrom(file.fileName());
    const KFilterMediumGuardian guardian(medium);
    TestPresentation document;
    ASSERT_EQ(S_OK, readDocument(QStringLiteral("vynhtmlrw"), &medium, static_cast<IPresentation *>(document.document.get())));
    EXPECT_TRUE(savedBytes(document).size() > 0);
}
