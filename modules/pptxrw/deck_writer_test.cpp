// Opens, changes and saves files as the program does.
#include "core/base/budget.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/fill.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/theme.h"
#include "core/layer/format_guard.h"
#include "core/markup/document_passwords.h"
#include "core/markup/sample_decks_for_tests.h"
#include "core/markup/xml_reader.h"
#include "core/maths/math_settings.h"
#include "core/runtime/document_properties.h"
#include "core/runtime/services.h"
#include "core/text/embedded_fonts.h"
#include "core/text/fonts.h"
#include "core/text/stranger_font_for_tests.h"
#include "core/text/text_frame.h"
#include "core/text/text_layout.h"
#include "core/text/text_stream.h"
#include "modules/pptxrw/small_file_for_tests.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/object_creator.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/comment_numbers.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/embedded_font_collector.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/testsupport/edits/random_edits.h"
#include "vyn/view/guides/guide_lines.h"

#include <QDir>
#include <QRawFont>
#include <QScopeGuard>

#include <ctime>
#include <set>

using namespace pptxrw_test;
using zbase::tv_stdptr;

namespace {

constexpr char kTiming[] =
    "<p:timing><p:tnLst><p:par><p:cTn id=\"1\"><p:childTnLst><p:seq><p:cTn id=\"2\"><p:childTnLst>"
    "<p:par><p:cTn id=\"3\"><p:childTnLst><p:set><p:cBhvr><p:cTn id=\"4\"/><p:tgtEl><p:spTgt spid=\"2\"/></p:tgtEl>"
    "</p:cBhvr></p:set></p:childTnLst></p:cTn></p:par>"
    "<p:par><p:cTn id=\"5\"><p:childTnLst><p:set><p:cBhvr><p:cTn id=\"6\"/><p:tgtEl><p:spTgt spid=\"3\"/></p:tgtEl>"
    "</p:cBhvr></p:set></p:childTnLst></p:cTn></p:par>"
    "</p:childTnLst></p:cTn></p:seq></p:childTnLst></p:cTn></p:par></p:tnLst>"
    "<p:bldLst><p:bldP spid=\"3\" grpId=\"0\"/></p:bldLst></p:timing>";

/// Two slides, the first with animation and a link to the second, and parts that nobody knows.
QByteArray smallDeck(const QString &secondSlide = box(2, {}), SmallFile::Ways itsWays = {}, const SmallFile::Ways &ofPackage = { { "officeDocument", "ppt/main.xml" }, { "signature", "sign.bin" } })
{
    itsWays.insert(itsWays.begin(), { "slideLayout", "ppt/layout.xml" });
    SmallFile file;
    file.add({}, "", "<p:x/>", ofPackage);
    file.add("ppt/main.xml", "presentation.main",
        "<p:presentation><p:sldMasterIdLst><p:sldMasterId id=\"2147483648\" r:id=\"rId1\"/></p:sldMasterIdLst>"
        "<p:sldIdLst><p:sldId id=\"2147138269\" r:id=\"rId2\"/><p:sldId id=\"257\" r:id=\"rId3\"/></p:sldIdLst>"
        "<p:sldSz cx=\"9144000\" cy=\"6858123\"/><p:notesSz cx=\"6858000\" cy=\"9144000\"/></p:presentation>",
        { { "slideMaster", "ppt/master.xml" }, { "slide", "ppt/slides/slide1.xml" }, { "slide", "ppt/slides/slide2.xml" },
            { "vbaProject", "ppt/macros.bin" }, { "unheardOf", "ppt/odd/thing.bin" } });
    file.add("ppt/master.xml", "slideMaster",
        page("sldMaster", box(2, "<p:ph type=\"title\"/>"),
            "<p:sldLayoutIdLst><p:sldLayoutId id=\"2147483649\" r:id=\"rId1\"/></p:sldLayoutIdLst>"),
        { { "slideLayout", "ppt/layout.xml" }, { "unheardOf", "ppt/slides/slide2.xml" } });
    file.add("ppt/layout.xml", "slideLayout", page("sldLayout", box(2, "<p:ph type=\"title\"/>")),
        { { "slideMaster", "ppt/master.xml" } });
    file.add("ppt/slides/slide1.xml", "slide",
        page("sld", box(2, {}, "<a:hlinkClick r:id=\"rId2\" action=\"ppaction://hlinksldjump\"/>")
                + box(3, {}, "<a:hlinkClick r:id=\"rId4\" action=\"ppaction://hlinkpres?slideindex=3&amp;slidetitle=Why, and how\"/>"), kTiming),
        { { "slideLayout", "ppt/layout.xml" }, { "slide", "ppt/slides/slide2.xml" }, { "unheardOf", "ppt/odd/other.bin" }, { "hyperlink", "other.pptx" } });
    file.add("ppt/slides/slide2.xml", "slide", page("sld", secondSlide), itsWays);
    file.addPlain("sign.bin", "signed");
    file.addPlain("ppt/macros.bin", "macros");
    file.addPlain("ppt/odd/thing.bin", "thing", { { "more", "ppt/odd/deep.bin" } });
    file.addPlain("ppt/odd/deep.bin", "deep");
    file.addPlain("ppt/odd/linking.bin", "linking", { { "image", "file:///plan.png" } });
    file.addPlain("ppt/odd/other.bin", "other");
    return file.bytes();
}

/// The part that a relationship of another leads to.
QByteArray related(const opc::Package &package, const QString &part, const char *type)
{
    const opc::Relationship *way = package.relationships(part).first(type);
    return way ? package.read(way->target) : QByteArray();
}

/// Two saved files, part by part; the first difference.
std::string difference(const QByteArray &a, const QByteArray &b)
{
    const auto first = opc::Package::fromBytes(a), second = opc::Package::fromBytes(b);
    if (!first || !second)
        return "no package";
    for (const QString &part : first->namesWithLists() + second->namesWithLists()) {
        if (first->read(part) != second->read(part))
            return part.toStdString();
    }
    return {};
}

}

TEST(DeckWriter, wordsOnPicturesFindBackToTheirFirstPlace)
{
    TestPresentation deck, again;
    KVynObjectCreator::newDefaultBlankDocument(deck.document.get());
    IMaster *master = deck->designs()->masterItem(0);
    tv_stdptr<ISlide> made;
    ASSERT_EQ(S_OK, newSlide(0, layoutOfType(master, vyLayoutObject), made.put()));
    ISlide *slide = made.get();
    VynIndividualShape *map = GetPlaceholderShape(slide, PlaceholderObject), *words = LayoutCreator::CreateShape(slide);
    map->setPicture(bluePicture(map, { 1200, 700 }));
    applyPlaceholderToShape(map, map->follow());
    const QRectF seen = drawing::placeOf(*map);
    words->setGeometry2D(drawing::Geometry2D(drawing::ShapeRect));
    words->setOffset(seen.topLeft() + QPointF(seen.width() / 100, seen.height() * 0.8));
    words->setExtents({ seen.width() * 0.98, seen.height() / 10 });
    say(words, QStringLiteral("All countries from West to East"));
    const QPointF place = words->offset();
    for (const int type : { vyLayoutTwoObjects, vyLayoutComparison })
        ASSERT_EQ(S_OK, changeSlideLayout(slide, layoutOfType(master, type)));
    ASSERT_EQ(S_OK, readBytes(again, savedBytes(deck)));
    slide = again->slides()->item(0);
    ASSERT_EQ(S_OK, changeSlideLayout(slide, layoutOfType(again->designs()->masterItem(0), vyLayoutObject)));
    const VynShapeTree *tree = slide->getShapeTree();
    EXPECT_LT((place - drawing::placeOf(*tree->childAt(tree->childCount() - 1)).topLeft()).manhattanLength(), EmuPerPoint);
}

TEST(DeckWriter, whatNobodyChangedComesBackAsItWas)
{
    const QByteArray original = smallDeck();
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, original));
    const QByteArray saved = savedBytes(p, 0xFFF00002);
    const auto before = opc::Package::fromBytes(original), after = opc::Package::fromBytes(saved);
    ASSERT_TRUE(after);
    for (const char *part : { "sign.bin", "ppt/macros.bin", "ppt/odd/thing.bin", "ppt/odd/deep.bin", "ppt/odd/other.bin",
             "ppt/slides/slide1.xml", "ppt/slides/slide2.xml" }) {
        EXPECT_EQ(before->read(part), after->read(part)) << part;
        EXPECT_EQ(before->contentType(part), after->contentType(part)) << part;
    }
    EXPECT_EQ("deep", related(*after, "ppt/odd/thing.bin", "more"));
    zbase::tv_stdptr<IKHyperlinkMgr> links;
    zbase::tv_stdptr<IKHyperlink> away;
    p->hyperlinkManager(links.put());
    ASSERT_EQ(S_OK, links->GetItem(1, away.put()));
    EXPECT_EQ(u"0,3,Why, and how", std::u16string(away->GetSubAddress())) << "the slide of another presentation";
    const QByteArray main = related(*after, {}, "officeDocument");
    EXPECT_TRUE(main.contains("id=\"2147138269\"")) << "others may know the slide by its number";
    EXPECT_TRUE(main.contains("cy=\"6858123\"")) << "lengths finer than ours";

    TestPresentation again;
    ASSERT_EQ(S_OK, readBytes(again, saved));
    EXPECT_EQ("", difference(saved, savedBytes(again, 0xFFF00002)));
}

TEST(DeckWriter, damagedSlidesAreSavedWhole)
{
    // The second can be read to its end here, but not by others.
    for (const char *damage : { "<p:sp><p:broken", "<p:sp sign=\"\x01\"/>" }) {
        TestPresentation p;
        ASSERT_EQ(S_OK, readBytes(p, smallDeck(box(2, {}) + damage)));
        const QByteArray saved = savedBytes(p), slide = opc::Package::fromBytes(saved)->read("ppt/slides/slide2.xml");
        EXPECT_TRUE(xml::isReadable(slide)) << slide.constData();
        EXPECT_TRUE(slide.contains("text 2"));
        EXPECT_EQ("", difference(saved, savedBytes(p))) << "once more";
    }
}

// A sign that nobody here sees stood before people's numbers elsewhere: the file said it in ways that only others follow.
TEST(DeckWriter, designsSayElsewhereWhatIsSeenHere)
{
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main", "<p:presentation><p:sldMasterIdLst><p:sldMasterId id=\"2147483648\" r:id=\"rId1\"/></p:sldMasterIdLst></p:presentation>",
        { { "slideMaster", "ppt/master.xml" } });
    file.add("ppt/master.xml", "slideMaster",
        page("sldMaster", box(2, "<p:ph type=\"title\"/>").replace("<p:spPr/>", "<p:spPr><a:xfrm><a:off x=\" 9000000\" y=\"0\"/><a:ext cx=\"100\" cy=\"100\"/></a:xfrm></p:spPr>"),
            "<p:sldLayoutIdLst><p:sldLayoutId id=\"2147483649\" r:id=\"rId1\"/></p:sldLayoutIdLst><p:txStyles><p:titleStyle>"
            "<a:defPPr><a:buChar char=\"9\"/></a:defPPr><a:lvl1pPr><a:buNone/></a:lvl1pPr></p:titleStyle></p:txStyles>"),
        { { "slideLayout", "ppt/layout.xml" } });
    file.add("ppt/layout.xml", "slideLayout", page("sldLayout", box(2, "<p:ph type=\"title\"/>")), { { "slideMaster", "ppt/master.xml" } });
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    const auto saved = opc::Package::fromBytes(savedBytes(p));
    ASSERT_TRUE(saved);
    const QByteArray master = related(*saved, saved->relationships({}).first("officeDocument")->target, "slideMaster");
    EXPECT_TRUE(master.contains("<a:lvl1pPr><a:buNone/>") && !master.contains("defPPr") && !master.contains("\" 9000000\"")) << master.constData();
}

/// Who said what.
static QString said(IComments *of)
{
    QStringList all;
    for (int i = 0; i < of->Count(); ++i) {
        tv_stdptr<IComment> comment;
        of->Item(i, comment.put());
        all += toQString(comment->GetAuthorName()) + ':' + toQString(comment->GetText()).trimmed();
    }
    return all.join(' ');
}

/// A chart of a kind that only newer programs know, and a thread of comments. shapes: more of them.
static QByteArray newerDeck(const QString &about = QStringLiteral("<deMkLst><sldMk/><spMk id=\"9\"/></deMkLst>"), const QString &shapes = {}, const QString &link = {},
    const QByteArray &ann = "{A}")
{
    constexpr char Threads[] = "http://schemas.microsoft.com/office/2018/10/relationships/comments";
    const QString place = QStringLiteral("<a:off x=\"100\" y=\"200\"/><a:ext cx=\"3000\" cy=\"4000\"/>");
    const QString chart = "<mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\">"
                          "<mc:Choice xmlns:cx1=\"urn:newer\" Requires=\"cx1\"><p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id=\"9\" name=\"Falls\">" + link + "</p:cNvPr>"
                          "<p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr><p:xfrm>" + place + "</p:xfrm><a:graphic><a:graphicData uri=\"urn:newer\">"
                          "<cx1:chart r:id=\"rId2\"/></a:graphicData></a:graphic></p:graphicFrame></mc:Choice><mc:Fallback><p:sp><p:nvSpPr>"
                          "<p:cNvPr id=\"9\" name=\"Falls\">" + link + "</p:cNvPr><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm>" + place
        + "</a:xfrm><a:prstGeom prst=\"rect\"/></p:spPr></p:sp></mc:Fallback></mc:AlternateContent>";
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main",
        "<p:presentation><p:sldMasterIdLst><p:sldMasterId id=\"2147483648\" r:id=\"rId1\"/></p:sldMasterIdLst><p:sldIdLst>"
        "<p:sldId id=\"256\" r:id=\"rId2\"/></p:sldIdLst><p:sldSz cx=\"9144000\" cy=\"6858000\"/><p:notesSz cx=\"6858000\" cy=\"9144000\"/></p:presentation>",
        { { "slideMaster", "ppt/master.xml" }, { "slide", "ppt/slides/slide1.xml" },
            { "http://schemas.microsoft.com/office/2018/10/relationships/authors", "ppt/authors.xml" } });
    file.add("ppt/master.xml", "slideMaster", page("sldMaster", {}, "<p:sldLayoutIdLst><p:sldLayoutId id=\"2147483649\" r:id=\"rId1\"/></p:sldLayoutIdLst>"),
        { { "slideLayout", "ppt/layout.xml" } });
    file.add("ppt/layout.xml", "slideLayout", page("sldLayout", {}), { { "slideMaster", "ppt/master.xml" } });
    SmallFile::Ways ways { { "slideLayout", "ppt/layout.xml" }, { "chartEx", "ppt/falls.xml" }, { Threads, "ppt/thread.xml" }, { "hyperlink", "https://one.example/" } };
    if (link.contains(QLatin1String("rId5")))
        ways.push_back({ "hyperlink", "https://one.example/plan.pptx" });
    file.add("ppt/slides/slide1.xml", "slide", page("sld", box(2, {}) + chart + shapes, "<p:extLst><p:ext uri=\"{6950BFC3-D8DA-4A85-94F7-54DA5524770B}\"><x:commentRel "
                                                                    "xmlns:x=\"http://schemas.microsoft.com/office/powerpoint/2018/8/main\" r:id=\"rId3\"/></p:ext></p:extLst>"),
        ways);
    file.addPlain("ppt/falls.xml", "<chart/>");
    file.addPlain("ppt/authors.xml", "<authorLst><author id=\"" + ann + "\" name=\"Ann\" initials=\"An\"/></authorLst>");
    file.addPlain("ppt/thread.xml", "<cmLst xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\"><cm id=\"{1}\" status=\"resolved\" "
                                    "authorId=\"" + ann + "\" created=\"2024-01-02T03:04:05.000\">" + about.toUtf8() + "<replyLst>"
                                    "<reply authorId=\"" + ann + "\"><txBody><p><r><t>So</t></r></p></txBody></reply></replyLst><txBody><p><r><t>Why</t></r><r><t>?</t></r></p>"
                                    "<p/></txBody><extLst><ext><l:reactions xmlns:l=\"http://schemas.microsoft.com/office/powerpoint/2022/03/main\"/></ext></extLst></cm></cmLst>");
    return file.bytes();
}

