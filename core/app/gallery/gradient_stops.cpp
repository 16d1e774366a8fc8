/*
 * Edits the stops of a gradient with a bar that paints it above a row of handles, and a panel with
 * fields for the current stop. The bar keeps the stops and the current index; the panel changes
 * them through edit or the bar's methods, then sends a specific signal followed by stopsChanged.
 * Stops may lie out of order in the bar, because indexes have to hold during a drag. toStops sorts
 * them for a fill, and refresh takes in a list from outside.
 */
#include "core/app/gallery/gradient_stops.h"

#include "core/app/application/application.h"
#include "core/app/gallery/color_combo.h"
#include "core/app/style/draw_help.h"
#include "core/app/view/pull.h"
#include "core/app/widgets/spin_box.h"

#include <QApplication>
#include <QFormLayout>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QToolButton>

#include <algorithm>

namespace {

// Blends each channel, alpha included, in a straight line: t = 0 gives a, t = 1 gives b, and t =
// 0.25 between alpha 1 and alpha 0 gives 0.75. Keep t within 0 to 1, or channels can leave their
// range.
QColor mix(const QColor &a, const QColor &b, double t)
{
    return QColor::fromRgbF(a.redF() + (b.redF() - a.redF()) * t, a.greenF() + (b.greenF() - a.greenF()) * t,
        a.blueF() + (b.blueF() - a.blueF()) * t, a.alphaF() + (b.alphaF() - a.alphaF()) * t);
}

}

// Reads back what putBrightness writes. A positive offset is the brightness itself; without one,
// the factor tells how much darker the colour is: 0.75 gives 0.75 - 1 = -0.25.
double KGradientStopProxy::brightnessOf(const drawing::Color &color)
{
    double keep = 1, add = 0;
    color.getTransform(drawing::Color::LumMod, keep);
    color.getTransform(drawing::Color::LumOff, add);
    return add > 0 ? add : keep - 1;
}

void KGradientStopProxy::putBrightness(drawing::Color &color, double brightness)
{
    // The old pair goes first, or repeated edits would pile up. Brightness 0 then leaves the
    // colour with neither transform.
    color.removeTransform(drawing::Color::LumMod);
    color.removeTransform(drawing::Color::LumOff);
    if (!brightness)
        return;
    // Brightness 0.4 gives factor 0.6 and offset 0.4, so full luminance stays at 1; -0.25 gives
    // factor 0.75 and no offset.
    color.addTransform(drawing::Color::LumMod, 1 - std::abs(brightness));
    if (brightness > 0)
        color.addTransform(drawing::Color::LumOff, brightness);
}

KGradientStopsList fromStops(const drawing::GradientStops &stops)
{
    KGradientStopsList list;
    for (const drawing::GradientStop &stop : stops)
        list.append({ stop.color, stop.pos });
    return list;
}

drawing::GradientStops toStops(const KGradientStopsList &stops)
{
    drawing::GradientStops list;
    for (const KGradientStopProxy &stop : stops)
        list.append({ stop.color, stop.position });
    // The sort is stable so that two stops at one position, a hard edge, keep their order and the
    // edge doesn't flip.
    std::stable_sort(list.begin(), list.end(), [](const auto &a, const auto &b) { return a.pos < b.pos; });
    return list;
}

