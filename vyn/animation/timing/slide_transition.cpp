/*
 * Translates between KEzuSlideTransition and the markup that a slide's record keeps among its raw
 * parts. Reading looks for the kept part, takes times, sound, resting values and effect from it,
 * and falls back to defaults where nothing is said. Writing first compares with what reading
 * gives; then it tries to change times and sound in the old markup, and only if that fails or the
 * effect is another one builds new markup. The table kEffects serves both ways, so a row added
 * there is read and written alike. Sound files are parts of their own, tied to the markup by their
 * owner, and have to come and go with it.
 */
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

#include <tuple>

using namespace xml::literals;

namespace {

using namespace TransitionEffect;

// The owner of the kept markup, and also the name of its part when that is a bare transition
// element. Markup with alternatives has the same owner but the name AlternateContent.
constexpr char Place[] = "transition";
constexpr char SoundRelation[] = "http://schemas.openxmlformats.org/officeDocument/2006/relationships/audio";

/// Parts that the markup refers to lie beside it under this and the id of their relationship.
QString partPlace(const QString &id)
{
    // The id "rIdSound" gives "transition#rIdSound". An empty id gives "transition#", the
    // beginning that withoutTransition() looks for.
    return QLatin1String(Place) + QLatin1Char('#') + id;
}

/// What waits until somebody switches it on again: a time, and a sound's loop. Also the number that a script gave for the
/// effect. Other programs pass by.
constexpr char Resting[] = "{0C7B6D0E-4B7C-4D43-9E0B-3C6D3D1C8F52}";
constexpr char Space[] = " xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"";

// Expects the reader on the list of extensions. Those with a foreign uri are passed over, and
// whatever element stands in ours is read without a look at its name.
void readResting(xml::Reader &extensions, KEzuSlideTransition *transition)
{
    for (xml::Children extension(extensions); extension.next();) {
        if (extensions.string("uri"_x) != QLatin1String(Resting))
            continue;
        for (xml::Children own(extensions); own.next();) {
            // Limited to one day, 86400000 milliseconds, before the 64 bit number is cut down to
            // an int.
            transition->restingTime = int(qBound<int64_t>(0, extensions.integer("time"_x), 24 * 3600 * 1000));
            // Added to what is there, so that a loop which readSound() found stays. The list of
            // extensions has to come behind the sound for this, since readSound()'s result
            // replaces the whole sound.
            transition->sound.loops |= extensions.boolean("loops"_x);
            transition->scriptNumber = int(extensions.integer("number"_x));
        }
    }
}

// Takes out the resting extension of an earlier save and puts in the present one, if there is
// something to keep. It works on text, so the rest of the markup stays as it was, and each
// alternative in it can get the extension.
QByteArray withResting(const QByteArray &markup, const KEzuSlideTransition &transition)
{
    // The lazy match ends at the first closing tag, so extensions of other programs behind ours
    // survive; one that is never closed is taken up to the end of the text. In an empty list, \1
    // demands the same prefix for the closing tag as for the opening one.
    static const QRegularExpression old(QStringLiteral("<p:ext [^<>]*uri=\"") + QRegularExpression::escape(QLatin1String(Resting)) + QStringLiteral("\".*?(?:</p:ext>|\\z)"), QRegularExpression::DotMatchesEverythingOption),
        emptyList(QStringLiteral("<((?:[\\w.-]+:)?)extLst[^<>]*></\\1extLst>")), listEnd(QStringLiteral("(</(?:[\\w.-]+:)?extLst>)")),
        end(QStringLiteral("(</(?:[\\w.-]+:)?transition>)"));
    // The order matters: only when our extension is gone can a list that held nothing else be seen
    // as empty and go as well.
    QString text = QString::fromLatin1(markup).remove(old).remove(emptyList); // one byte is one character
    const QString own = restingExtension(transition);
    if (own.isEmpty())
        return text.toLatin1();
    // A list that is there already takes the extension as its last entry. Otherwise a new list
    // goes right before the end of the transition, behind effect and sound.
    if (text.contains(listEnd))
        text.replace(listEnd, own + QLatin1String("\\1"));
    else
        text.replace(end, QStringLiteral("<p:extLst%1>%2</p:extLst>\\1").arg(QLatin1String(Space), own));
    return text.toLatin1();
}

/// An effect as files write it: element, its attributes, and the extension that it comes from.
struct Markup {
    // The number in KEzuSlideTransition::effect. Variants count on from the first one: Cover is
    // 1281, so Cover + 7, towards "rd", is 1288.
    int effect;
    // Attributes are written without quotes and parted by spaces, so a value can't hold a space.
    // The extension is the prefix of the element; other than "p" it needs a row in kExtensions.
    const char *element, *attributes = "", *extension = "p";

