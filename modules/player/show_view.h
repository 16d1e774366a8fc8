#pragma once
#include "core/base/core_object.h"
#include "core/base/notify_records.h"
#include "core/drawing/web_page_medium.h"
#include "core/layer/drop_target.h"
#include "core/layer/view.h"
#include "modules/player/media_room.h"
#include "modules/player/moving_pictures.h"
#include "modules/player/narration.h"
#include "modules/player/podium_input.h"
#include "modules/player/pointer.h"
#include "modules/player/rehearsal.h"
#include "modules/player/show_media.h"
#include "modules/player/show_monitor.h"
#include "modules/player/show_order.h"
#include "modules/player/show_scenes.h"
#include "modules/player/sound_player.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/show/player/slide_actions.h"
#include "vyn/show/player/transition_painter.h"

#include <QElapsedTimer>
#include <QTimer>

#include <map>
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

    // In a pane of a document window: that one's, since its widget was made over it. Where the speaker's mouse is, his.
    ICursor *GetCursor() override;
    IZAVDropTargetManager *GetDropTargetManager() override { return m_drops.get(); }
    ITimer *GetTimer() override { return m_pane ? m_pane->GetTimer() : Base::GetTimer(); }
    HRESULT InvalidateRect(const QRect *rect) override;
    void MapToGlobal(int *x, int *y) override;

    // ---- For the speaker ----
    HRESULT GetRehearsalTimes(int *slide, int *total) override;
    HRESULT GetShowSlides(IKShowSlides **out) override;
    int GetIndex() override { return m_order ? m_order->index() : 0; }
    int GetNextIndex() override;
    HRESULT GoTo(int index) override;
    HRESULT PlayNamedShow(const QString &name, bool returns) override;
    HRESULT GetPlayedClick(int *click, int *milliseconds) override;
    bool CanGoBack() override { return m_order && (m_order->before() || m_nextStep > 0); }
    HRESULT CreatePodium(IKView *pane, IViewEvent **out) override;
    IZAVDropTargetManager *GetDropsOfPane() override { return m_podium ? m_podiumDrops.get() : m_drops.get(); }
    bool RecordsVoice() override { return m_show && m_show->RecordsNarration(); }
    bool IsAtKiosk() override { return m_show && m_show->GetShowType() == IKPlayerCtrlPara::AtKiosk; }
    HRESULT OpenLightsMenu(int x, int y) override;
    void SetListener(const ShowListener &listener) override;
    HRESULT Repeat(const ShowInput &input) override;
    /// What the audience sees now, in a view of the show's size.
    void paintFrame(QPainter *painter);
    bool isCovered() const { return m_cover.isValid(); }
    /// Where the slide lies in that view.
    QRect slideRect() const;
    /// Points are those of the audience's view.
    HRESULT takeMouse(bool ofSpeaker, int action, int button, ZAV_ShiftState shift, const QPoint &point);

    // ---- For scripts ----
    HRESULT get_Slide(vynoldapi::_Slide **result) override;
    HRESULT get_RangeKind(int32_t *result) override;
    HRESULT get_SlideShowName(BSTR *result) override;
    HRESULT GotoSlide(int32_t index) override;
    HRESULT Next() override { return run(ShowCommand::Next); }
    HRESULT Previous() override { return run(ShowCommand::Previous); }
    HRESULT First() override { return run(ShowCommand::First); }
    HRESULT Last() override { return run(ShowCommand::Last); }
    HRESULT Exit() override;

    // ---- Input ----
    HRESULT OnPaint(zpt::PainterExt *painter) override;
    HRESULT OnMouse(int action, int button, ZAV_ShiftState shift, int x, int y) override
    {
        return takeMouse(false, action, button, shift, { x, y });
    }
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT OnEvent(ULONG code, ZVALUE a, ZVALUE b) override;
    HRESULT OnSecondEvent(ULONG code, ZVALUE a, ZVALUE b) override;
    HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments) override;
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;

protected:
    KShowView() = default;
    virtual ~KShowView() = default;

