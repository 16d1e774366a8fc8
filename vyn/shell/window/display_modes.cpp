// How much of ribbon, tabs and panes the main window shows around a document.
#include "core/app/ribbon/ribbon.h"
#include "core/app/ribbon/status_bar.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/window/shortcuts.h"
#include "core/layer/application.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/shell/window/main_window.h"
#include "vyn/shell/window/mdi_area.h"
#include "vyn/shell/window/start_page.h"

#include <QSet>
#include <QShortcut>

static bool isForAnimations(const KxTaskPaneContainer *panes)
{
    return panes->activeItem() && panes->activeItem()->typeId() == PaneCustomAnimation;
}

void KxVynMainWindow::setDisplayMode(int number)
{
    // Elsewhere the slides need the room of that pane.
    const auto animates = [](int mode) { return mode != SorterMode && mode != NotesMode; };
    const int mode = number - 1, before = m_mode;
    if (!isVisible() || mode < 0 || mode >= ModeCount || mode == before)
        return;
    m_mode = mode;
    KxMainWindow::setDisplayMode(number);
    const bool full = fillsWindow(mode), alone = full || mode == PreviewMode;
    const bool changes = alone != (fillsWindow(before) || before == PreviewMode);
    if (changes)
        showChrome(!alone, !alone);
    set2022PrintPreview(mode == PreviewMode);
    // Help would open behind a document that fills the window.
    if (QShortcut *help = shortcuts() ? shortcuts()->shortcutAt(QStringLiteral("F1")) : nullptr)
        help->setEnabled(!full);
    if (changes)
        applyTaskPane(mode);
    else if (KxTaskPaneContainer *panes = taskpaneContainer(); panes && isForAnimations(panes) && animates(mode) != animates(before))
        panes->setVisible(animates(mode));
}

/// Pages that fill the window have controls of their own; else it is as the user wants it.
void KxVynMainWindow::updateStatusBar()
{
    zbase::tv_stdptr<IKSettings> settings;
    if (getCoreApplication())
        getCoreApplication()->queryService(iidOf<IKSettings>(), reinterpret_cast<void **>(settings.put()));
    const int type = currentViewType();
    const bool isWanted = type != ViewPage::Presenter && type != ViewPage::PrintPreview && (!settings || settings->number(Setting::ShowStatusBar));
    if (statusBar() && statusBar()->isHidden() == isWanted)
        statusBar()->setVisible(isWanted);
}

void KxVynMainWindow::followDisplayMode()
{
    updateStatusBar();
    switch (currentViewType()) {
    case ViewPage::PrintPreview: return setDisplayMode(PreviewMode + 1);
    case ViewPage::Presenter:
    case ViewPage::Reading: return setDisplayMode(FullWindow + 1);
    case ViewPage::Sorter: return setDisplayMode(SorterMode + 1);
    case ViewPage::Notes: return setDisplayMode(NotesMode + 1);
    default: return setDisplayMode(EditMode + 1);
    }
}

void KxVynMainWindow::showChrome(bool tabs, bool pages)
{
    getMdiArea()->setDocTabbarVisible(tabs);
    if (KRbTabWidget *header = headerBar()) {
        // Whoever folds the ribbon finds it folded on the way back.
        const QString folded = QStringLiteral("RibbonFolded");
        if (!pages)
            setLastState(folded, header->subTabBar()->status() == KRbSubTabBar::Folded);
        header->setNeatMode(!pages || lastState(folded), false);
        header->setTitleMode(!pages, false);
        header->setTabbarVisible(pages, false);
    }
}

/// It does without the ribbon's pages and panes, none of which has anything to work on, and without tabs of documents.
void KxVynMainWindow::showStartPage(bool isShown)
{
    getMdiArea()->setDocTabbarVisible(!isShown);
    if (KRbTabWidget *header = headerBar()) {
        const QString folded = QStringLiteral("RibbonFoldedBeforeStartPage");
        if (isShown)
            setLastState(folded, header->subTabBar()->status() == KRbSubTabBar::Folded);
        header->setNeatMode(isShown || lastState(folded), false);
    }
    m_startPage->setVisible(isShown);
    if (!isShown)
        applyTaskPane(m_mode);
    else if (KxTaskPaneContainer *panes = taskpaneContainer())
        panes->hideAll();
}

// What was open comes back when the document leaves the mode.
void KxVynMainWindow::applyTaskPane(int mode)
{
    KxTaskPaneContainer *panes = taskpaneContainer();
    if (!panes)
        return;
    if (fillsWindow(mode) || mode == PreviewMode) {
        panes->hideAll();
        return;
    }
    panes->putBack();
    const bool isIdle = isForAnimations(panes) && (mode == SorterMode || mode == NotesMode);
    if (isIdle || curSubwindowIsPluginPage())
        panes->setVisible(false);
}
