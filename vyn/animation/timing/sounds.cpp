/*
 * Finds sounds, compares them and turns them into parts of a file. The table of built-in sounds
 * links names to file names, soundOfFile() takes in WAV bytes, and ownSounds() walks the media
 * store and then the slides for whatever isn't built in. ownSounds() relies on isSameAs() to list
 * a sound once, while partOfSound() compares bytes alone and keeps a static memory of the parts it
 * has made.
 */
#include "vyn/animation/timing/sounds.h"

#include "core/base/files.h"
#include "core/base/ptr.h"
#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/runtime/dirs.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"

#include <QFile>
#include <QFileInfo>

#include <algorithm>

const std::array<BuiltInSound, 19> &builtInSounds()
{
    static const std::array<BuiltInSound, 19> sounds { {
        { "explode.wav", 111, "Explosion" },
        { "suction.wav", 123, "Suction" },
        { "hammer.wav", 121, "Hammer" },
        { "type.wav", 101, "Typewriter" },
        { "click.wav", 119, "Click" },
        { "voltage.wav", 124, "Voltage" },
        { "chimes.wav", 106, "Chime" },
        { "wind.wav", 125, "Wind" },
        { "drumroll.wav", 110, "Drum Roll" },
        { "applause.wav", 108, "Applause" },
        { "laser.wav", 104, "Laser" },
        { "whoosh.wav", 103, "Whoosh" },
        { "arrow.wav", 116, "Arrow" },
        { "cashreg.wav", 100, "Cash Register" },
        { "push.wav", 122, "Push" },
        { "breeze.wav", 118, "Breeze" },
        { "coin.wav", 120, "Coin" },
        { "bomb.wav", 117, "Bomb" },
        { "camera.wav", 105, "Camera" },
    } };
    return sounds;
}

QString BuiltInSound::path() const
{
    WCHAR path[1024];
    _zav_GetFilePath(ResourceSound, wstr(QLatin1String(file)), path, int(std::size(path)));
    return toQString(path);
}

const BuiltInSound *findBuiltInSound(const QString &name)
{
    // Three names fit: the text shown now, its source and the file name. The first sound with a
    // match wins, and the pointer stays valid because the table is static.
    for (const BuiltInSound &sound : builtInSounds()) {
        // Macros come from people with other languages, too.
        for (const QString &known : { sound.name.text(), QString::fromUtf8(sound.name.source), QString::fromLatin1(sound.file) }) {
            if (!name.compare(known, Qt::CaseInsensitive))
                return &sound;
        }
    }
    return nullptr;
}

bool KEzuSoundEffect::isSameAs(const KEzuSoundEffect &other) const
{
    if (kind != other.kind)
        return false;
    // For None and StopsPrevious the kind says it all. For Plays, the same data pointer and name
    // settle it without reading; two sounds without data are equal by name here, too.
    if (kind != Plays || (data == other.data && name == other.name))
        return true;
    return name == other.name && data && other.data && isSameContent(*data, *other.data);
}

KEzuSoundEffect soundOfFile(const QString &path)
{
    QFile file(path);
    if (!openToRead(file))
        return {};
    // Files hold the sounds of slides and effects as WAV; whatever else stood there would make them invalid.
    const QByteArray bytes = file.readAll();
    // A WAV file has RIFF in bytes 0 to 3, a size in 4 to 7 and WAVE in 8 to 11. With fewer than
    // 12 bytes mid() gives less than four, so short files fail here as well.
    if (!bytes.startsWith("RIFF") || bytes.mid(8, 4) != "WAVE")
        return {};
    const QString name = QFileInfo(path).fileName();
    return { KEzuSoundEffect::Plays, name, zbase::byteSource(bytes, name) };
}

zbase::ByteSourcePtr partOfSound(const KEzuSoundEffect &sound)
{
    static std::vector<std::weak_ptr<const zbase::ByteSource>> known;
    // The sound must have data. What already lies under ppt/ goes back as it is and isn't
    // remembered.
    if (sound.data->name().startsWith(QLatin1String("ppt/")))
        return sound.data;
    const QByteArray bytes = sound.data->read();
    // Only weak references are kept, so a part lives as long as somebody holds it, and the dead
    // ones are dropped before the search.
    known.erase(std::remove_if(known.begin(), known.end(), [](const auto &own) { return own.expired(); }), known.end());
    for (const auto &one : known) {
        const zbase::ByteSourcePtr own = one.lock();
        if (own && own->read() == bytes)
            return own;
    }
    const zbase::ByteSourcePtr made = zbase::byteSource(bytes, QStringLiteral("ppt/media/audio1.wav"));
    known.push_back(made);
    return made;
}

std::vector<KEzuSoundEffect> ownSounds(IPresentation *presentation)
{
    constexpr size_t Most = 1000; // people choose one from a list
    std::vector<KEzuSoundEffect> found;
    const auto add = [&found](const KEzuSoundEffect &sound) {
        // The cheap tests come first and the comparison with all found so far comes last, as it
        // may read contents. The limit bounds that work, too.
        if (found.size() < Most && sound.kind == KEzuSoundEffect::Plays && sound.data && !sound.name.isEmpty() && !findBuiltInSound(sound.name)
            && std::none_of(found.begin(), found.end(), [&](const KEzuSoundEffect &other) { return sound.isSameAs(other); }))
            found.push_back(sound);
    };
    zbase::tv_stdptr<IKDrawingDataMgr> store;
    if (SUCCEEDED(presentation->getDrawingDataManager(store.put())) && store) {
        for (const auto &medium : store->media()) {
            if (medium->mediaKind() == MediaSound)
                add({ KEzuSoundEffect::Plays, medium->text(MediaName), medium->data() });
        }
    }
    int count = 0;
    presentation->slides()->getCount(&count);
    for (int i = 0; i < count; ++i) {
        ISlide *slide = presentation->slides()->item(i);
        add(slideTransition(slide).sound);
        const auto timing = timingOf(slide);
        for (const KEzuSequence &sequence : timing ? timing->sequences : std::vector<KEzuSequence>()) {
            for (const KEzuEffect &effect : sequence.effects)
                add(timing->soundOf(effect));
        }
    }
    return found;
}
