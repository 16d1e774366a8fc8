/*
 * Shows, hides and words the date, slide number, header and footer of slides, notes pages and
 * masters. A slide shows what it has a placeholder for, so showing copies one from its layout and
 * hiding removes it; masters and layouts keep flags in a record instead and hand changes on to the
 * pages that follow them. Texts that a page has no placeholder for are asked of the layout or
 * master above it. A date is plain text or a field within the text, and the setters turn one into
 * the other.
 */
#include "vyn/model/records/header_footer.h"

#include "core/base/com_object.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/runtime/dirs.h"
#include "core/text/field.h"
#include "core/text/text_frame.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/records/header_footer_record.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/text_fields.h"

#include <algorithm>

using zbase::adoptPtr;
using zbase::tv_stdptr;

namespace {

/// Of slides and notes pages.
class KSlideHeaderFooter : public zbase::KUnknown<IHeaderFooter> {
public:
    explicit KSlideHeaderFooter(ISlideBase *slide)
        : m_slide(slide)
    {
    }

    HRESULT SetFormatId(int format) override { return setDateField(format, -1); }
    int GetFormatId() override;
    HRESULT SetDateFlag(BOOL show) override { return setShown(PlaceholderDate, show); }
    BOOL GetDateFlag() override { return shows(PlaceholderDate); }
    BOOL GetTodayDateFlag() override;
    HRESULT SetSlideNumberFlag(BOOL show) override { return setShown(PlaceholderSlideNumber, show); }
    BOOL GetSlideNumberFlag() override { return shows(PlaceholderSlideNumber); }
    HRESULT SetHeaderFlag(BOOL show) override { return setShown(PlaceholderHeader, show); }
    BOOL GetHeaderFlag() override { return shows(PlaceholderHeader); }
    HRESULT SetFooterFlag(BOOL show) override { return setShown(PlaceholderFooter, show); }
    BOOL GetFooterFlag() override { return shows(PlaceholderFooter); }
    // Null becomes an empty text here, which clears the date; a null header or footer is refused
    // by setText().
    HRESULT SetUserDate(const WCHAR *text) override { return setText(PlaceholderDate, text ? text : u""); }
    // The getter names itself, so that getText() can put the same question to the layout or master
    // when this page has no placeholder.
    HRESULT GetUserDate(BSTR *out) override { return getText(PlaceholderDate, &IHeaderFooter::GetUserDate, out); }
    HRESULT SetHeader(const WCHAR *text) override { return setText(PlaceholderHeader, text); }
    HRESULT GetHeader(BSTR *out) override { return getText(PlaceholderHeader, &IHeaderFooter::GetHeader, out); }
    HRESULT SetFooter(const WCHAR *text) override { return setText(PlaceholderFooter, text); }
    HRESULT GetFooter(BSTR *out) override { return getText(PlaceholderFooter, &IHeaderFooter::GetFooter, out); }
    HRESULT SetShowOnTitle(BOOL show) override { return m_slide->getPresentation()->setHeaderFooterOnTitleSlide(show); }
    BOOL GetShowOnTitle() override { return m_slide->getPresentation()->headerFooterOnTitleSlide(); }
    int GetDateLanguage() override;
    HRESULT SetDateLanguage(int language) override { return setDateField(-1, language); }

protected:
    virtual HRESULT setShown(PlaceholderType type, BOOL show);
    virtual BOOL shows(PlaceholderType type) { return find(type) != nullptr; }
    /// Masters answer for themselves alone.
    virtual tv_stdptr<IHeaderFooter> followed(PlaceholderType type);

    VynIndividualShape *find(PlaceholderType type) const { return readPlaceholder(m_slide.get(), type); }
    tv_stdptr<IHeaderFooter> followedSettings() const;
    void markChanged() const;

    const tv_stdptr<ISlideBase> m_slide;

private:
    HRESULT getText(PlaceholderType type, HRESULT (IHeaderFooter::*ask)(BSTR *), BSTR *out);
    HRESULT setText(PlaceholderType type, const WCHAR *text);
    /// -1 leaves the format or the language as it is.
    HRESULT setDateField(int format, int language);
};

/// Of masters and layouts.
class KMasterHeaderFooter : public KSlideHeaderFooter {
public:
    using KSlideHeaderFooter::KSlideHeaderFooter;

