/*
 * Gathers what the slides of a presentation refer to by number (pictures, sounds, films, embedded
 * objects and links) and writes the lists of them. The constructor turns the document's media
 * lists into numbers; after that, each medium, object, link or action that is added appends
 * records to shared buffers and gives back its number. Sounds, objects and links draw on one
 * counter. The lists belong after all additions, because use counts, sound names and the last
 * number change until then. Pointers into the document are kept, so it must outlive this object.
 */
#include "modules/pptwriter/deck_parts.h"

#include "core/drawing/data_mgr.h"
#include "core/drawing/blip.h"
#include "core/drawing/shape.h"
#include "core/markup/media_apart.h"
#include "modules/pptreader/own_tags.h"
#include "modules/pptreader/records.h"
#include "vyn/io/content/content_tags.h"
#include "vyn/model/document/macros.h"

#include <QBuffer>
#include <QSet>

#include <algorithm>

namespace ppt {

DeckParts::DeckParts(const ContentNode &document, std::function<uint32_t(const QByteArray &)> store)
    : m_store(std::move(store))
{
    const ContentNode &media = document.child(content::Media);
    readPictures(media.child(content::Pictures));
    for (const ContentNode &picture : media.child(content::MediaApart).children)
        m_apart.push_back(picture.data);
    const ContentNode &bullets = media.child(content::PictureBullets);
    if (!bullets.children.empty()) {
        m_bullets.start(RtBulletPictures);
        int number = 0;
        for (const ContentNode &bullet : bullets.children) {
            const PictureRecord record = pictureRecord(bullet);
            // A bullet whose picture yields no bytes takes a number too, so those behind it keep
            // their places.
            m_bullets.add(RtBulletPicture, Bytes().u8(record.kind).u8(0).bytes(record.start).bytes(record.bytes), number++);
        }
        m_bullets.end();
    }
    for (const ContentNode &sound : media.child(content::MediaList).children) {
        // Films and sounds without data leave this empty, so they fail the test for RIFF and get
        // the number 0.
        const QByteArray bytes = sound.kind == MediaSound && sound.data ? sound.data->read() : QByteArray();
        const bool isKnown = bytes.startsWith("RIFF"); // old programs play nothing else
        const auto same = std::find_if(m_sounds.begin(), m_sounds.end(), [&](const Sound &known) {
            const zbase::ByteSourcePtr &data = known.told->data;
            // isKnown comes first because sound.data may be null without it. Checksum and size are
            // cheap to compare; the content is read only if both agree.
            return isKnown && data->checksum() == sound.data->checksum() && data->size() == bytes.size() && data->read() == bytes;
        });
        // One number for each entry of the list, so that an index finds it: wave A, a film, A
        // again and wave B give 1, 0, 1, 2. soundAt() takes a number less one as the place in
        // m_sounds, so nothing else may draw on the counter before this loop.
        m_soundNumbers.push_back(!isKnown ? 0 : same != m_sounds.end() ? same->number : ++m_lastObject);
        if (isKnown && same == m_sounds.end())
            m_sounds.push_back({ int(m_lastObject), &sound });
    }
    for (const ContentNode &link : media.child(content::Hyperlinks).children)
        m_links.push_back(&link);
}

// ---- Pictures ----

void DeckParts::readPictures(const ContentNode &pictures)
{
    for (const ContentNode &picture : pictures.children) {
        const PictureRecord record = pictureRecord(picture);
        if (record.bytes.isEmpty()) {
            // Keeps the place of a picture that yields nothing, as pictures are looked up by their
            // index.
            m_pictureNumbers.push_back(0);
            continue;
        }
        m_pictureNumbers.push_back(storePicture(record));
        // Lets withoutShared() find the picture by its source without making a record again. One
        // that was turned into another kind is left out, since its record no longer holds the
        // source's format.
        if (picture.data && record.kind == picture.kind) // markup that is kept mostly has them, too
            m_knownPictures[{ picture.data->size(), picture.data->checksum() }] = { picture.data, record.id };
    }
}

int DeckParts::storePicture(const PictureRecord &record)
{
    // The same picture is stored once, by its id; further calls only count its uses.
    auto known = std::find_if(m_pictureList.begin(), m_pictureList.end(), [&record](const Entry &entry) { return entry.id == record.id; });
    if (known == m_pictureList.end()) {
        const int64_t size = record.start.size() + record.bytes.size();
        // The place is the sum of all sizes so far. If the first record takes 100 bytes and the
        // next 50, the second one's place is 100 behind the first one's. So m_pictures must be
        // written in this order, with nothing in between.
        known = m_pictureList.insert(known, { record.kind, record.id, uint32_t(size), uint32_t(m_size) });
        m_pictures.push_back(record);
        m_size += size;
    }
    ++known->uses;
    // Counts from 1, because 0 stands for no picture.
    return int(known - m_pictureList.begin()) + 1;
}

/// Of a picture that old files hold as it is.
static int keptKind(const QString &contentType)
{
    static const QHash<QString, int> kinds { { QStringLiteral("image/png"), BlipPng }, { QStringLiteral("image/jpeg"), BlipJpeg },
        { QStringLiteral("image/jpg"), BlipJpeg }, { QStringLiteral("image/x-emf"), BlipEmf }, { QStringLiteral("image/x-wmf"), BlipWmf } };
    // -1 tells that the picture has to stay in its package.
    return kinds.value(contentType.toLower(), -1);
}

/// Of many objects that share a file each brings it along.
bool DeckParts::isStored(const zbase::ByteSourcePtr &part, const QByteArray &stored)
{
    if (!part || part->size() != stored.size())
        return false;
    // Sharing is tested by address, which costs nothing for long bytes. The copy in m_lastSame
    // keeps that buffer alive, so its address can't come to mean other content.
    if (m_lastSame.stored.isSharedWith(stored) && m_lastSame.checksum == part->checksum())
        return true;
    const bool isSame = part->read() == stored;
    if (isSame)
        m_lastSame = { stored, part->checksum() };
    return isSame;
}

QByteArray DeckParts::withoutShared(const QByteArray &bytes, uint32_t object, const QByteArray &stored)
{
    // Names of parts stand uncompressed in a ZIP file, so this search spares opening packages
    // without media. An object of 0 means that there is none to take out.
    if (!bytes.contains("/media/") && !object)
        return bytes;
    const auto package = opc::Package::fromBytes(bytes);
    const opc::Relationship *main = package ? package->relationships({}).first("officeDocument") : nullptr;
    if (!main)
        return bytes;
    // Only the relationships of the main part are rewritten below. A part that another one needs
    // as well must therefore stay, or that other one would point to nothing.
    QSet<QString> shared; // with parts below
    for (const QString &part : package->partNames()) {
        for (const opc::Relationship &way : part == main->target ? opc::Relationships() : package->relationships(part))
            shared.insert(way.target);
    }
    QSet<QString> gone;
    opc::Relationships ways;
    for (opc::Relationship way : package->relationships(main->target)) {
        // The embedded file goes only if it equals what is stored for the object already. For
        // object 7 the relationship then leads outside, to kObjectAddress followed by 7.
        if (object && !way.external && opc::Relationships::isType(way, "oleObject") && !shared.contains(way.target) && isStored(package->source(way.target), stored)) {
            gone.insert(way.target);
            way.target = QLatin1String(kObjectAddress) + QString::number(object);
            way.external = true;
        }
        // An object replaced just above is external by now, so it isn't taken for a picture.
        const int kind = way.external || shared.contains(way.target) ? -1 : keptKind(package->contentType(way.target));
        if (const zbase::ByteSourcePtr picture = kind < 0 ? nullptr : opc::wholeSource(*package, way.target, m_apart)) {
            KnownPicture &known = m_knownPictures[{ picture->size(), picture->checksum() }];
            // A new entry has no source yet. For an existing one the content is compared as well,
            // since size and checksum may agree by chance.
            if (!known.source || !zbase::isSameContent(*known.source, *picture)) {
                const PictureRecord record = pictureRecord(picture->read(), kind);
                // Gives up the whole package instead of leaving a relationship to a picture that
                // isn't there.
                if (record.bytes.isEmpty() && picture->size())
                    return {}; // can no longer be had
                storePicture(record);
                // known refers into m_knownPictures, so nothing called since it was taken may add
                // to that table; storePicture() doesn't.
                known = { picture, record.id };
            }
            gone.insert(way.target);
            way.target = QLatin1String(kPictureAddress) + QLatin1String(known.id.toHex());
            way.external = true;
        }
        ways.append(way);
    }
    const QStringList parts = package->partNames();
    const auto isApart = [&](const QString &part) { return opc::wholeSource(*package, part, m_apart) != package->source(part); };
    // Parts that are kept apart have to be brought back in even if nothing can go, so only a
    // package with neither is returned as it came.
    if (gone.isEmpty() && std::none_of(parts.begin(), parts.end(), isApart))
        return bytes;
    QBuffer out;
    out.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&out);
    for (const QString &part : parts) {
        if (gone.contains(part))
            continue;
        writer.add(part, package->contentType(part), opc::wholeSource(*package, part, m_apart));
        // The main part gets the changed relationships, all others their own.
        writer.setRelationships(part, part == main->target ? ways : package->relationships(part));
    }
    writer.setRelationships({}, package->relationships({}));
    return writer.finish() ? out.data() : bytes;
}

