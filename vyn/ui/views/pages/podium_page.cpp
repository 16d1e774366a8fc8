/*
 * Builds the speaker's desk and keeps it in step with the running show. The left half holds the
 * times, the slide, its tools and a strip of thumbnails; the right one the next slide or a list,
 * above the notes. Activating the page connects it to the show, whose notices start a short timer
 * that leads to refresh(), where the panes and captions are set; deactivating undoes this. Keys,
 * wheel and clicks on the other parts are led to m_main, the view of the show, so that slides can
 * be turned from anywhere on the page.
 */
#include "vyn/ui/views/pages/podium_page.h"

#include "core/app/application/application.h"
#include "core/app/command/commands.h"
#include "core/app/speech/speech.h"
#include "core/app/style/draw_help.h"
#include "core/app/style/icon_loader.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "core/base/notify_records.h"
#include "core/base/notify_sink.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/model/document/presentation.h"
#include "vyn/ui/show/capturer_helper.h"
#include "vyn/ui/show/recording_sign.h"
#include "vyn/ui/views/pages/podium_comment_zoom.h"
#include "vyn/ui/views/panes.h"
#include "vyn/ui/views/pages/plugin_tool_button.h"
#include "vyn/ui/views/reading_view.h"
#include "vyn/view/panes/pane.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/thumbnails/podium_panes.h"

#include <QAccessible>
#include <QApplication>
#include <QBoxLayout>
#include <QLabel>
#include <QSplitter>
#include <QTime>
#include <QToolButton>
#include <QWheelEvent>

#include <cmath>

using zbase::tv_stdptr;

namespace {

/// The menu of the show itself, which has sliders.
const QLatin1String Lights("Lights");
// Lengths before scaling, used through px(). The layouts and the sums in fitSlide() and
// layoutRightPane() share them, so both must change together.
constexpr int Margin = 40, HalfGap = 14, Row = 24, Tool = 40, Strip = 160, Turn = 32;

QColor themeColor(const QWidget *widget, const char *key)
{
    return KDrawHelpFunc::getColorFromTheme(widget, QStringLiteral("screendoubleplayForPodium"), QLatin1String(key));
}

}

/// Hears the show that runs on this page.
class KxVynVpPodium::ShowNotify : public KxWindowCoreNotify {
public:
    ShowNotify(IKWindow *show, KxVynVpPodium *page)
        : KxWindowCoreNotify(show, page)
        , m_page(page)
    {
    }

protected:
    // The three notices about slides only start a timer of 30 ms. Another one within that time
    // starts it anew, so a burst of them ends in a single refresh().
    bool windowCoreNotify(IKWindow *, zavNotify *notify) override
    {
        // What the audience sees comes first.
        if (notify->code == NotifyShowSlide || notify->code == NotifyShowAnimation || notify->code == NotifyShowFinished)
            m_page->m_refreshing.start(30);
        // The code tells the type of the notice, which makes the cast valid. The answer goes back
        // in its button field.
        if (notify->code == NotifyShowToolButton)
            m_page->addPluginButton(static_cast<zavShowToolButtonNotify *>(notify));
        // The add-on's button goes when the show asks to close, so it hears of the removal before
        // the page is deactivated.
        if (notify->code == NotifyShowQueryClose)
            m_page->m_plugin.reset();
        return true;
    }

private:
    KxVynVpPodium *m_page;
};

