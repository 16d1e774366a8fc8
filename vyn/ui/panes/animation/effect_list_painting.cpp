// How the list of effects looks.
#include "core/app/application/application.h"
#include "core/app/style/draw_help.h"
#include "vyn/ui/panes/animation/effect_list.h"
#include "vyn/ui/panes/animation/effect_signs.h"
#include "vyn/ui/panes/animation/time_ruler.h"

#include <QPainter>
#include <QScrollBar>

#include <algorithm>
#include <cmath>

// Paints the list in layers: first the lines within view, then what spans or overlies them, namely
// run frames, the timeline's edge, click markers, the play position and the drop mark. Each line
// goes through paintLine, which picks the look by kind and hands effects on to paintEffectRow and
// paintTimeBar. Lines get their places from rectOf and moments their x from the ruler's timeToPos,
// so rows, markers and play position agree. One painter is shared by all steps, so a step that
// changes font, opacity or clipping has to put it back for the next.
void KxVynAnimationList::paintEvent(QPaintEvent *)
{
    const KSkinColors &colors = KAppSkin::instance()->colors();
    QPainter painter(viewport());
    painter.fillRect(viewport()->rect(), isEnabled() ? colors.field : colors.surface);
    if (isEmpty() && m_inherited.empty()) {
        if (!isEnabled())
            return; // there is no slide
        painter.setPen(colors.secondary);
        painter.drawText(viewport()->rect().adjusted(px(10), px(8), -px(10), -px(8)), Qt::AlignLeft | Qt::TextWordWrap,
            tr("Select an element of the slide, then click Add Effect to add animation."));
        return;
    }
    // The index is passed rather than the line, because paintLine compares it with m_current and
    // m_hovered.
    for (int i = 0; i < int(m_lines.size()); ++i) {
        if (rectOf(m_lines[size_t(i)]).intersects(viewport()->rect()))
            paintLine(&painter, i);
    }
    // Has to follow the lines, whose backgrounds would otherwise cover the frames.
    paintRunFrames(&painter);
    if (m_ruler->isVisible()) {
        painter.setPen(colors.line);
        painter.drawLine(timelineLeft(), 0, timelineLeft(), viewport()->height());
    }
    if (m_ruler->isVisible())
        paintClickGroupMarkers(&painter);
    if (m_playedClick >= 0 && m_ruler->isVisible()) {
        painter.setPen(QPen(colors.accent, px(2)));
        const int x = int(m_ruler->timeToPos(m_playedTime));
        // The position is drawn piecewise, through the rows of the played click only. A row of
        // another group with the same click number gets none, and a moment scrolled to the left of
        // the timeline is left out so that it does not cross the names.
        for (const AnimationItem &line : m_lines) {
            const QRect rect = rectOf(line);
            if (line.group == 0 && line.kind == AnimationItem::Effect && row(line).click == m_playedClick && x > timelineLeft())
                painter.drawLine(x, rect.top(), x, rect.bottom());
        }
    }
    // Without a valid place m_dropGroup is -1 and no mark shows. Before scaling, m_dropY 50 gives
    // a bar over y 49 to 50 and end ticks over 46 to 53.
    if (m_drag == RowDrag && m_dropGroup >= 0) {
        painter.setRenderHint(QPainter::Antialiasing, false);
        painter.fillRect(px(4), m_dropY - px(1), viewport()->width() - px(8), px(2), colors.accent);
        painter.fillRect(px(4), m_dropY - px(4), px(2), px(8), colors.accent);
        painter.fillRect(viewport()->width() - px(6), m_dropY - px(4), px(2), px(8), colors.accent);
    }
}

