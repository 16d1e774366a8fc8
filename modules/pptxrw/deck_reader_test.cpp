// Reads files as the program does: through the entries of the module.
#include "core/base/link_address.h"
#include "core/chart/chart_layer.h"
#include "core/chart/markup_node.h"
#include "core/markup/encrypted_package_for_tests.h"
#include "core/markup/sample_decks_for_tests.h"
#include "core/markup/xml_reader.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/theme.h"
#include "core/layer/format_guard.h"
#include "core/runtime/dirs.h"
#include "core/smartart/catalogue.h"
#include "core/smartart/diagram.h"
#include "core/store/raw_parts.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "core/text/text_stream_face.h"
#include "core/text/text_styles.h"
#include "core/text/text_target.h"
#include "modules/pptxrw/small_file_for_tests.h"
#include "vyn/automation/shapes/diagrams.h"
#include "vyn/io/import/whole_links.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/document/object_creator.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/images/slide_image_generator.h"

#include <QDir>

#include <functional>

using zbase::tv_stdptr;
using namespace pptxrw_test;
using namespace xml::literals;

namespace {

/// Every element inside the first one that the path leads to.
template <class Visit>
void each(xml::Reader &reader, std::vector<uint64_t> path, Visit visit)
{
    // Each call uses up one step of the path and the recursion enters the children of that name,
    // whatever stands between them. For { cSld, spTree } the first call looks for cSld, the second
    // for spTree, and the third has an empty path, so it visits the children of spTree.
    for (xml::Children child(reader); child.next();) {
        // The visit runs while the reader still stands on the child, so the callback may ask for
        // its name or attributes but should leave the reader at that element.
        if (path.empty())
            visit();
        else if (reader.name() == path.front())
            each(reader, { path.begin() + 1, path.end() }, visit);
    }
}

// Gives the number of shapes that the program should have at the top level of a slide, counted
// straight from the markup. A group counts as one, which fits childCount() of the shape tree, with
// which samplesArriveWhole compares it.
int shapeCount(const QByteArray &slide)
{
    int count = 0;
    xml::Reader reader(slide);
    // The path given to each() begins below the root, so the reader has to be inside the root
    // before the first loop over children.
    reader.readRoot();
    each(reader, { "cSld"_x, "spTree"_x }, [&] {
        const auto name = reader.localName();
        // These three describe the tree itself and are no shapes. A tree of nvGrpSpPr, grpSpPr,
        // two sp and one pic counts 3.
        count += name != "nvGrpSpPr" && name != "grpSpPr" && name != "extLst";
    });
    return count;
}

// Takes a shape that is null, has no frame or has no stream and gives an empty string for it, so a
// comparison fails with a readable message instead of a crash.
QString textOf(drawing::AbstractShape *shape)
{
    drawing::AbstractTextFrame *frame = shape ? shape->textFrame() : nullptr;
    // The text of the stream may end with paragraph marks. trimmed() takes them off along with
    // other white space at both ends, so expected texts can be written without them.
    return frame && frame->GetTextStream() ? QString::fromUtf16(frame->GetTextStream()->GetTextContent(0)).trimmed()
                                           : QString();
}

}

// A blank document has to bring a master with eleven layouts but no slide, and the creator has to
// make a layout for each type from 1 to 36 when asked.
TEST(DeckReader, newPresentationsAreComplete)
{
    TestPresentation p;
    ASSERT_EQ(S_OK, KVynObjectCreator::newDefaultBlankDocument(p.document.get()));
    IMaster *master = p->designs()->masterItem(0);
    ASSERT_TRUE(master);
    EXPECT_EQ(11, master->followLayoutCount());
    int slides = 0;
    p->slides()->getCount(&slides);
    EXPECT_EQ(0, slides);
    // ASSERT ends the test at the first type that cannot be made, and the type is printed with it.
    // A layout that is made but tells another type fails the EXPECT and the loop goes on.
    for (int type = 1; type <= 36; ++type) {
        tv_stdptr<ISlideLayout> layout;
        ASSERT_EQ(S_OK, KVynObjectCreator::newDefaultSlideLayout(master, -1, type, layout.put())) << type;
        EXPECT_EQ(type, layout->slideLayoutType());
    }
}

// The package leads to a theme manager instead of a presentation, and the manager names no further
// part. The master can then be found only through the presentation that lies in the same folder.
TEST(DeckReader, filesOfThemesHaveTheirMastersInAPresentationBeside)
{
    SmallFile file;
    file.addPlain({}, "", { { "officeDocument", "theme/themeManager.xml" } });
    file.addPlain("theme/themeManager.xml", "<themeManager/>");
    // Ways out of a part get the names rId1, rId2 and so on in the order in which they are listed,
    // so rId1 here is the master. Whoever adds a way in front of others has to renumber the
    // markup.
    file.add("theme/presentation.xml", "presentation.main",
        "<p:presentation><p:sldMasterIdLst><p:sldMasterId r:id=\"rId1\"/></p:sldMasterIdLst></p:presentation>",
        { { "slideMaster", "theme/master.xml" } });
    file.add("theme/master.xml", "slideMaster", page("sldMaster", box(7, "<p:ph type=\"title\"/>")));
    TestPresentation p;
    // The master holds one box, made with the number 7, whose words are therefore "text 7".
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    EXPECT_EQ("text 7", textOf(p->designs()->masterItem(0)->getShapeTree()->childAt(0)));
}

// The same markup is read twice, once with LibreOffice named in app.xml and once with no program
// named. In the first case fonts, sizes, colours and insets are expected from the prompts of the
// master, in the second from what the theme and the boxes say.
TEST(DeckReader, promptsTellHowTextsLookWhereNothingElseDoes)
{
    const struct {
        const char *eastAsian, *major, *minor;
        // Decides both what app.xml says and which values are expected further down, so the two
        // cases share all other code.
        bool isMadeOver;
    } cases[] = { { "DejaVu Sans", "Georgia", "Calibri", true }, { "", "Arial", "Arial", false } }; // LibreOffice wrote it; somebody chose them
    for (const auto &c : cases) {
        // Puts the font and a size of 4000, in hundredths of a point and so 40 points, on the run
        // of the prompt. Neither the list style of the box nor the theme has them, so they can be
        // learned from the prompt's letters alone.
        const auto named = [](int id, const char *kind, const QString &font) {
            return box(id, QStringLiteral("<p:ph type=\"%1\"/>").arg(QLatin1String(kind))).replace(QStringLiteral("<a:t>"), "<a:rPr sz=\"4000\"><a:latin typeface=\"" + font + "\"/></a:rPr><a:t>");
        };
        // Here the size goes into the list style of the box and not to its run: 12 becomes sz
        // 1200. The replacement relies on box() writing an empty bodyPr in just this form; with
        // another form it would do nothing.
        const auto sized = [](int id, const char *kind, int size) {
            return box(id, QStringLiteral("<p:ph type=\"%1\"/>").arg(QLatin1String(kind)))
                .replace(QStringLiteral("<a:bodyPr/>"), QStringLiteral("<a:bodyPr/><a:lstStyle><a:lvl1pPr><a:defRPr sz=\"%1\"/></a:lvl1pPr></a:lstStyle>").arg(size * 100));
        };
        // One name fills both the East Asian and the complex script font, and the same three fonts
        // serve for headings and body. Arial is therefore all that the theme says about Latin
        // letters, and Georgia or Calibri can only come from the prompts.
        const QString fonts = QStringLiteral("<a:latin typeface=\"Arial\"/><a:ea typeface=\"%1\"/><a:cs typeface=\"%1\"/>").arg(QLatin1String(c.eastAsian));
        SmallFile file;
        file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" }, { "extended-properties", "app.xml" } });
        file.addPlain("app.xml", c.isMadeOver ? "<Properties><Application>LibreOffice/7</Application></Properties>" : "<Properties/>");
        file.add("main.xml", "presentation.main", "<p:presentation><p:sldMasterIdLst><p:sldMasterId r:id=\"rId1\"/></p:sldMasterIdLst></p:presentation>",
            { { "slideMaster", "master.xml" } });
        // The order of the boxes matters for the checks: 0 is the text without a font, 1 the
        // title, 2 the body, 3 the slide number and 4 the footer. The background has the same
        // colour as dk1 of the theme, from which the reader can tell that Background1 ought to be
        // the dark colour.
        file.add("master.xml", "slideMaster", page("sldMaster", box(6, {}) + named(7, "title", "Georgia") + named(8, "body", "Calibri") + sized(9, "sldNum", 12) + sized(10, "ftr", 14), "<p:sldLayoutIdLst><p:sldLayoutId r:id=\"rId2\"/></p:sldLayoutIdLst>")
            .replace("<p:spTree>", "<p:bg><p:bgPr><a:solidFill><a:srgbClr val=\"102030\"/></a:solidFill></p:bgPr></p:bg><p:spTree>"),
            { { "theme", "theme.xml" }, { "slideLayout", "layout.xml" } });
        // The title of the layout has a left inset of 0, which is believed in the second case but
        // replaced by the usual 91440, a tenth of an inch, in the first.
        file.add("layout.xml", "slideLayout", page("sldLayout", box(7, "<p:ph type=\"title\"/>").replace(QStringLiteral("<a:bodyPr/>"), QStringLiteral("<a:bodyPr lIns=\"0\"/>"))), { { "slideMaster", "master.xml" } });
        // accent2 is fully transparent here. Text or marks in that colour would vanish, so a
        // clearly visible alpha is expected in both cases.
        file.add("theme.xml", "theme", "<a:theme><a:themeElements><a:clrScheme name=\"Night\"><a:dk1><a:srgbClr val=\"102030\"/></a:dk1><a:lt1><a:srgbClr val=\"FFFFFF\"/></a:lt1>"
            "<a:accent2><a:srgbClr val=\"C00000\"><a:alpha val=\"0\"/></a:srgbClr></a:accent2></a:clrScheme><a:fontScheme name=\"Office\"><a:majorFont>" + fonts + "</a:majorFont><a:minorFont>" + fonts + "</a:minorFont></a:fontScheme></a:themeElements></a:theme>");
        TestPresentation p;
        ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
        const drawing::ThemeFontScheme *scheme = p->designs()->masterItem(0)->getThemeAgent()->fontScheme();
        ASSERT_TRUE(scheme);
        EXPECT_LT(100, drawing::Color(drawing::Color::Accent2).toRgb(p->designs()->masterItem(0)->getThemeAgent()->colorInterpreter()).alpha()) << "marked words stay";
        const drawing::SchemeColorMapping *mapping = p->designs()->masterItem(0)->getThemeAgent()->schemeColorMapping();
        // A master without a mapping of its own uses the default one, so the comparison is made
        // with the mapping that takes effect.
        EXPECT_EQ(c.isMadeOver ? drawing::Color::Dark1 : drawing::Color::Light1,
            (mapping ? *mapping : drawing::SchemeColorMapping::defaultMapping()).mapColor(drawing::Color::Background1));
        EXPECT_EQ(c.major, scheme->majorFont().latinFont().typeface);
        EXPECT_EQ(c.minor, scheme->minorFont().latinFont().typeface);
        tv_stdptr<KTextFontBase> plain;
        // Child 0 is the box that names no font. It has to end up with the minor font of the
        // scheme, which is Calibri where the prompts were followed and Arial where they were not.
        ASSERT_EQ(S_OK, p->designs()->masterItem(0)->getShapeTree()->childAt(0)->textFrame()->ensureTextStream()->GetCurTextFont(0, plain.put(), nullptr));
        zbase::tv_bstr name;
        plain->GetName(name.put(), IKTextFont::Latin);
        EXPECT_EQ(c.minor, name.toQString()) << "of a text that names none";
        ASSERT_EQ(S_OK, p->designs()->masterItem(0)->getShapeTree()->childAt(4)->textFrame()->ensureTextStream()->GetCurTextFont(0, plain.put(), nullptr));
        // Chp::FontSize counts twentieths of a point. The footer says 14 points itself, which
        // gives 280, but in the first case it has to take the 12 of the slide number, which gives
        // 240.
        EXPECT_EQ((c.isMadeOver ? 12 : 14) * 20, int(plain->GetPropA(Chp::FontSize, nullptr))) << "of the footer beside the number";
        auto *styles = dynamic_cast<KTextInShapeStyles *>(p->designs()->masterItem(0)->getMasterDataLink());
        ASSERT_TRUE(styles);
        const zav::KStyle *letters = styles->ensureSheet(TextTypeBody)->level(0, false);
        // level(0, false) may give null, which counts as no size. A size in the body style is
        // expected only where the size was taken over from the prompt.
        EXPECT_EQ(c.isMadeOver, letters && letters->bag()->ownValue(Chp::FontSize));
        // Taken before newSlide() makes the first change to the document and alive until the end
        // of the pass, so it covers the slide and its texts as well.
        const TransactionLockGuard unrecorded(p.document.get(), true);
        auto *layout = static_cast<ISlideLayout *>(p->slideLayouts()->item(p->designs()->masterItem(0), 0));
        EXPECT_EQ(c.isMadeOver ? 91440 : 0, layout->getShapeTree()->childAt(0)->textFrame()->textInsetLeft());
        tv_stdptr<ISlide> slide;
        ASSERT_EQ(S_OK, newSlide(0, layout, slide.put()));
        tv_stdptr<KTextFontBase> font;
        ASSERT_EQ(S_OK, slide->getShapeTree()->childAt(0)->textFrame()->ensureTextStream()->GetCurTextFont(0, font.put(), nullptr));
        // Neither the new slide nor its layout names a size for the title. Both cases expect the
        // 40 points of the master's title prompt, which are 800 twentieths.
        EXPECT_EQ(40 * 20, int(font->GetPropA(Chp::FontSize, nullptr)));
    }
}

