#pragma once
#include "core/base/core_object.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/application/windows/document/view_state_history.h"
#include "vyn/application/windows/window_base.h"

#include <QHash>

#include <array>
#include <map>

class IMVCSelectionData;
class KVPane; // vyn/application/windows/panes/pane.h
class KVPanes;
class KVSelection; // vyn/application/windows/document/selection.h
class KVThumbnailWindow;
class KVView;
class KVViewPage; // vyn/application/windows/views/view_pages.h
class KVViewPages; // vyn/application/windows/views/view_pages.h
class KVViewsInWindow; // vyn/application/windows/views/view_collections.h
class SlideSelection;
class VynDocumentLayer;
class VynDocumentSelection; // vyn/model/document/document_selection.h
struct ICommandDispatcherEx;
struct IDataPump;
struct ISections; // vyn/model/records/sections.h
namespace drawing {
class KEquidistancePasteHelper; // core/edit/shape_tree_control.h
}

/// A window in which people edit a presentation: its pages with their panes, what is selected in it, and what it
/// remembers. The presentation owns it; a widget shows it.
class KVDocumentWindow : public KVynWinBase,
                         public KCoreObject<vynoldapi::DocumentWindow>,
                         public IGeneralEvent,
                         public IKDocumentWindowInfo,
                         public IKSectionsStateInfo,
                         public IUiStateOwner {
    Z_MAP_BEGIN(KVDocumentWindow)
    Z_ITEM(vynoldapi::DocumentWindow)
    Z_ITEM(IKVynWindow)
    Z_ITEM(IKWindow)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IGeneralEvent)
    Z_ITEM(IKDocumentWindowInfo)
    Z_ITEM(IKSectionsStateInfo)
    if (SUCCEEDED(queryExtension(id, out)))
        return S_OK;
    Z_MAP_END
public:
    /// With one reference for the caller; in no collection yet.
    static HRESULT create(IKPresentation *presentation, KVDocumentWindow **out);
    void _OnDestroy() override;

    Type getWindowBaseType() const override { return OfDocument; }

    // ---- For its own panes, pages and commands; borrowed ----
    VynDocumentLayer *documentLayer() const;
    VynDocumentSelection *documentSelection() const;
    KVSelection *selection() const { return m_selection.get(); }
    KVViewsInWindow *views() const { return m_views.get(); }
    KVViewPages *viewPages() const { return m_pages.get(); }
    /// As if the user had pressed its button in this window. E_FAIL when nobody knows it here.
    HRESULT runCommand(ULONG command, IDataPump *values = nullptr);
    /// Null unless its page was needed already.
    KVPane *findPaneByKind(int kind) const;
    KVPane *activePane() const;
    KVViewPage *ensureViewPage(int page);
    drawing::KEquidistancePasteHelper *pasteSteps();

    // Zoom by groups of panes: it stays when a page is left and comes back.
    float paneZoom(int kind) const;
    void setPaneZoom(int kind, float percent); ///< the group has limits
    HRESULT setPaneFit(int kind, int fit);
    int paneFit(int kind) const; ///< 0 for those that never fit

    /// E_FAIL for None, S_FALSE when the window shows it already or has no such page.
    HRESULT showViewType(int viewType);
    /// For windows that are opened beside another one of the presentation.
    void showSameAs(KVDocumentWindow *other);
    /// Selects the section's header and its slides. 0: no header.
    void focusSection(int section);

    void captureUiState(UiStateRecord *out) override;
    void restoreUiState(const UiStateRecord *state) override;

    // ---- IKWindow, IKVynWindow ----
    bool _IsCanActive() const override { return false; } ///< Front knows which window is
    void SetSize(int width, int height) override;
    void GetSize(int *width, int *height) override;
    void SetPosition(int x, int y) override;
    void GetPosition(int *x, int *y) override;
    void SetDisplayState(int state) override;
    int GetDisplayState() override { return m_displayState; }
    int GetWindowState() override { return m_windowState; }
    void SetWindowState(int state) override;
    IKDocument *GetPresentation() override { return m_presentation; }
    IKView *GetActiveView() override;
    IKCoreObjects *GetViews() override;
    IKMainWindow *GetMainWindow() override;
    HRESULT GetCaption(BSTR *out) override;
    HRESULT SetCaption(const WCHAR *text) override;
    ITimer *GetTimer() override;
    void SetAuxPair(int a, int b) override { m_auxPair = { a, b }; }
    void GetAuxPair(int *a, int *b) override;
    int GetWindowKind() override { return IKWindow::DocumentWindow; }
    IKVynViewPages *GetViewPages() override;
    IKVynViewPage *GetActiveViewPage() override;
    IKVynView *GetPaneByKind(int kind) override;
    IKVynView *GetActivePaneCore() override;
    IKThumbnailWindow *GetThumbnailWindow() override;

    // ---- vynoldapi::DocumentWindow: the rest is filled in by the object that scripts see (script_objects.h) ----
    HRESULT get_Selection(vynoldapi::Selection **result) override;
    HRESULT get_View(vynoldapi::View **result) override;
    HRESULT get_Presentation(vynoldapi::_Presentation **result) override;
    HRESULT get_ViewType(int32_t *result) override;
    HRESULT put_ViewType(int32_t value) override { return showViewType(value); }
    HRESULT get_WindowState(int32_t *result) override;
    HRESULT put_WindowState(int32_t value) override;
    HRESULT get_Caption(BSTR *result) override { return GetCaption(result); }
    HRESULT get_Left(float *result) override { return *result = float(m_position.x()), S_OK; }
    HRESULT put_Left(float value) override { return SetPosition(whole(value), m_position.y()), S_OK; }
    HRESULT get_Top(float *result) override { return *result = float(m_position.y()), S_OK; }
    HRESULT put_Top(float value) override { return SetPosition(m_position.x(), whole(value)), S_OK; }
    HRESULT get_Width(float *result) override { return *result = float(m_size.width()), S_OK; }
    HRESULT put_Width(float value) override { return SetSize(whole(value), m_size.height()), S_OK; }
    HRESULT get_Height(float *result) override { return *result = float(m_size.height()), S_OK; }
    HRESULT put_Height(float value) override { return SetSize(m_size.width(), whole(value)), S_OK; }
    HRESULT Activate() override;
    /// People have come to its main window by themselves.
    void bring();
    HRESULT Close() override;
    HRESULT get_ActivePane(vynoldapi::Pane **result) override;
    HRESULT get_Panes(vynoldapi::Panes **result) override;

    HRESULT OnEvent(ULONG code, ZVALUE a, ZVALUE b) override;

    // ---- IKDocumentWindowInfo ----
    int GetSelectionKey() override;
    int GetLastEditViewType() override { return m_lastEditViewType; }
    HRESULT QueryView(const GUID &id, void **out) override;
    HRESULT CreateView(vynoldapi::View **out) override;
    HRESULT SetCoreView(IKView *view) override { return m_coreView = view, S_OK; }
    IKView *GetCoreView() override { return m_coreView; }
    HRESULT GetPaneEventTarget(IUnknown **out) override;
    HRESULT setPaneEventTarget(IUnknown *target) override { return m_paneEventTarget = target, S_OK; }
    HRESULT GetPaneFit(int kind, int *fit) override;
    HRESULT SetPresentationTag(int tag) override;
    HRESULT GetPresentationTag(int *tag) override;
    void RememberCurrentSlide() override;
    int GetRememberedSlideIndex() override;
    HRESULT GetSectionsStateInfo(IKSectionsStateInfo **out) override;
    bool RestorePreviewSelection() override;

    // ---- IKSectionsStateInfo ----
    bool IsSectionExpanded(int section) override;
    HRESULT SetSectionExpanded(int section, bool expanded) override;
    int GetCurrentSectionIndex() override;
    HRESULT SetCurrentSectionIndex(int section) override;
    int GetActiveSectionNumber() override { return m_activeSection; }
    HRESULT SetActiveSectionNumber(int section) override;
    HRESULT SelectLastNonEmptySection(bool all) override;
    bool GetSectionSelectFlag() override;

