// A show that happens again: what is noted while it is given, and how that is done once more.
#include "core/base/com_object.h"
#include "core/drawing/shape.h"
#include "modules/player/show_view.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/show/video/filmed_media.h"

#include <QRandomGenerator>

using zbase::tv_stdptr;

namespace {

/// Does what it is told, and tells.
class NotedGraph : public IKMediaGraph {
    Z_MAP_BEGIN(NotedGraph)
    Z_ITEM(IKMediaGraph)
    Z_MAP_END
public:
    // Has to come before any other call, as each of them uses the graph, and the commands also the
    // note.
    void init(IKMediaGraph *graph, std::function<void(const QString &)> note)
    {
        m_graph = graph;
        m_note = std::move(note);
    }
    HRESULT Run() override { return tell("run", m_graph->Run()); }
    HRESULT Pause() override { return tell("pause", m_graph->Pause()); }
    HRESULT Resume() override { return tell("resume", m_graph->Resume()); }
    HRESULT Stop() override { return tell("stop", m_graph->Stop()); }
    // Commands are noted as a word and, where needed, a number behind a space, as in "seek 1500".
    // repeatMedium() takes them apart again.
    HRESULT SetPosition(qint64 time) override { return tell(QStringLiteral("seek %1").arg(time), m_graph->SetPosition(time)); }
    HRESULT SetSettings(const MediaSettings &settings) override
    {
        // Muted is noted as volume 0, so a repeated show is silent too without a second value.
        return tell(QStringLiteral("volume %1").arg(settings.isMuted ? 0 : settings.volume), m_graph->SetSettings(settings));
    }
    // Questions change nothing, so they aren't noted.
    qint64 GetPosition() override { return m_graph->GetPosition(); }
    qint64 GetDuration() override { return m_graph->GetDuration(); }
    State GetState() override { return m_graph->GetState(); }
    Error GetError() override { return m_graph->GetError(); }
    MediaSettings GetSettings() override { return m_graph->GetSettings(); }
    QImage GetPicture() override { return m_graph->GetPicture(); }

protected:
    virtual ~NotedGraph() = default;

private:
    HRESULT tell(const QString &command, HRESULT result) const
    {
        // The graph has already done the command by now, as arguments are worked out before the
        // call. It is noted even if it failed.
        m_note(command);
        return result;
    }
    HRESULT tell(const char *command, HRESULT result) const { return tell(QLatin1String(command), result); }

    tv_stdptr<IKMediaGraph> m_graph;
    std::function<void(const QString &)> m_note;
};

}

unsigned KShowView::newSeed()
{
    // Sixteen bits, 0 to 65535, pass unchanged through the int that Repeat() reads. The same seed
    // has to reach showSlide() again for a random transition to come out alike.
    return unsigned(QRandomGenerator::global()->generate() & 0xFFFF);
}

void KShowView::playSound(const KEzuSoundEffect &sound)
{
    if (m_film)
        m_film->GetMedia()->play(sound);
    else
        m_preview ? SoundPlayer::preview(sound) : m_sounds.play(sound);
}

// Places are noted as parts of the slide, so that they fit a window of another size. With a slide
// from x = 100 and 800 wide, 300 becomes 0.25, which pointOf() turns into 400 on a slide from 0
// and 1600 wide. An empty slide gives the origin instead of a division by zero.
QPointF KShowView::partOf(const QPoint &point) const
{
    const QRect slide = slideRect();
    return slide.isEmpty() ? QPointF() : QPointF(double(point.x() - slide.x()) / slide.width(), double(point.y() - slide.y()) / slide.height());
}

QPoint KShowView::pointOf(const QPointF &part) const
{
    const QRect slide = slideRect();
    return slide.topLeft() + QPointF(part.x() * slide.width(), part.y() * slide.height()).toPoint();
}

void KShowView::noteLight() const
{
    // Pens and the eraser are noted as the arrow, since strokes have notes of their own. Repeat()
    // reads the values in this same order.
    note(ShowInput::Light, { m_pointer.isLight() ? m_pointer.tool : ShowPointer::Arrow, m_pointer.lights.laserColor, m_pointer.lights.magnification,
                               m_pointer.lights.magnifierSize, m_pointer.lights.darkness, m_pointer.lights.spotSize, partOf(m_pointer.at) });
}

// Needs a scene. With a listener the graph comes wrapped, so that what is done through the bar is
// noted; without one, or without a graph, it is returned as it is.
tv_stdptr<IKMediaGraph> KShowView::graphForBar(unsigned shape)
{
    // The path without its last part: "/a/b/c" gives "/a/b".
    const QString folder = m_show->GetDocumentPath().section(QLatin1Char('/'), 0, -2);
    tv_stdptr<IKMediaGraph> graph(m_media->graphOf(page(), shape, m_scene->timeLine().mediaUse(shape), folder));
    if (!m_listener || !graph)
        return graph;
    const auto noted = zbase::adoptPtr(zbase::KComObject<NotedGraph>::create());
    // The listener is copied, so a graph handed out earlier goes on telling the one it was made
    // with.
    noted->init(graph.get(), [listener = m_listener, shape](const QString &command) { listener(ShowInput::Medium, { shape, command }); });
    return tv_stdptr<IKMediaGraph>(noted.get());
}

