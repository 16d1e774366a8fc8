/*
 * Builds the widgets that surround a view of the core. A plain pane puts the view and two scroll
 * bars into a grid; a slide pane adds rulers, a corner and room for one more widget below. The
 * scroll bars are made before the view, which takes them in its constructor. Rulers are brought up
 * to date after the view has painted, and the look of notes text is shared by the whole program
 * and follows the skin.
 */
#include "vyn/ui/views/panes.h"

#include "core/app/application/application.h"
#include "core/app/command/commands.h"
#include "core/app/style/draw_help.h"
#include "core/app/style/skin.h"
#include "core/app/view/scroll_bar.h"
#include "core/app/window/main_window.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/text/text_fonts.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/ui/views/ruler/ruler.h"
#include "vyn/ui/views/view_news.h"

#include <QBoxLayout>
#include <QGridLayout>
#include <QTimer>

namespace {

// Fills the one shared look of notes text. A number that the skin lacks keeps its present value,
// while both colours are always taken anew.
void readNotesLook()
{
    const KAppSkin *skin = KAppSkin::instance();
    const auto read = [skin](const char *key, int *value) {
        const QVariant own = skin->value(QStringLiteral("KVynSlideNormalNotePage"), QLatin1String(key));
        *value = own.isValid() ? own.toInt() : *value;
    };
    NotesTextLook &look = NotesTextLook::current();
    read("NotePageFontPointSize", &look.fontSize);
    read("NotePageLineSpacingPointSize", &look.lineSpacing);
    read("NotePageLeftGap", &look.leftGap);
    read("NotePageTopGap", &look.topGap);
    look.color = skin->color(QStringLiteral("CommonThemePalette"), QStringLiteral("zd-color-text-primary"));
    look.colorOnDark = skin->color(QStringLiteral("screendoubleplayForPodium"), QStringLiteral("timelabelfont"));
}

/// What is laid out already keeps its colour.
void repaintNotes()
{
    readNotesLook();
    KVPresentations *open = KVApplication::getInstance() ? KVApplication::getInstance()->presentations() : nullptr;
    // Without an application or its presentations the loop does not run at all.
    for (int i = 0; open && i < int(open->GetCount()); ++i) {
        ISlides *slides = open->presentationAt(i)->model()->slides();
        int count = 0;
        slides->getCount(&count);
        for (int n = 0; n < count; ++n) {
            // Slides without a notes page are passed over.
            if (INotesPage *notes = slides->item(n)->getNotesPage())
                notes->getSlideLayer()->onThemeChanged();
        }
    }
}

/// Notes below a slide look like the rest of the window.
void followSkin()
{
    // The static runs its initialiser once, with the first pane. Later panes neither read the skin
    // again nor add a second connection, which would repaint all notes twice for one change of
    // skin.
    static const bool follows = [] {
        readNotesLook();
        return bool(QObject::connect(KAppSkin::instance(), &KAppSkin::skinChanged, repaintNotes));
    }();
    Q_UNUSED(follows)
}

}

KxVynScrollBar::KxVynScrollBar(IKScrollBar *bar, Qt::Orientation orientation, QWidget *parent, KCommand *extension)
    : QWidget(parent)
    , m_bar(new KxScrollBar(bar, this, orientation, extension))
{
    auto *layout =
        new QBoxLayout(orientation == Qt::Horizontal ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, this);
    layout->setSpacing(0);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(m_bar);
    // Across its direction a bar keeps the size it hints at; along it, the layout may stretch or
    // shrink it.
    if (orientation == Qt::Horizontal)
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    else
        setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    const int thickness = orientation == Qt::Horizontal ? m_bar->sizeHint().height() : m_bar->sizeHint().width();
    // The core is told how thick the widget really is, unless there is no bar or the hint gives
    // nothing usable.
    if (bar && thickness > 0)
        bar->setThickness(thickness);
}

void KxVynScrollBar::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    Q_EMIT resized();
}

// ---- Any pane ----

KxVynPane::KxVynPane(QWidget *parent, IKVynView *view, const QString &name, unsigned options)
    : QWidget(parent)
    , m_horizontal(new KxVynHScrollBar(view->GetFirstScrollBar(), this))
    , m_vertical(new KxVynVScrollBar(view->GetSecondScrollBar(), this))
    , m_view(new KxVynView(this, view, m_horizontal->scrollBar(), m_vertical->scrollBar(), name))
{
    followSkin();
    setProperty("qtspyName", QStringLiteral("Pane_%1").arg(name));
    // A bar that the options leave out still exists, only hidden, because the view was built with
    // it. For the same reason both bars are declared before m_view: members are built in the order
    // of their declaration.
    m_horizontal->setVisible(options & ShowHorizontalBar);
    m_vertical->setVisible(options & ShowVerticalBar);
    auto *layout = new QGridLayout(this);
    layout->setSpacing(0);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(m_view, 0, 0);
    layout->addWidget(m_vertical, 0, 1);
    layout->addWidget(m_horizontal, 1, 0);
}

QSize KxVynPane::minimumSizeHint() const
{
    // Only notes have a least height of their own, taken from the theme with 24 as the fallback
    // and scaled to the screen. The width of 0 asks for no least width.
    if (m_view->paneKind() != NotesView)
        return QWidget::minimumSizeHint();
    const int height = KDrawHelpFunc::getHintFromTheme(
        this, QStringLiteral("KVynSlideNormalNotePage"), QStringLiteral("NotePageMinHeight"), 24);
    return QSize(0, int(KQIVStyle::dpiScaled(height)));
}