KxVynVpPodium::KxVynVpPodium(KxSubWindow *window, KxVynViewPages *pages, IKVynViewPage *core, KxViews *views)
    : KxVynViewPage(window, pages, core, views)
{
    setFocusPolicy(Qt::NoFocus);
    // A plain QWidget subclass paints the background of its style sheet only with this attribute.
    setAttribute(Qt::WA_StyledBackground);
    setStyleSheet(QStringLiteral("KxVynVpPodium { background: %1; } QLabel { color: %2; }"
                                 "QToolButton { background: %3; border: none; border-radius: 4px; }"
                                 "QToolButton:focus { border: 2px solid %2; } QToolButton:hover { background: %4; } QToolButton:pressed, QToolButton:checked { background: %5; }"
                                 "QSplitter::handle { background: transparent; }")
                      .arg(themeColor(this, "background").name(), themeColor(this, "timelabelfont").name(),
                          themeColor(this, "button").name(), themeColor(this, "button-hover").name(),
                          themeColor(this, "button-pressed").name()));
    auto *halves = new QSplitter(Qt::Horizontal, this);
    halves->setHandleWidth(px(13));
    halves->addWidget(makeLeft());
    halves->addWidget(makeRight());
    halves->setChildrenCollapsible(false);
    halves->setSizes({ px(1140), px(780) });
    // 19 to 13 is the ratio of 1140 to 780, so a wider window keeps the halves in proportion.
    halves->setStretchFactor(0, 19);
    halves->setStretchFactor(1, 13);
    // A new width for the next slide asks for a new height too.
    connect(halves, &QSplitter::splitterMoved, this, &KxVynVpPodium::layoutRightPane);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(halves);
    // makeLeft() and makeRight() have created these views, so they must have run before.
    views->addView(m_main);
    for (const KxVynPane *pane : { m_notes, m_strip, m_next, m_list })
        views->addView(pane->view());

    connect(&m_tick, &QTimer::timeout, this, &KxVynVpPodium::showTime);
    // Shorter than a second, so the display doesn't skip one when a tick comes late.
    m_tick.setInterval(300);
    // Single shot, so it fires once for each start and rests until the next notice.
    m_refreshing.setSingleShot(true);
    connect(&m_refreshing, &QTimer::timeout, this, &KxVynVpPodium::refresh);
}

KxVynVpPodium::~KxVynVpPodium() = default;

KxVynView *KxVynVpPodium::mainView() const
{
    return m_main;
}

// ---- What it is made of ----

QLabel *KxVynVpPodium::makeLabel(QWidget *parent, const char *name)
{
    auto *label = new QLabel(parent);
    label->setObjectName(QLatin1String(name));
    QFont font = label->font();
    font.setPointSize(12);
    label->setFont(font);
    // A fixed height, because the room for the slide is reckoned from px(Row) and not from the
    // label.
    label->setFixedHeight(px(Row));
    return label;
}

QToolButton *KxVynVpPodium::makeButton(QWidget *parent, const char *name, const char *icon, const QString &tip, int size)
{
    auto *button = new QToolButton(parent);
    button->setObjectName(QLatin1String(name));
    // The sizes that icons are drawn for.
    const int pixels = px(size == Tool ? 24 : 16);
    button->setIcon(KIconLoader::instance()->loadInColor(QLatin1String(icon), themeColor(this, "timelabelfont"), pixels));
    button->setIconSize({ pixels, pixels });
    button->setFixedSize(px(size), px(size));
    button->setToolTip(tip);
    button->setFocusPolicy(Qt::TabFocus); // whoever clicks goes on with the show
    // Through the filter, keys on a button reach takeKey(), and the wheel turns slides even over a
    // button.
    button->installEventFilter(this);
    return button;
}

void KxVynVpPodium::addToolButton(QBoxLayout *row, const char *menu, const char *icon, const QString &tip)
{
    // The object name is also the name of the menu that openMenu() looks for, so it can't be
    // changed on its own.
    QToolButton *button = makeButton(row->parentWidget(), menu, icon, tip, Tool);
    connect(button, &QToolButton::clicked, this, [this, button] { openMenu(button); });
    row->addWidget(button);
}

void KxVynVpPodium::openMenu(QToolButton *button)
{
    const QPoint corner = button->mapToGlobal(QPoint(0, button->height()));
    // Null when no show answers; the spotlight button then takes the way of the others, through
    // the main window.
    const auto show = progress();
    if (button->objectName() == Lights && show)
        show->OpenLightsMenu(corner.x(), corner.y());
    else if (KxMainWindow *window = subWindow()->mainWindow())
        window->popupCommandBar(button->objectName(), corner);
    // Its menu took the mouse, and nobody told it that the mouse is gone.
    button->setAttribute(Qt::WA_UnderMouse, false);
    button->update();
    // The menu had the keys; from here on they turn slides again.
    m_main->setFocus();
}

void KxVynVpPodium::addPluginButton(zavShowToolButtonNotify *wanted)
{
    // A second request gets the button that is there already, and its picture is not used.
    if (!m_plugin) {
        QToolButton *button = makeButton(m_tools->parentWidget(), "Cellphone Control", "RecordShow", tr("Cellphone Control"), Tool);
        if (!wanted->picture.isEmpty())
            button->setIcon(QIcon(wanted->picture));
        // The last item of the row is a stretch, so one place before it puts the button right
        // after the other tools.
        m_tools->insertWidget(m_tools->count() - 1, button);
        // The object owns the button from now on; resetting m_plugin removes it from the row.
        m_plugin = std::make_unique<PluginToolButton>(button, m_main);
    }
    wanted->button = m_plugin.get();
}

