/*
 * Lays a small row of command buttons over the thumbnail under the pointer, and a paste button
 * beside slides that were just pasted. An event filter on the view drives the row: mouse moves
 * find the slide and fit the buttons to it, a timer shows them once the pointer rests, and paints
 * of the view make them follow or hide. Presses on a button select the slide first, and a drag or
 * right click is handed on to the view. The paste button lives only as long as its paste is the
 * newest step of the undo history, which is checked by serial number.
 */
#include "vyn/ui/views/slide_smart_widget.h"

#include "core/app/application/application.h"
#include "core/app/command/commands.h"
#include "core/app/popup/popup.h"
#include "core/app/popup/quick_help.h"
#include "core/app/popup/show_menu.h"
#include "core/app/ribbon/menu.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/base/notify_records.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/ui/views/view_news.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/pane.h"

#include <QAbstractButton>
#include <QApplication>
#include <QClipboard>
#include <QHBoxLayout>
#include <QMouseEvent>
#include <QPainter>
#include <QToolTip>

#include <utility>

using zbase::tv_stdptr;

// Null when the view has lost its core view, or when the presentation is of another type, so
// callers have to check.
static KVPresentation *presentationOf(const KxVynView *view)
{
    return dynamic_cast<KVPresentation *>(view->coreView() ? view->coreView()->GetPresentation() : nullptr);
}

// The core view must exist already, as the base class is given its presentation.
KxVynSlideSmartWidget::KxVynSlideSmartWidget(KxVynView *view)
    : QWidget(view)
    , KxDocumentCoreNotify(view->coreView()->GetPresentation(), this)
    , m_view(view)
{
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(px(2), px(2), px(2), px(2));
    row->setSpacing(0);
    setMouseTracking(true);
    hide();
    constexpr int Rest = 300; // milliseconds
    m_rest.setInterval(Rest);
    m_rest.setSingleShot(true);
    connect(&m_rest, &QTimer::timeout, this, [this] {
        show();
        raise();
    });
    view->installEventFilter(this);
    // A new copy replaces what the paste button could paste anew, so the button goes.
    connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, this, &KxVynSlideSmartWidget::_clearPastRange);
}

// ---- Buttons of the slide under the pointer ----

/// When they are first wanted: the ribbon stands by then. Again in another main window, as the first one may close.
void KxVynSlideSmartWidget::buildButtons()
{
    const KxMainWindow *window = KxApplication::findRelativeMainWindowX(m_view);
    auto *list = window && window->commands()
        ? qobject_cast<KAbstractListCommand *>(window->commands()->findCommand(QStringLiteral("SlideSmartWidget")))
        : nullptr;
    // While the list is missing or empty this doesn't return, so the next hover tries again.
    if (m_offers == list && !m_buttons.isEmpty())
        return;
    m_offers = list;
    // The member is emptied before the old buttons are deleted, so it never holds dead pointers.
    qDeleteAll(std::exchange(m_buttons, {}));
    for (int i = 0; list && i < list->count(); ++i) {
        auto *button = new KQuickHelpShadowButton(this);
        button->setDefaultCommand(list->subCommand(i));
        // Small enough to leave the middle of the slide free, where people click to choose it.
        button->setExplicitIconMode({ px(16), px(16) });
        button->innerButton()->setFixedSize(px(24), px(22));
        button->innerButton()->setFocusPolicy(Qt::NoFocus);
        button->innerButton()->installEventFilter(this);
        layout()->addWidget(button);
        m_buttons.append(button);
    }
    if (!m_buttons.isEmpty())
        Q_EMIT ViewNews::get().newSlideSmartWidget(this, m_view);
}