int KxVynPane::chromeWidth() const
{
    const QMargins margins = layout()->contentsMargins();
    // isVisibleTo also counts the bar while the pane itself is not on screen yet, so the width can
    // be asked for before the pane is shown. With no margins and a bar 16 wide the result is 16.
    const int bar = m_vertical->isVisibleTo(this) ? m_vertical->sizeHint().width() : 0;
    return margins.left() + margins.right() + bar;
}

// ---- The slide that is edited ----

KxVynSlidePane::KxVynSlidePane(QWidget *parent, IKVynView *view, const QString &name, unsigned options)
    : QWidget(parent)
    , m_horizontal(new KxVynHScrollBar(view->GetFirstScrollBar(), this))
    , m_vertical(new KxVynVScrollBar(view->GetSecondScrollBar(), this))
    , m_view(new KxVynView(this, view, m_horizontal->scrollBar(), m_vertical->scrollBar(), name))
    , m_options(options)
{
    setProperty("qtspyName", QStringLiteral("SlidePane_%1").arg(name));
    m_horizontal->setVisible(options & ShowHorizontalBar);
    m_vertical->setVisible(options & ShowVerticalBar);
    m_view->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);

    auto *grid = new QGridLayout;
    grid->setSpacing(0);
    grid->setContentsMargins(0, 0, 0, 0);
    m_rulers[0] = new KxVynRuler(Qt::Horizontal, view, m_view, this);
    m_rulers[1] = new KxVynRuler(Qt::Vertical, view, m_view, this);
    // Recordings of input name them so.
    const QString page = name == QLatin1String("SlideMaster1") ? QStringLiteral("SildeMaster")
        : name == QLatin1String("Normal1")                     ? QStringLiteral("Normal")
                                                               : name;
    // A pane called "Normal1" gets "Normal_Horz_Ruler" and "Normal_Vert_Ruler"; any name but the
    // two above is used unchanged.
    m_rulers[0]->setObjectName(page + QLatin1String("_Horz_Ruler"));
    m_rulers[1]->setObjectName(page + QLatin1String("_Vert_Ruler"));
    m_corner = new KVynRulerHeader(this);
    grid->addWidget(m_corner, 0, 0);
    grid->addWidget(m_rulers[0], 0, 1);
    grid->addWidget(m_rulers[1], 1, 0);
    // From here on, paints of the view reach eventFilter, which uses both rulers and the corner,
    // so these must exist by now.
    m_view->installEventFilter(this);
    showRulers();
    grid->addWidget(m_view, 1, 1);
    // The vertical bar runs beside the ruler row and the view, the horizontal one below the ruler
    // column and the view. The cell where they would meet stays empty.
    grid->addWidget(m_vertical, 0, 2, 2, 1);
    grid->addWidget(m_horizontal, 2, 0, 1, 2);
    // Only the cell of the view takes spare room; rulers and bars keep their thickness.
    grid->setRowStretch(1, 1);
    grid->setColumnStretch(1, 1);
    auto *layout = new QVBoxLayout(this);
    layout->setSpacing(0);
    layout->setContentsMargins(0, 0, 0, 0);
    // The outer layout exists for setExtraWidget, which appends below the grid. The stretch of 1
    // gives the spare height to the grid.
    layout->addLayout(grid, 1);
    // Sent last, because a listener may call setExtraWidget at once, and that needs the finished
    // layout.
    Q_EMIT ViewNews::get().newSlidePane(this, m_view);
}

void KxVynSlidePane::showRulers()
{
    const KVApplication *application = KVApplication::getInstance();
    // The vertical ruler depends on both settings: with ShowRuler off it is hidden whatever its
    // own setting says. The corner is needed only where two rulers meet, so it goes with the
    // vertical one.
    const bool across = application && application->settings()->number(Setting::ShowRuler);
    const bool down = across && application->settings()->number(Setting::ShowRulerVertical);
    m_rulers[0]->setVisible(across);
    m_rulers[1]->setVisible(down);
    m_corner->setVisible(down);
}

/// Whatever moves the page or its text paints the view: the rulers need no messages of their own.
bool KxVynSlidePane::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == m_view && event->type() == QEvent::Paint) {
        // The work waits until the event loop runs again, so that no widget is shown, hidden or
        // refreshed in the middle of a paint. With this as context, the call is dropped if the
        // pane is gone by then.
        QTimer::singleShot(0, this, [this] {
            showRulers();
            for (KxVynRuler *ruler : m_rulers)
                ruler->refresh();
        });
    }
    return QWidget::eventFilter(watched, event);
}

void KxVynSlidePane::useCommands(const KxMainWindow *window)
{
    // If the pane lacks the option, or there is no window or no commands, the bar gets null, which
    // also takes away the command of the window before.
    const bool isWanted = m_options & BrowseOnVerticalBar && window && window->commands();
    m_vertical->scrollBar()->resetExtCommand(isWanted ? window->commands()->findCommand(QStringLiteral("BrowseSelect")) : nullptr);
}

void KxVynSlidePane::setExtraWidget(QWidget *widget)
{
    // The pointer is a QPointer: if someone else has deleted the widget, it is null here and the
    // delete does nothing.
    delete m_extra;
    m_extra = widget;
    if (widget)
        layout()->addWidget(widget);
}