/// What records or enriches the show, as far as it is there.
void KxVynVpPodium::addServices(QBoxLayout *row)
{
    using Services = VYN_CAPTURER_HELPER;
    IKApplication *application = KxApplication::coreApplication();
    // run opens the pop-up at the lower left corner of the button and tells whether the button is
    // to be disabled. That can happen for the capture alone, as the other two end in false;
    // onCorePageActivated() enables it again.
    const auto add = [&](const char *name, const char *icon, const QString &tip, std::function<bool(const QPoint &)> run) {
        QToolButton *button = makeButton(row->parentWidget(), name, icon, tip, Tool);
        connect(button, &QToolButton::clicked, this, [this, button, run = std::move(run)] {
            if (run(button->mapToGlobal(QPoint(0, button->height()))))
                button->setEnabled(false);
            m_main->setFocus();
        });
        row->addWidget(button);
    };
    vynoldapi::_Presentation *presentation = forScripts(dynamic_cast<KVPresentation *>(corePage()->GetWindow()->GetPresentation()));
    // The pointers are captured by value, since the click comes long after this function has
    // returned.
    if (Services::isSupportCapture(application, presentation))
        add("playerCapture", "RecordShow", tr("Player Capture"), [=](const QPoint &point) { return Services::showCapturePopup(application, presentation, point); });
    if (Services::isSupportApower(application))
        add("screenCamera", "MovieFile", tr("Screen camera"), [=](const QPoint &point) { return Services::showApowerPopup(application, point), false; });
    if (Services::isSupportBulletScreen(application))
        add("bulletScreen", "NewComment", tr("Bullet screen"), [=](const QPoint &point) { return Services::showBulletScreenPopup(application, point), false; });
}

QWidget *KxVynVpPodium::makeLeft()
{
    auto *left = new QWidget(this);
    auto *above = new QWidget(left);
    above->setObjectName(QStringLiteral("timeWidget"));
    m_elapsed = makeLabel(above, "timeLabel");
    // The width is fixed for eight characters, so the buttons beside it don't move when 9:59:59
    // becomes 10:00:00.
    m_elapsed->setFixedWidth(m_elapsed->fontMetrics().horizontalAdvance(QStringLiteral("00:00:00")));
    m_pause = makeButton(above, "pauseTime", "Pause", tr("Pause timer"), Row);
    connect(m_pause, &QToolButton::clicked, this, &KxVynVpPodium::stopTime);
    auto *reset = makeButton(above, "restartTime", "CountDownReset", tr("Reset timer"), Row);
    connect(reset, &QToolButton::clicked, this, &KxVynVpPodium::restartTime);
    auto *end = makeButton(above, "stopPlayToolButton", "EndShow", tr("End show"), Row);
    connect(end, &QToolButton::clicked, this, [this] { runInShow(ShowCommand::EndShow); });
    m_clock = makeLabel(above, "currentTimeLabel");

    auto *times = new QHBoxLayout(above);
    times->setContentsMargins(0, 0, 0, 0);
    times->setSpacing(px(4));
    for (QWidget *widget : { static_cast<QWidget *>(m_elapsed), static_cast<QWidget *>(m_pause), static_cast<QWidget *>(reset), static_cast<QWidget *>(end) })
        times->addWidget(widget);
    times->addStretch(1);
    // Between two shows there is nothing to ask.
    times->addWidget(new RecordingSign(above, [this] { return m_notify ? progress() : nullptr; }));
    times->addSpacing(px(12));
    times->addWidget(m_clock);

    m_main = new KxVynViewPodium(left, coreView(PresenterShowView), nullptr, nullptr, QStringLiteral("PodiumMain"));
    m_main->setFocusPolicy(Qt::WheelFocus);
    m_main->setMinimumWidth(px(120));

    auto *tools = new QHBoxLayout;
    tools->setSpacing(px(8));
    auto *column = new QVBoxLayout(left);
    column->setContentsMargins(px(Margin), px(Margin), px(HalfGap), px(36));
    column->setSpacing(0);
    column->addWidget(above);
    column->addSpacing(px(12));
    column->addWidget(m_main);
    column->addSpacing(px(8));
    // The row must be in the column before buttons are added: they take their parent from
    // row->parentWidget(), which is null for a layout that belongs to nothing yet.
    column->addLayout(tools);
    addToolButton(tools, "Paint Brush Popup Menu", "BallpointPen", tr("Ink type"));
    addToolButton(tools, Lights.latin1(), "SpotLight", tr("spotlight"));
    addToolButton(tools, "More Options Popup Menu", "BlackScreen", tr("more"));
    addServices(tools);
    // This must stay the last item, as addPluginButton() inserts just before it.
    tools->addStretch(1);
    m_tools = tools;
    column->addStretch(1);

    m_strip = new KxVynPane(left, coreView(PresenterThumbnailsView), QStringLiteral("PodiumThumbnails"), ShowHorizontalBar);
    // The strip never takes the keys, and the filter gives them to the show when somebody clicks
    // here.
    m_strip->view()->setFocusPolicy(Qt::NoFocus);
    m_strip->view()->installEventFilter(this);
    column->addWidget(m_strip);
    column->addSpacing(px(10));

    m_previous = makeButton(left, "previousSlideButton", "Previous", tr("Previous"), Turn);
    connect(m_previous, &QToolButton::clicked, this, &KxVynVpPodium::goPreviousSlide);
    m_place = makeLabel(left, "bottomTextLabel");
    auto *next = makeButton(left, "nextSlideButton", "Next", tr("Next"), Turn);
    connect(next, &QToolButton::clicked, this, &KxVynVpPodium::goNextSlide);
    auto *turning = new QHBoxLayout;
    turning->setSpacing(px(24));
    turning->addStretch(1);
    for (QWidget *widget : { static_cast<QWidget *>(m_previous), static_cast<QWidget *>(m_place), static_cast<QWidget *>(next) })
        turning->addWidget(widget);
    turning->addStretch(1);
    column->addLayout(turning);
    return left;
}

