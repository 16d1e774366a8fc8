#pragma once
#include "core/base/core_object.h"
#include "core/layer/view.h"
#include "modules/player/ink.h"
#include "modules/player/show_order.h"
#include "modules/player/slide_pictures.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/show/player/slide_actions.h"
#include "vyn/show/player/transition_painter.h"

#include <QColor>
#include <QTimer>

#include <optional>

/// What people see of a running show: paints its slides, one after the other, and takes mouse and keys.
class KShowView : public KViewEventImpl<IShellViewEvent>,
                  public KCoreObject<KViewBase<vynoldapi::SlideShowView>>,
                  public IKShowProgress {
    Z_MAP_BEGIN(KShowView)
    Z_ITEM(vynoldapi::SlideShowView)
    Z_ITEM(IKVynView)
    Z_ITEM(IKView)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IViewEvent)
    Z_ITEM_AS(IGeneralEvent, IViewEvent)
    Z_ITEM(IShellViewEvent)
    Z_ITEM(IActionTarget)
    Z_ITEM(IDataPump)
    Z_ITEM(IKShowProgress)
    Z_MAP_END
public:
    HRESULT init(IKPlayerCtrlPara *show);
    void play();
    /// Lets go of the document. Nothing moves any more.
    void stop();
    void _OnDestroy() override { stop(); }

    // ---- The view; pixels of the widget ----
    void SetClientSize(int width, int height) override;
    void GetClientSize(int *width, int *height) override;
    IKWindow *GetWindow() override;
    IKDocument *GetPresentation() override;
    IViewEvent *GetViewEvent() override { return this; }
    IActionTarget *GetActionTarget() override { return this; }
    int GetKind() override { return PresenterShowView; }
    HRESULT GetShownSlide(IUnknown **out) override;

    HRESULT GetNextSlide(ISlide **out) override;

    // ---- For scripts ----
    HRESULT get_Slide(vynoldapi::_Slide **result) override;
    HRESULT get_RangeKind(int32_t *result) override;
    HRESULT get_SlideShowName(BSTR *result) override;
    HRESULT GotoSlide(int32_t index) override;
    HRESULT Next() override { return run(ShowCommand::Next); }
    HRESULT Previous() override { return run(ShowCommand::Previous); }
    HRESULT First() override { return run(ShowCommand::First); }
    HRESULT Last() override { return run(ShowCommand::Last); }
    HRESULT Exit() override { return run(ShowCommand::EndShow); }

    // ---- Input ----
    HRESULT OnPaint(zpt::PainterExt *painter) override;
    HRESULT OnMouse(int action, int button, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT OnEvent(ULONG code, ZVALUE a, ZVALUE b) override;
    HRESULT OnSecondEvent(ULONG code, ZVALUE a, ZVALUE b) override;
    HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments) override;

protected:
    KShowView() = default;
    virtual ~KShowView() = default;

private:
    class DocumentEvents;

    HRESULT run(uint32_t command);
    void finish();
    enum Entrance { WithTransition, AtOnce };
    void showSlide(Entrance entrance);
    /// Nothing moves any more; the slide stays for its time.
    void settle();
    void pass(int milliseconds);
    /// Notes how long the rehearsed slide took.
    void noteTime();
    bool isRehearsal() const { return m_show->GetAdvanceMode() == IKPlayerCtrlPara::Rehearsal; }
    void startClock(int milliseconds);
    void stopClock();
    void cover(const QColor &color);
    void moveOn();
    void documentChanged();
    void prepareNext();
    void showPointer();
    /// Null where nothing happens.
    const SlideAction *actionAt(const QPoint &point);
    void follow(const SlideAction &action);
    /// returns: afterwards the show goes on where it was left.
    void playNamedShow(const QString &name, bool returns);
    void openMenu(const QPoint &point);
    void usePen(bool on);
    /// True when the pen takes the mouse.
    bool drawInk(uint32_t action, int button, ZAV_ShiftState shift, const QPoint &point);
    bool typeDigit(ULONG key);
    bool goToNumber(int number);
    QRect slideRect() const;
    void resize(double ratio);

    zbase::tv_stdptr<IKPlayerCtrlPara> m_show; ///< null once the show is over
    zbase::tv_stdptr<IKPresentationInfo> m_document;
    zbase::tv_stdptr<IPresentationEvent> m_events;
    std::optional<ShowOrder> m_order;
    std::vector<ShowOrder> m_left; ///< shows that go on after the present one
    std::optional<SlidePictures> m_pictures;
    QSize m_size { 0, 0 };
    double m_ratio = 1;
    QImage m_frame; ///< null: black
    std::optional<TransitionFrame> m_transition; ///< while it runs
    int m_length = 0, m_passed = 0; ///< milliseconds, of the transition or of the slide's own time
    int m_clock = -1;
    std::vector<std::pair<zbase::tv_stdptr<ISlide>, int>> m_times; ///< milliseconds of each slide, while rehearsing
    zbase::tv_stdptr<ISlide> m_timed; ///< whose time runs
    int m_spent = 0;
    bool m_paused = false, m_advancesOnClick = true;
    QColor m_cover; ///< a screen of one colour that hides the slide
    std::optional<std::vector<SlideAction>> m_actions; ///< of the slide, once the pointer moves over it
    int m_typed = 0; ///< number of a slide
    ShowInk m_ink;
    bool m_pen = false; ///< the pointer draws
    bool m_ignoresClick = false, m_pointerOff = false;
    QTimer m_preparing, m_pointerRests;
};
