#include "vyn/animation/timing/slide_transition.h"

#include "core/layer/change_hints.h"
#include "core/markup/xml_reader.h"
#include "core/store/atom.h"
#include "vyn/animation/presets/inherited_effects.h"
#include "vyn/animation/timing/transition_markup.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QRegularExpression>

using namespace xml::literals;

namespace {

constexpr char Place[] = "transition";
constexpr char SoundRelation[] = "http://schemas.openxmlformats.org/officeDocument/2006/relationships/audio";

/// Parts that the markup refers to lie beside it under this and the id of their relationship.
QString partPlace(const QString &id)
{
    return QLatin1String(Place) + QLatin1Char('#') + id;
}

/// What waits until somebody switches it on again: a time, and a sound's loop. Also the number that a script gave for the
/// effect. Other programs pass by.
constexpr char Resting[] = "{0C7B6D0E-4B7C-4D43-9E0B-3C6D3D1C8F52}";

void readResting(xml::Reader &extensions, KEzuSlideTransition *transition)
{
    for (xml::Children extension(extensions); extension.next();) {
        if (extensions.string("uri"_x) != QLatin1String(Resting))
            continue;
        for (xml::Children own(extensions); own.next();) {
            transition->restingTime = int(qBound<int64_t>(0, extensions.integer("time"_x), 24 * 3600 * 1000));
            transition->sound.loops |= extensions.boolean("loops"_x);
            transition->scriptNumber = int(extensions.integer("number"_x));
        }
    }
}

QByteArray withResting(const QByteArray &markup, const KEzuSlideTransition &transition)
{
    static const QRegularExpression old(QStringLiteral("<p:ext [^>]*uri=\"") + QRegularExpression::escape(QLatin1String(Resting)) + QStringLiteral("\".*?</p:ext>")),
        emptyList(QStringLiteral("<((?:[\\w.-]+:)?)extLst[^>]*></\\1extLst>")), listEnd(QStringLiteral("(</(?:[\\w.-]+:)?extLst>)")),
        end(QStringLiteral("(</(?:[\\w.-]+:)?transition>)"));
    QString text = QString::fromLatin1(markup).remove(old).remove(emptyList); // one byte is one character
    const bool loops = transition.sound.loops && transition.sound.kind != KEzuSoundEffect::Plays;
    if (!loops && transition.restingTime <= 0 && !transition.scriptNumber)
        return text.toLatin1();
    const QString space = QStringLiteral(" xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\""),
                  own = QStringLiteral("<p:ext%1 uri=\"%2\"><vyn:resting xmlns:vyn=\"urn:vyn:animation\" time=\"%3\" loops=\"%4\" number=\"%5\"/></p:ext>")
                            .arg(space, QLatin1String(Resting)).arg(transition.restingTime).arg(int(loops)).arg(transition.scriptNumber);
    if (text.contains(listEnd))
        text.replace(listEnd, own + QLatin1String("\\1"));
    else
        text.replace(end, QStringLiteral("<p:extLst%1>%2</p:extLst>\\1").arg(space, own));
    return text.toLatin1();
}

/// An effect as files write it: element, its attributes, and the extension that it comes from.
struct Markup {
    int effect;
    const char *element, *attributes = "", *extension = "p";