// "Lock aspect ratio" left nothing of such a chart but its picture.
TEST(DeckWriter, chartsOfNewerKindsFollowTheirLock)
{
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, newerDeck()));
    for (const bool isLocked : { true, false }) {
        {
            const TransactionLockGuard unrecorded(p.document.get(), true);
            p->slides()->item(0)->getShapeTree()->childAt(1)->setLock(drawing::LockAspect, isLocked);
        }
        const QByteArray saved = savedBytes(p);
        const auto package = opc::Package::fromBytes(saved);
        EXPECT_EQ("<chart/>", related(*package, "ppt/slides/slide1.xml", "chartEx"));
        EXPECT_EQ(isLocked ? 2 : 0, package->read("ppt/slides/slide1.xml").count("Locks noChangeAspect=\"1\""));
        TestPresentation again;
        ASSERT_EQ(S_OK, readBytes(again, saved));
        EXPECT_EQ(isLocked, again->slides()->item(0)->getShapeTree()->childAt(1)->testLock(drawing::LockAspect));
    }
}

// Shapes went back where another program had put them.
TEST(DeckWriter, shapesInTwoFormsStayWhereTheyAreMovedThoughTheirPlaceIsInTwo)
{
    const QString forms = QStringLiteral("<mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\" xmlns:new=\"urn:new\">"
                                         "<mc:Choice Requires=\"new\">%1</mc:Choice><mc:Fallback>%2</mc:Fallback></mc:AlternateContent>");
    const QString place = forms.arg(QStringLiteral("<a:off x=\"5\" y=\"6\"/>"), QStringLiteral("<a:off x=\"100\" y=\"200\"/>"));
    const QString shape = "<p:sp><p:nvSpPr><p:cNvPr id=\"7\" name=\"Both\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm>" + place
        + "<a:ext cx=\"3000\" cy=\"4000\"/></a:xfrm><a:prstGeom prst=\"rect\"/></p:spPr></p:sp>";
    TestPresentation p, again;
    ASSERT_EQ(S_OK, readBytes(p, newerDeck({}, forms.arg(shape, shape))));
    {
        const TransactionLockGuard unrecorded(p.document.get(), true);
        p->slides()->item(0)->getShapeTree()->childAt(2)->setOffset({ 700, 800 });
    }
    ASSERT_EQ(S_OK, readBytes(again, savedBytes(p)));
    EXPECT_EQ(QPointF(700, 800), again->slides()->item(0)->getShapeTree()->childAt(2)->offset());
}

// Another program showed "9 EUR" where people had typed "4500 EUR".
TEST(DeckWriter, extensionsHoldNothingThatOthersWouldShowInPlaceOfTheShape)
{
    const auto extension = [](const QString &inside) { return "<p:extLst><p:ext uri=\"{1}\">" + inside + "</p:ext></p:extLst>"; };
    const QString words = QStringLiteral("<a:bodyPr/><a:p><a:r><a:t>9 EUR</a:t></a:r></a:p>"), cell = "<a:tc><a:txBody>" + words + "</a:txBody></a:tc>";
    const QString shape = "<p:sp><p:nvSpPr><p:cNvPr id=\"7\" name=\"Offer\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x=\"100\" y=\"200\"/>"
                          "<a:ext cx=\"3000\" cy=\"4000\"/></a:xfrm></p:spPr>%1</p:sp>";
    const QString table = "<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id=\"8\" name=\"Hours\"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr><p:xfrm><a:off x=\"5\" y=\"6\"/>"
                          "<a:ext cx=\"7\" cy=\"8\"/></p:xfrm><a:graphic><a:graphicData uri=\"http://schemas.openxmlformats.org/drawingml/2006/table\"><a:tbl><a:tblPr><a:tr h=\"9\">" + cell + "</a:tr></a:tblPr><a:tblGrid>"
                          "<a:gridCol w=\"9\"/></a:tblGrid><a:tr h=\"9\"><a:tc/>" + extension(cell) + "</a:tr></a:tbl></a:graphicData></a:graphic></p:graphicFrame>";
    const QString forms = "<mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\"><mc:Choice xmlns:v=\"urn:schemas-microsoft-com:vm&#108;\" Requires=\"v\">"
        + shape.arg("<p:txBody>" + words + "</p:txBody>") + "</mc:Choice><mc:Fallback>" + shape.arg(QString()) + "</mc:Fallback></mc:AlternateContent>";
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, newerDeck({}, shape.arg(extension("<q:txBody xmlns:q=\"http://schemas.openxmlformats.org/presentationml/2006/main\">" + words + "</q:txBody>"))
        + table + forms + shape.arg(extension(QStringLiteral("<p:timing id=\"9 EUR\"/>"))) + shape.arg(extension(QStringLiteral("<p:cNvPr id=\"7\" name=\"9 EUR\" hidden=\"1\"/>"))) + shape.arg(extension(QStringLiteral("<x:modId xmlns:x=\"http://schemas.microsoft.com/office/powerpoint/2010/main\"/>"))))));
    {
        const TransactionLockGuard unrecorded(p.document.get(), true);
        p->slides()->item(0)->getShapeTree()->childAt(2)->setOffset({ 700, 800 });
    }
    const QByteArray slide = opc::Package::fromBytes(savedBytes(p))->read("ppt/slides/slide1.xml");
    EXPECT_FALSE(slide.contains("9 EUR")) << slide.constData();
    EXPECT_TRUE(slide.contains("<x:modId")) << "what newer programs add";
}

TEST(DeckReader, threadsLieWhereTheirShapeOrWordsAre)
{
    const QString group = "<p:grpSp><p:nvGrpSpPr><p:cNvPr id=\"20\" name=\"g\"/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr><a:xfrm>"
                          "<a:off x=\"635000\" y=\"635000\"/><a:ext cx=\"1270000\" cy=\"1270000\"/><a:chOff x=\"0\" y=\"0\"/>"
                          "<a:chExt cx=\"635000\" cy=\"635000\"/></a:xfrm></p:grpSpPr><p:sp><p:nvSpPr><p:cNvPr id=\"21\" name=\"in\"/><p:cNvSpPr/><p:nvPr/>"
                          "</p:nvSpPr><p:spPr><a:xfrm><a:off x=\"127000\" y=\"63500\"/><a:ext cx=\"254000\" cy=\"254000\"/></a:xfrm>"
                          "<a:prstGeom prst=\"rect\"/></p:spPr></p:sp></p:grpSp>";
    const struct {
        const char *about;
        QPoint place; // twips
    } cases[] = {
        { "<deMkLst><sldMk/><grpSpMk id=\"20\"/><spMk id=\"21\"/></deMkLst>", { 1400, 1200 } },
        { "<txMkLst><sldMk/><grpSpMk id=\"20\"/><spMk id=\"21\"/><txMk cp=\"0\" len=\"3\"/></txMkLst>", { 1400, 1200 } },
        { "<deMkLst><sldMk/><grpSpMk id=\"20\"/><spMk id=\"99\"/></deMkLst>", { 1000, 1000 } },
        { "<txMkLst><sldMk/><grpSpMk id=\"20\"/></txMkLst><pos x=\"952500\" y=\"889000\"/>", { 1500, 1400 } },
        { "<txMkLst><sldMk/><grpSpMk id=\"20\"/></txMkLst><pos x=\"63500\" y=\"127000\"/>", { 1100, 1200 } },
        { "<sldMkLst><sldMk/></sldMkLst><pos x=\"63500\" y=\"127000\"/>", { 100, 200 } },
    };
    for (const auto &c : cases) {
        TestPresentation p;
        ASSERT_EQ(S_OK, readBytes(p, newerDeck(c.about, group)));
        tv_stdptr<IComments> comments;
        tv_stdptr<IComment> comment;
        p->slides()->item(0)->getComments(comments.put());
        ASSERT_EQ(S_OK, comments->Item(0, comment.put())) << c.about;
        QPoint place;
        comment->GetPosition(&place.rx(), &place.ry());
        EXPECT_EQ(c.place, place) << c.about;
    }
}

// The button of a template went on leading to its maker.
TEST(DeckWriter, whatOnlyNewerProgramsKnowFollowsItsLink)
{
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, newerDeck({}, {}, QStringLiteral("<a:hlinkClick r:id=\"rId4\"/>"))));
    tv_stdptr<IKHyperlinkMgr> links;
    tv_stdptr<IKHyperlink> link;
    p->hyperlinkManager(links.put());
    ASSERT_EQ(S_OK, links->GetItem(0, link.put()));
    EXPECT_EQ("https://one.example/", toQString(link->GetAddress()).toStdString());
    link->SetAddress(u"https://two.example/");
    const auto saved = opc::Package::fromBytes(savedBytes(p));
    ASSERT_TRUE(saved);
    const QString slide = QStringLiteral("ppt/slides/slide1.xml");
    EXPECT_TRUE(saved->read(slide).contains("<cx1:chart"));
    const std::vector<const opc::Relationship *> ways = saved->relationships(slide).all("hyperlink");
    ASSERT_EQ(1u, ways.size());
    EXPECT_EQ("https://two.example/", ways[0]->target.toStdString());
}

TEST(DeckWriter, whatOnlyNewerProgramsKnowStaysWhereItsLinksMove)
{
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, newerDeck({}, {}, QStringLiteral("<a:hlinkClick r:id=\"rId4\"/><a:hlinkHover r:id=\"rId5\"/>"))));
    tv_stdptr<IKHyperlinkMgr> links;
    p->hyperlinkManager(links.put());
    for (int i = 0; i < 2; ++i) {
        tv_stdptr<IKHyperlink> link;
        ASSERT_EQ(S_OK, links->GetItem(i, link.put()));
        if (toQString(link->GetAddress()).endsWith(QLatin1String("plan.pptx")))
            link->SetAddress(u"https://two.example/talks/plan.pptx");
    }
    const auto saved = opc::Package::fromBytes(savedBytes(p));
    ASSERT_TRUE(saved);
    const QString slide = QStringLiteral("ppt/slides/slide1.xml");
    EXPECT_TRUE(saved->read(slide).contains("<cx1:chart"));
    QStringList ways;
    for (const opc::Relationship *way : saved->relationships(slide).all("hyperlink"))
        ways.append(way->target);
    ways.sort();
    EXPECT_EQ("https://one.example/ https://two.example/talks/plan.pptx", ways.join(QLatin1Char(' ')).toStdString());
}

static QString inTwoForms(const QString &shape)
{
    return "<mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\"><mc:Choice xmlns:u=\"urn:u\" Requires=\"u\">" + shape
        + "</mc:Choice><mc:Fallback>" + shape + "</mc:Fallback></mc:AlternateContent>";
}

// Whatever people changed in it, the file's own group came back.
TEST(DeckWriter, changedGroupsAreSavedThoughTheFileHoldsThemInTwoForms)
{
    const QString group = "<p:grpSp ><p:nvGrpSpPr><p:cNvPr id=\"20\" name=\"g\"/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/><p:sp><p:nvSpPr>"
                          "<p:cNvPr id=\"21\" name=\"in\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"900\" cy=\"900\"/></a:xfrm>"
                          "<a:prstGeom prst=\"rect\"/></p:spPr><p:txBody><a:bodyPr/><a:p><a:r><a:t>DE88</a:t></a:r></a:p></p:txBody></p:sp></p:grpSp >";
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, newerDeck({}, inTwoForms(group))));
    VynShapeTree *tree = p->slides()->item(0)->getShapeTree();
    auto *read = dynamic_cast<drawing::GroupShape *>(tree->childAt(tree->childCount() - 1));
    ASSERT_TRUE(read && read->childCount() == 1);
    read->childAt(0)->textFrame()->textstream()->InsertText(0, 0, u"own ", 4, nullptr, 0);
    const auto saved = opc::Package::fromBytes(savedBytes(p));
    ASSERT_TRUE(saved);
    const QByteArray slide = saved->read(QStringLiteral("ppt/slides/slide1.xml"));
    EXPECT_TRUE(slide.contains("own ") && !slide.contains("<a:t>DE88")) << slide.constData();
}

static QString boxOf(const QString &words, int x, const QString &link = {})
{
    return "<p:sp><p:nvSpPr><p:cNvPr id=\"20\" name=\"b\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x=\"" + QString::number(x)
        + "\" y=\"10\"/><a:ext cx=\"900\" cy=\"800\"/></a:xfrm><a:prstGeom prst=\"rect\"/></p:spPr><p:txBody><a:bodyPr/><a:p><a:r><a:rPr>" + link + "</a:rPr><a:t>"
        + words + "</a:t></a:r></a:p></p:txBody></p:sp>";
}

// Other programs showed what people had changed as it was before, or led their audience elsewhere.
TEST(DeckWriter, whatPeopleChangeHoldsInEveryFormOfAShapeOrTheyGo)
{
    using Change = std::function<void(KPresentation *, drawing::AbstractShape *)>;
    const Change move = [](KPresentation *, drawing::AbstractShape *shape) { shape->setOffset({ 700, 800 }); };
    const Change link = [](KPresentation *presentation, drawing::AbstractShape *shape) {
        tv_stdptr<IKActionSettingsImpl> settings;
        tv_stdptr<IKActionSettingImpl> setting;
        tv_stdptr<IKHyperlinkMgr> links;
        tv_stdptr<IKHyperlink> way;
        presClientData(presentation, shape)->createActionSettings(settings.put(), 1);
        settings->GetItem(IKActionSettingsImpl::MouseClick, setting.put());
        presentation->hyperlinkManager(links.put());
        links->Create(way.put());
        way->SetAddress(u"https://ours.example/");
        setting->SetAction(OpenLink);
        setting->SetHyperlink(way.get());
    };
    const Change tag = [](KPresentation *, drawing::AbstractShape *shape) {
        tv_stdptr<IKTags> tags;
        ASSERT_EQ(S_OK, shape->GetTags(tags.put(), 1));
        tags->setValue(QStringLiteral("KIND"), QStringLiteral("plan"));
    };
    const Change write = [](KPresentation *, drawing::AbstractShape *shape) { shape->textFrame()->textstream()->InsertText(0, 0, u"own ", 4, nullptr, 0); };
    const QString other = boxOf("other", 33), linked = boxOf("other", 33, "<a:hlinkClick r:id=\"rId4\"/>");
    const struct {
        const char *what;
        QString other;
        Change change;
        const char *said; ///< in each form that is left
        int forms;
        QString link {}; ///< of the form that is seen
    } cases[] = {
        { "moved", other, move, "<a:off x=\"700\" y=\"800\"/>", 2 },
        { "linked", other, link, "<a:hlinkClick", 2 },
        { "with a tag", other, tag, "<p:tags ", 2 },
        { "with other words", other, write, "own ", 1 },
        { "linked, though the other form leads elsewhere", linked, link, "<a:hlinkClick", 1 },
        { "led elsewhere, though the other form leads by what it shows", other, link, "<a:hlinkClick", 1, "<a:hlinkClick r:id=\"rId4\"/>" },
        { "moved, though the other form is two", other + other, move, "<a:off x=\"700\" y=\"800\"/>", 1 },
        { "moved, though the other form has forms", inTwoForms(other), move, "<a:off x=\"700\" y=\"800\"/>", 1 },
        { "moved, though the other form tells another place first, for whoever takes it", QString(other).replace("<a:xfrm>", "<x:w xmlns:x=\"urn:x\"><a:off x=\"1\" y=\"1\"/><a:ext cx=\"1\" cy=\"1\"/></x:w><a:xfrm>"),
            move, "<a:off x=\"700\" y=\"800\"/>", 2 },
        { "moved, though another program notes something before and behind its names",
            QString(other).replace("<p:sp><p:nvSpPr>", "<p:sp xmlns:n=\"urn:n\" mc:Ignorable=\"n\" n:by=\"me\"><n:note>x</n:note><p:nvSpPr>").replace("</p:nvSpPr>", "<n:note/></p:nvSpPr>"),
            move, "<a:off x=\"700\" y=\"800\"/>", 2 },
        { "moved, though the other form lies where its layout has it", QString(other).remove(QRegularExpression("<a:xfrm>.*</a:xfrm>")), move, "<a:off x=\"700\" y=\"800\"/>", 2 },
        { "moved from where its content counts, too", QString(other).replace("<p:txBody>", "<x:w xmlns:x=\"urn:x\"><a:xfrm><a:off x=\"33\" y=\"10\"/></a:xfrm></x:w><p:txBody>"), move,
            "<a:off x=\"700\" y=\"800\"/>", 2 },
    };
    for (const auto &c : cases) {
        TestPresentation p;
        const QString forms = "<mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\"><mc:Choice xmlns:u=\"urn:u\" Requires=\"u\">" + c.other
            + "</mc:Choice><mc:Fallback>" + boxOf("seen", 5).replace("name=\"b\"/>", "name=\"b\">" + c.link + "</p:cNvPr>") + "</mc:Fallback></mc:AlternateContent>";
        ASSERT_EQ(S_OK, readBytes(p, newerDeck({}, forms))) << c.what;
        VynShapeTree *tree = p->slides()->item(0)->getShapeTree();
        c.change(p.document.get(), tree->childAt(tree->childCount() - 1));
        const QByteArray slide = opc::Package::fromBytes(savedBytes(p))->read(QStringLiteral("ppt/slides/slide1.xml"));
        EXPECT_EQ(c.forms, slide.count(c.said)) << c.what << slide.constData();
        EXPECT_EQ(c.forms == 2, slide.contains(">other<")) << c.what;
    }
}

