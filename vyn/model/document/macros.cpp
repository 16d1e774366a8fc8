#include "vyn/model/document/macros.h"

#include "core/chart/markup_node.h"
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

#include <QRandomGenerator>
#include <QRegularExpression>
#include <QUrlQuery>

#include <algorithm>
#include <map>
#include <memory>

using zav::KDTDAtom;
using zav::RawParts;

static const QLatin1String kType("urn:vyn:relationships/macros");
static const QLatin1String kPlace("relationships#macros"), kArrived("relationships#macros-"); ///< a number follows

bool isMacroPart(const QString &relationshipType)
{
    return relationshipType == kType || relationshipType.endsWith(QLatin1String("/vbaProject"));
}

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
    return part && part->bytes && part->bytes->size() <= Most ? QString::fromUtf8(part->bytes->read()) : QString();
}

static HRESULT setMacrosIn(KDTDAtom *record, const QString &text)
{
    RawParts kept = record->rawParts();
    QString owner = kPlace;
    if (const RawParts::Part *old = partOf(kept)) {
        owner = old->owner;
        kept.remove(owner, kType);
    }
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
    return part && part->bytes ? QByteArray::number(qint64(part->bytes->checksum())) + ' ' + QByteArray::number(qint64(part->bytes->size())) : QByteArray();
}

HRESULT setMacros(KPresentation *presentation, const QString &text)
{
    return presentation->canEdit() ? setMacrosIn(presentation->getRecord(), text) : E_ACCESSDENIED;
}

HRESULT setMacros(ISlideBase *page, const QString &text)
{
    const auto *presentation = dynamic_cast<KPresentation *>(page->getPresentation());
    if (!presentation || macroModuleOf(page).isEmpty())
        return E_INVALIDARG;
    return presentation->canEdit() ? setMacrosIn(page->getRecord(), text) : E_ACCESSDENIED;
}

void markArrival(ISlideBase *page)
{
    const RawParts before = page->getRecord()->rawParts();
    const RawParts::Part *macros = partOf(before);
    if (!macros)
        return;
    RawParts marked;
    for (RawParts::Part part : before.parts()) {
        if (part.name == kType && part.owner != macros->owner) // a page has one text, whatever a file says
            continue;
        if (part.name == kType)
            part.owner = kArrived + QString::number(QRandomGenerator::system()->generate64(), 16);
        marked.append(part);
    }
    page->getRecord()->setRawParts(marked);
}

QString arrivalOf(ISlideBase *page)
{
    const RawParts::Part *part = partOf(page->getRecord()->rawParts());
    return part && part->owner.startsWith(kArrived) ? part->owner.mid(kArrived.size()) : QString();
}

static QStringList namesIn(const QString &text, const QRegularExpression &heading)
{
    constexpr int Most = 10000; // lists show them all
    QStringList names;
    for (auto found = heading.globalMatch(text); names.size() < Most && found.hasNext();)
        names.append(found.next().captured(1));
    return names;
}

QStringList macroNames(const QString &text)
{
    static const QRegularExpression function(QStringLiteral("^function\\s+([\\p{L}_$][\\p{L}\\p{N}_$]*)\\s*\\("),
        QRegularExpression::MultilineOption | QRegularExpression::UseUnicodePropertiesOption);
    return namesIn(text, function);
}

QStringList mistypedMacroNames(const QString &text)
{
    static const QRegularExpression heading(QStringLiteral("^(?!function\\b)\\p{L}+\\s+(?!(?:if|function)\\b)([\\p{L}_$][\\p{L}\\p{N}_$]*)\\s*\\([^()]*\\)\\s*\\{"),
        QRegularExpression::MultilineOption | QRegularExpression::UseUnicodePropertiesOption);
    return namesIn(text, heading);
}

/// Buttons ask one by one, and a text may be long: each is read once as long as it lives.
static bool hasMacro(const KDTDAtom *record, const QString &name)
{
    using Names = std::map<std::weak_ptr<const zbase::ByteSource>, QStringList, std::owner_less<>>;
    static thread_local Names known;
    const RawParts::Part *part = record ? partOf(record->rawParts()) : nullptr;
    if (!part || !part->bytes)
        return false;
    auto found = known.find(part->bytes);
    if (found == known.end()) {
        for (auto text = known.begin(); text != known.end();)
            text = text->first.expired() ? known.erase(text) : std::next(text);
        found = known.emplace(part->bytes, macroNames(macrosIn(record))).first;
    }
    return found->second.contains(name);
}

static bool hasMacro(ISlideBase *page, const QString &name) { return hasMacro(page->getRecord(), name); }

/// Where files have the mark of an action: other programs look for the macro by its name.
static const QByteArray kMarkBeside = QByteArrayLiteral(" tgtFrame=\"");
static const QLatin1String kGuest("*!"), kWithPage("*+!"); ///< of no file that has a name; the second means a macro that came with its page

