/*
 * Makes one continuous recording and cuts it into a sound for each slide. begin, end and setPaused
 * collect parts, each a slide with the span of time in which it was spoken to. finish stops the
 * recorder and has cut write a file for each slide from its parts, and insert puts these files on
 * the slides, so it has something to do only after finish. Parts count milliseconds on m_time,
 * while the recording may have set in later, which cut has to make up for.
 */
#include "modules/player/narration.h"

#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/automation/shapes/arrange.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QDataStream>
#include <QFile>

#include <algorithm>

using zbase::tv_stdptr;

constexpr int Header = SoundRecorder::Header, Frame = 2; ///< bytes

static qint64 bytesOf(qint64 milliseconds)
{
    // The division comes before Frame, so the result is always whole samples. At a rate of 44100,
    // 15 ms are 661 samples or 1322 bytes; the other order would give 1323 and split a sample.
    return milliseconds * SoundRecorder::Rate / 1000 * Frame;
}

/// Of the shapes, by which a later recording finds them.
static const QString kName = QStringLiteral("Narration");

void Narration::begin(ISlide *slide)
{
    // This closes the part of the slide before, also when no slide follows.
    end();
    if (!slide)
        return;
    // Only the first slide starts the recorder. Clock and recorder then run on through changes of
    // slide and pauses.
    if (!m_time.isValid()) {
        m_recorder.start(m_folder.filePath(QStringLiteral("All.wav")));
        m_time.start();
    }
    m_slide = slide;
    m_from = m_time.elapsed();
}

void Narration::end()
{
    // During a pause m_slide is still set, so that speaking can go on there later, but no part
    // comes of it.
    if (m_slide && !m_isPaused)
        m_parts.push_back({ m_slide, m_from, m_time.elapsed() });
    m_slide.reset();
}

void Narration::setPaused(bool paused)
{
    // end() resets m_slide, so the slide is kept here for begin().
    const tv_stdptr<ISlide> slide = m_slide;
    if (m_isPaused == paused)
        return;
    // end() has to see the old value. When a pause starts at 4000, the part up to 4000 is still
    // stored; when it ends at 6000, the span between is dropped and a new part begins.
    end();
    m_isPaused = paused;
    begin(slide.get());
}

void Narration::forget(ISlide *slide)
{
    m_parts.erase(std::remove_if(m_parts.begin(), m_parts.end(), [slide](const Part &part) { return part.slide == slide; }), m_parts.end());
    // The recording can't be taken back, so the slide's current part simply starts again from now.
    if (m_slide == slide)
        m_from = m_time.elapsed();
}

void Narration::finish()
{
    // This needs the running clock, so it comes before m_time is made invalid.
    end();
    if (!m_time.isValid())
        return;
    const qint64 length = m_time.elapsed();
    m_time.invalidate();
    if (!m_recorder.stop())
        return;
    // The size of the file shows how late the sound set in: if the clock ran 10000 ms and the file
    // holds 9700, late is 300.
    QFile all(m_recorder.path());
    if (!all.open(QIODevice::ReadOnly))
        return;
    // It takes a moment until the microphone is open.
    const qint64 late = qMax<qint64>(0, length - (all.size() - Header) * 1000 / bytesOf(1000));
    for (const Part &part : m_parts) {
        // cut gathers all parts of a slide at once, so a slide that came several times is done at
        // its first part.
        if (!hasSound(part.slide.get()))
            cut(part.slide.get(), &all, late);
    }
}

void Narration::cut(ISlide *slide, QFile *all, qint64 late)
{
    QByteArray samples;
    for (const Part &part : m_parts) {
        if (part.slide != slide)
            continue;
        // What lies before the first sample becomes silence. With late at 300, a part from 0 to
        // 2000 gets 300 ms of zeros and then 1700 ms from the start of the samples. A part that
        // ends before 300 is silence throughout.
        const qint64 from = qMax(part.from, late);
        samples.append(int(bytesOf(qMin(from, part.to) - part.from)), '\0');
        if (from < part.to && all->seek(Header + bytesOf(from - late)))
            samples += all->read(bytesOf(part.to - from));
    }
    // Whoever only passes by says nothing.
    constexpr int Least = 500;
    // The limit holds for all visits to the slide together, not for each part.
    if (samples.size() < bytesOf(Least))
        return;
    QFile file(m_folder.filePath(QStringLiteral("Narration %1.wav").arg(m_sounds.size() + 1)));
    if (!file.open(QIODevice::WriteOnly))
        return;
    constexpr quint16 Plain = 1, Channels = 1, Bits = 16;
    QDataStream out(&file);
    // WAV numbers are little-endian, while QDataStream writes big-endian unless told otherwise.
    out.setByteOrder(QDataStream::LittleEndian);
    out.writeRawData("RIFF", 4);
    // RIFF counts what follows its first 8 bytes. The fields written here come to 44 bytes, which
    // Header has to match; 1000 bytes of samples then give 1036.
    out << quint32(samples.size() + Header - 8);
    out.writeRawData("WAVEfmt ", 8);
    out << quint32(16) << Plain << Channels << quint32(SoundRecorder::Rate) << quint32(SoundRecorder::Rate * Frame) << quint16(Frame) << Bits;
    out.writeRawData("data", 4);
    out << quint32(samples.size());
    out.writeRawData(samples.constData(), samples.size());
    // A full disk may show only when the buffer is flushed. The slide then gets no sound, and the
    // others are still tried.
    if (file.flush() && out.status() == QDataStream::Ok)
        m_sounds.emplace_back(slide, file.fileName());
}

