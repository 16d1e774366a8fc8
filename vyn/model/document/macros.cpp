/*
 * Keeps the text of macros as a raw part in the record of a presentation or page, with a mark of
 * its arrival in the part's owner. partOf finds the part; macrosIn and setMacrosIn read and
 * replace the text, and templateOfArrival checks a template's seal. Links and controls from
 * elsewhere get a guest mark beside the macro's name: guestMacro chooses it, markKeptMacros and
 * markGuestControl write it, takeGuestMark and withoutGuestMarks take it off. macroModuleOf names
 * the module that stands before a page's macro.
 */
#include "vyn/model/document/macros.h"

#include "core/base/found_out.h"
#include "core/chart/markup_node.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/shape.h"
#include "core/markup/xml_reader.h"
#include "core/store/atom.h"
#include "core/store/raw_parts.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide_id.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QCryptographicHash>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <QUrlQuery>

#include <algorithm>
#include <map>
#include <memory>

using zav::KDTDAtom;
using zav::RawParts;

static const QLatin1String kType("urn:vyn:relationships/macros");
// Owners of the part. The hyphen tells them apart: one that is just kPlace has no arrival.
static const QLatin1String kPlace("relationships#macros"), kArrived("relationships#macros-"); ///< a number follows

bool isMacroPart(const QString &relationshipType)
{
    return relationshipType == kType || relationshipType.endsWith(QLatin1String("/vbaProject"));
}

// The first match counts, even if a record holds several. The pointer leads into the given parts
// and is of no use once they change or go.
static const RawParts::Part *partOf(const RawParts &kept)
{
    for (const RawParts::Part &part : kept.parts()) {
        if (part.name == kType)
            return &part;
    }
    return nullptr;
}

static QString macrosIn(const KDTDAtom *record)
{
    constexpr int64_t Most = 8 << 20; // nobody writes so much, but a small package may hold hundreds of millions of letters
    const RawParts::Part *part = record ? partOf(record->rawParts()) : nullptr;
    // The size is asked before anything is read: above 8 << 20 = 8388608 bytes the text counts as
    // empty.
    return part && part->bytes && part->bytes->size() <= Most ? QString::fromUtf8(part->bytes->read()) : QString();
}

static HRESULT setMacrosIn(KDTDAtom *record, const QString &text)
{
    RawParts kept = record->rawParts();
    const RawParts::Part *shown = partOf(kept);
    // A text that isn't empty proves that `shown` isn't null. The owner is copied because the loop
    // below removes the part that holds it; thus an edited text keeps its arrival.
    const QString owner = macrosIn(record).isEmpty() ? QString(kPlace) : shown->owner; // what people begin came from nowhere
    // Searched anew after each removal, as the old pointer may lead nowhere then. The owner is
    // passed as a copy because the original goes with its part.
    while (const RawParts::Part *old = partOf(kept)) // a stranger's file may have more behind the one that people see
        kept.remove(QString(old->owner), kType);
    // An empty text adds nothing back, so setting one removes the macros.
    if (!text.isEmpty())
        kept.append({ owner, kType, QStringLiteral("application/javascript"),
            zbase::byteSource(text.toUtf8(), QStringLiteral("ppt/macros.js")) });
    return record->setRawParts(kept);
}

QString macrosOf(KPresentation *presentation) { return macrosIn(presentation->getRecord()); }
QString macrosOf(ISlideBase *page) { return macrosIn(page->getRecord()); }

QByteArray markOfMacros(ISlideBase *page)
{
    const RawParts::Part *part = partOf(page->getRecord()->rawParts());
    return part && part->bytes ? zbase::tokenOf(part->bytes).toLatin1() : QByteArray();
}

HRESULT setMacros(KPresentation *presentation, const QString &text)
{
    return presentation->canEdit() ? setMacrosIn(presentation->getRecord(), text) : E_ACCESSDENIED;
}

HRESULT setMacros(ISlideBase *page, const QString &text)
{
    const auto *presentation = dynamic_cast<KPresentation *>(page->getPresentation());
    // A page without a module name takes no macros, since macroOfPage would never find them there.
    if (!presentation || macroModuleOf(page).isEmpty())
        return E_INVALIDARG;
    return presentation->canEdit() ? setMacrosIn(page->getRecord(), text) : E_ACCESSDENIED;
}