    // The setters here change this page first, since the argument is worked out before handOn()
    // runs, and then give the same value to the pages that follow. The base class is named in the
    // call because the setter would otherwise call itself.
    HRESULT SetFormatId(int format) override
    {
        return handOn(KSlideHeaderFooter::SetFormatId(format), &IHeaderFooter::SetFormatId, format);
    }
    // The base setter calls setShown(), which is virtual, so on a master a flag in the record
    // changes and no placeholder comes or goes.
    HRESULT SetDateFlag(BOOL show) override
    {
        return handOn(KSlideHeaderFooter::SetDateFlag(show), &IHeaderFooter::SetDateFlag, show);
    }
    HRESULT SetSlideNumberFlag(BOOL show) override
    {
        return handOn(KSlideHeaderFooter::SetSlideNumberFlag(show), &IHeaderFooter::SetSlideNumberFlag, show);
    }
    HRESULT SetHeaderFlag(BOOL show) override
    {
        return handOn(KSlideHeaderFooter::SetHeaderFlag(show), &IHeaderFooter::SetHeaderFlag, show);
    }
    HRESULT SetFooterFlag(BOOL show) override
    {
        return handOn(KSlideHeaderFooter::SetFooterFlag(show), &IHeaderFooter::SetFooterFlag, show);
    }
    HRESULT SetUserDate(const WCHAR *text) override
    {
        return handOn(KSlideHeaderFooter::SetUserDate(text), &IHeaderFooter::SetUserDate, text);
    }
    HRESULT SetHeader(const WCHAR *text) override
    {
        return handOn(KSlideHeaderFooter::SetHeader(text), &IHeaderFooter::SetHeader, text);
    }
    HRESULT SetFooter(const WCHAR *text) override
    {
        return handOn(KSlideHeaderFooter::SetFooter(text), &IHeaderFooter::SetFooter, text);
    }
    HRESULT SetDateLanguage(int language) override
    {
        return handOn(KSlideHeaderFooter::SetDateLanguage(language), &IHeaderFooter::SetDateLanguage, language);
    }

protected:
    HRESULT setShown(PlaceholderType type, BOOL show) override;
    BOOL shows(PlaceholderType type) override;
    // The search for words ends at a master: one without the placeholder has no text to give,
    // format 0 and no field for today's date.
    tv_stdptr<IHeaderFooter> followed(PlaceholderType) override { return {}; }

private:
    template <class A>
    HRESULT handOn(HRESULT own, HRESULT (IHeaderFooter::*change)(A), A value)
    {
        // A layout among them hands on in turn, so a change to a master reaches the slides of its
        // layouts. Their results are dropped: a slide without a footer answers E_FAIL to a new
        // footer text, and that is no failure of the master.
        for (ISlideBase *slide : followingSlides(m_slide.get())) {
            // Notes pages that nobody needed yet get all that their master shows once somebody does.
            if (slide->getCategory() != CategoryNotesPage || slide->getShapeTree()->childCount())
                (adoptPtr(createHeaderFooter(slide)).get()->*change)(value);
        }
        return own;
    }
};

}

IHeaderFooter *createHeaderFooter(ISlideBase *slide)
{
    return slide->isMasterKind() ? new KMasterHeaderFooter(slide) : new KSlideHeaderFooter(slide);
}

bool isShown(IHeaderFooter *settings, PlaceholderType type)
{
    switch (type) {
    case PlaceholderDate:
        return settings->GetDateFlag();
    case PlaceholderSlideNumber:
        return settings->GetSlideNumberFlag();
    case PlaceholderHeader:
        return settings->GetHeaderFlag();
    case PlaceholderFooter:
        return settings->GetFooterFlag();
    default:
        return false;
    }
}

// --- What is shown

tv_stdptr<IHeaderFooter> KSlideHeaderFooter::followedSettings() const
{
    // Just the next one up, for a layout that asks what its master shows. followed() passes over
    // pages without the placeholder, since it looks for words.
    ISlideBase *slide = m_slide->getFollowedSlide();
    return slide ? adoptPtr(createHeaderFooter(slide)) : nullptr;
}

