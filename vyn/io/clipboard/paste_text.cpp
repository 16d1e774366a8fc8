#include "vyn/io/clipboard/paste_text.h"

#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/base/stream.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/theme_agent.h"
#include "core/maths/math_manager.h"
#include "core/text/replacement.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/clipboard/paste_formats.h"
#include "vyn/io/clipboard/paste_limit.h"
#include "vyn/io/clipboard/table_formats.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/io/import/heading_levels.h"
#include "vyn/io/import/whole_links.h"
#include "vyn/io/registration.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/design/seen_words.h"
#include "vyn/model/slides/design_arrival.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/marked_text.h"
#include "vyn/model/text/text_stream.h"
#include "vyn/model/textedit/text_frame_control.h"

#include <algorithm>

using zbase::tv_stdptr;

/// What most of the replaced text looks like, else that before the caret. At the start of a line it's the line: its first word
/// may have a colour of its own.
static zav::KPropertyBagRef formatAt(const KTextStreamBase *text, const TxBeanGCPRange &old)
{
    const TxData &data = text->data();
    if (!old.length && old.start > 0 && data.text.at(old.start - 1) != QChar(TxParagraphMark))
        return data.spans[data.spanAt(old.start - 1)].chp;
    int start = 0, longest = 0;
    const int para = data.paraAt(old.start, &start), end = old.length ? old.end() : start + data.paras[para].length;
    zav::KPropertyBagRef format(getDefaultTextPropTable());
    for (int at = old.start; at < end;) {
        const TxSpan &span = data.spans[data.spanAt(at, &start)];
        const int next = std::min(start + span.length, end);
        if (next - at > longest)
            format = span.chp;
        longest = std::max(longest, next - at);
        at = next;
    }
    return format;
}

/// Size and colour as the run says them itself; nothing of the rest.
static zav::KPropertyBagRef lookOf(const zav::KPropertyBagRef &format)
{
    zav::KPropertyBagRef look(getDefaultTextPropTable());
    for (const uint32_t id : { uint32_t(Chp::FontSize), uint32_t(Chp::TextColor) }) {
        if (format.has(id))
            look.set(id, format.value(id));
    }
    return look;
}

namespace {

/// A colour that runs say themselves, or that they say none.
struct SaidColor {
    zav::KPropertyBagRef said;
    std::vector<TxBeanGCPRange> places;
    int letters = 0;
};

}

static std::vector<SaidColor> colorsIn(const KTextStreamBase *text, const TxBeanGCPRange &range)
{
    constexpr size_t Usual = 100; // each place of any other one counts by itself
    std::vector<SaidColor> colors;
    for (int at = range.start, start = 0; at < range.end();) {
        const TxSpan &span = text->data().spans[text->data().spanAt(at, &start)];
        const TxBeanGCPRange place { at, std::min(start + span.length, range.end()) - at };
        zav::KPropertyBagRef said(getDefaultTextPropTable());
        if (span.chp.has(Chp::TextColor))
            said.set(Chp::TextColor, span.chp.value(Chp::TextColor));
        const auto last = colors.begin() + std::ptrdiff_t(std::min(colors.size(), Usual));
        auto color = std::find_if(colors.begin(), last, [&](const SaidColor &known) { return isEqualPropertyBag(known.said.get(), said.get()); });
        if (color == last)
            color = colors.insert(colors.end(), { said, {} });
        color->places.push_back(place);
        color->letters += place.length;
        at = place.end();
    }
    return colors;
}

static std::vector<SaidColor>::iterator mostUsed(std::vector<SaidColor> &colors)
{
    return std::max_element(colors.begin(), colors.end(), [](const SaidColor &a, const SaidColor &b) { return a.letters < b.letters; });
}

