/*
 * Reads the bullets and numbering styles offered for lists from a settings file and paints a small
 * preview of them. samplesOf walks one group of the file and hands its entries to the reader of
 * bulletSamples or numberSamples, which read once and keep the result while the program runs. The
 * sign of a sample is a character for bullets but a style number for numbering, so callers must
 * tell the two apart, by isNumbers or by the draw function they pick. Both draw functions end in
 * drawLines, which asks a callback for the sign of each line.
 */
#include "vyn/ui/galleries/text/list_samples.h"

#include "core/app/application/application.h"
#include "core/app/style/style.h"
#include "core/runtime/mui_settings.h"
#include "core/runtime/texts.h"
#include "core/text/fonts.h"
#include "core/text/numbering.h"

#include <QCoreApplication>
#include <QPainter>

// Tries item[1] to item[7] in order. Empty entries and those that read refuses leave no gap, so a
// position in the result need not match the number in the file.
static QVector<ListSample> samplesOf(const char *group, const std::function<bool(ListSample &, const QString &, const zrt::KMuiSettings &, const QString &)> &read)
{
    constexpr int Count = 7;
    const zrt::KMuiSettings settings(QStringLiteral("config/vynlist.cfg"), QLatin1String(group));
    QVector<ListSample> samples;
    for (int i = 1; i <= Count; ++i) {
        const QString key = QStringLiteral("item[%1]").arg(i), value = settings.value(key).toString();
        ListSample sample;
        if (!value.isEmpty() && read(sample, value, settings, key))
            samples.append(sample);
    }
    return samples;
}

const QVector<ListSample> &bulletSamples()
{
    static const QVector<ListSample> samples = samplesOf("BulletListGallery",
        [](ListSample &sample, const QString &value, const zrt::KMuiSettings &settings, const QString &key) {
            const bool isSymbol = settings.value(key + QStringLiteral(".symbol")).toBool();
            // at(0) relies on samplesOf having skipped empty values. It takes one UTF-16 unit, so
            // a character above U+FFFF cannot be given as a bullet.
            sample = { value.at(0).unicode(), isSymbol ? QStringLiteral("Wingdings") : QStringLiteral("Arial"),
                settings.value(key + QStringLiteral(".name")).toString() };
            return true;
        });
    return samples;
}

const QVector<ListSample> &numberSamples()
{
    static const QVector<ListSample> samples = samplesOf("NumberListGallery",
        [](ListSample &sample, const QString &value, const zrt::KMuiSettings &, const QString &) {
            const int style = numberingStyleFromName(value);
            // Numbers are set in the heading font of the theme; Latin ones have no circles and no Chinese numbers.
            constexpr int Circled = 18, Chinese = 38;
            sample = { style, style == Circled || style == Chinese ? QStringLiteral("+mj-ea") : QStringLiteral("+mj-lt"), {} };
            // Unknown names come back as -2 and are dropped here, so they get no place in the
            // gallery.
            return style >= 0;
        });
    return samples;
}

