/*
 * Checks decks in the binary format by a round trip: a test builds something on the first slide,
 * saves the deck, opens the copy and compares the two. Most of them go through
 * OldPrograms::reopened(), which can spoil the newer markup in the file, so that only the plain
 * records are left to read. Many run once each way, to tell what old programs see from what we get
 * back ourselves. A callback may look at the raw bytes or change them as another program would,
 * and `again` is the deck that was opened last.
 */
#include "core/api/effect_formats.h"
#include "core/api/fill_format.h"
#include "core/api/line_format.h"
#include "core/api/shape_formats.h"
#include "core/app/dialog/message_box.h"
#include "core/base/compound_file.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/chart/chart_layer.h"
#include "core/chart/markup_node.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_types.h"
#include "core/edit/grouping.h"
#include "core/markup/dml.h"
#include "core/maths/math_editor.h"
#include "core/paint/variant_image.h"
#include "core/smartart/diagram.h"
#include "core/store/raw_parts.h"
#include "core/store/trans_guard.h"
#include "core/text/field.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "modules/pptwriter/record_writer.h"
#include "modules/pptxrw/small_file_for_tests.h"
#include "core/runtime/document_properties.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/presets/presets.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/formats.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/table.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/saving/old_diagrams.h"
#include "vyn/application/presentation/saving/preview.h"
#include "vyn/automation/diagrams/diagram_nodes.h"
#include "vyn/automation/shapes/placeholders/placeholders.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/io/clipboard/html_for_tests.h"
#include "vyn/io/export/draw_util.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/objects/control_object.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/notes_text.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_versions.h"
#include "vyn/model/text/marked_text.h"
#include "vyn/model/text/text_fields.h"
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/view/images/slide_image_generator.h"

#include <QFile>
#include <QPainter>

#include <set>

using zbase::tv_stdptr;

namespace {

// Shapes are added at the end of the slide, so the tests find theirs by counting back from the
// last child of the returned tree.
struct OldPrograms : ShapesTest {
    /// They see none of the markup that newer ones keep in small packages. `change`: what they do to the file.
    VynShapeTree *reopened(bool isOld = true, const std::function<void(QByteArray &)> &change = {})
    {
        // A new name for each call, so that a copy which a test still has open isn't written over.
        const QString path = program.folder.filePath(QString("deck%1.ppt").arg(++copies));
        // EXPECT and not ASSERT, because an ASSERT can only stand in a function that returns
        // nothing.
        EXPECT_EQ(S_OK, presentation->writeCopy(path, FormatPpt));
        QFile file(path);
        file.open(QIODevice::ReadWrite);
        // The first pattern is the signature of a ZIP package, the second one a mark in plain
        // letters. Both are replaced by as many bytes as they had, so that all lengths and offsets
        // in the file stay right and only the packages can't be read any more.
        QByteArray bytes = isOld ? file.readAll().replace("PK\3\4", "--\3\4").replace("PIECE", "-----") : file.readAll();
        // Runs after the signatures are spoilt, so it sees what will be opened. Some tests only
        // look at the bytes or copy them here.
        if (change)
            change(bytes);
        // The file is overwritten from its start and never cut. A change therefore has to keep the
        // length: with fewer bytes the old end would stay behind the new ones.
        file.seek(0);
        file.write(bytes);
        file.close();
        // Stays null when the file can't be opened. Then the result is null too, which is why
        // callers assert the tree before they use it.
        again = program.open(path);
        return again ? again->coreDocument()->slides()->item(0)->getShapeTree() : nullptr;
    }
    // The assertions leave only this helper when they fail: the test is marked as failed but goes
    // on after the call.
    static void write(vynoldapi::Shape *shape, const char16_t *words)
    {
        tv_stdptr<vynoldapi::TextFrame> frame;
        tv_stdptr<vynoldapi::TextRange> text;
        ASSERT_TRUE(SUCCEEDED(shape->get_TextFrame(frame.put())) && SUCCEEDED(frame->get_TextRange(text.put())));
        ASSERT_EQ(S_OK, text->put_Text(zbase::tv_bstr(words).get()));
    }
    KVPresentation *again = nullptr;
    int copies = 0;
};

}

// What a file is must follow from its bytes and not from its ending. The same binary deck is saved
// under three misleading names and has to be recognized each time; a wrong format would carry over
// to the next saving.
TEST_F(OldPrograms, filesStayPresentationsUnderAnyName)
{
    for (const char *name : { "deck.txt", "deck.pdf", "deck.pptx" }) {
        const QString path = program.folder.filePath(name);
        ASSERT_EQ(S_OK, presentation->writeCopy(path, FormatPpt));
        again = program.open(path);
        ASSERT_TRUE(again) << name;
        EXPECT_EQ(FormatPpt, again->format()) << name << ": saving would leave the slides out";
    }
}

// Puts the same word into a shape and into the title, adds a picture and saves with a password.
// First none of it may be found in the raw bytes, then all of it has to come back with the
// password.
TEST_F(OldPrograms, needThePasswordForAllThatIsInTheFile)
{
    write(box().get(), u"secret");
    const QString picture = program.folder.filePath("photo.png"), path = program.folder.filePath("locked.ppt");
    QImage photo(20, 10, QImage::Format_RGB32);
    photo.fill(Qt::red);
    ASSERT_TRUE(photo.save(picture));
    tv_stdptr<vynoldapi::Shape> shown;
    ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(picture).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, 20, 10, shown.put()));
    ASSERT_EQ(S_OK, setDocumentProperty(presentation->coreDocument()->documentProperties(BuiltinProperties), PropTitle, KVariant(u"secret")));
    ASSERT_EQ(S_OK, presentation->put_Password(zbase::tv_bstr(u"open sesame").get()));
    ASSERT_EQ(S_OK, presentation->writeCopy(path, FormatPpt));
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // The bytes are taken straight from the disk, without reopened(), as nothing may be changed in
    // an encrypted file.
    const QByteArray bytes = file.readAll();
    // The word as UTF-16 and in single bytes, then the signatures of PNG and of ZIP packages. The
    // first needs its length, as it contains zeros: six letters with five zeros between them make
    // 11 bytes.
    for (const QByteArray &known : { QByteArray("s\0e\0c\0r\0e\0t", 11), QByteArray("secret"), QByteArray("\x89PNG"), QByteArray("PK\3\4") })
        EXPECT_FALSE(bytes.contains(known)) << known.constData();
    VynOpenArgs args;
    args.openPassword = QStringLiteral("open sesame");
    again = program.open(path, args);
    ASSERT_TRUE(again);
    const VynShapeTree *page = again->coreDocument()->slides()->item(0)->getShapeTree();
    // The picture was added last, so it is the last child.
    const drawing::AbstractShape *found = page->childAt(page->childCount() - 1);
    ASSERT_TRUE(found->isPicture() && found->picID());
    // Comparing the size of 20 by 10 needs the picture decoded, so a record that is merely present
    // isn't enough.
    EXPECT_EQ(photo.size(), found->picID()->image().toImage().size());
    KVariant title;
    IKDocumentProperties *properties = again->coreDocument()->documentProperties(BuiltinProperties);
    EXPECT_EQ(S_OK, properties->GetValue(properties->Find(documentPropertyName(PropTitle)), &title));
    EXPECT_EQ("secret", title.toQString());
}

// A table of two rows and three columns has to come back from the plain records as a table, with
// the text of its last cell, a formula as ordinary letters and the size of its font.
TEST_F(OldPrograms, seeTablesCellByCell)
{
    tv_stdptr<vynoldapi::Shape> shape;
    tv_stdptr<vynoldapi::Table> table;
    ASSERT_EQ(S_OK, shapes->AddTable(2, 3, 100, 100, 300, 80, shape.put()));
    ASSERT_EQ(S_OK, shape->get_Table(table.put()));
    tv_stdptr<vynoldapi::Cell> cell;
    tv_stdptr<vynoldapi::Shape> inside;
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> text;
    // Here rows and columns count from 1, while cellAt() counts from 0: Cell(2, 3) is cellAt(1,
    // 2).
    ASSERT_EQ(S_OK, table->Cell(2, 3, cell.put()));
    ASSERT_EQ(S_OK, cell->get_Shape(inside.put()));
    ASSERT_EQ(S_OK, inside->get_TextFrame(frame.put()));
    ASSERT_EQ(S_OK, frame->get_TextRange(text.put()));
    ASSERT_EQ(S_OK, text->put_Text(zbase::tv_bstr(u"last ").get()));
    const auto *own = dynamic_cast<objtable::TableGraphic *>(getCoreShapeOfApiShape(shape.get())->getGraphicData());
    // Behind the five characters of "last ", with nothing selected.
    TxBeanGCPRange end { 5, 0 };
    {
        KTransToolGuard step(&presentation->undo(), u"insert");
        EXPECT_EQ(S_OK, omath::MathEditor(own->cellAt(1, 2)->textFrame()).insert(end, QStringLiteral("1/f")));
        step.done = true;
    }
    const auto enlargeUsualText = [](QByteArray &file) {
        // The size follows the style in two bytes, the lower one first: 0x12 is 18 points, and
        // 0x28 makes 40 of it. A cell that relied on this style instead of naming its own size
        // would then come back with 40 points.
        const QByteArray style = QByteArray::fromHex("4002000000000700000017020f0000000300"), size("\x12\0", 2), larger("\x28\0", 2);
        // Without this check a changed layout of the style would make the replacement do nothing,
        // and the test would pass for no reason.
        ASSERT_TRUE(file.contains(style + size));
        file.replace(style + size, style + larger);
    };
    VynShapeTree *page = reopened(true, enlargeUsualText);
    ASSERT_TRUE(page && page->childCount());
    auto *found = dynamic_cast<objtable::TableGraphic *>(page->childAt(page->childCount() - 1)->getGraphicData());
    ASSERT_TRUE(found);
    EXPECT_EQ(found->getRowCount(), 2);
    ASSERT_EQ(found->getColCount(), 3);
    const auto *words = dynamic_cast<const KTextStreamBase *>(found->cellAt(1, 2)->textFrame()->textstream());
    ASSERT_TRUE(words);
    // The formula is spelled out in one line behind the words; the last character ends the
    // paragraph.
    EXPECT_EQ(words->data().text, "last 1/f\r");
    tv_stdptr<KTextFontBase> font;
    int size = 0;
    ASSERT_EQ(S_OK, found->cellAt(1, 2)->textFrame()->textstream()->GetCurTextFont(0, font.put(), nullptr));
    font->GetSize(&size);
    // Sizes are in twips, so 18 points are 360.
    EXPECT_EQ(18 * TwipsPerPoint, size) << "some programs have another usual size in cells";
}

// Runs through four cases: shown and hidden, each read by old and by newer programs. The table
// stays a table in three of them; only the hidden one in old programs comes back as something
// else, which is hidden too.
TEST_F(OldPrograms, seeNothingOfHiddenTables)
{
    tv_stdptr<vynoldapi::Shape> table;
    ASSERT_EQ(S_OK, shapes->AddTable(2, 3, 100, 100, 300, 80, table.put()));
    // The same table is switched from shown to hidden, so the second round differs from the first
    // by nothing else.
    for (const bool isHidden : { false, true }) {
        ASSERT_EQ(S_OK, table->put_Visible(isHidden ? oldapi::zavFalse : oldapi::zavTrue));
        for (const bool isOld : { true, false }) {
            VynShapeTree *page = reopened(isOld);
            ASSERT_TRUE(page && page->childCount());
            const drawing::AbstractShape *found = page->childAt(page->childCount() - 1);
            EXPECT_EQ(isHidden, found->isHidden());
            EXPECT_EQ(!isHidden || !isOld, found->hasTable()) << "some show every table, but no hidden group";
        }
    }
}

// Three paragraphs, the middle one empty, have lines of only three points. Lines that low would
// cut off the letters, so the paragraphs with words come back with more, while the empty one may
// stay as low as it is.
TEST_F(OldPrograms, seeWordsInLowLines)
{
    const tv_stdptr<vynoldapi::Shape> shape = box();
    write(shape.get(), u"words\r\rwords");
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> text;
    tv_stdptr<vynoldapi::ParagraphFormat> format;
    ASSERT_TRUE(SUCCEEDED(shape->get_TextFrame(frame.put())) && SUCCEEDED(frame->get_TextRange(text.put())) && SUCCEEDED(text->get_ParagraphFormat(format.put())));
    // Turning off the rule first makes the 3 a number of points and not of lines.
    ASSERT_TRUE(SUCCEEDED(format->put_LineRuleWithin(oldapi::zavFalse)) && SUCCEEDED(format->put_SpaceWithin(3)));
    VynShapeTree *page = reopened();
    ASSERT_TRUE(page && page->childCount());
    AbstractTextStream *found = page->childAt(page->childCount() - 1)->textFrame()->textstream();
    for (const int paragraph : { 0, 1, 2 }) {
        tv_stdptr<KTextParaBase> para;
        float points = 0;
        int isInLines = 0;
        ASSERT_TRUE(SUCCEEDED(found->GetCurTextPara(paragraph, para.put(), nullptr)) && SUCCEEDED(para->GetLineSpacing(&points, &isInLines)));
        EXPECT_FALSE(isInLines);
        // True on both sides for paragraph 1 only: the empty one keeps less than 4 points, and
        // those with words must have 4 or more.
        EXPECT_EQ(paragraph == 1, points < 4) << points;
    }
}

// Old records have no glow. A table and an empty box that glow therefore come back as pictures,
// which show it; the box with words stays a shape, so that its words remain text. Newer programs
// get the table back as a table.
TEST_F(OldPrograms, seeWhatGlowsAsPicturesButForItsWords)
{
    tv_stdptr<vynoldapi::Shape> table;
    ASSERT_EQ(S_OK, shapes->AddTable(2, 3, 100, 100, 300, 80, table.put()));
    const tv_stdptr<vynoldapi::Shape> plain = box(), written = box();
    write(written.get(), u"words");
    // All three are treated alike, so what differs afterwards comes from their contents and not
    // from the effect.
    for (vynoldapi::Shape *shape : { table.get(), plain.get(), written.get() }) {
        tv_stdptr<oldapi::ZavGlowFormat> glow;
        ASSERT_TRUE(SUCCEEDED(shape->get_Glow(glow.put())) && SUCCEEDED(glow->put_Radius(10)));
    }
    for (const bool isOld : { true, false }) {
        VynShapeTree *page = reopened(isOld);
        ASSERT_TRUE(page && page->childCount() > 2);
        // Counted from the end: 0 is the box with words, 1 the empty box and 2 the table.
        const auto fromLast = [page](int place) { return page->childAt(page->childCount() - 1 - place); };
        EXPECT_EQ(!isOld, fromLast(2)->hasTable());
        EXPECT_EQ(isOld, fromLast(2)->isPicture());
        EXPECT_EQ(isOld, fromLast(1)->isPicture());
        EXPECT_FALSE(fromLast(0)->isPicture());
    }
}