// The slide has a title and content but follows a layout that holds just a date. If LibreOffice
// wrote the file, the slide has to move to the layout with the same places; otherwise it has to
// stay.
TEST(DeckReader, slidesThatLibreOfficeLeftWithoutLayoutGetOneLikeThem)
{
    for (const bool isItsOwn : { true, false }) { // elsewhere somebody chose the empty one
        SmallFile file;
        file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" }, { "extended-properties", "app.xml" } });
        file.add("app.xml", "extended-properties", isItsOwn ? "<Properties><Application>LibreOffice/7.4</Application></Properties>" : "<Properties/>");
        file.add("main.xml", "presentation.main", "<p:presentation><p:sldMasterIdLst><p:sldMasterId r:id=\"rId1\"/></p:sldMasterIdLst>"
            "<p:sldIdLst><p:sldId id=\"256\" r:id=\"rId2\"/></p:sldIdLst></p:presentation>", { { "slideMaster", "master.xml" }, { "slide", "slide.xml" } });
        // The three ways of the master are numbered in the order empty, title, both. The layout
        // that fits fully stands last, so taking the first one that has a title would not pass.
        const QString list = QStringLiteral("<p:sldLayoutIdLst><p:sldLayoutId r:id=\"rId1\"/><p:sldLayoutId r:id=\"rId2\"/><p:sldLayoutId r:id=\"rId3\"/></p:sldLayoutIdLst>");
        // The same two boxes are used for the layouts and the slide, so both.xml matches the slide
        // exactly. The second placeholder has no type, which means any content.
        const QString title = box(7, "<p:ph type=\"title\"/>"), content = box(8, "<p:ph/>");
        file.add("master.xml", "slideMaster", page("sldMaster", title, list), { { "slideLayout", "empty.xml" }, { "slideLayout", "title.xml" }, { "slideLayout", "both.xml" } });
        file.add("empty.xml", "slideLayout", page("sldLayout", box(9, "<p:ph type=\"dt\"/>")), { { "slideMaster", "master.xml" } });
        file.add("title.xml", "slideLayout", page("sldLayout", title), { { "slideMaster", "master.xml" } });
        file.add("both.xml", "slideLayout", page("sldLayout", title + content), { { "slideMaster", "master.xml" } });
        file.add("slide.xml", "slide", page("sld", title + content), { { "slideLayout", "empty.xml" } });
        TestPresentation p;
        ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
        // both.xml has two shapes and empty.xml one, so the number of children tells whether the
        // slide got another layout.
        EXPECT_EQ(isItsOwn ? 2 : 1, p->slides()->item(0)->getFollowedSlide()->getShapeTree()->childCount());
    }
}

// The layouts carry places and prompts that say nothing useful. New slides made from them have to
// look as the master says, or, for a subtitle that the master lacks, as the slides that use the
// layout agree.
TEST(DeckReader, layoutsFromLibreOfficeHaveThePlacesAndLettersOfTheirMaster)
{
    // Makes a placeholder at x points from the left, with 12700 units to the point, and letters of
    // the given size. A size of 0 leaves the words out, as in the prompts of the layouts below.
    // The texts to replace must match what box() writes, or the box stays as it was.
    const auto placed = [](int id, const char *kind, int x, int size) {
        return box(id, QStringLiteral("<p:ph%1/>").arg(QLatin1String(kind)))
            .replace(QStringLiteral("<p:spPr/>"), QStringLiteral("<p:spPr><a:xfrm><a:off x=\"%1\" y=\"0\"/><a:ext cx=\"12700\" cy=\"12700\"/></a:xfrm></p:spPr>").arg(x * 12700))
            .replace(QStringLiteral("<a:r><a:t>text %1</a:t></a:r>").arg(id), QStringLiteral("<a:r><a:rPr sz=\"%1\"/><a:t>%2</a:t></a:r>").arg(size * 100).arg(size ? "words" : ""));
    };
    // Each begins with a space because it is put directly behind the name of the ph element. An
    // empty string gives a placeholder without a type.
    const char *title = " type=\"title\"", *body = " type=\"body\"", *subtitle = " type=\"subTitle\"";
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" }, { "extended-properties", "app.xml" } });
    file.add("app.xml", "extended-properties", "<Properties><Application>LibreOffice/7.4</Application></Properties>");
    file.add("main.xml", "presentation.main", "<p:presentation><p:sldMasterIdLst><p:sldMasterId r:id=\"rId1\"/><p:sldMasterId r:id=\"rId2\"/></p:sldMasterIdLst>"
        "<p:sldIdLst><p:sldId id=\"256\" r:id=\"rId3\"/><p:sldId id=\"257\" r:id=\"rId4\"/><p:sldId id=\"258\" r:id=\"rId5\"/></p:sldIdLst></p:presentation>",
        { { "slideMaster", "a.xml" }, { "slideMaster", "b.xml" }, { "slide", "first.xml" }, { "slide", "second.xml" }, { "slide", "third.xml" } });
    const QString fonts = "<a:latin typeface=\"Arial\"/><a:ea typeface=\"DejaVu Sans\"/><a:cs typeface=\"DejaVu Sans\"/>";
    file.add("theme.xml", "theme", "<a:theme><a:themeElements><a:fontScheme name=\"Office\"><a:majorFont>" + fonts + "</a:majorFont><a:minorFont>" + fonts + "</a:minorFont></a:fontScheme></a:themeElements></a:theme>");
    // Both masters have a title at 10 and a body at 20 points; master b has a second body at 50
    // with letters of 12 points. That second one is what the two contents of layout b2 need.
    for (const QString &master : { QStringLiteral("a"), QStringLiteral("b") }) {
        const QString second = master == "b" ? placed(9, body, 50, 12) : QString();
        file.add(master + ".xml", "slideMaster", page("sldMaster", placed(7, title, 10, 40) + placed(8, body, 20, 24) + second,
            "<p:sldLayoutIdLst><p:sldLayoutId r:id=\"rId1\"/><p:sldLayoutId r:id=\"rId2\"/></p:sldLayoutIdLst>"),
            { { "slideLayout", master + "1.xml" }, { "slideLayout", master + "2.xml" }, { "theme", "theme.xml" } });
        // The places 90, 91 and 92 stand nowhere but in the layouts. If one of them turns up in
        // the results below, the layout's own place was kept.
        file.add(master + "1.xml", "slideLayout", page("sldLayout", placed(7, title, 90, 0) + placed(8, subtitle, 91, 0)), { { "slideMaster", master + ".xml" } });
        file.add(master + "2.xml", "slideLayout", page("sldLayout", placed(7, title, 90, 0) + placed(8, "", 91, 0) + placed(9, "", 92, 0)), { { "slideMaster", master + ".xml" } });
    }
    // Two slides agree on a subtitle at 30 points with letters of 18. Neither master has such a
    // place, so the expected pair { 30, 18 } can come from these slides alone.
    for (const char *name : { "first.xml", "second.xml" })
        file.add(name, "slide", page("sld", placed(7, title, 10, 40) + placed(8, subtitle, 30, 18)), { { "slideLayout", "a1.xml" } });
    // This slide has just a title, so it tells nothing about the two contents of its layout. They
    // have to come from the two bodies of master b.
    file.add("third.xml", "slide", page("sld", placed(7, title, 10, 40)), { { "slideLayout", "b2.xml" } });
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    // No slide follows the second layout of the first master either, yet it is kept. Of the second
    // master's two layouts the one with the third slide remains.
    EXPECT_EQ(2, p->designs()->masterItem(0)->followLayoutCount());
    EXPECT_EQ(1, p->designs()->masterItem(1)->followLayoutCount()) << "copies that nobody uses";

    const struct {
        int slide;
        // Slides are counted from 0, so the first case tests layout a1 through first.xml and the
        // second tests b2 through third.xml.
        std::vector<std::pair<int, int>> places; ///< points from the left, size of letters
    } cases[] = { { 0, { { 10, 40 }, { 30, 18 } } }, { 2, { { 10, 40 }, { 20, 24 }, { 50, 12 } } } };
    const TransactionLockGuard unrecorded(p.document.get(), true);
    for (const auto &c : cases) {
        tv_stdptr<ISlide> slide;
        // The layout is reached through a slide of the file, because the unused layout of master b
        // is gone and positions in the list of layouts no longer match the file.
        ASSERT_EQ(S_OK, newSlide(0, static_cast<ISlideLayout *>(p->slides()->item(c.slide)->getFollowedSlide()), slide.put()));
        std::vector<std::pair<int, int>> found;
        for (VynIndividualShape *shape : slidePlaceholders(slide.get())) {
            tv_stdptr<KTextFontBase> font;
            ASSERT_EQ(S_OK, shape->textFrame()->ensureTextStream()->GetCurTextFont(0, font.put(), nullptr));
            shape->synTransform2dData();
            // Turns both values back into points: an offset of 127000 gives 10, and a size of 800
            // twentieths gives 40.
            found.emplace_back(qRound(shape->offset().x() / 12700), int(font->GetPropA(Chp::FontSize, nullptr)) / 20);
        }
        EXPECT_EQ(c.places, found) << "of a new slide like slide " << c.slide;
        // Takes the new slide out again before the next case looks up a slide by its number. One
        // more slide in front would make item(2) the second slide of the file, which follows
        // another layout.
        slide->remove();
    }
    // Finds the title by its kind in the layout of the third slide, so the same lookup works in
    // the document read first and in the one read from what was saved.
    const auto titleOf = [](TestPresentation &of) { return GetPlaceholderShape(of->slides()->item(2)->getFollowedSlide(), PlaceholderTitle); };
    titleOf(p)->setOffset({ 70 * 12700, 0 });
    TestPresentation again;
    // Reading back must keep the 70 points. Were the master's places applied to a saved document
    // once more, the title would be at 10 again.
    ASSERT_EQ(S_OK, readBytes(again, savedBytes(p)));
    EXPECT_EQ(70 * 12700, titleOf(again)->offset().x()) << "people moved it since";
}

