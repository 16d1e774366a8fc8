/*
 * Gives the speaker a window of his own: it reads the slide, the next one and the notes from the
 * show's active view and sends keys, wheel turns and buttons back to that view. Notices from the
 * show and resizes merely start a short timer, and refresh() does the painting when it fires; a
 * second timer drives the clock. m_show links it all: view() goes through it, and once
 * destroyNotify() has cleared it, commands and refreshes do nothing. showForSpeaker() has to come
 * before findDisplay() can act, since it decides whether the window has a display of its own.
 */
#include "vyn/shell/show/presenter_window.h"

#include "core/app/application/application.h"
#include "core/app/view/keys.h"
#include "core/layer/view.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/ui/views/wheel_steps.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QGridLayout>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QScreen>
#include <QTextEdit>
#include <QTime>
#include <QWindow>

using zbase::tv_stdptr;

/// A slide as large as there is room.
class KxVynPresenterWindow::Picture : public QWidget {
public:
    // The picture gives no size hint, so the stretch factors of the grid decide the size and a new
    // image cannot cause another resize.
    explicit Picture(QWidget *parent)
        : QWidget(parent)
    {
        setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    }
    void setPicture(const QImage &image)
    {
        m_image = image;
        update();
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), Qt::black);
        // From device pixels to widget units: 1600 pixels at a ratio of 2 take 800 units, which
        // leaves a black margin of 100 on both sides of a widget 1000 wide.
        const QSizeF size = QSizeF(m_image.size()) / m_image.devicePixelRatioF();
        if (!m_image.isNull())
            painter.drawImage(QPointF((width() - size.width()) / 2, (height() - size.height()) / 2), m_image);
    }

private:
    QImage m_image;
};

KxVynPresenterWindow::KxVynPresenterWindow(IKSlideShowWindow *show)
    : QWidget(nullptr, Qt::Window)
    , KxWindowCoreNotify(show, this)
    , m_show(show)
    , m_current(new Picture(this))
    , m_next(new Picture(this))
    , m_notes(new QTextEdit(this))
    , m_time(new QLabel(this))
    , m_elapsed(new QLabel(this))
    , m_number(new QLabel(this))
{
    setWindowTitle(tr("Presenter View"));
    setWindowIcon(KApplication::loadIcon(QStringLiteral("PresenterView")));
    setStyleSheet(QStringLiteral("KxVynPresenterWindow { background: #202225; } QLabel { color: #e8e8e8; }"
                                 "QTextEdit { background: #2b2e33; color: #f2f2f2; border: none; }"));
    // Without this attribute a subclass of QWidget does not paint the background from its style
    // sheet.
    setAttribute(Qt::WA_StyledBackground);
    const int size = KVApplication::getInstance()->settings()->number(Setting::SlideShowPresenterNotesFontSize);
    QFont font = m_notes->font();
    // Settings out of range are pulled in: 4 becomes 8, and 100 becomes 72.
    font.setPointSize(qBound(8, size, 72));
    m_notes->setFont(font);
    m_notes->setReadOnly(true);
    // With the focus here, arrow keys would scroll the notes instead of reaching keyPressEvent().
    // The buttons refuse it for the same reason.
    m_notes->setFocusPolicy(Qt::NoFocus);
    font.setPointSize(20);
    for (QLabel *label : { m_time, m_elapsed, m_number })
        label->setFont(font);

    auto *grid = new QGridLayout(this);
    grid->addWidget(m_elapsed, 0, 0);
    grid->addWidget(m_time, 0, 1, Qt::AlignRight);
    grid->addWidget(m_current, 1, 0, 2, 1);
    grid->addWidget(m_next, 1, 1);
    grid->addWidget(m_notes, 2, 1);
    auto *buttons = new QHBoxLayout;
    const auto add = [&](const QString &text, uint32_t command) {
        auto *button = new QPushButton(text, this);
        button->setFocusPolicy(Qt::NoFocus);
        connect(button, &QPushButton::clicked, this, [this, command] { run(command); });
        buttons->addWidget(button);
    };
    add(tr("Previous"), ShowCommand::Previous);
    buttons->addWidget(m_number);
    add(tr("Next"), ShowCommand::Next);
    buttons->addStretch();
    add(tr("Black Screen"), ShowCommand::BlackScreen);
    add(tr("End Show"), ShowCommand::EndShow);
    grid->addLayout(buttons, 3, 0, 1, 2);
    grid->setColumnStretch(0, 5);
    grid->setColumnStretch(1, 3);
    grid->setRowStretch(1, 2);
    grid->setRowStretch(2, 3);

    m_since.start();
    connect(&m_clock, &QTimer::timeout, this, &KxVynPresenterWindow::refreshTime);
    m_clock.start(500);
    // What the audience sees comes first.
    m_refreshing.setSingleShot(true);
    // Starting a running timer begins its wait anew, so a burst of notices ends in one refresh.
    connect(&m_refreshing, &QTimer::timeout, this, &KxVynPresenterWindow::refresh);
    refreshTime();

    // The show moves first.
    constexpr int Settled = 400;
    const auto later = [this] { QTimer::singleShot(Settled, this, &KxVynPresenterWindow::findDisplay); };
    connect(qGuiApp, &QGuiApplication::screenRemoved, this, later);
    connect(qGuiApp, &QGuiApplication::screenAdded, this, later);
}