static void markArrivalOf(KDTDAtom *record, const QString &arrival)
{
    const RawParts before = record->rawParts();
    // This copy must last to the end of the function: `macros` points into it.
    const RawParts::Part *macros = partOf(before);
    if (!macros)
        return;
    RawParts marked;
    for (RawParts::Part part : before.parts()) {
        // Only texts with another owner than the first are dropped; parts of other kinds pass in
        // their order.
        if (part.name == kType && part.owner != macros->owner) // a page has one text, whatever a file says
            continue;
        if (part.name == kType)
            part.owner = kArrived + arrival;
        marked.append(part);
    }
    record->setRawParts(marked);
}

static const QLatin1String kOfTemplate("of-"); ///< its name follows, and what nobody else can write
static const QLatin1String kNewToButtons("new-");

// The random number, up to 16 hexadecimal digits, tells one arrival from another.
void markArrival(ISlideBase *page) { markArrivalOf(page->getRecord(), kNewToButtons + QString::number(QRandomGenerator::system()->generate64(), 16)); }

// Whatever isn't empty and isn't of a template counts, with or without "new-".
bool cameWithPage(const QString &arrival) { return !arrival.isEmpty() && !arrival.startsWith(kOfTemplate); }
bool isNewToButtons(const QString &arrival) { return arrival.startsWith(kNewToButtons); }

static QString sealed(const QString &file, const QString &macros)
{
    // The hash covers the secret, the name and the text, so a change to one of them gives another
    // seal. The name is written in hexadecimal digits so that the first hyphen behind "of-" must
    // be the separator: "a-b" becomes 612d62.
    const QByteArray seal = QCryptographicHash::hash((ownSecret() + file + QLatin1Char('\n') + macros).toUtf8(), QCryptographicHash::Sha256);
    return kOfTemplate + QString::fromLatin1(file.toUtf8().toHex() + '-' + seal.toHex());
}

void markTemplate(KPresentation *presentation, const QString &file)
{
    // Each record is sealed with its own text, so this must follow the last change to the texts. A
    // later edit keeps the owner, but templateOfArrival finds that the seal no longer fits.
    markArrivalOf(presentation->getRecord(), sealed(file, macrosOf(presentation)));
    for (ISlideBase *page : allPages(presentation))
        markArrivalOf(page->getRecord(), sealed(file, macrosOf(page)));
}

QString templateOfArrival(const QString &arrival, const QString &macros)
{
    // Takes the name from between "of-" and the next hyphen, then seals it again with the text at
    // hand. Only an equal result proves the name; a mark without a name, or a text changed since,
    // gives an empty string.
    const QString file = arrival.startsWith(kOfTemplate) ? QString::fromUtf8(QByteArray::fromHex(arrival.mid(kOfTemplate.size()).section(QLatin1Char('-'), 0, 0).toLatin1())) : QString();
    return file.isEmpty() || arrival != sealed(file, macros) ? QString() : file;
}

static QString arrivalIn(const KDTDAtom *record)
{
    const RawParts::Part *part = partOf(record->rawParts());
    // An owner "relationships#macros-new-1f" gives "new-1f".
    return part && part->owner.startsWith(kArrived) ? part->owner.mid(kArrived.size()) : QString();
}

QString arrivalOf(ISlideBase *page) { return arrivalIn(page->getRecord()); }
QString arrivalOf(KPresentation *presentation) { return arrivalIn(presentation->getRecord()); }

// Group 1 of the heading must be the name. Names come in the order of the text, and repeated ones
// stay repeated.
static QStringList namesIn(const QString &text, const QRegularExpression &heading)
{
    constexpr int Most = 10000; // lists show them all
    QStringList names;
    for (auto found = heading.globalMatch(text); names.size() < Most && found.hasNext();)
        names.append(found.next().captured(1));
    return names;
}

static const QRegularExpression &headingOfMacro()
{
    // Only a function that begins in the first column is a macro; an indented one is a helper
    // inside another. Letters of all scripts may stand in names.
    static const QRegularExpression function(QStringLiteral("^function\\s+([\\p{L}_$][\\p{L}\\p{N}_$]*)\\s*\\("),
        QRegularExpression::MultilineOption | QRegularExpression::UseUnicodePropertiesOption);
    return function;
}

QStringList macroNames(const QString &text) { return namesIn(text, headingOfMacro()); }