// Plays a program that moves a shape without knowing its glow. When we read the file again, the
// place must come from the plain record that was changed, and the glow from our own markup that
// was not.
TEST_F(OldPrograms, moveWhatTheyDoNotKnow)
{
    const tv_stdptr<vynoldapi::Shape> form = box(90, 180, 90, 45); // 720 and 1440 of their units
    tv_stdptr<oldapi::ZavGlowFormat> glow;
    ASSERT_TRUE(SUCCEEDED(form->get_Glow(glow.put())) && SUCCEEDED(glow->put_Radius(10)));
    write(form.get(), u"words"); // else it would be a picture
    const auto anchor = [](ushort left) {
        // The order is top, left, right, bottom, at 8 units to a point. The box begins at 180
        // points and is 45 high, so its bottom is 1440 + 360 = 1800; the right side follows from
        // the left one and the width of 720.
        const ushort sides[] = { 1440, left, ushort(left + 720), 1800 };
        return QByteArray(reinterpret_cast<const char *>(sides), sizeof sides);
    };
    // The first round puts in the same place again and shows that the glow comes back at all; the
    // second moves the shape from 90 to 100 points.
    for (const ushort left : { ushort(720), ushort(800) }) {
        VynShapeTree *page = reopened(false, [&](QByteArray &file) { file.replace(anchor(720), anchor(left)); });
        ASSERT_TRUE(page && page->childCount());
        const drawing::AbstractShape *found = page->childAt(page->childCount() - 1);
        EXPECT_TRUE(found->effects().hasGlow()) << left;
        // 800 units divided by 8 are 100 points.
        EXPECT_NEAR(left / 8.0, found->offset().x() / EmuPerPoint, 0.01);
    }
}

// An emphasis effect that changes colours refers to a colour of the theme. After the round trip
// through the plain records the markup has to name that scheme colour still, in both places where
// the effect uses it.
TEST_F(OldPrograms, seeTheColorsThatEffectsGive)
{
    box();
    constexpr int ColorWave = 69;
    // Effects are collected in the operation and reach the slide only with store().
    KEzuOperation timing(slide());
    const VynShapeTree *tree = slide()->getShapeTree();
    addPreset(&timing, tree->childAt(tree->childCount() - 1), *findEffectCatalogueEntry(KEzuEffect::Emphasis, ColorWave));
    timing.store();
    ASSERT_TRUE(reopened());
    const auto markup = timingMarkup(again->coreDocument()->slides()->item(0));
    ASSERT_TRUE(markup);
    EXPECT_EQ(2, markup->write().count("<p:clrVal><a:schemeClr val=\"accent2\"/>")) << markup->write().constData();
}

// Two effects bring in single parts of a diagram, and a third one a shape of the master. Old
// programs see the diagram as one picture, so its two effects become one for the whole shape;
// newer ones keep both with their parts. The effect on the master has to survive either way.
TEST_F(OldPrograms, keepAnimationsThatTheyDoNotKnow)
{
    tv_stdptr<vynoldapi::Shape> made;
    ASSERT_EQ(S_OK, shapes->AddSmartArt(KVariant(), 100, 100, 300, 200, made.put()));
    auto *diagram = dynamic_cast<drawing::GroupShape *>(getCoreShapeOfApiShape(made.get()));
    ASSERT_TRUE(diagram && diagram->childCount() > 1);
    ISlideBase *master = presentation->coreDocument()->designs()->masterItem(0);
    {
        // The slide and its master have timings of their own, so each needs its own operation and
        // its own store().
        KEzuOperation timing(slide()), ofMaster(master);
        for (const int index : { 0, 1 }) {
            EffectTarget target { diagram->id() };
            target.graphic = { "p:graphicEl" };
            // The target is the diagram as a whole, and the added element says which of its shapes
            // is meant, by the name that the shape has in the diagram's own data.
            target.graphic.add({ "a:dgm" }).set("id", dml::diagramOrigin(diagram->childAt(index))->name).set("bldStep", "sp");
            timing.insert(buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Entrance, 2), target));
        }
        timing.store();
        ofMaster.insert(buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Entrance, 2), { master->getShapeTree()->childAt(0)->id() }));
        ofMaster.store();
    }
    for (const bool isOld : { true, false }) {
        ASSERT_TRUE(reopened(isOld));
        const auto timing = timingOf(again->coreDocument()->slides()->item(0));
        const auto ofMaster = timingOf(again->coreDocument()->designs()->masterItem(0));
        // Without the merging there would be a second effect on a picture that is already there.
        EXPECT_EQ(isOld ? 1u : 2u, timing->sequences[0].effects.size()); // their picture comes with the first part
        EXPECT_EQ(1u, ofMaster->sequences[0].effects.size());
        for (const KEzuEffect &effect : timing->sequences[0].effects)
            EXPECT_EQ(isOld, effect.target().isWhole());
        const VynShapeTree *page = again->coreDocument()->slides()->item(0)->getShapeTree();
        EXPECT_EQ(!isOld, page->childAt(page->childCount() - 1)->hasSmartArt());
    }
}

// A diagram and a box are grouped, and the group is once left as it is and once squeezed to half
// its width. The first shape must be as wide on the page as before in both cases, but only in the
// unsqueezed group does the diagram remain a diagram.
TEST_F(OldPrograms, keepTheWidthOfDiagramsInGroups)
{
    for (const double part : { 1.0, 0.5 }) {
        tv_stdptr<vynoldapi::Shape> made;
        ASSERT_EQ(S_OK, shapes->AddSmartArt(KVariant(), 100, 100, 300, 200, made.put()));
        drawing::GroupShape *group = drawing::groupShapes(slide()->getShapeTree(), { getCoreShapeOfApiShape(made.get()), getCoreShapeOfApiShape(box(420, 100).get()) });
        ASSERT_TRUE(group);
        // Only the outer size changes. The coordinates of the members stay, so at 0.5 they are
        // drawn half as wide.
        group->setExtents({ group->extents().width() * part, group->extents().height() });
        // Goes down through nested groups to the first real shape and measures it on the page. So
        // the width can be compared whether the diagram is still one or has become a common group.
        const auto widthOfFirst = [](const VynShapeTree *page) {
            const drawing::AbstractShape *shape = page->childAt(page->childCount() - 1);
            while (shape->isGroupShape())
                shape = static_cast<const drawing::GroupShape *>(shape)->childAt(0);
            return drawing::parentToPage(*shape).mapRect(drawing::placeOf(*shape)).width();
        };
        ASSERT_TRUE(reopened(false));
        const VynShapeTree *page = again->coreDocument()->slides()->item(0)->getShapeTree();
        EXPECT_NEAR(widthOfFirst(slide()->getShapeTree()), widthOfFirst(page), EmuPerPoint) << part;
        EXPECT_EQ(part == 1, static_cast<drawing::GroupShape *>(page->childAt(page->childCount() - 1))->childAt(0)->hasSmartArt());
    }
}