KGradientBar::KGradientBar(QWidget *parent)
    : QWidget(parent)
{
    // Takes focus on a click as well as by Tab, so the arrow keys and Delete work right after a
    // handle is pressed.
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

void KGradientBar::setStops(const KGradientStopsList &stops)
{
    // The stops come back sorted; the chosen one stays chosen.
    if (stops.size() == m_stops.size() && m_current >= 0) {
        // Counts the old stops that sort before the current one; among equal positions the lower
        // index comes first. With positions 0, 0.8, 0.5 and current 1, two stops lie before 0.8,
        // so the current index becomes 2. This holds only if the new list is the old one sorted,
        // hence the check for equal size.
        const double at = m_stops[m_current].position;
        int place = 0;
        for (int i = 0; i < m_stops.size(); ++i)
            place += m_stops[i].position < at || (m_stops[i].position == at && i < m_current);
        m_current = place;
    }
    m_stops = stops;
    // With no stop chosen before, -1 is raised to 0. No currentChanged is sent here, so the caller
    // has to update its fields, as refresh does.
    m_current = stops.isEmpty() ? -1 : qBound(0, m_current, stops.size() - 1);
    update();
}

void KGradientBar::setCurrent(int index)
{
    // Only a real change is signalled. The index isn't checked against the list.
    if (index == m_current)
        return;
    m_current = index;
    update();
    Q_EMIT currentChanged(index);
}

QSize KGradientBar::sizeHint() const
{
    return QSize(px(180), px(34));
}

QRect KGradientBar::bar() const
{
    // The side margins of 6 leave room for half a handle at positions 0 and 1; the 16 below hold
    // the handles, which are 14 high and start 1 lower.
    return rect().adjusted(px(6), px(2), -px(6), -px(16));
}

QRect KGradientBar::handle(int index) const
{
    const QRect bar = this->bar();
    // Uses width - 1 so that position 1 falls on the last pixel: in a bar 101 wide, 0.25 lies 25
    // pixels from the left. The mouse methods divide by the same number to get back.
    const int x = bar.left() + qRound(m_stops[index].position * (bar.width() - 1));
    return QRect(x - px(5), bar.bottom() + px(1), px(11), px(14));
}

void KGradientBar::paintEvent(QPaintEvent *)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    const QRect bar = this->bar();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(isEnabled() ? 1 : 0.4);
    // Squares show through where the gradient is clear.
    painter.fillRect(bar, Qt::white);
    painter.fillRect(bar, QBrush(QColor(0, 0, 0, 40), Qt::Dense4Pattern));
    QLinearGradient gradient(bar.topLeft(), bar.topRight());
    // setColorAt puts colours in order of position by itself, so the list needn't be sorted. It
    // refuses positions outside 0 to 1, hence the bounds.
    for (const KGradientStopProxy &stop : m_stops)
        gradient.setColorAt(qBound(0.0, stop.position, 1.0), stop.color.toQColor());
    painter.fillRect(bar, m_stops.isEmpty() ? QBrush(c.field) : QBrush(gradient));
    painter.setRenderHint(QPainter::Antialiasing, false);
    KDrawHelper::drawBorder(&painter, bar, c.line);
    painter.setRenderHint(QPainter::Antialiasing);
    // The first pass draws every handle but the current one, the second only that one.
    for (int pass = 0; pass < 2; ++pass) {
        for (int i = 0; i < m_stops.size(); ++i) {
            if ((i == m_current) != (pass == 1))
                continue; // the current one lies above its neighbours
            const QRectF h = handle(i);
            QPainterPath path(QPointF(h.center().x(), h.top()));
            path.lineTo(h.right(), h.top() + h.width() / 2);
            path.lineTo(h.right(), h.bottom());
            path.lineTo(h.left(), h.bottom());
            path.lineTo(h.left(), h.top() + h.width() / 2);
            path.closeSubpath();
            painter.setPen(QPen(i == m_current ? c.accent : c.secondary, i == m_current ? 2 : 1));
            painter.setBrush(c.surface);
            painter.drawPath(path);
            QColor color = m_stops[i].color.toQColor();
            // A handle shows the colour without its transparency, or a clear stop would look
            // empty.
            color.setAlpha(255);
            const double inset = px(2) + 1;
            painter.fillRect(QRectF(h.left() + inset, h.top() + h.width() / 2, h.width() - 2 * inset, h.height() - h.width() / 2 - inset), color);
        }
    }
}

