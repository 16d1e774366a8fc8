/*
 * Paints the start picture from the colours of the current skin: a bar on top, the icon, the
 * product's name below it and a frame around all. The frame comes last, so that it also runs over
 * the bar.
 */
#include "core/app/application/splash.h"

#include "core/app/application/application.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/runtime/product.h"

#include <QFontInfo>
#include <QPainter>

QPixmap KxSplashScreenDataProvider_2019::picture() const
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    QPixmap pixmap(KQIVStyle::dpiScaledSize({ 420, 220 }));
    pixmap.fill(c.surface);
    QPainter painter(&pixmap);
    const int bar = int(KQIVStyle::dpiScaled(6));
    painter.fillRect(QRect(0, 0, pixmap.width(), bar), c.accent);
    const int size = int(KQIVStyle::dpiScaled(64));
    // Before scaling, the icon stands at x = (420 - 64) / 2 = 178 and y = 220 / 4 = 55, and the
    // name begins below it at 55 + 64 = 119.
    KApplication::loadIcon(QStringLiteral("vynmain")).paint(&painter, QRect((pixmap.width() - size) / 2, pixmap.height() / 4, size, size));
    QFont font = QApplication::font();
    font.setPointSizeF(QFontInfo(font).pointSizeF() * 1.8); // its own size may be in pixels
    painter.setFont(font);
    painter.setPen(c.text);
    painter.drawText(pixmap.rect().adjusted(0, pixmap.height() / 4 + size, 0, 0), Qt::AlignHCenter | Qt::AlignTop, zrt::product::name());
    painter.setPen(c.line);
    // An outline drawn with a thin pen reaches one pixel beyond its rectangle, to the right and
    // below.
    painter.drawRect(pixmap.rect().adjusted(0, 0, -1, -1));
    return pixmap;
}