// Builds a small package by hand with things that the binary format has no records for: a formula,
// a link to another slide, alternative content in a group, a background by style, sections and two
// kinds of macros. It goes through the binary format and back into a package, where the markup of
// each must still be found.
TEST_F(OldPrograms, leaveAloneWhatTheyDoNotKnow)
{
    // Takes the usual test box, gives it a place of one inch by one inch, one inch from the
    // corner, and puts the given run where its sample text was.
    const auto text = [](int id, const char *run) {
        const QString place = QStringLiteral("<p:spPr><a:xfrm><a:off x='914400' y='914400'/><a:ext cx='914400' cy='914400'/></a:xfrm></p:spPr>");
        return pptxrw_test::box(id, {}).replace(QLatin1String("<p:spPr/>"), place).replace(QStringLiteral("<a:r><a:t>text %1</a:t></a:r>").arg(id), QLatin1String(run));
    };
    const QString equation = text(3, "<a14:m xmlns:a14='http://schemas.microsoft.com/office/drawing/2010/main' "
        "xmlns:m='http://schemas.openxmlformats.org/officeDocument/2006/math'><m:oMath><m:r><m:t>xyz</m:t></m:r></m:oMath></a14:m>");
    const QString link = text(4, "<a:r><a:rPr><a:hlinkClick r:id='rId2' action='ppaction://hlinksldjump'/></a:rPr><a:t>there</a:t></a:r>");
    // The group measures its inside with 8000000 units on 4000000 EMU, so its members appear at
    // half their size. The fallback picture is empty on purpose of the markup: it has no image and
    // no place of its own, and has to stay like that.
    const QString ink = "<p:grpSp><p:nvGrpSpPr><p:cNvPr id='5' name='g'/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr><a:xfrm><a:off x='0' y='0'/><a:ext cx='4000000' cy='4000000'/>"
        "<a:chOff x='0' y='0'/><a:chExt cx='8000000' cy='8000000'/></a:xfrm></p:grpSpPr><mc:AlternateContent xmlns:mc='http://schemas.openxmlformats.org/markup-compatibility/2006'>"
        "<mc:Choice xmlns:p14='http://schemas.microsoft.com/office/powerpoint/2010/main' Requires='p14'>" + text(6, "<a:r><a:t>drawn</a:t></a:r>") + "</mc:Choice><mc:Fallback xmlns=''><p:pic><p:nvPicPr>"
        "<p:cNvPr id='6' name='6'/><p:cNvPicPr/><p:nvPr/></p:nvPicPr><p:blipFill/><p:spPr/></p:pic></mc:Fallback></mc:AlternateContent></p:grpSp>";
    // The markup relies on relations being numbered in the order of each list: in main.xml rId2
    // and rId3 are the two slides, and in s1.xml rId2 is the slide to which the link leads.
    pptxrw_test::SmallFile small;
    small.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    small.add("main.xml", "presentation.main",
        "<p:presentation><p:sldMasterIdLst><p:sldMasterId r:id='rId1'/></p:sldMasterIdLst><p:sldIdLst><p:sldId id='256' r:id='rId2'/>"
        "<p:sldId id='300' r:id='rId3'/></p:sldIdLst><p:sldSz cx='9144000' cy='6858000'/><p:extLst><p:ext uri='{521415D9-36F7-43E2-AB2F-B90AF26B5E84}'>"
        "<p:sectionLst><p:section name='Begin'><p:sldIdLst><p:sldId id='256'/></p:sldIdLst></p:section></p:sectionLst></p:ext></p:extLst></p:presentation>",
        { { "slideMaster", "master.xml" }, { "slide", "s1.xml" }, { "slide", "s2.xml" }, { "vbaProject", "project.bin" } });
    // Any bytes will do, since they are to be handed on unread.
    small.addPlain("project.bin", "not really a project");
    small.add("master.xml", "slideMaster", pptxrw_test::page("sldMaster", {}, "<p:sldLayoutIdLst><p:sldLayoutId r:id='rId1'/></p:sldLayoutIdLst>"), { { "slideLayout", "layout.xml" } });
    small.add("layout.xml", "slideLayout", pptxrw_test::page("sldLayout", {}), { { "slideMaster", "master.xml" } });
    const QString background = QStringLiteral("<p:cSld><p:bg><p:bgRef idx='1002'><a:schemeClr val='bg2'/></p:bgRef></p:bg>");
    // The background goes in by replacing the opening tag, because it has to be the first thing
    // inside it.
    small.add("s1.xml", "slide", pptxrw_test::page("sld", equation + link + ink).replace(QLatin1String("<p:cSld>"), background),
        { { "slideLayout", "layout.xml" }, { "slide", "s2.xml" } });
    small.add("s2.xml", "slide", pptxrw_test::page("sld", {}), { { "slideLayout", "layout.xml" } });
    QFile file(program.file("small.pptm"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(small.bytes()) > 0);
    file.close();

    // Takes the place of the fixture's deck, so that reopened() saves this one.
    presentation = program.open(file.fileName());
    ASSERT_TRUE(presentation);
    {
        KTransToolGuard step(&presentation->undo(), u"Macros");
        // A second set of macros beside the project in the package; one must not push out the
        // other.
        step.done = SUCCEEDED(setMacros(presentation->coreDocument(), "function run() {}"));
    }
    // Only looks at the file. Newer programs are played here, so the packages in it stay readable.
    const auto hasLinks = [](const QByteArray &bytes) { EXPECT_TRUE(bytes.contains("_PID_HLINKS")) << "links to slides lead nowhere without it"; };
    ASSERT_TRUE(reopened(false, hasLinks));
    // The detour ends in a package again, whose parts can be compared as text.
    ASSERT_EQ(S_OK, again->writeCopy(program.file("again.pptm"), FormatPptm));
    const auto package = opc::Package::open(program.file("again.pptm"));
    ASSERT_TRUE(package);
    constexpr struct {
        const char *part, *words;
    } cases[] = { { "ppt/slides/slide1.xml", "<m:t>xyz</m:t>" }, { "ppt/slides/slide1.xml", "\"ppaction://hlinksldjump\"" },
        { "ppt/slides/slide1.xml", "<p:blipFill/><p:spPr/></p:pic></mc:Fallback>" }, { "ppt/slides/slide1.xml", "<p:bgRef idx=\"1002\">" }, { "ppt/presentation.xml", "<p14:section name=\"Begin\"" },
        { "ppt/vbaProject.bin", "not really a project" }, { "ppt/macros.js", "function run() {}" } };
    // The beginning of the part is printed with a failure, since a missing piece alone says little
    // about what was written in its place.
    for (const auto &c : cases)
        EXPECT_TRUE(package->read(c.part).contains(c.words)) << c.words << " in " << package->read(c.part).left(3000).constData();
}

// Puts a file behind a picture and a picture in place of a bullet. Old programs have to find the
// file with all its bytes and the picture that marks the paragraph.
TEST_F(OldPrograms, openFilesBehindPicturesAndSeePicturesAsBullets)
{
    QFile sheet(program.file("sheet.xlsx"));
    ASSERT_TRUE(sheet.open(QIODevice::WriteOnly));
    // Starts with the very signature that reopened() spoils. The comparison below can therefore
    // hold only if the deck doesn't store these bytes in plain sight.
    const QByteArray bytes = "PK\3\4 not really a sheet";
    sheet.write(bytes);
    sheet.close();
    using namespace oldapi;
    ASSERT_EQ(S_OK, shapes->AddOLEObject(50, 50, -1, -1, nullptr, zbase::tv_bstr(sheet.fileName()).get(), zavTrue, nullptr, 0, nullptr, zavFalse, nullptr));
    tv_stdptr<vynoldapi::Shape> list;
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> text;
    tv_stdptr<vynoldapi::ParagraphFormat> paragraph;
    tv_stdptr<vynoldapi::BulletFormat> bullet;
    ASSERT_EQ(S_OK, shapes->AddTextbox(ZavTextOrientation(1), 10, 10, 200, 50, list.put()));
    ASSERT_TRUE(SUCCEEDED(list->get_TextFrame(frame.put())) && SUCCEEDED(frame->get_TextRange(text.put())) && SUCCEEDED(text->put_Text(zbase::tv_bstr(u"a").get()))
        && SUCCEEDED(text->get_ParagraphFormat(paragraph.put())) && SUCCEEDED(paragraph->get_Bullet(bullet.put())));
    ASSERT_EQ(S_OK, bullet->Picture(zbase::tv_bstr(picture()).get()));
    VynShapeTree *page = reopened();
    ASSERT_TRUE(page && page->childCount() > 1);
    // The object was added before the text box, so it is the last but one.
    const drawing::AbstractShape *object = page->childAt(page->childCount() - 2);
    ASSERT_TRUE(KVynOleCoreObject::isObject(object));
    EXPECT_EQ(KVynOleCoreObject(page->childAt(page->childCount() - 2)).file().bytes, bytes);
    const auto *words = dynamic_cast<const KTextStreamBase *>(page->childAt(page->childCount() - 1)->textFrame()->textstream());
    ASSERT_TRUE(words);
    zbase::tv_stdptr<IKBlipAtom> sign;
    int start = 0;
    // Asks for the picture of the bullet at the first character; without one `sign` would stay
    // empty.
    EXPECT_EQ(S_OK, const_cast<KTextStreamBase *>(words)->GetImageHandle(0, 0, sign.put(), nullptr, &start));
    EXPECT_TRUE(sign);
}

// A command button is saved once as a binary deck and once as a package. Both have to give back
// the same control, with its name, its program, its inner storage and its size.
TEST_F(OldPrograms, useButtons)
{
    tv_stdptr<vynoldapi::Shape> added;
    ASSERT_EQ(S_OK, shapes->AddOLEControl(zbase::tv_bstr(u"Forms.CommandButton.1").get(), 2000, 1000, 3000, 800, added.put()));
    const QString path = program.file("deck.pptx");
    ASSERT_EQ(S_OK, presentation->writeCopy(path, FormatPptx));
    const KVPresentation *today = program.open(path);
    ASSERT_TRUE(today);
    // Both pages go through the same checks, so the two formats can't drift apart unnoticed.
    for (VynShapeTree *page : { reopened(), today->coreDocument()->slides()->item(0)->getShapeTree() }) {
        ASSERT_TRUE(page && page->childCount());
        const drawing::AbstractShape *button = page->childAt(page->childCount() - 1);
        ASSERT_TRUE(button->isControlShape());
        EXPECT_EQ("CommandButton1", button->nameValue().toStdString());
        const ControlContent content = contentOfControl(button);
        EXPECT_EQ("Forms.CommandButton.1", content.program.toStdString());
        // The state of the control is a small compound file of its own, and its stream "contents"
        // must name the caption of the button.
        const auto root = readCompoundFile(content.storage);
        const auto contents = root ? root->find("contents") : nullptr;
        ASSERT_TRUE(contents);
        EXPECT_TRUE(gblBytes(contents->data.get()).contains("CommandButton1"));
        // The button was made in twips: 3000 by 800 are 150 by 40 points.
        EXPECT_EQ(QSizeF(3000, 800) * EmuPerTwip, button->extents());
    }
}

// A date field with a pattern written by its author, and not one of the numbered formats, has to
// keep that pattern in the plain records.
TEST_F(OldPrograms, showDatesAsTheirAuthorsWroteThem)
{
    tv_stdptr<vynoldapi::Shape> box;
    ASSERT_EQ(S_OK, shapes->AddTextbox(oldapi::ZavTextOrientation(1), 10, 10, 200, 50, box.put()));
    const VynShapeTree *page = presentation->coreDocument()->slides()->item(0)->getShapeTree();
    KPlaceholderFilter *date = nullptr;
    // What follows "datetime" in the type is the pattern, so this makes a field that shows
    // "yyyy/mm".
    ASSERT_EQ(S_OK, _TxCreateDateTimeText(u"datetimeyyyy/mm", &date));
    EXPECT_EQ(S_OK, page->childAt(page->childCount() - 1)->textFrame()->ensureTextStream()->InsertPlaceholder(0, date, nullptr));
    // The pointer is a plain one that owns a reference, which is given back here, before the same
    // variable takes the field from the reopened deck; that one is released at the end.
    date->Release();
    page = reopened();
    ASSERT_TRUE(page && page->childCount());
    int position = -1;
    ASSERT_EQ(S_OK, page->childAt(page->childCount() - 1)->textFrame()->textstream()->GetPlaceholder(0, position, &date));
    zbase::tv_bstr pattern;
    EXPECT_EQ(S_OK, static_cast<KRtfDateTimeFilter *>(date)->GetDateTimeCustomText(pattern.put()));
    EXPECT_EQ("yyyy/mm", pattern.toQString());
    date->Release();
}

/// The first file that others find behind a picture.
static QByteArray embeddedFile(const QByteArray &deck)
{
    // Cuts the object out of the raw deck without help of the reader under test: finds the record,
    // unpacks its compound file and returns the stream that holds the embedded package.
    constexpr int HeaderSize = 8, LengthSize = 4;
    // The first match counts, so a deck with several objects gives only the first.
    const int record = deck.indexOf(QByteArray::fromHex("10001110"));
    QByteArray packed = deck.mid(record + HeaderSize);
    // The record has the unpacked length with its lowest byte first, while qUncompress expects the
    // highest first. The bytes 00 10 00 00, which mean 4096, become 00 00 10 00. The minimum keeps
    // the range inside short data.
    std::reverse(packed.begin(), packed.begin() + std::min(LengthSize, packed.size()));
    // A missing record gives an empty result, not an attempt to unpack whatever stands at the
    // start. What follows the packed data in the deck does no harm, as inflating stops at the end
    // of the stream.
    const auto storage = record < 0 ? nullptr : readCompoundFile(qUncompress(packed));
    const auto file = storage ? storage->find(QStringLiteral("Package")) : nullptr;
    return file ? gblBytes(file->data.get()) : QByteArray();
}

// A chart must remain a chart for old programs, look as it did and open a workbook with its data.
// The second round does the same for a chart whose workbook is only linked, so the data for it
// must come from the chart itself.
TEST_F(OldPrograms, openTheDataOfChartsWhichStayCharts)
{
    tv_stdptr<vynoldapi::Shape> made;
    ASSERT_EQ(S_OK, shapes->AddChart2(-1, 51, 50, 50, 300, 200, 0, made.put()));
    chart::KCTChartLayer *const own = chart::chartOf(getCoreShapeOfApiShape(made.get()));
    ASSERT_TRUE(own && own->workbook());
    // Remembered now, because the second round has no workbook from which it could be read.
    const QString name = own->workbook()->cell(0, 1).text;
    // They know eight colours, and this is none of them.
    tv_stdptr<ITheme> theme;
    // Two steps up from the slide: its layout, then the master whose theme is changed.
    static_cast<IMaster *>(presentation->coreDocument()->slides()->item(0)->getFollowedSlide()->getFollowedSlide())->getTheme(theme.put());
    auto *scheme = new drawing::ThemeColorScheme(*own->theme()->colorScheme());
    scheme->setColor(drawing::Color::Accent3, drawing::Color::fromRgb(0x123456));
    theme->setColorScheme(scheme, new drawing::SchemeColorMapping);
    const auto shownColor = [](const chart::KCTChartLayer *chart) { return chart->theme()->colorInterpreter().toRgb(drawing::Color(drawing::Color::Accent3)).name().toStdString(); };
    for (const bool isLinked : { false, true }) {
        if (isLinked) { // to a workbook that lies elsewhere
            zav::RawParts parts;
            // Copies all parts and exchanges only the embedded workbook for an address. The others
            // have to stay, or the chart would lose more than its data.
            for (zav::RawParts::Part part : own->parts().parts()) {
                if (part.name.endsWith(QLatin1String("/package")))
                    part = { part.owner, part.name, {}, zbase::byteSource("file:///elsewhere.xlsx"), true };
                parts.append(part);
            }
            own->setParts(parts);
        }
        // Makes sure that the second round really tests a chart without a workbook.
        ASSERT_EQ(isLinked, !own->workbook());
        QByteArray file;
        // Keeps the bytes as they were opened, for looking at the embedded object later.
        VynShapeTree *page = reopened(true, [&file](const QByteArray &bytes) { file = bytes; });
        ASSERT_TRUE(page);
        const drawing::AbstractShape *found = page->childAt(page->childCount() - 1);
        ASSERT_TRUE(chart::chartOf(found));
        EXPECT_EQ("#123456", shownColor(chart::chartOf(found)));
        const auto markup = chart::chartOf(found)->shown().clone();
        // The reopened chart may carry its colours in this element; the rest of the markup has to
        // be equal to the letter.
        markup->remove("c:clrMapOvr");
        EXPECT_EQ(own->markup(), markup->toMarkup());
        chart::Workbook book;
        // The bytes behind the chart must be a workbook that can be read, with the same title of
        // the first series in both rounds.
        EXPECT_TRUE(book.read(embeddedFile(file)));
        EXPECT_EQ(name, book.cell(0, 1).text) << isLinked;
    }
}

// Numbers beside an axis can lie outside the frame of a chart. The picture made for old programs
// has to grow with them, and to grow evenly, so that the chart isn't squeezed when the picture is
// shown.
TEST_F(OldPrograms, seeWordsThatReachOutOfCharts)
{
    tv_stdptr<vynoldapi::Shape> made;
    ASSERT_EQ(S_OK, shapes->AddChart2(-1, 51, 50, 50, 300, 200, 0, made.put()));
    drawing::AbstractShape *const shape = getCoreShapeOfApiShape(made.get());
    chart::KCTChartLayer *const own = chart::chartOf(shape);
    ASSERT_TRUE(own);
    SlideImgGenerator view(presentation->coreDocument(), ImageView);
    // Tells how many times wider the fitted picture is than the frame: 1 means that nothing
    // reaches out. It also compares the proportions of the two.
    const auto growth = [&] {
        const QSizeF fitted = KDrawUtil4IO(shape, view.context(), KDrawUtil4IO::Fitted).size(), frame = shape->extents() / EmuPerTwip;
        EXPECT_NEAR(frame.width() / frame.height(), fitted.width() / fitted.height(), 0.001) << "nothing is squeezed";
        return fitted.width() / frame.width();
    };
    EXPECT_NEAR(1, growth(), 0.01);
    // The axis at the left edge, and its numbers beyond.
    const QByteArray plot = "<c:plotArea>", layout = "<c:layout/>";
    // The replacement below needs exactly this text; otherwise it would change nothing.
    ASSERT_TRUE(own->markup().contains(plot + layout));
    // With the layout meant for the inner area, x = 0 puts the axis itself on the left edge, and
    // its numbers have no room left inside the frame.
    own->setMarkup(QByteArray(own->markup()).replace(plot + layout, plot + "<c:layout><c:manualLayout><c:layoutTarget val=\"inner\"/><c:xMode val=\"edge\"/>"
        "<c:yMode val=\"edge\"/><c:x val=\"0\"/><c:y val=\"0.2\"/><c:w val=\"0.9\"/><c:h val=\"0.5\"/></c:manualLayout></c:layout>"));
    EXPECT_LT(1.02, growth());
}

// Two boxes and a connector are grouped and marked as a diagram of the old kind. Checks in turn
// that its texts are scaled together, that the connector still holds the same boxes after each
// reading, and that the group can be turned into a diagram of today.
TEST_F(OldPrograms, keepWhatConnectorsHoldOnToAndTheirDiagrams)
{
    ASSERT_EQ(S_OK, box()->Delete()); // numbers of shapes have gaps
    const tv_stdptr<vynoldapi::Shape> boxes[] = { box(100, 20), box(100, 200) };
    const char16_t *const words[] = { u"boss", u"worker" };
    for (int i = 0; i < 2; ++i) {
        tv_stdptr<vynoldapi::TextFrame> frame;
        tv_stdptr<vynoldapi::TextRange> text;
        ASSERT_TRUE(SUCCEEDED(boxes[i]->get_TextFrame(frame.put())) && SUCCEEDED(frame->get_TextRange(text.put())));
        ASSERT_EQ(S_OK, text->put_Text(zbase::tv_bstr(words[i]).get()));
    }
    tv_stdptr<vynoldapi::Shape> line, group;
    tv_stdptr<oldapi::ZavConnectorFormat> ends;
    ASSERT_EQ(S_OK, shapes->AddConnector(oldapi::ZavConnectorType(2), 0, 0, 10, 10, line.put()));
    ASSERT_EQ(S_OK, line->get_ConnectorFormat(ends.put()));
    // The line runs from the worker, at its first site, to the boss, at its third one. These sites
    // count from 1, those of the core shape from 0.
    ASSERT_TRUE(SUCCEEDED(ends->_BeginConnect(boxes[1].get(), 1)) && SUCCEEDED(ends->_EndConnect(boxes[0].get(), 3)));
    const int count = slide()->getShapeTree()->childCount();
    ASSERT_EQ(S_OK, range({ count - 2, count - 1, count })->Group(group.put()));
    // Three shapes have become one, so two fewer are left and the group is the last, at count - 3.
    auto *const diagram = dynamic_cast<drawing::GroupShape *>(slide()->getShapeTree()->childAt(count - 3));
    ASSERT_TRUE(diagram);
    zav::RawParts raw = diagram->rawParts();
    // The mark is kept with the markup of the group; without it this would be a common group.
    raw.append({ QStringLiteral("grpSp"), QStringLiteral("extLst"), {}, zbase::byteSource(drawing::GroupShape::OldDiagramMark) });
    diagram->setRawParts(raw);

    // Its texts take one scale that lets each fit, none larger than it began.
    tv_stdptr<oldapi::_ZavDiagram> chart;
    ASSERT_EQ(S_OK, createDiagram(nullptr, diagram, chart.put()));
    tv_stdptr<oldapi::_ZavDiagramNode> nodes[2];
    int size = 0;
    for (int i = 0; i < 2; ++i)
        ASSERT_EQ(S_OK, createDiagramNode(nullptr, diagram->childAt(i), nodes[i].put()));
    // The sizes are in the ratio of 200 to 50, four to one, and the first text began with 20.
    // After fitting it may have 20 at most.
    ASSERT_TRUE(SUCCEEDED(nodes[0]->SetOriginFontSize(20)) && SUCCEEDED(nodes[0]->SetFontSize(200)));
    ASSERT_TRUE(SUCCEEDED(nodes[1]->SetFontSize(50)) && SUCCEEDED(chart->FitNodeText()));
    EXPECT_TRUE(SUCCEEDED(nodes[0]->GetFontSize(&size)) && size > 1 && size <= 20) << size;
    const int head = size;
    // The second text must be a quarter of the first: with 20 it would have 5. Sizes are whole
    // numbers, so the comparison leaves room for rounding.
    EXPECT_TRUE(SUCCEEDED(nodes[1]->GetFontSize(&size)) && std::abs(size * 4 - head) <= 3) << size << " beside " << head;

    for (const bool isOld : { true, false }) {
        VynShapeTree *page = reopened(isOld);
        ASSERT_TRUE(page);
        const auto *found = dynamic_cast<const drawing::GroupShape *>(page->childAt(page->childCount() - 1));
        ASSERT_TRUE(found && found->childCount() == 3);
        EXPECT_TRUE(found->hasDiagram());
        // Numbers of shapes may change with each saving, so they are compared with those of the
        // new members and not with the old ones. Member 2 is the line, which begins at member 1
        // and ends at member 0.
        EXPECT_EQ(found->childAt(1)->id(), found->childAt(2)->startConnection().shapeId) << isOld;
        EXPECT_EQ(found->childAt(0)->id(), found->childAt(2)->endConnection().shapeId) << isOld;
        // The third site, counted from 0.
        EXPECT_EQ(2, found->childAt(2)->endConnection().site);
    }
    // The question whether to convert has its answer ready, so that no dialog waits for somebody.
    prepareTestAnswers({ AnswerYes });
    EXPECT_TRUE(settleOldDiagrams(again));
    VynShapeTree *page = again->coreDocument()->slides()->item(0)->getShapeTree();
    const drawing::smartart::Diagram made(dynamic_cast<drawing::GroupShape *>(page->childAt(page->childCount() - 1)));
    QStringList lines;
    // Each line is the level followed by the text. The connector makes the worker a child of the
    // boss, hence level 1.
    for (const drawing::smartart::OutlineLine &own : made.model.outline())
        lines.append(QString::number(own.level) + own.text);
    EXPECT_EQ(lines, QStringList({ "0boss", "1worker" }));
}

// The sites of a form can be counted differently in old files. So the test compares the points
// where the line docks, not the numbers, for one form that old programs know in their own way and
// one for which the sites are written out.
TEST_F(OldPrograms, findWhereLinesDock)
{
    for (const drawing::PresetShapeType form : { drawing::ShapeHexagon, drawing::ShapeActionButtonBlank }) {
        const tv_stdptr<vynoldapi::Shape> shape = box(100, 150, 200, 100);
        auto *held = static_cast<VynIndividualShape *>(getCoreShapeOfApiShape(shape.get()));
        held->setPresetGeometry(form);
        tv_stdptr<vynoldapi::Shape> line;
        tv_stdptr<oldapi::ZavConnectorFormat> ends;
        ASSERT_EQ(S_OK, shapes->AddConnector(oldapi::ZavConnectorType(2), 0, 0, 10, 10, line.put()));
        ASSERT_TRUE(SUCCEEDED(line->get_ConnectorFormat(ends.put())) && SUCCEEDED(ends->_BeginConnect(shape.get(), 3)));
        // Looks up the site to which the line is tied and gives its point in a rectangle of 200 by
        // 100, the same for both decks.
        const auto dock = [](const drawing::AbstractShape *shape, const drawing::AbstractShape *line) {
            return shape->geometry2D().connectionSites(QSizeF(200, 100)).value(line->startConnection().site).point;
        };
        for (const bool isOld : { true, false }) {
            QByteArray file;
            VynShapeTree *page = reopened(isOld, [&file](const QByteArray &bytes) { file = bytes; });
            ASSERT_TRUE(page);
            // Four points in a square of 21600 units: the middle of the right side, of the bottom,
            // of the left side and of the top. They must be in the file for the button and must
            // not be there for the hexagon.
            const int32_t sitesOfButton[] = { 21600, 10800, 10800, 21600, 0, 10800, 10800, 0 };
            EXPECT_EQ(form == drawing::ShapeActionButtonBlank, file.contains(QByteArray(reinterpret_cast<const char *>(sitesOfButton), sizeof sitesOfButton)));
            const int last = page->childCount() - 1;
            // The connector was added after its shape, so they are the last two children.
            const QPointF before = dock(held, getCoreShapeOfApiShape(line.get())), after = dock(page->childAt(last - 1), page->childAt(last));
            EXPECT_GT(1, (after - before).manhattanLength()) << drawing::presetShapeName(form).constData() << isOld;
        }
    }
}

// Programs that fit a group around its members would distort one whose frame is larger than they
// are. Reads a turned group and a diagram, each with and without our mark, and compares the middle
// of every member on the page and the size of the group.
TEST_F(OldPrograms, seeGroupsUnstretched)
{
    const tv_stdptr<vynoldapi::Shape> bar = box(100, 150, 250, 40), square = box(300, 100, 100, 100);
    // A long bar turned by more than 45 degrees makes the difference visible: it covers another
    // area than its upright frame does.
    getCoreShapeOfApiShape(bar.get())->setRotation(drawing::Angle::fromDegree(60));
    drawing::AbstractShape *const group = drawing::groupShapes(slide()->getShapeTree(), { getCoreShapeOfApiShape(bar.get()), getCoreShapeOfApiShape(square.get()) });
    ASSERT_TRUE(group);
    group->setRotation(drawing::Angle::fromDegree(30));
    tv_stdptr<vynoldapi::Shape> diagram;
    ASSERT_EQ(S_OK, shapes->AddSmartArt(KVariant(), 100, 100, 100, 400, diagram.put())); // boxes in the middle
    // The middle on the page takes in the turning and scaling of all parents, so it can be
    // compared although the coordinates inside the group may differ.
    const auto seen = [](const drawing::AbstractShape *shape) { return drawing::parentToPage(*shape).map(QRectF(shape->offset(), shape->extents()).center()); };
    for (drawing::AbstractShape *const shape : { group, getCoreShapeOfApiShape(diagram.get()) }) {
        const auto *own = dynamic_cast<const drawing::GroupShape *>(shape);
        // The right end of the group's own coordinates, as it stands behind its number in the
        // record.
        const QByteArray mark = "\x42\1" + ppt::Bytes().i32(int(own->childOffset().x()) + int(own->childExtents().width()));
        for (const bool isOther : { true, false }) {
            // For the other programs' view the mark is filled with zeros of the same length. In
            // the second round it is replaced by itself, which leaves the file as it is.
            VynShapeTree *page = reopened(true, [&](QByteArray &file) { file.replace(mark, isOther ? QByteArray(mark.size(), 0) : mark); });
            ASSERT_TRUE(page && page->childCount());
            // Addressed by its own position, because the group and the diagram take turns.
            const auto *found = dynamic_cast<const drawing::GroupShape *>(page->childAt(shape->getIndex()));
            ASSERT_TRUE(found);
            QRectF covered;
            for (int i = 0; i < found->childCount(); ++i) {
                const drawing::AbstractShape *member = found->childAt(i);
                const QPointF way = seen(member) - seen(own->childAt(i));
                EXPECT_LT(way.manhattanLength(), EmuPerPoint) << i;
                QRectF place(member->offset(), member->extents());
                // Beyond 45 degrees the place counts with width and height exchanged around the
                // same middle. The bar of 250 by 40 points, turned by 60 degrees, therefore covers
                // 40 by 250.
                if (member->rotation().degree() > 45)
                    place = QRectF(place.center() - QPointF(place.height(), place.width()) / 2, place.size().transposed());
                covered |= place;
            }
            // Others stretch the members until they fill their group; here it reaches as far as it did.
            const QSizeF size = isOther ? covered.size() : own->childExtents();
            EXPECT_NEAR(size.width(), found->childExtents().width(), EmuPerPoint) << isOther;
            EXPECT_NEAR(size.height(), found->childExtents().height(), EmuPerPoint) << isOther;
        }
    }
}

/// What it covers of a rectangle of this size.
static QImage silhouette(const drawing::AbstractShape *shape, const QSizeF &size)
{
    // Two pixels to a unit, so that a difference along an edge shows up in the count of
    // difference().
    constexpr int Zoom = 2;
    QImage image((size * Zoom).toSize(), QImage::Format_Grayscale8);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.scale(Zoom, Zoom);
    // Paths without a fill are painted white: they add nothing to the form and clear whatever was
    // filled below them.
    for (const drawing::PainterPathItem &item : shape->geometry2D().paths(size))
        painter.fillPath(item.path, item.fill ? Qt::black : Qt::white);
    return image;
}

/// Pixels that only one of them covers.
static int difference(const drawing::AbstractShape *a, const drawing::AbstractShape *b, const QSizeF &size)
{
    // Both are drawn in the same size, so their pixels can be compared one by one.
    const QImage first = silhouette(a, size), second = silhouette(b, size);
    int others = 0;
    for (int y = 0; y < first.height(); ++y) {
        for (int x = 0; x < first.width(); ++x)
            others += first.pixel(x, y) != second.pixel(x, y);
    }
    return others;
}

// Draws every form that can be made and compares its silhouette after the round trip with the one
// before, first on the page itself and then in a group with coarse units.
TEST_F(OldPrograms, seeFormsInTheirProportions)
{
    constexpr int LastForm = 183, Freeform = 138;
    constexpr QSizeF size(120, 40);
    const VynShapeTree *tree = slide()->getShapeTree();
    const int first = tree->childCount();
    // Goes by number through all kinds of forms. The results aren't checked, since a number
    // without a form simply adds no shape; the count afterwards shows that enough were made.
    for (int type = 1; type <= LastForm; ++type) {
        tv_stdptr<vynoldapi::Shape> made; // some numbers are no forms
        if (type != Freeform)
            shapes->AddShape(oldapi::ZavAutoShapeType(type), 100, 100, size.width(), size.height(), made.put());
    }
    QList<drawing::AbstractShape *> all;
    for (int i = first; i < tree->childCount(); ++i)
        all.push_back(tree->childAt(i));
    ASSERT_LT(170, all.size());
    // The shapes come back in the order in which they were made, so `from` moves along with them,
    // starting behind the placeholders or at 0 in the group.
    const auto compare = [&](const drawing::GroupShape *page, int from) {
        ASSERT_TRUE(page);
        ASSERT_EQ(from + all.size(), page->childCount());
        // The silhouette has 240 by 80 pixels, so 200 of them are about one in a hundred.
        for (const drawing::AbstractShape *shape : all)
            EXPECT_LT(difference(shape, page->childAt(from++), size), 200) << int(shape->geometryType());
    };
    compare(reopened(), first);
    // Converted drawings often lie in groups that count some hundreds of units.
    constexpr double Unit = 3175;
    auto *group = dynamic_cast<drawing::GroupShape *>(drawing::groupShapes(slide()->getShapeTree(), all));
    ASSERT_TRUE(group);
    // The coordinates inside become smaller while the frame of the group stays, so nothing changes
    // on the page. A unit of 3175 EMU is a quarter of a point: the width of 120 points becomes
    // 480.
    group->setChildOffset(group->childOffset() / Unit);
    group->setChildExtents(group->childExtents() / Unit);
    for (drawing::AbstractShape *shape : all) {
        shape->setOffset(shape->offset() / Unit);
        shape->setExtents(shape->extents() / Unit);
    }
    const VynShapeTree *page = reopened();
    ASSERT_TRUE(page && page->childCount());
    compare(dynamic_cast<const drawing::GroupShape *>(page->childAt(page->childCount() - 1)), 0);
}

// In this group a unit is a quarter of a point across and half a point down. Forms and margins of
// text must not be stretched with it: they have to come out as they do for the same shapes outside
// any group.
TEST_F(OldPrograms, seeMembersOfStretchedGroupsAsTheyAre)
{
    constexpr int Arrow = 33, SnippedCorner = 155; // old files have only an outline for that
    constexpr QSizeF size(120, 40);
    const int first = slide()->getShapeTree()->childCount();
    QList<drawing::AbstractShape *> all;
    for (const int type : { Arrow, SnippedCorner }) {
        tv_stdptr<vynoldapi::Shape> made;
        tv_stdptr<vynoldapi::TextFrame> frame;
        tv_stdptr<vynoldapi::TextRange> text;
        ASSERT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(type), 100, 100, size.width(), size.height(), made.put()));
        ASSERT_TRUE(SUCCEEDED(made->get_TextFrame(frame.put())) && SUCCEEDED(frame->get_TextRange(text.put())) && SUCCEEDED(text->put_Text(zbase::tv_bstr(u"words").get())));
        all.append(getCoreShapeOfApiShape(made.get()));
    }
    QList<QMargins> margins;
    const VynShapeTree *page = reopened();
    // The margins are taken from a reopened deck and not from the original, so that both sides of
    // the comparison went through the same records.
    for (int i = 0; i < all.size(); ++i)
        margins.append(page->childAt(first + i)->textFrame()->textInset());
    auto *group = dynamic_cast<drawing::GroupShape *>(drawing::groupShapes(slide()->getShapeTree(), all));
    ASSERT_TRUE(group);
    // Dividing by different numbers gives the group its uneven scale: 120 by 40 points are counted
    // as 480 by 80 units.
    const auto counted = [](const QPointF &emu) { return QPointF(emu.x() / 3175, emu.y() / 6350); };
    const auto countedSize = [&](const QSizeF &emu) { return QSizeF(emu.width() / 3175, emu.height() / 6350); };
    group->setChildOffset(counted(group->childOffset()));
    group->setChildExtents(countedSize(group->childExtents()));
    for (drawing::AbstractShape *shape : all) {
        shape->setOffset(counted(shape->offset()));
        shape->setExtents(countedSize(shape->extents()));
    }
    page = reopened();
    const auto *found = dynamic_cast<const drawing::GroupShape *>(page->childAt(page->childCount() - 1));
    ASSERT_TRUE(found && found->childCount() == all.size());
    for (int i = 0; i < all.size(); ++i) {
        const QMargins way = found->childAt(i)->textFrame()->textInset() - margins[i];
        EXPECT_LT(std::abs(way.left()) + std::abs(way.top()) + std::abs(way.right()) + std::abs(way.bottom()), EmuPerPoint) << i;
        // The original now has the coarse units, but silhouettes are drawn in a size that is
        // given, so the two can still be compared.
        EXPECT_LT(difference(all[i], found->childAt(i), size), 200) << i;
    }
}