int usualColorIn(KTextStreamBase *text, const TxBeanGCPRange &range)
{
    const QString &letters = text->data().text;
    std::vector<SaidColor> colors = colorsIn(text, { 0, int(letters.size()) - 1 });
    if (colors.empty())
        return 0;
    const SaidColor &usual = *mostUsed(colors);
    tv_stdptr<KTextFontBase> font;
    if (usual.said.has(Chp::TextColor) && SUCCEEDED(text->GetCurTextFont(text->LocateSpanGCP(usual.places.front().start), font.put(), nullptr)) && font->theme()
        && !isGrey(drawing::FillFetcher(font->theme()->colorInterpreter(), font->GetTextFill()).fillColor())) {
        const auto isAt = [&](int pos) { return pos > 0 && pos < letters.size() && isInsideWord(letters[pos - 1], letters[pos]); };
        for (const SaidColor &color : colors) {
            if (&color != &usual && std::any_of(color.places.begin(), color.places.end(), [&](const TxBeanGCPRange &place) { return isAt(place.start) || isAt(place.end()); }))
                return -1;
        }
    }
    for (const TxBeanGCPRange &place : usual.places) {
        if (place.end() > range.start && place.start < range.end())
            return std::max(place.start - range.start, 0);
    }
    return -1;
}

/// Words that stand out by their colour go on doing so. usual: see usualColorIn.
static void takeLook(KTextStreamBase *text, const TxBeanGCPRange &range, const zav::KPropertyBagRef &look, std::optional<int> usual)
{
    std::vector<SaidColor> colors = colorsIn(text, range);
    // What most letters have is no emphasis. But traffic lights and arrows say something by their colour.
    const QString pasted = text->data().text.mid(range.start, range.length);
    if (std::none_of(pasted.begin(), pasted.end(), [](QChar c) { return c.category() == QChar::Symbol_Other; })) {
        const auto isUsual = [at = range.start + usual.value_or(0)](const SaidColor &color) {
            return std::any_of(color.places.begin(), color.places.end(), [at](const TxBeanGCPRange &place) { return at >= place.start && at < place.end(); });
        };
        const auto gone = usual ? std::find_if(colors.begin(), colors.end(), isUsual) : mostUsed(colors);
        if (gone != colors.end())
            colors.erase(gone);
    }
    zav::KPropertyBagRef own(getDefaultTextPropTable());
    own.set(Chp::FontSize, 0);
    own.set(Chp::TextColor, 0);
    text->SetTextProp(range, own.get(), TxRemoveIds, 0, 0, nullptr);
    text->SetTextProp(range, look.get(), TxMerge, 0, 0, nullptr);
    for (const SaidColor &color : colors) {
        for (const TxBeanGCPRange &place : color.places)
            text->SetTextProp(place, color.said.get(), TxMerge, 0, 0, nullptr);
    }
}

/// Whole lines that look like others here, as when somebody moves one within its list.
static bool areLinesOfThisText(const KTextStreamBase *text, const TxBeanGCPRange &added)
{
    const TxData &data = text->data();
    const auto isMark = [&data](int pos) { return data.text.at(pos) == QChar(TxParagraphMark); };
    if (!isMark(added.end() - 1) || (added.start && !isMark(added.start - 1)))
        return false;
    const zav::KPropertyBagRef look = lookOf(formatAt(text, added));
    int start = 0;
    return std::any_of(data.spans.begin(), data.spans.end(), [&](const TxSpan &span) {
        const int at = std::exchange(start, start + span.length);
        return (at < added.start || at >= added.end()) && isEqualPropertyBag(look.get(), lookOf(span.chp).get());
    });
}

/// The list to which a paragraph at that level and place belongs; step: towards its neighbours.
static const TxListEntry *listBeside(const TxData &data, int para, int step, int level)
{
    for (int i = para; i >= 0 && i < int(data.paras.size()); i += step) {
        const zav::KPropertyBagRef &format = data.paras[i].pap;
        const int own = int(getPropBagValue(format.get(), Pap::Level)), list = format.has(Pap::ListId) ? int(format.value(Pap::ListId)) : -1;
        if (own <= level)
            return own == level && list >= 0 && list < int(data.lists.size()) ? &data.lists[list] : nullptr;
    }
    return nullptr;
}

