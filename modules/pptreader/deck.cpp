/*
 * Reads a binary presentation into a Deck that the rest of the importer can question by number.
 * open() copies the streams out of the compound file, finds the newest edit, fills m_offsets with
 * the place of each numbered object, unlocks what is encrypted and then indexes fonts, links,
 * media, sounds, shows and pictures. That order matters: each step looks things up through what
 * the one before has filled in. A Record points into m_stream or m_pictures and owns nothing, so
 * those bytes must stay unchanged while records are in use. Later calls fetch pages, pictures,
 * sounds and embedded objects on demand and unpack them only then.
 */
#include "modules/pptreader/deck.h"

#include "core/base/block_bytes.h"
#include "core/base/compound_file.h"
#include "core/base/units.h"
#include "core/markup/zip_archive.h"
#include "modules/pptreader/lock.h"
#include "modules/pptreader/own_tags.h"
#include "modules/pptreader/summary.h"
#include "vyn/animation/timing/sounds.h"

#include <QFile>
#include <QSet>
#include <QUrl>
#include <QtEndian>

#include <algorithm>
#include <cmath>

namespace ppt {

// A missing stream and an empty one look alike to callers: both come back as an empty array.
static QByteArray streamOf(const StorageEntry &root, const char *name)
{
    const std::shared_ptr<StorageEntry> entry = root.find(QLatin1String(name));
    return entry && entry->data ? gblBytes(entry->data.get()) : QByteArray();
}

static bool isFromLibreOffice(const QByteArray &moreSummary)
{
    // The properties hold the number as UTF-16, so the search is for the raw bytes of the QString:
    // 38 characters make 76 bytes.
    static const QString itsNumber = QStringLiteral("{DB1AC964-E39C-11D2-A1EF-006097DA5689}"); // others give each document its own
    return moreSummary.contains(QByteArray(reinterpret_cast<const char *>(itsNumber.utf16()), 2 * itsNumber.size()));
}

// Recognises the main stream by its beginning when the file has lost its list of streams. The atom
// inside is asked for too, as the type alone could turn up by chance.
static bool startsDocument(const QByteArray &start)
{
    const Record document = recordAt(start, 0);
    return document.type == RtDocument && document.find(RtDocumentAtom);
}

static bool startsPictures(const QByteArray &start)
{
    // The range spans the kinds that readPicture() knows. The low four bits of the first byte are
    // the version, which is zero for these; the type is compared first, so at(0) is reached only
    // when there was a header.
    constexpr int FirstKind = 0xF01A, LastKind = 0xF02A, Version = 0xF;
    const int type = recordAt(start, 0).type;
    return type >= FirstKind && type <= LastKind && !(start.at(0) & Version);
}

// Returns null on failure, and *fault then tells why. The fault is set ahead of each step that may
// fail, so an early return already carries the right reason; a new step has to keep to that.
std::unique_ptr<Deck> Deck::open(QIODevice *file, Pictures pictures, const AskPassword &ask, DeckFault *fault)
{
    constexpr char OfPictures[] = "Pictures";
    *fault = DeckFault::NotADeck;
    // peek() leaves the position where it was, so the reading below still begins at the signature.
    if (!isCompoundFile(file->peek(8)))
        return nullptr;
    std::unique_ptr<Deck> deck(new Deck);
    std::shared_ptr<StorageEntry> root = readCompoundFile(file, pictures == Pictures::Read ? QString() : QString(OfPictures), &deck->m_isCutOff);
    // An empty root lets the code go on: all streams come out empty, and those of a cut-off file
    // can still be searched for below.
    if (!root)
        root = std::make_shared<StorageEntry>();
    // Files for two versions hold the newer presentation in a folder of its own.
    if (const auto newer = root->find(QStringLiteral("PP97_DUALSTORAGE")))
        root = newer;
    deck->m_stream = streamOf(*root, "PowerPoint Document");
    deck->m_pictures = streamOf(*root, OfPictures);
    deck->m_summary = streamOf(*root, kSummaryStream);
    deck->m_lockedSummary = streamOf(*root, kLockedSummaryStream);
    deck->m_moreSummary = streamOf(*root, kMoreSummaryStream);
    deck->m_isFromLibreOffice = ppt::isFromLibreOffice(deck->m_moreSummary);
    const QByteArray user = streamOf(*root, "Current User");
    // Only a cut-off file is searched for its stream. In a whole one a missing stream means that
    // this isn't a presentation of this kind.
    if (deck->m_isCutOff && deck->m_stream.isEmpty())
        deck->m_stream = findCompoundStream(file, startsDocument);
    if (deck->m_isCutOff && deck->m_pictures.isEmpty() && pictures == Pictures::Read)
        deck->m_pictures = findCompoundStream(file, startsPictures);
    if (deck->m_stream.isEmpty()) {
        if (root->find(QStringLiteral("PP40")))
            *fault = DeckFault::TooOld;
        return nullptr;
    }
    // The offset of the newest edit stands behind eight bytes. It counts only if a user edit
    // really lies there; otherwise the whole stream is walked for the last one.
    Cursor current = recordAt(user, 0).cursor();
    current.skip(8);
    uint32_t edit = current.u32();
    if (recordAt(deck->m_stream, edit).type != RtUserEdit)
        edit = deck->newestEdit();
    // Fills m_offsets, without which object() finds nothing, and returns the number of the object
    // that describes the encryption, or 0 for a plain file.
    const uint32_t lock = deck->readDirectory(edit);
    if (deck->m_isCutOff && deck->m_offsets.isEmpty())
        deck->guessDirectory();
    *fault = lock && !Lock(deck->object(lock)).isKnown() ? DeckFault::UnknownLock : DeckFault::Encrypted;
    if (lock && !deck->unlock(deck->object(lock), ask))
        return nullptr;
    // Taken only after unlocking, which rewrites m_stream: a record fetched earlier would show the
    // encrypted bytes.
    deck->m_document = deck->object(deck->m_documentNumber);
    *fault = DeckFault::Damaged;
    if (deck->m_document.type != RtDocument)
        return nullptr;
    deck->readLists();
    *fault = DeckFault::None;
    return deck;
}

/// For files that have lost the stream which names it.
uint32_t Deck::newestEdit() const
{
    // Edits are appended to the stream, so the last one met is the newest. If there is none the
    // result is 0, and readDirectory() stops there at once because no user edit lies at that
    // offset.
    uint32_t newest = 0;
    for (uint32_t offset = 0; const Record record = recordAt(m_stream, offset);) {
        if (record.type == RtUserEdit)
            newest = offset;
        // A record's data begins behind its header, so the end of the data is the start of the
        // next record.
        offset = uint32_t(record.data + record.size - m_stream.constData());
    }
    return newest;
}

/// From the newest edit back to the first: what an edit saved again takes the place of what was there before.
uint32_t Deck::readDirectory(uint32_t offset)
{
    // The offsets of edits already followed: two edits that name each other would otherwise go
    // round for ever.
    QSet<uint32_t> seen;
    int unread = m_stream.size(); // each edit has a directory of its own: files that name one again and again would take hours
    uint32_t lock = 0;
    // Offset 0 means that there is no earlier edit, but the first round has to run whatever the
    // offset is.
    for (bool isFirst = true; isFirst || offset; isFirst = false) {
        const Record edit = recordAt(m_stream, offset);
        if (edit.type != RtUserEdit || seen.contains(offset))
            break;
        seen.insert(offset);
        Cursor c = edit.cursor();
        c.skip(8);
        // From here the record gives the earlier edit, the directory of this one, the number of
        // the document, four bytes passed over, the last view, two more passed over and, if
        // encrypted, the number of the lock. The reads depend on this order.
        offset = c.u32();
        Cursor directory = recordAt(m_stream, c.u32()).cursor();
        if (directory.left() > unread)
            break;
        unread -= directory.left();
        const uint32_t document = c.u32();
        c.skip(4);
        const int view = c.u16();
        c.skip(2);
        // Only the newest edit decides these; the older ones merely add places of objects.
        if (isFirst) {
            m_documentNumber = document;
            m_lastView = view;
            lock = c.u32();
        }
        while (directory.left() >= 4) {
            const uint32_t head = directory.u32();
            // The low 20 bits are the first number and the high 12 bits say how many follow in a
            // row: 0x00300005 is followed by three places, for the objects 5, 6 and 7.
            const uint32_t first = head & 0xFFFFF;
            for (uint32_t i = 0; i < head >> 20 && directory.left() >= 4; ++i) {
                const uint32_t place = directory.u32();
                // The walk goes from new to old, so a number that is already there has the newer
                // place and keeps it.
                if (!m_offsets.contains(first + i))
                    m_offsets.insert(first + i, place);
            }
        }
    }
    return lock;
}

/// Who saves all at once writes document, masters, the masters of notes and handouts, slides and notes, each in the order of its list.
void Deck::guessDirectory()
{
    // The document is taken to lie at the very start, which is also what startsDocument() looks
    // for when the stream had to be searched.
    const Record document = recordAt(m_stream, 0);
    const auto numbersOf = [&document](List list) {
        std::vector<uint32_t> numbers;
        for (const Record &entry : document.find(RtSlideList, list).children()) {
            if (entry.type == RtSlidePersistAtom)
                numbers.push_back(entry.cursor().u32());
        }
        return numbers;
    };
    // The numbers of the two masters stand at bytes 24 and 28 of the atom, where notesMaster() and
    // handoutMaster() read them as well.
    Cursor atom = document.find(RtDocumentAtom).cursor();
    atom.skip(24);
    const uint32_t notesMaster = atom.u32(), handoutMaster = atom.u32();
    std::vector<uint32_t> pages = numbersOf(Masters), notes = numbersOf(Notes);
    const std::vector<uint32_t> slides = numbersOf(Slides);
    // Masters and slides share one queue. With masters 2 and 3 and slides 5 and 6, the first four
    // fitting records get the numbers 2, 3, 5 and 6.
    pages.insert(pages.end(), slides.begin(), slides.end());
    if (notesMaster)
        notes.insert(notes.begin(), notesMaster);

    // The lost directory would have told the number of the document. Here it is entered as 1, so
    // that open() can fetch it through object() as usual.
    m_documentNumber = 1;
    m_offsets.insert(m_documentNumber, 0);
    size_t page = 0, note = 0;
    for (uint32_t offset = 0; const Record record = recordAt(m_stream, offset);) {
        // Either type takes the next number, so a master that is stored as a slide doesn't shift
        // the others. Once the queue is used up, further records are passed over.
        if ((record.type == RtMainMaster || record.type == RtSlide) && page < pages.size())
            m_offsets.insert(pages[page++], offset);
        else if (record.type == RtNotes && note < notes.size())
            m_offsets.insert(notes[note++], offset);
        else if (record.type == RtHandout)
            m_offsets.insert(handoutMaster, offset);
        offset = uint32_t(record.data + record.size - m_stream.constData());
    }
}

// Asks until a password fits, then decrypts objects, pictures and properties in place. False when
// nobody can be asked, the kind of lock is unknown or the user gives up.
bool Deck::unlock(const Record &lock, const AskPassword &ask)
{
    const Lock known(lock);
    QString password;
    // The first try is with no password at all, so a file that opens that way asks nobody. A null
    // answer means giving up, while an empty but not null one is tried like any other.
    for (int attempt = 0; !known.opensWith(password); ++attempt) {
        password = ask && known.isKnown() ? ask(attempt) : QString();
        if (password.isNull())
            return false;
    }
    const Record plain = lock;
    // Objects that lie apart can't be larger together than the stream. The loop ends when this
    // goes below zero, which bounds the work for directories that name the same bytes many times.
    int locked = m_stream.size(); // as below, none lies in another
    for (auto entry = m_offsets.constBegin(); entry != m_offsets.constEnd() && locked >= 0; ++entry) {
        // The description of the lock is itself stored in plain form, and decrypting it would
        // garble it.
        if (recordAt(m_stream, *entry).data == plain.data)
            continue;
        // Each object is encrypted by itself and its number goes into the key, so a wrong number
        // would give nonsense.
        known.openObject(&m_stream, *entry, entry.key());
        // The size can be read only now that the object has been opened.
        locked -= recordAt(m_stream, *entry).size;
    }
    known.openPictures(&m_pictures);
    // The properties from the locked stream take the place of the plain ones. This has to happen
    // before readLists(), which takes the addresses of links from m_moreSummary.
    for (const auto &[name, stream] : known.openStreams(m_lockedSummary)) {
        if (name == QLatin1String(kSummaryStream))
            m_summary = stream;
        else if (name == QLatin1String(kMoreSummaryStream))
            m_moreSummary = stream;
    }
    return true;
}

// An unknown number gives an empty Record. Callers go on with find() and cursor() on it without
// asking, so a missing object simply reads as nothing.
Record Deck::object(uint32_t number) const
{
    const auto offset = m_offsets.constFind(number);
    return offset == m_offsets.constEnd() ? Record() : recordAt(m_stream, *offset);
}

void Deck::readLists()
{
    // No font yet: a font file that comes before the first font belongs to none and is passed
    // over.
    int number = -1;
    for (const Record &font : m_document.find(RtEnvironment).find(RtFontCollection).children()) {
        constexpr int NameSize = 64;
        if (font.type == RtFontFile && m_fonts.contains(number) && font.instance < 4)
            m_fonts[number].files[size_t(font.instance)] = font; // they follow the font
        if (font.type != RtFont)
            continue;
        number = font.instance;
        Record name = font;
        // The name fills 64 bytes at the front. Shortening this copy keeps string() from reading
        // the fields behind it as letters.
        name.size = qMin(name.size, NameSize);
        const QString text = name.string();
        Cursor c = font.cursor();
        c.skip(NameSize);
        const int charSet = c.u8();
        c.skip(2);
        // The name ends at its first zero. Without one, indexOf() gives -1 and left(-1) returns
        // the whole text, which suits a name that fills its room.
        m_fonts.insert(number, { text.left(text.indexOf(QChar(0))), charSet, c.u8() });
    }
    // Of entries with the same number the first one stays, unlike links, where a later one
    // replaces it.
    const auto addFirst = [](QHash<uint32_t, Record> *all, uint32_t id, const Record &entry) {
        if (!all->contains(id))
            all->insert(id, entry);
    };
    const std::vector<Record> entries = m_document.find(RtExObjList).children();
    std::vector<LinkTarget> targets = linkTargets(m_moreSummary);
    const auto isLink = [](const Record &entry) { return entry.type == RtExHyperlink; };
    // The properties list the targets without numbers, so they can be matched by position only.
    // With five links here and four targets there, no position could be relied on and none is
    // used.
    if (std::count_if(entries.begin(), entries.end(), isLink) != int(targets.size()))
        targets.clear(); // of another state
    size_t linkNumber = 0;
    for (const Record &entry : entries) {
        const bool isFilm = entry.type == RtAviMovie || entry.type == RtMciMovie;
        // A film wraps the record that holds the media atom; for other media the entry holds it
        // directly.
        const Record medium = isFilm ? entry.find(RtVideo) : entry;
        if (Cursor c = medium.find(RtMediaAtom).cursor(); c.left())
            addFirst(&m_media, c.u32(), medium);
        if (entry.type == RtExOleEmbed || entry.type == RtExOleLink || entry.type == RtExControl) {
            Cursor c = entry.find(RtExOleObjAtom).cursor();
            // Behind eight bytes come the number of the object, four bytes passed over and the
            // number under which its data is stored. An object without stored data isn't entered,
            // so oleObjectById() returns an empty one for it.
            c.skip(8);
            const uint32_t id = c.u32();
            c.skip(4);
            if (object(c.u32()).type == RtExOleObjStorage)
                addFirst(&m_objects, id, entry);
        }
        if (entry.type != RtExHyperlink)
            continue;
        Link link;
        for (const Record &part : entry.children()) {
            // The instance tells the strings apart: 0 is the shown name, 1 the address and 3 the
            // place within it.
            if (part.type == RtString && part.instance == 1)
                link.target = part.string();
            else if (part.type == RtString && part.instance == 3)
                link.place = part.string();
        }
        // Some have only the name that is shown: the properties tell the address, or it is the name.
        link.shown = entry.find(RtString, 0).string();
        const LinkTarget known = linkNumber < targets.size() ? targets[linkNumber] : LinkTarget();
        // Counts each link, also one that needs no help from the properties, or the positions of
        // those behind it would be off.
        ++linkNumber;
        if (link.target.isEmpty() && link.place.isEmpty()) {
            link.target = known.address;
            link.place = known.place;
        }
        if (link.target.isEmpty() && link.place.isEmpty()) {
            // A scheme of one letter is the drive of a path: "C:\notes" would otherwise pass as an
            // address with the scheme "c".
            if (QUrl(link.shown).scheme().size() > 1)
                link.target = link.shown;
            else if (link.shown.startsWith(QLatin1String("www."), Qt::CaseInsensitive))
                link.target = QLatin1String("http://") + link.shown;
            else if (link.shown.contains(QLatin1Char('@')))
                link.target = QLatin1String("mailto:") + link.shown;
        }
        link.target = link.target.trimmed(); // some end with a line break
        m_links.insert(entry.find(RtExHyperlinkAtom).cursor().u32(), link);
    }
    // The tips are kept apart from the links and refer to them by number, so the links have to be
    // complete before this loop. A tip for an unknown link is dropped.
    for (const Record &later : taggedRecord(m_document.find(RtList), "___PPT9").children()) {
        const auto link = later.type == RtLaterHyperlink ? m_links.find(later.find(RtExHyperlinkAtom).cursor().u32()) : m_links.end();
        if (link != m_links.end())
            link->tip = later.find(RtString).string();
    }
    for (const Record &entry : m_document.find(RtSoundCollection).children()) {
        constexpr int Number = 2;
        // The number is written as text. What can't be read as one becomes 0, which soundById()
        // takes for no sound.
        if (entry.type == RtSound)
            addFirst(&m_sounds, entry.find(RtString, Number).string().toUInt(), entry);
    }
    int shows = 0;
    for (const Record &show : m_document.find(RtNamedShows).children()) {
        if (const QString name = show.find(RtString).string(); show.type == RtNamedShow && !m_shows.contains(name))
            m_shows.insert(name, shows);
        // Shows with a name already taken are counted too, so the values remain positions in the
        // list: for A, B, A, C the map holds A 0, B 1 and C 3.
        shows += show.type == RtNamedShow;
    }
    const Record art = m_document.find(RtDrawingGroup).find(RtArtGroup);
    m_pictureEntries = art.find(RtPictureStore).children();
    const Record packed = taggedBytes(m_document.find(RtList), kPiecesTag);
    const QByteArray pieces = unpackedPieces(QByteArray(packed.data, packed.size));
    for (Cursor c(pieces.constData(), pieces.size()); c.left() > 0;) {
        // Each piece is its length, a number, two digest beginnings of kDigestStart bytes and then
        // as many bytes as the length said. The reads have to follow that order.
        const int size = c.length();
        const uint32_t number = c.u32();
        const auto next = [&c](int length) {
            // A length beyond the end gives what is left, and a negative one nothing.
            const QByteArray bytes(c.data(), qBound(0, length, c.left()));
            c.skip(length);
            return bytes;
        };
        const QByteArray digest = next(kDigestStart), place = next(kDigestStart);
        m_pieces.insert(number, { digest, place, next(size) });
    }
}

/// Numberings of texts that lie in the list of slides lie beside it, under the slide's number and the kind of text.
void Deck::addLaterStyles(std::vector<Page> *pages) const
{
    // front() exists because pages() begins a text only with its header, whose first number is the
    // kind.
    const auto kindOf = [](const OutlineText &text) { return text.records.front().cursor().u32(); };
    // Points into the vector, so no page may be added or moved while this is in use.
    QHash<uint32_t, Page *> known;
    for (Page &page : *pages)
        known.insert(page.id, &page);
    Page *page = nullptr;
    uint32_t kind = 0;
    for (const Record &record : taggedRecord(m_document.find(RtList), "___PPT9").find(RtOutlineTextStyle9).children()) {
        if (record.type == RtOutlineTextHeader9) {
            Cursor c = record.cursor();
            // The styles that follow belong to this page and kind until the next header. An
            // unknown page gives null, and its styles are passed over.
            page = known.value(c.u32());
            kind = c.u32();
        }
        // The search below grows with the number of texts, so it is paid for beforehand; a style
        // that the budget refuses is left out.
        if (record.type != RtTextStyle9 || !page || !Budget::take(int64_t(page->texts.size() / kRecordsOfStep)))
            continue;
        const auto text = std::find_if(
            page->texts.begin(), page->texts.end(), [&](const OutlineText &t) { return !t.later && kindOf(t) == kind; });
        // Texts that already have a style are not found again, so two texts of one kind on a page
        // get theirs in order.
        if (text != page->texts.end())
            text->later = record;
    }
}

// The list is flat: an entry for a page is followed by the records of its texts, up to the next
// such entry.
std::vector<Page> Deck::pages(List list) const
{
    std::vector<Page> pages;
    // Compares addresses in the stream and not contents, so two pages that merely look the same
    // both stay.
    QSet<const char *> known; // one that is named again is the same
    bool isKnown = false;
    int unread = m_stream.size(); // they may lie in each other
    for (const Record &entry : m_document.find(RtSlideList, list).children()) {
        if (entry.type == RtSlidePersistAtom) {
            Cursor c = entry.cursor();
            Page page;
            page.record = object(c.u32());
            // An entry whose object isn't found still becomes a page, with an empty record. For a
            // repeated one isKnown stays set, so that its texts don't end up with the page before.
            isKnown = page.record && known.contains(page.record.data);
            if (isKnown)
                continue;
            known.insert(page.record.data);
            // Pages that lie apart can't be larger together than the stream, so the list ends here
            // once they are.
            if (page.record.size > unread)
                break;
            unread -= page.record.size;
            c.skip(8);
            page.id = c.u32();
            pages.push_back(page);
        } else if (!pages.empty() && !isKnown) {
            std::vector<OutlineText> &texts = pages.back().texts;
            // A header opens a new text, and records before the first header of a page are
            // dropped.
            if (entry.type == RtTextHeader)
                texts.emplace_back();
            if (!texts.empty())
                texts.back().records.push_back(entry);
        }
    }
    // Only now, as the vector has stopped growing and pointers to its pages hold.
    addLaterStyles(&pages);
    return pages;
}

/// The document names it at that place.
static Page masterAt(const Deck &deck, int offset)
{
    Cursor c = deck.document().find(RtDocumentAtom).cursor();
    c.skip(offset);
    Page page;
    page.record = deck.object(c.u32());
    return page;
}

Page Deck::notesMaster() const
{
    return masterAt(*this, 24);
}

Page Deck::handoutMaster() const
{
    return masterAt(*this, 28);
}

// Notes have a shorter atom than slides, so their layout, placeholders and notes keep the
// defaults. In both the flags are single bits: 5 means shapes and background of the master but
// colors of the page's own.
Page::Atom Page::atom() const
{
    enum Flag { MasterObjects = 1, MasterScheme = 2, MasterBackground = 4 };
    Atom atom;
    if (record.type == RtNotes) {
        Cursor c = record.find(RtNotesAtom).cursor();
        atom.master = c.u32(); // its slide
        const int flags = c.u16();
        atom.showsMasterShapes = flags & MasterObjects;
        atom.hasMasterColors = flags & MasterScheme;
        atom.hasMasterBackground = flags & MasterBackground;
        return atom;
    }
    Cursor c = record.find(RtSlideAtom).cursor();
    atom.layout = c.i32();
    // Reads as many bytes as the array has places. Its length has to match the file, or the fields
    // behind it would be read from the wrong bytes.
    for (uint8_t &kind : atom.placeholders)
        kind = uint8_t(c.u8());
    atom.master = c.u32();
    atom.notes = c.u32();
    const int flags = c.u16();
    atom.showsMasterShapes = flags & MasterObjects;
    atom.hasMasterColors = flags & MasterScheme;
    atom.hasMasterBackground = flags & MasterBackground;
    return atom;
}

static ColorScheme colorsIn(Cursor c)
{
    ColorScheme colors {};
    for (QRgb &color : colors) {
        // Read into variables first: as arguments of qRgb() the three calls could run in any
        // order. The fourth byte isn't used.
        const int red = c.u8(), green = c.u8(), blue = c.u8();
        c.skip(1);
        color = qRgb(red, green, blue);
    }
    return colors;
}

ColorScheme colorScheme(const Record &page)
{
    // A master may hold further schemes with another instance, which are for choosing from; see
    // importColorSchemeList(). A page without a scheme of its own gets the eight colors below.
    constexpr int OfPage = 1;
    const Cursor c = page.find(RtColorScheme, OfPage).cursor();
    return c.left() ? colorsIn(c) : ColorScheme { 0xFFFFFFFF, 0xFF000000, 0xFF808080, 0xFF000000, 0xFFBBE0E3, 0xFF333399, 0xFF009999, 0xFF99CC00 };
}

std::vector<ColorScheme> importColorSchemeList(const Record &master)
{
    constexpr int OfList = 6;
    std::vector<ColorScheme> all;
    for (const Record &record : master.children()) {
        if (record.type == RtColorScheme && record.instance == OfList)
            all.push_back(colorsIn(record.cursor()));
    }
    return all;
}

// ---- Pictures ----

/// Metafiles are stored without the header that says how large they are.
static QByteArray placeable(const QByteArray &metafile, const int (&bounds)[4], int widthEmu)
{
    constexpr uint32_t Key = 0x9AC6CDD7;
    // That header has room for small numbers only: then the unit grows.
    constexpr double Most = 32767;
    // Starting at the limit leaves bounds that fit as they are. With a farthest bound of 65534
    // each side is halved, all by the same factor, so the proportions stay.
    double farthest = Most, sides[4];
    for (const int bound : bounds)
        farthest = std::max(farthest, std::abs(double(bound)));
    std::transform(std::begin(bounds), std::end(bounds), sides, [farthest](int bound) { return std::round(bound * Most / farthest); });
    const double width = sides[2] - sides[0];
    // Worked out from the scaled width, so the picture keeps its size: 32767 units over ten inches
    // give 3276 to the inch. Without a usable width 96 is taken.
    const int unitsPerInch = widthEmu > 0 && width > 0 ? int(qBound(1., width * EmuPerInch / widthEmu, Most)) : 96;
    uint16_t words[11] = { Key & 0xFFFF, Key >> 16, 0, uint16_t(int(sides[0])), uint16_t(int(sides[1])), uint16_t(int(sides[2])),
        uint16_t(int(sides[3])), uint16_t(unitsPerInch) };
    // The last word is the checksum, the exclusive or of the ten before it.
    for (int i = 0; i < 10; ++i)
        words[10] ^= words[i];
    return QByteArray(reinterpret_cast<const char *>(words), sizeof words) + metafile;
}

static QByteArray unpacked(const QByteArray &packed, uint32_t size)
{
    constexpr uint32_t Largest = 200u << 20;
    // The two bytes in front belong to zlib, and what follows is plain deflate data. Each 150
    // bytes of the promised size cost one step: 1,500,000 bytes need 10,000 steps, taken before
    // anything is unpacked.
    constexpr int Header = 2, BytesOfStep = 150;
    // Some writers leave out the checksum at the end, so it isn't asked for.
    return size > Largest || !Budget::take(size / BytesOfStep) ? QByteArray() : opc::inflated(packed.mid(Header), size);
}

/// A bitmap without the header of its file.
static QByteArray bitmapFile(const QByteArray &dib)
{
    constexpr int FileHeader = 14;
    Cursor c(dib.constData(), dib.size());
    const uint32_t headerSize = c.u32();
    c.skip(10);
    const int bits = c.u16();
    c.skip(16);
    const uint32_t used = c.u32();
    // Up to 8 bits a pixel, a palette without a stated count is full; deeper bitmaps have one only
    // if they state it. With a header of 40 bytes the pixels begin at 14 + 40 + 1024 = 1078 for 8
    // bits and at 54 for 24 bits.
    const uint32_t colors = used && used <= 256 ? used : bits <= 8 ? 1u << bits : 0;
    const uint32_t numbers[3] = { uint32_t(dib.size() + FileHeader), 0, FileHeader + headerSize + colors * 4 };
    return "BM" + QByteArray(reinterpret_cast<const char *>(numbers), sizeof numbers) + dib;
}

/// Moving pictures lie whole in the still one that stands for them.
static QByteArray filmInside(const QByteArray &png)
{
    const int mark = png.indexOf("msOGMSOFFICE9.0");
    // The mark is the four letters of the chunk's type and eleven that open its data. The size of
    // the chunk stands just before the type.
    constexpr int Mark = 15, Size = 4;
    // Also catches -1, when the mark isn't there.
    if (mark < Size || !png.startsWith("\x89PNG"))
        return {};
    const uint32_t size = qFromBigEndian<quint32>(png.constData() + mark - Size);
    // A chunk's size counts its data without the type, so the eleven letters are taken off: 1011
    // leaves a film of 1000 bytes. The size is first cut to that of the whole picture, so that it
    // fits an int.
    const QByteArray film = png.mid(mark + Mark, int(qMin(size, uint32_t(png.size()))) - (Mark - Size));
    return film.startsWith("GIF8") ? film : QByteArray();
}

// An empty extension is the sign that there is no picture; it stays so for kinds that aren't in
// the table and is set again when no bytes come out.
static Picture readPicture(const Record &blip)
{
    constexpr struct {
        int type;
        const char *extension, *contentType;
    } kinds[] = {
        { 0xF01A, "emf", "image/x-emf" },
        { 0xF01B, "wmf", "image/x-wmf" },
        { 0xF01C, "pict", "image/pict" },
        { 0xF01D, "jpeg", "image/jpeg" },
        { 0xF01E, "png", "image/png" },
        { 0xF01F, "bmp", "image/bmp" },
        { 0xF029, "tiff", "image/tiff" },
        { 0xF02A, "jpeg", "image/jpeg" },
    };
    constexpr int Emf = 0xF01A, Wmf = 0xF01B, Pict = 0xF01C, Dib = 0xF01F, IdSize = 16, PictFileHeader = 512;
    Picture picture;
    for (const auto &kind : kinds) {
        if (kind.type != blip.type)
            continue;
        picture.extension = kind.extension;
        picture.contentType = kind.contentType;
    }
    Cursor c = blip.cursor();
    // An odd instance means that two ids of 16 bytes stand in front instead of one.
    c.skip(blip.instance & 1 ? 2 * IdSize : IdSize);
    if (blip.type == Emf || blip.type == Wmf || blip.type == Pict) {
        const uint32_t size = c.u32();
        // The calls in braces run from left to right, so the sides come out in the order of the
        // file. As arguments of a function they might not.
        const int bounds[4] = { c.i32(), c.i32(), c.i32(), c.i32() };
        const int width = c.i32();
        c.skip(4);
        const uint32_t stored = c.u32();
        const bool isPacked = c.u8() == 0;
        c.skip(1);
        const QByteArray bytes(c.data(), int(qMin(stored, uint32_t(c.left()))));
        picture.bytes = isPacked ? unpacked(bytes, size) : bytes;
        if (blip.type == Wmf)
            picture.bytes = placeable(picture.bytes, bounds, width);
        // A file of this kind begins with 512 bytes that its readers pass over; the stored form
        // leaves them out.
        if (blip.type == Pict && !picture.bytes.isEmpty())
            picture.bytes.prepend(QByteArray(PictFileHeader, '\0'));
    } else if (*picture.extension) {
        c.skip(1);
        // This doesn't copy: the bytes belong to the stream of the record, and the picture may not
        // outlive it.
        picture.bytes = QByteArray::fromRawData(c.data(), c.left());
        if (const QByteArray film = filmInside(picture.bytes); !film.isEmpty())
            picture = { film, "gif", "image/gif" };
        if (blip.type == Dib)
            picture.bytes = bitmapFile(picture.bytes);
    }
    if (picture.bytes.isEmpty())
        picture.extension = "";
    return picture;
}

// Pictures for bullets have a list of their own, where the number is the instance of the entry. It
// has nothing to do with the numbers of storedPicture().
Record Deck::bulletPicture(int number) const
{
    if (number < 0)
        return {};
    Record entry = taggedRecord(m_document.find(RtList), "___PPT9").find(RtBulletPictures).find(RtBulletPicture, number);
    const int kind = qMin(entry.size, 2); // what the picture itself says again
    entry.data += kind;
    entry.size -= kind;
    const std::vector<Record> inside = entry.children();
    return inside.empty() ? Record() : inside.front();
}

/// Texts of the system's records stand there in eight-bit letters and mostly in Unicode behind them.
static QString twiceTold(Cursor &c)
{
    const int length = c.length();
    const QByteArray bytes(c.data(), length);
    c.skip(length);
    // The length of the eight-bit text with its closing zero. For "ab" told twice the whole is 9
    // bytes: 3 for this and 6 for the Unicode text with its zero. If fewer than two bytes are
    // left, the eight-bit text is used.
    const int ansi = int(qstrnlen(bytes.constData(), uint(length))) + 1;
    return length - ansi >= 2 ? QString::fromUtf16(reinterpret_cast<const ushort *>(QByteArray(bytes.mid(ansi) + QByteArray(2, '\0')).constData()))
                              : QString::fromLatin1(bytes.constData());
}

/// "Sheet1!R1C1:R4C5"; empty for a whole file.
static QString linkedItem(const QByteArray &link)
{
    static const QByteArray itemMark = QByteArray::fromHex("0403000000000000C000000000000046");
    QStringList parts;
    // An item within an item has a mark of its own, so the search goes on behind each one and
    // collects the names from the outside in.
    for (int place = link.indexOf(itemMark); place >= 0; place = link.indexOf(itemMark, place + itemMark.size())) {
        Cursor c(link.constData() + place + itemMark.size(), link.size() - place - itemMark.size());
        twiceTold(c); // what parts it from the file
        parts.append(twiceTold(c));
    }
    return parts.join(QLatin1Char('!'));
}

/// As a path of eight-bit letters and again in Unicode.
static QString linkedFile(const QByteArray &link)
{
    constexpr int Start = 18;
    Cursor c(link.constData(), link.size());
    // Passes over the 16 bytes of the mark that the caller found and two more, up to the length of
    // the path.
    c.skip(Start);
    const int length = c.length();
    const QString path = QString::fromLatin1(QByteArray(c.data(), length).constData());
    constexpr int UntilUnicode = 24, Header = 6;
    c.skip(length + UntilUnicode);
    Record whole;
    // The Unicode path is there only if its block is larger than the block's own header;
    // otherwise, or if it is cut off, the eight-bit path is returned.
    if (c.u32() > Header) {
        whole.size = c.length();
        c.skip(2);
        whole.size = qMin(whole.size, c.left());
        whole.data = c.data();
    }
    return whole.size > 0 && whole.size <= c.left() ? whole.string() : path;
}

QByteArray Deck::storedUnder(uint32_t number) const
{
    constexpr int Packed = 1;
    const Record stored = object(number);
    Cursor data = stored.cursor();
    // Packed data begins with its unpacked size, which has to be read before the rest is taken as
    // the bytes. Unpacked data has no such number.
    const uint32_t size = stored.instance == Packed ? data.u32() : 0;
    const QByteArray bytes(data.data(), data.left());
    const Budget::Use measured(&m_unpacking);
    return stored.type != RtExOleObjStorage ? QByteArray() : size ? unpacked(bytes, size) : bytes;
}

QByteArray Deck::macros() const
{
    const uint32_t number = m_document.find(RtList).find(RtMacros).find(RtMacrosAtom).cursor().u32();
    return number ? storedUnder(number) : QByteArray();
}

Object Deck::oleObjectById(uint32_t id) const
{
    constexpr int ProgramName = 2, AsIcon = 4;
    const Record entry = m_objects.value(id);
    Cursor c = entry.find(RtExOleObjAtom).cursor();
    const uint32_t aspect = c.u32();
    // Passes to byte 16, where the number of the stored data stands; readLists() reaches the same
    // place in smaller steps.
    c.skip(12);
    const QByteArray stored = storedUnder(c.u32());
    if (stored.isEmpty())
        return {};
    Object found { entry.find(RtString, ProgramName).string(), stored, {}, aspect == AsIcon };
    found.isControl = entry.type == RtExControl;
    if (entry.type == RtExOleLink) {
        // A link has no content of its own to hand on, so its storage is taken out of the result
        // and read only for the name of the file.
        const std::shared_ptr<StorageEntry> root = readCompoundFile(std::exchange(found.storage, {}));
        const QByteArray link = root ? streamOf(*root, "\1Ole") : QByteArray();
        // A record of the system names the file; the last one has the whole path.
        const int place = link.lastIndexOf(QByteArray::fromHex("0303000000000000C000000000000046"));
        // Both helpers get the bytes from the mark of the file on: linkedFile() counts from there,
        // and linkedItem() should find only items that follow the file.
        if (place >= 0) {
            found.file = linkedFile(link.mid(place));
            found.item = linkedItem(link.mid(place));
        }
        Cursor mode = entry.find(RtExOleLinkAtom).cursor();
        constexpr uint32_t Always = 1;
        mode.skip(4);
        found.updatesItself = mode.u32() == Always;
    }
    return found;
}

Sound Deck::soundById(uint32_t number) const
{
    enum Text { Name = 0, BuiltIn = 3 };
    // Keeps what was read, so that a sound used on many slides is fetched once.
    if (m_soundsRead.contains(number))
        return m_soundsRead.value(number);
    const Record entry = number ? m_sounds.value(number) : Record();
    if (!entry)
        return {};
    const Record data = entry.find(RtSoundData);
    Sound sound { entry.find(RtString, Name).string(), QByteArray(data.data, data.size) };
    const int builtIn = entry.find(RtString, BuiltIn).string().toInt();
    for (const BuiltInSound &known : builtInSounds()) {
        QFile file(known.path());
        // Only a sound without data of its own is looked for among the built-in ones. The first
        // file that gives bytes ends this, since the bytes are no longer empty then.
        if (sound.bytes.isEmpty() && known.id == builtIn && file.open(QIODevice::ReadOnly))
            sound.bytes = file.readAll();
    }
    m_soundsRead.insert(number, sound);
    return sound;
}

Medium Deck::medium(uint32_t id) const
{
    enum Flag { Loops = 1, Rewinds = 2 };
    static constexpr std::pair<int, Medium::Kind> kinds[]
        = { { RtVideo, Medium::Video }, { RtMidiAudio, Medium::Audio }, { RtWavAudioEmbedded, Medium::Audio },
              { RtWavAudioLink, Medium::Audio }, { RtCdAudio, Medium::CdAudio } };
    Medium medium;
    const Record entry = m_media.value(id);
    if (!entry)
        return medium;
    Cursor c = entry.find(RtMediaAtom).cursor();
    c.skip(4);
    const int flags = c.u16();
    // Keeps the kind from before when the type doesn't match, so an unlisted type leaves the
    // default.
    for (const auto &[type, kind] : kinds)
        medium.kind = type == entry.type ? kind : medium.kind;
    medium.file = entry.find(RtString, 0).string();
    medium.sound = entry.find(RtWavAudioEmbeddedAtom).cursor().u32();
    medium.loops = flags & Loops;
    medium.rewinds = flags & Rewinds;
    medium.tracks = entry.find(RtCdAudioAtom);
    return medium;
}

Picture Deck::read(const Record &picture) const
{
    const Budget::Use measured(&m_unpacking);
    return picture ? readPicture(picture) : Picture();
}

// Numbers count from 1, as those from pictureNumber() do. A number outside the list gives an empty
// record.
Record Deck::storedPicture(int number) const
{
    constexpr int EntrySize = 36;
    if (number < 1 || size_t(number) > m_pictureEntries.size())
        return {};
    const Record &entry = m_pictureEntries[size_t(number - 1)];
    // The list may hold the picture itself instead of an entry that refers to it.
    if (entry.type != RtPictureEntry)
        return entry;
    Cursor c = entry.cursor();
    // The offset into the stream of pictures stands at byte 28. If no record lies there, the
    // picture is sought behind the 36 bytes of the entry.
    c.skip(28);
    const uint32_t offset = c.u32();
    if (const Record blip = recordAt(m_pictures, offset))
        return blip;
    // Some writers put the picture right behind its entry.
    Record rest = entry;
    rest.data += qMin(EntrySize, entry.size);
    rest.size -= qMin(EntrySize, entry.size);
    const std::vector<Record> inside = rest.children();
    return inside.empty() ? Record() : inside.front();
}

// Finds a stored picture by the beginning of its digest and returns the number for
// storedPicture(), or 0. The first match wins, and an empty digest finds nothing, though it would
// fit any entry.
int Deck::pictureNumber(const QByteArray &digest) const
{
    constexpr int Kinds = 2;
    for (size_t i = 0; i < m_pictureEntries.size() && !digest.isEmpty(); ++i) {
        const Record &entry = m_pictureEntries[i];
        // The digest stands behind two bytes that tell the kind. The size is checked first, so a
        // short entry isn't read past its end.
        if (entry.size >= Kinds + digest.size() && !memcmp(entry.data + Kinds, digest.constData(), size_t(digest.size())))
            return int(i) + 1;
    }
    return 0;
}

}