// LibreOffice shows none there.
TEST(DeckReader, wordsNeedNoPlaceForTablesOrFilms)
{
    // Stands in the layout alone; the slide's box keeps its empty spPr. The offset of 10 and 20
    // points that the slide must have later is therefore inherited or copied from there.
    const QString place = QStringLiteral("<p:spPr><a:xfrm><a:off x=\"127000\" y=\"254000\"/><a:ext cx=\"900\" cy=\"900\"/></a:xfrm></p:spPr>");
    for (const char *type : { "tbl", "media", "obj" }) {
        // The slide and the layout share the type and the idx 13, by which the box on the slide
        // finds its counterpart.
        const QString shape = box(3, QStringLiteral("<p:ph type=\"%1\" idx=\"13\"/>").arg(QLatin1String(type)));
        SmallFile file;
        file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
        file.add("main.xml", "presentation.main", "<p:presentation><p:sldMasterIdLst><p:sldMasterId id=\"2147483648\" r:id=\"rId1\"/></p:sldMasterIdLst><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId2\"/></p:sldIdLst></p:presentation>",
            { { "slideMaster", "master.xml" }, { "slide", "slide.xml" } });
        file.add("master.xml", "slideMaster", page("sldMaster", {}, "<p:sldLayoutIdLst><p:sldLayoutId id=\"2147483649\" r:id=\"rId1\"/></p:sldLayoutIdLst>"), { { "slideLayout", "layout.xml" } });
        // replace() changes the string it is called on, so a copy is made. The slide below needs
        // the shape without a place.
        file.add("layout.xml", "slideLayout", page("sldLayout", QString(shape).replace("<p:spPr/>", place)), { { "slideMaster", "master.xml" } });
        file.add("slide.xml", "slide", page("sld", shape), { { "slideLayout", "layout.xml" } });
        TestPresentation p;
        ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
        auto *words = static_cast<VynIndividualShape *>(p->slides()->item(0)->getShapeTree()->childAt(0));
        // A table or media placeholder that holds words has to become an ordinary text box, while
        // obj stays a placeholder. Making a std::string compares the letters; two plain pointers
        // would be compared by address.
        EXPECT_EQ(type == std::string("obj"), words->isPlaceholder()) << type;
        ASSERT_TRUE(words->transform2DFetcher()) << type;
        // The place has to be right for all three types, whether the box still follows the layout
        // or has stopped being a placeholder.
        EXPECT_EQ(QPointF(127000, 254000), words->transform2DFetcher()->offset()) << type;
    }
}

// Each of them looks for its like on all pages that follow.
TEST(DeckReader, pagesWithPlacesWithoutEndHaveAThousand)
{
    // 1200 boxes that all claim the same type and the same idx, so that none can be told from
    // another by them. Their numbers run from 3 to 1202.
    QString shapes;
    for (int i = 0; i < 1200; ++i)
        shapes += box(3 + i, QStringLiteral("<p:ph type=\"body\" idx=\"7\"/>"));
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    file.add("main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/><p:sldId id=\"257\" r:id=\"rId2\"/></p:sldIdLst></p:presentation>",
        { { "slide", "first.xml" }, { "slide", "second.xml" } });
    for (const char *name : { "first.xml", "second.xml" })
        file.add(name, "slide", page("sld", shapes));
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    for (int i = 0; i < 2; ++i) {
        ISlide *slide = p->slides()->item(i);
        // The limit of 1000 holds for placeholders of one page. The other 200 have to stay as
        // ordinary shapes with their words, which is why 1200 children are still expected.
        EXPECT_EQ(1000u, slidePlaceholders(slide).size()) << i;
        ASSERT_EQ(1200, slide->getShapeTree()->childCount()) << i;
        // The last box has index 1199 and the number 3 + 1199 = 1202, so its text proves that
        // shapes beyond the limit were read to the end.
        EXPECT_EQ(QStringLiteral("text 1202"), textOf(slide->getShapeTree()->childAt(1199))) << i;
    }
}

// Builds a package of slides without master or layout. The callback is asked once for each index
// from 0 to count - 1 and gives the whole markup of that slide.
static QByteArray deckOf(int count, const std::function<QString(int)> &slide)
{
    SmallFile file;
    QString list;
    SmallFile::Ways ways;
    for (int i = 0; i < count; ++i) {
        // Index 0 gets the id 256, the smallest one the format allows, and rId1, since ways are
        // numbered from 1. The list and the ways must grow together, or a number would lead to
        // another slide.
        list += QStringLiteral("<p:sldId id=\"%1\" r:id=\"rId%2\"/>").arg(256 + i).arg(i + 1);
        ways.push_back({ "slide", QStringLiteral("slide%1.xml").arg(i) });
        file.add(ways.back().second, "slide", slide(i));
    }
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    file.add("main.xml", "presentation.main", "<p:presentation><p:sldIdLst>" + list + "</p:sldIdLst></p:presentation>", ways);
    return file.bytes();
}

// One slide with 9.6 million letters is followed by 29 with 250000 each. No text may be cut, and
// the short text behind the long ones must arrive on every slide, so a slide full of words must
// not use up what later slides may have.
TEST(DeckReader, longTextsOfStrangersTakeNoRoomFromWordsBehindThem)
{
    // The long word replaces the text before the box is repeated, so the copies are alike. The box
    // with the number 4 behind them is the one that would be lost first if reading stopped early.
    const auto slide = [](int letters, int texts) { return page("sld", box(3, {}).replace("text 3", QString(letters, 'a')).repeated(texts) + box(4, {})); };
    constexpr int Slides = 30;
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, deckOf(Slides, [&](int i) { return i ? slide(250000, 1) : slide(2400000, 4); })));
    for (int i = 0; i < Slides; ++i) {
        const VynShapeTree *tree = p->slides()->item(i)->getShapeTree();
        // The first slide has four long texts and the short one, hence 5 children; the others have
        // one long and one short, hence 2.
        ASSERT_EQ(i ? 2 : 5, tree->childCount()) << i;
        EXPECT_EQ(i ? 250000 : 2400000, textOf(tree->childAt(0)).size()) << i;
        EXPECT_EQ(QStringLiteral("text 4"), textOf(tree->childAt(tree->childCount() - 1))) << i;
    }
}