TEST(DeckWriter, cutFilmsAndOtherSoundsAreSavedInWhateverFormTheFileHoldsThem)
{
    const QString film = "<p:pic><p:nvPicPr><p:cNvPr id=\"20\" name=\"film\"><a:hlinkClick r:id=\"\" action=\"ppaction://media\"><a:snd r:embed=\"rId2\" name=\"click.wav\"/>"
                         "</a:hlinkClick></p:cNvPr><p:cNvPicPr/><p:nvPr><a:videoFile r:link=\"rId4\"/></p:nvPr></p:nvPicPr><p:blipFill/><p:spPr/></p:pic>";
    const QString slide = QStringLiteral("ppt/slides/slide1.xml");
    for (const QString &form : { film, inTwoForms(film) }) {
        const auto savedWith = [&](const std::function<void(drawing::AbstractShape *)> &change) {
            TestPresentation p;
            EXPECT_EQ(S_OK, readBytes(p, newerDeck({}, form)));
            VynShapeTree *tree = p->slides()->item(0)->getShapeTree();
            change(tree->childAt(tree->childCount() - 1));
            return opc::Package::fromBytes(savedBytes(p));
        };
        const auto cut = savedWith([](drawing::AbstractShape *shape) { setMediaCut(shape->media(), { 1000, 0, 0, 0 }); });
        EXPECT_TRUE(cut->read(slide).contains("st=\"1000\"")) << cut->read(slide).constData();
        const auto louder = savedWith([](drawing::AbstractShape *shape) {
            const auto data = zbase::queryInterface<IKPresClientData>(shape->GetClientData());
            tv_stdptr<IKActionSettingsImpl> actions;
            tv_stdptr<IKActionSettingImpl> onClick;
            tv_stdptr<IKExObjAtom> sound;
            ASSERT_TRUE(data && SUCCEEDED(data->getActionSettings(actions.put())) && SUCCEEDED(actions->GetItem(IKActionSettingsImpl::MouseClick, onClick.put())));
            ASSERT_EQ(S_OK, shape->shapeTree()->drawingDataMgr()->createMedia(MediaSound, sound.put()));
            sound->setData(zbase::byteSource("louder"));
            sound->setText(MediaName, QStringLiteral("click.wav")); // of another folder
            onClick->SetSound(sound.get());
        });
        EXPECT_EQ("louder", related(*louder, slide, "audio"));
    }
}

TEST(DeckWriter, filmsKeepTheirCaptions)
{
    constexpr char media[] = "http://schemas.microsoft.com/office/2007/relationships/media", track[] = "http://schemas.microsoft.com/office/2017/03/relationships/track";
    const QString film = "<p:pic><p:nvPicPr><p:cNvPr id=\"20\" name=\"film\"/><p:cNvPicPr/><p:nvPr><a:videoFile r:link=\"rId2\"/><p:extLst><p:ext uri=\"{DAA4B4D4-6D71-4841-9C94-3DE7FCFB9230}\">"
                         "<p14:media xmlns:p14=\"http://schemas.microsoft.com/office/powerpoint/2010/main\" r:embed=\"rId3\"><p14:trim st=\"1000\"/><p14:extLst><p:ext uri=\"{1}\">"
                         "<t:tracksInfo xmlns:t=\"http://schemas.microsoft.com/office/powerpoint/2017/3/main\"><t:trackLst><t:track r:embed=\"rId4\"/></t:trackLst></t:tracksInfo>"
                         "</p:ext></p14:extLst></p14:media></p:ext></p:extLst></p:nvPr></p:nvPicPr><p:blipFill/><p:spPr/></p:pic>";
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, smallDeck(film, { { "video", "ppt/odd/deep.bin" }, { media, "ppt/odd/deep.bin" }, { track, "sign.bin" } })));
    RandomEdits::forgetOrigins(p.document.get());
    const auto saved = opc::Package::fromBytes(savedBytes(p));
    EXPECT_EQ("signed", related(*saved, "ppt/slides/slide2.xml", "track"));
    EXPECT_TRUE(saved->read("ppt/slides/slide2.xml").contains("st=\"1000\""));
}

TEST(DeckWriter, camerasStayUntilPeopleWriteThere)
{
    const QString camera = QStringLiteral("<a:extLst><a:ext uri=\"{1}\"><alf:liveFeedProps xmlns:alf=\"http://schemas.microsoft.com/office/drawing/2021/livefeed\"/></a:ext></a:extLst>");
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, smallDeck(box(20, {}, camera))));
    const auto saved = [&p] { return opc::Package::fromBytes(savedBytes(p))->read("ppt/slides/slide2.xml"); };
    RandomEdits::forgetOrigins(p.document.get());
    EXPECT_TRUE(saved().contains("liveFeedProps")) << saved().constData();
    {
        const TransactionLockGuard unrecorded(p.document.get(), true);
        auto *text = dynamic_cast<KTextStreamBase *>(p->slides()->item(1)->getShapeTree()->childAt(0)->textFrame()->ensureTextStream());
        text->InsertText(0, 0, u"My", 2, nullptr, 0);
    }
    EXPECT_TRUE(saved().contains("My")) << saved().constData();
    EXPECT_FALSE(saved().contains("liveFeedProps")) << saved().constData();
}

// With another layout, such texts lay on top of others when the file was opened again.
TEST(DeckWriter, shapesInTwoFormsFillTheirNewPlace)
{
    const QString place = QStringLiteral("<p:spPr><a:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"900\" cy=\"900\"/></a:xfrm></p:spPr>");
    for (const QString &look : { QStringLiteral("<p:spPr/>"), place }) {
        TestPresentation p;
        ASSERT_EQ(S_OK, readBytes(p, newerDeck({}, inTwoForms(box(20, "<p:ph idx=\"1\"/>").replace(QLatin1String("<p:spPr/>"), look)))));
        VynShapeTree *tree = p->slides()->item(0)->getShapeTree();
        VynIndividualShape *text = asPlaceholder(tree->childAt(tree->childCount() - 1));
        ASSERT_TRUE(text);
        Placeholder other = *text->placeholder();
        other.setIndex(5);
        text->setPlaceholderValue(other);
        const auto saved = [&p] { return opc::Package::fromBytes(savedBytes(p))->read(QStringLiteral("ppt/slides/slide1.xml")); };
        const int forms = look == place ? 2 : 1;
        EXPECT_EQ(forms, saved().count("<p:ph idx=\"5\"")) << saved().constData();
        EXPECT_FALSE(saved().contains("idx=\"1\""));
        text->removePlaceholderValue();
        EXPECT_FALSE(saved().contains("<p:ph")) << saved().constData();
        EXPECT_EQ(forms, saved().count("id=\"20\""));
    }
}

TEST(DeckWriter, whatOnlyNewerProgramsKnowSurvivesEdits)
{
    const QByteArray zone = qgetenv("TZ");
    const auto moveTo = [](const QByteArray &place) {
        place.isEmpty() ? qunsetenv("TZ") : qputenv("TZ", place);
        tzset();
    };
    const auto back = qScopeGuard([&] { moveTo(zone); });
    moveTo("EST5");
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, newerDeck()));
    ISlide *slide = p->slides()->item(0);
    tv_stdptr<IComments> comments;
    slide->getComments(comments.put());
    ASSERT_EQ("Ann:Why? Ann:So", said(comments.get()));

    // Moved and renamed it is still that chart, and the thread stays as it was.
    drawing::AbstractShape *chart = slide->getShapeTree()->childAt(1);
    const auto change = [&](auto &&edit) {
        const TransactionLockGuard unrecorded(p.document.get(), true);
        edit();
    };
    change([&] { chart->setOffset({ 700, 800 }), chart->setDescription("\"Falls\" > 3"); });
    auto saved = opc::Package::fromBytes(savedBytes(p));
    QByteArray page = saved->read("ppt/slides/slide1.xml");
    EXPECT_EQ(2, page.count("<a:off x=\"700\" y=\"800\"/>")) << page.toStdString();
    EXPECT_EQ(2, page.count("descr=\"&quot;Falls&quot;"));
    EXPECT_EQ("<chart/>", related(*saved, "ppt/slides/slide1.xml", "chartEx"));
    EXPECT_TRUE(related(*saved, "ppt/slides/slide1.xml", "comments").contains("<reply "));

    // A changed thread keeps what others said and think of it.
    change([&] {
        tv_stdptr<IComment> first, added;
        comments->Item(0, first.put());
        first->SetText(u"Who?");
        comments->Add(added.put());
        tv_stdptr<ICommentAuthors> authors;
        p->getCommentAuthors(authors.put());
        signComment(added.get(), authors.get(), "Bo", "B");
        added->SetText(u"New\r\none");
        // From a slide with ordinary comments, written an hour east of Greenwich.
        added->SetDate(2024, 1, 2, 2, 10, 1, 0, 0);
        zav::RawParts hours;
        hours.append({ QStringLiteral("cm"), QStringLiteral("extLst"), QString(), zbase::byteSource("<x timeZoneBias=\"-60\"/>") });
        dynamic_cast<zav::KDTDAtom &>(*added).setRawParts(hours);
        const auto &kept = dynamic_cast<zav::KDTDAtom &>(*first).rawParts();
        EXPECT_TRUE(kept.find(QStringLiteral("cm"), QStringLiteral("extLst"))->bytes->read().contains("timeZoneBias=\"300\""));
        chart->setFill(drawing::Fill(drawing::Color::fromQColor(Qt::red)));
        tv_stdptr<ISlide> copy;
        duplicateSlide(slide, 1, copy.put());
    });
    const QByteArray bytes = savedBytes(p);
    saved = opc::Package::fromBytes(bytes);
    page = saved->read("ppt/slides/slide1.xml");
    EXPECT_EQ(1, page.count("commentRel"));
    EXPECT_FALSE(page.contains("cx1:chart")) << page.toStdString();
    EXPECT_EQ(1u, saved->relationships("ppt/slides/slide1.xml").all("comments").size());
    const QByteArray thread = related(*saved, "ppt/slides/slide1.xml", "comments"), authors = related(*saved, "ppt/presentation.xml", "authors");
    for (const char *part : { "status=\"resolved\"", "reactions", "<t>So</t>", "Who?", "<spMk id=\"9\"", "created=\"2024-01-02T03:04:05.000\"", "created=\"2024-01-02T09:01:00.000\"" })
        EXPECT_TRUE(thread.contains(part)) << part << thread.toStdString();
    EXPECT_TRUE(authors.contains("\"Ann\"") && authors.contains("\"Bo\"")) << authors.toStdString();
    TestPresentation again;
    ASSERT_EQ(S_OK, readBytes(again, bytes));
    for (int i = 0; i < 2; ++i) { // a copied slide has its own
        tv_stdptr<IComments> threads;
        again->slides()->item(i)->getComments(threads.put());
        EXPECT_EQ("Ann:Who? Ann:So Bo:New\none", said(threads.get()));
    }
    EXPECT_EQ(thread, related(*opc::Package::fromBytes(savedBytes(again)), "ppt/slides/slide1.xml", "comments"));
}

// Files of strangers may have as many authors as comments.
TEST(DeckWriter, commentsOfManyPeopleAreSavedSoon)
{
    constexpr int Many = 40000, MostSeconds = 8;
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, newerDeck()));
    {
        const TransactionLockGuard unrecorded(p.document.get(), true);
        tv_stdptr<IComments> comments;
        tv_stdptr<ICommentAuthors> authors;
        p->slides()->item(0)->getComments(comments.put());
        p->getCommentAuthors(authors.put());
        for (int i = 0; i < Many; ++i) {
            tv_stdptr<IComment> added;
            ASSERT_EQ(S_OK, comments->Add(added.put()));
            signComment(added.get(), authors.get(), QStringLiteral("a%1").arg(i), "a");
        }
    }
    const double before = Budget::worked();
    const auto saved = opc::Package::fromBytes(savedBytes(p));
    EXPECT_LT(Budget::worked() - before, MostSeconds);
    EXPECT_EQ(Many + 1, related(*saved, "ppt/presentation.xml", "authors").count("<p188:author ") + related(*saved, "ppt/presentation.xml", "authors").count("\"Ann\""));
}

TEST(DeckWriter, whoChangesARemarkSignsItAndKeepsItsAnswers)
{
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, newerDeck()));
    {
        const TransactionLockGuard unrecorded(p.document.get(), true);
        tv_stdptr<IComments> comments;
        tv_stdptr<IComment> first;
        p->slides()->item(0)->getComments(comments.put());
        comments->Item(0, first.put());
        EXPECT_EQ(S_OK, claimComment(p->slides()->item(0), first.get()));
        EXPECT_EQ(S_FALSE, claimComment(p->slides()->item(0), first.get()));
        first->SetText(u"Who?");
    }
    const auto saved = opc::Package::fromBytes(savedBytes(p));
    const QByteArray thread = related(*saved, "ppt/slides/slide1.xml", "comments"), authors = related(*saved, "ppt/presentation.xml", "authors");
    EXPECT_TRUE(authors.contains("name=\"" + getCurrentUserName().toUtf8() + '"')) << authors.toStdString();
    EXPECT_EQ(1, thread.count("authorId=\"{A}\"")) << "the answer's, " << thread.toStdString();
    EXPECT_TRUE(thread.contains("<reply ") || thread.contains(":reply ")) << thread.toStdString();
    EXPECT_EQ(1, thread.count("Who?"));
}

// A megabyte of tags on each of a thousand shapes would fill the memory, and the file could hardly be read again.
TEST(DeckWriter, longTagsAreKeptOnceHoweverManyShapesHaveThem)
{
    const QString text(100000, 'x');
    TestPresentation p, again;
    ASSERT_EQ(S_OK, readBytes(p, smallDeck(box(2, {}) + box(3, {}))));
    const auto tagsOf = [](TestPresentation &presentation, int shape) {
        tv_stdptr<IKTags> tags;
        presentation->slides()->item(1)->getShapeTree()->childAt(shape)->GetTags(tags.put(), 1);
        return tags;
    };
    for (int i = 0; i < 2; ++i)
        ASSERT_EQ(S_OK, tagsOf(p, i)->setValue("A", text));
    const QByteArray saved = savedBytes(p);
    EXPECT_EQ(1, opc::Package::fromBytes(saved)->partNames().filter("tags/").size());
    ASSERT_EQ(S_OK, readBytes(again, saved));
    const QString first = tagsOf(again, 0)->value("A"), second = tagsOf(again, 1)->value("A");
    EXPECT_EQ(text, first);
    EXPECT_EQ(first.constData(), second.constData());
    ASSERT_EQ(S_OK, tagsOf(again, 0)->setValue("A", "mine"));
    EXPECT_EQ(text, tagsOf(again, 1)->value("A"));
}