QWidget *KxVynVpPodium::makeRight()
{
    m_right = new QSplitter(Qt::Vertical, this);
    m_right->setHandleWidth(px(13));
    auto *above = new QWidget(m_right);
    m_nextCaption = makeLabel(above, "Next Slide");
    m_next = new KxVynPane(above, coreView(PresenterNextSlideView), QStringLiteral("PodiumNextThumbnail"), 0);
    m_next->view()->setFocusPolicy(Qt::NoFocus);
    m_next->view()->installEventFilter(this);
    // The list takes the same place as the next slide; showList() shows one and hides the other.
    m_list = new KxVynPane(above, coreView(PresenterOutlineView), QStringLiteral("PodiumOutline"), ShowVerticalBar);
    m_list->view()->setFocusPolicy(Qt::NoFocus);
    m_list->hide();
    auto *list = makeButton(above, "slideListButton", "Bullets", tr("List of Slides"), Row);
    list->setCheckable(true);
    connect(list, &QToolButton::toggled, this, &KxVynVpPodium::showList);
    auto *caption = new QHBoxLayout;
    caption->addWidget(m_nextCaption, 1);
    caption->addWidget(list);
    auto *next = new QVBoxLayout(above);
    next->setContentsMargins(px(HalfGap), px(Margin), px(Margin), px(HalfGap));
    next->setSpacing(0);
    next->addLayout(caption);
    next->addSpacing(px(12));
    next->addWidget(m_next, 1);
    next->addWidget(m_list, 1);

    auto *below = new QWidget(m_right);
    m_notes = new KxVynPane(below, coreView(PresenterNotesView), QStringLiteral("PodiumComment"), ShowVerticalBar);
    // Tab reaches the notes, a click does not. Keys that arrive there still go to the show by way
    // of the filter.
    m_notes->view()->setFocusPolicy(Qt::TabFocus);
    m_notes->view()->installEventFilter(this);
    auto *sizes = new QHBoxLayout;
    sizes->setSpacing(px(8));
    const struct {
        const char *command, *icon;
        QString tip;
    } buttons[] = { { "PodiumCommentZoomIn", "IncreaseFontSize", tr("Increase Font") },
        { "PodiumCommentZoomOut", "DecreaseFontSize", tr("Decrease Font") } };
    for (const auto &button : buttons) {
        QToolButton *made = makeButton(below, button.command, button.icon, button.tip, Row);
        // The name points to a string literal, not into the local array, so it stays valid after
        // this function. The command is looked up at the click, in the window that the page has
        // then.
        connect(made, &QToolButton::clicked, this, [this, name = QLatin1String(button.command)] {
            const KxMainWindow *window = subWindow()->mainWindow();
            if (KCommand *command = window ? window->commands()->findCommand(name) : nullptr)
                command->trigger();
        });
        sizes->addWidget(made);
    }
    sizes->addStretch(1);
    auto *exchange = makeButton(below, "exchangeButton", "SwitchRowColumn", tr("Exchange Sides"), Row);
    connect(exchange, &QToolButton::clicked, this, &KxVynVpPodium::exchangeHalves);
    auto *only = makeButton(below, "onlyNotesButton", "NotesPage", tr("Only the Slide and Its Notes"), Row);
    only->setCheckable(true);
    connect(only, &QToolButton::toggled, this, &KxVynVpPodium::showOnlyNotes);
    sizes->addWidget(exchange);
    sizes->addWidget(only);
    auto *notes = new QVBoxLayout(below);
    notes->setContentsMargins(px(HalfGap), px(HalfGap), px(Margin), px(Margin));
    notes->addWidget(m_notes, 1);
    notes->addLayout(sizes);
    m_right->setChildrenCollapsible(false);
    // Only dragging sends this, not setSizes(), so layoutRightPane() doesn't lock itself out.
    connect(m_right, &QSplitter::splitterMoved, this, [this] { m_userMovedRight = true; });
    return m_right;
}