QByteArray pieceOf(const QByteArray &bytes)
{
    // Makes a flat piece from a package: a line with id, type and target, separated by tabs, for
    // each relationship, then the part's own bytes. A target inside the package would be lost, so
    // a single one makes the result empty. Pictures must therefore have been made external before,
    // as withoutShared() does.
    const QString main = QLatin1String(kPiecePart);
    const auto package = bytes.isEmpty() ? nullptr : opc::Package::fromBytes(bytes);
    if (!package || !package->has(main))
        return {};
    QByteArray piece;
    for (const opc::Relationship &way : package->relationships(main)) {
        if (!way.external)
            return {};
        piece += (way.id + QLatin1Char('\t') + way.type + QLatin1Char('\t') + way.target + QLatin1Char('\n')).toUtf8();
    }
    return piece + package->read(main);
}

void DeckParts::keep(uint32_t number, const QByteArray &digest, const QByteArray &place, const QByteArray &piece)
{
    // Cut or filled with zeros to exactly kDigestStart bytes. With both starts of fixed length,
    // the size in front, which counts the piece alone, is enough to find the next entry.
    const auto startOf = [](const QByteArray &whole) { return whole.leftJustified(kDigestStart, 0, true); };
    m_pieces += Bytes().u32(uint32_t(piece.size())).u32(number).bytes(startOf(digest)).bytes(startOf(place)).bytes(piece);
}