// Anybody can work out the number that somebody's name gets here, and had his words signed with it.
TEST(DeckWriter, nobodySignsWithTheNumberOfAnother)
{
    TestPresentation p, again;
    ASSERT_EQ(S_OK, readBytes(p, newerDeck({}, {}, {}, QUuid::createUuidV5(QUuid(), QStringLiteral("Bo")).toString().toUpper().toLatin1())));
    tv_stdptr<IComments> comments;
    p->slides()->item(0)->getComments(comments.put());
    {
        const TransactionLockGuard unrecorded(p.document.get(), true);
        tv_stdptr<IComment> added;
        tv_stdptr<ICommentAuthors> authors;
        p->getCommentAuthors(authors.put());
        ASSERT_EQ(S_OK, comments->Add(added.put()));
        signComment(added.get(), authors.get(), "Bo", "B");
        added->SetText(u"No");
    }
    ASSERT_EQ(S_OK, readBytes(again, savedBytes(p)));
    again->slides()->item(0)->getComments(comments.put());
    EXPECT_EQ("Ann:Why? Ann:So Bo:No", said(comments.get()));
}

TEST(DeckWriter, namesNobodyWhoIsGone)
{
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, smallDeck()));
    const TransactionLockGuard unrecorded(p.document.get(), true);
    tv_stdptr<IComments> comments;
    tv_stdptr<ICommentAuthors> authors;
    tv_stdptr<IComment> remark;
    p->slides()->item(0)->getComments(comments.put());
    while (comments->Count() && SUCCEEDED(comments->Item(0, remark.put())))
        comments->Remove(remark.get());
    p->getCommentAuthors(authors.put());
    comments->Add(remark.put());
    signComment(remark.get(), authors.get(), "Dora", "D");
    setDocumentProperty(p->documentProperties(BuiltinProperties), PropAuthor, KVariant(QStringLiteral("Emil")));
    const auto names = [&p](const char *name) {
        const auto saved = opc::Package::fromBytes(savedBytes(p));
        int count = 0;
        for (const QString &part : saved->namesWithLists())
            count += saved->read(part).contains(name);
        return count;
    };
    tv_stdptr<ICommentAuthor> dora;
    authors->FindById(remark->GetAuthorId(), dora.put());
    zav::RawParts address;
    address.append({ QStringLiteral("cmAuthor"), QStringLiteral("extLst"), QString(), zbase::byteSource("<p:extLst userId=\"S::dora@firm.example\"/>") });
    dynamic_cast<zav::KDTDAtom &>(*dora).setRawParts(address);
    EXPECT_EQ(1, names("Dora"));
    EXPECT_EQ(1, names("dora@"));
    EXPECT_EQ(1, names("Emil"));

    zav::RawParts raw = p->getRecord()->rawParts();
    raw.append({ QStringLiteral("attributes/presentation"), QStringLiteral("removePersonalInfoOnSave"), QString(), zbase::byteSource("1") });
    p->getRecord()->setRawParts(raw);
    EXPECT_EQ(0, names("Dora") + names("dora@") + names("Emil"));
    TestPresentation newer;
    ASSERT_EQ(S_OK, readBytes(newer, newerDeck()));
    newer->getRecord()->setRawParts([&] {
        zav::RawParts wish = newer->getRecord()->rawParts();
        wish.append(*raw.find(QStringLiteral("attributes/presentation"), QStringLiteral("removePersonalInfoOnSave")));
        return wish;
    }());
    const QByteArray people = related(*opc::Package::fromBytes(savedBytes(newer)), "ppt/presentation.xml", "authors");
    EXPECT_TRUE(people.contains("name=\"Author\"") && !people.contains("Ann")) << people.toStdString();

    raw.remove(QStringLiteral("attributes/presentation"), QStringLiteral("removePersonalInfoOnSave"));
    p->getRecord()->setRawParts(raw);
    comments->Remove(remark.get());
    EXPECT_EQ(0, names("Dora")) << "a deleted remark";
}

TEST(DeckWriter, remarksOfNobodyAreTheSameWhoeverWroteThem)
{
    for (const QByteArray &deck : { smallDeck(), newerDeck() }) {
        const auto saved = [&deck](const QStringList &people) {
            TestPresentation p;
            EXPECT_EQ(S_OK, readBytes(p, deck));
            const TransactionLockGuard unrecorded(p.document.get(), true);
            zav::RawParts raw = p->getRecord()->rawParts();
            raw.append({ QStringLiteral("attributes/presentation"), QStringLiteral("removePersonalInfoOnSave"), QString(), zbase::byteSource("1") });
            p->getRecord()->setRawParts(raw);
            tv_stdptr<IComments> comments;
            tv_stdptr<ICommentAuthors> authors;
            p->slides()->item(0)->getComments(comments.put());
            p->getCommentAuthors(authors.put());
            for (const QString &name : people) {
                tv_stdptr<IComment> remark;
                comments->Add(remark.put());
                signComment(remark.get(), authors.get(), name, name.left(1));
            }
            for (int i = 0; i < comments->Count(); ++i) {
                tv_stdptr<IComment> remark;
                comments->Item(i, remark.put());
                remark->SetDate(2024, 1, 1, 1, 1, 1, 1, 1);
            }
            const auto package = opc::Package::fromBytes(savedBytes(p));
            const QByteArray names = related(*package, "ppt/presentation.xml", "authors"), ordinary = related(*package, "ppt/presentation.xml", "commentAuthors");
            return names + ordinary + related(*package, "ppt/slides/slide1.xml", "comments");
        };
        const QByteArray file = saved({ "Dora", "Emil", "Dora" });
        EXPECT_EQ(file.toStdString(), saved({ "Emil", "Emil", "Fay" }).toStdString());
        EXPECT_EQ(1, file.count("\"Author\" initials=")) << file.toStdString();
        EXPECT_FALSE(file.contains("\"{A}\"") || file.contains("\"{1}\"") || file.contains("likes")) << "other copies tell whose they are";
    }
}

TEST(DeckWriter, theFormatDecidesAboutMacros)
{
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, smallDeck()));
    const struct { uint32_t format; const char *type; bool macros; } cases[] = {
        { 0xFFF00001, "presentationml.presentation.main+xml", false },
        { 0xFFF00003, "presentationml.template.main+xml", false },
        { 0xFFF00005, "presentationml.slideshow.main+xml", false },
        { 0xFFF00002, "presentation.macroEnabled.main+xml", true },
        { 0xFFF00004, "template.macroEnabled.main+xml", true },
        { 0xFFF00006, "slideshow.macroEnabled.main+xml", true },
        { 0xFFF00008, "presentationml.presentation.main+xml", false },
        { 0xFFF00009, "presentation.macroEnabled.main+xml", true },
    };
    for (const auto &c : cases) {
        const auto package = opc::Package::fromBytes(savedBytes(p, c.format));
        const opc::Relationship *main = package->relationships({}).first("officeDocument");
        EXPECT_TRUE(package->contentType(main->target).endsWith(QLatin1String(c.type))) << c.type;
        EXPECT_EQ(c.macros, !related(*package, main->target, "vbaProject").isEmpty()) << c.type;
    }
}

TEST(DeckWriter, settingsOfTheDocumentStayWithIt)
{
    TestPresentation old;
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main", "<p:presentation><p:sldSz cx=\"9144000\" cy=\"6858000\"/></p:presentation>",
        { { "viewProps", "ppt/view.xml" }, { "presProps", "ppt/props.xml" } });
    file.add("ppt/props.xml", "presProps",
        "<p:presentationPr><p:showPr loop=\"1\"><p:sldAll/></p:showPr><p:extLst><p:ext uri=\"{pixels}\"/></p:extLst></p:presentationPr>");
    file.add("ppt/view.xml", "viewProps",
        "<p:viewPr lastView='sldView' showComments='0'><p:slideViewPr><p:cSldViewPr snapToGrid = '0'><p:guideLst><p:guide orient=\"horz\" pos=\"1080\"/>"
        "<p:guide pos=\"4320\"/></p:guideLst></p:cSldViewPr></p:slideViewPr>"
        "<p:gridSpacing cx=\"78028800\" cy=\"78028800\"/></p:viewPr>");
    ASSERT_EQ(S_OK, readBytes(old, file.bytes()));
    const auto settings = [](TestPresentation &p) {
        float grid = 0;
        p->getGridDistance(&grid);
        QString text = QString::number(std::lround(grid * EmuPerTwip)) + (p->getDataFlag(DKPresentationData::SnapsToGrid) ? "" : " free")
            + (p->getDataFlag(DKPresentationData::ShowsComments) ? "" : " clean");
        for (const KGuideLine &guide : KVynGuideLines::of(p.document.get())->guides())
            text += QStringLiteral(" %1%2%3").arg(guide.vertical ? 'v' : 'h').arg(guide.position, 0, 'f', 2).arg(guide.color.name())
                + QStringLiteral(" %1").arg(guide.id);
        return text.toStdString();
    };
    EXPECT_EQ(settings(old), "76200 free clean h0.25#a4a3a4 3 v0.75#a4a3a4 4") << "as older programs write them";

    KVynGuideLines *guides = KVynGuideLines::of(old.document.get());
    guides->RemoveGuide(0);
    guides->SetGuideColor(0, Qt::red);
    old->setGridDistance(200);
    old->setDataFlag(DKPresentationData::SnapsToGrid, true);
    old->setDataFlag(DKPresentationData::ShowsComments, true);
    tv_stdptr<IKOMathSettings> equations;
    ASSERT_EQ(S_OK, createMathSettings(old->getDataLayer(), equations.put()));
    equations->SetBreakBin(IKOMathSettings::AfterOperator);
    old->setMathSettings(equations.get());
    const QByteArray bytes = savedBytes(old);
    TestPresentation again, fresh;
    ASSERT_EQ(S_OK, readBytes(again, bytes));
    EXPECT_EQ(settings(again), "127000 v0.75#ff0000 4");
    tv_stdptr<IUnknown> read;
    int rule = 0;
    again->getMathSettings(read.put());
    ASSERT_TRUE(read);
    read.query<IKOMathSettings>()->GetBreakBin(&rule);
    EXPECT_EQ(rule, IKOMathSettings::AfterOperator) << "equations end their lines as before";
    EXPECT_TRUE(related(*opc::Package::fromBytes(bytes), "ppt/presentation.xml", "viewProps").contains("lastView=\"sldView\""));
    EXPECT_TRUE(related(*opc::Package::fromBytes(bytes), "ppt/presentation.xml", "presProps").contains("{pixels}"));

    fresh.addSlide(fresh.addLayout(fresh.addMaster()));
    fresh->setGridDistance(200);
    fresh->setDataFlag(DKPresentationData::SnapsToGrid, false);
    fresh->setDataFlag(DKPresentationData::ShowsComments, false);
    settings(fresh); // looks at the guides
    TestPresentation copy;
    const QByteArray plain = savedBytes(fresh);
    EXPECT_FALSE(related(*opc::Package::fromBytes(plain), {}, "officeDocument").contains("sldGuideLst")) << "nobody made any";
    ASSERT_EQ(S_OK, readBytes(copy, plain));
    EXPECT_EQ(settings(copy).substr(0, 17), "127000 free clean");
}

TEST(DeckWriter, linksInDiagramsFindTheirSlide)
{
    const QString frame = "<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id=\"5\" name=\"Ways\"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>"
                          "<p:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"900\" cy=\"900\"/></p:xfrm><a:graphic><a:graphicData uri=\"urn:ways\">"
                          "<x:ways xmlns:x=\"urn:ways\" r:id=\"rId2\"/></a:graphicData></a:graphic></p:graphicFrame>";
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main",
        "<p:presentation><p:sldMasterIdLst><p:sldMasterId id=\"2147483648\" r:id=\"rId1\"/></p:sldMasterIdLst><p:sldIdLst>"
        "<p:sldId id=\"256\" r:id=\"rId2\"/><p:sldId id=\"257\" r:id=\"rId3\"/><p:sldId id=\"258\" r:id=\"rId4\"/></p:sldIdLst>"
        "<p:sldSz cx=\"9144000\" cy=\"6858000\"/><p:notesSz cx=\"6858000\" cy=\"9144000\"/></p:presentation>",
        { { "slideMaster", "ppt/master.xml" }, { "slide", "ppt/a.xml" }, { "slide", "ppt/b.xml" }, { "slide", "ppt/c.xml" } });
    file.add("ppt/master.xml", "slideMaster", page("sldMaster", {}, "<p:sldLayoutIdLst><p:sldLayoutId id=\"2147483649\" r:id=\"rId1\"/></p:sldLayoutIdLst>"),
        { { "slideLayout", "ppt/layout.xml" } });
    file.add("ppt/layout.xml", "slideLayout", page("sldLayout", {}), { { "slideMaster", "ppt/master.xml" } });
    file.add("ppt/a.xml", "slide", page("sld", frame), { { "slideLayout", "ppt/layout.xml" }, { "diagramData", "ppt/data.xml" } });
    file.addPlain("ppt/data.xml", "<data/>", { { "slide", "ppt/c.xml" } });
    for (const char *part : { "ppt/b.xml", "ppt/c.xml" })
        file.add(part, "slide", page("sld", box(2, {})), { { "slideLayout", "ppt/layout.xml" } });
    const QByteArray deck = file.bytes();
    for (const bool isChanged : { false, true }) {
        TestPresentation p;
        ASSERT_EQ(S_OK, readBytes(p, deck));
        p->slides()->remove(p->slides()->item(1)); // the others move up
        if (isChanged)
            p->slides()->item(0)->getShapeTree()->childAt(0)->setDescription("changed");
        const auto saved = opc::Package::fromBytes(savedBytes(p));
        const QString main = saved->relationships({}).first("officeDocument")->target;
        const std::vector<const opc::Relationship *> slides = saved->relationships(main).all("slide");
        ASSERT_EQ(2u, slides.size());
        const opc::Relationship *data = saved->relationships(slides[0]->target).first("diagramData");
        ASSERT_TRUE(data) << isChanged;
        const opc::Relationship *link = saved->relationships(data->target).first("slide");
        ASSERT_TRUE(link) << isChanged;
        EXPECT_EQ(slides[1]->target, link->target) << isChanged;
        EXPECT_EQ("ppt/slides/slide2.xml", link->target) << "others take the number for its place";
    }
}

// Undoing all left a page of others written anew: its table had been painted meanwhile.
TEST(DeckWriter, tablesThatSomebodyLookedAtStayAsRead)
{
    const QByteArray original = smallDeck("<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id=\"5\" name=\"Plan\"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>"
        "<p:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"635000\" cy=\"635000\"/></p:xfrm><a:graphic>"
        "<a:graphicData uri=\"http://schemas.openxmlformats.org/drawingml/2006/table\"><a:tbl><a:tblGrid><a:gridCol w=\"635000\"/></a:tblGrid>"
        "<a:tr h=\"6350\"><a:tc><a:txBody><a:bodyPr/><a:p/></a:txBody></a:tc></a:tr></a:tbl></a:graphicData></a:graphic></p:graphicFrame>");
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, original));
    auto *table = dynamic_cast<objtable::TableGraphic *>(p->slides()->item(1)->getShapeTree()->childAt(0)->getGraphicData());
    ASSERT_TRUE(table);
    table->setLayout({ 0, int(635000 / EmuPerTwip) });
    constexpr char Part[] = "ppt/slides/slide2.xml";
    EXPECT_EQ(opc::Package::fromBytes(original)->read(Part), opc::Package::fromBytes(savedBytes(p))->read(Part));
}

TEST(DeckWriter, nothingLeadsToWhatWasDeleted)
{
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, smallDeck(box(77, {}))));
    VynShapeTree *tree = p->slides()->item(0)->getShapeTree();
    tree->removeChild(tree->childAt(1));
    p->slides()->remove(p->slides()->item(1));
    const auto package = opc::Package::fromBytes(savedBytes(p));
    const QString main = package->relationships({}).first("officeDocument")->target;
    const QString slide = package->relationships(main).first("slide")->target;
    const QByteArray markup = package->read(slide);
    EXPECT_TRUE(markup.contains("spTgt spid=\"2\"")) << "the other effect stays";
    EXPECT_FALSE(markup.contains("spid=\"3\""));
    EXPECT_FALSE(markup.contains("bldLst"));
    EXPECT_FALSE(markup.contains("hlinkClick"));
    EXPECT_FALSE(package->relationships(slide).first("slide"));
    EXPECT_EQ("other", related(*package, slide, "unheardOf")) << "of a slide that changed, too";
    for (const QString &part : package->namesWithLists())
        EXPECT_FALSE(package->read(part).contains("id=\"77\"")) << "whoever gets the file could read it in " << qPrintable(part);
}

