/*
 * Cuts a window to the pixels it paints: a filter renders the window into a transparent image and
 * makes its alpha the mask.
 */
#include "core/app/popup/see_through.h"

#include <QBitmap>
#include <QEvent>
#include <QImage>
#include <QWidget>

namespace {

class Cutter : public QObject {
public:
    explicit Cutter(QWidget *window)
        : QObject(window)
        , m_window(window)
    {
        window->installEventFilter(this);
    }
    bool eventFilter(QObject *, QEvent *event) override
    {
        if ((event->type() == QEvent::Show || event->type() == QEvent::Resize) && m_window->isVisible()) {
            QImage shown(m_window->size(), QImage::Format_ARGB32_Premultiplied);
            shown.fill(Qt::transparent);
            // DrawWindowBackground is left out: with it the background could fill the image and
            // leave nothing to cut away.
            m_window->render(&shown, {}, {}, QWidget::DrawChildren);
            m_window->setMask(QBitmap::fromImage(shown.createAlphaMask(Qt::ThresholdDither)));
        }
        return false;
    }

private:
    QWidget *m_window;
};

}

void seeThrough(QWidget *window)
{
    window->setAttribute(Qt::WA_TranslucentBackground);
    new Cutter(window);
}
