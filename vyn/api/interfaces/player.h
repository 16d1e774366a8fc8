#pragma once
// What the program and the module that plays shows know of each other. The module is found by name; it exports
// _pl_Initialize, _pl_CreatePlayerControl and _pl_Terminate.
#include "core/base/ptr.h"
#include "core/base/strings.h"
#include "core/base/unknown.h"
#include "vyn/api/interfaces/show_input.h"

#include <QImage>
#include <QStringList>

struct IKView;
struct ISlide;
struct ISlideBase;
struct IViewEvent;
struct IZAVDropTargetManager;
class FilmedMedia;
class KEzuOperation;
namespace vynoldapi {
struct SlideShowView;
}

/// The slides of a show, in its order. A slide may come more than once.
struct IKShowSlides : IUnknown {
    enum Range { AllSlides = 1, SomeSlides = 2, NamedShow = 3 };
    virtual int GetCount() = 0;
    /// E_INVALIDARG without such a slide.
    virtual HRESULT GetSlide(int index, ISlide **out) = 0;
    virtual HRESULT RemoveSlide(int index) = 0;
    /// Behind the last.
    virtual HRESULT AddSlide(ISlide *slide) = 0;
    virtual int GetRange() = 0;
    /// Empty unless it is a named show.
    virtual QString GetShowName() = 0;
};
Z_IID(IKShowSlides, "DAA32975-8698-498C-941D-867AADF9BFD1")

/// Leads a player to the objects that its show belongs to: application, presentation, window.
struct IKPlayParameter : IUnknown {
    /// Out with a reference. E_NOINTERFACE for an object that this show lacks, E_FAIL for one that no show has.
    virtual HRESULT QueryObject(const GUID &id, void **out) = 0;

    template <class I> zbase::tv_stdptr<I> object()
    {
        zbase::tv_stdptr<I> found;
        QueryObject(iidOf<I>(), found.putVoid());
        return found;
    }
};
Z_IID(IKPlayParameter, "FD92A66F-B30A-4AA5-8A6E-CEE5FF02DAF6")

/// How a whole show runs.
struct IKPlayerCtrlPara : IKPlayParameter {
    enum AdvanceMode { ByHand = 1, ByTime = 2, Rehearsal = 3 };
    enum ShowType { BySpeaker = 1, AtKiosk = 3 };

    /// Where the show begins, as an index of its slides.
    virtual int GetControlValue() = 0;
    virtual void SetControlValue(int index) = 0;
    virtual bool IsLoopUntilStopped() = 0;
    virtual int GetAdvanceMode() = 0;
    /// Of a rehearsal: what the speaker says goes onto the slides.
    virtual bool RecordsNarration() { return false; }
    virtual int GetShowType() = 0;
    /// Milliseconds without anybody after which a kiosk begins anew.
    virtual int GetRestartTime() = 0;
    virtual uint32_t GetPenColor() = 0; ///< ARGB
    virtual bool GetBlackSlideAtEnd() = 0;
    virtual bool GetRightClickMenu() = 0;
    virtual HRESULT GetShowSlides(IKShowSlides **out) = 0;
    virtual QStringList GetNamedShows() = 0;
    /// E_FAIL when it is gone or none of its slides is left.
    virtual HRESULT GetNamedShow(const QString &name, IKShowSlides **out) = 0;
    virtual QString GetDocumentPath() = 0;
    virtual bool ShowsWithoutAnimation() = 0;
    virtual bool ShowsWithoutNarration() = 0; ///< somebody speaks
};
Z_IID(IKPlayerCtrlPara, "4B6A23B0-D612-44CC-9AD1-543217609840")

/// A page that plays where it is edited. The parameter of a PreviewPlayer answers it beside IKPlayerCtrlPara.
struct IKPreviewPara : IUnknown {
    enum Part { Transition = 1, Effects = 2 };
    virtual int GetParts() = 0;
    /// No references added. Before the page: null for the first slide, which comes out of the dark.
    virtual ISlideBase *GetPage() = 0;
    virtual ISlideBase *GetPageBefore() = 0;
    /// The effects to play; null for those of the page.
    virtual const KEzuOperation *GetTiming() = 0;
    /// All was played.
    virtual void Finished() = 0;
};
Z_NAMED_IID(IKPreviewPara)

/// A show that becomes a film: all that plays in it is noted there instead of being heard, and nothing but what it is told
/// to repeat moves it on. Its parameter answers this beside IKPlayerCtrlPara.
struct IKFilmPara : IUnknown {
    virtual FilmedMedia *GetMedia() = 0;
};
Z_NAMED_IID(IKFilmPara)

