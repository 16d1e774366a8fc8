/*
 * Paints rounded placeholder boxes and arranges them as a head row, a strip of tabs and a field of
 * cards, to fill the place of a page that is still loading. The outer widget lays them out and
 * fills the ground, while each placeholder tiles its own area from a small table of sizes. Colours
 * are read from the skin at each paint, so the placeholders need no more than a repaint when the
 * skin changes. The close button is only passed on as a signal.
 */
#include "vyn/ui/online/pages/loading_page.h"

#include "core/app/style/skin.h"
#include "core/app/style/style.h"

#include <QHBoxLayout>
#include <QPaintEvent>
#include <QPainter>
#include <QToolButton>

KTransparentBgSkeletonWaitingWidget::KTransparentBgSkeletonWaitingWidget(Shape shape, QWidget *parent)
    : QWidget(parent)
    , m_shape(shape)
{
    connect(KAppSkin::instance(), &KAppSkin::skinChanged, this, QOverload<>::of(&QWidget::update));
}

void KTransparentBgSkeletonWaitingWidget::paintEvent(QPaintEvent *)
{
    static const struct {
        int width, height, gap, radius; ///< of each place; 0: all there is
    } shapes[] = { { 0, 0, 0, 4 }, { 72, 0, 12, 13 }, { 236, 132, 12, 8 } };
    const auto &each = shapes[m_shape];
    // A 0 in the table makes one box as large as the widget, so the loop in that direction runs
    // once: Bar draws one box, Tabs one row of boxes.
    const int width = each.width ? px(each.width) : this->width(), height = each.height ? px(each.height) : this->height(), gap = px(each.gap);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(KAppSkin::instance()->colors().hover);
    // The last box may start inside and run over the edge, where the widget clips it. If px
    // changes nothing, a width of 600 has cards at 0, 248 and 496.
    for (int y = 0; y < this->height(); y += height + gap) {
        for (int x = 0; x < this->width(); x += width + gap)
            painter.drawRoundedRect(x, y, width, height, px(each.radius), px(each.radius));
    }
}

KSplitTessalResShopLoadingWidget::KSplitTessalResShopLoadingWidget(QWidget *parent, int titleGap)
    : QWidget(parent)
{
    using Place = KTransparentBgSkeletonWaitingWidget;
    const auto place = [this](Place::Shape shape, int width, int height) {
        auto *made = new Place(shape, this);
        if (width)
            made->setFixedWidth(px(width));
        if (height)
            made->setFixedHeight(px(height));
        return made;
    };
    auto *close = new QToolButton(this);
    close->setAutoRaise(true);
    close->setText(QStringLiteral("\u00d7"));
    close->setToolTip(tr("Close"));
    connect(close, &QToolButton::clicked, this, &KSplitTessalResShopLoadingWidget::sigCloseBtnClicked);

    auto *row = new QHBoxLayout;
    row->setContentsMargins(px(12), 0, px(16), 0);
    row->setSpacing(0);
    row->addWidget(place(Place::Bar, 120, 24));
    // Without a fixed gap, this stretch and the one after the search box share the free room
    // equally.
    if (titleGap > 0)
        row->addSpacing(px(titleGap));
    else
        row->addStretch();
    row->addWidget(place(Place::Bar, 218, 32));
    row->addStretch();
    row->addSpacing(px(100));
    row->addWidget(close);

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(px(12), px(8), px(12), 0);
    layout->setSpacing(px(8));
    layout->addLayout(row);
    layout->addWidget(place(Place::Tabs, 0, 26));
    layout->addWidget(place(Place::Cards, 0, 0), 1);
}

void KSplitTessalResShopLoadingWidget::paintEvent(QPaintEvent *event)
{
    QPainter(this).fillRect(event->rect(), KAppSkin::instance()->colors().surface);
}