// File managers show the first ones that a package names.
TEST(DeckWriter, nobodyElsesTitleOrPreviewStaysBesideTheOwn)
{
    const char *const kinds[] = { "metadata/core-properties", "metadata/thumbnail" };
    SmallFile::Ways ways { { "officeDocument", "ppt/main.xml" } };
    for (const char *kind : kinds) {
        ways.push_back({ kind, "ppt/odd/thing.bin" });
        ways.push_back({ kind, "ppt/odd/other.bin" });
    }
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, smallDeck(box(2, {}), {}, ways)));
    const auto saved = opc::Package::fromBytes(savedBytes(p));
    for (const char *kind : kinds)
        EXPECT_EQ(1u, saved->relationships({}).all(strrchr(kind, '/') + 1).size()) << kind;
}

TEST(DeckWriter, keepsPropertiesTagsAndPasswords)
{
    TestPresentation p, again;
    ASSERT_EQ(S_OK, readBytes(p, smallDeck()));
    setDocumentProperty(p->documentProperties(BuiltinProperties), PropTitle, KVariant(QStringLiteral("A <title>")));
    const KVariant date = KVariant::fromDate(43000.5);
    setDocumentProperty(p->documentProperties(BuiltinProperties), PropCreated, date);
    IKDocumentProperties *custom = p->documentProperties(CustomProperties);
    const std::pair<const WCHAR *, KVariant> values[] = { { u"text", KVariant(QStringLiteral("x & y")) },
        { u"number", KVariant(-5) }, { u"real", KVariant(0.1) }, { u"truth", KVariant(true) }, { u"date", date } };
    for (const auto &[name, value] : values)
        custom->Add(name, value);
    tv_stdptr<IKTags> tags;
    p->slides()->item(1)->getTags(tags.put(), true);
    tags->setValue("KEY", "\"value\"");
    p->designs()->masterItem(0)->getTags(tags.put(), true);
    tags->setValue("OWNER", "Ann");
    p->slides()->item(1)->setHidden(true);
    const auto passwords = passwordsOf(p.document.get());
    passwords->setModifyPassword("écrire");
    ASSERT_EQ(S_OK, readBytes(again, savedBytes(p)));

    EXPECT_EQ("A <title>", documentProperty(again->documentProperties(BuiltinProperties), PropTitle).toQString());
    EXPECT_EQ(date.date, documentProperty(again->documentProperties(BuiltinProperties), PropCreated).date);
    for (const auto &[name, value] : values) {
        KVariant found;
        IKDocumentProperties *properties = again->documentProperties(CustomProperties);
        properties->GetValue(properties->Find(name), &found);
        EXPECT_EQ(value.vt, found.vt) << toQString(name).toStdString();
        EXPECT_EQ(value.toQString(), found.toQString()) << toQString(name).toStdString();
    }
    tags = nullptr;
    ASSERT_EQ(S_OK, again->slides()->item(1)->getTags(tags.put(), false));
    EXPECT_EQ("\"value\"", tags->value("KEY"));
    ASSERT_EQ(S_OK, again->designs()->masterItem(0)->getTags(tags.put(), false));
    EXPECT_EQ("Ann", tags->value("OWNER"));
    EXPECT_FALSE(again->slides()->item(0)->isHidden());
    EXPECT_TRUE(again->slides()->item(1)->isHidden());
    EXPECT_TRUE(passwordsOf(again.document.get())->isModifyPassword("écrire"));
    EXPECT_FALSE(passwordsOf(again.document.get())->isModifyPassword("lire"));

    passwords->setOpenPassword("secret");
    struct Answer : zbase::KFakeUnknown<IKFilterEventNotify> {
        HRESULT onEvent(uint32_t event, ZVALUE attempt, VARIANT *value) override
        {
            if (event != OpenPassword || attempt)
                return E_FAIL;
            VariantClear(value); // it holds the hint
            value->vt = VT_BSTR;
            value->bstrVal = bstrFrom("secret");
            return S_OK;
        }
    } answer;
    for (const uint32_t format : { 0xFFF00001, 0xFFF00010 }) { // packed, and as text
        TestPresentation locked, opened;
        const QByteArray bytes = savedBytes(p, format);
        EXPECT_EQ(IoPasswordNeeded, readBytes(locked, bytes));
        EXPECT_EQ(S_OK, readBytes(opened, bytes, &answer)) << format;
    }
}

TEST(DeckWriter, copiedObjectsKeepTheirPicturesUnderIdsOfTheirOwn)
{
    constexpr char object[] = "<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id=\"2\" name=\"\"/><p:cNvGraphicFramePr/><p:nvPr/>"
        "</p:nvGraphicFramePr><p:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"99\" cy=\"99\"/></p:xfrm><a:graphic><a:graphicData "
        "uri=\"http://schemas.openxmlformats.org/presentationml/2006/ole\"><p:oleObj progId=\"X\" r:id=\"rId1\"><p:embed/><p:pic>"
        "<p:nvPicPr><p:cNvPr id=\"%1\" name=\"\"/><p:cNvPicPr/><p:nvPr/></p:nvPicPr><p:spPr/></p:pic></p:oleObj></a:graphicData></a:graphic>"
        "</p:graphicFrame>";
    for (const int pictureId : { 0, 2, 3 }) { // 3 is what the first copy gets
        SmallFile file;
        file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
        file.add("ppt/main.xml", "presentation.main",
            "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>", { { "slide", "ppt/slides/slide1.xml" } });
        file.add("ppt/slides/slide1.xml", "slide", page("sld", QString::fromLatin1(object).arg(pictureId).toLatin1()), { { "oleObject", "ppt/o.bin" } });
        file.addPlain("ppt/o.bin", "object");
        TestPresentation p;
        ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
        ISlide *slide = p->slides()->item(0);
        ASSERT_EQ(1, slide->getShapeTree()->childCount());
        for (int copies = 0; copies < 2; ++copies)
            ASSERT_TRUE(copyShapeTo(slide, slide->getShapeTree()->childAt(copies)));

        const auto saved = opc::Package::fromBytes(savedBytes(p));
        xml::Reader reader(saved->read("ppt/slides/slide1.xml"));
        ASSERT_TRUE(reader.readRoot());
        const auto ids = reader.valuesOf(xml::nameCode("cNvPr"), xml::nameCode("id"));
        EXPECT_EQ(7u, ids.size()) << "the page, three objects and their pictures";
        EXPECT_EQ(ids.size(), std::set<std::string_view>(ids.begin(), ids.end()).size()) << pictureId;

        TestPresentation again;
        {
            const TransactionLockGuard unrecorded(p.document.get(), true);
            slide->getShapeTree()->childAt(0)->setFill(drawing::Fill(drawing::Color::fromQColor(Qt::red)));
        }
        ASSERT_EQ(S_OK, readBytes(again, savedBytes(p)));
        EXPECT_EQ(drawing::FillSolid, again->slides()->item(0)->getShapeTree()->childAt(0)->fill().type());
    }
}

// Alternatives within an object's own took the end of the slide with them once it was moved.
TEST(DeckWriter, movedObjectsLeaveTheirSlideWholeHoweverTheyAreTold)
{
    constexpr char object[] = "<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id=\"2\" name=\"\"/><p:cNvGraphicFramePr/><p:nvPr/>"
        "</p:nvGraphicFramePr><p:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"999999\" cy=\"999999\"/></p:xfrm><a:graphic><a:graphicData "
        "uri=\"http://schemas.openxmlformats.org/presentationml/2006/ole\"><mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\">"
        "<mc:Choice xmlns:v=\"urn:v\" Requires=\"v\"><p:oleObj spid=\"_x1\" r:id=\"rId1\"><p:embed/></p:oleObj></mc:Choice>"
        "<mc:Fallback><p:oleObj progId=\"X\" r:id=\"rId1\"><p:embed/>%1</p:oleObj></mc:Fallback></mc:AlternateContent></a:graphicData></a:graphic></p:graphicFrame>";
    const QString picture = "<p:pic><p:nvPicPr><p:cNvPr id=\"0\" name=\"\"/><p:cNvPicPr/><p:nvPr/></p:nvPicPr><p:spPr/></p:pic>";
    const struct { const char *form; bool staysObject; } cases[] = { { "%1", true },
        { "<mc:AlternateContent><mc:Choice xmlns:w=\"urn:w\" Requires=\"w\"><p:x/></mc:Choice><mc:Fallback>%1</mc:Fallback></mc:AlternateContent>", true },
        { "%1%1", false }, { "<q:pic xmlns:q=\"http://schemas.openxmlformats.org/presentationml/2006/main\" xmlns:p=\"urn:p\"><q:spPr/></q:pic>", false } };
    for (const auto &each : cases) {
        SmallFile file;
        file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
        file.add("ppt/main.xml", "presentation.main",
            "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>", { { "slide", "ppt/slides/slide1.xml" } });
        const QString told = QString(object).arg(QString(each.form).arg(picture));
        file.add("ppt/slides/slide1.xml", "slide", page("sld", told + box(3, {})), { { "oleObject", "ppt/o.bin" } });
        file.addPlain("ppt/o.bin", "object");
        TestPresentation p, again;
        ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
        {
            const TransactionLockGuard unrecorded(p.document.get(), true);
            p->slides()->item(0)->getShapeTree()->childAt(0)->setOffset({ 123456, 0 });
        }
        const QByteArray saved = savedBytes(p);
        EXPECT_TRUE(xml::isReadable(opc::Package::fromBytes(saved)->read("ppt/slides/slide1.xml"))) << each.form;
        ASSERT_EQ(S_OK, readBytes(again, saved));
        VynShapeTree *shapes = again->slides()->item(0)->getShapeTree();
        ASSERT_EQ(2, shapes->childCount()) << each.form;
        EXPECT_EQ(QPointF(123456, 0), shapes->childAt(0)->offset()) << each.form;
        EXPECT_EQ(each.staysObject, shapes->childAt(0)->isForeignFrame()) << each.form;
    }
}

TEST(DeckWriter, oldDrawingsShowNothingThatMovedOrWent)
{
    constexpr char object[] = "<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id=\"2\" name=\"\"/><p:cNvGraphicFramePr/><p:nvPr/>"
        "</p:nvGraphicFramePr><p:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"999999\" cy=\"999999\"/></p:xfrm><a:graphic><a:graphicData "
        "uri=\"http://schemas.openxmlformats.org/presentationml/2006/ole\"><p:oleObj spid=\"_x1\" progId=\"X\" r:id=\"rId1\"><p:embed/></p:oleObj>"
        "</a:graphicData></a:graphic></p:graphicFrame>";
    QByteArray png;
    QBuffer buffer(&png);
    QImage(1, 1, QImage::Format_RGB32).save(&buffer, "png");
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main",
        "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>", { { "slide", "ppt/slides/slide1.xml" } });
    file.add("ppt/slides/slide1.xml", "slide", page("sld", object), { { "oleObject", "ppt/o.bin" }, { "vmlDrawing", "ppt/old.vml" } });
    file.addPlain("ppt/o.bin", "object");
    file.add("ppt/old.vml", "vml", "<xml xmlns:v=\"v\" xmlns:o=\"o\"><v:shape id=\"_x1\"><v:imagedata o:relid=\"rId1\"/></v:shape></xml>", { { "image", "ppt/i.png" } });
    file.addPlain("ppt/i.png", png);
    for (const bool isMoved : { true, false }) {
        TestPresentation p;
        ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
        {
            const TransactionLockGuard unrecorded(p.document.get(), true);
            drawing::AbstractShape *shape = p->slides()->item(0)->getShapeTree()->childAt(0);
            ASSERT_TRUE(shape->picture().blip().blipAtom());
            isMoved ? shape->setOffset({ 123456, 0 }) : shape->getParent()->removeChild(shape);
        }
        const auto saved = opc::Package::fromBytes(savedBytes(p));
        EXPECT_FALSE(saved->relationships("ppt/slides/slide1.xml").first("vmlDrawing"));
        EXPECT_EQ(isMoved ? 2 : 0, saved->read("ppt/slides/slide1.xml").count("<a:off x=\"123456\"")) << "the frame and its picture";
    }
}

// Whoever unpacked the file found the picture of the table that people had deleted.
TEST(DeckWriter, oldDrawingsKeepOnlyTheShapesOfObjectsThatAreLeft)
{
    const auto object = [](const QString &name) {
        return "<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id=\"" + name + "\" name=\"\"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr><p:xfrm><a:off x=\"0\" y=\"0\"/>"
            "<a:ext cx=\"9\" cy=\"9\"/></p:xfrm><a:graphic><a:graphicData uri=\"urn:any\"><p:control spid=\"" + name + "\"/></a:graphicData></a:graphic></p:graphicFrame>";
    };
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main",
        "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>", { { "slide", "ppt/slides/slide1.xml" } });
    file.add("ppt/slides/slide1.xml", "slide", page("sld", object("1026") + object("1027")), { { "vmlDrawing", "ppt/old.vml" } });
    file.add("ppt/old.vml", "vml", "<xml xmlns:v=\"v\" xmlns:o=\"o\"><v:shapetype id=\"t\"/><v:shape id=\"_x0000_s1026\"><v:imagedata o:relid=\"rId1\"/></v:shape>"
        "<v:shape id=\"Plan\" o:spid=\"_x0000_s1027\"><v:imagedata o:relid=\"rId2\"/></v:shape></xml>", { { "image", "ppt/gone.png" }, { "image", "ppt/left.png" } });
    file.addPlain("ppt/gone.png", "gone");
    file.addPlain("ppt/left.png", "left");
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    {
        const TransactionLockGuard unrecorded(p.document.get(), true);
        VynShapeTree *tree = p->slides()->item(0)->getShapeTree();
        ASSERT_EQ(2, tree->childCount());
        tree->removeChild(tree->childAt(0));
    }
    const auto saved = opc::Package::fromBytes(savedBytes(p));
    const opc::Relationship *way = saved->relationships("ppt/slides/slide1.xml").first("vmlDrawing");
    ASSERT_TRUE(way);
    const QByteArray drawing = saved->read(way->target);
    EXPECT_TRUE(drawing.contains("<v:shapetype id=\"t\"/><v:shape id=\"Plan\"") && drawing.endsWith("</v:shape></xml>")) << drawing.constData();
    ASSERT_EQ(1u, saved->relationships(way->target).all("image").size());
    EXPECT_EQ("left", saved->read(saved->relationships(way->target).first("image")->target));
}

// Others refused the slide, or went on by themselves where people had switched that off.
TEST(DeckWriter, animationsSayWhatOthersTakeAndBringNoTransitionBack)
{
    const QString timing = "<p:timing><p:tnLst><p:par><p:cTn id=\"1\" dur=\"soon\" nodeType=\"tmRoot\" restart='odd'><p:childTnLst><p:seq nextAc=\"seek\"><p:cTn id=\"2\" dur=\"indefinite\" "
                           "nodeType=\"mainSeq\"/></p:seq></p:childTnLst></p:cTn></p:par></p:tnLst></p:timing>";
    const QString both = "<mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\"><mc:Fallback><p:transition advTm=\"3000\"/>" + timing
        + "</mc:Fallback></mc:AlternateContent>";
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>", { { "slide", "ppt/slides/slide1.xml" } });
    file.add("ppt/slides/slide1.xml", "slide", page("sld", box(2, {}), both));
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    const TransactionLockGuard unrecorded(p.document.get(), true);
    p->slides()->item(0)->getShapeTree()->childAt(0)->setOffset({ 700, 800 });
    const QByteArray slide = opc::Package::fromBytes(savedBytes(p))->read(QStringLiteral("ppt/slides/slide1.xml"));
    EXPECT_EQ(1, slide.count("advTm")) << slide.constData();
    EXPECT_TRUE(slide.contains("<p:cTn id=\"1\" nodeType=\"tmRoot\">") && slide.contains("nextAc=\"seek\"><p:cTn id=\"2\" dur=\"indefinite\"")) << slide.constData();
}