QByteArray DeckParts::digested(const QByteArray &records) const
{
    // Hands over what addLink() noted about each number, so the links must have been added before.
    return withLinks(records, [this](uint32_t number) { return m_aboutLinks.value(number); });
}

int DeckParts::pictureNumber(int index) const
{
    // An index out of range gives 0, the same as a picture that yielded nothing.
    return index >= 0 && size_t(index) < m_pictureNumbers.size() ? m_pictureNumbers[size_t(index)] : 0;
}

void DeckParts::writePictureList(RecordWriter &out) const
{
    constexpr int Version = 2, NoTag = 0xFF, ForOthers = 4;
    if (m_pictureList.empty())
        return;
    out.start(RtPictureStore, int(m_pictureList.size()));
    for (const Entry &entry : m_pictureList) {
        Bytes about;
        // Two kinds stand side by side. One below 4 is paired with 4, so 2 is written as 2, 4,
        // while 5 is written as 5, 5.
        about.u8(entry.kind).u8(entry.kind < ForOthers ? ForOthers : entry.kind).bytes(entry.id).u16(NoTag);
        out.add(RtPictureEntry, about.u32(entry.size).u32(entry.uses).u32(entry.place).u32(0), entry.kind, Version);
    }
    out.end();
}

// ---- Sounds and films ----

