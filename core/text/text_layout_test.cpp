#include "core/text/text_layout.h"

#include "core/base/strings.h"
#include "core/text/text_block.h"
#include "core/text/text_stream.h"

#include <gtest/gtest.h>

#include <QImage>
#include <QPainter>

namespace {

class Text {
public:
    explicit Text(const QString &text)
    {
        zav::createAtom(static_cast<IKDataLayer *>(nullptr), stream.put());
        stream->InsertText(0, 0, wstr(text), text.size(), nullptr, 0);
    }
    void format(int start, int length, std::initializer_list<std::pair<uint32_t, int>> values)
    {
        zav::KPropertyBagRef bag(getDefaultTextPropTable());
        for (const auto &value : values)
            bag.set(value.first, value.second);
        stream->SetTextPropEx({ start, length }, bag.get(), TxMerge, 0, 0, nullptr);
    }
    void paragraphs(int start, int length, std::initializer_list<std::pair<uint32_t, int>> values)
    {
        zav::KPropertyBagRef bag(getDefaultParaPropTable());
        for (const auto &value : values)
            bag.set(value.first, value.second);
        stream->SetParaProp({ start, length }, bag.get(), TxMerge, 0, 0);
    }
    std::shared_ptr<ZavRenderCache> layOut(double width, const ZavRenderCache *earlier = nullptr)
    {
        TxLayout layout;
        layout.width = width;
        return layout.layOut(stream.get(), earlier);
    }
    /// The text with a bar at each line's start.
    std::string lines(double width)
    {
        const auto cache = layOut(width);
        QString text = stream->text();
        for (int i = int(cache->lines().size()) - 1; i > 0; --i)
            text.insert(cache->lineStart(i), '|');
        return text.replace('\r', "").toStdString();
    }
    zbase::tv_stdptr<KTextStreamBase> stream;
};

}

TEST(TextLayout, linesEndBetweenWords)
{
    EXPECT_EQ("one two |three", Text("one two three").lines(1600));
    EXPECT_EQ("one two three", Text("one two three").lines(0)); // no wrapping
    EXPECT_EQ("one\v|two|three", Text("one\vtwo\rthree").lines(0));
    // A word that is too long is cut.
    EXPECT_NE("incomprehensibilities", Text("incomprehensibilities").lines(1000));
    // Closing marks don't begin a line.
    const std::string chinese = Text(QString::fromUtf8("中文排版测试。")).lines(6 * 360 + 20);
    EXPECT_EQ(std::string::npos, chinese.find("|。")) << chinese;
}

TEST(TextLayout, placesAndPointsAgree)
{
    Text text(QString::fromUtf8("Left to right, \u05E9\u05DC\u05D5\u05DD, 中文 and again\rsecond paragraph, long enough for two lines"));
    const auto cache = text.layOut(5000);
    ASSERT_GE(cache->lines().size(), 3u);
    for (int pos = 0; pos < text.stream->GetLength(); pos = cache->clusterEnd(pos)) {
        const QRectF caret = cache->caret(pos);
        TxPointHit hit;
        cache->hit(QPointF(caret.x() + 1, caret.center().y()), hit);
        // Where writing turns, two positions share a place.
        EXPECT_NEAR(cache->caret(hit.position).x(), caret.x(), 2) << pos;
        EXPECT_EQ(pos, cache->clusterStart(cache->clusterEnd(pos))) << pos;
    }
}

TEST(TextLayout, typingLaysOutOneParagraph)
{
    Text text("one\rtwo\rthree");
    const auto before = text.layOut(5000);
    text.stream->InsertText(5, 0, u"x", 1, nullptr, 0);
    auto after = text.layOut(5000, before.get());
    EXPECT_EQ(before->paragraphs()[0].layout, after->paragraphs()[0].layout);
    EXPECT_NE(before->paragraphs()[1].layout, after->paragraphs()[1].layout);
    EXPECT_EQ(before->paragraphs()[2].layout, after->paragraphs()[2].layout);
    // A new paragraph moves those behind it.
    text.stream->InsertParagraph(3);
    const auto last = text.layOut(5000, after.get());
    EXPECT_EQ(after->paragraphs()[2].layout, last->paragraphs()[3].layout);
}

TEST(TextLayout, spacingCountsInLinesAndPoints)
{
    auto height = [](std::initializer_list<std::pair<uint32_t, int>> values) {
        Text text("one\rtwo");
        text.format(0, 8, { { Chp::FontSize, 400 } });
        text.paragraphs(0, 8, values);
        return text.layOut(5000)->height();
    };
    const double single = height({});
    EXPECT_NEAR(2 * 400 * 1.22, single, 30);
    EXPECT_NEAR(single * 1.5, height({ { Pap::LineSpacing, TxLineSpacing::lines(150) } }), 1);
    EXPECT_NEAR(2 * 600, height({ { Pap::LineSpacing, TxLineSpacing::twips(600) } }), 1);
    // Room before the first paragraph doesn't count.
    EXPECT_NEAR(single + 240, height({ { Pap::SpaceBefore, TxParaSpace::twips(240) } }), 1);
    EXPECT_NEAR(single + 400 * 1.2 / 2, height({ { Pap::SpaceAfter, TxParaSpace::lines(50) } }), 1);
}

TEST(TextLayout, numbersSkipWhatIsEmpty)
{
    Text text("a\rb\r\rc");
    text.paragraphs(0, 7, { { Pap::ListType, TxNumberList } });
    const auto cache = text.layOut(5000);
    const char *expected[] = { "1.", "2.", "", "3." };
    for (size_t i = 0; i < 4; ++i) {
        EXPECT_EQ(expected[i], cache->paragraphs()[i].layout->source().bullet.text.toStdString());
        int start = cache->paragraphs()[i].streamStart;
        EXPECT_EQ(atoi(expected[i]), text.stream->GetRenderNumber(start));
    }
}

TEST(TextBlock, isAsLargeAsWhatItDraws)
{
    TxBlock::Run large, small;
    large.text = "Large\n";
    large.size = 600;
    small.text = "and small";
    const TxBlock block({ large, small });
    QImage image(int(block.size().width()) + 400, int(block.size().height()) + 400, QImage::Format_Alpha8);
    image.fill(0);
    QPainter painter(&image);
    painter.translate(200, 200);
    block.draw(&painter);
    painter.end();
    QRect ink;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            if (image.constScanLine(y)[x] > 100)
                ink |= QRect(x, y, 1, 1);
        }
    }
    EXPECT_TRUE(QRect(180, 180, int(block.size().width()) + 40, int(block.size().height()) + 40).contains(ink));
    EXPECT_GT(ink.width(), block.size().width() * 0.85);
}