    bool isExtended() const { return qstrcmp(extension, "p"); }
    /// Names and values.
    std::vector<std::pair<QByteArray, QByteArray>> values() const
    {
        // "orient=horz dir=out" gives the pairs orient, horz and dir, out. An empty text still
        // splits into one empty piece, which has no "=" and is left out.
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
    { Cut, "cut" },
    { CutThroughBlack, "cut", "thruBlk=1" },
    { Random, "random" },
    { Blinds, "blinds", "dir=horz" },
    { Blinds + 1, "blinds", "dir=vert" },
    { Checkerboard, "checker", "dir=horz" },
    { Checkerboard + 1, "checker", "dir=vert" },
    { Cover, "cover", "dir=l" },
    { Cover + 1, "cover", "dir=u" },
    { Cover + 2, "cover", "dir=r" },
    { Cover + 3, "cover", "dir=d" },
    { Cover + 4, "cover", "dir=lu" },
    { Cover + 5, "cover", "dir=ru" },
    { Cover + 6, "cover", "dir=ld" },
    { Cover + 7, "cover", "dir=rd" },
    { Dissolve, "dissolve" },
    { FadeSmoothly, "fade" },
    { FadeThroughBlack, "fade", "thruBlk=1" },
    { Uncover, "pull", "dir=l" },
    { Uncover + 1, "pull", "dir=u" },
    { Uncover + 2, "pull", "dir=r" },
    { Uncover + 3, "pull", "dir=d" },
    { Uncover + 4, "pull", "dir=lu" },
    { Uncover + 5, "pull", "dir=ru" },
    { Uncover + 6, "pull", "dir=ld" },
    { Uncover + 7, "pull", "dir=rd" },
    { RandomBars, "randomBar", "dir=horz" },
    { RandomBars + 1, "randomBar", "dir=vert" },
    { Strips, "strips", "dir=lu" },
    { Strips + 1, "strips", "dir=ru" },
    { Strips + 2, "strips", "dir=ld" },
    { Strips + 3, "strips", "dir=rd" },
    { Wipe, "wipe", "dir=l" },
    { Wipe + 1, "wipe", "dir=u" },
    { Wipe + 2, "wipe", "dir=r" },
    { Wipe + 3, "wipe", "dir=d" },
    { BoxOut, "zoom", "dir=out" },
    { BoxIn, "zoom", "dir=in" },
    { Split, "split", "orient=horz dir=out" },
    { Split + 1, "split", "orient=horz dir=in" },
    { Split + 2, "split", "orient=vert dir=out" },
    { Split + 3, "split", "orient=vert dir=in" },
    { Circle, "circle" },
    { Diamond, "diamond" },
    { Comb, "comb", "dir=horz" },
    { Comb + 1, "comb", "dir=vert" },
    { Newsflash, "newsflash" },
    { Plus, "plus" },
    { Push + 1, "push", "dir=l" },
    { Push, "push", "dir=d" },
    { Push + 2, "push", "dir=r" },
    { Push + 3, "push", "dir=u" },
    { Wedge, "wedge" },
    { Wheel + 3, "wheel", "spokes=4" },
    { Wheel, "wheel", "spokes=1" },
    { Wheel + 1, "wheel", "spokes=2" },
    { Wheel + 2, "wheel", "spokes=3" },
    { Wheel + 4, "wheel", "spokes=8" },
    { WheelBackwards, "wheelReverse", "spokes=1", "p14" },
    { Vortex, "vortex", "dir=l", "p14" },
    { Vortex + 1, "vortex", "dir=u", "p14" },
    { Vortex + 2, "vortex", "dir=r", "p14" },
    { Vortex + 3, "vortex", "dir=d", "p14" },
    { Ripple, "ripple", "dir=center", "p14" },
    { Ripple + 1, "ripple", "dir=ru", "p14" },
    { Ripple + 2, "ripple", "dir=lu", "p14" },
    { Ripple + 3, "ripple", "dir=ld", "p14" },
    { Ripple + 4, "ripple", "dir=rd", "p14" },
    { Glitter, "glitter", "dir=l pattern=diamond", "p14" },
    { Glitter + 1, "glitter", "dir=u pattern=diamond", "p14" },
    { Glitter + 2, "glitter", "dir=r pattern=diamond", "p14" },
    { Glitter + 3, "glitter", "dir=d pattern=diamond", "p14" },
    { Glitter + 4, "glitter", "dir=l pattern=hexagon", "p14" },
    { Glitter + 5, "glitter", "dir=u pattern=hexagon", "p14" },
    { Glitter + 6, "glitter", "dir=r pattern=hexagon", "p14" },
    { Glitter + 7, "glitter", "dir=d pattern=hexagon", "p14" },
    { Gallery, "gallery", "dir=l", "p14" },
    { Gallery + 1, "gallery", "dir=r", "p14" },
    { Conveyor, "conveyor", "dir=l", "p14" },
    { Conveyor + 1, "conveyor", "dir=r", "p14" },
    { Doors + 1, "doors", "dir=horz", "p14" },
    { Doors, "doors", "dir=vert", "p14" },
    { Window + 1, "window", "dir=horz", "p14" },
    { Window, "window", "dir=vert", "p14" },
    { Warp + 1, "warp", "dir=out", "p14" },
    { Warp, "warp", "dir=in", "p14" },
    { FlyThrough, "flythrough", "dir=in", "p14" },
    { FlyThrough + 1, "flythrough", "dir=out", "p14" },
    { FlyThrough + 2, "flythrough", "dir=in hasBounce=1", "p14" },
    { FlyThrough + 3, "flythrough", "dir=out hasBounce=1", "p14" },
    { Reveal, "reveal", "dir=l", "p14" },
    { Reveal + 1, "reveal", "dir=r", "p14" },
    { RevealThroughBlack, "reveal", "dir=l thruBlk=1", "p14" },
    { RevealThroughBlack + 1, "reveal", "dir=r thruBlk=1", "p14" },
    { Honeycomb, "honeycomb", "", "p14" },
    { FerrisWheel, "ferris", "dir=l", "p14" },
    { FerrisWheel + 1, "ferris", "dir=r", "p14" },
    { Switch, "switch", "dir=l", "p14" },
    { Switch + 1, "switch", "dir=r", "p14" },
    { Flip, "flip", "dir=l", "p14" },
    { Flip + 1, "flip", "dir=r", "p14" },
    { Flash, "flash", "", "p14" },
    { Shred, "shred", "pattern=strip dir=in", "p14" },
    { Shred + 1, "shred", "pattern=strip dir=out", "p14" },
    { Shred + 2, "shred", "pattern=rectangle dir=in", "p14" },
    { Shred + 3, "shred", "pattern=rectangle dir=out", "p14" },
    { Cube, "prism", "dir=l", "p14" },
    { Cube + 1, "prism", "dir=u", "p14" },
    { Cube + 2, "prism", "dir=r", "p14" },
    { Cube + 3, "prism", "dir=d", "p14" },
    { Cube + 4, "prism", "dir=l isContent=1", "p14" },
    { Cube + 5, "prism", "dir=u isContent=1", "p14" },
    { Cube + 6, "prism", "dir=r isContent=1", "p14" },
    { Cube + 7, "prism", "dir=d isContent=1", "p14" },
    { Room, "prism", "dir=l isInverted=1", "p14" },
    { Room + 1, "prism", "dir=u isInverted=1", "p14" },
    { Room + 2, "prism", "dir=r isInverted=1", "p14" },
    { Room + 3, "prism", "dir=d isInverted=1", "p14" },
    { Room + 4, "prism", "dir=l isContent=1 isInverted=1", "p14" },
    { Room + 5, "prism", "dir=u isContent=1 isInverted=1", "p14" },
    { Room + 6, "prism", "dir=r isContent=1 isInverted=1", "p14" },
    { Room + 7, "prism", "dir=d isContent=1 isInverted=1", "p14" },
    { Pan, "pan", "dir=l", "p14" },
    { Pan + 1, "pan", "dir=u", "p14" },
    { Pan + 2, "pan", "dir=r", "p14" },
    { Pan + 3, "pan", "dir=d", "p14" },
    { FallOver, "prstTrans", "prst=fallOver", "p15" },
    { FallOver + 1, "prstTrans", "prst=fallOver invX=1", "p15" },
    { Drape, "prstTrans", "prst=drape", "p15" },
    { Drape + 1, "prstTrans", "prst=drape invX=1", "p15" },
    { Curtains, "prstTrans", "prst=curtains", "p15" },
    { Wind, "prstTrans", "prst=wind", "p15" },
    { Wind + 1, "prstTrans", "prst=wind invX=1", "p15" },
    { Prestige, "prstTrans", "prst=prestige", "p15" },
    { Fracture, "prstTrans", "prst=fracture", "p15" },
    { Crush, "prstTrans", "prst=crush", "p15" },
    { PeelOff, "prstTrans", "prst=peelOff", "p15" },
    { PeelOff + 1, "prstTrans", "prst=peelOff invX=1", "p15" },
    { CurlPage, "prstTrans", "prst=pageCurlSingle", "p15" },
    { CurlPage + 1, "prstTrans", "prst=pageCurlSingle invX=1", "p15" },
    { TurnPage, "prstTrans", "prst=pageCurlDouble", "p15" },
    { TurnPage + 1, "prstTrans", "prst=pageCurlDouble invX=1", "p15" },
    { PaperPlane, "prstTrans", "prst=airplane", "p15" },
    { PaperPlane + 1, "prstTrans", "prst=airplane invX=1", "p15" },
    { Origami, "prstTrans", "prst=origami", "p15" },
    { Origami + 1, "prstTrans", "prst=origami invX=1", "p15" },
    { Morph, "morph", "option=byObject", "p159" },
    { Morph + 1, "morph", "option=byWord", "p159" },
    { Morph + 2, "morph", "option=byChar", "p159" },
};

// The namespaces of the prefixes in kEffects. New markup with alternatives declares them all,
// whichever it needs, so a new prefix in the table must be added here or its elements would have
// an undeclared prefix.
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
    // An attribute that isn't written fits too, but counts nothing. For <p:split orient="vert"/>
    // the rows with horz give -1 and both with vert give 1, for the orientation alone.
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
    // A row must fit better than those before it, so among equals the first wins: <p:cover/> fits
    // all its rows with 0 and becomes Cover. A known element with a value that no row has, such as
    // a wheel with 5 spokes, gets -1 everywhere and fades like an unknown one.
    int best = FadeSmoothly, bestFit = -1;
    for (const Markup &row : kEffects) {
        const int fit = reader.localName() == row.element ? fits(reader, row) : -1;
        if (fit > bestFit) {
            best = row.effect;
            bestFit = fit;
        }
    }
    return best;
}

// Null when there is no slide, no record or no such part. The result points into the parts of the
// record, so take what is needed from it before they are replaced.
const zav::RawParts::Part *keptMarkup(ISlideBase *slide)
{
    const zav::KDTDAtom *record = slide ? slide->getRecord() : nullptr;
    if (!record || record->rawParts().isEmpty())
        return nullptr;
    // Markup has no content type, which tells it from the files that it refers to, such as a sound
    // with "audio/wav".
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
    // The kept bytes start with the transition or its alternatives, while the loop below looks at
    // what lies inside an element. So they get a root around them.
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
    // Looks for the option in the bytes, as the alternative with the morph isn't the one that was
    // read. Rows of other elements must be sorted out first: many have no attributes, and front()
    // of an empty list is undefined.
    for (const Markup &row : kEffects) {
        if (qstrcmp(row.element, "morph") || !markup.contains(":morph option=\"" + row.values().front().second))
            continue;
        transition->effect = row.effect;
        constexpr char duration[] = "p14:dur=\"";
        // The first duration in the markup counts. atoi() stops at the closing quote, so
        // p14:dur="2000" gives 2000; without the attribute the duration stays as it was read.
        const int at = markup.indexOf(duration);
        if (at >= 0)
            transition->duration = qMax(0, atoi(markup.constData() + at + int(strlen(duration))));
    }
}

// The reader stands on the sound action. Without a start or stop in it the result is the default
// sound.
KEzuSoundEffect readSound(xml::Reader &reader, const zav::RawParts &parts)
{
    KEzuSoundEffect sound;
    for (xml::Children child(reader); child.next();) {
        if (reader.name() == "endSnd"_x)
            sound.kind = KEzuSoundEffect::StopsPrevious;
        if (reader.name() != "stSnd"_x)
            continue;
        // Asked before the loop below, which moves the reader on to the element that names the
        // file.
        const bool loops = reader.boolean("loop"_x);
        for (xml::Children file(reader); file.next();)
            sound = keptSound(reader, parts, Place);
        // When the file isn't there, keptSound() gives None, and then nothing loops either.
        sound.loops = loops && sound.kind == KEzuSoundEffect::Plays;
        sound.volume = 1;
    }
    return sound;
}

// Gives the markup and, for a sound that plays, also appends its file to the parts. The file of a
// former sound must be gone from them by then, since both would have the same owner. A null array
// means that there is nothing to write, which setSlideTransition() asks for.
QByteArray writeSound(const KEzuSoundEffect &sound, zav::RawParts *parts)
{
    if (sound.kind == KEzuSoundEffect::StopsPrevious)
        return "<p:sndAc xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"><p:endSnd/></p:sndAc>";
    if (sound.kind != KEzuSoundEffect::Plays || !sound.data)
        return {};
    // One id is enough, because a transition has one sound; both alternatives refer to the same
    // file.
    const QString id = QStringLiteral("rIdSound");
    parts->append({ partPlace(id), QLatin1String(SoundRelation), QStringLiteral("audio/wav"), partOfSound(sound) });
    // The name stands in an attribute, so it is escaped: Bang & "Boom" becomes Bang &amp;
    // &quot;Boom&quot;.
    return "<p:sndAc xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"><p:stSnd" + QByteArray(sound.loops ? " loop=\"1\"" : "")
        + "><p:snd xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\" r:embed=\"" + id.toUtf8()
        + "\" name=\"" + sound.name.toHtmlEscaped().toUtf8() + "\"/></p:stSnd></p:sndAc>";
}