    bool isExtended() const { return qstrcmp(extension, "p"); }
    /// Names and values.
    std::vector<std::pair<QByteArray, QByteArray>> values() const
    {
        std::vector<std::pair<QByteArray, QByteArray>> all;
        for (const QByteArray &one : QByteArray(attributes).split(' ')) {
            if (const int end = one.indexOf('='); end > 0)
                all.emplace_back(one.left(end), one.mid(end + 1));
        }
        return all;
    }
};

// The first row of an element is what it means without attributes.
constexpr Markup kEffects[] = {
    { 257, "cut" },
    { 258, "cut", "thruBlk=1" },
    { 513, "random" },
    { 769, "blinds", "dir=horz" },
    { 770, "blinds", "dir=vert" },
    { 1025, "checker", "dir=horz" },
    { 1026, "checker", "dir=vert" },
    { 1281, "cover", "dir=l" },
    { 1282, "cover", "dir=u" },
    { 1283, "cover", "dir=r" },
    { 1284, "cover", "dir=d" },
    { 1285, "cover", "dir=lu" },
    { 1286, "cover", "dir=ru" },
    { 1287, "cover", "dir=ld" },
    { 1288, "cover", "dir=rd" },
    { 1537, "dissolve" },
    { 3849, "fade" },
    { 1793, "fade", "thruBlk=1" },
    { 2049, "pull", "dir=l" },
    { 2050, "pull", "dir=u" },
    { 2051, "pull", "dir=r" },
    { 2052, "pull", "dir=d" },
    { 2053, "pull", "dir=lu" },
    { 2054, "pull", "dir=ru" },
    { 2055, "pull", "dir=ld" },
    { 2056, "pull", "dir=rd" },
    { 2305, "randomBar", "dir=horz" },
    { 2306, "randomBar", "dir=vert" },
    { 2565, "strips", "dir=lu" },
    { 2566, "strips", "dir=ru" },
    { 2567, "strips", "dir=ld" },
    { 2568, "strips", "dir=rd" },
    { 2817, "wipe", "dir=l" },
    { 2818, "wipe", "dir=u" },
    { 2819, "wipe", "dir=r" },
    { 2820, "wipe", "dir=d" },
    { 3073, "zoom", "dir=out" },
    { 3074, "zoom", "dir=in" },
    { 3585, "split", "orient=horz dir=out" },
    { 3586, "split", "orient=horz dir=in" },
    { 3587, "split", "orient=vert dir=out" },
    { 3588, "split", "orient=vert dir=in" },
    { 3845, "circle" },
    { 3846, "diamond" },
    { 3847, "comb", "dir=horz" },
    { 3848, "comb", "dir=vert" },
    { 3850, "newsflash" },
    { 3851, "plus" },
    { 3853, "push", "dir=l" },
    { 3852, "push", "dir=d" },
    { 3854, "push", "dir=r" },
    { 3855, "push", "dir=u" },
    { 3856, "wedge" },
    { 3860, "wheel", "spokes=4" },
    { 3857, "wheel", "spokes=1" },
    { 3858, "wheel", "spokes=2" },
    { 3859, "wheel", "spokes=3" },
    { 3861, "wheel", "spokes=8" },
    { 3862, "wheelReverse", "spokes=1", "p14" },
    { 3863, "vortex", "dir=l", "p14" },
    { 3864, "vortex", "dir=u", "p14" },
    { 3865, "vortex", "dir=r", "p14" },
    { 3866, "vortex", "dir=d", "p14" },
    { 3867, "ripple", "dir=center", "p14" },
    { 3868, "ripple", "dir=ru", "p14" },
    { 3869, "ripple", "dir=lu", "p14" },
    { 3870, "ripple", "dir=ld", "p14" },
    { 3871, "ripple", "dir=rd", "p14" },
    { 3872, "glitter", "dir=l pattern=diamond", "p14" },
    { 3873, "glitter", "dir=u pattern=diamond", "p14" },
    { 3874, "glitter", "dir=r pattern=diamond", "p14" },
    { 3875, "glitter", "dir=d pattern=diamond", "p14" },
    { 3876, "glitter", "dir=l pattern=hexagon", "p14" },
    { 3877, "glitter", "dir=u pattern=hexagon", "p14" },
    { 3878, "glitter", "dir=r pattern=hexagon", "p14" },
    { 3879, "glitter", "dir=d pattern=hexagon", "p14" },
    { 3880, "gallery", "dir=l", "p14" },
    { 3881, "gallery", "dir=r", "p14" },
    { 3882, "conveyor", "dir=l", "p14" },
    { 3883, "conveyor", "dir=r", "p14" },
    { 3885, "doors", "dir=horz", "p14" },
    { 3884, "doors", "dir=vert", "p14" },
    { 3887, "window", "dir=horz", "p14" },
    { 3886, "window", "dir=vert", "p14" },
    { 3889, "warp", "dir=out", "p14" },
    { 3888, "warp", "dir=in", "p14" },
    { 3890, "flythrough", "dir=in", "p14" },
    { 3891, "flythrough", "dir=out", "p14" },
    { 3892, "flythrough", "dir=in hasBounce=1", "p14" },
    { 3893, "flythrough", "dir=out hasBounce=1", "p14" },
    { 3894, "reveal", "dir=l", "p14" },
    { 3895, "reveal", "dir=r", "p14" },
    { 3896, "reveal", "dir=l thruBlk=1", "p14" },
    { 3897, "reveal", "dir=r thruBlk=1", "p14" },
    { 3898, "honeycomb", "", "p14" },
    { 3899, "ferris", "dir=l", "p14" },
    { 3900, "ferris", "dir=r", "p14" },
    { 3901, "switch", "dir=l", "p14" },
    { 3902, "switch", "dir=r", "p14" },
    { 3905, "flip", "dir=l", "p14" },
    { 3906, "flip", "dir=r", "p14" },
    { 3909, "flash", "", "p14" },
    { 3910, "shred", "pattern=strip dir=in", "p14" },
    { 3911, "shred", "pattern=strip dir=out", "p14" },
    { 3912, "shred", "pattern=rectangle dir=in", "p14" },
    { 3913, "shred", "pattern=rectangle dir=out", "p14" },
    { 3914, "prism", "dir=l", "p14" },
    { 3915, "prism", "dir=u", "p14" },
    { 3916, "prism", "dir=r", "p14" },
    { 3917, "prism", "dir=d", "p14" },
    { 3918, "prism", "dir=l isContent=1", "p14" },
    { 3919, "prism", "dir=u isContent=1", "p14" },
    { 3920, "prism", "dir=r isContent=1", "p14" },
    { 3921, "prism", "dir=d isContent=1", "p14" },
    { 3922, "prism", "dir=l isInverted=1", "p14" },
    { 3923, "prism", "dir=u isInverted=1", "p14" },
    { 3924, "prism", "dir=r isInverted=1", "p14" },
    { 3925, "prism", "dir=d isInverted=1", "p14" },
    { 3926, "prism", "dir=l isContent=1 isInverted=1", "p14" },
    { 3927, "prism", "dir=u isContent=1 isInverted=1", "p14" },
    { 3928, "prism", "dir=r isContent=1 isInverted=1", "p14" },
    { 3929, "prism", "dir=d isContent=1 isInverted=1", "p14" },
    { 3930, "pan", "dir=l", "p14" },
    { 3931, "pan", "dir=u", "p14" },
    { 3932, "pan", "dir=r", "p14" },
    { 3933, "pan", "dir=d", "p14" },
    { 3934, "prstTrans", "prst=fallOver", "p15" },
    { 3935, "prstTrans", "prst=fallOver invX=1", "p15" },
    { 3936, "prstTrans", "prst=drape", "p15" },
    { 3937, "prstTrans", "prst=drape invX=1", "p15" },
    { 3938, "prstTrans", "prst=curtains", "p15" },
    { 3939, "prstTrans", "prst=wind", "p15" },
    { 3940, "prstTrans", "prst=wind invX=1", "p15" },
    { 3941, "prstTrans", "prst=prestige", "p15" },
    { 3942, "prstTrans", "prst=fracture", "p15" },
    { 3943, "prstTrans", "prst=crush", "p15" },
    { 3944, "prstTrans", "prst=peelOff", "p15" },
    { 3945, "prstTrans", "prst=peelOff invX=1", "p15" },
    { 3946, "prstTrans", "prst=pageCurlSingle", "p15" },
    { 3947, "prstTrans", "prst=pageCurlSingle invX=1", "p15" },
    { 3948, "prstTrans", "prst=pageCurlDouble", "p15" },
    { 3949, "prstTrans", "prst=pageCurlDouble invX=1", "p15" },
    { 3950, "prstTrans", "prst=airplane", "p15" },
    { 3951, "prstTrans", "prst=airplane invX=1", "p15" },
    { 3952, "prstTrans", "prst=origami", "p15" },
    { 3953, "prstTrans", "prst=origami invX=1", "p15" },
    { 3954, "morph", "option=byObject", "p159" },
    { 3955, "morph", "option=byWord", "p159" },
    { 3956, "morph", "option=byChar", "p159" },
};

constexpr struct {
    const char *prefix, *address;
} kExtensions[] = {
    { "p14", "http://schemas.microsoft.com/office/powerpoint/2010/main" },
    { "p15", "http://schemas.microsoft.com/office/powerpoint/2012/main" },
    { "p159", "http://schemas.microsoft.com/office/powerpoint/2015/09/main" },
};

/// Of how many attributes the element says what the row says; -1 when it says something else.
int fits(const xml::Reader &reader, const Markup &row)
{
    int equal = 0;
    for (const auto &[attribute, value] : row.values()) {
        const uint64_t name = xml::nameCode(attribute.constData());
        // Switches that are not written are off.
        if (value == "1" ? !reader.boolean(name) : reader.has(name) && reader.raw(name) != value.constData())
            return -1;
        equal += reader.has(name);
    }
    return equal;
}

/// Effects that we don't know fade.
int effectOf(const xml::Reader &reader)
{
    int best = TransitionEffect::FadeSmoothly, bestFit = -1;
    for (const Markup &row : kEffects) {
        const int fit = reader.localName() == row.element ? fits(reader, row) : -1;
        if (fit > bestFit) {
            best = row.effect;
            bestFit = fit;
        }
    }
    return best;
}

const zav::RawParts::Part *keptMarkup(ISlideBase *slide)
{
    const zav::KDTDAtom *record = slide ? slide->getRecord() : nullptr;
    if (!record || record->rawParts().isEmpty())
        return nullptr;
    for (const zav::RawParts::Part &part : record->rawParts().parts()) {
        if (part.owner == QLatin1String(Place) && part.contentType.isEmpty() && part.bytes
            && (part.name == QLatin1String(Place) || part.name == QLatin1String("AlternateContent")))
            return &part;
    }
    return nullptr;
}

/// Puts the reader on the transition. It may stand in several forms, for older and newer programs.
template <class Read> void readMarkup(const QByteArray &markup, Read &&read)
{
    xml::Reader reader("<x>" + markup + "</x>");
    if (!reader.readRoot())
        return;
    for (xml::Children child(reader); child.next();) {
        if (reader.name() == "transition"_x)
            read(reader);
    }
}

/// The reader takes an older form of it, which fades and tells no duration.
void readMorph(const QByteArray &markup, KEzuSlideTransition *transition)
{
    for (const Markup &row : kEffects) {
        if (qstrcmp(row.element, "morph") || !markup.contains(":morph option=\"" + row.values().front().second))
            continue;
        transition->effect = row.effect;
        constexpr char duration[] = "p14:dur=\"";
        const int at = markup.indexOf(duration);
        if (at >= 0)
            transition->duration = qMax(0, atoi(markup.constData() + at + int(strlen(duration))));
    }
}

KEzuSoundEffect readSound(xml::Reader &reader, const zav::RawParts &parts)
{
    KEzuSoundEffect sound;
    for (xml::Children child(reader); child.next();) {
        if (reader.name() == "endSnd"_x)
            sound.kind = KEzuSoundEffect::StopsPrevious;
        if (reader.name() != "stSnd"_x)
            continue;
        const bool loops = reader.boolean("loop"_x);
        for (xml::Children file(reader); file.next();)
            sound = keptSound(reader, parts, Place);
        sound.loops = loops && sound.kind == KEzuSoundEffect::Plays;
        sound.volume = 1;
    }
    return sound;
}

QByteArray writeSound(const KEzuSoundEffect &sound, zav::RawParts *parts)
{
    if (sound.kind == KEzuSoundEffect::StopsPrevious)
        return "<p:sndAc xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"><p:endSnd/></p:sndAc>";
    if (sound.kind != KEzuSoundEffect::Plays || !sound.data)
        return {};
    const QString id = QStringLiteral("rIdSound");
    parts->append({ partPlace(id), QLatin1String(SoundRelation), QStringLiteral("audio/wav"), partOfSound(sound) });
    return "<p:sndAc xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"><p:stSnd" + QByteArray(sound.loops ? " loop=\"1\"" : "")
        + "><p:snd xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\" r:embed=\"" + id.toUtf8()
        + "\" name=\"" + sound.name.toHtmlEscaped().toUtf8() + "\"/></p:stSnd></p:sndAc>";
}