protected:
    KVDocumentWindow();
    virtual ~KVDocumentWindow();

private:
    HRESULT init(IKPresentation *presentation);
    /// Scripts give any number as a length.
    static int whole(float pixels) { return int(qBound(-100000.f, pixels, 100000.f)); }
    void announce(int code);
    /// What add-ons know as DocumentWindowEx: a new one for each who asks.
    HRESULT queryExtension(const GUID &id, void **out);
    void prepareSelection(int viewType, int before);
    void refreshViewState();
    void showThumbnails();
    zbase::tv_stdptr<ISections> sectionList() const;
    HRESULT GetSection(int section, ISection **out) const;
    SlideSelection *shownSlideSelection() const;

    IKPresentation *m_presentation = nullptr; ///< owns this window
    zbase::tv_stdptr<KVSelection> m_selection;
    zbase::tv_stdptr<KVView> m_view;
    zbase::tv_stdptr<KVThumbnailWindow> m_thumbnails;
    zbase::tv_stdptr<KVViewsInWindow> m_views;
    zbase::tv_stdptr<KVViewPages> m_pages;
    zbase::tv_stdptr<KVPanes> m_panes;
    zbase::tv_stdptr<ITimer> m_timer;
    std::unique_ptr<drawing::KEquidistancePasteHelper> m_pasteSteps;

    QPoint m_position;
    QSize m_size { 0, 0 };
    int m_windowState = 0, m_displayState = 0;
    QPair<int, int> m_auxPair { 0, 0 };
    QString m_caption; ///< empty: the document's name
    int m_selectionKey = -1;
    int m_lastEditViewType = ViewType::Normal;
    int m_sidePane = ViewType::None; ///< thumbnails or outline, whichever was seen last
    int m_rememberedSlide = 0;
    std::unique_ptr<IMVCSelectionData> m_beforePreview; ///< while the print preview is shown
    IKView *m_coreView = nullptr;
    zbase::tv_stdptr<IUnknown> m_paneEventTarget;
    std::array<float, 8> m_zooms;
    std::array<int, 3> m_fits { 1, 1, 1 };

    QHash<QPair<ISection *, QString>, bool> m_expandedSections; ///< by address and identifier: addresses are given again
    ISection *m_currentSection = nullptr; ///< compared, never used
    int m_activeSection = 0;
    bool m_allSections = false;
};