// Writes one form of the transition. Its length is asked for only in the extended form, as the
// attribute for it belongs to an extension. A null effect leaves the element out; the sound is
// finished markup and may be empty.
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

QString restingExtension(const KEzuSlideTransition &transition)
{
    // A sound that plays has its loop in its own markup, see writeSound(). Only the loop of one
    // that doesn't play has to be kept here.
    const bool loops = transition.sound.loops && transition.sound.kind != KEzuSoundEffect::Plays;
    if (!loops && transition.restingTime <= 0 && !transition.scriptNumber)
        return {};
    // Each further arg() fills the lowest number that is left, so time, loops and number must come
    // in this order. A resting time of 7000 alone gives time="7000" loops="0" number="0".
    return QStringLiteral("<p:ext%1 uri=\"%2\"><vyn:resting xmlns:vyn=\"urn:vyn:animation\" time=\"%3\" loops=\"%4\" number=\"%5\"/></p:ext>")
        .arg(QLatin1String(Space), QLatin1String(Resting))
        .arg(transition.restingTime)
        .arg(int(loops))
        .arg(transition.scriptNumber);
}

KEzuSoundEffect keptSound(const xml::Reader &reader, const zav::RawParts &parts, const char *place)
{
    KEzuSoundEffect sound;
    // Must be built just as partPlace() does it, but for any place, so that markup kept elsewhere
    // finds its files too.
    const QString owner = QLatin1String(place) + QLatin1Char('#') + reader.relation("embed"_x);
    for (const zav::RawParts::Part &part : parts.parts()) {
        if (part.owner == owner && !part.isLink)
            sound.data = part.bytes;
    }
    // Without the file the kind is None, but the name is still filled in from the markup.
    sound.kind = sound.data ? KEzuSoundEffect::Plays : KEzuSoundEffect::None;
    sound.name = reader.string("name"_x);
    // The last piece of the path: "ppt/media/bang.wav" gives "bang.wav".
    if (sound.name.isEmpty() && sound.data)
        sound.name = sound.data->name().section(QLatin1Char('/'), -1);
    return sound;
}