QByteArray write(const KEzuSlideTransition &transition, const Markup *effect, const QByteArray &sound, bool extended)
{
    QByteArray out = "<p:transition" + timesOf(transition, extended && transition.tellsLength()) + '>';
    if (effect) {
        out += QByteArray("<") + effect->extension + ':' + effect->element;
        for (const auto &[name, value] : effect->values())
            out += ' ' + name + "=\"" + value + '"';
        out += "/>";
    }
    return out + sound + "</p:transition>";
}

}

KEzuSoundEffect keptSound(const xml::Reader &reader, const zav::RawParts &parts, const char *place)
{
    KEzuSoundEffect sound;
    const QString owner = QLatin1String(place) + QLatin1Char('#') + reader.relation("embed"_x);
    for (const zav::RawParts::Part &part : parts.parts()) {
        if (part.owner == owner && !part.contentType.isEmpty())
            sound.data = part.bytes;
    }
    sound.kind = sound.data ? KEzuSoundEffect::Plays : KEzuSoundEffect::None;
    sound.name = reader.string("name"_x);
    if (sound.name.isEmpty() && sound.data)
        sound.name = sound.data->name().section(QLatin1Char('/'), -1);
    return sound;
}

HRESULT setKeptParts(ISlideBase *slide, zav::RawParts parts)
{
    const HRESULT hr = slide->getRecord()->setRawParts(std::move(parts));
    slide->getSlideLayer()->notifyModelChanged(ChangeHint::Name);
    return hr;
}