tv_stdptr<IHeaderFooter> KSlideHeaderFooter::followed(PlaceholderType type)
{
    ISlideBase *page = m_slide->getFollowedSlide();
    // A layout without a place for it leaves the answer to its master.
    while (page && !GetPlaceholderShape(page, type) && page->getFollowedSlide())
        page = page->getFollowedSlide();
    return page ? adoptPtr(createHeaderFooter(page)) : nullptr;
}

/// Where the usual place shows a logo of the design, or has the layout's own number or footer, it gets the nearest one of the same
/// line that is free and long enough.
static void keepOffOthers(VynIndividualShape *added)
{
    constexpr double Gap = 91440; // EMU
    ISlideBase *page = added->getSlideBase();
    float pageWidth = 0; // twips
    page->getPresentation()->pageSetup()->getSlideWidth(&pageWidth);
    // The line is as high as the usual place and as wide as the page, so shapes wholly above or
    // below it take no room from it.
    const QRectF usual(added->offset(), added->extents()), line(0, usual.y(), pageWidth * EmuPerTwip, usual.height());
    std::vector<QRectF> taken;
    bool isCovered = false;
    ISlideBase *master = page->displayMasterShapes() ? page->getFollowedSlide() : nullptr;
    for (ISlideBase *shown : { page, master }) {
        for (drawing::AbstractShape *other : collectSlideShapes(shown, [](drawing::AbstractShape *shape) { return !shape->isHidden(); })) {
            const QRectF place(other->offset(), other->extents());
            const bool isLogo = other->isPicture() && !place.contains(usual); // else it is a ground
            const bool isPlaceholder = shown == page && asPlaceholder(other); // a layout shows none of its master's
            if (other == added || !(isLogo || isPlaceholder) || !place.intersects(line))
                continue;
            taken.push_back(place);
            // Whatever is in the list takes room, but only a logo or a header or footer
            // placeholder on the usual place itself makes the shape move.
            isCovered |= (isLogo || isHeaderFooterPlaceholder(other)) && place.intersects(usual);
        }
    }
    if (!isCovered)
        return;
    // The right edge of the page closes the last gap.
    taken.emplace_back(line.right(), 0, 0, 0);
    std::sort(taken.begin(), taken.end(), [](const QRectF &a, const QRectF &b) { return a.left() < b.left(); });
    QRectF best;
    double from = 0;
    const auto distance = [&usual](const QRectF &place) { return std::abs(place.center().x() - usual.center().x()); };
    for (const QRectF &next : taken) {
        // On a page 9144000 wide, let the usual place begin at 6000000 and be 2000000 wide, with a
        // logo from 6500000 to 7000000. The left gap offers a place at 4408560, its centre 1591440
        // away. The right one has room for a width of 1961120 at 7091440, its centre 1072000 away,
        // and wins.
        const double left = from + Gap, width = std::min(usual.width(), next.left() - Gap - left);
        // The usual left edge is kept if the gap allows it, otherwise the nearest possible one. In
        // a gap that the shape fills, both limits are the same; the max keeps rounding from
        // putting the upper one below the lower.
        const QRectF place(qBound(left, usual.left(), std::max(left, next.left() - Gap - width)), usual.top(), width, usual.height());
        // Less than half the usual width is no room. If no gap has more, the shape stays where it
        // is.
        if (width >= usual.width() / 2 && (best.isNull() || distance(place) < distance(best)))
            best = place;
        // Shapes may overlap, so the next gap begins behind the one that reaches furthest right,
        // not behind the last one.
        from = std::max(from, next.right());
    }
    if (best.isNull())
        return;
    added->setOffset(best.topLeft());
    added->setExtents(best.size());
}

/// The placeholder that a page takes over; null where its layout has none. Designs of old presentations may know none at all:
/// those get the usual one, or else no slide could ever be numbered.
static VynIndividualShape *sourceOn(ISlideBase *layout, PlaceholderType type)
{
    VynIndividualShape *source = layout ? GetPlaceholderShape(layout, type) : nullptr;
    ISlideBase *master = layout ? layout->getFollowedSlide() : nullptr;
    // Where the master has the placeholder, its absence on the layout stands, and nothing is made.
    if (source || !master || GetPlaceholderShape(master, type))
        return source;
    std::vector<ISlideBase *> layouts = followingSlides(master);
    layouts.erase(std::remove_if(layouts.begin(), layouts.end(), [](ISlideBase *other) { return !other->isMasterKind(); }), layouts.end());
    if (std::any_of(layouts.begin(), layouts.end(), [type](ISlideBase *other) { return GetPlaceholderShape(other, type); }))
        return nullptr;
    // The master comes first, being the source for the layouts. Showing a number on one slide can
    // thus change the whole design, but once: next time the lookups above find the placeholder.
    if (VynIndividualShape *usual = master->addPlaceholder(type, false)) {
        keepOffOthers(usual);
        for (ISlideBase *other : layouts) {
            AddHeadersFooters(other, { usual });
            keepOffOthers(GetPlaceholderShape(other, type));
        }
    }
    return GetPlaceholderShape(layout, type);
}

