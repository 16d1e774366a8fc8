// Sizes of texts: as large as all shapes of one kind can take.
#include "core/base/budget.h"
#include "core/base/units.h"
#include "core/smartart/box.h"
#include "core/smartart/layout.h"
#include "core/text/fonts.h"
#include "core/text/text_block.h"
#include "core/text/text_layout.h"

#include <QCache>
#include <QMarginsF>
#include <QRegularExpression>

#include <algorithm>
#include <cmath>

namespace drawing::smartart {

namespace {

constexpr double PointsPerMillimetre = 72 / 25.4;
/// Points below others are written smaller.
constexpr double SmallPart = 0.78;
constexpr double LineHeight = 0.9;
/// As parts of a line's height, which is this often the letters' size.
constexpr double SpaceAfterPoint = 0.35, SpaceAfterBullet = 0.15, HeightOfLetters = 1.2;

/// A box writes its own text when it says so; all others only show what form they have.
bool hasText(const Box &box)
{
    // textHeight reads the first and last shown point without asking, so boxes with none must be
    // kept out here.
    return box.algorithm == QLatin1String("tx") && !box.shown.empty();
}

/// Twips. The same words come again for each size that is tried, and whenever somebody reads the diagram or changes its design.
QSizeF sizeOfWords(const QString &words, const QString &font, const QString &shownFont, double size, double width = 0)
{
    constexpr int Most = 20000;
    // One per thread, so no lock is needed. Each entry counts as 1, which makes Most the number of
    // sizes kept.
    static thread_local QCache<QString, QSizeF> known(Most);
    const QString key = QStringList { words, font, shownFont, QString::number(size), QString::number(width, 'g', 12) }.join(QChar::Null);
    // The cache owns what it points to and may drop it at a later insert, so the size is copied at
    // once.
    if (const QSizeF *before = known.object(key))
        return *before;
    TxBlock::Run run { words, font, size };
    run.finish = [](TxCharFormat &format) { format.kerning = true; };
    const QSizeF measured = TxBlock({ run }, width).size();
    known.insert(key, new QSizeF(measured));
    return measured;
}

bool fits(const Box &box, const PointAxes &axes, const QString &font, double size)
{
    const double needed = textHeight(box, axes, font, size);
    // Below 0 is textHeight's word for "not at this size".
    return needed >= 0 && needed <= textAreaOf(box).height();
}

}

double textHeight(const Box &box, const PointAxes &axes, const QString &font, double size)
{
    // Margins and letters are in points, places in millimetres. The sum is made in points and
    // turned back at the end; -1 says that the width, the budget or a single word rules this size
    // out.
    const QMarginsF margins = marginsOf(box, size);
    const double width = textAreaOf(box).width() * PointsPerMillimetre - margins.left() - margins.right();
    if (width <= 0)
        return -1;
    double needed = 0;
    constexpr int Point = 20;
    const QString installed = TxFonts::installedFamily(font), shownFont = installed.isEmpty() ? TxFonts::substitute(font) : installed;
    const int top = axes.depth(box.shown.front());
    for (const int &point : box.shown) {
        const bool isBelow = axes.depth(point) > top;
        // Every level below the first gets the same part, not a smaller one each time: 20 points
        // give 15.6 on the second and the third level.
        const double own = isBelow ? size * SmallPart : size;
        QString text = textOf(axes.at(point).element()).replace(QLatin1Char('\v'), QLatin1Char('\n'));
        // Each point costs something beside its letters, so that empty ones count too. Once the
        // budget refuses, no size fits and fitTexts ends at its smallest.
        if (!Budget::take(text.size() + Point))
            return -1;
        if (text.isEmpty() && box.shown.size() == 1)
            text = QStringLiteral("[Text]"); // room for the word to come
        const auto measured = [&](const QString &words, double most = 0) { return sizeOfWords(words, font, shownFont, own * TwipsPerPoint, most) / TwipsPerPoint; };
        // One letter size for each level below the first: two levels down at 15.6 points makes
        // 31.2.
        const double indent = isBelow ? own * (axes.depth(point) - top) : 0;
        // No word may be broken. Chinese and Japanese lines may end behind each sign.
        static const QRegularExpression ends(QStringLiteral("[ \\n]|(?<=[\\x{2E80}-\\x{9FFF}\\x{F900}-\\x{FAFF}\\x{FF00}-\\x{FFEF}])"));
        for (const QString &word : text.split(ends, Qt::SkipEmptyParts)) {
            // Measured without a width, so in one line. Where the indent leaves no width, any word
            // ends the attempt here.
            if (measured(word).width() > width - indent)
                return -1;
        }
        // An empty point still takes the height of a line. The least width of 1 matters for such
        // blank texts, as words that don't fit have already returned.
        needed += measured(text.isEmpty() ? QStringLiteral(" ") : text, std::max(1.0, width - indent) * TwipsPerPoint).height() * LineHeight;
        // Compares addresses, not numbers, which is why the loop takes its points by reference. At
        // 20 points, a first-level point is followed by 20 * 1.2 * 0.35 = 8.4 points of space.
        if (&point != &box.shown.back())
            needed += own * HeightOfLetters * (isBelow ? SpaceAfterBullet : SpaceAfterPoint);
    }
    return (needed + margins.top() + margins.bottom()) / PointsPerMillimetre;
}

QRectF textAreaOf(const Box &box)
{
    // Measured from the box's own corner, not in the diagram's coordinates.
    const QRectF whole({}, box.place.size());
    if (box.parent && box.parent->algorithm == QLatin1String("pyra") && !box.parent->children.empty()) {
        // Between the slopes, and in the tip where it is widest.
        const bool isUpsideDown = box.parent->parameter("linDir", "fromT") == QLatin1String("fromB");
        // How far one side leans in over one layer: a pyramid 120 wide with four layers gives 15.
        // A layer no wider than twice that is the tip.
        const double slope = std::min(box.parent->place.width() / 2 / double(box.parent->children.size()), whole.width() / 2);
        const bool isTip = slope > whole.width() / 2 - 0.01;
        // The tip gives up a quarter of its width on each side and the half of its height where it
        // is narrow, which is the lower one when it points down. Others lose 0.7 of the lean on
        // both sides.
        const double aside = isTip ? slope / 2 : slope * 0.7, off = isTip ? whole.height() / 2 : 0;
        return whole.adjusted(aside, isUpsideDown ? 0 : off, -aside, isUpsideDown ? -off : 0);
    }
    const QString form = box.shape ? box.shape->attribute("type") : QString();
    if (form.isEmpty() || form == QLatin1String("none") || form == QLatin1String("rect") || whole.isEmpty())
        return whole;
    const QRectF area = adjustedForm(form, adjustmentsOf(box)).textRect(whole.size() * EmuPerMillimetre);
    // A form without a usable text area falls back to the whole box.
    return area.isEmpty() ? whole : QRectF(area.topLeft() / EmuPerMillimetre, area.size() / EmuPerMillimetre);
}

QMarginsF marginsOf(const Box &box, double fontSize)
{
    constexpr double UsualPart = 0.3;
    const auto side = [&](const char *name) {
        const QString key = QLatin1String(name);
        // Without a stated margin it is 0.3 of the letters, so 6 points at 20.
        if (!box.values.contains(key))
            return fontSize * UsualPart;
        // Most definitions state it as a part of the text's size.
        for (const Element *constraint : box.constraints) {
            // Such a margin is worked out anew from the size being tried, as the box's stored
            // value doesn't change with it.
            if (constraint->attribute("type") == key && constraint->attribute("refType") == QLatin1String("primFontSz"))
                return fontSize * constraint->number("fact", 1);
        }
        return box.value(name);
    };
    return { side("lMarg"), side("tMarg"), side("rMarg"), side("bMarg") };
}

void fitTexts(Box &root, const PointAxes &axes, const QString &font)
{
    QHash<int, double> groups;
    std::vector<Box *> texts;
    root.visit([&](Box &box) {
        if (hasText(box) && !box.place.isEmpty())
            texts.push_back(&box);
    });
    // A shape that waits for its word makes no others smaller.
    const auto waits = [&axes](const Box *box) { return box->shown.size() == 1 && textOf(axes.at(box->shown.front()).element()).isEmpty(); };
    // Those with words come first and keep their order, so that groups have their sizes before the
    // waiting ones are looked at.
    const auto firstWaiting = std::stable_partition(texts.begin(), texts.end(), [&](const Box *box) { return !waits(box); });
    for (auto at = texts.begin(); at != texts.end(); ++at) {
        Box *box = *at;
        // The search runs between these two; a rule may replace the lower end, and the last one
        // that names the size counts.
        double most = box->value("primFontSz") > 0 ? box->value("primFontSz") : LargestText, least = SmallestText;
        for (const Element *rule : box->rules) {
            if (rule->attribute("type") == QLatin1String("primFontSz"))
                least = rule->number("val", least);
        }
        // No member can end up larger than its group, so larger sizes needn't be tried.
        if (box->fontGroup >= 0 && groups.contains(box->fontGroup))
            most = std::min(most, groups.value(box->fontGroup));
        // Whole points; the largest that fits.
        double low = std::max(1.0, std::min(least, most)), high = std::floor(most);
        while (low < high) {
            // Rounded up, so that middle is above low and each step narrows the range: from 5 to
            // 65 it tries 35, then goes on with 35 to 65 or 5 to 34. The lower end itself isn't
            // tested, so text that fits nowhere gets that.
            const double middle = std::ceil((low + high) / 2);
            if (fits(*box, axes, font, middle))
                low = middle;
            else
                high = middle - 1;
        }
        box->fontSize = low;
        // Members with words bring the group's size down. A waiting one sets it only where there
        // is none yet.
        if (box->fontGroup >= 0 && (at < firstWaiting || !groups.contains(box->fontGroup)))
            groups.insert(box->fontGroup, low);
    }
    // Members handled early may be larger than what the group came to, so they get its final size.
    // Boxes without a group find no entry and keep their own.
    std::for_each(texts.begin(), firstWaiting, [&](Box *box) { box->fontSize = groups.value(box->fontGroup, box->fontSize); });
}

}
