/*
 * Builds two pages around splitters: the normal one with tabs for thumbnails and outline beside a
 * slide above its notes, and the master one with thumbnails beside the edited master. The
 * constructors create the widgets from the outside in, hand the column to initColumn() and then
 * register the views. The height of the notes runs through m_slideShare, the slide's part of the
 * whole: dragging writes it, and fitNotes() turns it back into sizes when the splitter is resized.
 * A share of 1 stands for notes that were dragged shut.
 */
#include "vyn/ui/views/pages/normal_page.h"

#include "core/app/application/application.h"
#include "core/app/command/commands.h"
#include "core/app/ribbon/tool_button.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "core/runtime/settings.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/ui/views/pages/close_thumbnails.h"
#include "vyn/ui/views/pages/view_pages.h"
#include "vyn/ui/views/panes.h"
#include "vyn/ui/views/slide_smart_widget.h"
#include "vyn/ui/views/tabs/tab_widget.h"

#include <QApplication>
#include <QFocusEvent>
#include <QPainter>
#include <QShortcut>
#include <QSplitter>
#include <QTimer>
#include <QVBoxLayout>

namespace {

constexpr unsigned kSlideBars = ShowHorizontalBar | ShowVerticalBar | BrowseOnVerticalBar;

/// A line between two panes, wide enough to catch.
class KxVynSplitter : public QSplitter {
public:
    KxVynSplitter(Qt::Orientation orientation, QWidget *parent, const QString &name)
        : QSplitter(orientation, parent)
    {
        setObjectName(name);
        // The cast cuts off fractions, so a scale below 1 would give 0; the handle keeps at least
        // one pixel.
        setHandleWidth(qMax(1, int(KQIVStyle::dpiScaled(1))));
    }
};

/// Where the list ends.
class KxVynThumbnailRegionBottomLine : public QWidget {
public:
    explicit KxVynThumbnailRegionBottomLine(QWidget *parent)
        : QWidget(parent)
    {
        setFixedHeight(px(1));
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter(this).fillRect(rect(), KDrawHelpFunc::getColorFromTheme(this, QStringLiteral("QSplitterHandle"), QStringLiteral("line"), Qt::lightGray));
    }
};

// The group is already open in what is returned, so reading and writing ShowNoteView go to the
// same place.
KxSettings notesSettings()
{
    KxSettings settings;
    settings.beginGroup(QStringLiteral("Application Settings"));
    return settings;
}

void fill(QWidget *page, QWidget *content)
{
    auto *layout = new QVBoxLayout(page);
    layout->setSpacing(0);
    layout->setContentsMargins(0, 0, 0, 0);
    // The stretch of 1 lets the content take the spare height. What is added later without
    // stretch, like the button below the thumbnails, gets just its own height.
    layout->addWidget(content, 1);
}

}