QString guestMacro(const QString &wanted, const QStringList &along)
{
    // No file holds these signs: without them it may be the name of a macro, once the presentation is opened again.
    QString macro = QString(wanted).remove(QChar(0xFFFE)).remove(QChar(0xFFFF));
    while (macro.startsWith(kWithPage)) // whether it did here is seen anew
        macro.remove(0, kWithPage.size());
    const QLatin1String mark = along.contains(macro) ? kWithPage : kGuest;
    return macro.isEmpty() || macro.startsWith(kGuest) ? macro : mark + macro;
}

QString guestMarkOf(const QString &macro) { return macro.startsWith(kWithPage) ? kWithPage : macro.startsWith(kGuest) ? kGuest : QString(); }

bool isGuestMark(const QString &text) { return text == kWithPage || text == kGuest; }

QString macroOfPage(ISlideBase *page, const QString &macro)
{
    const bool cameAlong = macro.startsWith(kWithPage);
    const QString name = macro.mid(cameAlong ? kWithPage.size() : 0), module = macroModuleOf(page);
    const bool isThere = !module.isEmpty() && hasMacro(page, name) && !(cameAlong && arrivalOf(page).isEmpty());
    return isThere ? module + QLatin1Char('.') + name : QString();
}

QString macroOfAction(const QString &action)
{
    const bool isMacro = action.section(QLatin1String("//"), 1).section(QLatin1Char('?'), 0, 0) == QLatin1String("macro");
    return isMacro ? QUrlQuery(action.section(QLatin1Char('?'), 1)).queryItemValue(QStringLiteral("name"), QUrl::FullyDecoded) : QString();
}

QString actionOfMacro(const QString &macro)
{
    return QLatin1String("ppaction://macro?name=") + QString(macro).replace(QLatin1Char('%'), QLatin1String("%25")).replace(QLatin1Char('&'), QLatin1String("%26"));
}

QByteArray withoutGuestMarks(QByteArray markup)
{
    for (const QLatin1String mark : { kWithPage, kGuest }) {
        const QByteArray before = QByteArray("macro?name=") + mark.data(), beside = kMarkBeside + mark.data() + '"';
        if (markup.contains(before)) // replacing nothing would copy all of it
            markup.replace(before, "macro?name=");
        if (markup.contains(beside))
            markup.replace(beside, "");
    }
    return markup;
}

static QByteArray withGuestMacros(const QByteArray &given, const QStringList &along)
{
    using namespace xml::literals;
    bool isChanged = false;
    QByteArray markup = withoutGuestMarks(xml::Reader(given).document()); // whoever made it
    if (markup.startsWith("<?xml")) // may name another encoding than it has by now
        markup.remove(0, markup.indexOf("?>") + 2);
    for (const char *link : { "hlinkClick", "hlinkHover", "hlinkMouseOver" }) {
        xml::Reader reader(markup);
        if (!markup.contains(link) || !reader.readRoot())
            continue;
        QByteArray out;
        const char *done = reader.document().constData();
        const char *const end = done + reader.document().size();
        for (const std::string_view text : reader.valuesOf(xml::nameCode(link), "action"_x)) {
            xml::Reader action("<a action=\"" + QByteArray(text.data(), int(text.size())).replace('"', "&quot;") + "\"/>");
            const QString macro = action.readRoot() ? macroOfAction(action.string("action"_x)) : QString();
            if (macro.isEmpty())
                continue;
            const QString now = guestMacro(macro, along), mark = guestMarkOf(now);
            const char *const behind = text.data() + text.size() + 1; // the quote
            const std::string_view element(text.data(), size_t(std::find(behind, end, '<') - text.data())), before(done, size_t(text.data() - done));
            const bool isTaken = element.find("tgtFrame") != element.npos || before.find("tgtFrame", before.rfind('<')) != before.npos;
            out.append(done, int(text.data() - done)).append(actionOfMacro(isTaken ? now : now.mid(mark.size())).toHtmlEscaped().toUtf8());
            out.append(*(behind - 1)).append(isTaken ? QByteArray() : kMarkBeside + mark.toLatin1() + '"');
            done = behind;
            isChanged = true;
        }
        markup = out.append(done, int(end - done));
    }
    return isChanged ? markup : given;
}

static bool holdsMacros(KPresentation *presentation)
{
    const std::vector<ISlideBase *> pages = allPages(presentation);
    return partOf(presentation->getRecord()->rawParts()) || std::any_of(pages.begin(), pages.end(), [](ISlideBase *page) { return partOf(page->getRecord()->rawParts()); });
}

