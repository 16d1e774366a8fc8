/*
 * Keeps account of what plays while a show is turned into pictures, on a clock that counts
 * pictures instead of real time. Media on slides get a Graph that behaves like a player; sounds of
 * slides and effects share one voice. FilmedMedia::step moves the clock and then each graph, which
 * takes its next picture from a decoder or notices its end. A stretch of sound goes into m_sounds
 * when it stops, so that list is complete only after finish.
 */
#include "vyn/show/video/filmed_media.h"

#include "core/base/com_object.h"
#include "core/base/file_units.h"
#include "core/base/files.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/shape.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/show/video/film_source.h"

#include <algorithm>
#include <cmath>

// While m_state is Playing, m_film is set: Resume refuses without it, and forgetFilm stops the
// graph, which still notes its last sound there, before it drops the pointer. GetPosition and note
// rely on that.
class FilmedMedia::Graph : public IKMediaGraph {
    Z_MAP_BEGIN(Graph)
    Z_ITEM(IKMediaGraph)
    Z_MAP_END
public:
    void init(FilmedMedia *film, const QString &file, const QSize &size, const MediaRequest &request, qint64 length)
    {
        m_changed = request.changed;
        m_film = film;
        m_file = file;
        m_size = size;
        m_settings = request.settings;
        m_length = length;
    }
    /// The film is complete.
    void forgetFilm()
    {
        Stop();
        m_film = nullptr;
    }

    HRESULT Run() override
    {
        SetPosition(0);
        return Resume();
    }
    // Each pause while playing closes one HeardSound, and Resume begins the next by setting
    // m_begins. Seeking and new settings go through the same pair, so one stretch has one start,
    // one volume and one cut.
    HRESULT Pause() override
    {
        if (m_state == Playing)
            note();
        if (m_state != Stopped)
            m_state = Paused;
        return S_OK;
    }
    HRESULT Resume() override
    {
        if (!m_film || m_state == Playing)
            return m_film ? S_OK : E_FAIL;
        if (m_isOver)
            SetPosition(0);
        m_begins = m_film->now();
        m_state = Playing;
        return S_OK;
    }
    HRESULT Stop() override
    {
        Pause();
        SetPosition(0);
        m_picture = {};
        m_state = Stopped;
        return S_OK;
    }
    HRESULT SetPosition(qint64 time) override
    {
        const bool plays = m_state == Playing;
        Pause();
        m_position = double(std::max<qint64>(0, time));
        m_isOver = false;
        m_source.reset();
        return plays ? Resume() : S_OK;
    }
    qint64 GetPosition() override { return qint64(m_position + (m_state == Playing ? m_film->now() - m_begins : 0)); }
    // Of 10000 ms, cuts of 2000 at the start and 1000 at the end leave 7000. An unknown length
    // gives 0, and then step goes by the decoder alone; a sound plays on until it is stopped.
    qint64 GetDuration() override { return qMax<qint64>(0, m_length - qint64(m_settings.cut.start) - qint64(m_settings.cut.end)); }
    /// What is over keeps its last picture, though not on other slides.
    State GetState() override { return m_isOver ? Stopped : m_state; }
    Error GetError() override { return NoError; }
    HRESULT SetSettings(const MediaSettings &settings) override
    {
        const bool plays = m_state == Playing;
        Pause(); // the rest sounds otherwise
        m_settings = settings;
        return plays ? Resume() : S_OK;
    }
    MediaSettings GetSettings() override { return m_settings; }
    QImage GetPicture() override { return m_picture; }