// Defined here because the header only declares SlideImgGenerator, and unique_ptr needs the whole
// type to delete it.
KxVynPresenterWindow::~KxVynPresenterWindow() = default;

void KxVynPresenterWindow::showForSpeaker()
{
    const QRect place = m_show->GetPresenterPlace();
    setGeometry(place);
    // A display of its own is filled, a place among other windows is not.
    const QScreen *screen = QGuiApplication::screenAt(place.center());
    // On a second display that starts at (1920, 0), a place at (1920, 0) counts as its own, one at
    // (1960, 40) does not. A centre outside all displays gives no screen and counts as shared.
    m_hasOwnDisplay = QGuiApplication::screens().size() > 1 && screen && screen->geometry().topLeft() == place.topLeft();
    if (m_hasOwnDisplay)
        showMaximized();
    else
        show();
    raise();
    activateWindow();
    setFocus();
}

void KxVynPresenterWindow::findDisplay()
{
    // The delayed call may arrive when the show is already over.
    if (!m_hasOwnDisplay || !m_show)
        return;
    int x = 0, y = 0;
    m_show->GetPosition(&x, &y);
    const QScreen *ofShow = QGuiApplication::screenAt({ x, y });
    QScreen *own = nullptr;
    for (QScreen *screen : QGuiApplication::screens()) {
        if (screen != ofShow)
            own = screen;
    }
    // Only the display of the show is left. m_hasOwnDisplay stays set, so the window comes back
    // when another display is added.
    if (!own) {
        hide();
        static_cast<vynoldapi::SlideShowWindow *>(m_show)->Activate();
        return;
    }
    // A hidden window keeps its old geometry, so the position alone does not tell that the speaker
    // can see it.
    if (isVisible() && own->geometry().contains(geometry().center()))
        return;
    hide();
    windowHandle()->setScreen(own);
    setGeometry(own->geometry());
    showMaximized();
    activateWindow();
}

IKVynView *KxVynPresenterWindow::view() const
{
    return m_show ? static_cast<IKVynView *>(m_show->GetActiveShowView()) : nullptr;
}

void KxVynPresenterWindow::run(uint32_t command)
{
    if (IKVynView *view = this->view())
        view->GetActionTarget()->Exec(nullptr, command, {}, nullptr);
}

// Fits the slide into the size in device pixels: 400 x 300 at a ratio of 2 gives room for 800 x
// 600, a 16:9 slide becomes 800 x 450 and is drawn as 400 x 225. No slide or no room gives a null
// image, which is shown as black.
QImage KxVynPresenterWindow::pictureOf(ISlide *slide, const QSize &size)
{
    if (!slide || size.isEmpty())
        return {};
    // Made for the first slide and kept for later ones, until the show is destroyed.
    if (!m_generator)
        m_generator = std::make_unique<SlideImgGenerator>(slide->getPresentation()->documentLayer());
    const QSizeF room = QSizeF(size) * devicePixelRatioF();
    const QSize pixels = getSlideSizeF(slide->getPresentation()).scaled(room, Qt::KeepAspectRatio).toSize();
    QImage image = pixels.isEmpty() ? QImage() : paintSlide(m_generator.get(), slide, pixels);
    image.setDevicePixelRatio(devicePixelRatioF());
    return image;
}