// The menu led to whichever slide had got the number of the deleted one.
TEST(DeckWriter, zoomsLeadWhereAClickDoesOrBecomePictures)
{
    const QString zoom = "<mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\"><mc:Choice xmlns:z=\"urn:z\" Requires=\"z\">"
                         "<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id=\"20\" name=\"b\"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr><p:xfrm><a:off x=\"5\" y=\"10\"/>"
                         "<a:ext cx=\"900\" cy=\"800\"/></p:xfrm><a:graphic><a:graphicData uri=\"urn:z\"><z:sldZm><z:sldZmObj sldId=\"300\" cId=\"1\"/></z:sldZm></a:graphicData></a:graphic>"
                         "</p:graphicFrame></mc:Choice><mc:Fallback>" + boxOf("seen", 5).replace("name=\"b\"/>", "name=\"b\"><a:hlinkClick r:id=\"rId1\" action=\"ppaction://hlinksldjump\"/></p:cNvPr>")
        + "</mc:Fallback></mc:AlternateContent>";
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/><p:sldId id=\"257\" r:id=\"rId2\"/></p:sldIdLst></p:presentation>",
        { { "slide", "ppt/slides/slide1.xml" }, { "slide", "ppt/slides/slide2.xml" } });
    file.add("ppt/slides/slide1.xml", "slide", page("sld", zoom), { { "slide", "ppt/slides/slide2.xml" } });
    file.add("ppt/slides/slide2.xml", "slide", page("sld", boxOf("Offer", 5)));
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    const TransactionLockGuard unrecorded(p.document.get(), true);
    const auto saved = [&p] { return opc::Package::fromBytes(savedBytes(p))->read(QStringLiteral("ppt/slides/slide1.xml")); };
    p->slides()->item(0)->getShapeTree()->childAt(0)->setOffset({ 700, 800 });
    EXPECT_TRUE(saved().contains("sldId=\"257\"")) << saved().constData();
    tv_stdptr<IStream> stream;
    createStreamOnBytes({}, stream.put());
    ASSERT_EQ(S_OK, exportShapes(stream.get(), { p->slides()->item(0)->getShapeTree()->childAt(0) }));
    ShapePointers added;
    ASSERT_EQ(S_OK, importShapes(stream.get(), p->slides()->item(0)->getShapeTree(), &added));
    EXPECT_EQ(2, saved().count("sldId=\"257\"")) << "the copy leads there, too" << saved().constData();
    ASSERT_EQ(S_OK, p->slides()->remove(p->slides()->item(1)));
    EXPECT_FALSE(saved().contains("sldZmObj")) << saved().constData();
    EXPECT_TRUE(saved().contains("seen"));
}

TEST(DeckWriter, everyKindOfLinkKeepsItsColor)
{
    for (const char *action : { "hlinksldjump", "hlinkshowjump?jump=nextslide", "customshow?id=0" }) {
        SmallFile file;
        file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
        file.add("main.xml", "presentation.main",
            "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst>"
            "<p:custShowLst><p:custShow name=\"Crew\" id=\"0\"><p:sldLst><p:sld r:id=\"rId1\"/></p:sldLst></p:custShow></p:custShowLst></p:presentation>",
            { { "slide", "slide.xml" } });
        file.add("slide.xml", "slide", page("sld", box(2, {}, QStringLiteral("<a:hlinkClick r:id=\"rId1\" action=\"ppaction://%1\"/>").arg(QLatin1String(action)))),
            { { "slide", "slide.xml" } });
        TestPresentation p, reopened;
        const auto linkIn = [](TestPresentation &presentation) {
            tv_stdptr<IKHyperlinkMgr> links;
            tv_stdptr<IKHyperlink> link;
            presentation->hyperlinkManager(links.put());
            links->GetItem(0, link.put());
            return link;
        };
        ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
        ASSERT_TRUE(linkIn(p)) << action;
        linkIn(p)->SetHlinkColor(zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(drawing::Color::fromRgb(0x112233)))).get());
        RandomEdits::forgetOrigins(p.document.get());
        ASSERT_EQ(S_OK, readBytes(reopened, savedBytes(p)));
        const drawing::DlFill *color = linkIn(reopened) ? linkIn(reopened)->GetHlinkColor() : nullptr;
        EXPECT_TRUE(color && color->inner().color().toRgb() == QColor(0x11, 0x22, 0x33)) << action;
    }
}

TEST(DeckWriter, buttonsStartTheirShowWhateverNumbersShowsGet)
{
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    file.add("main.xml", "presentation.main", "<p:presentation><p:sldMasterIdLst><p:sldMasterId id=\"2147483648\" r:id=\"rId2\"/></p:sldMasterIdLst><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst>"
        "<p:custShowLst><p:custShow name=\"Public\" id=\"1\"/><p:custShow name=\"Offer\" id=\"2\"/><p:custShow name=\"Salaries\" id=\"5\"/></p:custShowLst></p:presentation>",
        { { "slide", "slide.xml" }, { "slideMaster", "master.xml" } });
    file.add("slide.xml", "slide", page("sld", box(2, {}, "<a:hlinkClick r:id=\"\" action=\"ppaction://customshow?id=2\"/>")));
    file.add("master.xml", "slideMaster", page("sldMaster", box(3, {}, "<a:hlinkClick r:id=\"\" action=\"ppaction://customshow?id=2\"/>")));
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    const auto saved = opc::Package::fromBytes(savedBytes(p));
    const QString main = saved->relationships({}).first("officeDocument")->target;
    EXPECT_TRUE(saved->read(main).contains("name=\"Offer\" id=\"1\""));
    for (const char *page : { "slide", "slideMaster" })
        EXPECT_TRUE(saved->read(saved->relationships(main).first(page)->target).contains("customshow?id=1")) << page;
}

TEST(DeckWriter, linksAndProgramsKeepTheSpellingOfTheirFile)
{
    const struct {
        const char *action, *target, *run;
    } cases[] = {
        { "program", "file:////Applications/Calculator.app", "//Applications/Calculator.app" },
        { "program", "file:///C:\\Program%20Files\\tool.exe", "C:\\Program Files\\tool.exe" },
        { "program", "file:///\\\\Server\\Share\\Tool.exe", "\\\\Server\\Share\\Tool.exe" },
        { "program", "My%20tool.exe", "My tool.exe" },
        { "hlinkfile", "file:////Server/Share/List.xlsx#Sheet1!A1", "" },
        { "hlinkfile", "file://localhost/home/ann/Caf%C3%A9.docx", "" },
    };
    for (const auto &c : cases) {
        SmallFile file;
        file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
        file.add("main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>", { { "slide", "slide.xml" } });
        const QString click = QStringLiteral("<a:hlinkClick r:id=\"rId1\" action=\"ppaction://%1\"/>").arg(QLatin1String(c.action));
        file.add("slide.xml", "slide", page("sld", box(2, {}, click)), { { "hyperlink", QString::fromUtf8(c.target) } });
        TestPresentation p;
        ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
        const auto savedTarget = [&p] {
            RandomEdits::forgetOrigins(p.document.get());
            const auto saved = opc::Package::fromBytes(savedBytes(p));
            const opc::Relationship *way = saved->relationships("ppt/slides/slide1.xml").first("hyperlink");
            return way ? way->target.toStdString() : std::string();
        };
        EXPECT_EQ(c.target, savedTarget());
        tv_stdptr<IKActionSettingsImpl> actions;
        tv_stdptr<IKActionSettingImpl> onClick;
        const auto data = zbase::queryInterface<IKPresClientData>(p->slides()->item(0)->getShapeTree()->childAt(0)->GetClientData());
        ASSERT_TRUE(data && SUCCEEDED(data->getActionSettings(actions.put())) && SUCCEEDED(actions->GetItem(IKActionSettingsImpl::MouseClick, onClick.put())));
        if (!*c.run)
            continue;
        EXPECT_EQ(c.run, toQString(onClick->GetRun()));
        onClick->SetRun(u"D:\\My tools\\new.exe");
        EXPECT_EQ("file:///D:\\My%20tools\\new.exe", savedTarget());
        // A link to the same file starts nothing.
        constexpr int Hyperlink = 7;
        tv_stdptr<IKHyperlinkMgr> links;
        tv_stdptr<IKHyperlink> link;
        p->hyperlinkManager(links.put());
        ASSERT_EQ(S_OK, links->Create(link.put()));
        link->SetAddress(wstr(QString(c.run)));
        onClick->SetAction(Hyperlink);
        onClick->SetHyperlink(link.get());
        RandomEdits::forgetOrigins(p.document.get());
        EXPECT_FALSE(opc::Package::fromBytes(savedBytes(p))->read("ppt/slides/slide1.xml").contains("ppaction://program"));
    }
}

TEST(DeckWriter, numbersInTextsAreThatOfTheirSlide)
{
    for (const bool isPlain : { false, true }) { // some programs write names without a prefix
        const auto field = [isPlain](const char *type) {
            const QString usual = QStringLiteral("<a:fld id=\"{B6F15528-21DE-4FAA-801E-634DDDAF4B2B}\" type=\"%1\"><a:t>2</a:t></a:fld>").arg(QLatin1String(type));
            return isPlain ? QString(usual).remove("a:").replace("<fld", "<fld xmlns=\"http://schemas.openxmlformats.org/drawingml/2006/main\"") : usual;
        };
        SmallFile file;
        file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
        file.add("main.xml", "presentation.main", "<p:presentation><p:sldMasterIdLst><p:sldMasterId id=\"2147483648\" r:id=\"rId1\"/></p:sldMasterIdLst><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId2\"/></p:sldIdLst></p:presentation>",
            { { "slideMaster", "master.xml" }, { "slide", "slide.xml" } });
        const QString date = box(2, "<p:ph type=\"dt\"/>"), number = box(3, "<p:ph type=\"sldNum\"/>").replace("<a:r><a:t>text 3</a:t></a:r>", field("slidenum"));
        const QString count = box(5, "<p:ph type=\"ftr\"/>").replace("<a:r><a:t>text 5</a:t></a:r>", field("slidecount"));
        file.add("slide.xml", "slide", page("sld", date + box(4, {}).replace("name=\"4\"", "name=\"slidenum\"") + number + count), { { "slideLayout", "layout.xml" } });
        file.add("layout.xml", "slideLayout", page("sldLayout", QString(date).replace("<a:r><a:t>text 2</a:t></a:r>", field("datetime1")) + count), { { "slideMaster", "master.xml" } });
        file.add("master.xml", "slideMaster", page("sldMaster", {}, "<p:sldLayoutIdLst><p:sldLayoutId id=\"2147483649\" r:id=\"rId1\"/></p:sldLayoutIdLst>"), { { "slideLayout", "layout.xml" } });
        TestPresentation p;
        ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
        for (const bool hasChanged : { false, true }) {
            if (hasChanged)
                RandomEdits::forgetOrigins(p.document.get());
            const auto saved = opc::Package::fromBytes(savedBytes(p));
            const opc::Relationship *slide = saved->relationships(saved->relationships({}).first("officeDocument")->target).first("slide");
            EXPECT_EQ(2, saved->read(slide->target).count("t>1</")) << hasChanged << isPlain;
            EXPECT_TRUE(saved->read(slide->target).contains("<a:t>text 4</a:t>")) << "people's words in a box of that name";
        }
    }
}

TEST(DeckWriter, samplesSurviveSavingAndEditing)
{
    unsigned seed = 0;
    for (const QString &path : sampleDecks()) {
        TestPresentation p, again;
        ASSERT_EQ(S_OK, readFile(p, path));
        RandomEdits::forgetOrigins(p.document.get()); // all through the codec
        const QByteArray saved = savedBytes(p);
        ASSERT_EQ(S_OK, readBytes(again, saved)) << path.toStdString();
        RandomEdits::forgetOrigins(again.document.get());
        EXPECT_EQ("", difference(saved, savedBytes(again))) << path.toStdString();

        RandomEdits edits(p.document.get(), p.tool.get(), ++seed);
        EXPECT_EQ("", edits.run(10)) << path.toStdString();
        EXPECT_FALSE(savedBytes(p).isNull()) << path.toStdString();
        EXPECT_EQ("", edits.undoAll()) << path.toStdString();
        EXPECT_EQ("", difference(saved, savedBytes(p))) << path.toStdString() << ", after edits with seed " << seed;
    }
}

TEST(DeckWriter, coloursThatOnlyOtherProgramsFollowStay)
{
    const QByteArray defaults = "<a:defRPr><a:solidFill><a:srgbClr val=\"FFFFFF\"/></a:solidFill></a:defRPr>";
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>",
        { { "slide", "ppt/slides/slide1.xml" } });
    file.add("ppt/slides/slide1.xml", "slide",
        page("sld", "<p:sp><p:nvSpPr><p:cNvPr id=\"2\" name=\"\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr/><p:txBody><a:bodyPr/><a:p><a:pPr>"
                + QString(defaults) + "</a:pPr><a:r><a:t>white</a:t></a:r></a:p></p:txBody></p:sp>"));
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    {
        const TransactionLockGuard unrecorded(p.document.get(), true);
        p->slides()->item(0)->getShapeTree()->childAt(0)->setOffset({ 700, 800 });
    }
    const QByteArray saved = opc::Package::fromBytes(savedBytes(p))->read("ppt/slides/slide1.xml");
    EXPECT_TRUE(saved.contains("x=\"700\"") && saved.contains(defaults)) << saved.toStdString();
}

TEST(DeckWriter, othersSeeThatASlideHasItsOwnColours)
{
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>",
        { { "slide", "ppt/slides/slide1.xml" } });
    file.add("ppt/slides/slide1.xml", "slide", page("sld", ""));
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    {
        const TransactionLockGuard unrecorded(p.document.get(), true);
        ISlide *slide = p->slides()->item(0);
        drawing::ThemeColorScheme night(*slide->getThemeAgent()->colorScheme());
        night.setColor(drawing::Color::Accent1, drawing::Color::fromRgb(0x123456));
        ASSERT_EQ(S_OK, setThemeParts(slide, { &night }));
    }
    const QByteArray saved = savedBytes(p);
    const auto package = opc::Package::fromBytes(saved);
    EXPECT_TRUE(package->read("ppt/slides/slide1.xml").contains("<a:overrideClrMapping "));
    // Some know only the themes of masters.
    QString part = QStringLiteral("ppt/slides/slide1.xml");
    for (const char *next : { "slideLayout", "slideMaster", "theme" }) {
        const opc::Relationship *way = package->relationships(part).first(next);
        ASSERT_TRUE(way) << next;
        part = way->target;
    }
    EXPECT_TRUE(package->read(part).contains("123456"));
    TestPresentation again;
    ASSERT_EQ(S_OK, readBytes(again, saved));
    EXPECT_FALSE(again->designs()->masterItem(1)) << "for us it is no other design";
    EXPECT_EQ(again->designs()->masterItem(0), again->slides()->item(0)->getFollowedSlide()->getFollowedSlide());
    ISlide *slide = again->slides()->item(0);
    EXPECT_TRUE(slide->getThemeOverride());
    EXPECT_FALSE(slide->getSchemeColorMapping()) << "it still follows its master into the dark";
}

TEST(DeckWriter, picturesOfDesignsAreNamedAsTheyAreNow)
{
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    file.add("main.xml", "presentation.main", "<p:presentation><p:sldMasterIdLst><p:sldMasterId id=\"2147483648\" r:id=\"rId1\"/></p:sldMasterIdLst></p:presentation>",
        { { "slideMaster", "master.xml" } });
    file.add("master.xml", "slideMaster", page("sldMaster", ""), { { "theme", "theme.xml" } });
    file.add("theme.xml", "theme", "<a:theme><a:themeElements><a:fmtScheme><a:bgFillStyleLst><a:blipFill><a:blip r:link=\"rId1\"/></a:blipFill></a:bgFillStyleLst>"
                                   "</a:fmtScheme></a:themeElements></a:theme>", { { "image", "file:///plan.png" } });
    TestPresentation presentation;
    ASSERT_EQ(S_OK, readBytes(presentation, file.bytes()));
    tv_stdptr<IKDrawingDataMgr> data;
    presentation->getDrawingDataManager(data.put());
    const auto pictures = drawing::linkedPictures(data->pictureStore());
    ASSERT_EQ(1u, pictures.size());
    pictures.front()->setFileName(QStringLiteral("moved.png"));
    const auto saved = opc::Package::fromBytes(savedBytes(presentation));
    ASSERT_TRUE(saved);
    QString target;
    for (const QString &part : saved->partNames()) {
        for (const opc::Relationship &way : saved->relationships(part))
            target += way.external ? way.target : QString();
    }
    EXPECT_EQ("moved.png", target.toStdString());
}