// The trapezium of old files has its wide side where ours has the narrow one. It has to be read as
// ours upside down, with the text turned back by half a turn.
TEST_F(OldPrograms, drawTrapeziaUpsideDown)
{
    // The first bytes of the record that names a form: the type is in the upper four bits of the
    // first byte, above the version 2, so it has to be below 16. A rectangle gives 12 00 0A F0.
    const auto form = [](char type) { return QByteArray(1, char(type << 4 | 2)) + QByteArray("\0\x0A\xF0", 3); };
    constexpr int Rectangle = 1;
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> text;
    ASSERT_TRUE(SUCCEEDED(box()->get_TextFrame(frame.put())) && SUCCEEDED(frame->get_TextRange(text.put())) && SUCCEEDED(text->put_Text(zbase::tv_bstr(u"words").get())));
    // Changes all rectangles in the file, of which the box with the words is the one that is
    // looked at.
    const VynShapeTree *page = reopened(true, [&](QByteArray &file) { file.replace(form(Rectangle), form(char(drawing::OldTrapezoid))); });
    ASSERT_TRUE(page && page->childCount());
    const drawing::AbstractShape *found = page->childAt(page->childCount() - 1);
    ASSERT_TRUE(found->textFrame());
    EXPECT_EQ(drawing::ShapeTrapezoid, found->geometryType());
    EXPECT_TRUE(found->verticalFlipped());
    EXPECT_EQ(180, found->textFrame()->textFrameRotation().degree()) << "letters stand upright";
}