// The slide must have a record. The notice goes out after the parts are set, so that whoever reads
// them at once finds the new ones; it goes out even if setting them failed, and the caller gets
// that result.
HRESULT setKeptParts(ISlideBase *slide, zav::RawParts parts)
{
    const HRESULT hr = slide->getRecord()->setRawParts(std::move(parts));
    slide->getSlideLayer()->notifyModelChanged(ChangeHint::Name);
    return hr;
}

/// Files tell the length of a slide without an effect, too.
static KEzuSlideTransition withUsualLength(KEzuSlideTransition transition)
{
    // A length that the speed would give anyway becomes -1: without an effect, 500 at fast speed
    // does, while 750 stays. Reading and writing both pass through here, so that a slide which
    // only has an advance time, and therefore a length in its file, compares equal to what was
    // set.
    if (!transition.effect && transition.duration == KEzuSlideTransition { 0, transition.speed }.length())
        transition.duration = -1;
    return transition;
}

int transitionOfNumber(int number)
{
    constexpr int StripsByLines = 2561, Directions = 4; // another name for the same
    // 0 is no effect and has no row, but is a good number all the same.
    const bool isKnown = !number || std::any_of(std::begin(kEffects), std::end(kEffects), [=](const Markup &row) { return row.effect == number; });
    // 2561 to 2564 stand for the four directions: if no row has the number itself, 2563 becomes
    // Strips + 2.
    const bool isStrips = number >= StripsByLines && number < StripsByLines + Directions;
    return isKnown ? number : isStrips ? number - StripsByLines + Strips : int(FadeSmoothly);
}

