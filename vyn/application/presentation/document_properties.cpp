/*
 * Fills and reads the properties of a presentation: the numbers that identify its files, its title
 * and author, and the times and counts that belong to a save. The end of a number is computed from
 * a secret, which lets ownDocuments() pick out those sealed with it. The title follows the first
 * visible slide until it differs from what title() last remembered in m_storedTitle.
 * beginProperties() empties the fields by which the title and the save routine recognize a new
 * presentation.
 */
#include "vyn/application/presentation/document_properties.h"

#include "core/drawing/link_folder.h"
#include "core/layer/format_guard.h"
#include "core/runtime/dirs.h"
#include "core/runtime/services.h"
#include "core/text/text_frame.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/io/export/slides_text.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/document_data.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/shapes/kept_links.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/cell_text.h"
#include "vyn/tables/model/table_graphic.h"

#include <QCryptographicHash>

#include <algorithm>

constexpr char16_t kIntegrityCheckValue[] = u"ICV", kFirstDocument[] = u"ICVOfFirst", kBuildVersion[] = u"ZAVProductBuildVer";

/// Its end can only be worked out with the secret.
static QString sealed(const QString &number, const QString &secret)
{
    constexpr int Sealed = 12;
    // Everything up to the last hyphen stays readable and goes into the hash. In
    // "{1-2-ABCDEFABCDEF}" that is "{1-2-"; the next 12 characters are replaced by hash digits,
    // and the closing brace is kept.
    const QString open = number.left(number.lastIndexOf(QLatin1Char('-')) + 1);
    const QByteArray code = QCryptographicHash::hash((secret + QLatin1Char(' ') + open).toUtf8(), QCryptographicHash::Sha256).toHex().toUpper();
    return open + QString::fromLatin1(code.left(Sealed)) + number.mid(open.size() + Sealed);
}

// Sealing a sealed number gives the same number again, which is the whole test. Without a hyphen
// there would be nothing of its own to hash.
static bool isOwnNumber(const QString &number) { return number.contains(QLatin1Char('-')) && sealed(number, ownSecret()) == number; }

static QString textOf(IKDocumentProperties *custom, const char16_t *name)
{
    KVariant value;
    const int32_t index = custom ? custom->Find(name) : -1;
    // A missing property, a failed read and a value that isn't a string all end as an empty text,
    // and so does a null custom.
    return index >= 0 && SUCCEEDED(custom->GetValue(index, &value)) && value.vt == VT_BSTR ? value.toQString() : QString();
}

QString integrityCheckValue(IKDocumentProperties *custom) { return textOf(custom, kIntegrityCheckValue); }

/// Its first number, and one for each name that it was saved under since. Older versions lack the later ones.
static QStringList numbersOfVersions(IKDocumentProperties *custom)
{
    // The list of versions exists only after a second number was added; until then the single
    // number stands for it.
    const QString first = textOf(custom, kFirstDocument);
    return (first.isEmpty() ? integrityCheckValue(custom) : first).split(QLatin1Char(' '), Qt::SkipEmptyParts);
}

QStringList ownDocuments(IKDocumentProperties *custom)
{
    QStringList numbers = numbersOfVersions(custom);
    numbers.erase(std::remove_if(numbers.begin(), numbers.end(), [](const QString &number) { return !isOwnNumber(number); }), numbers.end());
    return numbers;
}

