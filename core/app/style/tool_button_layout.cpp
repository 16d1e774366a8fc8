/*
 * Works out how large a ribbon or tool bar button must be and where its icon, words and arrow go.
 * The button style picks one of two arrangements, words under the icon or beside it. Both derive
 * `size` from icon, font and arrow alone, never from the rectangle, so a size hint can be asked
 * for before the button has a place. The parts are then laid into `option.rect`.
 */
#include "core/app/style/style.h"

namespace {

/// One line, or two of about the same width; the arrow stands behind the last one.
QStringList balancedLines(const QString &text, const QFontMetrics &metrics, int arrowWidth)
{
    const QStringList words = text.split(QLatin1Char(' '), Qt::SkipEmptyParts);
    // Without an arrow, short text stays whole; with one, two words are enough to try a break,
    // however short.
    if (words.size() < 2 || (!arrowWidth && metrics.horizontalAdvance(text) <= px(46)))
        return { text };
    QStringList best { text };
    int bestWidth = metrics.horizontalAdvance(text) + arrowWidth;
    for (int i = 1; i < words.size(); ++i) {
        const QString first = words.mid(0, i).join(QLatin1Char(' ')), second = words.mid(i).join(QLatin1Char(' '));
        const int width = qMax(metrics.horizontalAdvance(first), metrics.horizontalAdvance(second) + arrowWidth);
        // Widths 30 and 20, a space of 3 and an arrow of 10 give 63 on one line, but max(30, 20 +
        // 10) = 30 on two. On a tie the earlier choice stays.
        if (width < bestWidth) {
            bestWidth = width;
            best = QStringList { first, second };
        }
    }
    return best;
}

KToolButtonLayout underIcon(const KStyleOptionToolButton &option)
{
    KToolButtonLayout layout;
    const QFontMetrics &metrics = option.fontMetrics;
    const int pad = px(5), top = px(5), gap = px(3), arrowWidth = option.arrow == KStyleOptionToolButton::NoArrow ? 0 : px(10);
    layout.lines = balancedLines(option.text, metrics, arrowWidth);
    int width = qMax(option.iconSize.width(), px(30));
    for (int i = 0; i < layout.lines.size(); ++i) {
        // Under a single line the arrow has a row to itself and adds no width.
        const bool withArrow = arrowWidth && i == 1;
        width = qMax(width, metrics.horizontalAdvance(layout.lines.at(i)) + (withArrow ? arrowWidth : 0));
    }
    const int textTop = top + option.iconSize.height() + gap;
    // Two rows are reserved even for one line, so with equal icons and fonts the heights agree.
    layout.size = QSize(width + 2 * pad, textTop + 2 * metrics.height() + px(2));

    const QRect &rect = option.rect;
    layout.icon = QRect(QPoint(rect.left() + (rect.width() - option.iconSize.width()) / 2, rect.top() + top), option.iconSize);
    layout.text = QRect(rect.left(), rect.top() + textTop, rect.width(), layout.lines.size() * metrics.height());
    if (arrowWidth) {
        const int lineTop = rect.top() + textTop + metrics.height();
        int left = rect.left() + (rect.width() - arrowWidth) / 2;
        // Second line and arrow are centred as a pair: in a width of 60, text of 20 and an arrow
        // of 10 start at 15, so the text ends at 35 and the arrow follows after the small gap.
        if (layout.lines.size() > 1)
            left = rect.left() + (rect.width() + metrics.horizontalAdvance(layout.lines.at(1)) - arrowWidth) / 2 + px(2);
        layout.arrow = QRect(left, lineTop, arrowWidth, metrics.height());
        // Reaches from the middle of the gap to the button's lower edge; the 1 is there because
        // QRect::bottom() is the last row inside.
        layout.arrowPart = QRect(rect.left(), rect.top() + textTop - gap / 2, rect.width(), rect.bottom() - rect.top() - textTop + gap / 2 + 1);
    }
    return layout;
}

KToolButtonLayout besideIcon(const KStyleOptionToolButton &option)
{
    KToolButtonLayout layout;
    const bool withIcon = option.toolButtonStyle != Qt::ToolButtonTextOnly && !option.icon.isNull();
    const bool withText = option.toolButtonStyle != Qt::ToolButtonIconOnly && !option.text.isEmpty();
    const bool split = option.arrow == KStyleOptionToolButton::SplitArrow;
    const int pad = px(4), gap = px(4), arrowWidth = option.arrow == KStyleOptionToolButton::NoArrow ? 0 : px(split ? 12 : 9);
    const int textWidth = withText ? option.fontMetrics.horizontalAdvance(option.text) : 0;

    int width = pad;
    // With neither icon nor text to show, the icon's room is kept, so the button does not
    // collapse.
    if (withIcon || !withText)
        width += option.iconSize.width();
    if (withText)
        width += textWidth + (withIcon ? gap : px(2)) + px(1);
    // An arrow brings its own, narrower margin instead. At scale 1, icon 16 and text 40 need 69
    // without arrow, 77 with a menu arrow and 78 when split.
    if (!arrowWidth)
        width += pad;
    layout.size = QSize(width + (arrowWidth ? arrowWidth + px(split ? 1 : 3) : 0),
        qMax(qMax(option.iconSize.height(), option.fontMetrics.height()) + 2 * px(3), px(24)));

    const QRect &rect = option.rect;
    int left = rect.left() + pad;
    // An icon alone stands in the middle when the button is wider than it needs to be.
    if (!withText && !arrowWidth)
        left = rect.left() + (rect.width() - option.iconSize.width()) / 2;
    if (withIcon || !withText) {
        layout.icon = QRect(QPoint(left, rect.top() + (rect.height() - option.iconSize.height()) / 2), option.iconSize);
        left = layout.icon.right() + 1 + gap;
    } else {
        left += px(2);
    }
    // The first column behind the text, so widths below are plain differences.
    const int right = rect.right() + 1 - (arrowWidth ? arrowWidth + px(split ? 0 : 2) : 0);
    if (withText) {
        // A rectangle that is too narrow or empty gives width 0, not a negative one.
        layout.text = QRect(left, rect.top(), qMax(0, right - left), rect.height());
        layout.lines = QStringList { option.fontMetrics.elidedText(option.text, Qt::ElideRight, layout.text.width()) };
    }
    if (arrowWidth) {
        layout.arrow = QRect(right, rect.top(), arrowWidth, rect.height());
        layout.arrowPart = QRect(right, rect.top(), rect.right() + 1 - right, rect.height());
    }
    return layout;
}

}

KToolButtonLayout KToolButtonLayout::of(const KStyleOptionToolButton &option)
{
    // Any other style, Qt::ToolButtonFollowStyle included, is laid out in a row.
    return option.toolButtonStyle == Qt::ToolButtonTextUnderIcon ? underIcon(option) : besideIcon(option);
}