/// Exercises that come from the next box count on with those around them, whatever number theirs began with.
static void joinLists(KTextStreamBase *text, const TxBeanGCPRange &added)
{
    const int first = text->data().paraAt(added.start), last = text->data().paraAt(added.end() - 1);
    for (int at = added.start; at < added.end();) {
        const TxData &data = text->data();
        int start = 0;
        const int i = data.paraAt(at, &start), level = int(getPropBagValue(data.paras[i].pap.get(), Pap::Level));
        at = start + data.paras[i].length;
        const TxListEntry *own = listBeside(data, i, 1, level), *beside = own ? listBeside(data, i - 1, -1, level) : nullptr;
        if (own && !beside && i == first)
            beside = listBeside(data, last + 1, 1, level);
        if (!beside || beside->start == own->start || beside->style != own->style || beside->picture != own->picture)
            continue;
        zav::KPropertyBagRef list(getDefaultParaPropTable());
        list.set(Pap::ListId, text->ensureListEntry(TxListEntry(*beside)));
        text->SetParaProp({ start, 0 }, list.get(), TxMerge, 0, 0);
    }
}

/// Lines without a list and an indent of their own get those of the line into which they come, as if they were typed there.
/// Numbers look like those of the list into which they come; on its level, they have the same room.
static void followLine(KTextStreamBase *text, const TxBeanGCPRange &added, const zav::KPropertyBagRef &line)
{
    constexpr uint32_t Arranged[] = { Pap::ListId, Pap::LeftIndent, Pap::FirstIndent };
    constexpr uint32_t LookOfNumbers[]
        = { Pap::BulletFont, Pap::OwnBulletFont, Pap::BulletColor, Pap::OwnBulletColor, Pap::BulletSize, Pap::OwnBulletSize };
    zav::KPropertyBagRef own(getDefaultParaPropTable());
    for (const uint32_t id : Arranged) {
        if (line.has(id))
            own.set(id, line.value(id));
    }
    const auto level = [](const zav::KPropertyBagRef &para) { return int(getPropBagValue(para.get(), Pap::Level)); };
    const auto isNumbered = [](const zav::KPropertyBagRef &para) { return para.value(Pap::ListType) == TxNumberList; };
    for (int at = added.start; at < added.end();) {
        const TxData &data = text->data();
        int start = 0;
        const int i = data.paraAt(at, &start);
        zav::KPropertyBagRef para = data.paras[i].pap;
        at = start + data.paras[i].length;
        const bool isBeside = level(para) == level(line);
        const auto take = [&](uint32_t id) {
            if (line.has(id))
                para.set(id, line.value(id));
            else
                para.remove(id);
        };
        if (isNumbered(para) && isNumbered(line)) {
            std::for_each(std::begin(LookOfNumbers), std::end(LookOfNumbers), take);
            if (isBeside)
                take(Pap::LeftIndent), take(Pap::FirstIndent);
            text->SetParaProp({ start, 0 }, para.get(), TxReplace, 0, 0);
        } else if (isBeside && std::none_of(std::begin(Arranged), std::end(Arranged), [&para](uint32_t id) { return para.has(id); })) {
            text->SetParaProp({ start, 0 }, own.get(), TxMerge, 0, 0);
        }
    }
}

/// The copied text itself, with what it leads to.
static HRESULT insertPiece(const QMimeData *data, const QByteArray &piece, KTextStreamBase *text, int position, int *count)
{
    tv_stdptr<IStream> source;
    HRESULT hr = piece.isEmpty() ? E_FAIL : createStreamOnBytes(piece, source.put());
    if (FAILED(hr))
        return hr;
    ISlideBase *page = getSlideBase(text->GetTextFrame());
    if (!page)
        return importText(source.get(), text, position, count);
    const WholeLinks links(page->getPresentation(), vynMimeData::sourceOfLinks(data, page->getPresentation()));
    hr = importText(source.get(), text, position, count);
    links.apply();
    return hr;
}

/// How long the sign of a point is that a line begins with as plain text, with its gap. A dash before a number may be a minus.
static int writtenPoint(const QString &text, int at, int end)
{
    static const QString points = QStringLiteral("\u2022\u00B7\u25E6\u25AA\u25A0\u2023\u2B9A\u27A2\u25CF\u25CB"), dashes = QStringLiteral("-\u2013\u2014");
    const auto isGap = [&](int place) { return place < end && (text[place].isSpace() && text[place] != QChar(TxParagraphMark)); };
    int next = at + 1;
    while (isGap(next))
        ++next;
    const bool isPoint = next > at + 1 && next < end && (points.contains(text[at]) || (dashes.contains(text[at]) && text[next].isLetter()));
    return isPoint ? next - at : 0;
}