// 240 slides with 1001 shapes each are over 240000 shapes, and all of them have to fit into what a
// file may bring.
TEST(DeckReader, hundredsOfPagesMayHaveAThousandShapes)
{
    constexpr int Slides = 240, Dots = 1000;
    // An ellipse without a text body. All copies have the same id, which the reader has to bear as
    // well.
    const QString dot = QStringLiteral("<p:sp><p:nvSpPr><p:cNvPr id=\"3\" name=\"Oval\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x=\"100000\" y=\"100000\"/>"
                                       "<a:ext cx=\"90000\" cy=\"90000\"/></a:xfrm><a:prstGeom prst=\"ellipse\"><a:avLst/></a:prstGeom></p:spPr></p:sp>");
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, deckOf(Slides, [&](int) { return page("sld", dot.repeated(Dots) + box(4, {})); })));
    // If there were a limit for the whole file, the last slide would be the first to suffer, so
    // looking at that one is enough.
    const VynShapeTree *last = p->slides()->item(Slides - 1)->getShapeTree();
    ASSERT_EQ(Dots + 1, last->childCount());
    // The dots fill the indices 0 to 999, so index 1000 is the text box behind them.
    EXPECT_EQ(QStringLiteral("text 4"), textOf(last->childAt(Dots)));
}

// One long address is stored once but used by 1700 boxes, so a small file grows very large when
// read. Without consent the reader has to stop early and say so; when the host wants all,
// everything has to arrive.
TEST(DeckReader, wordsBehindTooManyOthersAreReadWhereAllIsWanted)
{
    struct Host : zbase::KFakeUnknown<IKFilterEventNotify> {
        HRESULT onEvent(uint32_t event, ZVALUE, VARIANT *value) override
        {
            // The flags are gathered with |= because many events may come, and a later one of
            // another kind must not clear what was noted.
            isShortened |= event == Shortened;
            // The text of the value is looked at only for Damage, since other events may carry a
            // value of another type, where bstrVal would mean nothing.
            isDamaged |= event == Damage && bstrToQString(value->bstrVal).contains("Slide");
            if (event == WantsAll) {
                // The type has to be set together with the value, or the reader could not tell
                // that a truth value came back.
                value->vt = VT_BOOL;
                value->boolVal = wantsAll ? VARIANT_TRUE : VARIANT_FALSE;
            }
            return S_OK;
        }
        bool wantsAll = false, isShortened = false, isDamaged = false;
    };
    constexpr int Links = 1700;
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    file.add("main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>", { { "slide", "slide.xml" } });
    // 1700 boxes with 32000 letters each would come to more than 54 million letters of addresses.
    // The plain box behind them shows whether reading went on to the end.
    file.add("slide.xml", "slide", page("sld", box(3, {}, "<a:hlinkClick r:id=\"rId1\"/>").repeated(Links) + box(4, {})), { { "hyperlink", "http://example.org/" + QString(32000, 'a') } });
    const QByteArray bytes = file.bytes();
    for (const bool wantsAll : { false, true }) {
        TestPresentation p;
        Host host;
        host.wantsAll = wantsAll;
        ASSERT_EQ(S_OK, readBytes(p, bytes, &host));
        // Both sides are truth values: all 1701 shapes must be there exactly when the host asked
        // for all. Which number arrives otherwise is left open.
        EXPECT_EQ(wantsAll, p->slides()->item(0)->getShapeTree()->childCount() == Links + 1);
        EXPECT_EQ(!wantsAll, host.isShortened);
        // Leaving shapes out on purpose must not be reported as damage to the slide.
        EXPECT_FALSE(host.isDamaged);
    }
}

// A link that runs over words of different looks has to remain one link, and the end of the
// paragraph must not carry it on.
TEST(DeckReader, linksStayWholeWhateverTheirWordsLookLike)
{
    const auto run = [](const char *look, int way) {
        return QStringLiteral("<a:r><a:rPr %1><a:hlinkClick r:id=\"rId%2\"/></a:rPr><a:t>word</a:t></a:r>").arg(QLatin1String(look)).arg(way);
    };
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    file.add("main.xml", "presentation.main", "<p:presentation><p:sldMasterIdLst><p:sldMasterId r:id=\"rId1\"/></p:sldMasterIdLst></p:presentation>",
        { { "slideMaster", "master.xml" } });
    // Plain and bold words share the first way and the italic one has the second. The mark at the
    // end of the paragraph names the first way too, though no word stands there.
    const QString runs = run("", 1) + run("b=\"1\"", 1) + run("i=\"1\"", 2) + "<a:endParaRPr><a:hlinkClick r:id=\"rId1\"/></a:endParaRPr>";
    file.add("master.xml", "slideMaster", page("sldMaster", box(7, {}).replace(QStringLiteral("<a:r><a:t>text 7</a:t></a:r>"), runs)),
        { { "hyperlink", "a.html" }, { "hyperlink", "b.html" } });
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    drawing::AbstractTextFrame *frame = p->designs()->masterItem(0)->getShapeTree()->childAt(0)->textFrame();
    const auto *text = frame ? dynamic_cast<const KTextStreamBase *>(frame->textstream()) : nullptr;
    // The spans 0, 1 and 2 are read below, so there must be at least three.
    ASSERT_TRUE(text && text->data().spans.size() > 2);
    const auto linkOf = [text](int span) { return text->data().spans[span].chp.value(Chp::Actions); };
    EXPECT_TRUE(linkOf(0));
    // The values are compared, not the addresses behind them: equal values mean that both spans
    // share one object, different ones that a new link begins.
    EXPECT_EQ(linkOf(0), linkOf(1));
    EXPECT_NE(linkOf(1), linkOf(2));
    // The last span is the end of the paragraph. New words typed there take over its format, so a
    // link in it would spread to them.
    EXPECT_FALSE(linkOf(text->data().spans.size() - 1)) << "what people write there would lead where a stranger wants";
}

// The chart does not say whether its axis is deleted. In a file from PowerPoint the axis is
// expected to be shown, in one from another maker to be gone.
TEST(DeckReader, whatChartsLeaveOutDependsOnWhoMadeThem)
{
    const QString kind = "http://schemas.openxmlformats.org/drawingml/2006/chart";
    const QString frame = "<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id=\"2\" name=\"C\"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr><p:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"900\" cy=\"900\"/></p:xfrm>"
                          "<a:graphic><a:graphicData uri=\"" + kind + "\"><c:chart xmlns:c=\"" + kind + "\" r:id=\"rId1\"/></a:graphicData></a:graphic></p:graphicFrame>";
    // The name goes into app.xml, and the second value is what the chart must answer for its axis.
    // Nothing else differs between the two passes.
    for (const auto &[maker, isGone] : { std::pair("Microsoft Office PowerPoint", false), std::pair("Some Library", true) }) {
        SmallFile file;
        file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" }, { "extended-properties", "app.xml" } });
        file.addPlain("app.xml", QByteArray("<Properties><Application>") + maker + "</Application></Properties>");
        file.add("main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>", { { "slide", "slide.xml" } });
        file.add("slide.xml", "slide", page("sld", frame), { { "chart", "chart.xml" } });
        // The axis has an id and no c:delete, so whatever the flag says further down was filled in
        // by the reader.
        file.addPlain("chart.xml", "<c:chartSpace xmlns:c=\"" + kind.toUtf8() + "\"><c:chart><c:plotArea><c:catAx><c:axId val=\"1\"/></c:catAx></c:plotArea></c:chart></c:chartSpace>");
        TestPresentation p;
        ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
        const chart::KCTChartLayer *chart = chart::chartOf(p->slides()->item(0)->getShapeTree()->childAt(0));
        ASSERT_TRUE(chart);
        EXPECT_EQ(isGone, chart->shown().flag("c:chart/c:plotArea/c:catAx/c:delete")) << maker;
    }
}

// Markup of a frame that names just the data of the diagram, as rId1 of the page it stands on. The
// page must therefore list the data first; the drawing is found through the dataModelExt inside
// the data.
static QString diagram(int id)
{
    const QString kind = "http://schemas.openxmlformats.org/drawingml/2006/diagram";
    return "<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id=\"" + QString::number(id) + "\" name=\"Ways\"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>"
           "<p:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"900\" cy=\"900\"/></p:xfrm><a:graphic><a:graphicData uri=\"" + kind + "\">"
           "<dgm:relIds xmlns:dgm=\"" + kind + "\" r:dm=\"rId1\"/></a:graphicData></a:graphic></p:graphicFrame>";
}

// The animation points to shape -1. With a single diagram on the page there is just one shape that
// can be meant, so its number is put in; with two the target stays as it is.
TEST(DeckReader, diagramsMoveAfterLibreOfficeForgotTheirNumber)
{
    for (const bool isAlone : { true, false }) {
        SmallFile file;
        file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" }, { "extended-properties", "app.xml" } });
        file.add("app.xml", "extended-properties", "<Properties><Application>LibreOffice/7.4</Application></Properties>");
        file.add("main.xml", "presentation.main", "<p:presentation><p:sldMasterIdLst><p:sldMasterId r:id=\"rId1\"/></p:sldMasterIdLst></p:presentation>",
            { { "slideMaster", "master.xml" } });
        // Box 4 is no diagram and must not be chosen. In the second pass the diagrams 5 and 6 use
        // the same data and drawing, which does not matter here, as just their number counts.
        file.add("master.xml", "slideMaster", page("sldMaster", box(4, {}) + diagram(5) + (isAlone ? QString() : diagram(6)), "<p:timing><p:spTgt spid=\"-1\"/></p:timing>"),
            { { "diagramData", "data.xml" }, { "diagramDrawing", "drawing.xml" } });
        // This rId2 is looked up among the ways of the master and not of the data: it is the
        // drawing, the second one listed there.
        file.add("data.xml", "data", "<x><dataModelExt relId=\"rId2\"/></x>");
        file.add("drawing.xml", "drawing", "<x xmlns:dsp=\"http://schemas.microsoft.com/office/drawing/2008/diagram\"><dsp:spTree><dsp:sp><dsp:spPr/></dsp:sp></dsp:spTree></x>");
        TestPresentation p;
        ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
        const auto *timing = p->designs()->masterItem(0)->getRecord()->rawParts().find("timing", "timing");
        ASSERT_TRUE(timing);
        // The timing is kept as raw markup, so the new number has to be found in its bytes.
        EXPECT_EQ(isAlone, timing->bytes->read().contains("spid=\"5\"")) << timing->bytes->read().toStdString();
    }
}