/// By name, each up to the next one.
static QHash<QString, QString> macrosByName(const QString &text)
{
    QHash<QString, QString> all;
    QRegularExpressionMatch next = headingOfMacro().match(text);
    while (next.hasMatch()) {
        const QRegularExpressionMatch macro = next;
        next = headingOfMacro().match(text, macro.capturedEnd());
        // Functions of the same name are joined, so a change to either shows. Blanks around a
        // function are cut off, and what stands before the first one belongs to none.
        all[macro.captured(1)] += text.mid(macro.capturedStart(), next.hasMatch() ? next.capturedStart() - macro.capturedStart() : -1).trimmed();
    }
    return all;
}

bool areMacrosSame(const QStringList &macros, const QString &before, const QString &now)
{
    // Variables that they share make them one.
    static const QRegularExpression shared(QStringLiteral("^(?!function\\b)[^\\s{}/*]"), QRegularExpression::MultilineOption);
    // A line such as "let n = 0" in the first column of either text rules out comparing function
    // by function: then only equal texts are the same.
    if (before == now || before.contains(shared) || now.contains(shared))
        return before == now;
    const QHash<QString, QString> old = macrosByName(before), changed = macrosByName(now);
    QStringList used = macros;
    // Goes by index because the list grows on the way: if A mentions B, B is appended and compared
    // in a later round.
    for (int i = 0; i < used.size(); ++i) {
        const QString text = old.value(used[i]);
        // A macro that the old text lacks is never the same, even if the new text lacks it too.
        if (text.isEmpty() || text != changed.value(used[i]))
            return false;
        for (auto other = old.begin(); other != old.end(); ++other) {
            // Looks for the bare letters, so a name in a comment or within a longer word counts as
            // used. That can only add comparisons and never skips a needed one.
            if (text.contains(other.key()) && !used.contains(other.key()))
                used.append(other.key());
        }
    }
    return true;
}

QStringList mistypedMacroNames(const QString &text)
{
    // Finds a heading like "fucntion start() {" and gives "start". The second word may not be "if"
    // or "function", so "else if (x) {" and "async function run() {" aren't taken for slips.
    static const QRegularExpression heading(QStringLiteral("^(?!function\\b)\\p{L}+\\s+(?!(?:if|function)\\b)([\\p{L}_$][\\p{L}\\p{N}_$]*)\\s*\\([^()]*\\)\\s*\\{"),
        QRegularExpression::MultilineOption | QRegularExpression::UseUnicodePropertiesOption);
    return namesIn(text, heading);
}

/// Shapes ask one by one, and a text may be long: each is read once as long as it lives.
static QStringList namesIn(const KDTDAtom *record)
{
    using Names = std::map<std::weak_ptr<const zbase::ByteSource>, QStringList, std::owner_less<>>;
    // Weak keys keep no text alive, and owner_less gives them an order that holds after they
    // expire. Each thread has its own list, so no lock is needed.
    static thread_local Names known;
    const RawParts::Part *part = record ? partOf(record->rawParts()) : nullptr;
    if (!part || !part->bytes)
        return {};
    auto found = known.find(part->bytes);
    if (found == known.end()) {
        // Entries of texts that are gone are dropped when a new text comes, which keeps the list
        // from growing with every edit.
        for (auto text = known.begin(); text != known.end();)
            text = text->first.expired() ? known.erase(text) : std::next(text);
        found = known.emplace(part->bytes, macroNames(macrosIn(record))).first;
    }
    return found->second;
}

QStringList macroNames(ISlideBase *page) { return namesIn(page->getRecord()); }

/// Where files have the mark of an action: other programs look for the macro by its name.
static const QByteArray kMarkBeside = QByteArrayLiteral(" tgtFrame=\"");
// Neither mark begins with the other, so it doesn't matter which is tested first.
static const QLatin1String kGuest("*!"), kWithPage("*+!"); ///< of no file that has a name; the second means a macro that came with its page