// Old programs lay text over the whole frame of a chevron, across its notch. The margins in the
// file are therefore wider, and reading has to take the addition off again.
TEST_F(OldPrograms, seeWordsBesideTheNotchOfAChevron)
{
    constexpr int Chevron = 52;
    tv_stdptr<vynoldapi::Shape> made;
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> text;
    ASSERT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(Chevron), 100, 100, 190, 80, made.put()));
    ASSERT_TRUE(SUCCEEDED(made->get_TextFrame(frame.put())) && SUCCEEDED(frame->get_TextRange(text.put())) && SUCCEEDED(text->put_Text(zbase::tv_bstr(u"1846").get())));
    const QMargins before = getCoreShapeOfApiShape(made.get())->textFrame()->textInset();
    // The chevron is 80 points high, so notch and tip are 40 deep. That is what the file has to
    // add to the usual margin, on the left as well as on the right.
    const int told = before.left() + 40 * int(EmuPerPoint); // half as deep as it is high
    const VynShapeTree *page = reopened(true, [told](QByteArray &file) {
        // The two sides have numbers of their own; each is stored as two bytes, followed by the
        // width in four.
        for (const char side : { '\x81', '\x83' })
            EXPECT_TRUE(file.contains(QByteArray(1, side) + '\0' + QByteArray(reinterpret_cast<const char *>(&told), sizeof told))) << int(side);
    });
    ASSERT_TRUE(page && page->childCount());
    // Both margins must be back at what they were, or they would grow with every saving.
    const QMargins way = page->childAt(page->childCount() - 1)->textFrame()->textInset() - before;
    EXPECT_LT(std::abs(way.left()) + std::abs(way.right()), EmuPerPoint);
}

// Old records give a run of text one set of indents, and later ones add indents for single
// paragraphs. The cases tell when each paragraph comes back in its own place and when all of them
// have to share one, so that numbers don't go wrong.
TEST_F(OldPrograms, seeBulletsBesideTheirWords)
{
    struct Line {
        bool isList, isNumber;
    };
    const struct {
        std::vector<Line> lines;
        bool isPlaced;
    } cases[] = {
        { { { false, false }, { true, false }, { true, false } }, true },
        { { { false, false }, { true, true }, { true, true } }, true },
        { { { true, true }, { false, false }, { true, true } }, false }, // elsewhere the second number would be another one
        { { { true, false }, { true, true }, { true, true } }, false },
    };
    const tv_stdptr<vynoldapi::Shape> form = box();
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> text;
    ASSERT_TRUE(SUCCEEDED(form->get_TextFrame(frame.put())) && SUCCEEDED(frame->get_TextRange(text.put())));
    AbstractTextStream *const own = getCoreShapeOfApiShape(form.get())->textFrame()->textstream();
    // Five letters and the end of the paragraph, the same for all three words, so paragraph i
    // begins at i * 6.
    constexpr int Length = 6;
    for (const auto &c : cases) {
        // The text is written anew for each case; the loop below then sets the list and the
        // indents of every paragraph.
        ASSERT_EQ(S_OK, text->put_Text(zbase::tv_bstr(u"intro\rfirst\rother").get()));
        for (int i = 0; i < int(c.lines.size()); ++i) {
            const TxBeanGCPRange range { i * Length, Length - 1 };
            tv_stdptr<IKTextPara> para;
            ASSERT_EQ(S_OK, own->GetTextParas(&range, 0, para.put()));
            const Line &line = c.lines[size_t(i)];
            para->SetListType(line.isNumber ? TxNumberList : line.isList ? TxBulletList : TxNoList);
            para->SetLeftIndent(line.isList ? 27 : 0);
            // The first line goes back by as much as the paragraph is indented, which leaves the
            // bullet at the edge and the words beside it.
            para->SetFirstLineIndent(line.isList ? -27 : 0);
            ASSERT_EQ(S_OK, own->SetTextPara(&range, 1, para.get(), TxMerge, 0, 0));
        }
        // Behind the text follows the record of its formats, which starts after a header of 8
        // bytes with the length of the first run. It has to be 6: the first paragraph is a run of
        // its own.
        const VynShapeTree *page = reopened(true, [&](const QByteArray &file) {
            const QByteArray words("intro\rfirst\rother");
            constexpr int Header = 8;
            EXPECT_EQ(Length, file.at(file.indexOf(words) + words.size() + Header)) << "some programs give all paragraphs of a run one number";
        });
        ASSERT_TRUE(page && page->childCount());
        AbstractTextStream *const found = page->childAt(page->childCount() - 1)->textFrame()->textstream();
        std::set<int> places;
        for (int i = 0; i < int(c.lines.size()); ++i) {
            tv_stdptr<KTextParaBase> para;
            ASSERT_EQ(S_OK, found->GetCurTextPara(i, para.put(), nullptr));
            const int left = TxIndent::amount(int(para->GetPropA(Pap::LeftIndent, nullptr, nullptr)));
            // 27 points are 540 twips; a paragraph outside the list stays at 0.
            EXPECT_TRUE(!c.isPlaced || left == (c.lines[size_t(i)].isList ? 540 : 0)) << i << ": " << left;
            places.insert(left);
        }
        // With two different indents, 0 and 540, the set has two members; when all paragraphs
        // share one, it has a single one.
        EXPECT_EQ(c.isPlaced ? 2u : 1u, places.size()) << &c - cases;
    }
}

// There is no record for capitals, so the letters themselves are changed for old programs and
// small capitals get a smaller size too. Newer ones must still find the text as it was typed.
TEST_F(OldPrograms, seeCapitals)
{
    const tv_stdptr<vynoldapi::Shape> form = box();
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> text;
    ASSERT_TRUE(SUCCEEDED(form->get_TextFrame(frame.put())) && SUCCEEDED(frame->get_TextRange(text.put())));
    // In Turkish the capital of i keeps its dot, so the language of the text has to be asked. The
    // sharp s stays as it is, which keeps the length of the text.
    const QString words = QStringLiteral("Bir Stra\u00DFe");
    ASSERT_EQ(S_OK, text->put_Text(zbase::tv_bstr(words).get()));
    AbstractTextStream *const own = getCoreShapeOfApiShape(form.get())->textFrame()->textstream();
    const TxBeanGCPRange all { 0, words.size() };
    for (const bool isSmall : { false, true }) {
        tv_stdptr<IKTextFont> font;
        ASSERT_EQ(S_OK, own->GetTextFonts(&all, 0, font.put()));
        // 410 twips are 20.5 points and come back as 20, which is 400.
        font->SetSize(410); // there are whole points only
        font->SetLanguageID(0x41F);
        isSmall ? font->SetSmallCaps(true) : font->SetAllCaps(true);
        ASSERT_EQ(S_OK, own->SetTextFont(&all, 1, font.get(), TxMerge, 0, 0, nullptr));
        const VynShapeTree *page = reopened();
        ASSERT_TRUE(page && page->childCount());
        AbstractTextStream *const found = page->childAt(page->childCount() - 1)->textFrame()->textstream();
        EXPECT_EQ(QStringLiteral("B\u0130R STRA\u00DFE"), found->text(0, found->GetLength() - 1));
        // The first letter was a capital already and keeps its size. The second was a small one,
        // and as a small capital it has 16 points, 320 twips.
        const int sizes[] = { 400, isSmall ? 320 : 400 };
        for (const int letter : { 0, 1 }) {
            tv_stdptr<KTextFontBase> seen;
            int size = 0;
            ASSERT_EQ(S_OK, found->GetCurTextFont(found->LocateSpanGCP(letter), seen.put(), nullptr));
            seen->GetSize(&size);
            EXPECT_EQ(sizes[letter], size) << isSmall;
        }
        const drawing::AbstractShape *here = reopened(false)->childAt(page->childCount() - 1);
        EXPECT_EQ(words, here->textFrame()->textstream()->text(0, words.size())) << "newer programs have the letters as they were typed";
    }
}

// Old programs can't strike words out. Each letter gets a combining stroke behind it instead,
// which makes the text longer, and the link after it must move along.
TEST_F(OldPrograms, seeWhatIsStruckAndLinksInTheirPlaces)
{
    const tv_stdptr<vynoldapi::Shape> form = box();
    ASSERT_GT(insertHtml(dynamic_cast<KTextStreamBase *>(getCoreShapeOfApiShape(form.get())->textFrame()->ensureTextStream()), 0, "<s>an old</s> <a href='http://a/'>one</a>"), 0);
    for (const bool isOld : { true, false }) {
        const VynShapeTree *page = reopened(isOld);
        ASSERT_TRUE(page && page->childCount());
        AbstractTextStream *const found = page->childAt(page->childCount() - 1)->textFrame()->textstream();
        // Five letters get a stroke and the space between the words gets none, so ten characters
        // become fifteen.
        const QString words = isOld ? QStringLiteral("a\u0336n\u0336 o\u0336l\u0336d\u0336 one") : QStringLiteral("an old one");
        EXPECT_EQ(words, found->text(0, found->GetLength() - 1));
        // Counted from the end, where both versions are alike: 4 is the space before the link, 3
        // its first letter and 1 its last. The link must neither begin too early nor end too soon.
        for (const int fromEnd : { 4, 3, 1 }) {
            tv_stdptr<KTextFontBase> font;
            ASSERT_EQ(S_OK, found->GetCurTextFont(found->LocateSpanGCP(words.size() - fromEnd), font.put(), nullptr));
            EXPECT_EQ(fromEnd == 4 ? "" : "http://a/", linkOf(font.get()).toStdString()) << fromEnd;
        }
    }
}

// Old programs have a field for the number of a slide but none for the number of slides. The count
// must be written as plain digits for them, with the right value at the time of saving, while
// newer ones get the field.
TEST_F(OldPrograms, readHowManySlidesThereAre)
{
    const tv_stdptr<vynoldapi::Shape> form = box();
    write(form.get(), u"1 of ");
    tv_stdptr<IKTextFilter> slides;
    ASSERT_EQ(S_OK, presentation->coreDocument()->getTextFilter(slides.put()));
    tv_stdptr<KPlaceholderFilter> count, number;
    count.attach(new KSlideCountFilter);
    ASSERT_EQ(S_OK, _TxCreateSlideNum(0, slides.get(), number.put()));
    AbstractTextStream *const own = getCoreShapeOfApiShape(form.get())->textFrame()->textstream();
    // The first field goes behind the five characters of "1 of " and takes up one position, so the
    // second follows at 6.
    ASSERT_EQ(S_OK, own->InsertPlaceholder(5, count.get(), nullptr));
    ASSERT_EQ(S_OK, own->InsertPlaceholder(6, number.get(), nullptr));
    for (const int slides : { 1, 12 }) {
        // Adds slides until there are enough; the first round needs none.
        for (int have = presentation->coreDocument()->documentLayer()->getSlideCount(CategorySlide); have < slides;)
            addSlide(presentation, ++have);
        for (const bool isOld : { true, false }) {
            const VynShapeTree *page = reopened(isOld);
            ASSERT_TRUE(page && page->childCount());
            AbstractTextStream *const found = page->childAt(page->childCount() - 1)->textFrame()->textstream();
            // On the first slide of twelve this reads "1 of 12" with the slide's own number 1
            // right behind it.
            EXPECT_EQ(QStringLiteral("1 of %1").arg(slides) + QLatin1Char('1'), shownText(found, { 0, found->GetLength() - 1 })) << isOld;
            // Of the two fields only the slide number is left for old programs.
            EXPECT_EQ(isOld ? 1 : 2, found->GetPlaceholderCount());
        }
    }
}

// Where highlights are unknown, words must be legible without them. White letters can be read on
// the blue shape and keep their colour, but dark red ones can't, so they take on the yellow of
// their highlight.
TEST_F(OldPrograms, seeWordsWhoseHighlightTheyDontKnow)
{
    const tv_stdptr<vynoldapi::Shape> form = box();
    ASSERT_GT(insertHtml(dynamic_cast<KTextStreamBase *>(getCoreShapeOfApiShape(form.get())->textFrame()->ensureTextStream()), 0,
                  "<span style='color:white;background:#000080'>der</span> <span style='color:#c00000;background:yellow'>die</span>"), 0) << "on a blue shape";
    for (const bool isOld : { true, false }) {
        const VynShapeTree *page = reopened(isOld);
        ASSERT_TRUE(page && page->childCount());
        AbstractTextStream *const found = page->childAt(page->childCount() - 1)->textFrame()->textstream();
        // Letter 0 begins "der" and letter 4 begins "die", after three letters and a space.
        for (const auto &[letter, ink] : { std::pair { 0, 0xFFFFFF }, std::pair { 4, isOld ? 0xFFFF00 : 0xC00000 } }) {
            tv_stdptr<KTextFontBase> font;
            ASSERT_EQ(S_OK, found->GetCurTextFont(found->LocateSpanGCP(letter), font.put(), nullptr));
            EXPECT_EQ(QColor(QRgb(ink)).name(), font->GetTextFill().color().toRgb(drawing::SchemeColorInterpreter()).name()) << letter << isOld;
        }
    }
}

// Empty when the deck has no link; tests on a reopened deck check that first.
static tv_stdptr<IKHyperlink> firstLink(KVPresentation *deck)
{
    tv_stdptr<IKHyperlinkMgr> links;
    tv_stdptr<IKHyperlink> link;
    deck->coreDocument()->hyperlinkManager(links.put());
    links->GetItem(0, link.put());
    return link;
}

// A link can name a slide that isn't in the deck, with a title that has a comma and a percent
// sign. The title has to survive whole, though another slide now has the position that the link
// mentions.
TEST_F(OldPrograms, keepLinksToSlidesThatAreElsewhere)
{
    const tv_stdptr<vynoldapi::Shape> form = box();
    ASSERT_GT(insertHtml(dynamic_cast<KTextStreamBase *>(getCoreShapeOfApiShape(form.get())->textFrame()->ensureTextStream()), 0, "<a href='http://a/'>one</a>"), 0);
    const tv_stdptr<IKHyperlink> link = firstLink(presentation);
    ASSERT_TRUE(link);
    // Turns the link to the web into one within the document, for which only the part after the
    // address counts.
    link->SetAddress(u"");
    const int taken = numberOf(presentation->coreDocument()->slides()->item(0)); // by a new slide, which isn't meant
    // No slide of this deck is meant by the first number. The third part is the position of a
    // slide that does exist, so whoever went by it alone would end at the wrong one.
    link->SetSubAddress(wstr(QStringLiteral("900,0,%1,Soils, 50 %").arg(taken)));
    for (const bool isOld : { true, false }) {
        ASSERT_TRUE(reopened(isOld) && firstLink(again));
        EXPECT_EQ("Soils, 50 %", markOfPlace(again->coreDocument(), toQString(firstLink(again)->GetSubAddress())).mark) << isOld;
    }
}

