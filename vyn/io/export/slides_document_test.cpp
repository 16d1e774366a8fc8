/*
 * Builds presentations in memory, saves them and looks for pieces of XML in the parts of the
 * package. Two tests check neighbours of the export instead: the slides as plain text and the
 * title that names a slide. The last one covers the whole way, including what must not be written
 * and what the outline reader makes of the file. The pieces are compared literally, so a different
 * order of elements or attributes breaks them.
 */
#include "vyn/io/export/slides_document.h"

#include "core/drawing/dl_values.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape.h"
#include "core/markup/package.h"
#include "core/text/numbering.h"
#include "core/text/text_frame.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "vyn/automation/shapes/tables.h"
#include "vyn/io/clipboard/html_for_tests.h"
#include "vyn/io/export/slides_text.h"
#include "vyn/io/import/outline_file.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

// Saves and opens again. A failure to save doesn't stop the test, so callers check the package
// before they read from it.
static auto written(const TestPresentation &presentation, const QString &path)
{
    EXPECT_EQ(S_OK, writeSlidesDocument(presentation.document.get(), path));
    return opc::Package::open(path);
}

// One cell in a table from right to left, with Latin and Arabic words in one line. It checks the
// order of the columns and the cut between the runs.
TEST(SlidesDocument, linesAndTablesRunAsOnTheSlide)
{
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(slide->getShapeTree()->createDynamicShapeFactory());
    drawing::AbstractShape *frame = CreateObjTable(*factory, 1, 1, nullptr, false);
    auto *table = dynamic_cast<objtable::TableGraphic *>(frame->getGraphicData());
    table->setOptions(objtable::RightToLeft);
    auto *text = dynamic_cast<KTextStreamBase *>(table->slot(0, 0)->makeTextFrame()->ensureTextStream());
    ASSERT_LT(0, insertHtml(text, 0, QString::fromUtf8("<p>Vitamin C 1 g كل 6 ساعات")));
    const QTemporaryDir folder;
    const QString path = folder.filePath("slides.docx");
    const auto package = written(p, path);
    ASSERT_TRUE(package);
    // From here on the name means the bytes and hides the function above.
    const QByteArray written = package->read("word/document.xml");
    EXPECT_TRUE(written.contains("<w:tblPr><w:bidiVisual/>"));
    // Word processors would turn "C 1 g" round in a run from right to left.
    EXPECT_TRUE(written.contains("<w:bidi/></w:pPr><w:r><w:t xml:space=\"preserve\">Vitamin C 1 g</w:t></w:r><w:r><w:rPr><w:rtl/></w:rPr><w:t xml:space=\"preserve\"> كل </w:t>")) << written.constData();
}

// The bold part splits the line into two pieces, and the second begins with an invisible mark that
// embeds text from right to left. The mark has to survive the change of look and the cutting into
// runs.
TEST(SlidesDocument, wordsInHebrewLinesStayTurnedRoundWhateverTheirLook)
{
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(slide->getShapeTree()->createDynamicShapeFactory());
    auto *text = dynamic_cast<KTextStreamBase *>(factory->createNormalShape(drawing::ShapeRect, false)->makeTextFrame()->ensureTextStream());
    ASSERT_LT(0, insertHtml(text, 0, QStringLiteral("<p>\u05E9\u05DC <b>\u202B5 (kg)\u202C</b>")));
    const QTemporaryDir folder;
    const auto package = written(p, folder.filePath("slides.docx"));
    ASSERT_TRUE(package);
    EXPECT_TRUE(QString::fromUtf8(package->read("word/document.xml")).contains(QChar(0x202B)));
}

// Below a merged cell, each row stood one column too far to the left.
TEST(SlidesDocument, cellsStandBelowTheirHeadingsInPlainText)
{
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(slide->getShapeTree()->createDynamicShapeFactory());
    auto *table = dynamic_cast<objtable::TableGraphic *>(CreateObjTable(*factory, 2, 2, nullptr, false)->getGraphicData());
    // Rows 0 and 1 of column 0; the ends are not included. So no text is put into the cell at row
    // 1, column 0 below.
    objtable::mergeCells(table, { 0, 2, 0, 1 });
    const std::tuple<int, int, const char *> cells[] = { { 0, 0, "1525" }, { 0, 1, "10<sup>6</sup>" }, { 1, 1, "Ulm" } };
    for (const auto &[row, column, html] : cells)
        ASSERT_LT(0, insertHtml(dynamic_cast<KTextStreamBase *>(table->slot(row, column)->makeTextFrame()->ensureTextStream()), 0, html));
    // The lower row begins with a tab for the covered cell, which brings "Ulm" below the second
    // column. The raised 6 becomes a character of its own, as plain text has no other way to show
    // it.
    EXPECT_EQ(QStringLiteral("Slide 1:\r\n1525\t10⁶\r\n\tUlm\r\n").toStdString(), slidesAsText(p.document.get()).toStdString());
}