KxVynVpSlideNormal::KxVynVpSlideNormal(KxSubWindow *window, KxVynViewPages *pages, IKVynViewPage *core, KxViews *views)
    : KxVynThumbnailViewPage(window, pages, core, views)
{
    auto *splitter = new KxVynSplitter(Qt::Horizontal, this, QStringLiteral("Vyn_Hori_Splitter"));
    m_tabs = new KxVynTabWidget(splitter, new KxRnVynTabBar(nullptr, true));
    m_tabs->tabBar()->setFocusPolicy(Qt::NoFocus);
    m_outlinePane = new KxVynPane(m_tabs, coreView(OutlineView), QStringLiteral("Normal2"), ShowVerticalBar);
    m_tabs->addTab(m_outlinePane, KApplication::loadIcon(QStringLiteral("ioutln")), tr("Outline"));
    m_thumbnailsPane = new KxVynPane(m_tabs, coreView(ThumbnailsView), QStringLiteral("Normal3"), ShowVerticalBar);
    m_slidesTab = new QWidget(m_tabs);
    fill(m_slidesTab, m_thumbnailsPane);
    // The tab is chosen before currentChanged is connected, so onTabChanged() doesn't run while
    // the column is still unfinished.
    m_tabs->setCurrentIndex(
        m_tabs->addTab(m_slidesTab, KApplication::loadIcon(QStringLiteral("islides")), tr("Slides")));
    new KxVynSlideSmartWidget(m_thumbnailsPane->view());
    for (int i = 0; i < m_tabs->count(); ++i)
        m_tabs->setTabToolTip(i, m_tabs->tabText(i)); // a narrow column shows the icons alone
    connect(m_tabs, &QTabWidget::currentChanged, this, &KxVynVpSlideNormal::onTabChanged);
    auto *toOtherTab = new QShortcut(Qt::CTRL + Qt::SHIFT + Qt::Key_Tab, this);
    // The keys count only while the focus is on this page or something within it.
    toOtherTab->setContext(Qt::WidgetWithChildrenShortcut);
    connect(toOtherTab, &QShortcut::activated, this, [this] {
        // The column is brought back first, since a folded one could not show which tab has the
        // keys.
        showThumbnail(true);
        // With two tabs, 1 - 0 gives 1 and 1 - 1 gives 0; a third tab would need another way to
        // count.
        m_tabs->setCurrentIndex(1 - m_tabs->currentIndex());
        // onTabChanged() moves the keys only if they were in the column already; here they may
        // come from the slide or the notes.
        giveKeysToTab();
    });
    auto *close = new KCloseThumbnailCommand(this);
    QWidget *corner = close->requestWidget(m_tabs, KCommand::PocketWidget);
    m_tabs->setCornerWidget(corner);
    // It goes away from under a pointer that rests, and nobody tells it.
    connect(this, &KxVynThumbnailViewPage::thumbnailSizeChanged, corner, [corner] {
        // The delay of 0 lets the event loop run first, so the corner is compared with the pointer
        // at its new place. As the context object, the corner takes a waiting call with it when it
        // is destroyed.
        QTimer::singleShot(0, corner, [corner] {
            corner->setAttribute(Qt::WA_UnderMouse, corner->rect().contains(corner->mapFromGlobal(QCursor::pos())));
            corner->update();
        });
    });

    m_vertical = new KxVynSplitter(Qt::Vertical, splitter, QStringLiteral("Vyn_Vert_Splitter"));
    m_slidePane = new KxVynSlidePane(m_vertical, coreView(SlideView), QStringLiteral("Normal1"), kSlideBars);
    // The slide can't be dragged to nothing. The notes below keep the splitter's default and can,
    // which is what areNotesShut() looks for.
    m_vertical->setCollapsible(0, false);
    // Without a core view for notes m_notesPane stays null, and areNotesShut() must not be called
    // then, as it doesn't test for that.
    if (IKVynView *notes = coreView(NotesView)) {
        m_notesPane = new KxVynPane(m_vertical, notes, QStringLiteral("Normal4"), ShowVerticalBar);
        m_notesPane->setVisible(notesSettings().value(QStringLiteral("ShowNoteView"), true).toBool());
        m_vertical->installEventFilter(this);
        // The splitter sends this for a dragged handle and not for setSizes(), so fitNotes()
        // doesn't overwrite the share with its own rounded sizes.
        connect(m_vertical, &QSplitter::splitterMoved, this, [this] {
            m_slideShare = areNotesShut() ? 1 : double(m_vertical->sizes().first()) / qMax(1, m_vertical->height());
        });
    }
    splitter->setCollapsible(0, true);
    splitter->setCollapsible(1, false);
    fill(this, splitter);
    initColumn(splitter, m_tabs, m_thumbnailsPane);
    // The cast holds because the constructor gave the tab widget a KxRnVynTabBar above.
    connect(static_cast<KxRnVynTabBar *>(m_tabs->bar()), &KxRnVynTabBar::refreshIconMode, close, &KCloseThumbnailCommand::update);

    addSlidePane(m_slidePane);
    for (KxVynPane *pane : { m_thumbnailsPane, m_outlinePane, m_notesPane }) {
        if (pane)
            views->addView(pane->view());
    }
}

KxVynView *KxVynVpSlideNormal::mainView() const
{
    return m_slidePane->view();
}

KxVynThumbnailViewPage::Content KxVynVpSlideNormal::content() const
{
    return m_tabs->currentWidget() == m_outlinePane ? Other : Thumbnails;
}

int KxVynVpSlideNormal::chrome() const
{
    return (content() == Other ? 0 : KxVynThumbnailViewPage::chrome()) + m_tabs->frameExtraWidth();
}

int KxVynVpSlideNormal::narrowestColumn() const
{
    return m_tabs->narrowestWidth();
}

int KxVynVpSlideNormal::labelledColumn() const
{
    return m_tabs->bar()->tabsWidth() + 2 * m_tabs->cornerWidgetWidth();
}

void KxVynVpSlideNormal::onTabChanged()
{
    // The column is fitted first, since content() and chrome() now answer for the other tab.
    fitColumn();
    // Whoever had the keys in one of the two goes on in the other; notes and slides keep them.
    if (m_tabs->isAncestorOf(QApplication::focusWidget()))
        giveKeysToTab();
}

void KxVynVpSlideNormal::giveKeysToTab()
{
    (content() == Other ? m_outlinePane : m_thumbnailsPane)->view()->setFocus(Qt::MouseFocusReason);
}

void KxVynVpSlideNormal::showSlidesTab()
{
    showThumbnail(true);
    m_tabs->setCurrentWidget(m_slidesTab);
}