DeckParts::Sound *DeckParts::soundAt(int index)
{
    // Looks only at numbers given in the constructor. For those, number less one is still the
    // place, although soundFor() appends others later.
    const int number = index >= 0 && size_t(index) < m_soundNumbers.size() ? m_soundNumbers[size_t(index)] : 0;
    return number ? &m_sounds[size_t(number) - 1] : nullptr;
}

int DeckParts::soundNumber(int index)
{
    Sound *sound = soundAt(index);
    // Marks a sound that an action plays, so that writeSounds() gives it its real name.
    if (sound)
        sound->isNamed = true;
    return sound ? sound->number : 0;
}

void DeckParts::writeSounds(RecordWriter &out) const
{
    enum Text { Name, Ending, Number };
    constexpr int OfDocument = 5, LastSound = 0x07E5;
    if (m_sounds.empty())
        return;
    out.start(RtSoundCollection, OfDocument);
    // Numbers rise along m_sounds, so the last sound has the highest.
    out.add(LastSound, Bytes().i32(m_sounds.back().number));
    for (const Sound &sound : m_sounds) {
        // Some programs keep the sounds of all files by their names, and play the first one of each. People don't see those of shapes.
        const QString content = QString::number(sound.told->data->checksum(), 16);
        out.start(RtSound);
        out.addText(sound.isNamed ? sound.told->name : content + QLatin1String(".wav"), Name);
        out.addText(QStringLiteral(".WAV"), Ending);
        out.addText(QString::number(sound.number), Number);
        out.add(RtSoundData, sound.told->data->read());
        out.end();
    }
    out.end();
}

/// Some programs take the number of what a shape plays for that of the sound, so both are the same. Shapes that play a sound
/// alike share it; another way to play it needs another number, and the sound again.
DeckParts::Sound &DeckParts::soundFor(const ContentNode *told, int use)
{
    // A sound that no shape plays yet suits any use. With one sound of number 1, a first shape
    // with flags 0 takes it, a second with flags 0 shares it, and a third with flags 1 gets a new
    // number. Comparing pointers is enough, as the constructor let equal files share one node.
    const auto same = std::find_if(m_sounds.begin(), m_sounds.end(), [&](const Sound &sound) { return sound.told == told && (sound.use == use || sound.use == NoShape); });
    return same != m_sounds.end() ? *same : m_sounds.emplace_back(Sound { int(++m_lastObject), told });
}

uint32_t DeckParts::addMedium(const ContentNode &medium)
{
    enum Flag { Loops = 1, Rewinds = 2 };
    const Sound *sound = soundAt(medium.number(content::MediaIndex, -1));
    const QString file = medium.string(content::FilePath);
    // 0 tells the caller that there is nothing to play. A sound from the list comes before a file
    // path if both are there.
    if (!sound && file.isEmpty())
        return 0;
    const int flags = (medium.number(content::MediaLoops) ? Loops : 0) | (medium.number(content::MediaRewinds) ? Rewinds : 0);
    const bool isVideo = medium.number(content::Kind) == drawing::MediaVideoFile;
    const auto writeAbout = [&](uint32_t number) { m_objects.add(RtMediaAtom, Bytes().u32(number).u16(flags).u16(0)); };
    if (sound) {
        // soundFor() may add to m_sounds, so the pointer in sound is not used after this call.
        Sound &played = soundFor(sound->told, flags);
        // Sets the new use and looks at the old one. If they are the same, an earlier shape has
        // written the records already and only the number is needed.
        if (std::exchange(played.use, flags) == flags)
            return uint32_t(played.number);
        m_objects.start(RtWavAudioEmbedded);
        writeAbout(uint32_t(played.number));
        m_objects.add(RtWavAudioEmbeddedAtom, Bytes().i32(played.number).i32(int(played.told->data->size())));
        m_objects.end();
        return uint32_t(played.number);
    }
    // A film has one more container around its atom and path; a linked sound has them directly in
    // its own.
    m_objects.start(isVideo ? RtAviMovie : RtWavAudioLink);
    if (isVideo)
        m_objects.start(RtVideo);
    writeAbout(++m_lastObject);
    m_objects.addText(file, 0);
    if (isVideo)
        m_objects.end();
    m_objects.end();
    return m_lastObject;
}