/// Files tell the length of a slide without an effect, too.
static KEzuSlideTransition withUsualLength(KEzuSlideTransition transition)
{
    if (!transition.effect && transition.duration == KEzuSlideTransition { 0, transition.speed }.length())
        transition.duration = -1;
    return transition;
}

int transitionOfNumber(int number)
{
    constexpr int StripsByLines = 2561, StripsByColumns = 2565, Directions = 4; // two names for the same
    const bool isKnown = !number || std::any_of(std::begin(kEffects), std::end(kEffects), [=](const Markup &row) { return row.effect == number; });
    const bool isStrips = number >= StripsByLines && number < StripsByLines + Directions;
    return isKnown ? number : isStrips ? number - StripsByLines + StripsByColumns : int(TransitionEffect::FadeSmoothly);
}

KEzuSlideTransition slideTransition(ISlideBase *slide)
{
    KEzuSlideTransition transition;
    const zav::RawParts::Part *part = keptMarkup(slide);
    if (!part)
        return transition;
    const QByteArray markup = part->bytes->read();
    readMarkup(markup, [&](xml::Reader &reader) {
        switch (reader.code("spd"_x)) {
        case "slow"_x: transition.speed = KEzuSlideTransition::Slow; break;
        case "med"_x: transition.speed = KEzuSlideTransition::Medium; break;
        }
        bool isNumber = false;
        const int duration = reader.string(xml::Ns::Presentation2010, "dur"_x).toInt(&isNumber);
        transition.duration = isNumber && duration >= 0 ? duration : -1;
        transition.advanceOnClick = reader.boolean("advClick"_x, true);
        transition.advanceTime = int(qBound<int64_t>(-1, reader.integer("advTm"_x, -1), 24 * 3600 * 1000));
        for (xml::Children child(reader); child.next();) {
            if (reader.name() == "sndAc"_x)
                transition.sound = readSound(reader, slide->getRecord()->rawParts());
            else if (reader.name() == "extLst"_x)
                readResting(reader, &transition);
            else
                transition.effect = effectOf(reader);
        }
    });
    readMorph(markup, &transition);
    return withUsualLength(transition);
}