void KxVynAnimationList::paintRunFrames(QPainter *painter) const
{
    painter->setPen(KAppSkin::instance()->colors().line);
    painter->setBrush(Qt::NoBrush);
    for (size_t i = 0; i < m_lines.size(); ++i) {
        const AnimationItem &strip = m_lines[i];
        if (strip.kind != AnimationItem::Fold)
            continue;
        // Walks up from the strip to the first line of its run. A strip with row 5 and count 3
        // folds rows 3 to 5, so the walk passes lines with a row above 3. Other strips on the way
        // are passed whatever their row. Nothing else ends the loop, so a line with that row or a
        // lower one must stand above every strip.
        size_t first = i; // of its lines, which may hold other frames
        while (m_lines[first].kind == AnimationItem::Fold || m_lines[first].row > strip.row - strip.count + 1)
            --first;
        // A one-pixel pen draws a rectangle one pixel wider than its QRect; taking one off keeps
        // the right side inside the line.
        painter->drawRect(QRect(rectOf(m_lines[first]).topLeft(), rectOf(strip).bottomRight()).adjusted(0, 0, -1, 0));
    }
}

void KxVynAnimationList::paintLine(QPainter *painter, int number) const
{
    const KSkinColors &colors = KAppSkin::instance()->colors();
    const AnimationItem &line = m_lines[size_t(number)];
    const QRect rect = rectOf(line);
    const bool isCurrent = number == m_current && hasFocus();
    // Comes before any use of row(), since the row of an inherited line counts in m_inherited and
    // not in a group.
    if (line.kind == AnimationItem::Inherited)
        return paintInherited(painter, rect, m_inherited[size_t(line.row)]);
    if (line.kind == AnimationItem::Title) {
        QFont bold = font();
        bold.setBold(true);
        painter->setFont(bold);
        painter->setPen(colors.text);
        const QRect text = rect.adjusted(px(6), 0, -px(6), 0);
        const QString title = line.group ? m_groups[size_t(line.group)].title : tr("Clicks on the Slide");
        // Measured with the bold font; fontMetrics() would give the narrower widths of the
        // ordinary one.
        painter->drawText(text, Qt::AlignVCenter, QFontMetrics(bold).elidedText(title, Qt::ElideRight, text.width()));
        // Effect rows draw with the painter's font but measure with fontMetrics(), so both have to
        // match again.
        painter->setFont(font());
        painter->setPen(colors.line);
        painter->drawLine(rect.bottomLeft(), rect.bottomRight());
        return;
    }
    if (line.kind == AnimationItem::Fold) {
        const QRect strip = rect.adjusted(px(2), 1, -px(2), -1);
        KDrawHelper::drawBackGroundPlus(painter, strip, number == m_hovered ? colors.checkedHover : colors.hover, isCurrent ? colors.accent : QColor(), px(3));
        const QPointF c = strip.center();
        // y grows downwards: with 1 the middle point lies lowest and the arrow points down, to
        // unfold; with -1 it points up, to fold.
        const double up = isOpen(line) ? -1 : 1, w = px(4), h = px(2);
        painter->setRenderHint(QPainter::Antialiasing);
        painter->setPen(QPen(colors.text, qMax(1, px(1.5))));
        painter->drawPolyline(QPolygonF({ { c.x() - w, c.y() - up * h }, { c.x(), c.y() + up * h }, { c.x() + w, c.y() - up * h } }));
        painter->setRenderHint(QPainter::Antialiasing, false);
        return;
    }
    const bool selected = isSelected(row(line).id);
    // Selection wins over hovering. A row with neither still gets the call below, which draws the
    // outline of the current line.
    const QColor back = selected ? colors.checked : number == m_hovered ? colors.hover : QColor(Qt::transparent);
    KDrawHelper::drawBackGroundPlus(painter, rect.adjusted(0, 1, 0, -1), back, isCurrent ? colors.accent : QColor(), px(3));
    paintEffectRow(painter, rect, line);
    paintTimeBar(painter, line);
}