void KxVynVpPodium::showList(bool on)
{
    m_next->setVisible(!on);
    m_list->setVisible(on);
    // The caption depends on which of the two is shown.
    refresh();
}

void KxVynVpPodium::showOnlyNotes(bool on)
{
    m_strip->setVisible(!on);
    m_right->widget(0)->setVisible(!on);
    QLayout *notes = m_right->widget(1)->layout();
    const QMargins around = notes->contentsMargins();
    // Without the upper part the notes reach the top of the page and need its wide margin; with
    // it, the narrow gap is enough.
    notes->setContentsMargins(around.left(), px(on ? Margin : HalfGap), around.right(), around.bottom());
    // A hidden strip no longer counts in the height, so the slide may become larger.
    fitSlide();
}

void KxVynVpPodium::exchangeHalves()
{
    // The halves' splitter became the parent of m_right when it was added there, which makes the
    // cast valid.
    auto *halves = static_cast<QSplitter *>(m_right->parentWidget());
    const QList<int> sizes = halves->sizes();
    // Inserting a widget that the splitter already has moves it, so the second half becomes the
    // first, and the same call changes them back the next time.
    halves->insertWidget(0, halves->widget(1));
    // The widths go along with their halves: 1140 and 780 become 780 and 1140.
    halves->setSizes({ sizes.last(), sizes.first() });
    // The wide margins stay outside.
    for (const QWidget *part : { m_main->parentWidget(), m_right->widget(0), m_right->widget(1) }) {
        const QMargins around = part->layout()->contentsMargins();
        part->layout()->setContentsMargins(around.right(), around.top(), around.left(), around.bottom());
    }
}

// ---- Room ----

void KxVynVpPodium::layoutRightPane()
{
    // Once the user has dragged this edge, the heights are left alone.
    if (m_userMovedRight)
        return;
    const int handle = m_right->handleWidth();
    // The margins, caption and gap of the upper part, as makeRight() set them: 40 + 24 + 12 + 14 =
    // 90 before scaling.
    const int around = px(Margin) + px(Row) + px(12) + px(HalfGap);
    // For a width of 640 and a slide of 960 by 540, the picture needs 360, and with the 90 around
    // it 450.
    const int needed = around + int(std::ceil(m_next->width() * m_slide.height() / m_slide.width()));
    // Three fifths of the page is the limit, so the notes keep some room: at a height of 1000 the
    // 450 fit, at 700 they are cut to 420.
    const int above = qMin(needed, height() * 3 / 5);
    m_right->setSizes({ above, height() - handle - above });
}

void KxVynVpPodium::resizeEvent(QResizeEvent *event)
{
    KxVynViewPage::resizeEvent(event);
    fitSlide();
}

void KxVynVpPodium::showEvent(QShowEvent *event)
{
    KxVynViewPage::showEvent(event);
    fitSlide(); // nothing within had its size while it was hidden
}