// Text inside a diagram goes through the file with the diagram, and a link in it must still name
// the slide by its right number.
TEST_F(OldPrograms, keepLinksFromDiagramsToSlides)
{
    tv_stdptr<vynoldapi::Shape> made;
    ASSERT_EQ(S_OK, shapes->AddSmartArt(KVariant(), 100, 100, 300, 200, made.put()));
    const auto *diagram = dynamic_cast<drawing::GroupShape *>(getCoreShapeOfApiShape(made.get()));
    ASSERT_TRUE(diagram && diagram->childCount());
    ASSERT_GT(insertHtml(dynamic_cast<KTextStreamBase *>(diagram->childAt(0)->textFrame()->ensureTextStream()), 0, "<a href='http://a/'>one</a>"), 0);
    const QString number = QString::number(numberOf(presentation->coreDocument()->slides()->item(0)));
    firstLink(presentation)->SetAddress(u"");
    firstLink(presentation)->SetSubAddress(wstr(number + ",1,x"));
    ASSERT_TRUE(reopened(false) && firstLink(again));
    // Only the number before the first comma is compared; it alone identifies the slide.
    EXPECT_EQ(number, toQString(firstLink(again)->GetSubAddress()).section(QLatin1Char(','), 0, 0));
}

// Plays a program that changes the address of links in the plain records. We read our own markup
// as well, but the new address must win everywhere: in a shape, in a member of a group, in a cell
// and on a shape as a whole.
TEST_F(OldPrograms, leadLinksElsewhere)
{
    const auto streamOf = [](drawing::AbstractTextFrame *frame) { return dynamic_cast<KTextStreamBase *>(frame->ensureTextStream()); };
    const tv_stdptr<vynoldapi::Shape> form = box(), member = box(10, 10), other = box(50, 10);
    tv_stdptr<vynoldapi::Shape> table;
    ASSERT_EQ(S_OK, shapes->AddTable(1, 1, 100, 100, 300, 80, table.put()));
    const auto *cells = dynamic_cast<objtable::TableGraphic *>(getCoreShapeOfApiShape(table.get())->getGraphicData());
    // The struck words before the link become longer in the old text, so the link begins at
    // another character there than in our markup; the two have to be matched nevertheless.
    for (drawing::AbstractTextFrame *frame : std::initializer_list<drawing::AbstractTextFrame *> { getCoreShapeOfApiShape(form.get())->textFrame(), getCoreShapeOfApiShape(member.get())->textFrame(), cells->cellAt(0, 0)->textFrame() })
        ASSERT_GT(insertHtml(streamOf(frame), 0, "<s>an old</s> <a href='http://a/'>one</a>"), 0);
    ASSERT_TRUE(drawing::groupShapes(slide()->getShapeTree(), { getCoreShapeOfApiShape(member.get()), getCoreShapeOfApiShape(other.get()) }));
    ASSERT_TRUE(addLinkedShape(presentation, QStringLiteral("http://a/")));
    {
        const VynShapeTree *tree = slide()->getShapeTree();
        KTransToolGuard step(&presentation->undo(), u"insert");
        TxBeanGCPRange start { 0, 0 };
        // A formula in the linked shape, so that its text too differs between the records and the
        // markup.
        ASSERT_EQ(S_OK, omath::MathEditor(tree->childAt(tree->childCount() - 1)->textFrame()).insert(start, QStringLiteral("1/f")));
        step.done = true;
    }
    const auto wide = [](const QString &text) { return QByteArray(reinterpret_cast<const char *>(text.utf16()), text.size() * 2); };
    // The first round puts in the address that is there already. The second differs in one letter
    // and keeps the length of the file.
    for (const QString &address : { QStringLiteral("http://a/"), QStringLiteral("http://b/") }) {
        ASSERT_TRUE(reopened(false, [&](QByteArray &file) { file.replace(wide(QStringLiteral("http://a/")), wide(address)); }));
        tv_stdptr<IKHyperlinkMgr> links;
        again->coreDocument()->hyperlinkManager(links.put());
        // One for each of the four places, and none twice although the file tells of each link in
        // two ways.
        ASSERT_EQ(4, links->GetCount());
        for (int i = 0; i < 4; ++i) {
            tv_stdptr<IKHyperlink> found;
            links->GetItem(i, found.put());
            EXPECT_EQ(address, toQString(found->GetAddress())) << i;
        }
    }
}

// The time after which a slide goes on can be set while it waits for a click. Both have to be kept
// apart: the 42 seconds must come back in either case, and the slide may go on by itself only
// where it did.
TEST_F(OldPrograms, keepTimesOfSlidesThatGoOnByHand)
{
    for (const bool advancesByItself : { false, true }) {
        KEzuSlideTransition transition;
        transition.setTimeToAdvance(42000);
        transition.setAdvancesByItself(advancesByItself);
        setSlideTransition(slide(), transition);
        ASSERT_TRUE(reopened());
        const KEzuSlideTransition kept = slideTransition(again->coreDocument()->slides()->item(0));
        EXPECT_EQ(42000, kept.timeToAdvance());
        // A negative time stands for a slide that waits.
        EXPECT_EQ(advancesByItself, kept.advanceTime >= 0);
    }
}

/// Some take the number of what a shape plays for that of its sound, and play the first sound of each name.
TEST_F(OldPrograms, hearTheSoundOfEachShape)
{
    // Four clips with three different results: the first and the third are equal and share one
    // sound, the second differs in its bytes, and the fourth has the bytes of the second but is
    // played in a loop.
    const struct {
        QByteArray sound;
        bool loops;
    } cases[] = { { silence() + "high", false }, { silence() + "low", false }, { silence() + "high", false }, { silence() + "low", true } };
    const QString path = program.file("C.wav");
    for (const auto &c : cases) {
        // The same path is written over each time, so all four sounds have the same name and only
        // their contents tell them apart.
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(c.sound) > 0);
        file.close();
        tv_stdptr<vynoldapi::Shape> added;
        ASSERT_EQ(S_OK, shapes->AddMediaObject(zbase::tv_bstr(path).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, 20, 20, added.put()));
        getCoreShapeOfApiShape(added.get())->media()->SetProperty(MediaLoop, c.loops);
    }
    // Nothing is asked of the reopened deck; the checks are on the raw bytes.
    reopened(true, [&cases](const QByteArray &file) {
        const auto hex = [](const char *digits) { return QByteArray::fromHex(digits); };
        int at = 0;
        for (const auto &c : cases) {
            // Goes on from the last match, so each clip is compared with its own record, and steps
            // over the header of 8 bytes to the number.
            at = file.indexOf(hex("0000c10b04000000"), at) + 8;
            const QByteArray number = QByteArray::number(file.at(at));
            // Looks for the sound whose number, as one digit of text, is the one that the shape
            // gives. Its data begin 18 bytes later: 8 of the header, 2 for the digit, 4 at the
            // start of the next header and 4 for its length.
            const int sound = file.indexOf(hex("2000ba0f02000000") + number + '\0' + hex("0000e707")), data = sound + 18;
            EXPECT_TRUE(sound > 0 && file.mid(data, c.sound.size()) == c.sound) << number.toStdString();
        }
        EXPECT_EQ(3, file.count("RIFF")) << "equal ones that play alike are there once";
        // The name "C.wav" in UTF-16: the sounds need different names, as the first one with a
        // name would be played for all.
        EXPECT_FALSE(file.contains(hex("43002e00770061007600"))) << "both sounds under one name";
    });
}

// Old programs know no text that is turned within its shape. The shape itself is turned instead,
// its sides are exchanged where needed and its margins are converted, so that letters and outline
// look the same.
TEST_F(OldPrograms, seeLettersStraightInTheirShape)
{
    const tv_stdptr<vynoldapi::Shape> form = box(100, 100, 100, 50);
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> text;
    ASSERT_TRUE(SUCCEEDED(form->get_TextFrame(frame.put())) && SUCCEEDED(frame->get_TextRange(text.put())));
    ASSERT_EQ(S_OK, text->put_Text(zbase::tv_bstr(u"on its side").get()));
    drawing::AbstractShape *const shape = getCoreShapeOfApiShape(form.get());
    drawing::AbstractTextFrame *const own = shape->textFrame();
    constexpr int Point = int(EmuPerPoint);
    // Degrees, and points from the sides of the shape as others see it.
    const struct {
        // The angle that others see is the sum of the two before it, brought into a full turn: 0 -
        // 90 gives 270, and 180 + 180 gives 0.
        double shape, text, seen;
        QSize size;
        QMargins insets, told;
    } cases[] = {
        { 0, -90, 270, { 50, 100 }, { 30, -20, 30, -20 }, { 5, 5, 5, 5 } }, // 40 wide and 90 high
        { 90, -90, 0, { 50, 100 }, { 30, -20, 30, -20 }, { 5, 5, 5, 5 } },
        { 180, 180, 0, { 100, 50 }, { 1, 2, 3, 4 }, { 1, 2, 3, 4 } },
        { 20, 0, 20, { 100, 50 }, { 1, 2, 3, 4 }, { 1, 2, 3, 4 } },
    };
    for (const auto &c : cases) {
        shape->setRotation(drawing::Angle::fromDegree(c.shape));
        own->setTextFrameRotation(drawing::Angle::fromDegree(c.text));
        own->setTextInset(c.insets * Point);
        VynShapeTree *page = reopened();
        ASSERT_TRUE(page && page->childCount());
        const drawing::AbstractShape *found = page->childAt(page->childCount() - 1);
        // The box begins at 100, 100 and measures 100 by 50 points, so its middle is at 150, 125,
        // and turning must not move it.
        const QPointF middle = QRectF(found->offset(), found->extents()).center();
        EXPECT_NEAR(c.seen, found->rotation().degree(), 0.01);
        EXPECT_EQ(c.size, (QSizeF(found->extents()) / Point).toSize()) << c.seen;
        EXPECT_EQ(c.told * Point, found->textFrame()->textInset()) << c.seen;
        // No turning may be left in the text, or it would be applied twice.
        EXPECT_EQ(0, found->textFrame()->textFrameRotation().degree());
        EXPECT_NEAR(150, middle.x() / Point, 0.1) << "the middle stays";
        EXPECT_NEAR(125, middle.y() / Point, 0.1);
    }
}

// A line of a thin and a thick stroke and a gradient that starts in a corner both have
// counterparts in the old records and must come back as they were drawn.
TEST_F(OldPrograms, drawDoubleLinesAndGradientsFromCorners)
{
    using namespace oldapi;
    const tv_stdptr<vynoldapi::Shape> form = box();
    tv_stdptr<ZavLineFormat> line;
    tv_stdptr<ZavFillFormat> fill;
    ASSERT_TRUE(SUCCEEDED(form->get_Line(line.put())) && SUCCEEDED(form->get_Fill(fill.put())));
    constexpr int ThinThick = 4, FromCorner = 5;
    ASSERT_TRUE(SUCCEEDED(line->put_Style(ZavLineStyle(ThinThick))) && SUCCEEDED(fill->TwoColorGradient(ZavGradientStyle(FromCorner), 1)));
    VynShapeTree *page = reopened();
    ASSERT_TRUE(page && page->childCount());
    const drawing::AbstractShape *found = page->childAt(page->childCount() - 1);
    const drawing::AbstractShape *drawn = slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1);
    EXPECT_EQ(drawn->outline().compoundLine(), found->outline().compoundLine());
    EXPECT_EQ(drawn->fill().focusRectangle(), found->fill().focusRectangle());
    // At 0.5 the gradient would start in the middle; without this check two equal but wrong values
    // would pass.
    EXPECT_NE(drawn->fill().focusRectangle().left, 0.5);
}

// Text bent into an arch has a form of its own in old files. It has to come back as text with the
// same bend and still count as word art.
TEST_F(OldPrograms, haveWordArtOfTheirOwn)
{
    tv_stdptr<vynoldapi::Shape> shape;
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> text;
    ASSERT_EQ(S_OK, shapes->AddTextbox(oldapi::ZavTextOrientation(1), 10, 10, 200, 50, shape.put()));
    ASSERT_TRUE(SUCCEEDED(shape->get_TextFrame(frame.put())) && SUCCEEDED(frame->get_TextRange(text.put())) && SUCCEEDED(text->put_Text(zbase::tv_bstr(u"Sale").get())));
    const VynShapeTree *own = slide()->getShapeTree();
    drawing::AbstractTextFrameProperty *art = own->childAt(own->childCount() - 1)->textFrameProperty();
    // Both are needed: the flag makes it word art and the geometry says how the letters are bent.
    art->setFromWordArt(true);
    art->setPresetTextGeometry(drawing::TextArchUp);
    VynShapeTree *page = reopened();
    ASSERT_TRUE(page && page->childCount());
    const drawing::AbstractTextFrame *found = page->childAt(page->childCount() - 1)->textFrame();
    ASSERT_TRUE(found && found->hasText());
    EXPECT_EQ(drawing::TextArchUp, found->textShapeType());
    EXPECT_TRUE(found->fromWordArt()) << "else it is saved as a picture the next time";
}

// Letters in the colour of the background with a coloured outline would vanish where outlines of
// text aren't known. They take the colour of the outline then, unless the shape behind them makes
// their own colour visible.
TEST_F(OldPrograms, readLettersOfWhichOnlyTheOutlineIsSeen)
{
    using drawing::Color;
    tv_stdptr<vynoldapi::Shape> shape;
    ASSERT_EQ(S_OK, shapes->AddTextbox(oldapi::ZavTextOrientation(1), 10, 10, 200, 50, shape.put()));
    write(shape.get(), u"Thanks");
    drawing::AbstractShape *own = getCoreShapeOfApiShape(shape.get());
    const TxBeanGCPRange all { 0, 6 };
    tv_stdptr<IKTextFont> font;
    ASSERT_EQ(S_OK, own->textFrame()->textstream()->GetTextFonts(&all, 0, font.put()));
    drawing::Outline line;
    line.setFill(drawing::Fill(Color(Color::Accent2)));
    font->SetTextFill(drawing::Fill(Color(Color::Background1)));
    font->SetTextOutline(line);
    ASSERT_EQ(S_OK, own->textFrame()->textstream()->SetTextFont(&all, 1, font.get(), TxMerge, 0, 0, nullptr));
    for (const bool isOnPage : { true, false }) {
        // In the second round the shape is filled with the colour of the outline. Now letters in
        // that colour would be the ones that vanish, so they keep their own.
        if (!isOnPage)
            own->setFill(drawing::Fill(Color(Color::Accent2)));
        const VynShapeTree *page = reopened();
        ASSERT_TRUE(page && page->childCount());
        tv_stdptr<KTextFontBase> seen;
        ASSERT_EQ(S_OK, page->childAt(page->childCount() - 1)->textFrame()->textstream()->GetCurTextFont(0, seen.put(), nullptr));
        EXPECT_EQ(isOnPage ? Color::Accent2 : Color::Background1, seen->GetTextFill().color().getScheme());
    }
}