// The links in the drawing have empty ids. Their targets have to be found through the same words
// in the data, whatever the order of the words.
TEST(DeckReader, drawingsOfDiagramsFindTheirLinksInTheData)
{
    const auto run = [](const char *word, const char *way) {
        return QStringLiteral("<a:r><a:rPr><a:hlinkClick r:id=\"%1\"/></a:rPr><a:t>%2</a:t></a:r>").arg(QLatin1String(way), QLatin1String(word));
    };
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    file.add("main.xml", "presentation.main", "<p:presentation><p:sldMasterIdLst><p:sldMasterId r:id=\"rId1\"/></p:sldMasterIdLst></p:presentation>",
        { { "slideMaster", "master.xml" } });
    file.add("master.xml", "slideMaster", page("sldMaster", diagram(5)), { { "diagramData", "data.xml" }, { "diagramDrawing", "drawing.xml" } });
    // Two sets of numbers meet here. The ids in the runs are ways of data.xml, so rId2 is the
    // second page, while the rId2 of dataModelExt is a way of the master and means the drawing.
    file.add("data.xml", "data", "<x>" + run("one", "rId1") + run("two", "rId2") + "<dataModelExt relId=\"rId2\"/></x>", { { "hyperlink", "one.html" }, { "hyperlink", "two.html" } });
    // The words stand in the opposite order to the data. Matching by position would give the first
    // word the wrong target.
    file.add("drawing.xml", "drawing", "<x xmlns:dsp=\"http://schemas.microsoft.com/office/drawing/2008/diagram\"><dsp:spTree><dsp:sp><dsp:spPr/><dsp:txBody><a:bodyPr/><a:p>"
            + run("two", "") + run("one", "") + "</a:p></dsp:txBody></dsp:sp></dsp:spTree></x>");
    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    const auto *group = dynamic_cast<drawing::GroupShape *>(p->designs()->masterItem(0)->getShapeTree()->childAt(0));
    ASSERT_TRUE(group && group->childCount());
    const auto *text = dynamic_cast<const KTextStreamBase *>(group->childAt(0)->textFrame()->textstream());
    QStringList found;
    for (const auto &span : text->data().spans) {
        // The property holds an object's address as a number, so it has to be turned back into a
        // pointer before its interface can be asked for.
        const auto actions = zbase::queryInterface<IKActionSettingsImpl>(reinterpret_cast<IUnknown *>(span.chp.value(Chp::Actions)));
        tv_stdptr<IKActionSettingImpl> click;
        tv_stdptr<IKHyperlink> link;
        // Stops at the first step that gives nothing, so spans without a click or link, such as
        // the end of the paragraph, add no entry.
        if (actions && SUCCEEDED(actions->GetItem(IKActionSettingsImpl::MouseClick, click.put())) && SUCCEEDED(click->GetHyperlink(link.put())) && link)
            found.append(QString::fromUtf16(link->GetAddress()));
    }
    EXPECT_EQ(found, QStringList({ "two.html", "one.html" }));
}

// A line break that is written as %0A in a target or in the title of a slide has to stay written
// that way in the finished address.
TEST(DeckReader, addressesHaveOneLine)
{
    const struct { const char *target, *action; } cases[] = {
        { "notes%0Atouch pwned%0A.txt", "" },
        { "https://a.example/tool.git", "ppaction://hlinkpres?slideindex=1&amp;slidetitle=a%0Atouch pwned%0A" },
    };
    for (const auto &c : cases) {
        SmallFile file;
        file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
        file.add("main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>", { { "slide", "slide.xml" } });
        // The action is put into an attribute of XML as it is, which is why the case above writes
        // &amp; for a plain ampersand.
        file.add("slide.xml", "slide", page("sld", box(7, {}, QStringLiteral("<a:hlinkClick r:id=\"rId1\" action=\"%1\"/>").arg(QLatin1String(c.action)))), { { "hyperlink", c.target } });
        TestPresentation p;
        ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
        tv_stdptr<IKHyperlinkMgr> links;
        tv_stdptr<IKHyperlink> link;
        p->hyperlinkManager(links.put());
        ASSERT_EQ(S_OK, links->GetItem(0, link.put())) << c.target;
        // Joins both halves, because the escaped breaks of the first case come from the target and
        // those of the second from the action.
        const QString address = outsideAddress(toQString(link->GetAddress()), toQString(link->GetSubAddress()));
        EXPECT_TRUE(address.contains(QLatin1String("%0Atouch pwned%0A"))) << address.toStdString();
    }
}

// One run with Latin and Japanese letters and no language is read by people with different
// settings. It is split by script for Japanese users and left whole for German ones.
TEST(DeckReader, runsWithoutALanguageGetThatOfTheirScript)
{
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    file.add("main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>", { { "slide", "slide.xml" } });
    file.add("slide.xml", "slide", page("sld", box(7, {}).replace(QStringLiteral("text 7"), QString::fromUtf8("abc漢字 def"))));
    // Reads the file as somebody with the given language would and returns where each span begins
    // with its language, or 0 where the format has none.
    const auto languages = [&file](const QString &people) {
        zrt::i18n::setLanguage(people);
        TestPresentation p;
        // EXPECT instead of ASSERT, because the latter returns without a value and so cannot stand
        // in a function that returns one.
        EXPECT_EQ(S_OK, readBytes(p, file.bytes()));
        const auto *text = dynamic_cast<const KTextStreamBase *>(p->slides()->item(0)->getShapeTree()->childAt(0)->textFrame()->textstream());
        std::vector<std::pair<int, qint64>> found;
        // A span knows its length but not its start, so the lengths are added up. i++ stands
        // inside that sum and moves on after the length of the current span is read.
        for (int i = 0, at = 0; i < text->data().spans.size(); at += text->data().spans.at(i++).length) {
            const zav::KPropertyBagRef &format = text->data().spans.at(i).chp;
            found.push_back({ at, format.has(Chp::Language) ? format.value(Chp::Language) : 0 });
        }
        // The language holds for the whole program, so it is put back before the next reading or
        // test.
        zrt::i18n::setLanguage({});
        return found;
    };
    constexpr int English = 1033, Japanese = 1041;
    using Found = std::vector<std::pair<int, qint64>>;
    // The letters abc take 0 to 2, the two Japanese ones and the space behind them 3 to 5, and def
    // begins at 6. The space thus belongs to the Japanese span and makes none of its own.
    EXPECT_EQ((Found { { 0, English }, { 3, Japanese }, { 6, English } }), languages(QStringLiteral("ja_JP")));
    EXPECT_EQ((Found { { 0, 0 } }), languages(QStringLiteral("de_DE")));
}