/// A sample's "go down to 60 percent", which nobody saw, became the name of people's PDF.
TEST(SlidesDocument, onlyLettersThatAreSeenNameASlide)
{
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    VynIndividualShape *title = slide->getShapeTree()->createShapeForPlaceholder(0, -1);
    title->setPlaceholderType(PlaceholderTitle);
    // The size matters at the end, where the title is moved by just more than its width.
    title->setExtents({ 1000000, 1000000 });
    auto *text = dynamic_cast<KTextStreamBase *>(title->makeTextFrame()->ensureTextStream());
    text->InsertTextEx(0, 0, u"Offer to all", 12, nullptr, 0);
    // Gives a range a fill as its colour and leaves its other properties as they are.
    const auto paint = [&](const TxBeanGCPRange &range, const drawing::Fill &ink) {
        const auto fill = zbase::adoptPtr(drawing::DlFill::NewInstance(ink));
        zav::KPropertyBagRef look(getDefaultTextPropTable());
        // The property holds a number, so the pointer is first converted to the interface that
        // readers expect and only then reinterpreted.
        look.set(Chp::TextColor, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(fill.get())));
        text->SetTextProp(range, look.get(), TxMerge, 0, 0, nullptr);
    };
    const drawing::Color clear = drawing::Color::fromQColor(Qt::transparent);
    drawing::Fill fading(drawing::FillGradient);
    fading.setStops({ { clear, 0 }, { drawing::Color::fromQColor(Qt::red), 1 } });
    EXPECT_EQ("Offer to all", shownTitleText(slide));
    // Start and length: 7 characters from the blank on, " to all".
    paint({ 5, 7 }, drawing::Fill(clear));
    EXPECT_EQ("Offer", shownTitleText(slide));
    // One stop that can be seen is enough for the letters to count.
    paint({ 5, 7 }, fading);
    EXPECT_EQ("Offer to all", shownTitleText(slide));
    // Now all stops are clear, and the whole title is painted with them.
    fading.setStops({ { clear, 0 }, { clear, 1 } });
    paint({ 0, 12 }, fading);
    EXPECT_EQ("", shownTitleText(slide));
    paint({ 0, 12 }, drawing::Fill(drawing::Color::fromQColor(Qt::white)));
    EXPECT_EQ("Offer to all", shownTitleText(slide)) << "there may be something dark behind it";
    // The right edge comes to lie at -1, just outside.
    title->setOffset({ -1000001., 0 });
    EXPECT_EQ("", shownTitleText(slide)) << "beside the slide";
}

