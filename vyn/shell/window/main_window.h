#pragma once
#include "core/app/window/keys.h"
#include "core/app/window/main_window.h"

class KVPresentation;
class KVynDelayShowPpsProxy;
class KxLegacyTriggerCommand;
class KxObjectSelectCommand;
class KxStartPage;
class KxVynSlideShowMask;
class KxTaskPaneApiAdapter;
struct IKCommandBars;
struct zavCommandStateNotify;

/// The presentation program's main window: presentations as tabs, and what the core wants of it.
class KxVynMainWindow : public KxMainWindow {
    Q_OBJECT
public:
    KxVynMainWindow(KxApplication *application, IKMainWindow *core);
    ~KxVynMainWindow() override;

    bool ribbonDescriptionFile(QString &path) override;
    QWidget *createSubWindow(IKWindow *window) override;
    void updateTitle() override;
    void _CreateQuickHelpBar(KCommand *bar) override;
    void refreshToolBarGroup(bool) override;
    /// A number from 1: 3 and 6 fill the window, 5 is the print preview.
    void setDisplayMode(int number) override;
    void startPendingShows() override;
    void buildCommands() override;
    void _CreateFontMissRemind(KCommand *command) override;
    KxFormatGetter *formatGetter() override { return m_formats.get(); }
    void closeWindow() override;
    /// Of the presentation in front.
    bool executeIdZavEx(const QString &id) override;

    /// Also gives the menus of the window, by their names.
    HRESULT QueryInterface(const GUID &id, void **out) override;
    /// Of the core's own target, which the window wraps.
    HRESULT Set_ActionTarget(IActionTarget *target) override;
    HRESULT Get_ActionTarget(IActionTarget **target) override;

    /// As after the last document was closed.
    void offerDocuments();
    /// Before the program ends. False: somebody wants to stay.
    static bool closeAll();

protected:
    bool event(QEvent *event) override;
    bool focusNextPrevChild(bool next) override { return passKeys(this, next); }
    void closeEvent(QCloseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void moveEvent(QMoveEvent *event) override;
    // Files that nobody else takes are opened.
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dropEvent(QDropEvent *event) override;

    bool resizeNotify(zavNotify *notify) override;
    bool winStateNotify(zavNotify *notify) override;
    bool visibleNotify(zavNotify *notify) override;
    bool fullScreenNotify(zavNotify *notify) override;
    bool mainWinQueryCloseNotify(IKMainWindow *window, zavNotify *notify) override;
    bool mainWinPositionNotify(IKMainWindow *window, zavNotify *notify) override;
    bool mainWinCaptionNotify(IKMainWindow *window, zavNotify *notify) override;
    bool mainWinCoreNotify(IKMainWindow *window, zavNotify *notify) override;
    bool addWindowNotify(IKWindow *window, zavNotify *notify) override;
    bool removeWindowNotify(IKWindow *window, zavNotify *notify) override;
    bool windowsActiveNotify(IKWindow *window, zavNotify *notify) override;

private:
    enum Mode { EditMode, SorterMode, FullWindow, NotesMode, PreviewMode, FullWindowAlone, ModeCount };
    static bool fillsWindow(int mode) { return mode == FullWindow || mode == FullWindowAlone; }

    void tellPlace();
    void onDocumentsChanged();
    void chooseShownDocument();
    void bringDocument();
    bool isMiniToolBarWanted(bool selected) const override;
    int currentViewType() const;
    /// As the core counts: 0 normal, 1 minimised, 2 maximised.
    int shownState() const { return isMinimized() ? 1 : isMaximized() || isFullScreen() ? 2 : 0; }
    void runCommand(uint32_t id);
    /// False when somebody wants to keep a document.
    bool askDocuments();
    static bool s_areAsked; ///< all documents: windows close without questions
    bool closeDocuments();
    /// Those that have all their windows here.
    std::vector<IKDocument *> ownDocuments() const;
    void setValue(int value);
    void answerCommandState(zavCommandStateNotify *question);

    /// As much of ribbon and panes as the view of the document in front wants.
    void followDisplayMode();
    void updateStatusBar();
    /// Null on a tab without one.
    KVPresentation *shownPresentation() const;
    /// Buttons go by what a component took from the presentation in front.
    void followRights();
    void showChrome(bool tabs, bool pages);
    void showStartPage(bool isShown);
    void applyTaskPane(int mode);

    std::unique_ptr<KVynDelayShowPpsProxy> m_delayedShows;
    int m_value = 0; ///< see BusyMainWindow
    const std::unique_ptr<KxFormatGetter> m_formats;
    zbase::tv_stdptr<IKCommandBars> m_commandBars; ///< made when first asked for
    QTimer *m_moving = nullptr; ///< runs while people drag the window or its edges
    int m_mode = EditMode;
    uint32_t m_takenRights = 0; ///< as the buttons show them
    bool m_closing = false;
    bool m_hadDocument = false;
    bool m_isAdding = false; ///< the toolkit shows each new document for a moment
    KxVynSlideShowMask *m_showMask = nullptr; ///< since somebody came back during a show
    KxStartPage *m_startPage = nullptr; ///< since the last document was closed
};
