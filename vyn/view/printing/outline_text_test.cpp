/*
 * Paints outlines of small slides into images and judges them by their pixels. One test looks for
 * the side on which words and bullet leave ink, in both directions of writing. The other compares
 * whole images before and after a change that people would or wouldn't see. Both scale 15 twips to
 * a pixel, so 9000 by 1500 twips fill 600 by 100 pixels.
 */
#include "vyn/view/printing/outline_text.h"

#include "core/paint/painter_ext.h"
#include "core/text/text_frame.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"
#include "vyn/io/clipboard/html_for_tests.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"

#include <QImage>
#include <QPainter>

#include <gtest/gtest.h>

TEST(OutlineText, linesFromRightToLeftBeginAtTheRight)
{
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    VynIndividualShape *body = slide->getShapeTree()->createShapeForPlaceholder(0, -1);
    body->setPlaceholderType(PlaceholderBody);
    auto *text = dynamic_cast<KTextStreamBase *>(body->makeTextFrame()->ensureTextStream());
    constexpr int Width = 9000, PixelTwips = 15;
    for (const bool toLeft : { false, true }) {
        ASSERT_LT(0, insertHtml(text, 0, QString::fromUtf8("<ul><li>Insulin: قلم</ul>")));
        txEditParagraphs(text, { 0, 0 }, [toLeft](KTextParaBase *para) { return SUCCEEDED(txTurnParagraph(para, toLeft)); });
        QImage paper(Width / PixelTwips, 100, QImage::Format_RGB32);
        paper.fill(Qt::white);
        QPainter painter(&paper);
        painter.scale(1. / PixelTwips, 1. / PixelTwips);
        zpt::PainterExt wrapped(&painter);
        const OutlineText outline(slide);
        outline.drawOutlineEntry(&wrapped, QRectF(0, 0, Width, 1500));
        std::vector<int> ink; // columns, below the empty title and its number
        for (int x = 0; x < paper.width(); ++x) {
            // The frame beside the number ends at 70 + 170 = 240 twips, which is row 16, so row 25
            // is clear of it.
            for (int y = 25; y < paper.height(); ++y) {
                if (paper.pixel(x, y) != qRgb(255, 255, 255)) {
                    ink.push_back(x);
                    // One entry per column, in rising order: front is the leftmost ink and back
                    // the rightmost.
                    break;
                }
            }
        }
        ASSERT_FALSE(ink.empty());
        EXPECT_EQ(toLeft, ink.front() > paper.width() / 2) << "words";
        // At level 1 the words end at 9000 - 360 = 8640 twips. The bullet's room of at least 180
        // reaches 8820, column 588, beyond the limit of 580.
        EXPECT_EQ(toLeft, ink.back() > paper.width() - 20) << "its bullet";
    }
}

// A stranger's slide may hold a clear digit behind the place for a price.
TEST(OutlineText, saysOnlyWhatPeopleSee)
{
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    const auto addText = [slide](const QString &html) {
        VynIndividualShape *body = slide->getShapeTree()->createShapeForPlaceholder(0, -1);
        body->setPlaceholderType(PlaceholderBody);
        insertHtml(dynamic_cast<KTextStreamBase *>(body->makeTextFrame()->ensureTextStream()), 0, html);
        return body;
    };
    // Builds a new outline each time, because one that exists keeps the words it read when it was
    // made.
    const auto paper = [slide] {
        QImage paper(600, 100, QImage::Format_RGB32);
        paper.fill(Qt::white);
        QPainter painter(&paper);
        painter.scale(1. / 15, 1. / 15);
        zpt::PainterExt wrapped(&painter);
        OutlineText(slide).drawOutlineEntry(&wrapped, QRectF(0, 0, 9000, 1500));
        return paper;
    };
    VynIndividualShape *body = addText("EUR 4500");
    const QImage seen = paper();
    auto *text = dynamic_cast<KTextStreamBase *>(body->textFrame()->textstream());
    // Goes in before the closing paragraph mark, so the line reads "EUR 45000".
    ASSERT_LT(0, insertHtml(text, text->GetLength() - 1, "0"));
    // Shows that one more digit does change the image; without this the equal images below would
    // prove nothing.
    EXPECT_NE(seen, paper());
    // Length less 2 is the digit just added, as the last position is the paragraph mark.
    TextTarget({ wholeText(body->textFrame()).part({ text->GetLength() - 2, 1 }) }).changeRuns([](IKTextFont *font, const TextPiece &) { return font->SetSize(20); });
    EXPECT_EQ(seen, paper()) << "one point high";
    // A hidden body is left out altogether, so it doesn't even take the room of a line.
    addText("Salaries")->setHidden(true);
    EXPECT_EQ(seen, paper());
}