// One file with most of what can hang on a slide: layout, notes, comments, sections, transition
// and links, mixed with a number that is too great, a number used twice, a broken slide and a
// layout that is not in the package.
TEST(DeckReader, slidesBringWhatBelongsToThem)
{
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    // The slides come in the order s1, s2, s3, s4, through rId2, rId3, rId4 and rId7. The first
    // number is too great and the fourth repeats the second; the section names the first slide by
    // its great number, so it has to follow when that number changes.
    file.add("main.xml", "presentation.main",
        "<p:presentation firstSlideNum=\"5\"><p:sldMasterIdLst><p:sldMasterId r:id=\"rId1\"/>"
        "</p:sldMasterIdLst><p:notesMasterIdLst><p:notesMasterId r:id=\"rId5\"/></p:notesMasterIdLst><p:sldIdLst>"
        "<p:sldId id=\"2147138269\" r:id=\"rId2\"/><p:sldId id=\"256\" r:id=\"rId3\"/><p:sldId id=\"300\" "
        "r:id=\"rId4\"/><p:sldId id=\"256\" r:id=\"rId7\"/></p:sldIdLst>"
        "<p:sldSz cx=\"9144000\" cy=\"6858000\"/><p:extLst><p:ext "
        "uri=\"{521415D9-36F7-43E2-AB2F-B90AF26B5E84}\"><p:sectionLst>"
        "<p:section name=\"Begin\"><p:sldIdLst><p:sldId id=\"2147138269\"/><p:sldId "
        "id=\"300\"/></p:sldIdLst></p:section></p:sectionLst>"
        "</p:ext><p:ext uri=\"{unknown}\"/></p:extLst></p:presentation>",
        { { "slideMaster", "master.xml" }, { "slide", "s1.xml" }, { "slide", "s2.xml" }, { "slide", "s3.xml" },
            { "notesMaster", "notes.xml" }, { "commentAuthors", "authors.xml" }, { "slide", "s4.xml" } });
    file.add("master.xml", "slideMaster", page("sldMaster", box(2, "<p:ph type=\"title\"/>"),
        "<p:sldLayoutIdLst><p:sldLayoutId r:id=\"rId1\"/></p:sldLayoutIdLst>"), { { "slideLayout", "layout.xml" } });
    // page() uses its first argument for the opening and the closing tag. The attribute must be
    // taken out of the closing one again, or the markup would not be well formed.
    file.add("layout.xml", "slideLayout", page("sldLayout type=\"title\"", box(2, "<p:ph type=\"ctrTitle\"/>")).replace(
        "</p:sldLayout type=\"title\">", "</p:sldLayout>"), { { "slideMaster", "master.xml" } });
    file.add("notes.xml", "notesMaster", page("notesMaster", {}));
    file.add("authors.xml", "commentAuthors",
        "<p:cmAuthorLst><p:cmAuthor id=\"3\" name=\"Ann\" initials=\"A\"/></p:cmAuthorLst>");
    file.add("s1.xml", "slide", page("sld", box(2, "<p:ph type=\"ctrTitle\"/>"), "<p:transition spd=\"slow\"/>"),
        { { "slideLayout", "layout.xml" }, { "notesSlide", "n1.xml" }, { "comments", "c1.xml" } });
    file.add("n1.xml", "notesSlide", page("notes", box(2, "<p:ph type=\"body\" idx=\"1\"/>")));
    // The second comment names author 4, who is not in the list of authors. The first one has the
    // index 1, from which Ann's last index has to be found.
    file.add("c1.xml", "comments", "<p:cmLst><p:cm authorId=\"3\" dt=\"2007-10-23T09:14:49.723\" idx=\"1\">"
        "<p:pos x=\"100\" y=\"20\"/><p:text>Why?</p:text></p:cm><p:cm authorId=\"4\" idx=\"1\"><p:text>I agree</p:text></p:cm></p:cmLst>");
    file.add("s2.xml", "slide",
        page("sld", box(2, {}, "<a:hlinkClick r:id=\"rId2\" action=\"ppaction://hlinksldjump\"/>")),
        { { "slideLayout", "layout.xml" }, { "slide", "s1.xml" } });
    file.add("s4.xml", "slide", page("sld", {}), { { "slideLayout", "layout.xml" } });
    // The markup ends in the middle of a second shape, and gone.xml is not in the package. The
    // first shape and a layout for the slide are expected all the same.
    file.add("s3.xml", "slide", "<p:sld><p:cSld><p:spTree>" + box(2, {}) + "<p:sp><p:broken",
        { { "slideLayout", "gone.xml" } });

    TestPresentation p;
    ASSERT_EQ(S_OK, readBytes(p, file.bytes()));
    int count = 0, number = 0;
    p->slides()->getCount(&count);
    ASSERT_EQ(4, count);
    p->slides()->item(3)->getSlideId(&number);
    // 256 and 300 are taken by slides of the file and 257 went to the first slide, so 258 is the
    // next free number. The mask takes off the other bits that getSlideId() returns with it.
    EXPECT_EQ(258, number & SlideNumberMask) << "another slide has its number already";
    ISlide *first = p->slides()->item(0), *last = p->slides()->item(2);
    first->getSlideId(&number);
    const int firstNumber = number & SlideNumberMask;
    EXPECT_EQ(257, firstNumber) << "the file's own number is too great";
    EXPECT_EQ("text 2", textOf(first->getShapeTree()->childAt(0)));
    EXPECT_EQ("text 2", textOf(last->getShapeTree()->childAt(0))) << "what stands before the damage";
    EXPECT_EQ(first->getFollowedSlide(), last->getFollowedSlide()) << "in place of the layout that is missing";
    const auto *title = dynamic_cast<VynIndividualShape *>(first->getShapeTree()->childAt(0));
    ASSERT_TRUE(title && title->follow());
    // The title of the slide has to follow the shape in the layout itself, not merely look like
    // it.
    EXPECT_EQ(title->follow(), first->getFollowedSlide()->getShapeTree()->childAt(0));
    EXPECT_EQ("text 2", textOf(first->getNotesPage()->getShapeTree()->childAt(0)));
    EXPECT_TRUE(first->getRecord()->rawParts().find("transition", "transition"));
    EXPECT_TRUE(p->getRecord()->rawParts().find("presentation/extLst", "ext"));

    tv_stdptr<IComments> comments;
    tv_stdptr<IComment> comment;
    ASSERT_EQ(S_OK, first->getComments(comments.put()));
    ASSERT_EQ(S_OK, comments->Item(0, comment.put()));
    EXPECT_EQ(u"Ann", std::u16string(comment->GetAuthorName()));
    tv_stdptr<ICommentAuthors> authors;
    tv_stdptr<ICommentAuthor> ann;
    p->getCommentAuthors(authors.put());
    ASSERT_EQ(S_OK, authors->Item(0, ann.put()));
    EXPECT_EQ(1, ann->GetLastIndex()) << "though the file doesn't say so";
    // Ben becomes the second author after the file was read. A comment that merely remembered a
    // place behind the end of the list would now show his name; it has to go on saying "?".
    authors->FindOrAdd(u"Ben", u"B");
    tv_stdptr<IComment> forged;
    ASSERT_EQ(S_OK, comments->Item(1, forged.put()));
    EXPECT_EQ(u"?", std::u16string(forged->GetAuthorName())) << "nobody said that, and the next author didn't either";
    int x = 0, y = 0;
    comment->GetPosition(&x, &y);
    // Positions are converted by the factor 2.5: 100 becomes 250 and 20 becomes 50.
    EXPECT_EQ(250, x);
    EXPECT_EQ(50, y);

    tv_stdptr<ISections> sections;
    p->getSections(sections.put());
    ASSERT_EQ(1, sections->getCount());
    // The section named the first slide by its old number and must now have the new one, while 300
    // was valid and stays.
    EXPECT_EQ(firstNumber, sections->getSection(0)->getSlideAt(0));
    EXPECT_EQ(300, sections->getSection(0)->getSlideAt(1));

    tv_stdptr<IKHyperlinkMgr> links;
    tv_stdptr<IKHyperlink> link;
    p->hyperlinkManager(links.put());
    ASSERT_EQ(S_OK, links->GetItem(0, link.put()));
    // The link of the second slide led to the part s1.xml. It is kept as number, position and
    // title of that slide, with the new number 257.
    EXPECT_EQ(u"257,1,Slide 1", std::u16string(link->GetSubAddress()));
}

// Nobody sees where they lead, and others would learn of a folder or server of people's.
TEST(DeckReader, slidesBringNoWayToTheirLibraryIntoFormsOfOthers)
{
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    file.add("main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>", { { "slide", "slide.xml" } });
    // Two of the four ways concern the library: the address of the slide's source and a part with
    // more about it. The other two are parts of add-ins, of which drawn.xml leads on to a picture
    // outside the file.
    file.add("slide.xml", "slide", page("sld", {}), { { "slideUpdateUrl", "file:///srv/library/old.pptx" }, { "slideUpdateInfo", "update.xml" }, { "customXml", "data.xml" }, { "customXml", "drawn.xml" } });
    file.addPlain("drawn.xml", "of another add-in", { { "image", "http://library.example/seen.png" } });
    file.addPlain("update.xml", "from a library", { { "slideUpdateUrl", "http://library.example/old.pptx" } });
    file.addPlain("data.xml", "of an add-in");
    const QByteArray talk = file.bytes();
    for (const bool isForm : { false, true }) {
        TestPresentation presentation;
        zbase::tv_stdptr<IKDrawingDataMgr> data;
        presentation->getDrawingDataManager(data.put());
        // Has to be set before the file is read, since the reader and the saving both work with
        // this document's folder of links.
        drawing::linkFolderOf(data->pictureStore()).setMayGoBack(isForm);
        {
            const TestStep step(presentation);
            // Declared after the step and therefore destroyed before it, so the work on the links
            // still belongs to the step. The braces end both before the document is saved.
            const WholeLinks fromElsewhere(presentation.document.get(), { true });
            ASSERT_EQ(S_OK, readBytes(presentation, talk));
        }
        const auto saved = opc::Package::fromBytes(savedBytes(presentation));
        ASSERT_TRUE(saved);
        QByteArray all;
        int ways = 0;
        for (const QString &part : saved->partNames()) {
            // The contents of all parts are joined, so the checks below find a text in whatever
            // part it was saved.
            all += saved->read(part);
            EXPECT_TRUE(saved->relationships(part).all("image").empty()) << "other programs would load it";
            ways += int(saved->relationships(part).all("slideUpdateUrl").size());
        }
        // Outside of forms both ways are kept: the one of the slide and the one of update.xml. In
        // a form neither may remain.
        EXPECT_EQ(isForm ? 0 : 2, ways);
        EXPECT_EQ(!isForm, all.contains("from a library"));
        // The data of an add-in has nothing to do with the library and has to survive in both
        // cases.
        EXPECT_TRUE(all.contains("of an add-in"));
    }
}

// Whoever sent the form read in its markup in which folders people keep their files.
TEST(DeckReader, keptMarkupTellsFormsOfOthersNoFolder)
{
    const struct {
        const char *target, *inForm; ///< null: another name
    } cases[] = {
        { "file:///srv/clients/offer.docx", nullptr },
        { "../clients/offer.docx", nullptr },
        { "offer.docx", "offer.docx" },
        { "mailto:ann@firm.example?subject=a/b", "mailto:ann@firm.example?subject=a/b" },
        { "https://firm.example/offer.docx", "https://firm.example/offer.docx" },
    };
    SmallFile file;
    SmallFile::Ways ways;
    // The ways follow the order of the cases, so rId1 to rId5 of the runs below, and index i of
    // the checks, belong to the same case.
    for (const auto &c : cases)
        ways.push_back({ "hyperlink", c.target });
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    file.add("main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>",
        { { "slide", "slide.xml" }, { "http://schemas.microsoft.com/office/2018/10/relationships/authors", "authors.xml" } });
    file.addPlain("authors.xml", "<x><author id=\"{1}\" name=\"Ann\"/></x>");
    QString words;
    for (size_t i = 1; i <= std::size(cases); ++i)
        words += QStringLiteral("<a:r><a:rPr><a:hlinkClick r:id=\"rId%1\"/></a:rPr><a:t>%1</a:t></a:r>").arg(i);
    file.add("slide.xml", "slide", page("sld", diagram(5)), { { "diagramData", "data.xml" }, { "http://schemas.microsoft.com/office/2018/10/relationships/comments", "remarks.xml" } });
    file.add("data.xml", "data", "<x>" + words + "</x>", ways);
    // The same words and ways stand in the data of the diagram and in the remarks, two parts whose
    // markup is kept as it is. That is why two parts with links are expected in the end.
    file.add("remarks.xml", "remarks", "<x><cm id=\"{2}\" authorId=\"{1}\"><txBody><a:p>" + words + "</a:p></txBody></cm></x>", ways);
    const QByteArray talk = file.bytes();
    for (const bool isForm : { false, true }) {
        // Markup can reach a form in two ways, by reading a file straight into it or by copying a
        // slide from another document. Both have to treat the links alike.
        for (const bool isCopied : { false, true }) {
            TestPresentation source, presentation;
            zbase::tv_stdptr<IKDrawingDataMgr> data;
            presentation->getDrawingDataManager(data.put());
            drawing::LinkFolder &places = drawing::linkFolderOf(data->pictureStore());
            // Just the document that receives the slide is marked as a form. The source stays an
            // ordinary document, so its links are still whole when the slide is copied.
            places.setOfStrangers(isForm);
            if (isCopied) {
                zbase::tv_stdptr<ISlide> copy;
                ASSERT_EQ(S_OK, readBytes(source, talk));
                ASSERT_EQ(S_OK, copySlide(source->slides()->item(0), presentation.addLayout(presentation.addMaster()), 0, copy.put()));
            } else {
                const TestStep step(presentation);
                const WholeLinks fromElsewhere(presentation.document.get(), { true });
                ASSERT_EQ(S_OK, readBytes(presentation, talk));
            }
            const auto saved = opc::Package::fromBytes(savedBytes(presentation));
            ASSERT_TRUE(saved);
            int parts = 0;
            for (const QString &part : saved->partNames()) {
                const auto links = saved->relationships(part).all("hyperlink");
                parts += !links.empty();
                for (size_t i = 0; i < links.size(); ++i) {
                    // fromLatin1() makes a null string of a null pointer, which the next check
                    // takes for "some drawn name". Outside of forms the target is compared with
                    // the original one.
                    const QString target = links[i]->target, expected = QString::fromLatin1(isForm ? cases[i].inForm : cases[i].target);
                    EXPECT_TRUE(expected.isNull() ? isDrawnName(target) : target == expected) << part.toStdString() << ": " << target.toStdString() << isForm << isCopied;
                    // Looked at for the first case in a form alone. The saved name tells nothing
                    // of the folder, but the document's own folder of links still has to know the
                    // path behind it.
                    EXPECT_TRUE(!isForm || i || places.meaningOf(nameOfClick(target)) == "/srv/clients/offer.docx") << "it goes on leading there on this computer";
                }
            }
            EXPECT_EQ(2, parts) << isForm << isCopied;
        }
    }
}