/// Plays one show. Called in this order: prepare, createView, then, once the window stands, windowReady, showReady
/// and play; stop ends it for good.
struct IKPlayerControl : IUnknown {
    enum ViewKind { ShowView = 0, PreviewPlayer = 2, ReadingPlayer = 3 };
    enum PlayMode { NormalPlay = 1 };

    virtual HRESULT prepare() = 0;
    /// E_NOTIMPL for kinds that the player doesn't have.
    virtual HRESULT createView(int kind, IKPlayParameter *parameter, vynoldapi::SlideShowView **out) = 0;
    virtual HRESULT windowReady() = 0;
    virtual HRESULT showReady() = 0;
    virtual HRESULT play(int mode) = 0;
    virtual HRESULT stop() = 0;
};
Z_NAMED_IID(IKPlayerControl)

/// What the speaker wants to know of a running show; its view answers it.
struct IKShowProgress : IUnknown {
    /// Milliseconds of the slide and of the whole rehearsal. E_FAIL for other shows.
    virtual HRESULT GetRehearsalTimes(int *slide, int *total) = 0;
    /// Those of the show, hidden ones too.
    virtual HRESULT GetShowSlides(IKShowSlides **out) = 0;
    /// In that list; its length after the end.
    virtual int GetIndex() = 0;
    /// Where the next slide lies in that list; its length when the show ends there, more where it is over or another goes on.
    virtual int GetNextIndex() = 0;
    virtual HRESULT GoTo(int index) = 0;
    /// In place of what runs, which goes on afterwards when `returns`.
    virtual HRESULT PlayNamedShow(const QString &name, bool returns) = 0;
    virtual bool CanGoBack() = 0;
    /// The step that plays now, counted in clicks: 0 for what begins with the slide. E_FAIL while none does.
    virtual HRESULT GetPlayedClick(int *click, int *milliseconds) = 0;
    /// Paints the show in the pane's size and takes the speaker's mouse and keys there. Out with a reference.
    virtual HRESULT CreatePodium(IKView *pane, IViewEvent **out) = 0;
    /// Of the pane that shows it in a document window, the speaker's or a reader's. No reference added.
    virtual IZAVDropTargetManager *GetDropsOfPane() = 0;
    /// Visitors stand before it, who get no tools.
    virtual bool IsAtKiosk() = 0;
    /// Laser pointer, magnifier and spotlight with their settings, at a point of the screen.
    virtual HRESULT OpenLightsMenu(int x, int y) = 0;
    /// What the speaker says goes onto the slides.
    virtual bool RecordsVoice() = 0;
    /// Hears all that must happen again for the same show to be seen. Null: nobody does.
    virtual void SetListener(const ShowListener &listener) = 0;
    virtual HRESULT Repeat(const ShowInput &input) = 0;
};
Z_NAMED_IID(IKShowProgress)

/// What the view of a running show hears from its widget.
enum ShowMessage : ULONG { NobodyLooks = 840, SomebodyLooks = 841, ShowRepaint = 844, IgnoreLeftRelease = 855, PressBecameGesture = 856 };

/// Commands that a show understands.
namespace ShowCommand {
enum Id : uint32_t {
    Next = 8000,
    NextSlide = 8001,
    Previous = 8002,
    PreviousSlide = 8003,
    First = 8004,
    Last = 8005,
    AllSlides = 8007,
    LastViewed = 8009,
    SpeakerNotes = 8010,
    Pause = 8011,
    Resume = 8012,
    BlackScreen = 8013,
    WhiteScreen = 8014,
    Help = 8015,
    EndShow = 8016,
    Arrowhead = 8019,
    BallpointPen = 8020,
    WatercolorPen = 8021,
    Highlighter = 8022,
    DrawScribble = 8023,
    DrawLine = 8024,
    DrawWave = 8025,
    DrawRectangle = 8026,
    InkColor = 8027, ///< value: red in the lowest byte, alpha in the highest
    EraserOne = 8028,
    EraserAll = 8029,
    ShowHideInk = 8031,
    EndBlackScreen = 8032,
    RehearsalNext = 8039,
    RehearsalPause = 8040,
    RehearsalRepeat = 8042,
    ReadingMenu = 8045,
    SyncExitShow = 8046,
    LaserPen = 8050,
    LaserPenShortcut = 8051,
    Magnifier = 8052,
    Spotlight = 8053,
    // Values in percent.
    MagnifierScale = 8054,
    MagnifierSize = 8055,
    SpotlightMask = 8056,
    SpotlightSize = 8057,
    MagnifierShortcut = 8058,
    SpotlightShortcut = 8059,
};
}
