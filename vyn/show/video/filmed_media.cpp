#include "vyn/show/video/filmed_media.h"

#include "core/drawing/data_mgr.h"
#include "core/drawing/shape.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/model/shapes/shape_tree.h"

#include <QDir>
#include <QFile>
#include <QUrl>

#include <algorithm>

FilmedMedia::FilmedMedia(const QString &folder, const QSize &size, int picturesPerSecond)
    : m_folder(folder)
    , m_size(size)
    , m_rate(picturesPerSecond)
{
}

QString FilmedMedia::fileOf(const zbase::ByteSourcePtr &data, const QString &name)
{
    const auto [found, isNew] = m_files.try_emplace(data.get());
    if (isNew) {
        const QString path = m_copies.filePath(QString::number(m_files.size()) + QLatin1Char('.') + name.section(QLatin1Char('.'), -1).left(5));
        QFile file(path);
        const QByteArray bytes = data->read();
        const bool isWritten = file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size();
        found->second = { data, isWritten ? path : QString() };
    }
    return found->second.second;
}

void FilmedMedia::endVoice(double now)
{
    if (!m_voice)
        return;
    m_voice->length = now - m_voice->begins;
    m_sounds.add(*m_voice);
    m_voice.reset();
}

void FilmedMedia::play(const SlideSound &sound, double now)
{
    if (sound.kind == SlideSound::None)
        return;
    endVoice(now);
    if (sound.kind != SlideSound::Plays || !sound.data)
        return;
    m_voice.emplace();
    m_voice->file = fileOf(sound.data, sound.name);
    m_voice->begins = now;
    m_voice->loops = sound.loops;
    m_voice->volume = sound.isMuted ? 0 : sound.volume;
}

void FilmedMedia::end(Playing *playing, double now)
{
    if (playing->isPaused)
        return;
    HeardSound heard = playing->sound;
    heard.length = now - heard.begins;
    m_sounds.add(heard);
    // Where it goes on, should somebody wish so.
    playing->sound.from += heard.length;
    playing->isPaused = true;
}

void FilmedMedia::run(ISlide *slide, const SlideCue &cue, const MediaUse &use, double now)
{
    play(cue.sound, now);
    drawing::AbstractShape *shape = cue.shape && !cue.command.isEmpty() ? slide->getShapeTree()->find(cue.shape) : nullptr;
    IKExObjAtom *medium = shape ? shape->media() : nullptr;
    if (!medium)
        return;
    const auto found = std::find_if(m_playing.begin(), m_playing.end(),
        [&](const auto &playing) { return playing->slide == slide && playing->shape == cue.shape; });
    Playing *playing = found == m_playing.end() ? nullptr : found->get();
    const bool toggles = cue.command == QLatin1String("togglePause");
    if (cue.command == QLatin1String("stop") || cue.command == QLatin1String("pause") || (toggles && playing && !playing->isPaused)) {
        if (playing)
            end(playing, now);
        if (playing && cue.command == QLatin1String("stop"))
            m_playing.erase(found);
        return;
    }
    if (playing && toggles) {
        playing->sound.begins = now;
        playing->isPaused = false;
        return;
    }
    if (playing) {
        end(playing, now);
        m_playing.erase(found);
    }
    constexpr double Second = 1000;
    const MediaCut cut = mediaCutOf(medium);
    const QString link = medium->text(MediaLink);
    const QUrl url(link);
    auto fresh = std::make_unique<Playing>(Playing { slide, cue.shape, use.slides });
    HeardSound &sound = fresh->sound;
    sound.file = medium->data() ? fileOf(medium->data(), medium->text(MediaName))
                                : QDir(m_folder).absoluteFilePath(url.isLocalFile() ? url.toLocalFile() : QUrl::fromPercentEncoding(link.toUtf8()));
    sound.begins = now;
    sound.from = cut.start + cue.command.section(QLatin1Char('('), 1).section(QLatin1Char(')'), 0, 0).toDouble() * Second;
    sound.cutEnd = cut.end;
    sound.fadeIn = cut.fadeIn;
    sound.fadeOut = cut.fadeOut;
    sound.volume = use.isMuted ? 0 : use.volume;
    sound.loops = use.loops;
    if (medium->mediaKind() == MediaVideo) {
        const QSizeF part(pageRectOf(shape).width() / pageSizeOf(shape).width(), pageRectOf(shape).height() / pageSizeOf(shape).height());
        const auto even = [](double length) { return qMax(2, int(length / 2) * 2); };
        fresh->film = std::make_unique<FilmSource>(
            sound.file, QSize(even(part.width() * m_size.width()), even(part.height() * m_size.height())), m_rate, sound.from);
    }
    m_playing.push_back(std::move(fresh));
}

void FilmedMedia::step()
{
    for (const auto &playing : m_playing) {
        if (playing->film && !playing->isPaused)
            playing->picture = playing->film->next();
    }
}

void FilmedMedia::leaveSlide(double now)
{
    for (size_t i = m_playing.size(); i-- > 0;) {
        if (--m_playing[i]->slidesLeft > 0)
            continue;
        end(m_playing[i].get(), now);
        m_playing.erase(m_playing.begin() + int(i));
    }
}

void FilmedMedia::finish(double now)
{
    endVoice(now);
    for (const auto &playing : m_playing)
        end(playing.get(), now);
    m_playing.clear();
}

bool FilmedMedia::hasFilms() const
{
    return std::any_of(m_playing.begin(), m_playing.end(), [](const auto &playing) { return playing->film && !playing->isPaused && !playing->film->isOver(); });
}

MediumLooks FilmedMedia::looks(ISlide *slide) const
{
    return [this, slide](unsigned shape) {
        for (const auto &playing : m_playing) {
            if (playing->slide == slide && playing->shape == shape)
                return MediumLook { playing->picture, true };
        }
        return MediumLook();
    };
}