// Gives the slide the greatest width at which its height still leaves room for the rest of the
// left half. The strip comes first, since its height is part of that rest: if px(Strip) is 320 and
// the page is 1000 high, it gets 200, but it is never set below 160 by the page height alone.
void KxVynVpPodium::fitSlide()
{
    // Large letters need no larger pictures: those would take the room of the slide that is shown.
    m_strip->setFixedHeight(qMin(px(Strip), qMax(Strip, height() / 5)));
    // isHidden() tells whether the strip was switched off; isVisible() would also be false while
    // the page itself isn't shown yet.
    const int strip = m_strip->isHidden() ? 0 : m_strip->height();
    // What stands above and below the slide, in the order of makeLeft(). Without scaling and with
    // a strip of 160 this makes 362; a row added there must be added here too.
    const int others = px(Margin) + px(Row) + px(12) + px(8) + px(Tool) + strip + px(10) + px(Turn) + px(36);
    // At a height of 1080 that leaves 718, which for a slide of 16 to 9 allows a width of 1276. On
    // a very low page the result could be negative, hence the lower bound.
    m_main->setMaximumWidth(qMax(px(120), int((height() - others) * m_slide.width() / m_slide.height())));
    // The clock ends where the slide does.
    QWidget *times = m_clock->parentWidget();
    // A narrow slide must not squeeze the times and buttons below the width that they ask for.
    times->setMaximumWidth(qMax(times->sizeHint().width(), m_main->maximumWidth()));
    layoutRightPane();
}

// ---- The show ----

bool KxVynVpPodium::onCorePageActivated()
{
    // Connects the page to the show in a certain order: first the listener and the input, then the
    // slide's proportions, then the activation in the base class, and at the end the timers and
    // the focus. Without a presentation or an active show window no listener is made, and the rest
    // still runs.
    auto *presentation = dynamic_cast<KVPresentation *>(corePage()->GetWindow()->GetPresentation());
    vynoldapi::SlideShowWindow *show = presentation ? presentation->showWindows()->activeWindow() : nullptr;
    if (show)
        m_notify = std::make_unique<ShowNotify>(show, this);
    // The pane hands out the show's input only while one runs.
    m_main->Set_ActionTarget(m_main->coreView()->GetActionTarget());
    m_main->Set_ViewEvent(m_main->coreView()->GetViewEvent());
    // Without a document the former proportions stay.
    if (presentation && presentation->coreDocument()) {
        m_slide = getSlideSizeF(presentation->coreDocument());
        m_main->setAspectSize(float(m_slide.width()), float(m_slide.height()));
    }
    const bool result = KxVynViewPage::onCorePageActivated();
    // The last show may have been recorded.
    if (auto *capture = findChild<QToolButton *>(QStringLiteral("playerCapture")))
        capture->setEnabled(true);
    restartTime();
    // 0 steps: the notes come up in the size that was stored last.
    zoomPodiumComment(static_cast<IKVynView *>(m_notes->view()->coreView()), 0);
    m_tick.start();
    // The first refresh waits for the event loop, so it runs after this activation is through.
    m_refreshing.start(0);
    m_main->setFocus();
    return result;
}

bool KxVynVpPodium::onCorePageDeactivated()
{
    // The listener goes first, so no further notice can start the timer that is stopped below.
    // Resetting m_plugin does nothing if the closing show has released it already.
    m_notify.reset();
    m_plugin.reset();
    m_tick.stop();
    m_refreshing.stop();
    // From here on runInShow() finds no target and does nothing.
    m_main->Set_ActionTarget(nullptr);
    m_main->Set_ViewEvent(nullptr);
    return true;
}

void KxVynVpPodium::runInShow(uint32_t command)
{
    // Between two shows there is no target, and the command is dropped.
    if (IActionTarget *target = m_main->actionTarget())
        target->Exec(nullptr, command, {}, nullptr);
}

void KxVynVpPodium::goNextSlide()
{
    runInShow(ShowCommand::Next);
}

void KxVynVpPodium::goPreviousSlide()
{
    runInShow(ShowCommand::Previous);
}

tv_stdptr<IKShowProgress> KxVynVpPodium::progress() const
{
    // Stays null unless the view offers the service, so callers test the result.
    tv_stdptr<IKShowProgress> progress;
    m_main->coreView()->QueryService(iidOf<IKShowProgress>(), progress.putVoid());
    return progress;
}