QString guestMacro(const QString &wanted, const QStringList &along)
{
    // No file holds these signs: without them it may be the name of a macro, once the presentation is opened again.
    QString macro = QString(wanted).remove(QChar(0xFFFE)).remove(QChar(0xFFFF));
    while (macro.startsWith(kWithPage)) // whether it did here is seen anew
        macro.remove(0, kWithPage.size());
    const QLatin1String mark = along.contains(macro) ? kWithPage : kGuest;
    // The plain guest mark stays: "*!Start" comes back unchanged even if `along` has Start.
    // "*+!Start" has lost its mark by now and gets "*+!" again only if `along` has Start,
    // otherwise "*!". An empty name gets none.
    return macro.isEmpty() || macro.startsWith(kGuest) ? macro : mark + macro;
}

QString guestMarkOf(const QString &macro) { return macro.startsWith(kWithPage) ? kWithPage : macro.startsWith(kGuest) ? kGuest : QString(); }

bool isGuestMark(const QString &text) { return text == kWithPage || text == kGuest; }
// What isn't a mark, even an empty text, becomes the one that claims no page.
QString knownGuestMark(const QString &text) { return isGuestMark(text) ? text : QString(kGuest); }

QString macroOfPage(ISlideBase *page, const QString &macro)
{
    const bool cameAlong = macro.startsWith(kWithPage);
    const QString name = macro.mid(cameAlong ? kWithPage.size() : 0), module = macroModuleOf(page);
    // A macro said to have come with its page needs a page that has an arrival. With "*!" the mark
    // stays part of the name, which no heading can match, so such a macro is never found here.
    const bool isThere = !module.isEmpty() && macroNames(page).contains(name) && !(cameAlong && arrivalOf(page).isEmpty());
    return isThere ? (cameAlong ? QString(kWithPage) : QString()) + module + QLatin1Char('.') + name : QString();
}

QString macroOfAction(const QString &action)
{
    const bool isMacro = action.section(QLatin1String("//"), 1).section(QLatin1Char('?'), 0, 0) == QLatin1String("macro");
    return isMacro ? QUrlQuery(action.section(QLatin1Char('?'), 1)).queryItemValue(QStringLiteral("name"), QUrl::FullyDecoded) : QString();
}

QString actionOfMacro(const QString &macro)
{
    // The percent sign goes first. The other way round "A&B" would become "A%2526B" and be read
    // back as "A%26B".
    return QLatin1String("ppaction://macro?name=") + QString(macro).replace(QLatin1Char('%'), QLatin1String("%25")).replace(QLatin1Char('&'), QLatin1String("%26"));
}

QByteArray withoutGuestMarks(QByteArray markup)
{
    for (const QLatin1String mark : { kWithPage, kGuest }) {
        // Both places where a mark may stand: before the name, and as an attribute of its own. The
        // attribute goes together with the blank before it, just as withGuestMacros writes it.
        const QByteArray before = QByteArray("macro?name=") + mark.data(), beside = kMarkBeside + mark.data() + '"';
        if (markup.contains(before)) // replacing nothing would copy all of it
            markup.replace(before, "macro?name=");
        if (markup.contains(beside))
            markup.replace(beside, "");
    }
    return markup;
}

namespace {
/// What a link says, where it stands in the markup.
struct Link {
    std::string_view action, frame; ///< frame: null data where it has none
};
}

/// Of the tag in which an attribute has that value.
static const char *endOfTag(std::string_view value, const char *end)
{
    const char *at = value.data() + value.size() + 1; // behind the quote
    // A ">" within quotes doesn't end the tag: behind the value, in title="a>b">, only the second
    // one does.
    for (char quote = 0; at < end && (quote || *at != '>'); ++at) {
        if (quote ? *at == quote : *at == '"' || *at == '\'')
            quote = quote ? 0 : *at;
    }
    return at;
}

/// In their order, by the ends of their tags. Only the reader finds them: what a search for words finds or misses, a stranger would choose.
static std::map<const char *, Link> linksIn(const xml::Reader &root)
{
    using namespace xml::literals;
    const char *const end = root.document().constData() + root.document().size();
    // Action and frame are found in separate passes; the end of their tag is the key that brings
    // them together. The views point into the reader's document, which must outlive the map.
    std::map<const char *, Link> links;
    for (const uint64_t name : { "hlinkClick"_x, "hlinkHover"_x, "hlinkMouseOver"_x }) {
        for (const std::string_view action : xml::Reader(root).valuesOf(name, "action"_x))
            links[endOfTag(action, end)].action = action;
        for (const std::string_view frame : xml::Reader(root).valuesOf(name, "tgtFrame"_x))
            links[endOfTag(frame, end)].frame = frame;
    }
    return links;
}