HRESULT KSlideHeaderFooter::setShown(PlaceholderType type, BOOL show)
{
    VynIndividualShape *shape = find(type);
    // Hiding takes the shape away with its words, and showing it again starts from the layout's.
    // Hiding what isn't there is E_FAIL; showing what is there already is S_OK and touches no
    // shape.
    if (!show) {
        if (!shape)
            return E_FAIL;
        shape->getParent()->removeChild(shape);
    } else if (!shape) {
        VynIndividualShape *source = sourceOn(m_slide->getFollowedSlide(), type);
        if (!source)
            return E_FAIL;
        AddHeadersFooters(m_slide.get(), { source });
    }
    markChanged();
    return S_OK;
}

static int recordFlag(PlaceholderType type)
{
    switch (type) {
    case PlaceholderDate:
        return DKHeaderFooter::Date;
    case PlaceholderSlideNumber:
        return DKHeaderFooter::SlideNumber;
    case PlaceholderHeader:
        return DKHeaderFooter::Header;
    default:
        return DKHeaderFooter::Footer;
    }
}

BOOL KMasterHeaderFooter::shows(PlaceholderType type)
{
    // Once there is a record, it decides alone. The false keeps a mere question from making one.
    tv_stdptr<DKHeaderFooter> record;
    if (SUCCEEDED(m_slide->getHeaderFooterRecord(record.put(), false)))
        return (record->dl_GetFlags() & recordFlag(type)) != 0;
    // Handouts whose master says nothing show all that it holds.
    VynIndividualShape *own = find(type);
    if (m_slide->getCategory() == CategoryHandoutMaster)
        return own && !shapeText(own).isEmpty();
    // Notes pages are numbered unless somebody decided otherwise; that is how those in files look, too.
    if (m_slide->getCategory() == CategoryNotesMaster)
        return own && type == PlaceholderSlideNumber;
    // A layout that says nothing goes with its master.
    const auto master = followedSettings();
    // The master looks at its own record in turn. Where no page is followed, nothing is shown.
    return master && isShown(master.get(), type);
}

HRESULT KMasterHeaderFooter::setShown(PlaceholderType type, BOOL show)
{
    // A new record begins with what showed until now.
    int hidden = 0;
    // This comes before the record is made, since shows() would read the new one. A notes master
    // without a record shows its number at most: when the footer is turned on there, hidden has
    // date, header and footer, the new record loses these three flags, and then the footer's is
    // set.
    for (const PlaceholderType other : { PlaceholderDate, PlaceholderSlideNumber, PlaceholderHeader, PlaceholderFooter })
        hidden |= shows(other) ? 0 : recordFlag(other);
    tv_stdptr<DKHeaderFooter> record;
    const bool isNew = FAILED(m_slide->getHeaderFooterRecord(record.put(), false));
    const HRESULT hr = isNew ? m_slide->getHeaderFooterRecord(record.put(), true) : S_OK;
    if (FAILED(hr))
        return hr;
    int flags = record->dl_GetFlags() & ~(isNew ? hidden : 0);
    flags = show ? flags | recordFlag(type) : flags & ~recordFlag(type);
    record->dl_SetFlags(static_cast<uint16_t>(flags));
    markChanged();
    return S_OK;
}

void KSlideHeaderFooter::markChanged() const
{
    // Notes and handouts are no longer as they come with a new document.
    const int type = m_slide->getSlideLayer()->getLayerType();
    // A change to one notes page is noted at the notes master, if there is one.
    IPresentation *presentation = m_slide->getPresentation();
    if ((type == LayerType::NotesPage || type == LayerType::NotesMaster) && presentation->notesMaster())
        presentation->notesMaster()->setNotesValue(0);
    else if (type == LayerType::HandoutMaster)
        static_cast<IHandoutMaster *>(m_slide.get())->setHandoutValue(0);
}

