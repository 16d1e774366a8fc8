#pragma once
#include "core/base/core_object.h"
#include "core/base/notify_codes.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/application/windows/show/show_bars.h"
#include "vyn/application/windows/show/show_place.h"
#include "vyn/application/windows/window_base.h"

#include <QElapsedTimer>
#include <QPoint>
#include <QRect>

class KVPresentation;
struct IKPlayParameter;
struct IKPlayerControl;
namespace vynoldapi {
struct DocumentWindow;
}

/// The views of one show window.
class KVSlideShowViews : public KCoreObjectVector<IKCoreObjects, vynoldapi::SlideShowView> {
    Z_MAP_BEGIN(KVSlideShowViews)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    /// The active one, else the first.
    vynoldapi::SlideShowView *activeView();
};

/// The window of a running show, for scripts and the program. It draws nothing: the player makes its view, and a
/// widget shows it.
class KVSlideShowWindow : public KVynWinBase, public KCoreObject<vynoldapi::SlideShowWindow> {
    Z_MAP_BEGIN(KVSlideShowWindow)
    Z_ITEM(vynoldapi::SlideShowWindow)
    Z_ITEM(IKSlideShowWindow)
    Z_ITEM(IKVynWindow)
    Z_ITEM(IKWindow)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    enum State { InDocument = 0, FullScreen = 2 };
    /// Numbers that others know. Nobody sees the window of an off-screen show.
    enum Kind { FullScreenShow = 0x1001, PreviewShow, OffscreenShow, ReadingShow };
    /// The place is that of the display, in device pixels. With one reference for the caller; in no collection yet.
    static HRESULT create(KVPresentation *presentation, const QRect &place, IKPlayerControl *player,
        IKPlayParameter *parameter, KVSlideShowWindow **out, Kind kind = FullScreenShow);
    /// Over the page of a pane, in device pixels of that.
    static HRESULT createPreview(KVPresentation *presentation, IKVynView *pane, const QRect &place, IKPlayerControl *player,
        IKPlayParameter *parameter, KVSlideShowWindow **out);
    /// Null unless it is a preview.
    IKVynView *previewPane() const { return m_previewPane.get(); }
    /// The speaker has a desk in a document window. Before the show starts.
    HRESULT prepareDesk() { return m_document.choose(m_presentation, PresenterShowView); }
    /// The document window shows the desk or the show itself, until leave().
    virtual HRESULT enter();
    void leave() { m_document.leave(); }
    /// False: a document window shows it.
    virtual bool hasOwnWidget() const { return true; }
    /// The document window that the show was started from, or the one in front once that is closed. Null without any.
    vynoldapi::DocumentWindow *home() const;
    qint64 secondsSinceStart() const { return m_sinceStart.elapsed() / 1000; }
    void _OnDestroy() override;

    Type getWindowBaseType() const override { return OfShow; }

    // ---- IKWindow, IKSlideShowWindow; device pixels ----
    void SetSize(int width, int height) override;
    void GetSize(int *width, int *height) override;
    void SetPosition(int x, int y) override;
    void GetPosition(int *x, int *y) override;
    void SetDisplayState(int state) override;
    int GetDisplayState() override { return m_displayState; }
    int GetWindowState() override { return m_windowState; }
    void SetWindowState(int state) override;
    IKDocument *GetPresentation() override;
    IKView *GetActiveView() override;
    IKCoreObjects *GetViews() override { return m_views.get(); }
    /// The one of the window that the show was started from.
    IKMainWindow *GetMainWindow() override;
    HRESULT GetCaption(BSTR *out) override;
    HRESULT SetCaption(const WCHAR *text) override;
    ITimer *GetTimer() override;
    void SetAuxPair(int, int) override { }
    void GetAuxPair(int *a, int *b) override;
    int GetWindowKind() override { return m_kind; }
    BOOL QueryActive() override;
    HWND GetHwnd() override { return m_handle; }
    void SetHwnd(HWND window) override { m_handle = window; }
    IKVynWindow *GetDeskWindow() override;
    IKCountDownToolBar *GetCountDownToolBar() override;
    IKRehearsalToolBar *GetRehearsalToolBar() override;

    // ---- vynoldapi::SlideShowWindow; points ----
    HRESULT get_View(vynoldapi::SlideShowView **result) override;
    HRESULT get_Presentation(vynoldapi::_Presentation **result) override;
    HRESULT get_IsFullScreen(VARIANT_BOOL *result) override;
    HRESULT get_Left(float *result) override { return points(m_position.x(), result); }
    HRESULT put_Left(float value) override { return SetPosition(pixels(value), m_position.y()), S_OK; }
    HRESULT get_Top(float *result) override { return points(m_position.y(), result); }
    HRESULT put_Top(float value) override { return SetPosition(m_position.x(), pixels(value)), S_OK; }
    HRESULT get_Width(float *result) override { return points(m_size.width(), result); }
    HRESULT put_Width(float value) override { return SetSize(pixels(value), m_size.height()), S_OK; }
    HRESULT get_Height(float *result) override { return points(m_size.height(), result); }
    HRESULT put_Height(float value) override { return SetSize(m_size.width(), pixels(value)), S_OK; }
    HRESULT get_Active(VARIANT_BOOL *result) override;
    HRESULT Activate() override;
    HRESULT ExitShow() override;
    HRESULT get_HWND(int32_t *result) override;

protected:
    KVSlideShowWindow() { m_sinceStart.start(); }
    virtual ~KVSlideShowWindow() = default;
    /// Makes the view, of a kind that the player knows.
    HRESULT init(KVPresentation *presentation, const QRect &place, State state, int viewKind, IKPlayerControl *player,
        IKPlayParameter *parameter);
    static HRESULT points(int pixels, float *result);
    static int pixels(float points);

    KShowPlace m_document;

private:
    void announce(int code);
    template <class Bar> Bar *bar(zbase::tv_stdptr<Bar> &held, int code);

    KVPresentation *m_presentation = nullptr; ///< owns the show
    vynoldapi::DocumentWindow *m_home = nullptr; ///< may be closed
    zbase::tv_stdptr<KVSlideShowViews> m_views;
    zbase::tv_stdptr<KVCountDownToolBar> m_countDown;
    zbase::tv_stdptr<KVReheraseToolBar> m_rehearsal;
    zbase::tv_stdptr<IKVynView> m_previewPane;
    zbase::tv_stdptr<ITimer> m_timer;
    QElapsedTimer m_sinceStart;
    QPoint m_position;
    QSize m_size { 0, 0 };
    Kind m_kind = FullScreenShow;
    int m_displayState = 1, m_windowState = 0;
    QString m_caption; ///< empty: the document's name
    HWND m_handle = 0;
};