// Drops buttons from the end until the row is narrow enough: with five that all make sense and
// room for three, it tries 5, 4 and then 3. An add-on's widget in the layout takes part of the
// room as well. After false the buttons are left as the last try set them, so the caller must hide
// the row.
bool KxVynSlideSmartWidget::fitButtons(int room)
{
    constexpr int Always = 2; // the others come from add-ons
    // Brings the commands up to date first, because isVisible() is asked below.
    for (const KQuickHelpShadowButton *button : qAsConst(m_buttons))
        button->command()->instantUpdate();
    for (int most = m_buttons.size(); most > 0; --most) {
        for (int i = 0; i < m_buttons.size(); ++i) {
            const KCommand *command = m_buttons[i]->command();
            // A theme is for all slides, and offered once.
            const bool isTheme = command->commandName() == QLatin1String("ChangeThemeOnline");
            // The first two ignore whether their command is visible and give way only to lack of
            // room. The theme is offered at index 0 alone, the first slide.
            m_buttons[i]->setVisible(i < most && (i < Always || (command->isVisible() && !(isTheme && m_hovered))));
        }
        // Without this the size hint could still be that of the buttons shown in the round before.
        layout()->activate();
        if (sizeHint().width() <= room)
            return true;
    }
    return false;
}

void KxVynSlideSmartWidget::setExtraButton(qlonglong widget)
{
    // Zero only removes the present widget. If the add-on has deleted it already, the QPointer is
    // null and nothing happens here.
    delete m_extra;
    m_extra = reinterpret_cast<QWidget *>(widget);
    if (m_extra)
        layout()->addWidget(m_extra);
}

qlonglong KxVynSlideSmartWidget::extraButton() const
{
    return reinterpret_cast<qlonglong>(m_extra.data());
}

bool KxVynSlideSmartWidget::isPopupOpen() const
{
    return std::any_of(m_buttons.begin(), m_buttons.end(), [](const KQuickHelpShadowButton *button) { return button->popupedWidgetVisible(); });
}

QRect KxVynSlideSmartWidget::thumbnailRect(int index) const
{
    const auto info = zbase::queryInterface<IKPaneInfo>(m_view->coreView());
    IPaneService *agent = info ? info->GetPaneAgent() : nullptr;
    tv_stdptr<ICoordService> coord;
    tv_stdptr<IRenderInfo> places;
    QRectF twips;
    if (index < 0 || !agent || FAILED(agent->QueryService(iidOf<ICoordService>(), coord.putVoid()))
        || FAILED(agent->QueryService(iidOf<IRenderInfo>(), places.putVoid())) || FAILED(places->GetItemRect(index, &twips)))
        return {};
    QPointF corners[] = { twips.topLeft(), twips.bottomRight() };
    coord->TwipsToDeviceF(corners, 2);
    // The whole thumbnail is returned even if only a part of it is in view. Callers that need the
    // visible part must cut it themselves.
    const QRect place = QRectF(corners[0], corners[1]).toRect();
    return place.intersects(m_view->rect()) ? place : QRect();
}

// Runs for each mouse move over the view. While a popup is open nothing changes, since its
// commands are for the slide that was hovered when it opened.
void KxVynSlideSmartWidget::hover(const QPoint &point)
{
    if (isPopupOpen())
        return;
    POINT twips { point.x(), point.y() };
    PaneHit hit;
    auto *control = dynamic_cast<VynAbstractDocumentControl *>(m_view->coreView()->GetDocumentControl());
    const KVPresentation *presentation = presentationOf(m_view);
    const bool isShown = presentation && presentation->showWindows() && presentation->showWindows()->GetCount();
    // The order matters: DPtoLP() turns the point from pixels into twips in place, and only then
    // can findPaneHit() use it.
    const bool isOnSlide = control && control->canEdit() && !isShown && QApplication::mouseButtons() == Qt::NoButton && !QApplication::activeModalWidget()
        && SUCCEEDED(m_view->coreView()->GetViewportService()->DPtoLP(&twips, 1)) && control->findPaneHit(QPointF(twips.x, twips.y), &hit)
        && hit.part == PaneHit::OnSlide;
    // Each move starts the wait of 300 milliseconds again, so the row comes up only when the
    // pointer stands still.
    m_rest.stop();
    // Hits count slides from one, m_hovered from zero: target 3 becomes 2, and -1 stands for no
    // slide.
    const int before = std::exchange(m_hovered, isOnSlide ? hit.target - 1 : -1);
    if (m_hovered != before)
        hide();
    const QRect place = thumbnailRect(m_hovered);
    if (!place.isNull())
        buildButtons();
    // People choose a slide by a click near its middle: a button there would add one.
    const int besideMiddle = place.width() / 2 - px(13);
    // At a scale of 1, a thumbnail 200 wide leaves 100 - 13 - 4 = 83 for the row. As cornerOf()
    // keeps 4 free at the right, the row begins at 113 at the earliest, 13 beside the middle.
    if (place.isNull() || !fitButtons(besideMiddle - px(4))) {
        hide();
        return;
    }
    adjustSize();
    // Who clicks a small slide wants to see it, and not what the buttons offer.
    constexpr int LeastPart = 4;
    const QRect seen = place & m_view->rect();
    // The row may cover a quarter of what is seen at most. One of 76 by 26 needs 7904 pixels: a
    // thumbnail of 200 by 112 has 22400, but if only 30 of its height are in view, 6000 are too
    // few.
    if (width() * height() * LeastPart > seen.width() * seen.height()) {
        hide();
        return;
    }
    move(cornerOf(place));
    if (!isVisible())
        m_rest.start();
}