// A page gets the words of the one that it follows directly. A layout keeps its own and aligns its
// slides with them, so what differs from the master there survives. Without a number on this page
// its slides stay as they are, but its layouts are still visited.
void alignSlideNumbers(ISlideBase *master)
{
    VynIndividualShape *own = GetPlaceholderShape(master, PlaceholderSlideNumber);
    for (ISlideBase *page : followingSlides(master)) {
        if (page->isMasterKind()) {
            alignSlideNumbers(page);
            continue;
        }
        VynIndividualShape *number = own && own->textFrame() ? GetPlaceholderShape(page, PlaceholderSlideNumber) : nullptr;
        if (number && shapeText(number) != shapeText(own))
            copyPlaceholderWords(own, number);
    }
}

// --- Texts

static AbstractTextStream *streamOf(VynIndividualShape *shape)
{
    // Null when the shape has no text to read. The setters call makeTextFrame() and
    // ensureTextStream() instead, as they need a stream to write in.
    drawing::AbstractTextFrame *frame = shape && shape->hasTextFrame() ? shape->textFrame() : nullptr;
    return frame ? frame->textstream() : nullptr;
}

/// For a text that comes in place of the one there.
static zav::KPropertyBagRef formatAt(AbstractTextStream *stream, int position)
{
    zav::KPropertyBagRef format;
    stream->GetCurChpx(stream->LocateSpanGCP(position), format.put(), nullptr);
    if (!format)
        return zav::KPropertyBagRef(getDefaultTextPropTable());
    // With these left in, plain words would carry the marks of the field that they replace.
    for (const uint32_t id : { Chp::FieldId, Chp::FieldType, Chp::FieldFormat })
        format.remove(id);
    for (const uint32_t id : kMathProps)
        format.remove(id);
    return format;
}

/// People's own words don't lead where those of a design did, of which a letter may have stayed.
static void dropCutLinks(AbstractTextStream *stream, const TxBeanGCPRange &cut)
{
    TxBeanGCPRange run {};
    // The at + 1 keeps the loop moving when no run was found or the run is empty.
    for (int at = 0; at < stream->GetLength(); at = qMax(at + 1, run.end())) {
        zav::KPropertyBagRef format;
        const bool isFound = SUCCEEDED(stream->GetCurChpx(stream->LocateSpanGCP(at), format.put(), &run)) && format;
        const int end = qMin(run.end(), stream->GetLength() - 1); // what follows the last letter looks like it
        // A cut from 3 to 8 leaves alone a run that ends at 3 or begins at 8. A run from 6 to 12
        // loses its link on all its letters, not just on those that are cut.
        if (!isFound || !format.has(Chp::Actions) || end <= cut.start || run.start >= cut.end())
            continue;
        format.remove(Chp::Actions);
        stream->SetTextProp(run, format.get(), TxReplace, 0, 0, nullptr);
    }
}

HRESULT KSlideHeaderFooter::getText(PlaceholderType type, HRESULT (IHeaderFooter::*ask)(BSTR *), BSTR *out)
{
    if (!out)
        return E_FAIL;
    if (VynIndividualShape *shape = find(type)) {
        // On a master such prompts count as empty; on a slide the same words are somebody's own
        // and are handed out.
        const QString words = seenWords(shape); // others get them, too
        // LibreOffice's masters say there what the place is for.
        const bool isPrompt = m_slide->isMasterKind()
            && (words == QLatin1String("Footer") || (words.startsWith(QLatin1Char('<')) && words.endsWith(QLatin1Char('>'))));
        *out = bstrFrom(isPrompt ? QString() : words);
        return S_OK;
    }
    const auto next = followed(type);
    tv_stdptr<IKTextFilter> fields;
    if (!next || FAILED(m_slide->getPresentation()->getTextFilter(fields.put())))
        return E_FAIL;
    // What it would say here: a master's own words have "<#>" for a number.
    tv_stdptr<ISlideBase> shown;
    int showValues = 0;
    // The filter comes from the presentation, so the slide that it had is put back afterwards,
    // whatever the answer was. A return between the two calls of SetSlide() would leave this page
    // set for others.
    fields->GetSlide(shown.put(), &showValues);
    fields->SetSlide(m_slide.get(), 1);
    const HRESULT hr = (next.get()->*ask)(out);
    fields->SetSlide(shown.get(), showValues);
    return hr;
}

