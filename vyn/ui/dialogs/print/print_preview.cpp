/*
 * Shows the pages of a print service one at a time, with a pager below the picture. Buttons,
 * number field, wheel, keys, resizing and setPages all lead to showPage, which clamps the page
 * number, updates the pager and has the service draw that page into an image for the label.
 * Nothing is cached, so each call draws anew. A small accessibility class, registered at static
 * initialisation, speaks the words that pageInWords reads back from the pager.
 */
#include "vyn/ui/dialogs/print/print_preview.h"

#include "core/app/speech/speech.h"
#include "core/app/style/draw_help.h"
#include "core/app/style/style.h"
#include "core/layer/paint_turn.h"
#include "core/paint/painter_ext.h"

#include <QIntValidator>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <QPushButton>
#include <QVBoxLayout>
#include <QWheelEvent>

#include <algorithm>

namespace {

class SpokenSheets final : public Speaking {
public:
    explicit SpokenSheets(const KPrintPreview *preview)
        : m_preview(preview)
    {
    }
    QString name() const override { return KPrintPreview::tr("Preview"); }
    QAccessible::Role role() const override { return QAccessible::Pane; }
    int partCount() const override { return 1; }
    SpokenPart part(int) const override
    {
        SpokenPart part;
        part.name = m_preview->pageInWords();
        part.role = QAccessible::Pane;
        part.place = m_preview->rect();
        return part;
    }
    int currentPart() const override { return 0; }

private:
    const KPrintPreview *const m_preview;
};

const bool speaks = speech::add<KPrintPreview, SpokenSheets>();

}

KPrintPreview::KPrintPreview(QWidget *parent)
    : QWidget(parent)
    , m_sheet(new QLabel(this))
    , m_total(new QLabel(this))
    , m_number(new QLineEdit(this))
    , m_back(new QPushButton(QStringLiteral("‹"), this))
    , m_next(new QPushButton(QStringLiteral("›"), this))
{
    setFocusPolicy(Qt::StrongFocus);
    m_sheet->setAlignment(Qt::AlignCenter);
    m_sheet->setMinimumSize(px(200), px(200));
    // The label ignores the size of its pixmap. Otherwise each picture would ask for room of its
    // own and the layout would follow the picture instead of the picture following the layout.
    m_sheet->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    m_number->setFixedWidth(px(48));
    m_number->setAlignment(Qt::AlignCenter);
    m_number->setAccessibleName(tr("Page number"));
    m_back->setToolTip(tr("Previous page"));
    m_next->setToolTip(tr("Next page"));
    for (QPushButton *button : { m_back, m_next })
        button->setFixedWidth(px(32));
    auto *pager = new QHBoxLayout;
    pager->addStretch(1);
    for (QWidget *control : std::initializer_list<QWidget *> { m_back, m_number, m_total, m_next })
        pager->addWidget(control);
    pager->addStretch(1);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(px(12), px(12), px(12), px(12));
    column->addWidget(m_sheet, 1);
    column->addLayout(pager);
    connect(m_back, &QPushButton::clicked, this, [this] { showPage(m_page - 1); });
    connect(m_next, &QPushButton::clicked, this, [this] { showPage(m_page + 1); });
    connect(m_number, &QLineEdit::returnPressed, this, [this] { showPage(m_number->text().toInt() - 1); });
}

void KPrintPreview::setPages(IPrintService *pages)
{
    m_pages = pages;
    m_count = pages ? pages->GetPageCount() : 0;
    // Keeps the page people were on when a job is laid out anew; if the new job is shorter, the
    // clamp in showPage moves them to its last page.
    showPage(m_page);
}

QString KPrintPreview::pageInWords() const
{
    return m_count ? m_number->text() + QLatin1Char(' ') + m_total->text() : m_sheet->text();
}

void KPrintPreview::showPage(int page)
{
    // Callers may pass any number: text without digits arrives as -1 and becomes page 0. In an
    // empty job the inner max turns -1 into 0, as std::clamp needs an upper bound not below the
    // lower one.
    m_page = std::clamp(page, 0, std::max(0, m_count - 1));
    m_back->setEnabled(m_page > 0);
    m_next->setEnabled(m_page + 1 < m_count);
    m_number->setEnabled(m_count > 0);
    m_number->setText(m_count ? QString::number(m_page + 1) : QString());
    m_total->setText(tr("of %1").arg(m_count));
    if (!m_count) {
        m_sheet->setText(tr("No slide is printed."));
        return;
    }
    const QSizeF paper = m_pages->GetPageSize();
    const double ratio = devicePixelRatioF();
    // Counted in device pixels, so that the picture is sharp on scaled screens;
    // setDevicePixelRatio below brings it back to the label's size.
    const QSize room = (m_sheet->size() - QSize(px(8), px(8))) * ratio;
    const QSize size = paper.scaled(room, Qt::KeepAspectRatio).toSize();
    // A label without room yields no picture; resizeEvent comes back here once there is some.
    if (size.isEmpty())
        return;
    zpt::ImagePainter painter(size.width(), size.height(), 1, QImage::Format_ARGB32_Premultiplied, 0xFFFFFFFF);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.setupPageCoordinate();
    // For example, paper 12000 twips wide covers 800 pixels unscaled, so a picture 400 pixels wide
    // needs a zoom of 0.5.
    const double zoom = size.width() * 15.0 / paper.width(); // 15 twips are a pixel of the picture
    painter.scale(zoom, zoom);
    PaintTurn(PaintTurn::Endless, PaintTurn::TimeAtOnce).run([&] { m_pages->DrawPage(m_page, &painter); });
    painter.resetTransform();
    painter.setPen(palette().color(QPalette::Mid));
    painter.setBrush(Qt::NoBrush);
    painter->drawRect(0, 0, size.width() - 1, size.height() - 1);
    painter.end();
    QPixmap sheet = QPixmap::fromImage(painter.image());
    sheet.setDevicePixelRatio(ratio);
    m_sheet->setPixmap(sheet);
}

/// White paper needs a ground that is not white.
void KPrintPreview::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    KDrawHelper::drawBackGroundPlus(&painter, rect(), KAppSkin::instance()->colors().window, QColor(), px(6));
}

void KPrintPreview::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    // Settles the layout first, as showPage measures the label.
    layout()->activate();
    showPage(m_page);
}

void KPrintPreview::wheelEvent(QWheelEvent *event)
{
    showPage(m_page + (event->angleDelta().y() < 0 ? 1 : -1));
}

void KPrintPreview::keyPressEvent(QKeyEvent *event)
{
    switch (event->key()) {
    case Qt::Key_PageUp:
    case Qt::Key_Left: return showPage(m_page - 1);
    case Qt::Key_PageDown:
    case Qt::Key_Right: return showPage(m_page + 1);
    case Qt::Key_Home: return showPage(0);
    case Qt::Key_End: return showPage(m_count - 1);
    default: return QWidget::keyPressEvent(event);
    }
}