// Clicks on people's address did nothing for whoever got the form back.
TEST(DeckReader, mailsAndCallsGoOnWorkingInFormsOfOthers)
{
    for (const char *address : { "mailto:ann@firm.example?subject=a/b", "tel:+49301234" }) {
        SmallFile file;
        file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
        file.add("main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>", { { "slide", "slide.xml" } });
        file.add("slide.xml", "slide", page("sld", box(2, {}, "<a:hlinkClick r:id=\"rId1\"/>")), { { "hyperlink", address } });
        TestPresentation form;
        zbase::tv_stdptr<IKDrawingDataMgr> data;
        zbase::tv_stdptr<IKHyperlinkMgr> links;
        zbase::tv_stdptr<IKHyperlink> link;
        form->getDrawingDataManager(data.put());
        drawing::linkFolderOf(data->pictureStore()).setOfStrangers(true);
        const TestStep step(form);
        const WholeLinks fromElsewhere(form.document.get(), { true });
        ASSERT_EQ(S_OK, readBytes(form, file.bytes()));
        // Called by hand, as the address is looked at while the object still lives.
        fromElsewhere.apply();
        form->hyperlinkManager(links.put());
        ASSERT_EQ(S_OK, links->GetItem(0, link.put()));
        // Mail and phone addresses name no folder, so they must come through unchanged although
        // the document is a form. The slash in the subject must not be taken for one of a path.
        EXPECT_EQ(address, toQString(link->GetAddress()));
    }
}

// Without a host the reader can just report that a password is needed. With one it asks again and
// again, counting the attempts from 0, until a password fits or the host gives no answer.
TEST(DeckReader, asksForThePasswordUntilItFits)
{
    struct User : zbase::KFakeUnknown<IKFilterEventNotify> {
        QStringList answers;
        HRESULT onEvent(uint32_t event, ZVALUE attempt, VARIANT *value) override
        {
            // Failing is how this host gives up. With one answer, attempt 0 gets it and attempt 1
            // ends the reading.
            if (event != OpenPassword || int(attempt) >= answers.size())
                return E_FAIL;
            // Must come before the new type and text are set, since it frees what the value holds;
            // afterwards the old text could no longer be reached.
            VariantClear(value); // the hint
            value->vt = VT_BSTR;
            value->bstrVal = bstrFrom(answers[int(attempt)]);
            return S_OK;
        }
    };
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    file.add("main.xml", "presentation.main", "<p:presentation/>");
    const QByteArray bytes = opc::encryptPackage(file.bytes(), { "right" });
    User user;
    TestPresentation first, second;
    EXPECT_EQ(IoPasswordNeeded, readBytes(first, bytes));
    user.answers = QStringList { "wrong" };
    EXPECT_EQ(IoStoppedByUser, readBytes(first, bytes, &user)) << "gave up";
    user.answers = QStringList { "wrong", "right" };
    // Attempt 0 gives the wrong password and attempt 1 the right one, so the reader has to go on
    // after a failure.
    EXPECT_EQ(S_OK, readBytes(second, bytes, &user));
    EXPECT_TRUE(second->designs()->masterItem(0)) << "a document without design gets one";
}

// Counts the shapes of each slide in the markup without the program's reader and compares them
// with what the program has after reading.
TEST(DeckReader, samplesArriveWhole)
{
    for (const QString &path : sampleDecks()) {
        TestPresentation p;
        EXPECT_EQ(S_OK, readFile(p, path)) << path.toStdString();
        EXPECT_TRUE(p->designs()->masterItem(0)) << path.toStdString();
        // Opens the file a second time as a bare package, so that an error of the reader cannot
        // show up in the expected numbers too.
        const auto package = opc::Package::open(path);
        const opc::Relationship *main = package->relationships({}).first("officeDocument");
        xml::Reader reader(package->read(main->target));
        reader.readRoot();
        std::vector<int> wanted, found;
        each(reader, { "sldIdLst"_x }, [&] {
            // A slide whose id leads to no way is not expected, so it is left out of the wanted
            // numbers.
            if (const auto *way = package->relationships(main->target).find(reader.relation("id"_x)))
                wanted.push_back(shapeCount(package->read(way->target)));
        });
        int slides = 0;
        p->slides()->getCount(&slides);
        for (int i = 0; i < slides; ++i)
            found.push_back(p->slides()->item(i)->getShapeTree()->childCount());
        // Comparing the lists checks the number of slides, their order and the shapes of each at
        // once.
        EXPECT_EQ(wanted, found) << path.toStdString();
    }
}

/// The points with their words, and which lies below which: all that simple programs write of a diagram.
static QByteArray onlyPoints(const QByteArray &data)
{
    xml::Element model = xml::Element::parse(data);
    for (const char *name : { "dgm:ptLst", "dgm:cxnLst" }) {
        // A reference, so that erasing below changes the model that is written out at the end.
        std::vector<xml::Element> &all = model.child(name)->children;
        // Removes nameless entries, such as text between elements, and those with a type other
        // than doc. Points without a type hold the words and connections without one tell which
        // lies below which; points and links for the presentation have a type and go.
        const auto isOther = [](const xml::Element &own) { return own.name.isEmpty() || !(own.attribute("type").isEmpty() || own.attribute("type") == "doc"); };
        all.erase(std::remove_if(all.begin(), all.end(), isOther), all.end());
    }
    return model.document();
}

/// change: of a part's content, by its type.
static QByteArray changedParts(const QByteArray &deck, const std::function<QByteArray(const QByteArray &type, QByteArray content)> &change)
{
    // Copies the package part by part and lets the callback change contents only. Names, types and
    // ways between the parts stay the same, so the result differs from the deck in nothing else.
    const auto package = opc::Package::fromBytes(deck);
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    for (const QString &part : package->partNames()) {
        const QByteArray type = package->contentType(part).toLatin1();
        writer.add(part, type, change(type, package->read(part)));
        writer.setRelationships(part, package->relationships(part));
    }
    // The ways of the package itself belong to no part, so the loop above misses them. Without
    // them no reader would find the main part.
    writer.setRelationships({}, package->relationships({}));
    // The package has to be finished before the buffer is read, or its end would be lacking.
    EXPECT_TRUE(writer.finish());
    return buffer.data();
}

// Whole keeps the data of a diagram but for the names of its colours; OnlyPoints cuts it down with
// onlyPoints().
enum class KeptData { Whole, OnlyPoints };

/// Some programs leave the drawing to whoever reads the file.
static QByteArray withoutDrawings(const QByteArray &deck, KeptData kept = KeptData::Whole)
{
    // The drawing part stays in the package with its way but holds no shapes, so the reader has to
    // lay the diagram out itself.
    return changedParts(deck, [kept](const QByteArray &type, QByteArray content) {
        if (type.contains("diagramDrawing"))
            return QByteArray("<drawing/>");
        // The condition covers both tests before the question mark. Other parts have the names of
        // their colour sets changed, so the program cannot look those up in its own catalogue.
        return kept == KeptData::OnlyPoints && type.contains("diagramData") ? onlyPoints(content) : content.replace("urn:vyn:diagram:colors:", "urn:others:");
    });
}

// A diagram laid out while reading must not jump when people merely choose other colours.
TEST(DeckReader, diagramsWithoutADrawingStayAsTheyAreShown)
{
    using namespace drawing;
    const auto diagramOf = [](TestPresentation &p) { return dynamic_cast<GroupShape *>(p->slides()->item(0)->getShapeTree()->childAt(0)); };
    const auto placesOf = [](const GroupShape *group) {
        std::vector<QRectF> places;
        for (int i = 0; i < group->childCount(); ++i)
            places.push_back(group->childAt(i)->transform2D()->rect());
        return places;
    };
    TestPresentation p, again;
    p.addSlide(p.addLayout(p.addMaster()));
    {
        const TransactionLockGuard unrecorded(p.document.get(), true);
        smartart::DataModel model;
        model.setOutline({ { 0, "one", {} }, { 0, "two", {} } });
        const QRectF place(100, 100, 400, 200);
        GroupShape *group = makeDiagram(p->slides()->item(0)->getShapeTree(), QStringLiteral("urn:vyn:diagram:steps"), &place, &model);
        // The shape is stretched before saving, so the first shape no longer has the size that the
        // layout gave it.
        group->childAt(0)->setExtents(group->childAt(0)->extents() * 4); // reaches out of the diagram
    }
    ASSERT_EQ(S_OK, readBytes(again, withoutDrawings(savedBytes(p))));
    GroupShape *group = diagramOf(again);
    ASSERT_TRUE(group && group->childCount() > 1);
    // Noted after reading and before the change, so the test compares two states of the same
    // document and not the file with the document.
    const std::vector<QRectF> before = placesOf(group);
    const TransactionLockGuard unrecorded(again.document.get(), true);
    smartart::Diagram diagram(group);
    // The last set of the catalogue is taken to have a real change of colours; the layout stays
    // the same.
    diagram.colors = smartart::colorSets().back().definition;
    EXPECT_TRUE(diagram.apply());
    EXPECT_EQ(before, placesOf(group));
}