uint32_t DeckParts::store(const QByteArray &storage)
{
    constexpr int Packed = 1, LengthBefore = 4;
    constexpr int64_t Most = 64 << 20; // each object has a copy of its own, until thousands of one file would take gigabytes
    // Remembers the last storage only, so many objects of one file in a row are compressed once.
    // The copy kept here holds the buffer, which makes the test by address reliable.
    if (m_lastStored.records.isEmpty() || !m_lastStored.storage.isSharedWith(storage)) {
        RecordWriter stored;
        // qCompress puts its own four bytes of length before the data. They are dropped, and the
        // length is written as the record wants it.
        stored.add(RtExOleObjStorage, Bytes().u32(uint32_t(storage.size())).bytes(qCompress(storage).mid(LengthBefore)), Packed);
        m_lastStored = { storage, stored.records(), 0, 0 };
    }
    // The first copy is stored whatever its size, as there is no number to share before. With
    // records of 10 MiB, six copies are written, 60 MiB in all; a seventh would pass the limit, so
    // later objects share the number of the sixth.
    if (!m_lastStored.number || m_lastStored.written + m_lastStored.records.size() < Most) {
        m_lastStored.number = m_store(m_lastStored.records);
        m_lastStored.written += m_lastStored.records.size();
    }
    return m_lastStored.number;
}

uint32_t DeckParts::addObject(const ContentNode &object)
{
    enum Text { Shown = 1, Program, Kind };
    constexpr int AtomVersion = 1, Embedded = 0, Control = 2, RtExOleEmbedAtom = 0x0FCD, RtExControlAtom = 0x0FFB;
    constexpr uint32_t Content = 1, Icon = 4;
    const bool isControl = object.has(content::ControlClass);
    m_objects.start(isControl ? RtExControl : RtExOleEmbed);
    // slide has to be that of the control at this moment, as its value goes into the record.
    if (isControl)
        m_objects.add(RtExControlAtom, Bytes().u32(slide));
    else
        m_objects.add(RtExOleEmbedAtom, Bytes().zeros(8));
    Bytes atom;
    // Two numbers stand here: the object's own from the shared counter, which is returned, and
    // that of its storage, which m_store gave.
    atom.u32(object.number(content::ObjectIsIcon) ? Icon : Content).u32(isControl ? Control : Embedded).u32(++m_lastObject).u32(0).u32(store(object.bytes(content::Bytes))).u32(0);
    m_objects.add(RtExOleObjAtom, atom, 0, AtomVersion);
    // The one program name that is known fills all three texts.
    for (const Text text : { Shown, Program, Kind })
        m_objects.addText(object.string(content::ObjectProgram), text);
    m_objects.end();
    return m_lastObject;
}

// ---- Links ----

uint32_t DeckParts::addLink(const QString &target, const QString &place, const QString &shown, const QString &tip)
{
    enum Text { Shown = 0, Target = 1, Place = 3 };
    m_linkTargets.emplace_back(target, place);
    m_objects.start(RtExHyperlink);
    m_objects.add(RtExHyperlinkAtom, Bytes().u32(++m_lastObject));
    // Kept under the new number for digested(), which needs to know what a link says rather than
    // its number.
    m_aboutLinks.insert(m_lastObject, aboutLink(target, place, tip));
    // Some programs count texts instead of reading their numbers, so there must be a first one. They know a slide by the end of it.
    const QString name = !shown.isEmpty() ? shown : !target.isEmpty() ? target : place.section(QLatin1Char(','), 2);
    // With no shown text and no target, a place such as "256,1,Plan, part 2" gives the name "Plan,
    // part 2", as all behind the second comma is taken. Texts that are empty are left out.
    for (const auto &[text, kind] : { std::pair { name, Shown }, { target, Target }, { place, Place } }) {
        if (!text.isEmpty())
            m_objects.addText(text, kind);
    }
    m_objects.end();
    // Tips go to a buffer of their own and are tied to the link by its number.
    if (!tip.isEmpty()) {
        m_tips.start(RtLaterHyperlink);
        m_tips.add(RtExHyperlinkAtom, Bytes().u32(m_lastObject));
        m_tips.addText(tip, 0);
        m_tips.end();
    }
    return m_lastObject;
}