void KxVynAnimationList::paintEffectRow(QPainter *painter, const QRect &rect, const AnimationItem &line) const
{
    const KSkinColors &colors = KAppSkin::instance()->colors();
    const ItemEffectInfo &own = row(line);
    const int icon = px(16), right = m_ruler->isVisible() ? timelineLeft() - px(4) : rect.right() - px(2);
    int x = rect.left() + px(4);
    const auto square = [&] { return QRect(x, rect.center().y() - icon / 2 + 1, icon, icon); };
    painter->setPen(isEnabled() ? colors.text : colors.disabled);
    const int numbers = fontMetrics().horizontalAdvance(QStringLiteral("00"));
    // The first row of a group shows its click even if it starts with or after another. Rows
    // starting on click 1, with previous and on click 2 show 1, nothing and 2; x moves on
    // regardless, to keep the columns aligned.
    if (own.start == KEzuEffect::OnClick || line.row == 0)
        painter->drawText(QRect(x, rect.top(), numbers, rect.height()), Qt::AlignRight | Qt::AlignVCenter, QString::number(own.click));
    x += numbers + px(4);
    // The icon's index is the distance from OnClick, so it depends on the order of that
    // enumeration.
    if (own.start != KEzuEffect::WithPrevious)
        KDrawHelper::drawIcon(painter, square(), startKindIcon(own.start - KEzuEffect::OnClick));
    x += icon + px(4);
    const int sign = px(26), tall = rect.height() - px(6);
    paintEffectSign(painter, QRect(x, rect.center().y() - tall / 2 + 1, sign, tall), own.kind, own.preset);
    x += sign + px(4);
    // Compares addresses, so line must be a reference into m_lines; a copy would never get the
    // button.
    const bool hasMenu = m_current >= 0 && &m_lines[size_t(m_current)] == &line && isSelected(own.id);
    const QRect text(x, rect.top(), right - x - (hasMenu ? menuRect(line).width() + px(2) : 0), rect.height());
    const QString name = line.count > 1 ? own.object : own.target;
    painter->drawText(text, Qt::AlignVCenter, fontMetrics().elidedText(name, Qt::ElideRight, text.width()));
    // Two effects of one shape are told apart by their names.
    const int rest = text.width() - fontMetrics().horizontalAdvance(name) - px(8);
    // With a text width of 200, a name of 120 and a gap of 8, 72 remain for the effect's name, at
    // the right end. A name that was shortened leaves a negative rest and the effect's name is
    // dropped.
    if (rest > fontMetrics().averageCharWidth() * 4) {
        painter->setPen(colors.secondary);
        painter->drawText(text.adjusted(text.width() - rest, 0, 0, 0), Qt::AlignVCenter, fontMetrics().elidedText(own.effect, Qt::ElideRight, rest));
    }
    if (!hasMenu)
        return;
    const QRect button = menuRect(line);
    KDrawHelper::drawBackGroundPlus(painter, button, m_overMenu ? colors.pressed : colors.hover, QColor(), px(3));
    const QRect arrow(button.center() - QPoint(px(3), px(1)), QSize(px(7), px(4)));
    KDrawHelpFunc::drawDownArraw(painter, arrow, colors.text);
}

/// Grey: it is changed on the page that it comes from.
void KxVynAnimationList::paintInherited(QPainter *painter, const QRect &rect, const InheritedEffectRecord &own) const
{
    // Repeats the column steps of paintEffectRow, so that the sign stands below those of the other
    // effects; a change to the columns there is needed here too.
    const int icon = px(16), left = rect.left() + px(4) + fontMetrics().horizontalAdvance(QStringLiteral("00")) + px(4) + icon + px(4);
    painter->setOpacity(0.5);
    paintEffectSign(painter, QRectF(left, rect.center().y() - icon / 2 + 1, icon, icon).adjusted(px(1), px(1), -px(1), -px(1)), own.kind);
    painter->setOpacity(1);
    painter->setPen(KAppSkin::instance()->colors().disabled);
    const QRect text(left + icon + px(6), rect.top(), rect.right() - left - icon - px(8), rect.height());
    painter->drawText(text, Qt::AlignVCenter, fontMetrics().elidedText(own.place + QStringLiteral("  ") + effectCatalogueName(own.preset), Qt::ElideRight, text.width()));
}

bool KxVynAnimationList::isOfChosenClick(const AnimationItem &line) const
{
    const auto &rows = m_groups[size_t(line.group)].rows;
    // Searches the rows of the group, not the lines, so a selected effect hidden in a folded run
    // counts as well.
    return std::any_of(rows.begin(), rows.end(), [&](const ItemEffectInfo &own) { return own.click == row(line).click && isSelected(own.id); });
}