QPoint KxVynSlideSmartWidget::cornerOf(const QRect &thumbnail) const
{
    return thumbnail.bottomRight() - QPoint(width() + px(4), height() + px(4));
}

/// Keys scroll the thumbnails away below the pointer.
void KxVynSlideSmartWidget::followThumbnails()
{
    // A thumbnail out of view gives a null rectangle, whose bottom right is (-1, -1). The corner
    // is then negative, differs from where the row lies, and the row is hidden.
    if (isVisible() && !isPopupOpen() && pos() != cornerOf(thumbnailRect(m_hovered)))
        hide();
    updatePastePosition();
}

// Makes the hovered slide the selection. The event filter calls this on the press, before the
// button sees it, so the slide is selected by the time a click runs the command.
void KxVynSlideSmartWidget::selectHovered()
{
    auto *window = dynamic_cast<KVDocumentWindow *>(m_view->coreView()->GetWindow());
    const KVPresentation *presentation = presentationOf(m_view);
    ISlide *slide = presentation && presentation->coreDocument() && m_hovered >= 0 ? presentation->coreDocument()->slides()->item(m_hovered) : nullptr;
    if (slide && window && window->selection())
        window->selection()->SelectSlide(slide, 0);
}

bool KxVynSlideSmartWidget::eventFilter(QObject *watched, QEvent *event)
{
    // A drag goes on over a view whose presentation has just been closed.
    if (!m_view->coreView())
        return false;
    // What the buttons offer is for the slide that they lie on.
    if (watched != m_view)
        return dragSlide(qobject_cast<QAbstractButton *>(watched), event);
    switch (event->type()) {
    case QEvent::MouseMove: hover(static_cast<QMouseEvent *>(event)->pos()); break;
    case QEvent::Leave:
    case QEvent::MouseButtonPress:
    case QEvent::Wheel:
    case QEvent::Hide:
        m_rest.stop();
        // A drag from a button sends the view a press, which comes through here as well. The row
        // must not vanish under the held button then.
        if (!isPopupOpen() && !m_isDragging)
            hide();
        break;
    case QEvent::Paint:
        // Whatever scrolls the thumbnails paints them.
        if (m_paste || isVisible())
            QMetaObject::invokeMethod(this, &KxVynSlideSmartWidget::followThumbnails, Qt::QueuedConnection);
        break;
    default: break;
    }
    return false;
}

