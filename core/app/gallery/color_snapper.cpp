/*
 * Takes a still picture of all screens, covers them with a window that shows it, and reads the
 * chosen colour from the picture, not from the live screen. exec() runs the same event loop twice,
 * first to wait and then for the user's input. The mouse and key handlers end it through finish(),
 * which leaves the result in m_color; an invalid colour there means that nothing was chosen.
 * Positions are kept in window coordinates and multiplied by the picture's pixel ratio when a
 * pixel is read.
 */
#include "core/app/gallery/color_snapper.h"

#include "core/app/dialog/message_box.h"
#include "core/app/style/draw_help.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QScreen>
#include <QTimer>

namespace {

constexpr int LensPixels = 11; ///< odd: one lies in the middle

/// What is on all screens, in one picture. Where programs may not look at the screen, their own windows are all there is.
QImage pictureOfScreens(const QRect &area)
{
    const double ratio = qApp->devicePixelRatio();
    // Sized in device pixels: an area of 1920 by 1080 at ratio 1.5 gives 2880 by 1620. With the
    // ratio set on the picture, the painter below still works in window coordinates.
    QImage picture(area.size() * ratio, QImage::Format_RGB32);
    picture.setDevicePixelRatio(ratio);
    // Corners of the area that no screen covers stay grey.
    picture.fill(Qt::gray);
    QPainter painter(&picture);
    for (QScreen *screen : QGuiApplication::screens()) {
        const QPixmap shot = screen->grabWindow(0);
        if (!shot.isNull()) {
            // The area can start below zero: with a second screen at x = -1920 it starts there
            // too, and that screen lands at 0 in the picture.
            painter.drawPixmap(QRect(screen->geometry().topLeft() - area.topLeft(), screen->geometry().size()), shot);
            continue;
        }
        for (QWidget *window : QApplication::topLevelWidgets()) {
            if (window->isVisible() && window->screen() == screen)
                window->render(&painter, window->pos() - area.topLeft());
        }
    }
    return picture;
}

}

KxColorSnapperWidget::KxColorSnapperWidget(QWidget *parent)
    : QWidget(parent, Qt::Window | Qt::FramelessWindowHint | Qt::BypassWindowManagerHint | Qt::WindowStaysOnTopHint)
{
    setCursor(Qt::CrossCursor);
    setMouseTracking(true);
    setWindowModality(Qt::ApplicationModal);
}

KxColorSnapperWidget::~KxColorSnapperWidget() = default;

bool KxColorSnapperWidget::exec()
{
    m_color = QColor();
    const QVariant prepared = takeTestAnswer(QStringLiteral("ColorSnapper"));
    // A prepared answer, or a run without a user, opens no window. Without an answer the colour is
    // invalid and the result is false.
    if (prepared.isValid() || isUnattended()) {
        m_color = prepared.value<QColor>();
        return m_color.isValid();
    }
    // The menu that this was chosen from must be off the screen.
    constexpr int UntilRepainted = 150;
    QTimer::singleShot(UntilRepainted, &m_loop, &QEventLoop::quit);
    m_loop.exec();
    const QRect area = QGuiApplication::primaryScreen()->virtualGeometry();
    m_screen = pictureOfScreens(area);
    // No mouse move has arrived yet, so the lens needs a starting place.
    m_pointer = QCursor::pos() - area.topLeft();
    setGeometry(area);
    show();
    activateWindow();
    // With both grabbed, clicks and keys come to this window; they must be released again once the
    // loop ends.
    grabMouse(Qt::CrossCursor);
    grabKeyboard();
    m_loop.exec();
    releaseKeyboard();
    releaseMouse();
    hide();
    // Gives the memory back, as the picture covers all screens.
    m_screen = QImage();
    return m_color.isValid();
}

void KxColorSnapperWidget::finish(const QColor &color)
{
    m_color = color;
    m_loop.quit();
}

// At ratio 1.5 the position (100, 100) reads pixel (150, 150). A position outside the picture
// gives an invalid colour, which exec() reports as given up.
QColor KxColorSnapperWidget::colorAt(const QPoint &position) const
{
    const QPoint pixel = (QPointF(position) * m_screen.devicePixelRatio()).toPoint();
    return m_screen.rect().contains(pixel) ? m_screen.pixelColor(pixel) : QColor();
}

// At a scale of 1 the lens is 88 wide and 110 high, label included, and stands 16 to the lower
// right of the pointer. Each direction flips by itself: in a window 1920 wide, a pointer at x =
// 1830 would put the right edge at 1933, so the lens moves to the left of the pointer.
QRect KxColorSnapperWidget::lensRect() const
{
    const int side = px(8) * LensPixels;
    QRect lens(m_pointer + QPoint(px(16), px(16)), QSize(side, side + px(22)));
    if (lens.right() > width())
        lens.moveRight(m_pointer.x() - px(16));
    if (lens.bottom() > height())
        lens.moveBottom(m_pointer.y() - px(16));
    return lens;
}

void KxColorSnapperWidget::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.drawImage(0, 0, m_screen);
    const QRect lens = lensRect();
    const int cell = px(8);
    // The lens counts in pixels of the picture, so one cell is one device pixel at any ratio.
    const QPoint middle = (QPointF(m_pointer) * m_screen.devicePixelRatio()).toPoint();
    for (int y = 0; y < LensPixels; ++y) {
        for (int x = 0; x < LensPixels; ++x) {
            // Offsets run from -5 to 5, which puts the pixel under the pointer in the middle cell.
            const QPoint pixel = middle + QPoint(x - LensPixels / 2, y - LensPixels / 2);
            const QColor color = m_screen.rect().contains(pixel) ? m_screen.pixelColor(pixel) : QColor(Qt::black);
            painter.fillRect(lens.x() + x * cell, lens.y() + y * cell, cell, cell, color);
        }
    }
    const QRect center(lens.x() + LensPixels / 2 * cell, lens.y() + LensPixels / 2 * cell, cell, cell);
    // A dark and a light frame together stay visible on any colour.
    KDrawHelper::drawBorder(&painter, center.adjusted(-1, -1, 1, 1), Qt::black);
    KDrawHelper::drawBorder(&painter, center, Qt::white);

    const KSkinColors &c = KAppSkin::instance()->colors();
    const QRect label(lens.x(), lens.y() + LensPixels * cell, lens.width(), px(22));
    const QColor color = colorAt(m_pointer);
    painter.fillRect(label, c.surface);
    painter.fillRect(label.adjusted(px(4), px(4), px(18) - label.width(), -px(4)), color);
    painter.setPen(c.text);
    painter.drawText(label.adjusted(px(24), 0, 0, 0), Qt::AlignVCenter | Qt::AlignLeft, color.name().toUpper());
    KDrawHelper::drawBorder(&painter, lens, c.line);
}

void KxColorSnapperWidget::mouseMoveEvent(QMouseEvent *event)
{
    // Taken before the pointer moves: the old place of the lens must be repainted along with the
    // new one.
    const QRect before = lensRect();
    m_pointer = event->pos();
    update(before.united(lensRect()).adjusted(-2, -2, 2, 2));
}

void KxColorSnapperWidget::mousePressEvent(QMouseEvent *)
{
    m_pressed = true;
}

// Releasing a button other than the left one gives up.
void KxColorSnapperWidget::mouseReleaseEvent(QMouseEvent *event)
{
    // The release of the click that opened this is none.
    if (std::exchange(m_pressed, false))
        finish(event->button() == Qt::LeftButton ? colorAt(event->pos()) : QColor());
}

void KxColorSnapperWidget::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape)
        finish(QColor());
    else if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        finish(colorAt(m_pointer));
}