/// Which stored letters give way to which words. Fields and fractions stay as long as what they show.
static std::pair<ChangedWords, QString> changedLetters(AbstractTextStream *stream, const QString &value)
{
    const int length = stream->GetLength() - 1;
    const QString shown = shownText(stream, { 0, length });
    const ChangedWords words = changedWords(shown, value);
    const int start = words.start, end = start + words.removed;
    int begin = start, behind = end;
    ChangedWords letters {};
    // Say "Page " is followed by a field that is one stored letter and shows 12, and only the last
    // digit changes, to 15: start is 6 and end 7. Five letters pass, so letters.start is 5. The
    // field covers 5 to 7 of what is shown and goes as a whole, which moves begin back to 5.
    for (int at = 0, next = 0, from = 0; at < length; at = next) {
        next = stream->integralRange({ at, 1 }).end();
        const int to = from + shownText(stream, { at, next - at }).size();
        if (to <= start) {
            letters.start = next;
        } else if (from < end) {
            letters.removed += next - at;
            begin = std::min(begin, from);
            behind = std::max(behind, to);
        }
        from = to;
    }
    // The new text without what stays before begin and after behind: in that example 7 - 5 - (7 -
    // 7), the two letters of 15.
    letters.added = value.size() - begin - (shown.size() - behind);
    return { letters, value.mid(begin, letters.added) };
}

HRESULT KSlideHeaderFooter::setText(PlaceholderType type, const WCHAR *text)
{
    VynIndividualShape *shape = find(type);
    if (!shape || !text)
        return E_FAIL;
    const QString value = toQString(text);
    const bool isField = type == PlaceholderDate && GetTodayDateFlag();
    AbstractTextStream *stream = streamOf(shape);
    // A date field goes on even if it shows these very words, because it has to become plain text.
    if (!isField && (stream ? shownText(stream, { 0, stream->GetLength() - 1 }) : QString()) == value)
        return S_FALSE;
    stream = shape->makeTextFrame()->ensureTextStream();
    if (!stream)
        return E_FAIL;
    // Words that stay keep their look: people may have made one of them red.
    const QString gone = stream->text(0, stream->GetLength() - 1);
    auto [changed, added] = changedLetters(stream, value);
    if (isField) { // gives way, whatever it shows
        // Counted in stored letters. Compared by what is shown, a field that shows the same words
        // would stay.
        changed = changedWords(gone, value);
        added = value.mid(changed.start, changed.added);
    }
    // Another year, or fewer words, are still the same ones.
    const QString other = added.isEmpty() ? QString() : gone.mid(changed.start, changed.removed) + added;
    // 2023 that becomes 2024 has no letter and keeps its link; a name in its place loses it. Where
    // words are just taken out, nothing is added and links stay.
    const bool bringsWords = std::any_of(other.begin(), other.end(), [](QChar c) { return c.isLetter(); });
    if (bringsWords)
        dropCutLinks(stream, { changed.start, changed.removed });
    zav::KPropertyBagRef format = formatAt(stream, changed.likeness(changed.start));
    if (bringsWords)
        format.remove(Chp::Actions);
    if (gone.isEmpty()) // a template's language is no matter where nothing was written yet
        format.set(Chp::Language, _zav_GetCurrentLanguage());
    const HRESULT hr = stream->InsertTextEx(
        changed.start, changed.removed, wstr(added), changed.added, format.get(), 0);
    if (SUCCEEDED(hr)) {
        txFollowLetters(stream, { 0, stream->GetLength() - 1 }, gone);
        markChanged();
    }
    return hr;
}

// --- The date