// The file's words came back with the next style, and others read them in what was saved.
TEST(DeckReader, diagramsOfSimpleProgramsKeepWhatPeopleDoToTheirShapes)
{
    using namespace drawing;
    const auto diagramOf = [](TestPresentation &p) { return dynamic_cast<GroupShape *>(p->slides()->item(0)->getShapeTree()->childAt(0)); };
    // Writes the words of each child, with a star where the fill is the test's colour, joined by
    // bars. One string thus shows lost words, lost fills and changed order.
    const auto look = [](const GroupShape *group) {
        QStringList look;
        for (int i = 0; i < group->childCount(); ++i)
            look.append(textOf(group->childAt(i)) + (group->childAt(i)->fill() == Fill(Color::fromRgb(0x123456)) ? "*" : ""));
        return look.join('|').toStdString();
    };
    // Writes level and text of each line, for example "0one 1below 0two " for the model below.
    const auto outlineOf = [](GroupShape *group) {
        std::string words;
        for (const smartart::OutlineLine &line : smartart::Diagram(group).model.outline())
            words += std::to_string(line.level) + line.text.toStdString() + ' ';
        return words;
    };
    // Each layout places shapes and words in its own way, so each is tested; the trace names the
    // one that fails.
    for (const smartart::CatalogueEntry &layout : smartart::layouts()) {
        SCOPED_TRACE(layout.id.toStdString());
        TestPresentation p, simple, saved;
        p.addSlide(p.addLayout(p.addMaster()));
        {
            const TransactionLockGuard unrecorded(p.document.get(), true);
            smartart::DataModel model;
            model.setOutline({ { 0, "one", {} }, { 1, "below", {} }, { 0, "two", {} } });
            const QRectF place(100, 100, 400, 200);
            makeDiagram(p->slides()->item(0)->getShapeTree(), layout.id, &place, &model);
        }
        ASSERT_EQ(S_OK, readBytes(simple, withoutDrawings(savedBytes(p), KeptData::OnlyPoints)));
        GroupShape *group = diagramOf(simple);
        ASSERT_TRUE(group && group->childCount() > 1);
        const TransactionLockGuard unrecorded(simple.document.get(), true);
        for (int i = 0; i < group->childCount(); ++i) {
            // Shapes without words, such as arrows, are left as they are, so that they can show
            // whether the change of style gives them the fill by mistake.
            if (textOf(group->childAt(i)).isEmpty())
                continue;
            group->childAt(i)->textFrame()->textstream()->InsertText(0, 0, u"my ", 3, nullptr, 0);
            group->childAt(i)->setFill(Fill(Color::fromRgb(0x123456)));
        }
        // Both are noted after the edits and before saving. They hold the words with "my " in
        // front, which is what has to remain, not the words of the file.
        const std::string seen = look(group), points = outlineOf(group);
        ASSERT_EQ(S_OK, readBytes(saved, savedBytes(simple)));
        const TransactionLockGuard alsoUnrecorded(saved.document.get(), true);
        // Checks the document in which people typed as well as the one read from what was saved,
        // since the words could be lost in either.
        for (GroupShape *own : { group, diagramOf(saved) }) {
            EXPECT_EQ(points, outlineOf(own));
            smartart::Diagram diagram(own);
            // Any style but the first will do; applying it builds the look anew, which is when old
            // words would come back.
            diagram.style = smartart::quickStyles()[1].definition;
            EXPECT_TRUE(diagram.apply());
            EXPECT_EQ(seen, look(own));
        }
    }
}

// The next layout showed the file's words instead of what people had typed, or nothing.
TEST(DeckReader, wordsInDrawingsThatNameNoPointsStay)
{
    using namespace drawing;
    const auto diagramOf = [](TestPresentation &p) { return dynamic_cast<GroupShape *>(p->slides()->item(0)->getShapeTree()->childAt(0)); };
    const auto outlineOf = [](GroupShape *group) {
        QStringList words;
        for (const smartart::OutlineLine &line : smartart::Diagram(group).model.outline())
            words.append(line.text);
        return words.join(' ').toStdString();
    };
    const struct {
        // Three ways in which the names in a drawing fail to lead to points: they name others, the
        // attribute has another name, or all shapes share the name 0. The text before is replaced
        // by the text after.
        const char *name, *before, *after;
    } drawings[] = { { "other names", " modelId=\"{", " modelId=\"{F" }, { "no names", " modelId=", " other=" }, { "one name for all", " modelId=\"", " modelId=\"0\" other=\"" } };
    for (const auto &names : drawings) {
        for (const smartart::CatalogueEntry &layout : smartart::layouts()) {
            SCOPED_TRACE(names.name + (' ' + layout.id.toStdString()));
            TestPresentation p, strange;
            p.addSlide(p.addLayout(p.addMaster()));
            {
                const TransactionLockGuard unrecorded(p.document.get(), true);
                smartart::DataModel model;
                // "one" stands there twice, so the words alone do not tell whether a shape belongs
                // to the first or the third point.
                model.setOutline({ { 0, "one", {} }, { 0, "two", {} }, { 0, "one", {} } });
                const QRectF place(100, 100, 400, 200);
                makeDiagram(p->slides()->item(0)->getShapeTree(), layout.id, &place, &model);
            }
            // Just the drawing is changed. The data keeps its own names, so the two no longer fit
            // together.
            ASSERT_EQ(S_OK, readBytes(strange, changedParts(savedBytes(p), [&names](const QByteArray &type, QByteArray content) {
                return type.contains("diagramDrawing") ? content.replace(names.before, names.after) : content;
            })));
            GroupShape *group = diagramOf(strange);
            ASSERT_TRUE(group && group->childCount());
            EXPECT_EQ("one two one", outlineOf(group));
            const TransactionLockGuard unrecorded(strange.document.get(), true);
            std::vector<AbstractShape *> written;
            AbstractShape *silent = nullptr;
            for (int i = 0; i < group->childCount(); ++i) {
                AbstractShape *shape = group->childAt(i);
                if (!textOf(shape).isEmpty())
                    written.push_back(shape);
                else if (shape->makeTextFrame())
                    silent = shape;
            }
            std::string wanted = "one two one";
            // Inserts exactly three letters at the start, so words given here must have that
            // length, as "my ", "no " and "yes" do.
            const auto type = [](AbstractShape *shape, const char16_t *words) { wholeText(shape->textFrame()).stream()->InsertText(0, 0, words, 3, nullptr, 0); };
            // Three shapes with words mean one for each point, so the second and the third can be
            // told apart by position. Layouts that show the words in another number of shapes skip
            // these edits.
            if (written.size() == 3) {
                type(written[1], u"my ");
                type(written[2], u"no ");
                wanted = "one my two no one";
            }
            if (silent) {
                type(silent, u"yes");
                // Words typed into a shape that belonged to no point are expected as a new line at
                // the end of the outline.
                wanted += " yes";
            }
            EXPECT_EQ(wanted, outlineOf(group));
            smartart::Diagram diagram(group);
            diagram.model.addAfter({});
            EXPECT_TRUE(diagram.apply());
            // The empty point that was added gives an empty text, so joining leaves one space at
            // the end. The words typed before must have reached the model, as the shapes were
            // built anew from it.
            EXPECT_EQ(wanted + ' ', outlineOf(group));
        }
    }
}

// A diagram that the reader had to draw itself has to take new theme colours at once. The open
// document must look the same as the one read after saving.
TEST(DeckReader, diagramsWithoutADrawingTakeOtherThemeColoursAtOnce)
{
    using namespace drawing;
    // The documents follow one another: p makes the diagram, colorful gives it a range of colours,
    // seen reads it without its drawing and gets the new theme, and saved is read from that.
    TestPresentation p, colorful, seen, saved;
    p.addSlide(p.addLayout(p.addMaster()));
    {
        const TransactionLockGuard unrecorded(p.document.get(), true);
        smartart::DataModel model;
        model.setOutline({ { 0, "one", {} }, { 0, "two", {} }, { 0, "three", {} } });
        const QRectF place(100, 100, 400, 200);
        makeDiagram(p->slides()->item(0)->getShapeTree(), QStringLiteral("urn:vyn:diagram:steps"), &place, &model);
    }
    ASSERT_EQ(S_OK, readBytes(colorful, savedBytes(p)));
    {
        const TransactionLockGuard unrecorded(colorful.document.get(), true);
        smartart::Diagram diagram(dynamic_cast<GroupShape *>(colorful->slides()->item(0)->getShapeTree()->childAt(0)));
        diagram.colors = smartart::findEntry(smartart::colorSets(), QStringLiteral("urn:vyn:diagram:colors:range3"))->definition;
        ASSERT_TRUE(diagram.apply());
    }
    ASSERT_EQ(S_OK, readBytes(seen, withoutDrawings(savedBytes(colorful))));
    const TransactionLockGuard unrecorded(seen.document.get(), true);
    ThemeColorScheme colors;
    for (int i = Color::Dark1; i <= Color::FollowedHyperlink; ++i)
        colors.setColor(Color::SchemeColor(i), Color::fromRgb(unsigned(i) * 0x15310B));
    // The slide follows its layout and the layout its master, so going up twice reaches the page
    // whose theme is changed.
    ASSERT_EQ(S_OK, setThemeParts(seen->slides()->item(0)->getFollowedSlide()->getFollowedSlide(), { &colors }));
    ASSERT_EQ(S_OK, readBytes(saved, savedBytes(seen)));
    const auto shown = [](TestPresentation &from) { return paintSlide(from->slides()->item(0), { 160, 120 }); };
    // Small pictures are enough here, since a wrong colour fills whole shapes.
    EXPECT_TRUE(shown(seen) == shown(saved));
}