/// What is indented with tabs elsewhere is so by levels in a list, which has points of its own. Answers how many signs went.
static int makePointsOfLines(KTextStreamBase *text, const TxBeanGCPRange &added)
{
    int gone = 0;
    const int first = text->LocateParaGCP(added.start);
    for (int i = text->LocateParaGCP(added.end()); i >= first && i >= 0; --i) {
        tv_stdptr<KTextParaBase> para;
        TxBeanGCPRange where;
        int list = TxNoList, level = 0;
        if (FAILED(text->GetCurTextPara(i, para.put(), &where)) || where.start < added.start || FAILED(para->GetListType(&list, nullptr)) || list == TxNoList)
            continue;
        int tabs = 0;
        while (where.start + tabs < added.end() - gone && text->data().text.at(where.start + tabs) == QLatin1Char('\t'))
            ++tabs;
        const TxBeanGCPRange front { where.start, tabs + writtenPoint(text->data().text, where.start + tabs, std::min(added.end() - gone, where.end())) };
        para->GetOutline(&level);
        if (!front.length || FAILED(para->SetOutline(qMin(level + tabs, TxMaxLevel))) || FAILED(text->SetTextPara(&where, 1, para.get(), TxMerge, 0, 0))
            || FAILED(text->DeleteText(&front, 1, 1, 0)))
            continue;
        gone += front.length;
    }
    return gone;
}

/// Lines that are marked with their ends, of which more follow.
static bool areWholeLines(const QString &text, const TxBeanGCPRange &range)
{
    const auto isMark = [&text](int pos) { return text.at(pos) == QChar(TxParagraphMark); };
    return range.length > 1 && range.end() < text.size() && isMark(range.end() - 1) && (!range.start || isMark(range.start - 1));
}

/// Spreadsheets end each row with a line break; a single cell is what stands before it. Around cells with several lines they write
/// quotes, which nobody sees there.
static QString plainText(const QMimeData *data)
{
    const QString text = shownTextIn(data);
    const bool isOfCells = isClipboardFromSpreadsheet(data) || htmlIn(data).contains(QLatin1String("google-sheets-html-origin"));
    if (isOfCells && (text.contains(QLatin1Char('"')) || hidesCells(data))) {
        QStringList rows;
        for (const QStringList &cells : cellTextsIn(data))
            rows.append(cells.join(QLatin1Char('\t')).replace(QLatin1Char('\n'), QChar(TxLineBreak)));
        return rows.join(QLatin1Char('\n'));
    }
    if (isOfCells)
        return text.left(text.size() - text.endsWith(QLatin1Char('\n')));
    const bool isOneLine = text.endsWith(QLatin1Char('\n')) && text.count(QLatin1Char('\n')) == 1;
    return isOneLine && htmlIn(data).contains(QLatin1String("<td"), Qt::CaseInsensitive) ? text.trimmed() : text;
}

/// Without any look, though what looks say remains: a million isn't 106, nor 50 µg 50 mg in another font.
static QString clearText(const QMimeData *data)
{
    if (const QString words = documentWordsIn(data); !words.isEmpty())
        return words;
    const QString plain = plainText(data), html = htmlIn(data);
    const std::vector<HtmlParagraph> words = wordsBeyondPlain(html, plain);
    if (words.empty() || (!hasRaised(words) && !KImportHtml(html, {}, KImportHtml::OnlyText).isClearerThanPlain()))
        return plain;
    QStringList lines;
    for (const HtmlParagraph &paragraph : words) {
        lines.append(QString(paragraph.level, QLatin1Char('\t')));
        for (const HtmlRun &run : paragraph.runs)
            lines.last() += positionedSigns(run.text, std::max(0, run.font.position));
    }
    return lines.join(QLatin1Char('\n'));
}

/// What all of a heading looks like is its document's design. Titles have their own.
static void forgetHeadingLook(HtmlParagraph *heading)
{
    std::vector<HtmlRun> &runs = heading->runs;
    for (int HtmlFont::*const look : { &HtmlFont::bold, &HtmlFont::italic, &HtmlFont::underline, &HtmlFont::capitals }) {
        if (std::all_of(runs.begin(), runs.end(), [&](const HtmlRun &run) { return run.font.*look == runs.front().font.*look; })) {
            for (HtmlRun &run : runs)
                run.font.*look = HtmlFont().*look;
        }
    }
}