int KGradientBar::add(double position)
{
    // A full list is left as it is, and -1 tells the caller that nothing was added.
    if (m_stops.size() >= KGradientStopsPanel::MaxStops)
        return -1;
    KGradientStopsList sorted = m_stops;
    std::sort(sorted.begin(), sorted.end(), [](const auto &a, const auto &b) { return a.position < b.position; });
    KGradientStopProxy fresh;
    fresh.position = position;
    // The colour that shows at that place.
    const auto after = std::find_if(sorted.cbegin(), sorted.cend(), [&](const auto &stop) { return stop.position >= position; });
    // Before the first stop or past the last, the new stop copies the colour at that end; an empty
    // list leaves it the default colour.
    if (after == sorted.cbegin() || after == sorted.cend()) {
        if (!sorted.isEmpty())
            fresh.color = after == sorted.cend() ? sorted.last().color : sorted.first().color;
    } else {
        // Here before lies left of the position and after at or right of it. With stops at 0 and
        // 0.5, position 0.2 gives t = 0.4. The mix works on resolved colours, so the result no
        // longer follows the theme.
        const KGradientStopProxy &before = *(after - 1);
        const double span = after->position - before.position;
        fresh.color = mix(before.color.toQColor(), after->color.toQColor(), span > 0 ? (position - before.position) / span : 0);
    }
    // Appended rather than inserted in place, so the indexes of the other stops stay valid.
    m_stops.append(fresh);
    setCurrent(m_stops.size() - 1);
    Q_EMIT added(m_current);
    update();
    return m_current;
}

void KGradientBar::remove(int index)
{
    // A gradient keeps at least MinStops, so Delete, the button and dragging away all end here
    // without effect at that limit.
    if (index < 0 || m_stops.size() <= KGradientStopsPanel::MinStops)
        return;
    const KGradientStopProxy old = m_stops.takeAt(index);
    m_current = qMin(m_current, m_stops.size() - 1);
    update();
    // Sends the index the stop had before it was taken out.
    Q_EMIT removed(old, index);
    // Sent directly, not through setCurrent: the index may be the same while another stop now sits
    // there.
    Q_EMIT currentChanged(m_current);
}

void KGradientBar::mousePressEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton || m_stops.isEmpty())
        return;
    // Where handles overlap, the one with the highest index is taken.
    for (int i = m_stops.size() - 1; i >= 0; --i) {
        if (handle(i).contains(event->pos())) {
            setCurrent(i);
            m_dragging = true;
            m_moved = false;
            m_pressed = event->pos();
            // Remembers how far from the handle's centre it was gripped, so that it doesn't jump
            // to the pointer on the first move.
            m_aside = event->x() - handle(i).center().x();
            m_since = event->timestamp();
            Q_EMIT dragStarted();
            return;
        }
    }
    // A press on the bar itself adds a stop there but starts no drag.
    const QRect bar = this->bar();
    if (bar.contains(event->pos()))
        add(double(event->x() - bar.left()) / (bar.width() - 1));
}

void KGradientBar::mouseMoveEvent(QMouseEvent *event)
{
    // Once the movement counts as a pull it stays one until the next press on a handle, so going
    // back to the start still moves the stop. Before that, a slightly shaky click changes nothing.
    m_moved = m_moved || isPull(m_pressed, m_since, *event);
    if (!m_dragging || !m_moved || m_current < 0)
        return;
    const QRect bar = this->bar();
    const double position = qBound(0.0, double(event->x() - m_aside - bar.left()) / (bar.width() - 1), 1.0);
    if (position == m_stops[m_current].position)
        return;
    // The list isn't sorted while dragging, even when one stop passes another, so m_current keeps
    // meaning the dragged one.
    m_stops[m_current].position = position;
    update();
    Q_EMIT moved(m_current, position);
}

void KGradientBar::mouseReleaseEvent(QMouseEvent *event)
{
    // The flag is cleared before anything is signalled, because refresh ignores new stops while it
    // is set.
    if (!std::exchange(m_dragging, false))
        return;
    // Letting go more than 30 units outside the widget removes the stop. This comes before
    // dragEnded, so the removal still belongs to the drag.
    if (!rect().adjusted(-px(30), -px(30), px(30), px(30)).contains(event->pos()))
        remove(m_current);
    Q_EMIT dragEnded();
}