// The first slide has a box with several paragraphs, raised and lowered letters, lists, and three
// shapes nobody sees, all with the word "secret". The second slide is hidden and must be written
// nevertheless.
TEST(SlidesDocument, holdsWhatSlidesSayAndShow)
{
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(slide->getShapeTree()->createDynamicShapeFactory());
    drawing::AbstractShape *box = factory->createNormalShape(drawing::ShapeRect, false);
    // "\r" ends a paragraph and "\v" only a line, so "two" and "lines" must stay in one paragraph
    // with a break between them. The last paragraph is Hebrew and has to run from right to left.
    const QString words = QStringLiteral("first & last\rtwo\vlines\r\u05E9\u05DC");
    box->makeTextFrame()->ensureTextStream()->InsertTextEx(0, 0, reinterpret_cast<const char16_t *>(words.utf16()), words.size(), nullptr, 0);
    txFollowLetters(box->textFrame()->textstream(), { 0, words.size() });
    auto *numbers = dynamic_cast<KTextStreamBase *>(factory->createNormalShape(drawing::ShapeRect, false)->makeTextFrame()->ensureTextStream());
    ASSERT_LT(0, insertHtml(numbers, 0, QStringLiteral("10<sup>-6</sup> g of CO<sub>2</sub> in the 1<sup>st</sup> year")));
    // Minutes: what was struck out must not be valid again, and "see point 4" leads there.
    auto *motion = dynamic_cast<KTextStreamBase *>(factory->createNormalShape(drawing::ShapeRect, false)->makeTextFrame()->ensureTextStream());
    // The bullet "x" stands between the numbers 3 and 4, which nevertheless have to remain one
    // list. The letters after it are a list of their own.
    ASSERT_LT(0, insertHtml(motion, 0, QStringLiteral("<ol start=3><li><s>ten</s> <b><u>twelve</u></b> days <a href='https://example.org/a b'>here</a><ul><li>x</ul><li>y</ol><ol type=a><li>z</ol>")));
    // Two ways not to be seen: hidden, or with the right edge at -1 beside the slide.
    for (const bool isHidden : { true, false }) {
        drawing::AbstractShape *unseen = factory->createNormalShape(drawing::ShapeRect, false);
        unseen->makeTextFrame()->ensureTextStream()->InsertTextEx(0, 0, u"secret", 6, nullptr, 0);
        unseen->setHidden(isHidden);
        unseen->setExtents({ 1000000, 1000000 });
        unseen->setOffset({ isHidden ? 0. : -1000001., 0 }); // beside the slide
    }

    VynIndividualShape *title = slide->getShapeTree()->createShapeForPlaceholder(0, -1);
    title->setPlaceholderType(PlaceholderTitle);
    title->makeTextFrame()->ensureTextStream()->InsertTextEx(0, 0, u"secret", 6, nullptr, 0);
    // With its title hidden, the slide has to be called "Slide 1" instead.
    title->setHidden(true);

    ISlide *kept = p.addSlide(static_cast<ISlideLayout *>(slide->getFollowedSlide()));
    const std::unique_ptr<drawing::KDynamicShapeFactory> onKept(kept->getShapeTree()->createDynamicShapeFactory());
    drawing::AbstractShape *onHidden = onKept->createNormalShape(drawing::ShapeRect, false);
    onHidden->makeTextFrame()->ensureTextStream()->InsertTextEx(0, 0, u"spare", 5, nullptr, 0);
    onHidden->setExtents({ 1000000, 1000000 });
    kept->setHidden(true);

    const QTemporaryDir folder;
    const QString path = folder.filePath("slides.docx");
    const auto package = written(p, path);
    ASSERT_TRUE(package);
    const QByteArray text = package->read("word/document.xml");
    // The first picture has rId3, since styles and lists take the two ids before.
    for (const char *expected : { ">Slide 1<", ">Slide 2<", ">spare<", ">first &amp; last<", ">two</w:t><w:br/>", "<w:bidi/></w:pPr><w:r><w:rPr><w:rtl/>", "r:embed=\"rId3\"",
             "\"superscript\"/></w:rPr><w:t xml:space=\"preserve\">-6</w:t>", "\"subscript\"/></w:rPr><w:t xml:space=\"preserve\">2</w:t>",
             "<w:strike/></w:rPr><w:t xml:space=\"preserve\">ten</w:t>", "<w:b/><w:bCs/><w:u w:val=\"single\"/></w:rPr><w:t xml:space=\"preserve\">twelve</w:t>" })
        EXPECT_TRUE(text.contains(expected)) << expected;
    EXPECT_FALSE(text.contains("secret"));
    EXPECT_TRUE(package->read("word/_rels/document.xml.rels").contains("\"https://example.org/a%20b\" TargetMode=\"External\""));
    QByteArray lists;
    // The beginning of the element has 16 characters, so this takes the digit behind it. It works
    // for ids below 10.
    for (int at = 0; (at = text.indexOf("<w:numId w:val=\"", at)) >= 0; ++at)
        lists += text.at(at + 16);
    // List 2 for number 3, list 1 for the bullet, list 2 again for number 4, and list 3 for the
    // letter.
    EXPECT_EQ("2123", lists);
    const QByteArray signs = package->read("word/numbering.xml");
    // The number at which the list begins is kept, and the dot behind it stays outside the part
    // that counts.
    EXPECT_TRUE(signs.contains("<w:start w:val=\"3\"/><w:numFmt w:val=\"decimal\"/><w:lvlText w:val=\"%1.\"/>")) << signs.constData();
    EXPECT_TRUE(signs.contains("<w:numFmt w:val=\"lowerLetter\"/><w:lvlText w:val=\"%1.\"/>"));
    QString points;
    // Collects the number of each line and, of its letters, only those struck out. Bullets have no
    // numbering and add nothing. So "3. " and "ten" come from the first point, "4. " and "a. "
    // from the others.
    for (const OutlineLine &line : readOutlineFile(path)) {
        points += line.numbering >= 0 ? numberText(line.numbering, line.number) + ' ' : QString();
        for (int i = 0; i < line.text.size(); ++i)
            points += line.lookAt(i) == OutlineLine::Struck ? QString(line.text[i]) : QString();
    }
    EXPECT_EQ("3. ten4. a. ", points.toStdString()) << "on the way back";
    EXPECT_TRUE(package->read("word/media/slide1.png").startsWith("\x89PNG"));
    // The same slides as plain text: digits are raised and lowered by characters of their own,
    // while the "st" of "1st" stays as it is.
    const QString plain = slidesAsText(p.document.get());
    EXPECT_TRUE(plain.contains(QStringLiteral("10⁻⁶ g of CO₂ in the 1st year")) && plain.contains("Slide 2:\r\nspare") && !plain.contains("secret")) << plain.toStdString();
}