/// As documents that are opened become slides: what stands below a heading lies one level deeper, points and plain lines alike.
static void lieBelowHeadings(std::vector<HtmlParagraph> *paragraphs)
{
    int highest = 0, above = -1;
    for (const HtmlParagraph &paragraph : *paragraphs) {
        if (paragraph.heading)
            highest = highest ? std::min(highest, paragraph.heading) : paragraph.heading;
    }
    HeadingLevels levels(highest);
    for (HtmlParagraph &paragraph : *paragraphs) {
        const bool isPoint = paragraph.list != HtmlParagraph::NoList && paragraph.list != HtmlParagraph::Continued;
        if (paragraph.heading) {
            if (paragraph.list == HtmlParagraph::Written && paragraph.runs.size() > 1)
                paragraph.runs.erase(paragraph.runs.begin()); // its number
            above = levels.next(paragraph.heading);
            paragraph.level = above;
        } else if (above >= 0) {
            paragraph.level += above + !isPoint; // points lie deeper by themselves
        }
        if (above >= 0 && (paragraph.heading || !isPoint))
            paragraph.list = paragraph.level ? HtmlParagraph::Continued : HtmlParagraph::NoList;
        paragraph.level = std::min(paragraph.level, int(TxMaxLevel));
    }
}

HRESULT pasteText(const QMimeData *data, KTextStreamBase *text, const TxBeanGCPRange &marked, PasteMode mode, int *added, bool asOutline)
{
    if (!data || !text)
        return E_FAIL;
    const PasteLimit limit(data);
    const TxEmbeddedFonts::Use fonts(vynMimeData::fontsIn(data));
    const QByteArray piece = vynMimeData::ownData(data, vynMimeData::TextPiece);
    const bool asPlain = mode == PasteMode::PlainText;
    const int kind = text->GetTextHeader();
    const bool isTitle = kind == TextTypeTitle || kind == TextTypeCenterTitle, becomesSlides = asOutline && isTitle;
    const bool isFromDocument = hasRichText(data);
    const QString html = !asPlain && (mode == PasteMode::KeepsFormat || isFromDocument || !data->hasText()) ? htmlIn(data) : QString();
    if (piece.isEmpty() && html.isEmpty() && !data->hasText())
        return E_FAIL;
    if (text->isEditLocked())
        return E_ACCESSDENIED;
    // The next line doesn't join what takes their place.
    const bool keepsEnd = areWholeLines(text->data().text, marked), isAll = !keepsEnd && marked.length && txIsAll(text, marked);
    const TxBeanGCPRange old { marked.start, std::min(marked.length - keepsEnd, text->GetLength() - 1 - marked.start) };
    zav::KPropertyBagRef format = formatAt(text, old);
    for (const uint32_t id : { Chp::FieldId, Chp::FieldType, Chp::FieldFormat })
        format.remove(id); // words in place of an equation's prompt are none
    // Who replaces all of the equation that he writes, or its prompt, still writes an equation.
    const IKOMathMgr *equations = text->GetTextFrame() ? text->GetTextFrame()->mathMgr() : nullptr;
    TxBeanGCPRange edited;
    const bool isEquation = old.length && equations && equations->editedMath(&edited) && edited == old;
    const auto goesOnWithLink = [&](int behind) {
        const ZVALUE link = format.has(Chp::Actions) ? format.value(Chp::Actions) : 0;
        const auto has = [&](int at) { return at >= 0 && at < text->GetLength() && formatAt(text, { at, 1 }).value(Chp::Actions) == link; };
        return link && (has(old.start - 1) || has(behind));
    };
    const bool wasWithinLink = goesOnWithLink(old.end());
    const TxReplacement replacement(text, old);
    if (old.length) {
        const zav::KPropertyBagRef first = text->data().paras.at(text->data().paraAt(old.start)).pap;
        const QString gone = text->data().text.mid(old.start, old.length);
        const HRESULT hr = text->DeleteText(&old, 1, 1, 0);
        if (FAILED(hr))
            return hr;
        if (wasWithinLink && !goesOnWithLink(old.start)) // it ended with its words
            format.remove(Chp::Actions);
        // What takes the place of a list is one, whatever the empty line at its end looked like.
        if (text->data().text.at(old.start) == QChar(TxParagraphMark))
            text->SetParaProp({ old.start, 0 }, first.get(), TxReplace, 0, 0);
        txFollowLetters(text, { old.start, 0 }, gone);
    }
    const zav::KPropertyBagRef line = text->data().paras.at(text->data().paraAt(old.start)).pap;
    int count = 0;
    HRESULT hr = asPlain ? E_FAIL : insertPiece(data, piece, text, old.start, &count);
    // Another program may mean other bytes by the same name.
    if (FAILED(hr) && (hr != E_FAIL || (html.isEmpty() && !data->hasText())))
        return hr;
    if (SUCCEEDED(hr)) {
        if (mode == PasteMode::Usual && count && !areLinesOfThisText(text, { old.start, count })) {
            takeLook(text, { old.start, count }, lookOf(format), vynMimeData::usualColor(data));
            followLine(text, { old.start, count }, line);
        }
        if (mode == PasteMode::Usual && count)
            joinLists(text, { old.start, count });
        if (!text->data().text.midRef(old.start, count).contains(QChar(TxParagraphMark))) // whole lines bring their direction
            txFollowLetters(text, { old.start, count });
    } else {
        // What takes the place of a part of an equation finds its format beside it.
        const bool takesFormat = isEquation || (old.length && !format.has(Chp::Math));
        const HtmlLook look = html.isEmpty() || (isFromDocument && mode == PasteMode::Usual) ? HtmlLook::Emphasised : HtmlLook::Own;
        std::vector<HtmlParagraph> words;
        if (!html.isEmpty()) {
            const KImportHtml page = wholePageIn(data, KImportHtml::OnlyText);
            words = page.pieces().empty() ? words : page.pieces().front().paragraphs;
        } else if (!asPlain && !isEquation) {
            words = wordsBeyondPlain(htmlIn(data), plainText(data), becomesSlides);
        }
        if (becomesSlides)
            lieBelowHeadings(&words);
        for (HtmlParagraph &paragraph : words) {
            if (isTitle && paragraph.heading && look == HtmlLook::Emphasised)
                forgetHeadingLook(&paragraph);
        }
        count = !words.empty() ? insertSeen(text, old.start, words, look)
            : !html.isEmpty()  ? -1
                               : insertPlainText(text, old.start, asPlain ? clearText(data) : plainText(data), takesFormat ? format.get() : nullptr);
        if (html.isEmpty() && words.empty() && count > 0)
            count -= makePointsOfLines(text, { old.start, count });
    }
    const TxBeanGCPRange last { old.start + count - 1, 1 };
    if ((isAll || keepsEnd) && count > 0 && text->data().text.at(last.start) == QChar(TxParagraphMark) && SUCCEEDED(text->DeleteText(&last, 1, 1, 0)))
        --count;
    if (count > 0 && !old.start)
        txTurnColumns(text);
    if (count > 0) {
        // A stranger's form may show the first level of a list alone: people would hand on what they don't see.
        if (isFromStrangers(text->GetTextFrame()))
            showPasted(text, { old.start, count });
        text->keepTypedTrue({ old.start, count });
        keepMarkedSeen(text, { old.start, count });
    }
    if (auto *box = dynamic_cast<IKVynTextBox *>(text); box && count > 0)
        box->applyScriptLanguages();
    if (added)
        *added = std::max(count, 0);
    return count < 0 ? E_FAIL : S_OK;
}

// Drags carry what the clipboard would.
void registerTextClipboard()
{
    VynTextFrameControl::Parts &parts = VynTextFrameControl::parts();
    parts.copyTexts = vynMimeData::copyOfTexts;
    parts.pasteText = [](const QMimeData *data, KTextStreamBase *text, int position, bool keepsLook, bool asOutline) {
        int added = 0;
        const PasteMode mode = keepsLook ? PasteMode::KeepsFormat : PasteMode::Usual;
        return SUCCEEDED(pasteText(data, text, { position, 0 }, mode, &added, asOutline)) ? added : -1;
    };
}