/// Below the thumbnails: where the list ends, people add to it.
void KxVynVpSlideNormal::useCommands(const KxMainWindow *window)
{
    KxVynThumbnailViewPage::useCommands(window);
    // The old button belongs to the commands of the former window. Deleting it clears the
    // QPointer, so it stays null if no command is found below.
    delete m_newSlide;
    KCommand *command = window && window->commands()
        ? window->commands()->findCommand(QStringLiteral("NewSlideGalleryOnThumbViewBottom"))
        : nullptr;
    if (!command)
        return;
    m_newSlide = new QWidget(m_slidesTab);
    QWidget *button = command->requestWidget(m_newSlide, KCommand::PocketWidget);
    button->setFocusPolicy(Qt::NoFocus);
    button->setFixedHeight(px(24));
    if (auto *tool = qobject_cast<KToolButton *>(button))
        tool->setButtonStyle(tool->buttonStyle() | KToolButton::ShowText);
    auto *column = new QVBoxLayout(m_newSlide);
    column->setSpacing(0);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(new KxVynThumbnailRegionBottomLine(m_newSlide));
    column->addSpacing(px(4));
    column->addWidget(button, 0, Qt::AlignHCenter);
    column->addSpacing(px(4));
    // Added without stretch, so the thumbnails above keep the rest of the height.
    m_slidesTab->layout()->addWidget(m_newSlide);
}

// ---- Notes ----

bool KxVynVpSlideNormal::isNoteViewVisible() const
{
    // isVisibleTo() asks whether the notes would show along with the page, so the answer also
    // holds while the page itself is hidden. Notes dragged shut count as not visible, though their
    // pane is not hidden.
    return m_notesPane && m_notesPane->isVisibleTo(this) && !areNotesShut();
}

/// Somebody dragged their edge to the bottom.
bool KxVynVpSlideNormal::areNotesShut() const
{
    const QList<int> heights = m_vertical->sizes();
    // A hidden pane has height 0 too, and so has everything before the first layout. Heights of
    // 800 and 0 therefore mean shut, but 0 and 0 do not.
    return !m_notesPane->isHidden() && heights.first() > 0 && heights.last() == 0;
}

void KxVynVpSlideNormal::setNoteViewVisible(bool visible)
{
    if (!m_notesPane)
        return;
    m_notesPane->setVisible(visible);
    if (!visible)
        return;
    // A share of 1 would open the notes with no height, so they start again from the usual one.
    if (m_slideShare >= 1)
        m_slideShare = UsualSlideShare;
    fitNotes();
}

void KxVynVpSlideNormal::toggleNotes()
{
    setNoteViewVisible(!isNoteViewVisible());
    // Written after the change and read back from the page, so the setting holds what is really
    // shown.
    notesSettings().setValue(QStringLiteral("ShowNoteView"), isNoteViewVisible());
}

void KxVynVpSlideNormal::openNotes()
{
    setNoteViewVisible(true);
    // setNoteViewVisible() has fitted the notes with the share from before, so the new one needs a
    // second fitting.
    m_slideShare = 0.8;
    fitNotes();
}

void KxVynVpSlideNormal::fitNotes()
{
    // At a height of 1000, a share of 0.9 and a handle of 1, the slide gets 900 and the notes 99.
    // A share of 1 leaves nothing for the notes, so they stay shut when the window grows.
    const int height = m_vertical->height(), slide = int(height * m_slideShare);
    m_vertical->setSizes({ slide, height - slide - m_vertical->handleWidth() });
}

bool KxVynVpSlideNormal::eventFilter(QObject *watched, QEvent *event)
{
    // The event is only watched here and still goes on to the base class and the splitter.
    if (watched == m_vertical && event->type() == QEvent::Resize)
        fitNotes();
    return KxVynThumbnailViewPage::eventFilter(watched, event);
}

// ---- Masters ----

KxVynVpSlideMaster::KxVynVpSlideMaster(KxSubWindow *window, KxVynViewPages *pages, IKVynViewPage *core, KxViews *views)
    : KxVynThumbnailViewPage(window, pages, core, views)
{
    auto *splitter = new KxVynSplitter(Qt::Horizontal, this, QStringLiteral("Vyn_Hori_Splitter"));
    auto *thumbnails =
        new KxVynPane(splitter, coreView(MasterThumbnailsView), QStringLiteral("SlideMaster2"), ShowVerticalBar);
    m_slidePane = new KxVynSlidePane(splitter, coreView(MasterView), QStringLiteral("SlideMaster1"), kSlideBars);
    splitter->setCollapsible(1, false);
    fill(this, splitter);
    // There are no tabs here, so the same pane serves as the column and as the list within it.
    initColumn(splitter, thumbnails, thumbnails);
    addSlidePane(m_slidePane);
    views->addView(thumbnails->view());
}

KxVynView *KxVynVpSlideMaster::mainView() const
{
    return m_slidePane->view();
}
