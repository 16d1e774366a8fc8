#include "vyn/ui/ribbon/transitions/transition_preview.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/legacy_command.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/application/presentation/show/player_module.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/commands/animations/animations.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/transitions/transitions.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/show/player/slide_morph.h"
#include "vyn/show/player/slide_scene.h"
#include "vyn/show/player/transition_painter.h"
#include "vyn/ui/registration.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/pane.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QPainter>
#include <QPointer>
#include <QRandomGenerator>
#include <QTimer>

using zbase::tv_stdptr;

namespace {

KxVynView *slidePane(KxMainWindow *window)
{
    const KxSubWindow *document = window ? window->currentDocumentWindow() : nullptr;
    if (document) {
        for (KxVynView *view : document->findChildren<KxVynView *>()) {
            if (view->isVisible() && (view->paneKind() == SlideView || view->paneKind() == MasterView))
                return view;
        }
    }
    return nullptr;
}

/// In pixels of the view.
QRect slidePlace(KxVynView *view)
{
    const auto pane = zbase::queryInterface<IKPaneInfo>(view->coreView());
    IPaneService *agent = pane ? pane->GetPaneAgent() : nullptr;
    tv_stdptr<ICoordService> coord;
    tv_stdptr<ICoordCore> places;
    QRectF twips;
    if (!agent || FAILED(agent->QueryService(iidOf<ICoordService>(), coord.putVoid()))
        || FAILED(agent->QueryService(iidOf<ICoordCore>(), places.putVoid())) || FAILED(places->GetItemRect(0, &twips)))
        return {};
    QPointF corners[] = { twips.topLeft(), twips.bottomRight() };
    coord->TwipsToDeviceF(corners, 2);
    const double ratio = view->devicePixelRatioF();
    return QRectF(corners[0] / ratio, corners[1] / ratio).toRect();
}

/// Lies over the slide in its pane while something plays. Whatever the user does ends it.
class PreviewPlayer : public QWidget {
public:
    using Paint = std::function<void(QPainter *painter, const QRect &slide, int milliseconds)>;

    PreviewPlayer(KxVynView *view, const QRect &place, int duration, Paint paint)
        : QWidget(view)
        , m_paint(std::move(paint))
        , m_duration(qMax(1, duration))
    {
        setObjectName(Name());
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setGeometry(place);
        auto *timer = new QTimer(this);
        connect(timer, &QTimer::timeout, this, [this] {
            if (m_clock.elapsed() >= m_duration)
                finish();
            else
                update();
        });
        constexpr int FrameTime = 16;
        timer->start(FrameTime);
        m_clock.start();
        qApp->installEventFilter(this);
        show();
    }
    static QString Name() { return QStringLiteral("PreviewPlayer"); }
    PlayedMoment now() const { return moment ? moment(qMin(int(m_clock.elapsed()), m_duration)) : PlayedMoment(); }

    std::function<PlayedMoment(int milliseconds)> moment;

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        m_paint(&painter, rect(), qMin(int(m_clock.elapsed()), m_duration));
    }
    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::KeyPress || event->type() == QEvent::Wheel
            || (event->type() == QEvent::Resize && receiver == parentWidget()))
            finish();
        return false;
    }

private:
    void finish()
    {
        qApp->removeEventFilter(this);
        hide();
        deleteLater();
    }

    Paint m_paint;
    int m_duration;
    QElapsedTimer m_clock;
};

/// Null for the first slide, which comes out of the dark.
ISlideBase *slideBefore(ISlideBase *slide)
{
    auto *own = dynamic_cast<ISlide *>(slide);
    int index = -1;
    if (own)
        own->getPresentation()->slides()->indexOf(own, &index);
    return index > 0 ? own->getPresentation()->slides()->item(index - 1) : nullptr;
}

/// The face plays; below it stands whether changes are played by themselves.
class KxVynSlidePreviewListCommand : public KListCommand {
public:
    using KListCommand::KListCommand;
    void update() override { setEnabled(!isActiveDocumentReadOnly() && slidePane(mainWindow())); }
    void onTriggered() override { playTransition(mainWindow()); }
};

/// The steps of a slide, one after the other without a click, and what had begun at a time.
class StepsInTurn {
public:
    explicit StepsInTurn(const SlideTimeLine &line)
    {
        constexpr double LongestStep = 5000, Pause = 400;
        for (int i = 0; i < line.stepCount(); ++i) {
            m_begins.push_back(duration);
            duration += qMin(line.duration(0, i), LongestStep) + Pause;
        }
    }
    std::vector<PlayedStep> playedAt(double time) const
    {
        std::vector<PlayedStep> played;
        for (size_t i = 0; i < m_begins.size() && m_begins[i] <= time; ++i)
            played.push_back({ 0, int(i), time - m_begins[i] });
        for (size_t i = 0; i + 1 < played.size(); ++i)
            played[i].followedAt = m_begins[i + 1] - m_begins[i];
        return played;
    }
    double duration = 0;

private:
    std::vector<double> m_begins;
};

/// Plays the animations of the slide that is shown.
class KxAnimaPreviewCommand : public KListCommand {
public:
    using KListCommand::KListCommand;
    void update() override
    {
        const auto slide = selection::slide();
        setEnabled(slide && slidePane(mainWindow()) && hasEffects(slide.get()));
    }
    void onTriggered() override { playAnimations(mainWindow()); }
};

const KCommandRegistration<KxAnimaPreviewCommand, KxMainWindow> animations(u"KxAnimaPreviewCommand");
const KCommandRegistration<KxVynSlidePreviewListCommand, KxMainWindow> preview(u"KxVynSlidePreviewListCommand");

}