/// What says how the sound of a slide is played.
static MarkupElement *playedSound(KEzuOperation &timing, unsigned shape)
{
    // The medium leads only to a const element, so its id is used to find the node that may be
    // changed.
    const MarkupElement *use = timing.medium(shape), *time = use ? use->child("p:cTn") : nullptr;
    return time ? timing.findNode(int(time->number("id"))) : nullptr;
}

static constexpr char IsNarration[] = "isNarration";

bool Narration::isNarration(const drawing::AbstractShape *shape)
{
    if (!shape->hasMedia())
        return false;
    // The name is enough for sounds that insert added. The mark in the timing also finds those
    // with another name.
    if (shape->getOriginalName() == kName)
        return true;
    KEzuOperation timing(getSlideBase(shape));
    const MarkupElement *sound = playedSound(timing, shape->id());
    return sound && sound->isOn(IsNarration);
}

bool Narration::hasSound(const ISlide *slide) const
{
    return std::any_of(m_sounds.begin(), m_sounds.end(), [slide](const auto &sound) { return sound.first.get() == slide; });
}

static void removeOld(VynShapeTree *page)
{
    // Backwards, because deleting a child moves those behind it.
    for (int i = page->childCount() - 1; i >= 0; --i) {
        drawing::AbstractShape *shape = page->childAt(i);
        if (Narration::isNarration(shape))
            deleteShape(shape);
    }
}

HRESULT Narration::insert(IKPresentationInfo *document) const
{
    const auto presentation = zbase::queryInterface<vynoldapi::_Presentation>(document);
    HRESULT hr = presentation ? S_OK : E_FAIL;
    // Whoever speaks wants to be heard.
    tv_stdptr<ISlideShowSettings> settings;
    // The settings are reached through the first slide. If they can't be had, the sounds are
    // inserted all the same.
    if (const auto model = m_sounds.empty() ? nullptr : m_sounds.front().first->getPresentation(); model && SUCCEEDED(model->getSlideShowSettings(settings.put())) && settings)
        settings->SetShowWithoutNarration(false);
    for (auto sound = m_sounds.begin(); SUCCEEDED(hr) && sound != m_sounds.end(); ++sound) {
        using namespace oldapi;
        ISlide *slide = sound->first.get();
        // This has to come before the new shape is added, which will carry the same name and would
        // be deleted, too.
        removeOld(slide->getShapeTree());
        tv_stdptr<vynoldapi::Shapes> shapes;
        tv_stdptr<vynoldapi::Shape> added;
        hr = createShapes(presentation.get(), slide->getShapeTree(), shapes.put());
        // In the corner, where its sign hides nothing.
        constexpr float Corner = 60;
        float width = 0, height = 0;
        slide->getPresentation()->pageSetup()->getSlideWidth(&width);
        slide->getPresentation()->pageSetup()->getSlideHeight(&height);
        // The sound is stored in the document and not linked, as its file lies in a temporary
        // folder. On a slide of 960 by 540 points it is placed at 900, 480.
        if (SUCCEEDED(hr))
            hr = shapes->AddMediaObject(zbase::tv_bstr(sound->second).get(), zavFalse, zavTrue, width / TwipsPerPoint - Corner,
                height / TwipsPerPoint - Corner, -1, -1, added.put());
        // added can't be used after a failure. Slides that were done before keep their new sound.
        if (FAILED(hr))
            break;
        added->put_Name(zbase::tv_bstr(kName).get());
        KEzuOperation timing(slide);
        const unsigned id = getCoreShapeOfApiShape(added.get())->id();
        KMovieInformation playback = mediaPlayback(timing, id);
        playback.startsByItself = playback.isHidden = true;
        playback.place = KMovieInformation::First;
        setMediaPlayback(timing, id, false, playback, 0);
        // The mark goes onto the node that setMediaPlayback has prepared, so it has to follow that
        // call.
        if (MarkupElement *played = playedSound(timing, id))
            played->set(IsNarration, 1);
        hr = timing.store();
    }
    return hr;
}