void KxVynPresenterWindow::refresh()
{
    IKVynView *view = this->view();
    if (!view)
        return;
    tv_stdptr<IUnknown> shown;
    tv_stdptr<ISlide> next;
    view->GetShownSlide(shown.put());
    const auto slide = zbase::queryInterface<ISlide>(shown.get());
    QImage picture;
    if (const auto progress = zbase::queryInterface<IKShowProgress>(view)) {
        progress->GetNextSlide(next.put());
        picture = progress->GetPicture();
    }
    if (!picture.isNull()) {
        const double ratio = devicePixelRatioF();
        // Scaled to device pixels to stay sharp: for 480 x 400 units at a ratio of 2, a picture of
        // 1920 x 1080 becomes 960 x 540.
        picture = picture.scaled(m_current->size() * ratio, Qt::KeepAspectRatio, Qt::SmoothTransformation);
        picture.setDevicePixelRatio(ratio);
    }
    m_current->setPicture(picture);
    m_next->setPicture(pictureOf(next.get(), m_next->size()));
    // The pictures are already set here; without a slide the number and the notes keep their last
    // text.
    if (!slide)
        return;
    int index = -1, count = 0;
    slide->getPresentation()->slides()->indexOf(slide.get(), &index);
    slide->getPresentation()->slides()->getCount(&count);
    m_number->setText(tr("Slide %1 of %2").arg(index + 1).arg(count));
    INotesPage *notes = slide->getNotesPage();
    VynIndividualShape *text = notes ? GetPlaceholderShape(notes, PlaceholderBody) : nullptr;
    m_notes->setPlainText(text ? shapeText(text) : QString());
}

void KxVynPresenterWindow::refreshTime()
{
    m_time->setText(QLocale().toString(QTime::currentTime(), QLocale::ShortFormat));
    // The remainder keeps the value within int and within one day: 3725000 ms shows as 1:02:05,
    // and 25 hours as 1:00:00.
    const QTime passed = QTime(0, 0).addMSecs(int(m_since.elapsed() % (24 * 3600 * 1000)));
    m_elapsed->setText(passed.toString(QStringLiteral("H:mm:ss")));
}

void KxVynPresenterWindow::keyPressEvent(QKeyEvent *event)
{
    if (IKVynView *view = this->view())
        view->GetViewEvent()->OnKeyboard(
            KeyDown, virtualKey(event->key()), shiftState(Qt::NoButton, event->modifiers()));
}

void KxVynPresenterWindow::wheelEvent(QWheelEvent *event)
{
    turnSlides(event, &m_wheel, view() ? view()->GetViewEvent() : nullptr);
}

void KxVynPresenterWindow::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    m_refreshing.start(50);
}

void KxVynPresenterWindow::closeEvent(QCloseEvent *event)
{
    // The end of the show takes this window away, too.
    event->ignore();
    run(ShowCommand::EndShow);
}

bool KxVynPresenterWindow::windowCoreNotify(IKWindow *, zavNotify *notify)
{
    if (notify->code == NotifyShowSlide || notify->code == NotifyShowAnimation)
        m_refreshing.start(50);
    return true;
}

bool KxVynPresenterWindow::destroyNotify(zavNotify *notify)
{
    if (notify->sender != m_show)
        return true;
    // Cleared first, so that view() gives nothing from now on. The generator goes at once because
    // it was built on the document's layer, while this object lives on until the event loop runs;
    // deleting it right here would pull it away from under the running notification.
    m_show = nullptr;
    m_refreshing.stop();
    m_generator.reset();
    hide();
    deleteLater();
    return true;
}