void playTransition(KxMainWindow *window)
{
    KxVynView *view = slidePane(window);
    const auto slide = selection::slide();
    if (!view || !slide)
        return;
    delete view->findChild<QWidget *>(PreviewPlayer::Name(), Qt::FindDirectChildrenOnly);
    const SlideTransition transition = slideTransition(slide.get());
    TransitionFrame frame;
    frame.seed = QRandomGenerator::global()->generate();
    frame.effect = transition.effect == TransitionEffect::Random ? randomTransition(frame.seed) : transition.effect;
    frame.area = slidePlace(view);
    if (isInstantTransition(frame.effect) || frame.area.isEmpty())
        return;
    const double ratio = view->devicePixelRatioF();
    const auto picture = [&](ISlideBase *shown) {
        QImage image = shown ? paintSlide(shown, frame.area.size() * ratio, SlideView) : QImage();
        image.setDevicePixelRatio(ratio);
        return image;
    };
    frame.from = picture(slideBefore(slide.get()));
    frame.to = picture(slide.get());
    if (auto *own = dynamic_cast<ISlide *>(slide.get()); own && isMorph(frame.effect)) {
        SlideImgGenerator generator(own->getPresentation()->documentLayer(), SlideView);
        frame.morph = std::make_shared<SlideMorph>(
            &generator, dynamic_cast<ISlide *>(slideBefore(own)), own, frame.area.size() * ratio, ratio);
    }
    playSlideSound(transition.sound);
    const int length = transition.length();
    new PreviewPlayer(view, frame.area, length, [frame, length](QPainter *painter, const QRect &slide, int time) {
        TransitionFrame now = frame;
        now.area = slide;
        now.progress = double(time) / length;
        paintTransition(painter, now);
    });
}

static const PreviewPlayer *playerOf(KxMainWindow *window)
{
    const KxVynView *view = slidePane(window);
    const auto *player = view ? view->findChild<QWidget *>(PreviewPlayer::Name(), Qt::FindDirectChildrenOnly) : nullptr;
    return player && player->isVisible() ? static_cast<const PreviewPlayer *>(player) : nullptr;
}

bool isPlayingPreview(KxMainWindow *window)
{
    return playerOf(window);
}

PlayedMoment playedMoment(KxMainWindow *window)
{
    const PreviewPlayer *player = playerOf(window);
    return player ? player->now() : PlayedMoment();
}

/// line: makes the time line of the slide; without steps nothing is played.
template <class Line> static PreviewPlayer *playTimeLine(KxMainWindow *window, Line &&line)
{
    KxVynView *view = slidePane(window);
    const auto shown = selection::slide();
    auto *slide = dynamic_cast<ISlide *>(shown.get());
    const QRect place = view ? slidePlace(view) : QRect();
    if (!slide || place.isEmpty())
        return nullptr;
    delete view->findChild<QWidget *>(PreviewPlayer::Name(), Qt::FindDirectChildrenOnly);
    const double ratio = view->devicePixelRatioF();
    SlideImgGenerator generator(slide->getPresentation()->documentLayer(), SlideView);
    const auto scene = std::make_shared<SlideScene>(&generator, slide, place.size() * ratio, ratio, line(slide));
    const StepsInTurn steps(scene->timeLine());
    if (scene->timeLine().stepCount() == 0)
        return nullptr;
    auto *player = new PreviewPlayer(view, place, int(steps.duration), [scene, steps](QPainter *painter, const QRect &area, int time) {
        scene->paint(painter, area.topLeft(), steps.playedAt(time));
    });
    player->moment = [steps, first = scene->timeLine().beginsByItself() ? 0 : 1](int time) {
        const std::vector<PlayedStep> played = steps.playedAt(time);
        constexpr double Second = 1000;
        return played.empty() ? PlayedMoment() : PlayedMoment { played.back().step + first, played.back().time / Second };
    };
    return player;
}

void playAnimations(KxMainWindow *window)
{
    playTimeLine(window, [](ISlide *slide) { return SlideTimeLine(slide); });
}

void playChangedAnimations(KxMainWindow *window)
{
    const auto application = KxApplication::coreApplication();
    tv_stdptr<IKSettings> settings;
    if (!application || FAILED(application->queryService(iidOf<IKSettings>(), settings.putVoid())) || !settings
        || !settings->number(Setting::PlayAutoPreviewEffect))
        return;
    const std::vector<int> chosen = animations::selected();
    PreviewPlayer *player = playTimeLine(window, [&chosen](ISlide *slide) {
        SlideTiming timing(slide);
        for (EffectSequence &sequence : timing.sequences) {
            auto &effects = sequence.effects;
            effects.erase(std::remove_if(effects.begin(), effects.end(),
                              [&](const AnimationEffect &effect) { return std::find(chosen.begin(), chosen.end(), effect.id()) == chosen.end(); }),
                effects.end());
        }
        return SlideTimeLine(slide, timing);
    });
    // Its clicks aren't those of the slide.
    if (player)
        player->moment = nullptr;
}

void playPreset(KxMainWindow *window, const AnimationPreset &preset)
{
    const auto timing = animations::preview(preset);
    if (timing)
        playTimeLine(window, [&timing](ISlide *slide) { return SlideTimeLine(slide, *timing); });
}

void playChangedTransition(KxMainWindow *window)
{
    if (transitions::isPreviewed())
        playTransition(window);
}

/// The mark beside a thumbnail plays what it stands for.
void registerSlidePreview()
{
    ViewTools::get().playShownSlide = [] {
        KxMainWindow *window = KxApplication::instance()->currentMainWindow();
        const auto slide = selection::slide();
        if (slide && hasEffects(slide.get()))
            playAnimations(window);
        else
            playTransition(window);
    };
}