void stampIntegrityCheckValue(IKDocumentProperties *custom, IntegrityStamp kind)
{
    WCHAR text[64] {};
    // Saving under the same name keeps the number. If none of the numbers is ours, the old one
    // stays in place and ours only joins the list.
    const bool isKept = kind == StampSaved && !integrityCheckValue(custom).isEmpty(), isKnown = isKept && !ownDocuments(custom).isEmpty();
    if (!custom || isKnown || FAILED(_zav_CreateIntegrityCheckValueGuid(text, kind)))
        return;
    const QString number = sealed(QString::fromUtf16(text), ownSecret());
    constexpr int MostVersions = 50;
    // A new presentation starts without a past. Otherwise the last 50 earlier numbers are carried
    // on, followed by the new one.
    QStringList versions = kind == StampNew ? QStringList() : numbersOfVersions(custom);
    versions = versions.mid(std::max(0, versions.size() - MostVersions));
    // With no earlier number the list stays empty, since the number itself is enough. A list left
    // over from before is then removed below.
    if (!versions.isEmpty())
        versions.append(number);
    if (!isKept)
        custom->Add(kIntegrityCheckValue, KVariant(number));
    if (!versions.isEmpty())
        custom->Add(kFirstDocument, KVariant(versions.join(QLatin1Char(' '))));
    else if (const int32_t index = custom->Find(kFirstDocument); index >= 0)
        custom->Remove(index);
}

void stampBuildVersion(IKDocumentProperties *custom)
{
    zbase::tv_stdptr<IKUserInformation> user;
    zbase::tv_bstr version;
    if (!custom || FAILED(_zav_GetUserInformation(user.put())) || FAILED(user->GetBuildVersion(version.put())) || version.empty())
        return;
    const int language = zrt::i18n::localeToLcid(zrt::i18n::language());
    // Language 1033 and version 1.2.3 would give "1033-1.2.3".
    custom->Add(kBuildVersion, KVariant(QStringLiteral("%1-%2").arg(language).arg(version.toQString())));
}

QMap<QString, QString> furtherProperties(IKDocumentProperties *custom)
{
    QMap<QString, QString> further;
    for (int32_t i = 0; custom && i < custom->GetCount(); ++i) {
        zbase::tv_bstr name;
        KVariant value;
        // The three properties that the program stamps itself are left out by index, and those
        // that can't be read are skipped.
        if (i != custom->Find(kIntegrityCheckValue) && i != custom->Find(kFirstDocument) && i != custom->Find(kBuildVersion) && SUCCEEDED(custom->GetName(i, name.put())) && SUCCEEDED(custom->GetValue(i, &value)))
            further.insert(name.toQString(), value.toQString());
    }
    return further;
}

HRESULT KVPresentation::SetDefaultDocumentProperties(int author, int company)
{
    zbase::tv_stdptr<IKUserInformation> user;
    IKDocumentProperties *builtin = properties(BuiltinProperties);
    // Unknown users are no failure: the properties stay as they are and the caller gets S_OK.
    if (!builtin || FAILED(_zav_GetUserInformation(user.put())))
        return S_OK;
    const auto fill = [&](uint32_t id, HRESULT (IKUserInformation::*read)(BSTR *)) {
        zbase::tv_bstr text;
        // If the user information lacks an entry, the property keeps its value.
        if (SUCCEEDED((user.get()->*read)(text.put())))
            setDocumentProperty(builtin, id, KVariant(text.toQString()));
    };
    if (author)
        fill(PropAuthor, &IKUserInformation::GetUserName);
    if (company)
        fill(PropCompany, &IKUserInformation::GetCompany);
    return S_OK;
}

/// Custom shows, guides and the grid are there to work with, and stay.
static void beginSettings(KPresentation *document)
{
    zbase::tv_stdptr<ISlideShowSettings> show;
    if (SUCCEEDED(document->getSlideShowSettings(show.put())) && show)
        show->reset();
    // Else people's first PDF would hold their speaker's notes.
    zbase::tv_stdptr<IPrintOption> printing;
    if (SUCCEEDED(document->getPrintOptions(printing.put())) && printing) {
        printing->setOutputTypeAndKeyword(IPrintOption::PrintSlides);
        printing->setPrintColorType(1);
        printing->setPrintHidden(1);
        printing->setFitToPage(1);
        printing->setFrameSlides(0);
    }
    document->setDataFlag(DKPresentationData::ShowsComments, 1);
    zav::RawParts kept;
    // Parts are copied into a new list and then set at once, so the list being walked doesn't
    // change.
    for (const zav::RawParts::Part &part : document->getRecord()->rawParts().parts()) {
        const bool isSetting = part.owner == QLatin1String("showPr/extLst") || part.name.endsWith(QLatin1String("/viewProps"))
            || part.name == QLatin1String("removePersonalInfoOnSave"); // it would take the names off people's remarks
        if (!isSetting)
            kept.append(part);
    }
    document->getRecord()->setRawParts(kept);
    // Whoever sees people's talk elsewhere would tell the template's maker.
    const KeptLinks servers { [](const QString &link) { return link; }, [](const zav::RawParts::Part &) { return true; }, true };
    visitAllShapes(document, [&servers](drawing::AbstractShape *shape) { servers.changeIn(shape); });
}