void KxVynAnimationList::paintClickGroupMarkers(QPainter *painter) const
{
    painter->setPen(QPen(KAppSkin::instance()->colors().secondary, 1, Qt::DotLine));
    for (size_t i = 0; i < m_lines.size(); ++i) {
        const AnimationItem &line = m_lines[i];
        if (line.kind != AnimationItem::Effect || row(line).start != KEzuEffect::AfterPrevious || !isOfChosenClick(line))
            continue;
        const int x = int(m_ruler->timeToPos(row(line).earliest));
        int bottom = rectOf(line).bottom();
        // The marker runs down over strips and effects that start with this one, and ends before
        // the next that starts on click or after previous. For after, with, with, after, the first
        // marker spans three rows and the last row gets its own.
        for (size_t next = i + 1; next < m_lines.size() && m_lines[next].group == line.group && !m_lines[next].isFixed(); ++next) {
            if (m_lines[next].kind == AnimationItem::Effect && row(m_lines[next]).start != KEzuEffect::WithPrevious)
                break;
            bottom = rectOf(m_lines[next]).bottom();
        }
        if (x > timelineLeft())
            painter->drawLine(x, rectOf(line).top(), x, bottom);
    }
}

void KxVynAnimationList::paintTimeBar(QPainter *painter, const AnimationItem &line) const
{
    const QRectF bar = barRect(line);
    if (bar.isEmpty())
        return;
    // During a drag the groups still hold the old times, so the dragged copy supplies them.
    const ItemEffectInfo &own = m_drag == BarDrag && m_dragged.id == row(line).id ? m_dragged : row(line);
    const QColor color = colorOfEffectKind(own.kind);
    const double edge = viewport()->width() - px(4), tip = bar.height() / 2;
    const bool isEndless = std::isinf(own.length);
    painter->save();
    // Keeps a bar that is scrolled or too long off the names and the right margin; the restore at
    // the end lifts the clip for the next line.
    painter->setClipRect(QRectF(timelineLeft() + 1, bar.top() - 1, edge - timelineLeft(), bar.height() + 2));
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(color.darker(115), 1));
    QColor fill = color;
    fill.setAlpha(isOfChosenClick(line) ? 230 : 130);
    painter->setBrush(fill);
    const QRectF box = bar.adjusted(0.5, 0.5, -0.5, -0.5);
    // With a tip of 6, an effect without length at x 100 ends at 106, a bare triangle. An endless
    // one stretches to the visible edge at most, but never gets shorter than its tip.
    if (isEndless || own.length <= 0) {
        // An arrow: it goes on, or it takes no time.
        const double end = isEndless ? qMax(box.left() + tip, qMin(box.right(), edge - 1)) : box.left() + tip;
        painter->drawPolygon(QPolygonF({ box.topLeft(), { end - tip, box.top() }, { end, box.center().y() }, { end - tip, box.bottom() }, box.bottomLeft() }));
    } else if (own.pieces > 1) {
        // Filled as far as the first letter or word needs.
        painter->drawRect(QRectF(box.left(), box.top(), m_ruler->timeToPos(own.duration) - m_ruler->timeToPos(0), box.height()));
        // The outline covers the whole length, so it must not fill what lies after the first
        // piece.
        painter->setBrush(Qt::NoBrush);
        painter->drawRoundedRect(box, 2, 2);
    } else {
        painter->drawRoundedRect(box, 2, 2);
    }
    // Each pass ends with a line, where there is room.
    const double pass = m_ruler->timeToPos(own.duration + (own.pieces - 1) * own.wait) - m_ruler->timeToPos(0);
    // A pass lasts until its last piece is done: 5 pieces of 0.5 s with a wait of 0.1 s take 0.9
    // s. The minimum width keeps the lines apart and also guarantees that the loop advances.
    if (own.passes != 1 && pass >= px(4)) {
        painter->setPen(QPen(isSelected(own.id) && own.pieces == 1 ? QColor(Qt::white) : color.darker(115), 1));
        // Stops short of the bar's right side, which is its own last line: three passes get two
        // lines. The visible edge bounds the loop for endless effects.
        for (double x = box.left() + pass; x < qMin(box.right(), edge) - 1; x += pass)
            painter->drawLine(QPointF(x, box.top() + 1), QPointF(x, box.bottom() - 1));
    }
    painter->restore();
}