private:
    using Base = KViewBase<vynoldapi::SlideShowView>;
    class DocumentEvents;

    // ---- Playing ----
    /// The slide; in a preview whatever is edited.
    ISlideBase *page() const;
    std::shared_ptr<const SlideScene> sceneOfPage();
    enum Entrance {
        WithTransition = ShowInput::WithTransition,
        AtOnce = ShowInput::AtOnce,
        Finished = ShowInput::Finished,
        AsLeft = ShowInput::AsLeft,
        Resumed = ShowInput::Resumed,
        Unasked = ShowInput::Unasked
    };
    /// Finished: with all that its steps do, as somebody sees it who comes back. AsLeft: with its transition, and what clicks on
    /// shapes have done to it in this show. Resumed: its own steps, too, and it goes on with the next one.
    /// Unasked: at once, but a black screen stays black. seed: of a random transition.
    void showSlide(Entrance entrance, unsigned seed = newSeed());
    static unsigned newSeed();
    /// Who comes back hears and sees again what began with the slide, unless it still plays.
    void cueOwnMedia();
    /// Who jumps into the middle of a chapter hears its music.
    void joinMusic();
    /// The slide has come: what begins by itself begins.
    void arrive();
    /// The slide may have lost animations since they played.
    void forgetLostSteps();
    /// The next step of the slide; false when there is none.
    bool playNextStep();
    void playStep(int sequence, int step);
    bool takeBackStep();
    bool isMoving() const;
    /// Effects go on with time. Behind a black screen they wait.
    bool isPlaying() const { return m_scene && !m_cover.isValid() && (isMoving() || !m_cues.empty()); }
    /// Nothing moves any more; the slide stays for its time.
    void settle();
    /// Moves what moves, else settles.
    void goOn();
    /// After how many milliseconds the slide gives way by itself; -1: not now.
    int ownTime() const;
    /// Nobody turns the slides of a kiosk: one without a time and without buttons stays as long as the one before it. Else -1.
    int lentTime();
    void pass(int milliseconds);
    void moveOn();
    void moveBack();
    /// After the present call, as keys and clicks need it.
    void finish();
    /// At once; then asks what becomes of drawings and times.
    void finishNow();
    void startClock(int milliseconds);
    void stopClock();
    /// event: a PresentationEvent. page: that changed; null: maybe several.
    void documentChanged(uint32_t event, const ISlideBase *page);
    void prepareNext();
    /// Unless something moves, which would stand still meanwhile.
    void prepareSoon();
    void announce(int code);
    /// Notes how long the rehearsed slide took.
    void noteTime();
    /// How far the show is behind a slide.
    int slidesSince(ISlideBase *slide) const;
    /// The time since the clock rang belongs to the slide, too.
    void countTick();
    /// Which click plays the next step.
    int nextClick() const;
    bool hasRehearsedClick() const { return !isRehearsal() && nextClick() >= 0 && size_t(nextClick()) < m_clicks.size(); }
    void setPaused(bool paused);
    bool isRehearsal() const { return m_show->GetAdvanceMode() == IKPlayerCtrlPara::Rehearsal; }

    // ---- To be shown again ----
    void note(ShowInput::Kind kind, const QVariantList &values = {}) const
    {
        if (m_listener)
            m_listener(kind, values);
    }
    void noteLight() const;
    QPointF partOf(const QPoint &point) const;
    QPoint pointOf(const QPointF &part) const;
    /// What a bar may do to it is noted, too.
    zbase::tv_stdptr<IKMediaGraph> graphForBar(unsigned shape);
    void repeatMedium(unsigned shape, const QString &command);
    void playSound(const KEzuSoundEffect &sound);

    // ---- Commands ----
    HRESULT run(uint32_t command);
    HRESULT runTool(uint32_t command);
    /// Off, On or Impossible; Unknown for what the show can't do.
    enum CommandState { Off, On, Impossible, Unknown };
    CommandState stateOf(uint32_t command) const;
    int *valueOf(uint32_t command);
    void cover(const QColor &color);
    void uncover();
    void restUnseen();
    /// What pens draw on now.
    InkSheet sheet() const;
    /// Drawn on the slide in earlier shows, as far as it may be erased.
    std::vector<drawing::AbstractShape *> keptInk() const;
    void choose(ShowPointer::Tool tool);
    void choosePen(InkStroke::Pen pen);
    void setArrow(ShowPointer::Visibility arrow);
    void openMenu(const QPoint &point);
    void popUp(class QMenu *menu, const QPoint &corner);
    /// Does nothing when the show is over by then.
    class QAction *addChoice(QMenu *menu, const char *name, bool isOn, const std::function<void()> &act);
    void fillPointerMenu(QMenu *menu);
    void fillLightsMenu(QMenu *menu);
    void chooseSlide();
    /// returns: afterwards the show goes on where it was left.
    /// Links that lead out of a named show end it: the show around it goes on from there.
    bool goByLink(ISlide *slide);
    /// Kiosks wait, also under shows that their visitors have opened.
    void noteVisitor();
    /// A visitor may only look on: it moves on by its times or plays something, and not for ever.
    bool endsByItself() const;
    /// A kiosk, for the next visitor.
    void beginAnew();
    /// Another show goes on after this one.
    bool isAwaited() const;
    /// Back to the last show that waits for the end of this one.
    bool resumeLeft();
    bool goToNumber(int number);

    // ---- Mouse and keys ----
    void showPointer();
    void updateCursor();
    /// That takes clicks there; 0 for none. above: only of what lies over that action.
    unsigned shapeAt(const QPoint &point, const SlideAction *above = nullptr) const;
    /// A click there begins effects.
    bool beginsSomething(const QPoint &point) const;
    /// Null where nothing happens.
    const SlideAction *actionAt(const QPoint &point, SlideAction::Event event);
    void follow(const SlideAction &action);
    /// opened: called once people have agreed and it is open.
    void followLink(const ClickedLink &link);
    void hover(const QPoint &point);
    /// For the video or sound under the pointer.
    void showMediaBar(const QPoint &point);
    void hideMediaBar();
    /// Plays what a click there plays: an action, a step or a video. False when there is nothing.
    bool clickObject(const QPoint &point);
    void playTriggered(int sequence);
    /// For those who can't click on a video or sound: plays or pauses the one that was begun, else the next one. False when there is none.
    bool playByKey();
    /// The middles of all places that take clicks, as they are read.
    std::vector<QPoint> clickPlaces();
    /// For those who can't click there: the pointer goes to the next place, where Enter clicks. False behind the last one.
    bool pointToNext(bool isForward);
    QString placeInWords(const QPoint &point);
    void togglePause(unsigned medium);
    /// Neither a page of the web nor somebody's narration.
    const drawing::AbstractShape *ownMedium(ISlideBase *slide, unsigned medium) const;
    /// They come onto the slide. Null: only tells whether they may.
    bool takePictures(const QMimeData &pictures, const QPoint *point);
    /// Effects may wait for a moment of a film.
    void followMedia();
    void runMedia(unsigned shape, const QString &command);
    void runMedia(ISlideBase *slide, const SlideTimeLine &timeLine, unsigned shape, const QString &command);
    /// So that films and sounds begin at their moment, and not when they have been read.
    void openMedia(const std::vector<SlideCue> &cues);
    void describeMedium(const ShowMedia::Playing &playing, const drawing::AbstractShape *object, zavVynSldShowWinMediaNotify *notice) const;
    void tellMedia();
    /// That lies there; without an address when none does.
    ClickedWebPage webPageAt(const QPoint &point);
    /// True when a tool takes the mouse.
    bool useTool(uint32_t action, int button, ZAV_ShiftState shift, const QPoint &point);
    void backUpInk() const;
    void dropStroke();
    bool typeDigit(ULONG key);

    // ---- Painting ----
    void resize(double ratio);
    MediumLooks mediumLooks() const;
    void paintSlide(QPainter *painter, const QRect &place, const SlideScene &scene);
    /// That go on from slides before.
    void paintFormerFilms(QPainter *painter);
    QString stepsForMonitor() const;

    zbase::tv_stdptr<IKPlayerCtrlPara> m_show; ///< null once the show is over
    zbase::tv_stdptr<IKPreviewPara> m_preview; ///< null in a real show
    zbase::tv_stdptr<IKFilmPara> m_film; ///< null unless it becomes a film
    ShowListener m_listener;
    zbase::tv_stdptr<IKPresentationInfo> m_document;
    zbase::tv_stdptr<IKView> m_pane; ///< null in a window of its own
    zbase::tv_stdptr<KPodiumInput> m_podium; ///< null unless the speaker has a desk
    zbase::tv_stdptr<IZAVDropTargetManager> m_drops, m_podiumDrops;
    bool m_isSpeakersMouse = false; ///< that moved last
    zbase::tv_stdptr<IPresentationEvent> m_events;
    std::optional<ShowOrder> m_order;
    zbase::tv_stdptr<ISlide> m_lost; ///< deleted while it was shown; null once people have turned to another
    struct LeftShow {
        ShowOrder order;
        bool goesOn; ///< after the present one
    };
    std::vector<LeftShow> m_left; ///< the shows around the present one

    std::optional<ShowScenes> m_scenes;
    std::shared_ptr<const SlideScene> m_scene; ///< null: black
    bool m_hasBegun = false;
    std::vector<PlayedStep> m_played;
    std::map<ISlide *, std::vector<PlayedStep>> m_leftSteps; ///< what had played when a slide was left, for those who come back
    int m_nextStep = 0; ///< of those that a click on the slide plays
    struct PendingCue {
        SlideCue cue; ///< its time counts from now
        int sequence;
    };
    std::vector<PendingCue> m_cues; ///< still to come
    std::optional<ShowMedia> m_media;
    SoundPlayer m_sounds;
    std::optional<MovingPictures> m_pictures;
    struct ToldMedium {
        ShowMedia::Playing playing; ///< its slide may be gone
        zavVynSldShowWinMediaNotify notice;
    };
    std::vector<ToldMedium> m_toldMedia; ///< that play

    QSize m_size { 0, 0 };
    double m_ratio = 1;
    std::optional<TransitionFrame> m_transition; ///< while it runs
    int m_lentTime = -1; ///< to a slide without one
    int m_length = 0, m_passed = 0; ///< milliseconds, of the transition or of the slide's own time
    int m_clock = -1;
    bool m_paused = false, m_advancesOnClick = true;
    bool m_isUnseen = false; ///< other windows hide it
    bool m_rests = false; ///< until somebody sees it

    std::optional<ShowMonitor> m_monitor; ///< only of a real show
    std::shared_ptr<RoomMaker> m_mediaRooms; ///< the same
    std::shared_ptr<Narration> m_narration; ///< null unless the speaker records one
    RehearsedSlides m_rehearsed; ///< before the present one
    zbase::tv_stdptr<ISlide> m_timed; ///< whose time runs
    int m_spent = 0, m_coming = 0;
    std::vector<int> m_clicks; ///< of the slide: as they come while rehearsing, or as they were rehearsed
    int m_firstClick = 0; ///< while rehearsing: the step that the first of them played
    QElapsedTimer m_tick; ///< since the clock rang

    QColor m_cover; ///< a screen of one colour that hides the slide
    std::optional<std::vector<SlideAction>> m_actions; ///< of the slide, once the pointer moves over it
    unsigned m_controlled = 0; ///< the medium that has a bar
    QPointF m_hovered { -1, -1 }; ///< middle of the action that the mouse has just reached
    int m_typed = 0; ///< number of a slide
    bool m_pointsByKey = false; ///< the last key brought the pointer to its place
    ShowInk m_ink;
    bool m_showsInk = true;
    ShowPointer m_pointer;
    bool m_ignoresClick = false;
    const class QMenu *m_menu = nullptr; ///< the show's own that is open
    QTimer m_preparing, m_pointerRests, m_bookmarks;
    QTimer m_nextMinute; ///< for dates and times on slides
    QTimer m_alone; ///< of a kiosk that nobody touches
    static inline std::vector<KShowView *> s_kiosks; ///< that begin anew
};