void beginProperties(KVPresentation *presentation)
{
    // An empty title with revision 0 makes currentTitle() take the slide's title, and an empty
    // creation date lets the first save set it.
    for (const uint32_t id : { PropTitle, PropRevision, PropLastAuthor, PropCreated, PropSaved, PropPrinted, PropEditMinutes })
        setDocumentProperty(presentation->properties(BuiltinProperties), id, KVariant());
    // Other programs would let nobody write in people's new talk.
    IKDocumentProperties *custom = presentation->properties(CustomProperties);
    if (const int32_t mark = custom->Find(u"_MarkAsFinal"); mark >= 0)
        custom->Remove(mark);
    // Has to follow the clearing above.
    presentation->SetDefaultDocumentProperties(true, true);
    // Lives to the end of the function, so that it covers all that beginSettings() changes.
    const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
    beginSettings(presentation->coreDocument());
}

/// Hidden slides stay among those who have the presentation; its title goes into every PDF.
static QString titleOfFirstSlide(IPresentation *presentation)
{
    // Ends at the first null slide. The first visible slide decides even when its title is empty;
    // with none visible the result is empty.
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i) {
        if (!slide->isHidden())
            return shownTitleText(slide);
    }
    return {};
}

QString titleFromSlides(IKDocumentProperties *builtin, IPresentation *presentation)
{
    ISlide *first = presentation->slides()->item(0);
    // With a hidden first slide "Draft" and a visible second one "Sales", the property "Draft"
    // gives "Draft", while "Budget" gives "Sales".
    const QString known = documentProperty(builtin, PropTitle).toQString();
    // Other programs take it from hidden slides, too.
    return first && getSlideTitleText(first) == known ? known : titleOfFirstSlide(presentation);
}

/// A title that was taken from the first slide follows it: the next customer's file must not name the last one.
static QString currentTitle(IKDocumentProperties *builtin, IPresentation *presentation, const QString &storedTitle)
{
    const QString known = documentProperty(builtin, PropTitle).toQString();
    // Once saved, a title that people emptied isn't taken for a new one.
    const bool isNew = known.isEmpty() && !documentProperty(builtin, PropRevision).toQString().toInt();
    // If known and storedTitle are both "Sales" and the slide now says "Profit", the title becomes
    // "Profit". A typed "Budget" differs from storedTitle and stays.
    return isNew || known == storedTitle ? titleOfFirstSlide(presentation) : known;
}

QString KVPresentation::title()
{
    IKDocumentProperties *builtin = properties(BuiltinProperties);
    const QString title = currentTitle(builtin, m_model.get(), m_storedTitle);
    // Written only when it differs. Asking for the title can therefore change the properties.
    if (documentProperty(builtin, PropTitle).toQString() != title)
        setDocumentProperty(builtin, PropTitle, KVariant(title));
    // Must come after currentTitle(), which needs the text remembered last time. Refreshed
    // earlier, it would make a title that followed the slide look typed, and it would stop
    // following.
    m_storedTitle = titleOfFirstSlide(m_model.get());
    return title;
}

QString writtenTitle(KVPresentation *presentation)
{
    // Empty means that the title says no more than the first visible slide does.
    const QString title = presentation->title();
    return title == titleOfFirstSlide(presentation->coreDocument()) ? QString() : title;
}