static QString macroOf(const Link &link)
{
    using namespace xml::literals;
    // The value still has its entities, so it is put into a small tag of its own and read like any
    // other. It may have stood in single quotes and hold a double one, which would end the new
    // attribute too early.
    xml::Reader action("<a action=\"" + QByteArray(link.action.data(), int(link.action.size())).replace('"', "&quot;") + "\"/>");
    return action.readRoot() ? macroOfAction(action.string("action"_x)) : QString();
}

static QByteArray withGuestMacros(const QByteArray &given, const QStringList &along)
{
    // Whoever reads it later must see the same letters.
    QByteArray markup = QString::fromUtf8(xml::Reader(given).document()).toUtf8();
    // Another encoding counts as a change by itself, even if no link names a macro.
    bool isChanged = markup != given;
    if (markup.startsWith("<?xml")) // may name another encoding than it has by now
        markup.replace(0, markup.indexOf("?>") + 2, "<?xml version=\"1.0\" encoding=\"UTF-8\"?>");
    xml::Reader reader(markup);
    // The empty result isn't taken for "unchanged": the caller puts empty bytes in the place of
    // this markup.
    if (reader.document() != markup) // begins as if it had yet another one
        return {};
    QByteArray out;
    const char *done = markup.constData();
    // Copies what lies between the last replaced value and this one, then writes the new value.
    // Calls must follow the order of the document, or the length of the stretch would be negative.
    const auto put = [&](std::string_view old, const QByteArray &now) {
        out.append(done, int(old.data() - done)).append(now);
        done = old.data() + old.size();
    };
    for (const auto &[end, link] : reader.readRoot() ? linksIn(reader) : std::map<const char *, Link>()) {
        const QString macro = macroOf(link);
        if (macro.isEmpty())
            continue;
        const QString frame = QString::fromUtf8(link.frame.data(), int(link.frame.size()));
        // A mark from an earlier pass stands in the frame. Put before the name, it goes through
        // guestMacro like one that was written there.
        const QString now = guestMacro((isGuestMark(frame) ? frame : QString()) + macro, along), mark = guestMarkOf(now);
        // Escaped for both kinds of quotes, as the old value may stand in either.
        const QByteArray action = actionOfMacro(now.mid(mark.size())).toHtmlEscaped().replace(QLatin1Char('\''), QLatin1String("&#39;")).toUtf8();
        // The two attributes may come in either order, and put() has to meet the earlier one
        // first.
        const bool isBefore = link.frame.data() && link.frame.data() < link.action.data();
        if (isBefore)
            put(link.frame, mark.toLatin1());
        put(link.action, action);
        // After the action `done` is at its closing quote, so an empty range one letter further on
        // adds the attribute right behind it: action="..." tgtFrame="*!".
        if (!link.frame.data())
            put({ done + 1, 0 }, kMarkBeside + mark.toLatin1() + '"');
        else if (!isBefore)
            put(link.frame, mark.toLatin1());
        isChanged = true;
    }
    return isChanged ? out.append(done, int(markup.constData() + markup.size() - done)) : given;
}

/// Whatever its type says: readers go by its content, too. Large workbooks and films needn't be read for that.
static bool isMarkup(const zbase::ByteSourcePtr &bytes)
{
    char first = 0; // behind marks and halves of wide letters, however many blanks there are
    if (bytes) {
        bytes->copyTo([&first](const QByteArray &piece) {
            // Zero bytes and blanks are passed over, so "<" is also found in wide letters, where a
            // zero may come first. The search goes on only while a piece held nothing else.
            const auto found = std::find_if(piece.begin(), piece.end(), [](char c) { return c > ' '; });
            first = found != piece.end() ? *found : '\0';
            return !first;
        });
    }
    return first == '<';
}