bool markKeptMacros(drawing::AbstractShape *shape, KPresentation *presentation, const QStringList &along)
{
    if (shape->rawParts().parts().empty())
        return false;
    const bool mayBeHidden = holdsMacros(presentation); // else reading large workbooks and films isn't worth seconds
    bool isChanged = false;
    RawParts marked;
    for (RawParts::Part part : shape->rawParts().parts()) {
        const bool isMarkup = mayBeHidden || part.contentType.isEmpty() || part.contentType.endsWith(QLatin1String("xml"));
        const bool mayHaveActions = part.bytes && isMarkup && (part.owner.startsWith(QLatin1String("graphicData")) || part.owner.startsWith(QLatin1String("alternate")));
        const QByteArray markup = mayHaveActions ? part.bytes->read() : QByteArray(), now = withGuestMacros(markup, along);
        if (now != markup) {
            part.bytes = zbase::byteSource(now, part.bytes->name());
            isChanged = true;
        }
        marked.append(part);
    }
    if (isChanged)
        shape->setRawParts(marked);
    return isChanged;
}

bool takeGuestMark(QString *macro)
{
    for (const QLatin1String mark : { kWithPage, kGuest }) {
        if (macro->startsWith(mark)) {
            macro->remove(0, mark.size());
            return true;
        }
    }
    return false;
}

// A control has its mark beside it: macros find it by its name.

static const QLatin1String kControl("control"), kGuestPlace("guest");
static const QLatin1String kGuestControl(" *"); ///< ends the names of those that earlier versions and old formats mark

QString guestMarkOf(const drawing::AbstractShape *control)
{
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
    control->setRawParts(kept);
    setGuestMark(control, along.contains(control->nameValue() + QLatin1String("_Click")) ? kWithPage : kGuest);
}

QString guestMarkWithoutPage(const drawing::AbstractShape *control)
{
    return arrivalOf(getSlideBase(control)).isEmpty() ? guestMarkOf(control) : QString(kGuest);
}

QString nameInOldFormats(const drawing::AbstractShape *control)
{
    const QString name = control->nameValue();
    return guestMarkOf(control).isEmpty() || name.endsWith(kGuestControl) ? name : name + kGuestControl;
}

QString macroOfControl(const drawing::AbstractShape *control)
{
    ISlideBase *const page = getSlideBase(control);
    const QString name = control->nameValue(), mark = guestMarkOf(control);
    const QString macro = name.chopped(name.endsWith(kGuestControl) ? kGuestControl.size() : 0) + QLatin1String("_Click");
    const bool isOfPage = hasMacro(page, macro);
    if (!isOfPage && !hasMacro(static_cast<KPresentation *>(page->getPresentation())->getRecord(), macro))
        return {};
    const bool isAlong = mark == kWithPage && isOfPage && !arrivalOf(page).isEmpty();
    return (mark.isEmpty() || isAlong ? QString() : QString(kGuest)) + (isOfPage ? macroModuleOf(page) + QLatin1Char('.') + macro : macro);
}

QString macroModuleOf(ISlideBase *page)
{
    const IMaster *first = page->getPresentation()->designs()->masterItem(0);
    const auto named = [&](const char *name, const IMaster *master) {
        const QString number = master == first ? QString() : QString::number(idOf(page) % (SlideNumberMask + 1) + 1);
        return QLatin1String(name) + number;
    };
    switch (page->getCategory()) {
    case CategorySlide: {
        constexpr int FirstUsual = 0x100; // people count from one
        const int number = numberOf(page);
        return QStringLiteral("Slide%1").arg((number < 2 * FirstUsual ? number & ~FirstUsual : number) + 1);
    }
    case CategoryMaster: return named("SlideMaster", static_cast<IMaster *>(page));
    case CategoryLayout: {
        auto *master = dynamic_cast<IMaster *>(page->getFollowedSlide());
        for (int i = 0; master && i < master->followLayoutCount(); ++i) {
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
    if (!found.contains(kType) && std::any_of(pages.begin(), pages.end(), [](ISlideBase *page) { return partOf(page->getRecord()->rawParts()); }))
        found.append(kType);
    return found;
}

HRESULT removeMacroPart(KPresentation *presentation, const QString &relationshipType)
{
    if (!presentation->canEdit())
        return E_ACCESSDENIED;
    RawParts kept = presentation->getRecord()->rawParts();
    for (const RawParts::Part &part : presentation->getRecord()->rawParts().parts()) {
        if (part.name == relationshipType)
            kept.remove(part.owner, part.name);
    }
    const HRESULT hr = presentation->getRecord()->setRawParts(kept);
    for (ISlideBase *page : allPages(presentation)) {
        if (relationshipType == kType && partOf(page->getRecord()->rawParts()))
            setMacrosIn(page->getRecord(), {});
    }
    return hr;
}