void KShowView::repeatMedium(unsigned shape, const QString &command)
{
    const tv_stdptr<IKMediaGraph> graph = m_scene ? graphForBar(shape) : tv_stdptr<IKMediaGraph>();
    if (!graph)
        return;
    // What stands behind the first space; 0 for commands without a number.
    const int value = command.section(QLatin1Char(' '), 1).toInt();
    if (command == QLatin1String("run")) {
        graph->Run();
    } else if (command == QLatin1String("resume")) {
        graph->Resume();
    } else if (command.startsWith(QLatin1String("seek "))) {
        graph->SetPosition(value);
    } else if (command.startsWith(QLatin1String("volume "))) {
        MediaSettings settings = graph->GetSettings();
        settings.volume = value;
        settings.isMuted = false;
        graph->SetSettings(settings);
    } else {
        // Pause and stop come here and take the same way as the commands of the slide's cues.
        runMedia(shape, command);
    }
}

void KShowView::SetListener(const ShowListener &listener)
{
    m_listener = listener;
    if (!m_listener || !m_order)
        return;
    // What there is already.
    int id = 0;
    if (m_order->slide())
        m_order->slide()->getSlideId(&id);
    // Whoever starts to listen in the middle gets the present state as if it had just been given.
    // The slide has to come first, because showing it takes away steps and cover.
    note(ShowInput::ToSlide, { id, m_transition ? WithTransition : AtOnce, m_transition ? m_transition->seed : 0 });
    for (const PlayedStep &step : m_played)
        note(ShowInput::ToStep, { step.sequence, step.step });
    if (m_cover.isValid())
        note(ShowInput::Cover, { m_cover });
    for (const InkStroke &stroke : m_ink.strokes()) {
        // Strokes on other sheets are left out, as Repeat() draws on the sheet that is shown.
        if (!(stroke.sheet == sheet()))
            continue;
        note(ShowInput::InkBegin, { stroke.pen, stroke.form, stroke.color, stroke.points.first() });
        for (int i = 1; i < stroke.points.size(); ++i)
            note(ShowInput::InkDraw, { stroke.points[i] });
    }
    noteLight();
}

// Does a noted input once more. Values that are missing read as 0, false or empty. An unknown
// slide or step gives E_INVALIDARG before anything is shown, and E_FAIL means that the show is
// over.
HRESULT KShowView::Repeat(const ShowInput &input)
{
    if (!m_order)
        return E_FAIL;
    const QVariantList &values = input.values;
    const auto number = [&](int i) { return values.value(i).toInt(); };
    switch (input.kind) {
    case ShowInput::ToSlide: {
        tv_stdptr<ISlide> slide;
        if (!number(0))
            m_order->goToEnd();
        else if (FAILED(m_show->object<IPresentation>()->slides()->getById(number(0), slide.put())) || !m_order->go(slide.get()))
            return E_INVALIDARG;
        showSlide(Entrance(number(1)), unsigned(number(2)));
        return S_OK;
    }
    case ShowInput::ToStep:
        if (!m_scene || !m_scene->timeLine().has(number(0), number(1)))
            return E_INVALIDARG;
        // Set before playStep(), as playNextStep() does it. Repeating step 2 makes step 3 the next
        // one, even if steps between were left out.
        if (!number(0))
            m_nextStep = number(1) + 1;
        playStep(number(0), number(1));
        return S_OK;
    case ShowInput::StepBack: return takeBackStep() ? S_OK : S_FALSE;
    case ShowInput::Cover:
        uncover();
        m_cover = values.value(0).value<QColor>();
        restUnseen();
        // The new cover decides whether the slide's time may run, so the clock is set anew after
        // it.
        goOn();
        break;
    case ShowInput::Light:
        m_pointer.tool = ShowPointer::Tool(number(0));
        m_pointer.lights.laserColor = number(1);
        m_pointer.lights.magnification = number(2);
        m_pointer.lights.magnifierSize = number(3);
        m_pointer.lights.darkness = number(4);
        m_pointer.lights.spotSize = number(5);
        m_pointer.at = pointOf(values.value(6).toPointF());
        break;
    case ShowInput::InkBegin:
        m_ink.begin({ sheet(), InkStroke::Pen(number(0)), InkStroke::Form(number(1)), values.value(2).value<QColor>() }, values.value(3).toPointF());
        break;
    case ShowInput::InkDraw: m_ink.draw(values.value(0).toPointF()); break;
    case ShowInput::InkErase:
        // No place given means the whole sheet.
        if (values.isEmpty())
            m_ink.erase(sheet());
        else
            m_ink.eraseAt(sheet(), values.value(0).toPointF());
        break;
    case ShowInput::InkShown: m_showsInk = values.value(0).toBool(); break;
    case ShowInput::Hold: return run(values.value(0).toBool() ? ShowCommand::Pause : ShowCommand::Resume);
    case ShowInput::Medium: repeatMedium(unsigned(number(0)), values.value(1).toString()); break;
    }
    // For the inputs that don't return above; slides and steps ask for their painting themselves.
    InvalidateRect(nullptr);
    return S_OK;
}