/// The same bytes where nothing changes.
static zbase::ByteSourcePtr withGuestMacros(const zbase::ByteSourcePtr &given, const QStringList &along)
{
    struct Marked {
        bool isSame;
        std::weak_ptr<const zbase::ByteSource> bytes;
    };
    static thread_local zbase::FoundOut<Marked> known;
    static thread_local QStringList knownAlong;
    // The marks depend on the names that came along, so results found for another list don't hold.
    if (knownAlong != along)
        known.clear();
    knownAlong = along;
    zbase::ByteSourcePtr now;
    const auto mark = [&]() -> Marked {
        const QByteArray markup = isMarkup(given) ? given->read() : QByteArray(), marked = withGuestMacros(markup, along);
        // With nothing to mark, the very same object is returned, and markKeptMacros can tell by
        // comparing pointers.
        now = marked != markup ? zbase::byteSource(marked, given->name()) : given;
        return { now == given, now };
    };
    if (!given)
        return given;
    const Marked &found = known.of(given, mark);
    // The result is known only weakly. If it has gone meanwhile, the lambda makes it again and
    // sets `now` itself.
    now = found.isSame ? given : found.bytes.lock();
    if (!now) // nobody has kept it
        mark();
    return now;
}

bool markKeptMacros(drawing::AbstractShape *shape, const QStringList &along)
{
    if (shape->rawParts().parts().empty())
        return false;
    bool isChanged = false;
    RawParts marked;
    for (RawParts::Part part : shape->rawParts().parts()) {
        // Parts with other owners are copied as they are, without a look at their bytes.
        const bool isShown = part.owner.startsWith(QLatin1String("graphicData")) || part.owner.startsWith(QLatin1String("alternate"));
        if (const zbase::ByteSourcePtr now = isShown ? withGuestMacros(part.bytes, along) : part.bytes; now != part.bytes) {
            part.bytes = now;
            isChanged = true;
        }
        marked.append(part);
    }
    // A shape in which nothing changed isn't written to, and the caller learns it from the result.
    if (isChanged)
        shape->setRawParts(marked);
    return isChanged;
}

GuestMacro takeGuestMark(QString *macro)
{
    // "*+!Start" leaves "Start" and gives WithPage, "*!Start" leaves the same and gives Guessed; a
    // name without a mark stays whole and gives None.
    const QString mark = guestMarkOf(*macro);
    macro->remove(0, mark.size());
    return mark.isEmpty() ? GuestMacro::None : mark == kWithPage ? GuestMacro::WithPage : GuestMacro::Guessed;
}

// A control has its mark beside it: macros find it by its name.

static const QLatin1String kControl("control"), kGuestPlace("guest");
static const QLatin1String kGuestControl(" *"); ///< ends the names of those that earlier versions and old formats mark

QString guestMarkOf(const drawing::AbstractShape *control)
{
    // The mark is the name of the part. If there is such a part, it decides, and the ending of the
    // control's name isn't looked at.
    for (const RawParts::Part &part : control->rawParts().parts()) {
        if (part.owner == kGuestPlace)
            return part.name;
    }
    return control->nameValue().endsWith(kGuestControl) ? kGuest : QString();
}

void setGuestMark(drawing::AbstractShape *control, const QString &mark)
{
    RawParts marked;
    for (const RawParts::Part &part : control->rawParts().parts()) {
        if (part.owner != kGuestPlace)
            marked.append(part);
    }
    // Old marks are left out above, so a control has one at most. An empty mark is written too: it
    // outweighs a name that ends in " *" and makes the control unmarked.
    marked.append({ kGuestPlace, mark, {}, zbase::byteSource({}) });
    control->setRawParts(marked);
}

void markGuestControl(drawing::AbstractShape *control, const QStringList &along)
{
    RawParts kept;
    for (const RawParts::Part &part : control->rawParts().parts()) {
        // Markup that can't be changed would lose the mark: a picture stays.
        if (part.owner != kControl || chart::Node::parse(part.bytes->read()))
            kept.append(part);
    }
    // Written before the mark is set, because setGuestMark starts from the parts that the control
    // has by then.
    control->setRawParts(kept);
    // A control "Button1" came with its macro if `along` has "Button1_Click".
    setGuestMark(control, along.contains(control->nameValue() + QLatin1String("_Click")) ? kWithPage : kGuest);
}

QString guestMarkWithoutPage(const drawing::AbstractShape *control)
{
    // On a page with an arrival each control counts as a plain guest, even one without a mark;
    // elsewhere its own mark holds.
    return arrivalOf(getSlideBase(control)).isEmpty() ? guestMarkOf(control) : QString(kGuest);
}

QString nameInOldFormats(const drawing::AbstractShape *control)
{
    const QString name = control->nameValue();
    // "Button1" with a mark becomes "Button1 *"; a name that ends so already isn't lengthened
    // again.
    return guestMarkOf(control).isEmpty() || name.endsWith(kGuestControl) ? name : name + kGuestControl;
}

