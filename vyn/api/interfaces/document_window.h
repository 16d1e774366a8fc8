#pragma once
// A document window, as commands, tools and widgets see it: its pages, thumbnails, sections and what it remembers.
// Pointers come without a reference unless they are out-parameters.
#include "vyn/api/interfaces/faces.h"

namespace vynoldapi {
struct View;
}

/// The pages of a document window, one for each way to look at the document.
namespace ViewPage {
enum Index { Normal, Sorter, Notes, SlideMaster, HandoutMaster, NotesMaster, PrintPreview, Presenter, Reading, Count };
}

/// The same and single panes, in the numbers that scripts use.
namespace ViewType {
enum Number {
    None = 0,
    Slide = 1,
    SlideMaster = 2,
    NotesPage = 3,
    HandoutMaster = 4,
    NotesMaster = 5,
    Outline = 6,
    SlideSorter = 7,
    TitleMaster = 8,
    Normal = 9,
    PrintPreview = 10,
    Thumbnails = 11,
    MasterThumbnails = 12,
    Presenter = 50,
    Reading = 57,
};
}

struct IKVynViews : IKCoreObjects {
    /// The active one, else the first.
    virtual IKVynView *GetCurrentView() = 0;
};
Z_NAMED_IID(IKVynViews)

struct IKVynViewPage : IKCoreObject {
    virtual int GetIndex() = 0; ///< a ViewPage::Index
    virtual int GetViewType() = 0; ///< a ViewType::Number
    virtual IKVynViews *GetViews() = 0;
    virtual IKVynView *GetCurrentView() = 0;
    /// The one that people work in: the slide beside its thumbnails.
    virtual IKVynView *GetMainView() = 0;
    virtual IKVynWindow *GetWindow() = 0;
};
Z_IID(IKVynViewPage, "C19065AD-AF1A-4C9A-8C4A-565FA6CF24FE")

struct IKVynViewPages : IKCoreObjects {
    /// The active one, else the first.
    virtual IKVynViewPage *GetCurrentPage() = 0;
    /// Null while the window has not needed it.
    virtual IKVynViewPage *FindPageByIndex(int index) = 0;
};
Z_IID(IKVynViewPages, "E4F7B989-1DB1-435E-AB98-2324569ECB90")

/// The column of thumbnails beside the slide. Widths are pixels of the view itself, without bars and frames.
struct IKThumbnailWindow : IKCoreObject {
    enum Position { BeforeSlide = 1, AfterSlide = 2 };

    virtual int GetWidth() = 0;
    virtual void SetWidth(int width) = 0;
    virtual int IsVisible() = 0;
    virtual void SetVisible(int visible) = 0;
    virtual void GetWidthRange(int *lowest, int *highest) = 0;
    virtual void SetWidthRange(int lowest, int highest) = 0;
    virtual int GetPosition() = 0;
    virtual void SetPosition(int position) = 0;
};
Z_IID(IKThumbnailWindow, "353E7DDB-0CF4-47B6-9BC3-38B74C71ABD9")

/// How the sections of the document look in this window. Sections count from 1.
struct IKSectionsStateInfo : IUnknown {
    /// True for sections that nobody has closed.
    virtual bool IsSectionExpanded(int section) = 0;
    virtual HRESULT SetSectionExpanded(int section, bool expanded) = 0;
    /// Whose header is selected; 0 for none.
    virtual int GetCurrentSectionIndex() = 0;
    virtual HRESULT SetCurrentSectionIndex(int section) = 0;
    /// Receives new slides; 0 without sections.
    virtual int GetActiveSectionNumber() = 0;
    virtual HRESULT SetActiveSectionNumber(int section) = 0;
    /// The last section that holds a slide becomes the current and the active one. S_FALSE without sections.
    virtual HRESULT SelectLastNonEmptySection(bool all) = 0;
    /// All slides are selected with their sections.
    virtual bool GetSectionSelectFlag() = 0;
};
Z_NAMED_IID(IKSectionsStateInfo)

/// What is private to one window.
struct IKDocumentWindowInfo : IUnknown {
    /// Of its selection in the document: what panes, selections and tools of the window share.
    virtual int GetSelectionKey() = 0;
    /// Normal or notes page: where leaving a master view leads.
    virtual int GetLastEditViewType() = 0;

    /// The object that scripts see as its view, with a reference; null for any other id.
    virtual HRESULT QueryView(const GUID &id, void **out) = 0;
    /// Another one for the same window, which doesn't keep it.
    virtual HRESULT CreateView(vynoldapi::View **out) = 0;
    /// The view that an add-on works in. Not held: whoever sets it takes it back before it goes.
    virtual HRESULT SetCoreView(IKView *view) = 0;
    virtual IKView *GetCoreView() = 0;
    /// Hears what happens in the thumbnails of the presenter's page. E_FAIL while nobody wants to.
    virtual HRESULT GetPaneEventTarget(IUnknown **out) = 0;
    virtual HRESULT setPaneEventTarget(IUnknown *target) = 0;
    /// Whether panes of this kind (InputViewKind) follow the size of the window.
    virtual HRESULT GetPaneFit(int kind, int *fit) = 0;

    /// A number that add-ons keep with the presentation for all its windows; 0 at first.
    virtual HRESULT SetPresentationTag(int tag) = 0;
    virtual HRESULT GetPresentationTag(int *tag) = 0;

    // The slide that the window returns to after another view.
    virtual void RememberCurrentSlide() = 0;
    virtual int GetRememberedSlideIndex() = 0; ///< from 1; 0 without slides

    virtual HRESULT GetSectionsStateInfo(IKSectionsStateInfo **out) = 0;
    /// In the print preview: selects again what was selected when it came up. False elsewhere.
    virtual bool RestorePreviewSelection() = 0;
};
Z_IID(IKDocumentWindowInfo, "C7F4DFE4-186A-4CD1-BA45-01FA3CF81C36")