/// Only a click is the button's: who drags from there means the slide, and so does who wants its menu.
bool KxVynSlideSmartWidget::dragSlide(QAbstractButton *button, QEvent *event)
{
    const auto *mouse = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseMove || event->type() == QEvent::MouseButtonRelease
        ? static_cast<QMouseEvent *>(event)
        : nullptr;
    // Hands the view a copy in its own coordinates, and returns true so that the button doesn't
    // get the event. Qt's rules for the two button arguments are kept: a move has no button of its
    // own but a held one, a release has its button but none held. It reads the mouse event, so it
    // must not be called before the null check below.
    const auto pass = [&](QEvent::Type type, const QPoint &global) {
        const Qt::MouseButton held = mouse->button() == Qt::RightButton ? Qt::RightButton : Qt::LeftButton;
        QMouseEvent copy(type, m_view->mapFromGlobal(global), global, type == QEvent::MouseMove ? Qt::NoButton : held,
            type == QEvent::MouseButtonRelease ? Qt::NoButton : held, mouse->modifiers());
        QCoreApplication::sendEvent(m_view, &copy);
        return true;
    };
    if (!mouse)
        return false;
    if (mouse->button() == Qt::RightButton)
        return pass(mouse->type(), mouse->globalPos());
    if (mouse->type() == QEvent::MouseButtonPress) {
        selectHovered();
        // Kept in screen coordinates, because the button and the view each have their own. The
        // press itself still goes to the button, so a mere click works as usual.
        m_press = mouse->globalPos();
        m_isDragging = false;
    } else if (m_isDragging && mouse->type() == QEvent::MouseButtonRelease) {
        m_isDragging = false;
        return pass(mouse->type(), mouse->globalPos());
    } else if (mouse->buttons() & Qt::LeftButton && (m_isDragging || (mouse->globalPos() - m_press).manhattanLength() >= QApplication::startDragDistance())) {
        // The first move that is far enough starts the drag; with a distance of 10, (6, 5) does
        // and (5, 4) doesn't. The flag is set before the press is sent, as eventFilter() relies on
        // it. The button is released without a click, and the view gets the press where it really
        // happened, then the move.
        if (!std::exchange(m_isDragging, true)) {
            if (button)
                button->setDown(false);
            pass(QEvent::MouseButtonPress, m_press);
        }
        return pass(QEvent::MouseMove, mouse->globalPos());
    }
    return false;
}

/// Whatever the slide looks like, the buttons are seen.
void KxVynSlideSmartWidget::paintEvent(QPaintEvent *)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    QPainter painter(this);
    // Half a pixel inwards, a line one pixel wide falls on whole pixels instead of being smeared
    // over two.
    KDrawHelper::drawBackGroundPlus(&painter, QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), c.surface, c.line, KQIVStyle::dpiScaled(4));
}

void KxVynSlideSmartWidget::wheelEvent(QWheelEvent *event)
{
    // On its way to the view the event passes eventFilter(), which hides the row.
    QCoreApplication::sendEvent(m_view, event);
}

// ---- After slides were pasted ----

bool KxVynSlideSmartWidget::docCoreNotify(IKDocument *, zavNotify *notify)
{
    // Only this code promises that the record is a ZavPasteNotify, so the cast below must stay
    // behind the check.
    if (notify->code != NotifyAfterPaste || !m_view->isVisible())
        return true;
    const auto *paste = static_cast<ZavPasteNotify *>(notify);
    if (paste->wereDragged)
        tellHowToKeepDesign();
    else
        showPasteButton(paste->sourceFormat);
    return true;
}

void KxVynSlideSmartWidget::tellHowToKeepDesign()
{
    constexpr int DragEnds = 300, Shown = 5000; // milliseconds; what the display says at the end of a drag hides tips
    // With this object as context, the call is dropped if the widget is deleted before the time is
    // up.
    QTimer::singleShot(DragEnds, this, [this] {
        QToolTip::showText(QCursor::pos(), tr("Dragged slides take the design of this presentation. Copy and paste them to keep their own"), m_view, {}, Shown);
    });
}