KEzuSlideTransition slideTransition(ISlideBase *slide)
{
    KEzuSlideTransition transition;
    const zav::RawParts::Part *part = keptMarkup(slide);
    if (!part)
        return transition;
    const QByteArray markup = part->bytes->read();
    readMarkup(markup, [&](xml::Reader &reader) {
        // Other or missing speeds leave the default, which is fast.
        switch (reader.code("spd"_x)) {
        case "slow"_x: transition.speed = KEzuSlideTransition::Slow; break;
        case "med"_x: transition.speed = KEzuSlideTransition::Medium; break;
        }
        bool isNumber = false;
        // Read as text to tell a missing duration from 0, which is a valid one. Missing,
        // unreadable and negative values become -1, and the speed decides.
        const int duration = reader.string(xml::Ns::Presentation2010, "dur"_x).toInt(&isNumber);
        transition.duration = isNumber && duration >= 0 ? duration : -1;
        transition.advanceOnClick = reader.boolean("advClick"_x, true);
        // Missing is -1, and so is whatever is below: -7 becomes -1. More than a day is cut to a
        // day.
        transition.advanceTime = int(qBound<int64_t>(-1, reader.integer("advTm"_x, -1), 24 * 3600 * 1000));
        // What is neither sound nor extensions is taken for the effect, whatever its name, so that
        // new effects at least fade.
        for (xml::Children child(reader); child.next();) {
            if (reader.name() == "sndAc"_x)
                transition.sound = readSound(reader, slide->getRecord()->rawParts());
            else if (reader.name() == "extLst"_x)
                readResting(reader, &transition);
            else
                transition.effect = effectOf(reader);
        }
    });
    // Has to follow the reading, because it replaces the fade that was found in the older form.
    readMorph(markup, &transition);
    return withUsualLength(transition);
}