bool hasSlideEffects(ISlideBase *slide)
{
    if (slideTransition(slide).effect != TransitionEffect::None || hasSlideAnimation(slide) || withInheritedEffects(slide))
        return true;
    ISlideBase *page = slide;
    while (page && page->displayMasterShapes()) {
        page = page->getFollowedSlide();
        if (page && effectsShownBelow(page))
            return true;
    }
    return false;
}

bool hasSlideAnimation(ISlideBase *slide)
{
    const zav::KDTDAtom *record = slide->getRecord();
    if (!record || record->rawParts().isEmpty())
        return false;
    const auto &parts = record->rawParts().parts();
    // Sounds and videos have a time line, too. Only effects belong to a class.
    return std::any_of(parts.begin(), parts.end(), [](const zav::RawParts::Part &part) {
        return part.owner == QLatin1String("timing") && part.contentType.isEmpty() && part.bytes
            && part.bytes->read().contains("presetClass=\"");
    });
}

/// Nor the parts that it refers to.
static zav::RawParts withoutTransition(const zav::RawParts &parts)
{
    zav::RawParts rest;
    for (const zav::RawParts::Part &part : parts.parts()) {
        if (part.owner != QLatin1String(Place) && !part.owner.startsWith(partPlace({})))
            rest.append(part);
    }
    return rest;
}