static void showSlides(const KxVynPane *pane, IKShowSlides *slides, int index)
{
    tv_stdptr<IPodiumThumbnailTool> tool;
    // A pane without this service is left as it is.
    if (FAILED(pane->view()->coreView()->QueryService(iidOf<IPodiumThumbnailTool>(), tool.putVoid())) || !tool)
        return;
    // Slides and index are both set before the pane hears of the change, so it doesn't draw the
    // new index with the old slides.
    tool->SetSlides(slides);
    tool->SetCurrentIndex(index);
    constexpr unsigned OtherSlide = 2;
    if (const auto info = zbase::queryInterface<IKPaneInfo>(pane->view()->coreView()))
        info->GetPaneAgent()->NotifySelection(OtherSlide);
}

void KxVynVpPodium::refresh()
{
    const auto show = progress();
    tv_stdptr<IKShowSlides> slides;
    tv_stdptr<ISlide> listed;
    tv_stdptr<IUnknown> shown;
    // Without a show or its slides the desk keeps what it showed last.
    if (!show || FAILED(show->GetShowSlides(slides.put())))
        return;
    // index and next count from 0. next equals count when the end of the show follows, and a
    // greater one leaves the caption empty.
    const int count = slides->GetCount(), index = show->GetIndex(), next = show->GetNextIndex();
    showSlides(m_strip, slides.get(), index);
    showSlides(m_next, slides.get(), next);
    showSlides(m_list, slides.get(), index);
    // Links and menus lead to any slide; the show goes on where it was left.
    const auto seen = SUCCEEDED(static_cast<IKVynView *>(m_main->coreView())->GetShownSlide(shown.put())) ? shown.query<ISlide>() : nullptr;
    // The show's place in the list and the slide on the screen can differ after a jump. If the
    // index leads to no slide, as it may at the end, this stays false.
    const bool isBeside = SUCCEEDED(slides->GetSlide(index, listed.put())) && seen != listed;
    // Of 10 slides, index 3 gives "Slide 4 of 10". At the end index 10 would give 11, so it is
    // held at 10. Beside the list no number would be right, so there is none.
    m_place->setText(isBeside ? QString() : tr("Slide %1 of %2").arg(qMin(index + 1, count)).arg(count));
    // The list has its own caption. Otherwise, with 10 slides, a next of 4 gives "Next Slide: 5",
    // 10 gives the end of the show, and 11 gives nothing.
    m_nextCaption->setText(!m_list->isHidden() ? tr("List of Slides") : next < count ? tr("Next Slide: %1").arg(next + 1) : next > count ? QString() : tr("End of Slide Show"));
    m_previous->setEnabled(show->CanGoBack());
    // The notes are those of the slide that the window has selected.
    auto *window = dynamic_cast<KVDocumentWindow *>(corePage()->GetWindow());
    // The slide that is seen gets selected, not the one at the index, so the notes fit after a
    // jump too.
    if (window && window->selection() && listed && seen)
        window->selection()->SelectSlide(seen.get(), 0);
    tellSlide();
}

/// Where the slide or its notes have the keys, they tell it themselves.
void KxVynVpPodium::tellSlide()
{
    // Asked only while accessibility is active; otherwise the words stay empty and nothing is
    // said.
    QAccessibleInterface *show = QAccessible::isActive() ? QAccessible::queryAccessibleInterface(m_main) : nullptr;
    const QAccessibleInterface *slide = show ? show->child(0) : nullptr;
    const QString words = slide ? slide->text(QAccessible::Name) : QString();
    // The exchange must stand first: it remembers the words even when no button has the focus, so
    // a slide that has been passed in silence isn't announced later.
    if (std::exchange(m_toldSlide, words) != words && qobject_cast<QToolButton *>(QApplication::focusWidget()))
        speech::say(words);
}

// ---- Mouse and keys: wherever they are, they turn the slides ----

QVector<QWidget *> KxVynVpPodium::focusStops() const
{
    return KxVynViewPage::focusStops() << m_pause;
}

