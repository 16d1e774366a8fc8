/*
 * Offers the ways a gradient can run as a drop-down of samples, and turns an entry number into
 * fill settings and back. A button gets its model from setKind; a click opens a gallery on that
 * model, whose indexClicked is passed on as the button's own signal. Samples are real gradient
 * fills, built from a list of stops plus KxGradientModel::apply. The entry number links the
 * tables, the items and the signal, so reordering a table changes what an emitted number stands
 * for.
 */
#include "core/app/gallery/gradient_button.h"

#include "core/app/gallery/gallery_view.h"
#include "core/app/gallery/shape_sample.h"
#include "core/app/popup/popup.h"
#include "core/app/style/draw_help.h"

#include <QPainter>

namespace {

constexpr int Angles[] = { 45, 90, 135, 0, 180, 315, 270, 225 };
// From the corners and from the middle.
constexpr double Focus[][4] = { { 1, 1, 0, 0 }, { 0, 1, 1, 0 }, { 0.5, 0.5, 0.5, 0.5 }, { 1, 0, 0, 1 }, { 0, 0, 1, 1 } };

void paintSample(QPainter *painter, const QRect &rect, int kind, int index, const KGradientStopsList &stops)
{
    KShapeSample sample;
    sample.fill = drawing::Fill(drawing::FillGradient);
    sample.fill.setStops(toStops(stops));
    KxGradientModel::apply(sample.fill, kind, index);
    sample.paint(painter, rect);
}

class GradientItem : public KGalleryModelAbstractItem {
public:
    GradientItem(KxGradientModel *model, int index)
        : KGalleryModelAbstractItem(model)
        , m_index(index)
    {
        setHSpace(px(4));
        setVSpace(px(4));
    }
    QSize sizeHint(ViewType) const override { return QSize(px(40), px(32)); }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        // Kind and stops are read from the model at each paint, so the samples follow the colours
        // without new items.
        const auto *model = static_cast<KxGradientModel *>(this->model());
        paintSample(painter, rect.adjusted(px(3), px(3), -px(3), -px(3)), model->kind(), m_index, model->stops());
    }

private:
    int m_index;
};

}

KxGradientModel::KxGradientModel(int kind, QObject *parent)
    : KGalleryAbstractModel(nullptr, parent)
    , m_kind(kind)
{
    // Eight linear entries make two rows of four; the other kinds have five in one row. The counts
    // must match the lengths of Angles and Focus.
    setColumns(kind == LinearGradient ? 4 : 5);
    const int entries = kind == LinearGradient ? 8 : 5;
    for (int i = 0; i < entries; ++i)
        addElement(new GradientItem(this, i));
    setDirty(false);
}

KGradientStopsList KxGradientModel::stops() const
{
    // Without a function, or when it returns no stops, accent and white stand in so that the
    // sample has colours to run between.
    KGradientStopsList stops = m_stops ? m_stops() : KGradientStopsList();
    if (stops.isEmpty())
        stops = { { KThemeColorItem(int(drawing::Color::Accent1), 0.0), 0 }, { QColor(Qt::white), 1 } };
    std::sort(stops.begin(), stops.end(), [](const auto &a, const auto &b) { return a.position < b.position; });
    return stops;
}

int KxGradientModel::angleOf(int index)
{
    // An index out of range gives 0 degrees, the same as entry 3.
    return index >= 0 && index < int(std::size(Angles)) ? Angles[index] : 0;
}

drawing::RelativeRectangle KxGradientModel::focusOf(int index)
{
    // Clamps where angleOf falls back: -1 gives the first entry, 9 the last.
    const double *f = Focus[qBound(0, index, 4)];
    return { f[0], f[1], f[2], f[3] };
}

int KxGradientModel::indexOfFocus(const drawing::RelativeRectangle &focus)
{
    for (int i = 0; i < 5; ++i) {
        if (focusOf(i) == focus)
            return i;
    }
    return -1;
}

void KxGradientModel::apply(drawing::Fill &fill, int kind, int index)
{
    static const drawing::FillShadeType shades[] = { drawing::ShadeLinear, drawing::ShadeShape, drawing::ShadeCircle, drawing::ShadeRect };
    // The kind indexes the table directly, so it must be 0 to 3.
    fill.setShadeType(shades[kind]);
    // Only linear gradients take an angle. A path gradient gets the middle focus, entry 2,
    // whatever the index says.
    if (kind == LinearGradient)
        fill.setLinearAngle(drawing::PositiveFixedAngle::fromDegree(angleOf(index)));
    else
        fill.setFocusRectangle(focusOf(kind == PathGradient ? 2 : index));
}

int KxGradientModel::kindOf(const drawing::Fill &fill)
{
    // Looked up by the value of the shade type, so the order must follow that enum; it undoes the
    // table in apply.
    static const int kinds[] = { LinearGradient, PathGradient, RadialGradient, RectangularGradient };
    return kinds[fill.shadeType()];
}

KFormatPopupButton::KFormatPopupButton(QWidget *parent)
    : QToolButton(parent)
{
    // Checked means chosen. As nextCheckState is empty, a click doesn't toggle it; setState does.
    setCheckable(true);
    setAutoRaise(true);
    setFixedSize(px(32), px(26));
    connect(this, &QToolButton::clicked, this, [this] {
        if (m_model)
            openPopup();
    });
}

void KFormatPopupButton::setKind(int kind)
{
    m_kind = kind;
    // No model is made for this kind, and without one a click opens nothing and no arrow is drawn.
    if (kind == PathGradient)
        return;
    m_model = new KxGradientModel(kind, this);
    connect(m_model, &KGalleryAbstractModel::indexClicked, this, &KFormatPopupButton::indexClicked);
    update();
}

void KFormatPopupButton::clearSelectItem()
{
    if (m_model)
        m_model->clearSelectStatus();
}

void KFormatPopupButton::openPopup()
{
    auto *popup = new KPopupWidgetEx(this);
    // The view belongs to the popup, the model to the button, so the model outlives the popup.
    popup->setContentWidget(new KGalleryView(m_model, {}, popup));
    connect(popup, &KPopupWidget::aboutToHide, popup, &QObject::deleteLater);
    popup->showAt(KPopupWidget::getWidgetGlobalRect(this));
}

void KFormatPopupButton::paintEvent(QPaintEvent *)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    QPainter painter(this);
    painter.setOpacity(isEnabled() ? 1 : 0.4);
    KDrawHelper::drawBackGroundPlus(&painter, rect().adjusted(1, 1, -1, -1), isChecked() ? c.checked : underMouse() ? c.hover : QColor(Qt::transparent),
        isChecked() ? c.accent : QColor(), px(3));
    const QRect sample(px(4), px(5), px(16), height() - px(10));
    if (!icon().isNull()) {
        KDrawHelper::drawIcon(&painter, sample, icon());
    } else {
        const KGradientStopsList plain { { c.accent, 0 }, { QColor(Qt::white), 1 } };
        // Entry 1 is 90 degrees for linear; entry 2 is the middle focus for the others.
        paintSample(&painter, sample, m_kind, m_kind == LinearGradient ? 1 : 2, plain);
        KDrawHelper::drawBorder(&painter, sample, c.line);
    }
    if (m_model)
        KDrawHelpFunc::drawDownArraw(&painter, QRect(width() - px(12), 0, px(10), height()), c.text);
}

void initGradientButton(KFormatPopupButton *button, int kind, const QString &icon)
{
    button->setKind(kind);
    if (!icon.isEmpty())
        button->setIcon(QIcon(icon));
}