TEST(DeckReader, showsNoFileThatNobodyWouldTakeForALinkedPicture)
{
    for (const char *type : { "image", "hyperlink", "other" }) {
        const QByteArray deck = smallDeck("<p:pic><p:nvPicPr><p:cNvPr id=\"2\" name=\"\"/><p:cNvPicPr/><p:nvPr/></p:nvPicPr><p:blipFill><a:blip r:link=\"rId2\"/></p:blipFill>"
                                          "<p:spPr/></p:pic>", { { type, "file:///plan.png" } });
        TestPresentation presentation;
        ASSERT_EQ(S_OK, readBytes(presentation, deck));
        tv_stdptr<IKDrawingDataMgr> data;
        presentation->getDrawingDataManager(data.put());
        EXPECT_EQ(!qstrcmp(type, "image"), !drawing::linkedPictures(data->pictureStore()).empty()) << type;
    }
}

// A saved copy of a stranger's chart went on naming its picture as the file did, and showed another one of that name.
TEST(DeckWriter, linksBelowAChartAreWrittenAsTheyAreNow)
{
    const QByteArray deck = smallDeck("<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id=\"2\" name=\"\"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>"
                                      "<p:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"900\" cy=\"900\"/></p:xfrm><a:graphic><a:graphicData uri=\"urn:ways\">"
                                      "<x:ways xmlns:x=\"urn:ways\" r:id=\"rId2\"/></a:graphicData></a:graphic></p:graphicFrame>",
        { { "chart", "ppt/odd/linking.bin" } });
    TestPresentation presentation;
    ASSERT_EQ(S_OK, readBytes(presentation, deck));
    drawing::AbstractShape *frame = presentation->slides()->item(1)->getShapeTree()->childAt(0);
    zav::RawParts moved;
    for (zav::RawParts::Part part : frame->rawParts().parts()) {
        if (part.bytes->read() == "file:///plan.png")
            part.bytes = zbase::byteSource("file:///moved.png");
        moved.append(part);
    }
    frame->setRawParts(moved);
    const auto saved = opc::Package::fromBytes(savedBytes(presentation));
    QString target;
    for (const QString &part : saved->partNames()) {
        for (const opc::Relationship &way : saved->relationships(part))
            target += way.external && opc::Relationships::isType(way, "image") ? way.target : QString();
    }
    EXPECT_EQ("file:///moved.png", target.toStdString());
}

TEST(DeckWriter, whatPartsOfAThemeKeepStaysWithThem)
{
    const auto extension = [](const char *name) { return QStringLiteral("<a:extLst><a:ext uri=\"%1\"/></a:extLst>").arg(QLatin1String(name)); };
    const auto shape = [&](const char *name) {
        return QStringLiteral("<a:%1><a:spPr>%2</a:spPr><a:bodyPr/><a:lstStyle/></a:%1>").arg(QLatin1String(name), extension(name));
    };
    const auto line = [&](const char *name) { return QStringLiteral("<a:ln w=\"9525\">%1</a:ln>").arg(extension(name)); };
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    file.add("main.xml", "presentation.main", "<p:presentation><p:sldMasterIdLst><p:sldMasterId r:id=\"rId1\"/></p:sldMasterIdLst></p:presentation>",
        { { "slideMaster", "master.xml" } });
    file.add("master.xml", "slideMaster", page("sldMaster", ""), { { "theme", "theme.xml" } });
    file.add("theme.xml", "theme", "<a:theme><a:themeElements><a:fmtScheme><a:lnStyleLst>" + line("thin") + line("thick")
            + "</a:lnStyleLst></a:fmtScheme></a:themeElements><a:objectDefaults>" + shape("spDef").replace("<a:ext ", "<a:ext uri=\"spDef\"/><a:ext ")
            + shape("lnDef") + "</a:objectDefaults></a:theme>");
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    {
        const TransactionLockGuard unrecorded(p.document.get(), true);
        IMaster *master = p->designs()->masterItem(0);
        drawing::ThemeColorScheme night;
        night.setColor(drawing::Color::Accent1, drawing::Color::fromRgb(0x123456));
        ASSERT_EQ(S_OK, setThemeParts(master, { &night }));
    }
    const auto package = opc::Package::fromBytes(savedBytes(p));
    const QString master = package->relationships(QStringLiteral("ppt/presentation.xml")).first("slideMaster")->target;
    const QByteArray theme = related(*package, master, "theme");
    EXPECT_TRUE(theme.contains("123456"));
    QByteArrayList found;
    for (int at = theme.indexOf("uri="); at >= 0; at = theme.indexOf("uri=", at + 1))
        found.append(theme.mid(at).split('"').value(1));
    EXPECT_EQ((QByteArrayList { "thin", "thick", "spDef", "lnDef" }), found) << theme.toStdString();
}

TEST(DeckWriter, othersHideWhatIsHidden)
{
    const struct {
        const char *kind, *names, *place, *lost; ///< lost: what makes them show it
        bool isHidden;
    } cases[] = { { "sp", "Sp", "<p:ph type=\"title\"/>", "<p:ph", true }, { "sp", "Sp", "<p:ph type=\"title\"/>", "<p:ph", false },
        { "cxnSp", "CxnSp", "", "<p:cxnSp>", true }, { "cxnSp", "CxnSp", "", "<p:cxnSp>", false },
        { "pic", "Pic", "", "<p:pic>", true }, { "sp", "Sp", "", "", true } };
    for (const auto &c : cases) {
        SmallFile file;
        file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
        file.add("ppt/main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>",
            { { "slide", "ppt/slides/slide1.xml" } });
        file.add("ppt/slides/slide1.xml", "slide", page("sld",
            QStringLiteral("<p:%1><p:nv%2Pr><p:cNvPr id=\"2\" name=\"\" hidden=\"%3\"/><p:cNv%2Pr/><p:nvPr>%4</p:nvPr></p:nv%2Pr>%5<p:spPr/></p:%1>")
                .arg(QLatin1String(c.kind), QLatin1String(c.names)).arg(c.isHidden).arg(QLatin1String(c.place), QLatin1String(*c.names == 'P' ? "<p:blipFill/>" : ""))));
        TestPresentation p, again;
        ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
        {
            const TransactionLockGuard unrecorded(p.document.get(), true);
            p->slides()->item(0)->getShapeTree()->childAt(0)->setOffset({ 700, 800 });
        }
        const QByteArray saved = savedBytes(p), markup = opc::Package::fromBytes(saved)->read("ppt/slides/slide1.xml");
        const int plain = markup.indexOf("<mc:Fallback>");
        EXPECT_EQ(c.isHidden && *c.lost, plain >= 0) << markup.toStdString();
        EXPECT_FALSE(plain >= 0 && markup.mid(plain).contains(c.lost)) << markup.toStdString();
        ASSERT_EQ(S_OK, readBytes(again, saved));
        const drawing::AbstractShape *shape = again->slides()->item(0)->getShapeTree()->childAt(0);
        EXPECT_EQ(*c.place != 0, shape->isPlaceholder());
        EXPECT_EQ(QLatin1String(c.kind) == "cxnSp", shape->isConnector());
        EXPECT_EQ(c.isHidden, shape->isHidden());
    }
}

TEST(DeckWriter, othersSeeLettersFullOfPhotos)
{
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>",
        { { "slide", "ppt/slides/slide1.xml" } });
    file.add("ppt/slides/slide1.xml", "slide", page("sld", "<p:sp><p:nvSpPr><p:cNvPr id=\"2\" name=\"\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr>"
        "<a:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"914400\" cy=\"914400\"/></a:xfrm></p:spPr><p:txBody><a:bodyPr/><a:p><a:r>"
        "<a:rPr><a:blipFill><a:blip/><a:stretch/></a:blipFill></a:rPr><a:t>words</a:t></a:r></a:p></p:txBody></p:sp>"));
    TestPresentation p, again;
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    {
        const TransactionLockGuard unrecorded(p.document.get(), true);
        p->slides()->item(0)->getShapeTree()->childAt(0)->setOffset({ 700, 800 });
    }
    const QByteArray saved = savedBytes(p), markup = opc::Package::fromBytes(saved)->read("ppt/slides/slide1.xml");
    EXPECT_TRUE(markup.mid(markup.indexOf("<mc:Fallback>")).contains("<p:pic>")) << markup.toStdString();
    ASSERT_EQ(S_OK, readBytes(again, saved));
    EXPECT_TRUE(again->slides()->item(0)->getShapeTree()->childAt(0)->textFrame()->hasText()) << "for us they stay words";
}

TEST(DeckWriter, bentTextSaysItsColour)
{
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst>"
        "<p:defaultTextStyle><a:lvl1pPr><a:defRPr><a:solidFill><a:schemeClr val=\"tx1\"/></a:solidFill></a:defRPr></a:lvl1pPr></p:defaultTextStyle></p:presentation>",
        { { "slide", "ppt/slides/slide1.xml" } });
    const auto shape = [](const char *body) {
        return QStringLiteral("<p:sp><p:nvSpPr><p:cNvPr id=\"2\" name=\"\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr/><p:txBody><a:bodyPr>%1</a:bodyPr>"
                              "<a:p><a:r><a:t>words</a:t></a:r></a:p></p:txBody></p:sp>").arg(QLatin1String(body));
    };
    file.add("ppt/slides/slide1.xml", "slide", page("sld", shape("<a:prstTxWarp prst=\"textArchUp\"/>") + shape("")));
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    {
        const TransactionLockGuard unrecorded(p.document.get(), true);
        for (int i = 0; i < 2; ++i)
            p->slides()->item(0)->getShapeTree()->childAt(i)->setOffset({ 700, 800 });
    }
    const QByteArray saved = opc::Package::fromBytes(savedBytes(p))->read("ppt/slides/slide1.xml");
    EXPECT_EQ(1, saved.count("<a:solidFill>")) << saved.toStdString();
}

/// A box with this text, read, moved and saved; in the end, its paragraphs in the file, behind what stands before them.
static QByteArray savedText(TestPresentation &p, const QString &text, QStringList *paragraphs)
{
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>", { { "slide", "ppt/s1.xml" } });
    file.add("ppt/s1.xml", "slide", page("sld", "<p:sp><p:nvSpPr><p:cNvPr id=\"2\" name=\"\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr/><p:txBody>" + text + "</p:txBody></p:sp>"));
    EXPECT_EQ(S_OK, readBytes(p, file.bytes()));
    {
        const TransactionLockGuard unrecorded(p.document.get(), true);
        p->slides()->item(0)->getShapeTree()->childAt(0)->setOffset({ 700, 800 });
    }
    const QByteArray saved = savedBytes(p);
    *paragraphs = QString::fromUtf8(opc::Package::fromBytes(saved)->read("ppt/slides/slide1.xml")).split(QStringLiteral("<a:p>"));
    return saved;
}

TEST(DeckWriter, othersKeepTabStopsAndNumbersOfParagraphsWithoutBullets)
{
    const QString tabs = QStringLiteral("<a:tabLst><a:tab pos=\"914400\" algn=\"r\"/></a:tabLst>"), number = QStringLiteral("<a:pPr><a:buAutoNum type=\"arabicPeriod\"/></a:pPr>");
    const struct {
        QString format;
        bool isInvisible;
    } cases[] = {
        { "<a:pPr marL=\"0\" indent=\"0\"><a:buFont typeface=\"Wingdings\"/><a:buNone/>" + tabs + "</a:pPr>", true },
        { "<a:pPr marL=\"0\" indent=\"0\"><a:buNone/></a:pPr>", false },
        { "<a:pPr marL=\"12700\" indent=\"-12700\"><a:buNone/>" + tabs + "</a:pPr>", false }, // text would move
        { "<a:pPr>" + tabs + "</a:pPr>", false },
        { number, false },
        { {}, false },
        { {}, true }, // numbers begin anew behind it
        { number, false },
        { {}, false },
    };
    QString paragraphs;
    for (const auto &one : cases)
        paragraphs += "<a:p>" + one.format + "<a:r><a:t>words</a:t></a:r></a:p>";
    TestPresentation p, again;
    QStringList written;
    const QByteArray saved = savedText(p, "<a:bodyPr/>" + paragraphs, &written);
    ASSERT_EQ(S_OK, readBytes(again, saved));
    const auto *text = dynamic_cast<const KTextStreamBase *>(again->slides()->item(0)->getShapeTree()->childAt(0)->textFrame()->textstream());
    ASSERT_TRUE(text && text->data().paras.size() == int(std::size(cases)));
    for (int i = 0; i < int(std::size(cases)); ++i) {
        EXPECT_EQ(cases[i].isInvisible, written.at(i + 1).contains("<a:buFontTx/><a:buChar char=\"\u200B\"/>")) << i;
        const zav::KPropertyBagRef &own = text->data().paras.at(i).pap;
        EXPECT_EQ(cases[i].format == number ? TxNumberList : TxNoList, int(own.value(Pap::ListType))) << i;
        EXPECT_FALSE(cases[i].isInvisible && own.has(Pap::BulletFont)) << i << ": later bullets would have it";
        EXPECT_EQ(cases[i].isInvisible, written.at(i + 1).startsWith("<a:pPr marL=\"360\" indent=\"-360\"")) << i << ": LibreOffice would invent indents";
        EXPECT_FALSE(cases[i].isInvisible && (own.value(Pap::LeftIndent) || own.value(Pap::FirstIndent))) << i;
    }
}

// A stranger's numbers that programs understand in different ways took words away there, or showed people's price with one digit more.
TEST(DeckWriter, othersSeeTheSameWordsWhateverTheirNumbersSay)
{
    const auto run = [](const char *words, const char *format = "") { return QStringLiteral("<a:r><a:rPr %1 sz=\"2400\"/><a:t>%2</a:t></a:r>").arg(QLatin1String(format), QString::fromUtf8(words)); };
    const auto exactly = [](int height) { return QStringLiteral("<a:pPr><a:lnSpc><a:spcPts val=\"%1\"/></a:lnSpc></a:pPr>").arg(height); };
    const auto height = [](int height) { return QStringLiteral("<a:spcPts val=\"%1\"/>").arg(height); };
    const QString end = QStringLiteral("<a:endParaRPr sz=\"2400\"/>");
    const struct {
        QString paragraph, saved, notSaved;
    } cases[] = {
        { exactly(2400) + run("words"), height(2400), {} },
        { exactly(300) + run("words"), height(840), height(300) },
        { run("words"), height(840), {} }, // as the list's style says
        { exactly(300) + run(" "), height(300), {} },
        { exactly(300) + end, height(300), {} },
        { end, "<a:endParaRPr", "<a:spcPts" },
        { exactly(2400) + run("words") + run(" ").replace("2400", "40000"), height(14000), {} },
        { exactly(1200) + run("words") + run("low", "baseline=\"-100000\""), height(3240), {} },
        { "<a:pPr><a:lnSpc><a:spcPct val=\"10000\"/></a:lnSpc></a:pPr>" + run("words"), "<a:spcPct val=\"10000\"/>", "<a:spcPts" },
        { run("words", "spc=\"300\""), "spc=\"300\"", {} },
        { run("words", "spc=\"185772\""), "spc=\"7200\"", {} },
        { run("\u25A0", "spc=\"-1300\"") + run("9"), "spc=\"-600\"", {} },
        { run("4500") + run("\u200B", "spc=\"185772\"") + run("0"), "spc=\"0\"", "7200" },
        { run("4500\u200B0", "spc=\"-300\""), "spc=\"0\"", {} },
        { "<a:pPr marL=\"457200\" indent=\"-342900\"/>" + run("words"), "marL=\"457200\" indent=\"-342900\"", {} },
        { "<a:pPr><a:buClr><a:srgbClr val=\"000000\"><a:alpha val=\"0\"/></a:srgbClr></a:buClr><a:buAutoNum type=\"arabicPlain\" startAt=\"9\"/></a:pPr>" + run("4500"), "<a:buClrTx/>", "<a:alpha" },
        { run("4500") + run("0").replace("/><a:t>", "><a:solidFill><a:sysClr val=\"btnText\" lastClr=\"FFFFFF\"/></a:solidFill></a:rPr><a:t>"), "<a:srgbClr val=\"FFFFFF\"/>", "sysClr" },
    };
    QString paragraphs;
    for (const auto &one : cases)
        paragraphs += "<a:p>" + one.paragraph + "</a:p>";
    TestPresentation p, again;
    QStringList written;
    const QByteArray saved = savedText(p, "<a:bodyPr/><a:lstStyle><a:lvl1pPr><a:lnSpc><a:spcPts val=\"300\"/></a:lnSpc></a:lvl1pPr></a:lstStyle>" + paragraphs, &written);
    ASSERT_EQ(std::size(cases) + 1, size_t(written.size()));
    for (int i = 0; i < int(std::size(cases)); ++i) {
        EXPECT_TRUE(written.at(i + 1).contains(cases[i].saved)) << i << written.at(i + 1).toStdString();
        EXPECT_FALSE(!cases[i].notSaved.isEmpty() && written.at(i + 1).contains(cases[i].notSaved)) << i << written.at(i + 1).toStdString();
    }
    // What is seen here stays.
    ASSERT_EQ(S_OK, readBytes(again, saved));
    const auto sizeOf = [](TestPresentation &one) {
        const auto layout = TxLayout().layOut(one->slides()->item(0)->getShapeTree()->childAt(0)->textFrame()->textstream(), nullptr);
        return std::make_pair(layout->height(), layout->naturalWidth());
    };
    EXPECT_EQ(sizeOf(p), sizeOf(again));
}