void KGradientBar::keyPressEvent(QKeyEvent *event)
{
    if (m_current < 0)
        return QWidget::keyPressEvent(event);
    if (event->key() == Qt::Key_Delete)
        return remove(m_current);
    const int step = event->key() == Qt::Key_Left ? -1 : event->key() == Qt::Key_Right ? 1 : 0;
    if (!step)
        return QWidget::keyPressEvent(event);
    // One key press moves the stop by a hundredth and stops at the ends: 0.995 goes to 1, not
    // 1.005.
    m_stops[m_current].position = qBound(0.0, m_stops[m_current].position + step * 0.01, 1.0);
    update();
    Q_EMIT moved(m_current, m_stops[m_current].position);
}

KGradientStopsPanel::KGradientStopsPanel(QWidget *parent)
    : QWidget(parent)
    , m_bar(new KGradientBar(this))
    , m_add(new QToolButton(this))
    , m_remove(new QToolButton(this))
    , m_color(new KColorCombobox(this))
    , m_position(new KDoubleSpinBoxBase(this))
    , m_brightness(new KDoubleSpinBoxBase(this))
    , m_transparency(new KDoubleSpinBoxBase(this))
{
    m_add->setIcon(KApplication::loadIcon(QStringLiteral("list-add")));
    m_add->setToolTip(tr("Add gradient stop"));
    m_remove->setIcon(KApplication::loadIcon(QStringLiteral("list-remove")));
    m_remove->setToolTip(tr("Remove gradient stop"));
    for (QToolButton *button : { m_add, m_remove })
        button->setAutoRaise(true);
    const auto percent = [](KDoubleSpinBoxBase *box, int from, int to) {
        box->setRange(from, to);
        box->setSuffix(QStringLiteral("%"));
        box->setDecimals(0);
    };
    percent(m_position, 0, 100);
    percent(m_transparency, 0, 100);
    percent(m_brightness, -100, 100);

    auto *top = new QHBoxLayout;
    top->setSpacing(px(2));
    top->addWidget(m_bar, 1);
    top->addWidget(m_add, 0, Qt::AlignTop);
    top->addWidget(m_remove, 0, Qt::AlignTop);
    auto *form = new QFormLayout(this);
    form->setContentsMargins(0, 0, 0, 0);
    form->setSpacing(px(8));
    form->setFieldGrowthPolicy(QFormLayout::FieldsStayAtSizeHint);
    form->addRow(top);
    const struct {
        const char *label;
        QWidget *field;
    } rows[] = {
        { QT_TR_NOOP("&Color"), m_color },
        { QT_TR_NOOP("P&osition"), m_position },
        { QT_TR_NOOP("&Transparency"), m_transparency },
        { QT_TR_NOOP("Br&ightness"), m_brightness },
    };
    // The texts are only marked in the table and translated here. The form makes each label the
    // buddy of its field, so the letter after & jumps to that field.
    for (const auto &row : rows) {
        row.field->setFixedWidth(px(110));
        form->addRow(tr(row.label), row.field);
    }

    connect(m_add, &QToolButton::clicked, this, [this] {
        // In the widest gap.
        KGradientStopsList sorted = m_bar->stops();
        std::sort(sorted.begin(), sorted.end(), [](const auto &a, const auto &b) { return a.position < b.position; });
        // Stops at 0, 0.3 and 1 have gaps of 0.3 and 0.7, so the new one goes to 0.3 + 0.35 =
        // 0.65. Of equal gaps the first wins; if all stops share one position, it goes to 0.5.
        double at = 0.5, widest = 0;
        for (int i = 1; i < sorted.size(); ++i) {
            const double gap = sorted[i].position - sorted[i - 1].position;
            if (gap > widest) {
                widest = gap;
                at = sorted[i - 1].position + gap / 2;
            }
        }
        m_bar->add(at);
    });
    connect(m_remove, &QToolButton::clicked, this, [this] { m_bar->remove(m_bar->current()); });
    connect(m_bar, &KGradientBar::currentChanged, this, &KGradientStopsPanel::showCurrent);
    connect(m_bar, &KGradientBar::dragStarted, this, &KGradientStopsPanel::dragStarted);
    connect(m_bar, &KGradientBar::dragEnded, this, &KGradientStopsPanel::dragEnded);
    connect(m_bar, &KGradientBar::added, this, [this](int index) {
        showCurrent();
        Q_EMIT stopAdded(getStops().at(index), index);
        Q_EMIT stopsChanged(getStops());
    });
    // The fields aren't updated here, since remove sends currentChanged next and that calls
    // showCurrent.
    connect(m_bar, &KGradientBar::removed, this, [this](const KGradientStopProxy &stop, int index) {
        Q_EMIT stopRemoved(stop, index);
        Q_EMIT stopsChanged(getStops());
    });
    connect(m_bar, &KGradientBar::moved, this, [this](int index, double position) {
        showCurrent();
        Q_EMIT stopPositionChange(index, position);
        Q_EMIT stopsChanged(getStops());
    });
    connect(m_color, &KColorCombobox::currentColorChanged, this, [this](const KThemeColorItem &color) {
        edit([&](KGradientStopProxy &stop) {
            // Transparency is read before the colour is replaced and put back after, so choosing a
            // colour doesn't reset it. Brightness does come from the new colour, so its field is
            // set again.
            const double clear = stop.transparency();
            stop.color = color;
            stop.color.setTransparency(clear);
            m_brightness->setValue(qRound(stop.brightness() * 100));
        });
        Q_EMIT stopColorChange(m_bar->current(), getStops().value(m_bar->current()).color);
        Q_EMIT stopsChanged(getStops());
    });
    connect(m_position, &KDoubleSpinBoxBase::valueEdited, this, [this](double value) {
        edit([&](KGradientStopProxy &stop) { stop.position = value / 100.0; });
        Q_EMIT stopPositionChange(m_bar->current(), value / 100.0);
        Q_EMIT stopsChanged(getStops());
    });
    connect(m_transparency, &KDoubleSpinBoxBase::valueEdited, this, [this](double value) {
        edit([&](KGradientStopProxy &stop) { stop.color.setTransparency(value / 100.0); });
        Q_EMIT stopTransparencyChange(m_bar->current(), value / 100.0);
        Q_EMIT stopsChanged(getStops());
    });
    connect(m_brightness, &KDoubleSpinBoxBase::valueEdited, this, [this](double value) {
        edit([&](KGradientStopProxy &stop) {
            stop.setBrightness(value / 100.0);
            // Brightness is part of the colour, so the colour field has to show the changed one.
            m_color->setCurrentColor(stop.color, false);
        });
        Q_EMIT stopBrightnessChange(m_bar->current(), value / 100.0);
        Q_EMIT stopsChanged(getStops());
    });
    showCurrent();
}