int numberingStyleFromName(const QString &name)
{
    // The numbers have gaps, such as the one from 20 to 26, so each name carries its own number
    // instead of relying on its position. The match is exact, case included.
    static const struct {
        const char *name;
        int style;
    } styles[] = { { "AlphaLCPeriod", 0 }, { "AlphaUCPeriod", 1 }, { "ArabicParenRight", 2 }, { "ArabicPeriod", 3 },
        { "RomanLCParenBoth", 4 }, { "RomanLCParenRight", 5 }, { "RomanLCPeriod", 6 }, { "RomanUCPeriod", 7 },
        { "AlphaLCParenBoth", 8 }, { "AlphaLCParenRight", 9 }, { "AlphaUCParenBoth", 10 }, { "AlphaUCParenRight", 11 },
        { "ArabicParenBoth", 12 }, { "ArabicPlain", 13 }, { "RomanUCParenBoth", 14 }, { "RomanUCParenRight", 15 },
        { "SimpChinPlain", 16 }, { "SimpChinPeriod", 17 }, { "CircleNumDBPlain", 18 }, { "CircleNumWDWhitePlain", 19 },
        { "CircleNumWDBlackPlain", 20 }, { "ArabicDBPlain", 26 }, { "ArabicDBPeriod", 27 }, { "HindiAlpha1Period", 28 },
        { "HindiNumParenRight", 30 }, { "HindiAlphaPeriod", 31 }, { "ArabicAlphaDash", 33 }, { "KanjiKoreanPeriod", 36 },
        { "KanjiSimpChinDBPeriod", 38 }, { "ThaiAlphaParenBoth", 39 }, { "ThaiAlphaParenRight", 40 },
        { "ThaiAlphaPeriod", 41 }, { "ThaiNumParenBoth", 42 }, { "ThaiNumParenRight", 43 }, { "ThaiNumPeriod", 44 } };
    for (const auto &known : styles) {
        if (name == QLatin1String(known.name))
            return known.style;
    }
    return -2;
}

static void drawLines(QPainter *painter, const QRect &rect, const QColor &color, bool toRight, const std::function<QString(int)> &sign)
{
    painter->save();
    QFont font = QApplication::font();
    font.setPixelSize(px(12));
    painter->setFont(font);
    // One column width serves all three lines, so that their strokes begin at the same place. The
    // widest sign decides, with at least 20 px, but 24 px stay free for the gaps and the stroke.
    int widest = px(20);
    for (int line = 0; line < 3; ++line)
        widest = qMax(widest, painter->fontMetrics().horizontalAdvance(sign(line)));
    widest = qMin(widest, rect.width() - px(24));
    for (int line = 0; line < 3; ++line) {
        // The middles lie at one, three and five sixths: a height of 60 gives 10, 30 and 50 from
        // the top.
        const int middle = rect.top() + rect.height() * (2 * line + 1) / 6;
        const QRect place(rect.left() + px(4), middle - px(10), widest, px(20));
        painter->setPen(color);
        painter->drawText(place, Qt::AlignVCenter | (toRight ? Qt::AlignRight : Qt::AlignHCenter), sign(line));
        painter->fillRect(QRect(place.right() + px(6), middle, rect.right() - place.right() - px(12), qMax(1, px(1.5))), KAppSkin::instance()->colors().secondary);
    }
    painter->restore();
}

static QString signOf(const ListSample &sample)
{
    // Letters of symbol fonts are shown by what they look like.
    const uint32_t shown = TxFonts::symbolCharacter(sample.font, uint32_t(sample.sign));
    const uint character = shown ? shown : uint(sample.sign);
    return QString::fromUcs4(&character, 1);
}

QString nameOfSample(const ListSample &sample, bool isNumbers)
{
    // A ListSample starts with -1, so one that was not filled reads as "None".
    if (sample.sign < 0)
        return NamedText("None").text();
    if (isNumbers)
        return QStringLiteral("%1, %2, %3").arg(numberText(sample.sign, 1), numberText(sample.sign, 2), numberText(sample.sign, 3));
    return sample.name.isEmpty() ? signOf(sample) : QCoreApplication::translate("ListSample", sample.name.toUtf8().constData());
}

void drawBulletSample(QPainter *painter, const QRect &rect, const ListSample &sample, const QColor &color)
{
    const QString sign = signOf(sample);
    drawLines(painter, rect, color, false, [&](int) { return sign; });
}

void drawNumberingSample(QPainter *painter, const QRect &rect, int style, int first, const QColor &color)
{
    constexpr int Most = 32767;
    // Starts again after 32767: with first at 32766 the lines get 32766, 32767 and then 32767 %
    // 32767 + 1 = 1.
    drawLines(painter, rect, color, true,
        [=](int line) { return numberText(style, (first + line - 1) % Most + 1); });
}