void DeckParts::writeObjects(RecordWriter &out) const
{
    constexpr int LastObject = 0x040A;
    if (m_objects.isEmpty())
        return;
    out.start(RtExObjList);
    // The last number given to anything, sounds included, so nothing may be added after this.
    out.add(LastObject, Bytes().u32(m_lastObject));
    out.addRaw(m_objects.records());
    out.end();
}

bool DeckParts::write(RecordWriter &out, const ContentNode &action, bool onHover)
{
    enum Kind { Nothing, Macro, Program, Jump, Hyperlink, ObjectVerb, Medium, Show };
    enum Target { ToShow = 6, ToSlide = 7, ToAddress = 8, Nowhere = 0xFF }; // some programs know none to a file
    static const QStringList jumps { QStringLiteral("-1,-1,NEXT"), QStringLiteral("-1,-1,PREV"), QStringLiteral("-1,-1,FIRST"), QStringLiteral("-1,-1,LAST") };
    enum Flag { Highlights = 1, StopsSound = 2, Returns = 4 };
    constexpr int RunText = 2;
    int kind = action.number(content::ActionCode);
    const int index = action.number(content::ActionLink, -1);
    // Also marks the sound as named, since people see the sounds of actions.
    const int sound = soundNumber(action.number(content::Index, -1));
    const QString show = action.string(content::Name), run = action.string(content::ActionText);
    uint32_t link = 0;
    int target = Nowhere;
    if (kind == Show && !show.isEmpty()) {
        link = addLink({}, show, show); // not the one to its first slide
        target = ToShow;
    } else if (index >= 0 && size_t(index) < m_links.size()) {
        const ContentNode &known = *m_links[size_t(index)];
        const QString address = known.string(content::LinkAddress), place = known.string(content::LinkPlace);
        link = addLink(address, place, known.string(content::LinkText), known.string(content::LinkTip));
        if (kind == Hyperlink && address.isEmpty() && place.isEmpty())
            kind = Nothing;
        const int jump = jumps.indexOf(place); // these have the first numbers
        // An address comes before a place. Of places, "-1,-1,FIRST" is third in jumps and gives 2;
        // any that isn't in that list counts as a slide.
        target = !address.isEmpty() ? int(ToAddress) : jump >= 0 ? jump : int(ToSlide);
    }
    int flags = 0;
    for (const auto &[id, flag] : { std::pair { content::ActionAnimates, Highlights }, { content::ActionStopsSound, StopsSound }, { content::ActionReturns, Returns } })
        flags |= action.number(id) ? flag : 0;
    // An action that only plays a sound, highlights or stops a sound is still written, with the
    // kind 0. False means that no records were written to out.
    if (!kind && !sound && !flags)
        return false;
    out.start(RtInteractiveInfo, onHover);
    Bytes atom;
    atom.i32(sound).u32(link).u8(kind).u8(action.number(content::ActionVerb)).u8(action.number(content::ActionJump));
    // For a program the whole text is what to run, so no mark is looked for.
    const QString mark = kind == Program ? QString() : guestMarkOf(run); // other programs overlook these bytes, and look for a macro by its name
    // Filled with zeros to three bytes, so the atom keeps its length with a shorter mark or none.
    // A mark of two characters gives those and one zero, and the name below begins at the third
    // character of run.
    out.add(RtInteractiveInfoAtom, atom.u8(flags).u8(target).bytes(mark.toLatin1().leftJustified(3, '\0')));
    if (const QString name = run.mid(mark.size()); !name.isEmpty())
        out.addText(name, RunText);
    out.end();
    return true;
}

}