QString macroOfControl(const drawing::AbstractShape *control)
{
    ISlideBase *const page = getSlideBase(control);
    const QString name = control->nameValue(), mark = guestMarkOf(control);
    // The ending isn't part of what the macro is called: "Button1" and "Button1 *" both lead to
    // "Button1_Click".
    const QString macro = name.chopped(name.endsWith(kGuestControl) ? kGuestControl.size() : 0) + QLatin1String("_Click");
    // The page comes before the presentation: if both have the macro, the one of the page is
    // meant, and the result names its module.
    const bool isOfPage = macroNames(page).contains(macro);
    if (!isOfPage && !namesIn(static_cast<KPresentation *>(page->getPresentation())->getRecord()).contains(macro))
        return {};
    // The mark "*+!" holds only if the page itself has the macro and an arrival. Otherwise it
    // falls back to "*!", while a control without a mark stays without one.
    const bool isAlong = mark == kWithPage && isOfPage && !arrivalOf(page).isEmpty();
    return (mark.isEmpty() || isAlong ? mark : QString(kGuest)) + (isOfPage ? macroModuleOf(page) + QLatin1Char('.') + macro : macro);
}

QString macroModuleOf(ISlideBase *page)
{
    const IMaster *first = page->getPresentation()->designs()->masterItem(0);
    const auto named = [&](const char *name, const IMaster *master) {
        // The first master, and its title layout, have no number in their names. For others it
        // comes from the id of the page itself, for a layout too, not from its master's.
        const QString number = master == first ? QString() : QString::number(idOf(page) % (SlideNumberMask + 1) + 1);
        return QLatin1String(name) + number;
    };
    switch (page->getCategory()) {
    case CategorySlide: {
        constexpr int FirstUsual = 0x100; // people count from one; files of others may have those before it, too
        const int number = numberOf(page);
        // Numbers below 512 swap their halves, so no two get the same name: 256 gives Slide1, 257
        // gives Slide2, 0 gives Slide257. From 512 on one is just added, as in Slide513.
        return QStringLiteral("Slide%1").arg((number < 2 * FirstUsual ? number ^ FirstUsual : number) + 1);
    }
    case CategoryMaster: return named("SlideMaster", static_cast<IMaster *>(page));
    case CategoryLayout: {
        auto *master = dynamic_cast<IMaster *>(page->getFollowedSlide());
        for (int i = 0; master && i < master->followLayoutCount(); ++i) {
            // The first title layout of the master decides: only that one has a module, and a
            // second one gets an empty name like the other layouts.
            if (master->followLayout(i)->slideLayoutType() == LayoutTitle)
                return master->followLayout(i) == page ? named("TitleMaster", master) : QString();
        }
        return {};
    }
    default: return {};
    }
}

QStringList macroParts(KPresentation *presentation)
{
    QStringList found;
    for (const RawParts::Part &part : presentation->getRecord()->rawParts().parts()) {
        if (isMacroPart(part.name))
            found.append(part.name);
    }
    const std::vector<ISlideBase *> pages = allPages(presentation);
    // Pages are searched only if the presentation has no text of its own; the type is then added
    // once, however many pages have one.
    if (!found.contains(kType) && std::any_of(pages.begin(), pages.end(), [](ISlideBase *page) { return partOf(page->getRecord()->rawParts()); }))
        found.append(kType);
    return found;
}

HRESULT removeMacroPart(KPresentation *presentation, const QString &relationshipType)
{
    if (!presentation->canEdit())
        return E_ACCESSDENIED;
    RawParts kept = presentation->getRecord()->rawParts();
    // Walks through the parts of the record while `kept`, a copy, loses some, so the loop isn't
    // disturbed.
    for (const RawParts::Part &part : presentation->getRecord()->rawParts().parts()) {
        if (part.name == relationshipType)
            kept.remove(part.owner, part.name);
    }
    const HRESULT hr = presentation->getRecord()->setRawParts(kept);
    for (ISlideBase *page : allPages(presentation)) {
        // Pages lose only texts of the own type, and those without one aren't written to.
        if (relationshipType == kType && partOf(page->getRecord()->rawParts()))
            setMacrosIn(page->getRecord(), {});
    }
    return hr;
}