TEST(DeckWriter, wordsStayAtTheirShapeElsewhereWhateverItsMargins)
{
    const QString place = QStringLiteral("<p:spPr><a:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"2000000\" cy=\"1000000\"/></a:xfrm></p:spPr>");
    const QString margins = QStringLiteral("<a:bodyPr lIns=\"1500000\" tIns=\"0\" bIns=\"2147483647\"/>");
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, smallDeck(box(20, {}).replace(QLatin1String("<p:spPr/>"), place).replace(QLatin1String("<a:bodyPr/>"), margins))));
    RandomEdits::forgetOrigins(p.document.get());
    const QByteArray saved = opc::Package::fromBytes(savedBytes(p))->read("ppt/slides/slide2.xml");
    EXPECT_TRUE(saved.contains("<a:bodyPr lIns=\"1500000\" tIns=\"0\" bIns=\"500000\"")) << saved.constData();
}

// Others know a layout's places by their numbers alone, and let words without a place follow any other: no sign there may join a number.
TEST(DeckWriter, wordsFollowTheirOwnPlaceElsewhere)
{
    const auto place = [](int id, const char *kind, const char *style = "") {
        return QStringLiteral("<p:sp><p:nvSpPr><p:cNvPr id=\"%1\" name=\"%1\"/><p:cNvSpPr/><p:nvPr><p:ph %2/></p:nvPr></p:nvSpPr><p:spPr/><p:txBody><a:bodyPr/>"
            "<a:lstStyle>%3</a:lstStyle><a:p><a:r><a:t>4500</a:t></a:r></a:p></p:txBody></p:sp>").arg(id).arg(QLatin1String(kind), QLatin1String(style));
    };
    const char *const nine = "<a:lvl1pPr><a:buChar char=\"9\"/></a:lvl1pPr>";
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main",
        "<p:presentation><p:sldMasterIdLst><p:sldMasterId r:id=\"rId1\"/></p:sldMasterIdLst><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId2\"/></p:sldIdLst></p:presentation>",
        { { "slideMaster", "ppt/master.xml" }, { "slide", "ppt/s1.xml" } });
    file.add("ppt/master.xml", "slideMaster", page("sldMaster", place(2, "type=\"body\"") + place(3, "idx=\"5\"", nine) + place(4, "type=\"body\" idx=\"6\"", nine),
        "<p:sldLayoutIdLst><p:sldLayoutId r:id=\"rId1\"/></p:sldLayoutIdLst>"), { { "slideLayout", "ppt/layout.xml" } });
    file.add("ppt/layout.xml", "slideLayout", page("sldLayout", place(2, "type=\"dt\" idx=\"1\"", nine) + place(3, "idx=\"1\"") + place(4, "type=\"subTitle\" idx=\"7\"")), { { "slideMaster", "ppt/master.xml" } });
    file.add("ppt/s1.xml", "slide", page("sld", place(2, "idx=\"1\"") + place(3, "type=\"dt\" idx=\"1\"") + place(4, "type=\"body\" idx=\"66\"") + place(5, "type=\"body\" idx=\"7\"")), { { "slideLayout", "ppt/layout.xml" } });
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    const auto saved = opc::Package::fromBytes(savedBytes(p));
    const QByteArray master = saved->read("ppt/master.xml"), layout = saved->read("ppt/layout.xml"), slide = saved->read("ppt/slides/slide1.xml");
    EXPECT_TRUE(master.contains("<p:ph type=\"body\"/>") && !(master + layout).contains("char=\"9\"")) << (master + layout).toStdString();
    EXPECT_TRUE(layout.contains("<p:ph type=\"dt\" idx=\"10\"/>") && layout.contains("<p:ph idx=\"1\"/>")) << layout.toStdString();
    EXPECT_TRUE(slide.contains("<p:ph type=\"dt\" idx=\"10\"/>") && slide.contains("<p:ph idx=\"1\"/>")) << slide.toStdString();
    EXPECT_TRUE(slide.contains("<p:ph type=\"subTitle\" idx=\"7\"/>")) << "as the layout calls it";
}

TEST(DeckWriter, othersShowFootersThatOnlySomeSlidesHave)
{
    const auto footer = [](const char *text) {
        return QStringLiteral("<p:sp><p:nvSpPr><p:cNvPr id=\"2\" name=\"\"/><p:cNvSpPr/><p:nvPr><p:ph type=\"ftr\" idx=\"11\"/></p:nvPr></p:nvSpPr><p:spPr/>"
                              "<p:txBody><a:bodyPr/><a:p><a:r><a:t>%1</a:t></a:r></a:p></p:txBody></p:sp>").arg(QLatin1String(text));
    };
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main",
        "<p:presentation><p:sldMasterIdLst><p:sldMasterId id=\"2147483648\" r:id=\"rId1\"/></p:sldMasterIdLst>"
        "<p:sldIdLst><p:sldId id=\"256\" r:id=\"rId2\"/><p:sldId id=\"257\" r:id=\"rId3\"/></p:sldIdLst></p:presentation>",
        { { "slideMaster", "ppt/master.xml" }, { "slide", "ppt/slides/slide1.xml" }, { "slide", "ppt/slides/slide2.xml" } });
    file.add("ppt/master.xml", "slideMaster", page("sldMaster", footer("all"), "<p:sldLayoutIdLst><p:sldLayoutId id=\"2147483649\" r:id=\"rId1\"/></p:sldLayoutIdLst>"),
        { { "slideLayout", "ppt/layout.xml" } });
    file.add("ppt/layout.xml", "slideLayout", page("sldLayout", footer("all")), { { "slideMaster", "ppt/master.xml" } });
    file.add("ppt/slides/slide1.xml", "slide", page("sld", footer("all") + box(3, {})), { { "slideLayout", "ppt/layout.xml" } });
    file.add("ppt/slides/slide2.xml", "slide", page("sld", footer("one") + box(3, {})), { { "slideLayout", "ppt/layout.xml" } });
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    {
        const TransactionLockGuard unrecorded(p.document.get(), true);
        for (int i = 0; i < 2; ++i)
            p->slides()->item(i)->getShapeTree()->childAt(1)->setOffset({ 700, 800 });
    }
    const auto saved = opc::Package::fromBytes(savedBytes(p));
    EXPECT_FALSE(saved->read("ppt/slides/slide1.xml").contains("a:lvl1pPr"));
    EXPECT_TRUE(saved->read("ppt/slides/slide2.xml").contains("<a:lvl1pPr/>")) << "without it they take language and looks from the layout";
}

TEST(DeckWriter, fontsThatLendLettersComeAlong)
{
    if (TxFonts::installedFamily(QStringLiteral("Carlito")).isEmpty() || TxFonts::familyFor(0x0E01, QStringLiteral("Carlito")) == QLatin1String("Carlito"))
        GTEST_SKIP();
    const auto box = [](const QByteArray &run) {
        return "<p:sp><p:nvSpPr><p:cNvPr id=\"2\" name=\"\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr/><p:txBody><a:bodyPr/><a:p>" + run + "</a:p></p:txBody></p:sp>";
    };
    const QByteArray format = "<a:rPr lang=\"th-TH\"><a:latin typeface=\"Carlito\"/><a:cs typeface=\"Carlito\"/></a:rPr>";
    const struct {
        QByteArray run;
        const char *letters;
    } cases[] = {
        { "<a:r>" + format + "<a:t>ab\u0E01\u0E02</a:t></a:r>", "\u0E01\u0E02" },
        { "<a:r>" + format + "<a:t>\u2713 \u2605</a:t></a:r>", "\u2713\u2605" },
        { "<a:fld id=\"{1}\" type=\"datetime2\">" + format + "<a:t>x</a:t></a:fld>", "มกราคมกุมภาพันธ์มีนาคมเมษายนพฤษภาคมมิถุนายนกรกฎาคมสิงหาคมกันยายนตุลาคมพฤศจิกายนธันวาคมจันทร์อังคารพุธพฤหัสบดีศุกร์เสาร์อาทิตย์ที่" },
    };
    for (const auto &c : cases) {
        SmallFile file;
        file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
        file.add("ppt/main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>",
            { { "slide", "ppt/slides/slide1.xml" } });
        file.add("ppt/slides/slide1.xml", "slide", page("sld", box(c.run)));
        TestPresentation p;
        ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
        p->setEmbedFonts(1);
        KVynEmbedFontExp fonts(p.document.get());
        fonts.CachUsedFonts();
        const QString letters = QString::fromUtf8(c.letters), lender = TxFonts::familyFor(letters[0].unicode(), QStringLiteral("Carlito"));
        QString kept;
        for (const auto &[font, characters] : fonts.UsedFonts())
            kept += fonts.fontName(font) == lender && fonts.isLender(font) ? fonts.GetSubSetStr(font) : QString();
        QString missing = letters;
        for (const QChar letter : std::as_const(kept))
            missing.remove(letter);
        EXPECT_EQ("", missing.toStdString());
        const auto saved = opc::Package::fromBytes(savedBytes(p));
        EXPECT_TRUE(saved->read("ppt/presentation.xml").contains("<p:font typeface=\"" + lender.toUtf8() + '"'));
    }
}

TEST(DeckWriter, othersGetTheLettersThatWereSeenHere)
{
    QFile installed("/usr/share/fonts/truetype/crosextra/Carlito-Regular.ttf");
    if (!installed.open(QFile::ReadOnly) || TxFonts::installedFamily("Caladea").isEmpty())
        GTEST_SKIP();
    const QByteArray carlito = installed.readAll();
    QByteArray changed = carlito;
    const quint32 one = QRawFont(carlito, 10).glyphIndexesForString("1").value(0);
    const int places = int(qFromBigEndian<quint32>(carlito.constData() + carlito.indexOf("loca", 12) + 8)) + 4 * int(one);
    memcpy(changed.data() + places, carlito.constData() + places + 4, 4); // its 1 is a blank
    constexpr quint32 Packed = 4;
    enum Letters { None, AsTheyCame, Blank, Installed };
    const struct {
        const char *name, *inFont;
        QByteArray font;
        quint32 flags;
        Letters letters;
    } cases[] = { { "Carlito", "Carlito", changed, 0, Installed }, { "Caladea", "Caladea", changed, 0, Installed }, { "Caladea", "Yarnito", strangerFont(), 0, Installed },
        { "Carlito", "Carlito", changed, Packed, None }, { "Yarnito", "Yarnito", strangerFont(), Packed, AsTheyCame },
        { "Yarnito", "Yarnito", QByteArray(changed).replace(QByteArray("\0C\0a\0r", 6), QByteArray("\0Y\0a\0r", 6)), 0, Blank } };
    const auto hasOne = [](const QByteArray &saved) {
        const QByteArray font = saved.right(int(qFromLittleEndian<quint32>(saved.constData() + 4)));
        const QRawFont raw(font, 100);
        return raw.supportsCharacter('1') && !raw.pathForGlyph(raw.glyphIndexesForString("1").value(0)).isEmpty();
    };
    for (const auto &c : cases) {
        const int number = int(&c - cases);
        const QByteArray font = wrapped(c.font, c.inFont, c.flags);
        SmallFile file;
        file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
        file.add("ppt/main.xml", "presentation.main",
            QByteArray("<p:presentation><p:embeddedFontLst><p:embeddedFont><p:font typeface=\"") + c.name + "\"/><p:regular r:id=\"rId1\"/></p:embeddedFont></p:embeddedFontLst></p:presentation>",
            { { "font", "ppt/font.fntdata" } });
        file.addPlain("ppt/font.fntdata", font);
        TestPresentation p;
        ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
        const auto saved = opc::Package::fromBytes(savedBytes(p));
        const QByteArray kept = saved->read("ppt/fonts/font1.fntdata");
        EXPECT_EQ(c.letters != None, saved->read("ppt/presentation.xml").contains(QByteArray("typeface=\"") + c.name + "\"/><p:regular r:id=")) << number;
        ASSERT_EQ(c.letters == None, kept.isEmpty()) << number;
        EXPECT_EQ(c.letters == AsTheyCame, kept == font) << number;
        EXPECT_TRUE(c.letters == None || c.letters == AsTheyCame || hasOne(kept) == (c.letters == Installed)) << number;
    }
}

TEST(DeckWriter, presentationsBringTheirFontsAlong)
{
    constexpr char name[] = "Carlito";
    if (TxFonts::installedFamily(name).isEmpty())
        GTEST_SKIP();
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>",
        { { "slide", "ppt/slides/slide1.xml" } });
    file.add("ppt/slides/slide1.xml", "slide",
        page("sld",
            "<p:sp><p:nvSpPr><p:cNvPr id=\"2\" name=\"\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr/><p:txBody><a:bodyPr/><a:p><a:r>"
            "<a:rPr lang=\"en-US\"><a:latin typeface=\"Carlito\"/></a:rPr><a:t>abba</a:t></a:r></a:p></p:txBody></p:sp>"));
    TestPresentation p, again;
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    const auto fontsOf = [](const QByteArray &saved) {
        std::vector<QByteArray> fonts;
        const auto package = opc::Package::fromBytes(saved);
        for (const QString &part : package->partNames()) {
            if (part.endsWith(".fntdata"))
                fonts.push_back(package->read(part));
        }
        return fonts;
    };
    EXPECT_TRUE(fontsOf(savedBytes(p)).empty());

    p->setEmbedFonts(1);
    const std::vector<QByteArray> whole = fontsOf(savedBytes(p));
    ASSERT_EQ(4u, whole.size()) << "regular, bold, italic and both";
    QString found;
    EXPECT_EQ(TxEmbeddedFonts::Known, TxEmbeddedFonts::load(whole.front(), &found));
    EXPECT_EQ(name, found);

    p->setEmbedUsedCharactersOnly(1);
    const QByteArray saved = savedBytes(p);
    ASSERT_EQ(4u, fontsOf(saved).size());
    EXPECT_LT(fontsOf(saved).front().size(), whole.front().size() / 10);
    ASSERT_EQ(S_OK, readBytes(again, saved));
    EXPECT_TRUE(again->embedFonts() && again->embedUsedCharactersOnly());
    EXPECT_EQ(4u, fontsOf(savedBytes(again)).size()) << "once is enough";
    EXPECT_EQ(fontsOf(saved), fontsOf(savedBytes(again))) << "a file alone gets no letters of this computer";
    again->setEmbedFonts(1);
    AbstractTextStream *text = again->slides()->item(0)->getShapeTree()->childAt(0)->textFrame()->textstream();
    zav::KPropertyBagRef format;
    text->GetCurChpx(0, format.put(), nullptr);
    text->InsertTextEx(1, 0, u"\u00E6\u00F0\u00FE\u00DF\u0175", 5, format.get(), 0); // the design needs the usual letters already
    const std::vector<QByteArray> typed = fontsOf(savedBytes(again));
    ASSERT_EQ(4u, typed.size());
    EXPECT_GT(typed.front().size(), fontsOf(saved).front().size()) << "with the letters that are new";

    const QString slanted = QStringLiteral("Z003"); // has no upright cut
    EXPECT_EQ(!TxFonts::installedFamily(slanted).isEmpty(), TxEmbeddedFonts::canSave(slanted));
}