// A picture that is repeated as a pattern has to keep its size and where it starts. Both versions
// are painted and compared along one row of pixels, so it doesn't matter how the file puts it.
TEST_F(OldPrograms, repeatTexturesInTheirSizeAndPlace)
{
    const tv_stdptr<vynoldapi::Shape> form = box(100, 100, 120, 60);
    tv_stdptr<oldapi::ZavFillFormat> fill;
    // 2835 dots to the metre are 72 to the inch, so the 20 by 10 pixels cover 20 by 10 points.
    constexpr int DotsPerMeter = 2835; // a point each
    QImage texture(20, 10, QImage::Format_RGB32);
    texture.setDotsPerMeterX(DotsPerMeter);
    texture.setDotsPerMeterY(DotsPerMeter);
    texture.fill(Qt::white);
    // Red in the upper left quarter and white elsewhere: the row that is compared runs through red
    // and white stripes, each 10 points wide.
    QPainter(&texture).fillRect(0, 0, 10, 5, Qt::red);
    const QString path = program.folder.filePath("texture.png");
    ASSERT_TRUE(texture.save(path));
    ASSERT_TRUE(SUCCEEDED(form->get_Fill(fill.put())) && SUCCEEDED(fill->UserTextured(zbase::tv_bstr(path).get())));
    const auto painted = [](const drawing::AbstractShape *shape) {
        QImage image(120, 60, QImage::Format_RGB32);
        QPainter painter(&image);
        // The fill is measured in twips and the image has one pixel for each point.
        painter.scale(1 / TwipsPerPoint, 1 / TwipsPerPoint);
        drawing::FillArea area;
        area.rect = QRectF(0, 0, 120 * TwipsPerPoint, 60 * TwipsPerPoint);
        QPainterPath all;
        all.addRect(area.rect);
        drawing::fillPath(&painter, all, dynamic_cast<const VynIndividualShape *>(shape)->fillFetcher(), area);
        return image;
    };
    const struct {
        double scale, offset;
    } cases[] = { { 1, 0 }, { 2, 0 }, { 1, 5 }, { 3, 6 } };
    for (const auto &c : cases) {
        drawing::AbstractShape *const own = getCoreShapeOfApiShape(form.get());
        drawing::Fill placed = own->fill();
        // Size and offset change across only, which is the direction of the compared row. At scale
        // 2 the pattern is repeated every 40 points.
        placed.setTileHorizontalRatio(c.scale);
        placed.setTileHorizontalOffset(c.offset * EmuPerPoint);
        own->setFill(placed);
        const QImage here = painted(own);
        const VynShapeTree *page = reopened();
        ASSERT_TRUE(page && page->childCount());
        const QImage there = painted(page->childAt(page->childCount() - 1));
        int others = 0;
        // Blue tells the two colours apart, as it is 0 in the red and 255 in the white.
        for (int x = 0; x < here.width(); ++x)
            others += std::abs(qBlue(here.pixel(x, 1)) - qBlue(there.pixel(x, 1))) > 128;
        EXPECT_LT(others, 8) << c.scale << ' ' << c.offset; // edges are soft
    }
}

// Gradients in four directions, each from one colour to the other and there and back. The bytes in
// the file and what we read from them are both checked, since two errors that cancel out would go
// unseen by us but not by others.
TEST_F(OldPrograms, runGradientsTheSameWay)
{
    using namespace oldapi;
    enum { Down = 1, Across = 2, FromUpperLeft = 3, FromUpperRight = 4, ThereAndBack = 3 };
    const tv_stdptr<vynoldapi::Shape> form = box();
    tv_stdptr<ZavFillFormat> fill;
    tv_stdptr<ZavColorFormat> first, last;
    ASSERT_TRUE(SUCCEEDED(form->get_Fill(fill.put())) && SUCCEEDED(fill->get__ForeColor(first.put())) && SUCCEEDED(fill->get__BackColor(last.put())));
    // These numbers have red in their lowest byte, so the colours are red and yellow.
    ASSERT_TRUE(SUCCEEDED(first->put_RGB(0x0000FF)) && SUCCEEDED(last->put_RGB(0x00FFFF)));
    // The records of a deck that was saved in both formats have these.
    const struct { int style; const char *angle; } cases[] = {
        { Down, "8b0100000000" }, { Across, "8b0100005a00" }, { FromUpperLeft, "8b0100002d00" }, { FromUpperRight, "8b0100003b01" },
    };
    for (const auto &c : cases) {
        for (const int variant : { 1, int(ThereAndBack) }) {
            ASSERT_EQ(S_OK, fill->TwoColorGradient(ZavGradientStyle(c.style), variant));
            QByteArray file;
            VynShapeTree *page = reopened(true, [&file](const QByteArray &bytes) { file = bytes; });
            ASSERT_TRUE(page && page->childCount());
            const drawing::Fill found = page->childAt(page->childCount() - 1)->fill();
            const drawing::Fill drawn = slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1)->fill();
            // The second value says where the last colour is reached: 0x64 is 100, at the end, and
            // 0x32 is 50, in the middle, from where it goes back.
            EXPECT_TRUE(file.contains(QByteArray::fromHex(c.angle) + QByteArray::fromHex(variant == 1 ? "8c0164000000" : "8c0132000000"))) << c.style;
            EXPECT_EQ(drawn.linearAngle(), found.linearAngle()) << c.style;
            EXPECT_TRUE(drawn.stops() == found.stops()) << c.style;
        }
    }
    // Many see only two colours: between nearly equal ends they would miss what lies there.
    drawing::AbstractShape *const shape = getCoreShapeOfApiShape(form.get());
    drawing::Fill bands = shape->fill();
    const auto color = [](QRgb rgb) { return drawing::Color::fromRgb(rgb); };
    // Light at both ends with a dark band at three tenths. The two ends alone would look like one
    // plain colour.
    bands.setStops({ { color(0xFBE4AE), 0 }, { color(0x835E17), 0.3 }, { color(0xFAE3B7), 1 } });
    shape->setFill(bands);
    // The first light colour must not be given as the colour of the fill; one that shows the band
    // has to stand there.
    reopened(true, [](const QByteArray &file) { EXPECT_FALSE(file.contains(QByteArray::fromHex("8101fbe4ae00"))); });
}

// Transitions that old programs know have to come back as the same ones. One of a later kind turns
// into a fade for them, and comes back unchanged with its speed and time from our own markup.
TEST_F(OldPrograms, bringSlidesInTheSameWay)
{
    constexpr int Blinds = 769, UprightBlinds = 770, UprightCheckers = 1026, Splits = 3586;
    // The kinds with a direction are among them in more than one form, so losing the direction
    // would be noticed.
    for (const int effect : { int(TransitionEffect::CutThroughBlack), Blinds, UprightBlinds, UprightCheckers, Splits }) {
        ASSERT_EQ(S_OK, setSlideTransition(slide(), { effect }));
        ASSERT_TRUE(reopened());
        EXPECT_EQ(effect, slideTransition(again->coreDocument()->slides()->item(0)).effect);
    }
    constexpr int Later = 3954, Fades = 0xF09;
    ASSERT_EQ(S_OK, setSlideTransition(slide(), { Later, KEzuSlideTransition::Slow, 1234 }));
    ASSERT_TRUE(reopened());
    EXPECT_EQ(Fades, slideTransition(again->coreDocument()->slides()->item(0)).effect);
    ASSERT_TRUE(reopened(false));
    // Compares the whole transition, not only the effect.
    EXPECT_EQ(slideTransition(slide()), slideTransition(again->coreDocument()->slides()->item(0)));
}

// The wish for a preview must survive, and a page of notes that lacks the place for its text must
// get one, as old programs expect it.
TEST_F(OldPrograms, findAPreviewAndAPlaceForNotes)
{
    presentation->coreDocument()->documentProperties(BuiltinProperties)->SetSavesPreview(1);
    updatePreview(presentation->coreDocument());
    const auto notes = [](KVPresentation *deck) {
        return deck->coreDocument()->slides()->item(0)->getNotesPage()->getShapeTree();
    };
    VynShapeTree *page = notes(presentation);
    // Clears the page completely, so that afterwards it has just the one placeholder that is
    // created here.
    while (page->childCount())
        page->removeChild(page->childAt(0));
    page->createShapeForPlaceholder(0, -1);
    page->childAt(0)->setExtents({ 100000, 100000 });
    ASSERT_TRUE(reopened());
    EXPECT_TRUE(again->coreDocument()->documentProperties(BuiltinProperties)->SavesPreview());
    // One was written and two come back: the one from before and the added place.
    ASSERT_EQ(notes(again)->childCount(), 2);
    EXPECT_TRUE(notes(again)->childAt(1)->isPlaceholder());
}

// A formula among them made a picture of all words.
TEST_F(OldPrograms, findTheWordsOfNotesBesideFormulas)
{
    // Position 5 is between the two spaces, where the formula goes in, so that a space remains on
    // each side of it. The length leaves out the zero at the end of the array.
    constexpr char16_t words[] = u"Say:  twice.";
    {
        KTransToolGuard step(&presentation->undo(), u"write");
        AbstractTextStream *notes = notesText(slide(), true);
        ASSERT_TRUE(notes);
        notes->InsertText(0, 0, words, int(std::size(words)) - 1, nullptr, 0);
        TxBeanGCPRange place { 5, 0 };
        ASSERT_EQ(S_OK, omath::MathEditor(notes->GetTextFrame()).insert(place, QStringLiteral("F=1/m")));
        step.done = true;
    }
    // Asks `again` each time it is called, because every reopening puts another deck there.
    const auto notes = [this] { return notesText(again->coreDocument()->slides()->item(0)); };
    ASSERT_TRUE(reopened() && notes());
    // For old programs the formula is spelled out within the words, which stay text.
    EXPECT_EQ("Say: F=1/m twice.\r", notes()->text());
    ASSERT_TRUE(reopened(false) && notes());
    EXPECT_TRUE(notes()->GetTextFrame()->isMath());
    EXPECT_EQ(notesText(slide())->text(), notes()->text());
}

// A deck can ask that names of people be left out when it is saved. Checked with the wish off and
// on, for the author of a comment and for the company in the properties.
TEST_F(OldPrograms, learnNoNamesThatAreToStayOut)
{
    KPresentation *deck = presentation->coreDocument();
    {
        KTransToolGuard step(&presentation->undo(), u"Names");
        tv_stdptr<IComments> comments;
        tv_stdptr<ICommentAuthors> authors;
        tv_stdptr<IComment> remark;
        deck->slides()->item(0)->getComments(comments.put());
        deck->getCommentAuthors(authors.put());
        comments->Add(remark.put());
        signComment(remark.get(), authors.get(), "Dora", "D");
        setDocumentProperty(deck->documentProperties(BuiltinProperties), PropCompany, KVariant(QStringLiteral("Firm")));
        step.done = true;
    }
    for (const char *wish : { "0", "1" }) {
        zav::RawParts raw;
        // The wish is an attribute of the presentation that is kept as it was read; "0" and "1"
        // are its two values.
        raw.append({ QStringLiteral("attributes/presentation"), QStringLiteral("removePersonalInfoOnSave"), QString(), zbase::byteSource(wish) });
        deck->getRecord()->setRawParts(raw);
        ASSERT_TRUE(reopened());
        tv_stdptr<IComments> comments;
        tv_stdptr<IComment> remark;
        again->coreDocument()->slides()->item(0)->getComments(comments.put());
        ASSERT_EQ(S_OK, comments->Item(0, remark.put()));
        const QString names = toQString(remark->GetAuthorName()) + ' '
            + documentProperty(again->coreDocument()->documentProperties(BuiltinProperties), PropCompany).toQString();
        // With the wish the comment gets a neutral author and the company is empty, so only the
        // space between them is left at the end.
        EXPECT_EQ(*wish == '1' ? "Author " : "Dora Firm", names);
    }
}

// What a master shows in its footers is the pattern for new pages and has to come back apart from
// what single pages show. The slide turns its footer off while the master has it on, and the two
// special masters get opposite settings for the date.
TEST_F(OldPrograms, giveNewPagesTheSameFooters)
{
    const auto settingsOf = [](ISlideBase *page) {
        tv_stdptr<IHeaderFooter> settings;
        page->getHeadersFooters(settings.put());
        return settings;
    };
    {
        KTransToolGuard step(&presentation->undo(), u"Footer");
        const tv_stdptr<IHeaderFooter> ofMaster = settingsOf(presentation->coreDocument()->designs()->masterItem(0));
        ASSERT_TRUE(SUCCEEDED(ofMaster->SetFooter(u"words")) && SUCCEEDED(ofMaster->SetFooterFlag(1)));
        ASSERT_TRUE(SUCCEEDED(settingsOf(slide())->SetFooterFlag(0)));
        ASSERT_TRUE(SUCCEEDED(settingsOf(presentation->coreDocument()->notesMaster())->SetDateFlag(1)));
        ASSERT_TRUE(SUCCEEDED(settingsOf(presentation->coreDocument()->handoutMaster())->SetDateFlag(0)));
        step.done = 1;
    }
    ASSERT_TRUE(reopened());
    const tv_stdptr<IHeaderFooter> settings = settingsOf(again->coreDocument()->designs()->masterItem(0));
    EXPECT_TRUE(settings->GetFooterFlag());
    // Was never turned on, so a reading that sets all flags together would fail here.
    EXPECT_FALSE(settings->GetSlideNumberFlag());
    EXPECT_FALSE(settingsOf(again->coreDocument()->slides()->item(0))->GetFooterFlag()) << "one that shows none";
    EXPECT_TRUE(settingsOf(again->coreDocument()->notesMaster())->GetDateFlag());
    EXPECT_FALSE(settingsOf(again->coreDocument()->handoutMaster())->GetDateFlag());
}