    bool isMoving() const { return m_state == Playing && m_size.isValid(); }
    void step()
    {
        if (m_state != Playing)
            return;
        // Each decoder is a program of its own. Beyond so many a film keeps its poster, and is heard.
        constexpr int MostDecoders = 30;
        const auto decodes = [](const auto &graph) { return graph->m_state == Playing && graph->m_source; };
        // This graph has no decoder yet, so with 29 others at work it still gets the thirtieth.
        // Nothing makes m_size valid again: once it is cleared, the graph is treated as a sound
        // for the rest of the film.
        if (m_size.isValid() && !m_source && std::count_if(m_film->m_graphs.begin(), m_film->m_graphs.end(), decodes) >= MostDecoders)
            m_size = {};
        const qint64 length = GetDuration();
        bool isAtEnd = length > 0 && GetPosition() >= length;
        if (m_size.isValid() && !isAtEnd) {
            if (!m_source)
                m_source = std::make_unique<FilmSource>(m_file, m_size, m_film->m_rate, m_settings.cut.start + m_position);
            m_picture = m_source->next();
            isAtEnd = m_source->isOver();
        }
        // A sound repeats itself in the sound track.
        if (!isAtEnd || (m_settings.loops && !m_size.isValid()))
            return;
        if (m_settings.loops) {
            // This pauses and resumes, so each round of a looping film becomes a HeardSound of its
            // own.
            SetPosition(0);
        } else if (m_settings.rewinds) {
            Stop();
        } else {
            Pause();
            m_isOver = true;
        }
        m_changed();
    }

protected:
    virtual ~Graph() = default;

private:
    void note()
    {
        HeardSound heard;
        heard.file = m_file;
        heard.begins = m_begins;
        heard.length = m_film->now() - m_begins;
        // m_position counts from the end of the cut, heard.from from the beginning of the file:
        // with a cut of 2000 and a pause after 3000, the next stretch starts at 5000.
        heard.from = m_settings.cut.start + m_position;
        heard.cutEnd = m_settings.cut.end;
        // A sound resumed in the middle would otherwise swell a second time.
        heard.fadeIn = m_position > 0 ? 0 : m_settings.cut.fadeIn;
        heard.fadeOut = m_settings.cut.fadeOut;
        heard.volume = m_settings.isMuted ? 0 : m_settings.volume / 100.0;
        heard.loops = m_settings.loops;
        m_position += heard.length;
        // A sound of 7000 ms that looped for 16000 goes on at 2000 next time, as two whole rounds
        // are taken off.
        if (m_settings.loops && GetDuration() > 0)
            m_position = std::fmod(m_position, double(GetDuration()));
        m_film->m_sounds.add(heard);
    }

    FilmedMedia *m_film = nullptr;
    QString m_file;
    QSize m_size; ///< of its pictures; invalid: a sound
    MediaSettings m_settings;
    std::function<void()> m_changed;
    qint64 m_length = 0; ///< 0: unknown
    State m_state = Stopped;
    double m_position = 0; ///< when it began to play last
    double m_begins = 0; ///< in the film
    bool m_isOver = false; ///< its last picture stays
    std::unique_ptr<FilmSource> m_source;
    QImage m_picture;
};

FilmedMedia::FilmedMedia(const QSize &size, int picturesPerSecond)
    : m_size(size)
    , m_rate(picturesPerSecond)
{
}

FilmedMedia::~FilmedMedia()
{
    finish();
}

QString FilmedMedia::fileOf(const zbase::ByteSourcePtr &data, const QString &name)
{
    // Keyed by address, so a source used on many slides is copied once. The entry holds the source
    // too, so its address can't pass to another one meanwhile. The number is the count after
    // insertion: a third source called song.mp3 becomes 3.mp3. A copy that failed is remembered as
    // an empty path and isn't tried again.
    const auto [found, isNew] = m_files.try_emplace(data.get());
    if (isNew) {
        const QString path = m_copies.filePath(QString::number(m_files.size()) + QLatin1Char('.') + name.section(QLatin1Char('.'), -1).left(5));
        QFile file(path);
        const bool isWritten = file.open(QIODevice::WriteOnly) && data->copyTo([&file](const QByteArray &piece) { return file.write(piece) == piece.size(); });
        found->second = { data, isWritten ? path : QString() };
    }
    return found->second.second;
}