void KxVynSlideSmartWidget::showPasteButton(bool inSourceFormat)
{
    // The button of an earlier paste goes even when no new one can be made below.
    _clearPastRange();
    KVPresentation *presentation = presentationOf(m_view);
    auto *window = dynamic_cast<KVDocumentWindow *>(m_view->coreView()->GetWindow());
    tv_stdptr<ISlide> shown;
    if (window && window->selection())
        window->selection()->GetDisplayedSlide(shown.put());
    if (!presentation || !shown)
        return;
    // The displayed slide stands for the pasted ones, and the button is placed at its thumbnail.
    shown->getIndex(&m_pasted);
    // Must be read before updatePastePosition(), which removes the button as soon as the newest
    // serial differs from this one.
    m_pasteStep = presentation->undo().newestSerial();
    m_paste = new KQuickHelpButton(m_view);
    m_paste->setIcon(KApplication::loadIcon(QStringLiteral("Paste")));
    m_paste->setToolTip(tr("Paste Options"));
    m_paste->setFocusPolicy(Qt::NoFocus);
    m_paste->resize(px(26), px(26));
    connect(m_paste, &QAbstractButton::clicked, this, &KxVynSlideSmartWidget::changePaste);
    updatePastePosition();

    // Who sees it for the first time is told what the button is for.
    IKSettings *settings = KVApplication::getInstance()->settings();
    // The hint is used up only if the button can be seen. When its thumbnail is out of view, the
    // longer text waits for a later paste.
    const bool isFirst = !m_paste->isHidden() && !settings->number(Setting::PasteSlideFlag);
    if (isFirst)
        settings->SetValue(Setting::PasteSlideFlag, 1);
    const QString text = inSourceFormat ? (isFirst ? tr("Pasted with its own design. Click the button for that of this presentation") : tr("Pasted with its own design"))
                                        : (isFirst ? tr("Pasted with the design of this presentation. Click the button for its own") : tr("Pasted with the design of this presentation"));
    constexpr int Shown = 2000;
    QToolTip::showText(m_view->mapToGlobal(m_paste->geometry().topRight()), text, m_view, {}, Shown);
}

// Called after the view has painted, so the button follows scrolling and disappears after an edit:
// if the paste was step 12 and typing makes step 13, the numbers differ and it is cleared.
void KxVynSlideSmartWidget::updatePastePosition()
{
    if (!m_paste)
        return;
    const KVPresentation *presentation = presentationOf(m_view);
    // The paste can only be changed while it is the last thing that was done.
    if (!presentation || const_cast<KVPresentation *>(presentation)->undo().newestSerial() != m_pasteStep)
        return _clearPastRange();
    const QRect place = thumbnailRect(m_pasted);
    const QPoint corner = place.bottomLeft() + QPoint(-px(15), -px(18));
    // Out of view the place has no width, so the button is only hidden, and comes back when the
    // thumbnail does.
    m_paste->setVisible(place.width() > m_paste->width() && corner.y() + px(22) <= m_view->height());
    m_paste->move(corner);
}

// Offers the other paste formats in a menu. Choosing one first undoes the present paste, so that
// the slides aren't there twice.
void KxVynSlideSmartWidget::changePaste()
{
    KxMainWindow *window = KxApplication::findRelativeMainWindowX(m_view);
    KCommand *options = window && window->commands() ? window->commands()->findCommand(QStringLiteral("ChangePaste")) : nullptr;
    KVPresentation *presentation = presentationOf(m_view);
    if (!options || !presentation)
        return;
    options->beforePopup();
    auto *menu = new KMenuWidget(options, m_view);
    connect(menu, &QMenu::triggered, this, [this, presentation] {
        // The menu runs the chosen command when this has returned: it pastes anew.
        if (presentation->undo().newestSerial() == m_pasteStep)
            presentation->Undo(1);
    });
    const QRect button = KPopupWidget::getWidgetGlobalRect(m_paste);
    showMenu(menu, button.bottomLeft(), button);
}

void KxVynSlideSmartWidget::_clearPastRange()
{
    // Not deleted at once, because this may be reached while the button is still handling its own
    // click.
    if (m_paste)
        m_paste->deleteLater();
    m_paste = nullptr;
    m_pasted = -1;
}