/// The run of the first date field; negative without one.
static int dateFieldRun(AbstractTextStream *stream, int *position, zav::KPropertyBagRef *format)
{
    // Other fields, such as slide numbers, are passed over, but position and format are written
    // for them too. A caller may use both only when a run was found.
    for (int i = 0; i < stream->GetPlaceholderCount(); ++i) {
        tv_stdptr<KPlaceholderFilter> field;
        if (FAILED(stream->GetPlaceholder(i, *position, field.put())))
            continue;
        const int run = stream->LocateSpanGCP(*position);
        if (run < 0 || FAILED(stream->GetCurChpx(run, format->put(), nullptr)))
            continue;
        const auto type = static_cast<int>(format->value(Chp::FieldType));
        // The type after the last format counts as a date as well; formatOfFieldType() gives 0 for
        // it.
        if (type > TxFieldSlideNumber && type <= TxFieldDateLast + 1)
            return run;
    }
    return -1;
}

BOOL KSlideHeaderFooter::GetTodayDateFlag()
{
    VynIndividualShape *shape = find(PlaceholderDate);
    // A placeholder on this page decides alone, even with plain text in it; only without one is
    // the layout or master asked.
    if (!shape) {
        const auto next = followed(PlaceholderDate);
        return next && next->GetTodayDateFlag();
    }
    AbstractTextStream *stream = streamOf(shape);
    int position = 0;
    zav::KPropertyBagRef format;
    return stream && dateFieldRun(stream, &position, &format) >= 0;
}

static int formatOfFieldType(int type)
{
    // The first date type gives 0, the fourth 3. 0 also stands for a type outside the range.
    return type < TxFieldDateFirst || type > TxFieldDateLast ? 0 : type - TxFieldDateFirst;
}

int KSlideHeaderFooter::GetFormatId()
{
    VynIndividualShape *shape = find(PlaceholderDate);
    if (!shape) {
        const auto next = followed(PlaceholderDate);
        return next ? next->GetFormatId() : 0;
    }
    AbstractTextStream *stream = streamOf(shape);
    int position = 0;
    zav::KPropertyBagRef format;
    const bool found = stream && dateFieldRun(stream, &position, &format) >= 0;
    return found ? formatOfFieldType(static_cast<int>(format.value(Chp::FieldType))) : 0;
}

int KSlideHeaderFooter::GetDateLanguage()
{
    VynIndividualShape *shape = find(PlaceholderDate);
    const auto next = shape ? nullptr : followed(PlaceholderDate);
    if (next)
        return next->GetDateLanguage();
    // Without a placeholder here or above, streamOf() gets null and answers null, and the current
    // language is returned.
    AbstractTextStream *stream = streamOf(shape);
    int position = 0;
    zav::KPropertyBagRef format;
    if (!stream || dateFieldRun(stream, &position, &format) < 0)
        return _zav_GetCurrentLanguage();
    const auto language = static_cast<int>(format.value(Chp::Language));
    return language ? language : _zav_GetCurrentLanguage();
}

HRESULT KSlideHeaderFooter::setDateField(int format, int language)
{
    VynIndividualShape *shape = find(PlaceholderDate);
    if (!shape)
        return E_FAIL;
    AbstractTextStream *stream = shape->makeTextFrame()->ensureTextStream();
    if (!stream)
        return E_FAIL;
    zav::KPropertyBagRef bag;
    TxBeanGCPRange place { 0, 1 };
    if (dateFieldRun(stream, &place.start, &bag) < 0) {
        // Plain text gives way as a whole. The place is set anew because the search may have moved
        // its start.
        place = { 0, stream->GetLength() - 1 };
        bag = formatAt(stream, 0);
    } else if (format < 0) {
        format = formatOfFieldType(static_cast<int>(bag.value(Chp::FieldType)));
    }
    // Still negative when just a language was set on plain text: that becomes a date field too, in
    // format 0.
    format = std::max(format, 0);
    bag.set(Chp::FieldType, format + TxFieldDateFirst);
    if (language >= 0)
        bag.set(Chp::Language, language);
    tv_stdptr<KPlaceholderFilter> field;
    HRESULT hr = _TxCreateDateTime(format, 1, field.put());
    // The new one comes before the old text, so that an empty text doesn't lose its format.
    if (SUCCEEDED(hr))
        hr = stream->InsertPlaceholderRaw(place.start, field.get(), bag.get());
    if (FAILED(hr))
        return hr;
    // The old text stands one further now: for a field at 4 the new one is at 4, and the old one
    // is deleted at 5. A failed insertion has returned before this, so the old text is still
    // there.
    ++place.start;
    if (place.length)
        stream->DeleteText(&place, 1, 1, 0);
    markChanged();
    return S_OK;
}