// A rounded rectangle must come back as that form, with its handle where it was and filled by a
// scheme colour. The slide number that is turned on must not appear a second time.
TEST_F(OldPrograms, seeKnownFormsInColorsOfTheThemeAndFootersOnce)
{
    const tv_stdptr<vynoldapi::Shape> form = box();
    tv_stdptr<oldapi::ZavAdjustments> handles;
    ASSERT_TRUE(SUCCEEDED(form->put_AutoShapeType(oldapi::ZavAutoShapeType(5))) && SUCCEEDED(form->get_Adjustments(handles.put())));
    ASSERT_EQ(S_OK, handles->put_Item(1, 0.3f));
    {
        KTransToolGuard step(&presentation->undo(), u"Footer");
        tv_stdptr<IHeaderFooter> settings;
        ASSERT_TRUE(SUCCEEDED(slide()->getHeadersFooters(settings.put())) && SUCCEEDED(settings->SetSlideNumberFlag(1)));
        step.done = 1;
    }
    // Counted after the slide number was turned on, so its placeholder is included.
    const int count = slide()->getShapeTree()->childCount();
    VynShapeTree *page = reopened();
    ASSERT_TRUE(page);
    ASSERT_EQ(count, page->childCount());
    for (int i = 0; i < count; ++i) {
        const drawing::AbstractShape *found = page->childAt(i);
        if (found->geometryType() != drawing::ShapeRoundRect)
            continue;
        EXPECT_EQ(drawing::Color(drawing::Color::Accent1), found->fill().color());
        // The handle was set to 0.3, and geometries count in hundred thousandths: 30000. The
        // tolerance allows for rounding in the file.
        EXPECT_NEAR(30000, found->geometry2D().data()->adjustValues().at(0).second, 10);
        // One is enough; the failure below is reached only if the loop finds no such form.
        return;
    }
    ADD_FAILURE() << "no round rectangle";
}

// A slide has colours of its own, in which a shape of its master is to be seen too. The file gets
// another master in these colours for it. We know that one again as a copy and go back to the
// first; somebody who doesn't has a second design that looks right.
TEST_F(OldPrograms, seeMastersInTheColorsOfSlides)
{
    constexpr QRgb Own = 0xFF123456;
    IMaster *master = presentation->coreDocument()->designs()->masterItem(0);
    {
        KTransToolGuard step(&presentation->undo(), u"Colors");
        // The shape refers to a scheme colour, so what it looks like depends on whose scheme is
        // asked.
        master->getShapeTree()->childAt(0)->setFill(drawing::Fill(drawing::Color(drawing::Color::Accent5)));
        drawing::ThemeColorScheme colors(*slide()->getThemeAgent()->colorScheme());
        colors.setColor(drawing::Color::Accent5, drawing::Color::fromRgb(Own & RGB_MASK));
        ASSERT_EQ(S_OK, setThemeParts(slide(), { &colors }));
        step.done = 1;
    }
    const auto shown = [](ISlideBase *page) { return asPlaceholder(page->getShapeTree()->childAt(0))->fillFetcher().fillColor().rgb(); };
    // Renames our mark, in UTF-16 and with the same length, so the copy can't be told from a real
    // master any more.
    const auto forget = [](QByteArray &bytes) { bytes.replace(QByteArray("C\0O\0P\0Y\0", 8), QByteArray("L\0O\0S\0T\0", 8)); };
    for (const bool isKnown : { true, false }) {
        ASSERT_TRUE(reopened(false, isKnown ? std::function<void(QByteArray &)>() : forget));
        KPresentation *deck = again->coreDocument();
        EXPECT_EQ(isKnown, !deck->designs()->masterItem(1)) << "for us it is no other design";
        // When the copy is known, the slide follows the original master with its original colour;
        // when not, it follows the copy, which has the colour that the slide gave.
        EXPECT_EQ(isKnown ? shown(master) : Own, shown(deck->slides()->item(0)->getFollowedSlide()->getFollowedSlide()));
    }
}

// A photo fills a placeholder and is cut to an ellipse. The form has to be seen by all, but old
// programs would take a placeholder without text for an empty one, so for them it is no
// placeholder.
TEST_F(OldPrograms, seePhotosInRoundPlaces)
{
    VynIndividualShape *place = slidePlaceholders(slide()).front();
    place->setPlaceholderType(PlaceholderPicture);
    tv_stdptr<vynoldapi::Shape> shape;
    ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(picture()).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, 100, 100, shape.put()));
    auto *photo = static_cast<VynIndividualShape *>(getCoreShapeOfApiShape(shape.get()));
    ASSERT_TRUE(fillEmptyPlaceholder(photo, PlaceholderPicture));
    photo->setPresetGeometry(drawing::ShapeEllipse);
    for (const bool isOld : { true, false }) {
        VynShapeTree *page = reopened(isOld);
        ASSERT_TRUE(page);
        const drawing::AbstractShape *found = page->childAt(photo->getIndex());
        EXPECT_EQ(drawing::ShapeEllipse, found->geometryType());
        EXPECT_EQ(!isOld, found->isPlaceholder()) << "a place without words counts as empty there";
    }
}

// The photo has neither a place nor a form of its own here and takes both from the layout. They
// must be right even when the reader can't find that layout in the file.
TEST_F(OldPrograms, keepPhotosInTheirPlacesWithoutOurLayouts)
{
    VynIndividualShape *place = slidePlaceholders(slide()).front();
    for (VynIndividualShape *one : { place, place->follow() })
        one->setPlaceholderType(PlaceholderPicture);
    place->follow()->setPresetGeometry(drawing::ShapeEllipse);
    place->follow()->setOffset({ 1000000, 2000000 });
    place->follow()->setExtents({ 3000000, 2000000 });
    tv_stdptr<vynoldapi::Shape> shape;
    ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(picture()).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, 100, 100, shape.put()));
    auto *photo = static_cast<VynIndividualShape *>(getCoreShapeOfApiShape(shape.get()));
    ASSERT_TRUE(fillEmptyPlaceholder(photo, PlaceholderPicture));
    // Makes sure that the place really comes from the layout.
    ASSERT_FALSE(photo->hasTransform2D());
    const QRectF before = drawing::placeOf(*photo);
    // Other slides lent it a master of their own.
    const auto forget = [](QByteArray &bytes) { bytes.replace(QByteArray("\x22\x04\x08\0\0\0", 6), QByteArray("\x21\x7f\x08\0\0\0", 6)); };
    for (const bool isKnown : { true, false }) {
        const VynShapeTree *page = reopened(false, isKnown ? std::function<void(QByteArray &)>() : forget);
        ASSERT_TRUE(page);
        const drawing::AbstractShape *found = page->childAt(photo->getIndex());
        const QRectF now = drawing::placeOf(*found);
        EXPECT_NEAR(0, (now.center() - before.center()).manhattanLength(), 2 * EmuPerPoint) << isKnown;
        EXPECT_NEAR(before.width(), now.width(), 2 * EmuPerPoint) << isKnown;
        // Asks the fetcher, which also answers when the form comes from the layout and not from
        // the shape itself.
        EXPECT_EQ(drawing::ShapeEllipse, static_cast<const VynIndividualShape *>(found)->geometryFetcher().type()) << isKnown;
    }
}

// In old programs the picture behind a turned shape stays upright. So the picture itself is turned
// before it is stored, and the fill says that it doesn't turn with the shape.
TEST_F(OldPrograms, seePhotosTurnedBehindWords)
{
    const tv_stdptr<vynoldapi::Shape> form = box(100, 100, 200, 50);
    write(form.get(), u"rye");
    const QString path = program.folder.filePath("photo.png");
    ASSERT_TRUE(QImage(200, 50, QImage::Format_RGB32).save(path));
    tv_stdptr<oldapi::ZavFillFormat> fill;
    ASSERT_TRUE(SUCCEEDED(form->get_Fill(fill.put())) && SUCCEEDED(fill->UserPicture(zbase::tv_bstr(path).get())));
    drawing::AbstractShape *const shape = getCoreShapeOfApiShape(form.get());
    shape->setRotation(drawing::Angle::fromDegree(90));
    const VynShapeTree *page = reopened();
    ASSERT_TRUE(page && page->childCount());
    const drawing::Fill told = page->childAt(page->childCount() - 1)->fill();
    EXPECT_FALSE(told.rotateWithShape());
    ASSERT_TRUE(told.blip().blipAtom());
    const QSize seen = told.blip().blipAtom()->image().toImage().size();
    // The photo of 200 by 50, turned by a quarter, is 50 wide and 200 high: four times as high as
    // wide.
    EXPECT_NEAR(4, double(seen.height()) / seen.width(), 0.1) << "as it stands on the page";
}

// A negative margin of the crop means that the picture begins inside its frame. Old programs get a
// picture that has the empty edge in it and needs no such crop, in the same frame; newer ones get
// the original crop back.
TEST_F(OldPrograms, seePicturesThatEndWithinTheirFrame)
{
    tv_stdptr<vynoldapi::Shape> made;
    ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(picture()).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, 100, 100, made.put()));
    drawing::AbstractShape *const shape = getCoreShapeOfApiShape(made.get());
    drawing::Fill fill = shape->picture();
    // Half of the picture's width is empty at the left, and a quarter of the picture is cut off at
    // the right.
    fill.setSourceRectangle({ -0.5, 0, 0.25, 0 });
    shape->setPicture(fill);
    for (const bool isOld : { true, false }) {
        const VynShapeTree *page = reopened(isOld);
        ASSERT_TRUE(page && page->childCount());
        const drawing::AbstractShape *found = page->childAt(page->childCount() - 1);
        EXPECT_EQ(isOld ? 0 : -0.5, found->picture().sourceRectangle().left);
        EXPECT_NEAR(100, found->extents().width() / EmuPerPoint, 1);
    }
}

// Old programs shrink a text that is too long for its place. To keep the letters at their size the
// place grows as far as the words reach, upwards, downwards or both ways, depending on how the
// text is anchored.
TEST_F(OldPrograms, seeListsThatReachOutOfTheirPlaceAtTheirSize)
{
    VynIndividualShape *place = slidePlaceholders(slide()).front();
    place->setPlaceholderType(PlaceholderBody);
    place->setOffset({ 0, int(100 * EmuPerPoint) });
    place->setExtents({ int(400 * EmuPerPoint), int(60 * EmuPerPoint) });
    place->textFrame()->setAutoFit(drawing::TextAutoFit::None);
    using Anchor = drawing::TextAnchoringType;
    const struct {
        int lines;
        Anchor anchor;
        bool growsUp, growsDown;
    } cases[] = { { 1, Anchor::Top, false, false }, { 20, Anchor::Top, false, true }, { 20, Anchor::Middle, true, true }, { 20, Anchor::Bottom, true, false } };
    int lines = 0;
    for (const auto &c : cases) {
        place->textFrame()->setTextAnchorType(c.anchor);
        // Only the missing lines are added: 1 at first, then 20 - 1 = 19, then none, since the
        // last three cases have the same text.
        const QString words = QStringLiteral("rye\r").repeated(c.lines - std::exchange(lines, c.lines));
        place->textFrame()->ensureTextStream()->InsertText(0, 0, reinterpret_cast<const WCHAR *>(words.utf16()), words.size(), nullptr, 0);
        for (const bool isOld : { true, false }) {
            const VynShapeTree *page = reopened(isOld);
            ASSERT_TRUE(page);
            const drawing::AbstractShape *found = page->childAt(place->getIndex());
            // How far the top has moved up, and what is left of the growth for the bottom. Without
            // growth both are about 0.
            const int above = place->offset().y() - found->offset().y(), below = found->extents().height() - place->extents().height() - above;
            EXPECT_EQ(isOld && c.growsUp, above > 100 * EmuPerPoint) << c.lines << isOld;
            EXPECT_EQ(isOld && c.growsDown, below > 100 * EmuPerPoint) << c.lines << isOld;
            // Plain lines that fit need no more width.
            EXPECT_EQ(place->extents().width(), found->extents().width());
        }
    }
    const QString columns = QStringLiteral("\t").repeated(3);
    AbstractTextStream *const text = place->textFrame()->textstream();
    // Three tabs go before the first line, in a paragraph that is about to get an indent.
    text->InsertText(0, 0, reinterpret_cast<const WCHAR *>(columns.utf16()), columns.size(), nullptr, 0);
    // Three tabs, twenty lines of four characters and the last end of a paragraph.
    const TxBeanGCPRange all { 0, columns.size() + 20 * 4 + 1 };
    tv_stdptr<IKTextPara> para;
    ASSERT_EQ(S_OK, text->GetTextParas(&all, 0, para.put()));
    para->SetAlignment(TxAlignLeft);
    para->SetLeftIndent(108);
    ASSERT_EQ(S_OK, text->SetTextPara(&all, 1, para.get(), TxMerge, 0, 0));
    const VynShapeTree *page = reopened();
    ASSERT_TRUE(page);
    EXPECT_GT(page->childAt(place->getIndex())->extents().width(), place->extents().width()) << "tabs count from the indent there";
}

// Looks in the raw bytes for values that other programs depend on, and checks that a picture used
// twice is stored once, yet found at both places.
TEST_F(OldPrograms, findWhatTheyLookForAndPicturesOnce)
{
    using namespace oldapi;
    QFile original(picture());
    ASSERT_TRUE(original.open(QIODevice::ReadOnly));
    const QByteArray photo = original.readAll();
    tv_stdptr<vynoldapi::Shape> shape;
    // The same file is inserted twice, 190 points apart.
    for (const float left : { 10.f, 200.f })
        ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(picture()).get(), zavFalse, zavTrue, left, 10, 100, 100, shape.put()));
    ASSERT_EQ(S_OK, shapes->AddTable(2, 3, 100, 100, 300, 80, shape.put()));
    ASSERT_EQ(S_OK, shapes->AddConnector(ZavConnectorType(2), 0, 0, 50, 50, shape.put()));
    const tv_stdptr<vynoldapi::Shape> form = box();
    tv_stdptr<vynoldapi::FillFormat> fill;
    tv_stdptr<vynoldapi::ColorFormat> color;
    // Red is in the lowest byte here, so this is the colour that fromRgb() writes as 0xFE1F08.
    ASSERT_TRUE(SUCCEEDED(form->get_Fill(fill.put())) && SUCCEEDED(fill->get_ForeColor(color.put())) && SUCCEEDED(color->put_RGB(0x081FFE)));

    QByteArray file;
    VynShapeTree *page = reopened(true, [&file](const QByteArray &bytes) { file = bytes; });
    ASSERT_TRUE(page && page->childCount());
    EXPECT_EQ(drawing::Color::fromRgb(0xFE1F08), page->childAt(page->childCount() - 1)->fill().color()) << "no colour of the theme";
    EXPECT_EQ(1, file.count(photo));
    // A property as the records have it: two bytes of number, then four of value.
    const auto option = [](ushort id, uint32_t value) {
        return QByteArray(reinterpret_cast<const char *>(&id), sizeof id) + QByteArray(reinterpret_cast<const char *>(&value), sizeof value);
    };
    constexpr ushort ConnectorStyle = 0x303, HeightsOfRows = 0x83A0;
    EXPECT_TRUE(file.contains(option(ConnectorStyle, 1))) << "elbow";
    // The value is the length of a list: 6 bytes at its start and 4 for each of the two rows, 14
    // in all.
    EXPECT_TRUE(file.contains(option(HeightsOfRows, 6 + 2 * 4)));

    page = reopened(false);
    ASSERT_TRUE(page);
    int pictures = 0;
    for (int i = 0; i < page->childCount(); ++i)
        pictures += page->childAt(i)->isPicture() && page->childAt(i)->picID() && page->childAt(i)->picID()->source()->read() == photo;
    EXPECT_EQ(2, pictures);
}