/// Those that the notes or a button got. Tab goes round the buttons, Enter and the space bar press them.
void KxVynVpPodium::takeKey(QWidget *widget, QKeyEvent *event)
{
    // Null for the notes and the panes, whose keys all go to the show.
    auto *button = qobject_cast<QToolButton *>(widget);
    const int key = event->key();
    const bool isForward = key == Qt::Key_Tab, isPress = key == Qt::Key_Space || key == Qt::Key_Return || key == Qt::Key_Enter;
    if (!button || !(isPress || isForward || key == Qt::Key_Backtab)) {
        QCoreApplication::sendEvent(m_main, event);
        return;
    }
    // Accepting also covers ShortcutOverride, so a shortcut can't take the key before it arrives
    // as a press. Release and override do nothing more.
    event->accept();
    if (event->type() != QEvent::KeyPress)
        return;
    if (isPress)
        return button->click();
    QList<QToolButton *> buttons = findChildren<QToolButton *>();
    buttons.erase(std::remove_if(buttons.begin(), buttons.end(), [](const QToolButton *each) { return !each->isVisible() || !each->isEnabled(); }), buttons.end());
    // Going back adds one less than the number of buttons, which keeps the sum from turning
    // negative: of 10, the last goes on to 10 % 10 = 0, and the first goes back to 0 + 9 = 9.
    const int next = buttons.indexOf(button) + (isForward ? 1 : buttons.size() - 1);
    if (!buttons.isEmpty()) // the view may be closing
        buttons.at(next % buttons.size())->setFocus(isForward ? Qt::TabFocusReason : Qt::BacktabFocusReason);
}

bool KxVynVpPodium::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease || event->type() == QEvent::ShortcutOverride) {
        takeKey(static_cast<QWidget *>(watched), static_cast<QKeyEvent *>(event));
        // The widget itself never sees the key, or a button would also act on the space bar on its
        // own.
        return true;
    }
    if (event->type() == QEvent::Wheel) {
        wheelEvent(static_cast<QWheelEvent *>(event));
        return true;
    }
    // The press still reaches the widget, so a button works while the keys go to the show.
    if (event->type() == QEvent::MouseButtonPress && !m_main->hasFocus())
        m_main->setFocus();
    // Not each second anew.
    if (event->type() == QEvent::FocusIn && watched == m_pause)
        m_pause->setAccessibleDescription(m_elapsed->text() + QLatin1String(", ") + m_clock->text());
    return KxVynViewPage::eventFilter(watched, event);
}

void KxVynVpPodium::mousePressEvent(QMouseEvent *)
{
    // Clicks on the empty parts of the page end up here and give the keys back as well.
    if (!m_main->hasFocus())
        m_main->setFocus();
}

void KxVynVpPodium::wheelEvent(QWheelEvent *event)
{
    QCoreApplication::sendEvent(m_main, event);
}

// ---- Time ----

void KxVynVpPodium::showTime()
{
    // The time from before the last pause, plus what has run since. While paused m_since is
    // invalid and adds nothing.
    const qint64 passed = m_before + (m_since.isValid() ? m_since.elapsed() : 0);
    // A QTime holds less than a day, so 25 hours show as 1:00:00; the remainder also fits into an
    // int.
    m_elapsed->setText(QTime(0, 0).addMSecs(int(passed % (24 * 3600 * 1000))).toString(QStringLiteral("H:mm:ss")));
    m_clock->setText(QTime::currentTime().toString(QStringLiteral("hh:mm")));
}

void KxVynVpPodium::stopTime()
{
    // The state of m_since decides, so the same button stops and resumes.
    const bool runs = m_since.isValid();
    if (runs) {
        // The elapsed time must be added before invalidate() forgets it: 90 seconds from before
        // and 30 since make 120.
        m_before += m_since.elapsed();
        m_since.invalidate();
    } else {
        m_since.start();
    }
    // The picture and the tip tell what the next click will do, not what the timer does now.
    m_pause->setIcon(KIconLoader::instance()->loadInColor(runs ? QStringLiteral("Resume") : QStringLiteral("Pause"), themeColor(this, "timelabelfont"), m_pause->iconSize().width()));
    m_pause->setToolTip(runs ? tr("Resume timer") : tr("Pause timer"));
    showTime();
}

void KxVynVpPodium::restartTime()
{
    // An invalid m_since makes stopTime() take its starting branch, which also puts the pause
    // picture back if the timer was stopped.
    m_since.invalidate();
    stopTime(); // which starts it
    // stopTime() has just shown the old sum, so the time is shown again once it is 0.
    m_before = 0;
    showTime();
}