bool hasSlideEffects(ISlideBase *slide)
{
    // An advance time or a sound alone is no effect.
    if (slideTransition(slide).effect != None || hasSlideAnimation(slide) || withInheritedEffects(slide))
        return true;
    // Goes up to the layout and the master, but only as long as the page below shows the shapes of
    // the one above; what moves on a hidden page isn't seen.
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
    // Both the markup, with the owner "transition", and its files, such as "transition#rIdSound",
    // are left out. Parts of others, such as "timing", pass.
    zav::RawParts rest;
    for (const zav::RawParts::Part &part : parts.parts()) {
        if (part.owner != QLatin1String(Place) && !part.owner.startsWith(partPlace({})))
            rest.append(part);
    }
    return rest;
}

HRESULT setSlideTransition(ISlideBase *slide, const KEzuSlideTransition &wanted)
{
    // Before the comparison, since slideTransition() gives its result in the same form.
    const KEzuSlideTransition transition = withUsualLength(wanted);
    zav::KDTDAtom *record = slide->getRecord();
    if (!record)
        return E_FAIL;
    const KEzuSlideTransition former = slideTransition(slide);
    // Nothing is stored and nobody is notified when nothing changes.
    if (former == transition)
        return S_OK;
    const Markup *effect = nullptr;
    for (const Markup &row : kEffects) {
        if (row.effect == transition.effect)
            effect = &row;
    }
    // A number without a row is refused before anything is touched. None has no row either, but is
    // allowed and leaves the effect null.
    if (!effect && transition.effect != None)
        return E_INVALIDARG;

    // Both ways of saving end here, so the resting values get into changed and into new markup
    // alike.
    const auto store = [&](zav::RawParts parts, const QString &name, const QByteArray &markup) {
        parts.append({ QLatin1String(Place), name, {}, zbase::byteSource(withResting(markup, transition)) });
        return setKeptParts(slide, std::move(parts));
    };
    // A copy; the record keeps its parts until store() replaces them.
    zav::RawParts parts = record->rawParts();
    const zav::RawParts::Part *old = keptMarkup(slide);
    const QByteArray oldMarkup = old ? old->bytes->read() : QByteArray();
    const QString oldName = old ? old->name : QString();
    // If the sound stays, only the markup is taken out and the file remains for the reference in
    // it. Otherwise markup and files both go.
    const bool keepsSound = old && former.sound == transition.sound;
    if (keepsSound)
        parts.remove(old->owner, oldName);
    else
        parts = withoutTransition(parts);
    // With the same effect the old markup is changed rather than replaced, so that an effect which
    // we only read as a fade survives new times.
    if (old && former.effect == transition.effect) {
        const QByteArray sound = keepsSound ? QByteArray() : writeSound(transition.sound, &parts);
        // A null array leaves the sound in the markup as it is; an empty one that isn't null says
        // that there is none any more.
        const QByteArray markup = withOtherTimes(oldMarkup, transition, keepsSound || !sound.isNull() ? sound : QByteArray(""));
        if (!markup.isNull())
            return store(std::move(parts), oldName, markup);
    }
    // Starts again from the record, as the attempt above may have appended the new sound already
    // and a second one must not join it.
    parts = withoutTransition(record->rawParts());
    const QByteArray sound = writeSound(transition.sound, &parts);

    // A plain effect needs alternatives too once a length is told, because only the extended form
    // can hold it.
    const bool isExtended = (effect && effect->isExtended()) || transition.tellsLength();
    QByteArray markup;
    if (isExtended) {
        // A fade of 1200 milliseconds requires "p14", curtains with a length "p15 p14", and
        // curtains without one just "p15".
        const QByteArray needed = effect && effect->isExtended() ? effect->extension : "p14";
        markup = "<mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\""
                 " xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"";
        for (const auto &extension : kExtensions)
            markup += QByteArray(" xmlns:") + extension.prefix + "=\"" + extension.address + '"';
        // The duration needs its own extension beside that of the effect.
        markup += "><mc:Choice Requires=\"" + needed + (needed != "p14" && transition.tellsLength() ? " p14" : "") + "\">"
            + write(transition, effect, sound, true) + "</mc:Choice><mc:Fallback>";
        // Programs that don't know the extension get a fade instead of the effect. A plain effect,
        // there only for its length, stands in both forms.
        static constexpr Markup fade { FadeSmoothly, "fade" };
        markup += write(transition, effect && effect->isExtended() ? &fade : effect, sound, false)
            + "</mc:Fallback></mc:AlternateContent>";
    } else {
        markup = write(transition, effect, sound, false);
        // write() leaves the namespace to the element around it, which is missing here, so it is
        // put in right behind the name of the element.
        markup.insert(int(strlen("<p:transition")), " xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"");
    }
    // The name tells which element the markup starts with, and keptMarkup() finds only parts with
    // one of these two names.
    return store(std::move(parts), QLatin1String(isExtended ? "AlternateContent" : Place), markup);
}

// The change is applied to what each page has itself, so its other values stay different.
// Followers of followers are reached by recursion, from a master through layouts to slides. After
// the first failure no more pages are changed, but those already done stay so; undoing them is up
// to the caller's step.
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
    // The nearest page counts, so a layout goes before its master.
    for (ISlideBase *page = slide->getFollowedSlide(); page; page = page->getFollowedSlide()) {
        const KEzuSlideTransition of = slideTransition(page);
        KEzuSlideTransition effect; // a speaker wonders about slides that go on by themselves, or sound
        // Sound, advance times and the click stay at their defaults.
        std::tie(effect.effect, effect.speed, effect.duration, effect.scriptNumber) = std::tie(of.effect, of.speed, of.duration, of.scriptNumber);
        constexpr int Longest = 10000; // milliseconds: or the next click comes before anybody has seen the slide
        // 12000 becomes 10000, while -1 stays and leaves the length to the speed.
        effect.duration = std::min(effect.duration, Longest);
        // A page where these four values are the defaults, say with only an advance time, is
        // passed over and the search goes on above it. A speed other than fast is enough to be
        // taken, even without an effect.
        if (!(effect == KEzuSlideTransition()))
            return setSlideTransition(slide, effect);
    }
    return S_OK;
}