/// Sounds are mixed when all pictures are made. In a shared folder, others may have put a link to private ones in their place by then.
QString FilmedMedia::heldFile(const drawing::AbstractShape *shape, const QString &path)
{
    std::unique_ptr<QFile> &file = m_linked[path];
    if (!file)
        file = std::make_unique<QFile>(path);
    // A file that is open already skips the first check, but what was really opened is checked on
    // each call, since the answer also depends on shape. The path handed out is taken from the
    // open file, not from the name it was found by.
    const bool isOpen = file->isOpen() || (links::mayTravel(shape, path) && openToRead(*file));
    return isOpen && links::mayTravel(shape, QFile::symLinkTarget(pathOfNameless(*file))) ? pathOfNameless(*file) : QString();
}

void FilmedMedia::endVoice()
{
    if (m_voice.file.isEmpty())
        return;
    m_voice.length = m_now - m_voice.begins;
    m_sounds.add(std::exchange(m_voice, {}));
}

void FilmedMedia::play(const KEzuSoundEffect &sound)
{
    // None leaves the sound before it going. Another kind than Plays, or one without data, only
    // ends it.
    if (sound.kind == KEzuSoundEffect::None)
        return;
    endVoice();
    if (sound.kind != KEzuSoundEffect::Plays || !sound.data)
        return;
    m_voice.file = fileOf(sound.data, sound.name);
    m_voice.begins = m_now;
    m_voice.loops = sound.loops;
    m_voice.volume = sound.isMuted ? 0 : sound.volume;
}

void FilmedMedia::createGraph(const drawing::AbstractShape *shape, const MediaRequest &request, IKMediaGraph **out)
{
    const QString file = request.medium->data()
        ? fileOf(request.medium->data(), request.medium->text(MediaName))
        : heldFile(shape, links::fileOfMedium(request.folder, request.medium));
    QSize size;
    if (request.medium->mediaKind() == MediaVideo) {
        // The shape's share of the page, in pixels of the film: half the width and a third of the
        // height of 1920 x 1080 give 960 x 360.
        const QSizeF page = pageSizeOf(shape), own = pageRectOf(shape).size();
        QSizeF shown(own.width() / page.width() * m_size.width(), own.height() / page.height() * m_size.height());
        KEzuOperation timing(getSlideBase(shape));
        if (mediaPlayback(timing, shape->id()).fillsScreen)
            shown.scale(m_size, Qt::KeepAspectRatio);
        // Of one that shows only a small part, the rest would be huge.
        constexpr double Most = 4096;
        const QSizeF whole = drawing::wholePicture(drawing::pictureOf(shape), { QPointF(), shown }).size();
        // Rounds down to even pixels between 2 and 4096: 853.3 becomes 852, 5000 becomes 4096 and
        // 1 becomes 2.
        const auto even = [Most](double length) { return qMax(2, int(qMin(length, Most) / 2) * 2); };
        size = { even(whole.width()), even(whole.height()) };
    }
    // Only who plays to the end of the file needn't know where that is.
    const qint64 length = request.settings.cut.end > 0 || request.settings.cut.fadeOut > 0 || request.settings.loops ? lengthOfMedium(request.medium, file) : 0;
    auto *graph = zbase::KComObject<Graph>::create();
    graph->init(this, file, size, request, length);
    m_graphs.emplace_back(graph);
    *out = graph;
}

void FilmedMedia::step()
{
    // Worked out from the count each time, so that rounding doesn't add up: at 30 a second,
    // picture 100 stands at 3333.3 ms. The graphs read this time, so it moves before they do.
    m_now = double(++m_pictures) * MsPerSecond / m_rate;
    for (const auto &graph : m_graphs)
        graph->step();
}

void FilmedMedia::finish()
{
    endVoice();
    for (const auto &graph : m_graphs)
        graph->forgetFilm();
    m_graphs.clear();
}

bool FilmedMedia::hasChanged() const
{
    // m_nextChange starts as infinity, so without expectChange only films that move count. Sounds
    // and films left without a decoder don't.
    return m_now >= m_nextChange || std::any_of(m_graphs.begin(), m_graphs.end(), [](const auto &graph) { return graph->isMoving(); });
}