QStringList writtenProperties(KVPresentation *presentation)
{
    QStringList texts = furtherProperties(presentation->properties(CustomProperties)).values();
    if (const QString title = writtenTitle(presentation); !title.isEmpty())
        texts << title;
    // These are added even when empty, so the list may hold empty texts.
    for (const uint32_t id : { PropSubject, PropAuthor, PropManager, PropCompany, PropCategory, PropKeywords, PropComments })
        texts << documentProperty(presentation->properties(BuiltinProperties), id).toQString();
    return texts;
}

namespace {

struct TextCount {
    int paragraphs = 0, characters = 0;

    void add(const QString &text)
    {
        // "ab\rcd" has one break, hence 2 paragraphs and 4 characters. An empty text adds no
        // paragraph.
        const int breaks = text.count(QLatin1Char('\r')) + text.count(QLatin1Char('\n'));
        paragraphs += text.isEmpty() ? 0 : breaks + 1;
        characters += text.size() - breaks;
    }
};

void count(const objtable::TableGraphic *table, TextCount &total)
{
    // A null table counts as nothing, which the caller relies on when its cast fails.
    for (int row = 0; table && row < table->getRowCount(); ++row) {
        for (int column = 0; column < table->getColCount(); ++column) {
            drawing::AbstractTextFrame *frame = table->cellAt(row, column)->textFrame();
            AbstractTextStream *text = frame && frame->hasText() ? frame->textstream() : nullptr;
            if (text)
                total.add(text->text(0, text->GetLength() - 1));
        }
    }
}

void count(const drawing::GroupShape *group, TextCount &total)
{
    for (int i = 0; group && i < group->childCount(); ++i) {
        drawing::AbstractShape *shape = group->childAt(i);
        // Groups are entered to any depth, and only what they contain is counted.
        if (shape->isGroupShape()) {
            count(static_cast<drawing::GroupShape *>(shape), total);
            continue;
        }
        if (shape->hasTable())
            count(dynamic_cast<objtable::TableGraphic *>(shape->getGraphicData()), total);
        else
            total.add(shapeText(shape));
    }
}

}

void updateBuiltinPropertiesBeforeSave(IKDocumentProperties *builtin, IPresentation *presentation)
{
    if (!builtin)
        return;
    const auto get = [builtin](uint32_t id) { return documentProperty(builtin, id); };
    const auto set = [builtin](uint32_t id, const KVariant &value) { setDocumentProperty(builtin, id, value); };
    // Taken once, so that creation, saving and the start of the next editing span bear the same
    // time.
    const KVariant now = KVariant::fromDate(_XGetCurrentTime());
    const int revision = get(PropRevision).toQString().toInt();
    int slides = 0;
    presentation->slides()->getCount(&slides);
    // A presentation that was saved before but has no creation date doesn't get a made-up one.
    if (!revision && get(PropCreated).vt == VT_EMPTY)
        set(PropCreated, now);
    // Read before it is set to now below. That starts the next span, so no minute is counted
    // twice.
    const KVariant since = get(PropEditingSince);
    if (since.vt == VT_DATE) {
        constexpr int MinutesADay = 24 * 60;
        // Dates count in days: a difference of 0.0625 times 1440 is 90 minutes. Parts of a minute
        // are dropped, and a clock that was set back adds 0 instead of taking time away.
        const int minutes = int((now.date - since.date) * MinutesADay);
        set(PropEditMinutes, get(PropEditMinutes).toQString().toInt() + qMax(0, minutes));
    }
    set(PropEditingSince, now);
    set(PropRevision, QString::number(revision + 1));
    set(PropLastAuthor, getCurrentUserName());
    set(PropSaved, now);

    TextCount total;
    // Hidden slides count, too.
    for (int i = 0; i < slides; ++i)
        count(presentation->slides()->item(i)->getShapeTree(), total);
    set(PropSlides, slides);
    set(PropParagraphs, total.paragraphs);
    set(PropCharacters, total.characters);
    // Only other programs count these, and found them in what the presentation was before.
    for (const uint32_t id : { PropWords, PropNotes, PropMediaClips })
        set(id, KVariant());
}