HRESULT setSlideTransition(ISlideBase *slide, const KEzuSlideTransition &wanted)
{
    const KEzuSlideTransition transition = withUsualLength(wanted);
    zav::KDTDAtom *record = slide->getRecord();
    if (!record)
        return E_FAIL;
    const KEzuSlideTransition former = slideTransition(slide);
    if (former == transition)
        return S_OK;
    const Markup *effect = nullptr;
    for (const Markup &row : kEffects) {
        if (row.effect == transition.effect)
            effect = &row;
    }
    if (!effect && transition.effect != TransitionEffect::None)
        return E_INVALIDARG;

    const auto store = [&](zav::RawParts parts, const QString &name, const QByteArray &markup) {
        parts.append({ QLatin1String(Place), name, {}, zbase::byteSource(withResting(markup, transition)) });
        return setKeptParts(slide, std::move(parts));
    };
    zav::RawParts parts = record->rawParts();
    const zav::RawParts::Part *old = keptMarkup(slide);
    const QByteArray oldMarkup = old ? old->bytes->read() : QByteArray();
    const QString oldName = old ? old->name : QString();
    const bool keepsSound = old && former.sound == transition.sound;
    if (keepsSound)
        parts.remove(old->owner, oldName);
    else
        parts = withoutTransition(parts);
    if (old && former.effect == transition.effect) {
        const QByteArray sound = keepsSound ? QByteArray() : writeSound(transition.sound, &parts);
        const QByteArray markup = withOtherTimes(oldMarkup, transition, keepsSound || !sound.isNull() ? sound : QByteArray(""));
        if (!markup.isNull())
            return store(std::move(parts), oldName, markup);
    }
    parts = withoutTransition(record->rawParts());
    const QByteArray sound = writeSound(transition.sound, &parts);

    const bool isExtended = (effect && effect->isExtended()) || transition.tellsLength();
    QByteArray markup;
    if (isExtended) {
        const QByteArray needed = effect && effect->isExtended() ? effect->extension : "p14";
        markup = "<mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\""
                 " xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"";
        for (const auto &extension : kExtensions)
            markup += QByteArray(" xmlns:") + extension.prefix + "=\"" + extension.address + '"';
        // The duration needs its own extension beside that of the effect.
        markup += "><mc:Choice Requires=\"" + needed + (needed != "p14" && transition.tellsLength() ? " p14" : "") + "\">"
            + write(transition, effect, sound, true) + "</mc:Choice><mc:Fallback>";
        static constexpr Markup fade { TransitionEffect::FadeSmoothly, "fade" };
        markup += write(transition, effect && effect->isExtended() ? &fade : effect, sound, false)
            + "</mc:Fallback></mc:AlternateContent>";
    } else {
        markup = write(transition, effect, sound, false);
        markup.insert(int(strlen("<p:transition")), " xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"");
    }
    return store(std::move(parts), QLatin1String(isExtended ? "AlternateContent" : Place), markup);
}

HRESULT changeTransition(ISlideBase *page, const std::function<void(KEzuSlideTransition &)> &change)
{
    KEzuSlideTransition transition = slideTransition(page);
    change(transition);
    HRESULT hr = setSlideTransition(page, transition);
    for (ISlideBase *follower : followingSlides(page))
        hr = FAILED(hr) ? hr : changeTransition(follower, change);
    return hr;
}

HRESULT inheritTransition(ISlideBase *slide)
{
    for (ISlideBase *page = slide->getFollowedSlide(); page; page = page->getFollowedSlide()) {
        const KEzuSlideTransition transition = slideTransition(page);
        if (!(transition == KEzuSlideTransition()))
            return setSlideTransition(slide, transition);
    }
    return S_OK;
}