void KGradientStopsPanel::refresh(const KGradientStopsList &stops)
{
    // A list from outside would shift the indexes under a running drag. It is dropped, not kept
    // for later, so it has to be passed again once the drag has ended.
    if (m_bar->m_dragging || stops == getStops())
        return;
    m_bar->setStops(stops);
    showCurrent();
}

void KGradientStopsPanel::edit(const std::function<void(KGradientStopProxy &)> &change)
{
    // Changes the current stop in the bar's own list and repaints. It sends nothing and doesn't
    // sort; the callers emit their signals afterwards.
    const int current = m_bar->current();
    if (current < 0 || current >= m_bar->m_stops.size())
        return;
    change(m_bar->m_stops[current]);
    m_bar->update();
}

void KGradientStopsPanel::showCurrent()
{
    const int current = m_bar->current();
    // Without a current stop the fields are disabled and keep their last values.
    const bool valid = current >= 0 && current < getStops().size();
    for (QWidget *field : std::initializer_list<QWidget *> { m_color, m_position, m_transparency, m_brightness })
        field->setEnabled(valid);
    // Adding and removing follow the same limits that the bar's add and remove enforce.
    m_add->setEnabled(getStops().size() < MaxStops);
    m_remove->setEnabled(getStops().size() > MinStops);
    if (valid) {
        const KGradientStopProxy &stop = getStops().at(current);
        m_color->setCurrentColor(stop.color, false);
        // Fields show whole percents, so 0.654 reads 65 while the stop keeps its exact position.
        m_position->setValue(qRound(stop.position * 100));
        m_transparency->setValue(qRound(stop.transparency() * 100));
        m_brightness->setValue(qRound(stop.brightness() * 100));
    }
}
