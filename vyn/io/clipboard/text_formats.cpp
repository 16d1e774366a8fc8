/*
 * Carries text between streams and the clipboard. On the way out, htmlParagraphsOf walks the
 * paragraphs of a range and the runs of one font in them, while Lists keeps the list tags open
 * from one paragraph to the next. On the way in, richTextIn and htmlIn find what the data offers,
 * KImportHtml takes the markup apart, and insertPlainText or insertSeen puts the words into the
 * stream. Colours are checked against their ground in both directions, and one that would vanish
 * there is left out. Empty results stand for data that has nothing of the kind, so callers can try
 * the next format.
 */
#include "vyn/io/clipboard/text_formats.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/contrast.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/fill.h"
#include "core/drawing/theme_agent.h"
#include "core/runtime/encoding.h"
#include "core/text/fonts.h"
#include "core/text/numbering.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_layout.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "core/layer/clipboard.h"
#include "vyn/io/clipboard/browser_data.h"
#include "vyn/io/clipboard/paste_formats.h"
#include "vyn/io/clipboard/paste_limit.h"
#include "vyn/io/clipboard/table_formats.h"
#include "vyn/io/html/rich_text.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/design/seen_words.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/find_text.h"
#include "vyn/model/text/marked_text.h"
#include "vyn/model/text/text_fields.h"

#include <QDir>
#include <QHash>
#include <QMimeData>
#include <QRegularExpression>
#include <QUrl>

#include <algorithm>
#include <iterator>

using zbase::tv_stdptr;

namespace {

/// Invalid without one.
QColor highlightOf(KTextFontBase *font)
{
    // Needs the theme to turn the fill's colour into RGB, so a font without one counts as not
    // highlighted, as does a fill that isn't solid.
    const drawing::Fill highlight = drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::Highlight, nullptr));
    return highlight.type() == drawing::FillSolid && font->theme() ? font->theme()->colorInterpreter().toRgb(highlight.color()) : QColor();
}

/// As it's seen; nothing where a white page would swallow it, as that of letters from dark slides.
QColor letterColor(KTextFontBase *font, HtmlGround ground)
{
    drawing::Fill fill = font->GetTextFill();
    QColor own;
    // Links have three cases: without an answer from GetHlinkClr they take the theme's hyperlink
    // colour, with a valid one they take that, and with an invalid one they keep the fill of their
    // letters.
    if (font->HasTextAction() && (!font->GetHlinkClr(&own) || own.isValid()))
        fill = drawing::Fill(own.isValid() ? drawing::Color::fromQColor(own) : drawing::Color(drawing::Color::Hyperlink));
    if (fill.type() != drawing::FillSolid || !font->theme())
        return {};
    const QColor color = font->theme()->colorInterpreter().toRgb(fill.color());
    constexpr double Least = 2;
    // A highlight is written along with the letters and is then their ground, so white on a blue
    // highlight keeps its colour even on a page. Without one, an invalid answer makes styleOf and
    // withPlainMarkup name no colour, and the reader's own applies.
    const bool isOnPage = ground == HtmlGround::Page && !highlightOf(font).isValid();
    return isOnPage && drawing::contrast(color, Qt::white) < Least ? QColor() : color;
}

/// Presentations bring any name, and mails load whatever the rest of it would say.
QString nameInStyle(QString font)
{
    // The name stands between apostrophes, inside an attribute between double quotes. Taking out
    // apostrophes, backslashes and control characters keeps it from ending the inner pair, and
    // escaping the rest keeps it from ending the outer one.
    static const QRegularExpression ending(QStringLiteral("[\\x{0}-\\x{1F}'\\\\]"));
    return font.remove(ending).toHtmlEscaped();
}

QString styleOf(KTextFontBase *font, HtmlGround ground)
{
    // The numbers start at 0, so what a getter leaves alone counts as off and adds nothing to the
    // style.
    zbase::tv_bstr name;
    int size = 0, bold = 0, italic = 0, underline = 0, strike = 0, twice = 0, capitals = 0, small = 0;
    font->GetName(name.put(), IKTextFont::Latin);
    font->GetSize(&size);
    font->GetBold(&bold);
    font->GetItalic(&italic);
    font->GetUnderline(&underline);
    font->GetStrikeThrough(&strike);
    font->GetDoubleStrikeThrough(&twice);
    font->GetAllCaps(&capitals);
    font->GetSmallCaps(&small);
    QString style;
    if (!toQString(name.get()).isEmpty())
        style += QStringLiteral("font-family:'%1';").arg(nameInStyle(toQString(name.get())));
    // Sizes come in twips, twenty to a point: 360 become 18pt. The division is one of doubles, so
    // 210 become 10.5pt.
    if (size > 0)
        style += QStringLiteral("font-size:%1pt;").arg(double(size) / TwipsPerPoint);
    if (const QColor color = letterColor(font, ground); color.isValid())
        style += QStringLiteral("color:%1;").arg(color.name());
    if (const QColor color = highlightOf(font); color.isValid())
        style += QStringLiteral("background-color:%1;").arg(color.name());
    if (bold)
        style += QLatin1String("font-weight:bold;");
    if (italic)
        style += QLatin1String("font-style:italic;");
    if (capitals || small)
        style += QLatin1String(capitals ? "text-transform:uppercase;" : "font-variant:small-caps;");
    // Both lines go into one declaration, as a second text-decoration would replace the first.
    // Single and double strikes look the same there.
    if (underline || strike || twice)
        style += QStringLiteral("text-decoration:%1%2;").arg(underline ? "underline " : "", strike || twice ? "line-through" : "");
    return style;
}

/// Spreadsheets read nothing from a style.
QString withPlainMarkup(const QString &span, KTextFontBase *font, HtmlGround ground)
{
    int bold = 0, italic = 0;
    font->GetBold(&bold);
    font->GetItalic(&italic);
    // Wraps from the inside out: italic, bold, then colour. The colour comes from letterColor as
    // in styleOf, so the tag and the style can't contradict each other.
    QString marked = italic ? QStringLiteral("<i>%1</i>").arg(span) : span;
    if (bold)
        marked = QStringLiteral("<b>%1</b>").arg(marked);
    const QColor color = letterColor(font, ground);
    return color.isValid() ? QStringLiteral("<font color=\"%1\">%2</font>").arg(color.name(), marked) : marked;
}

/// Markup knows no blank at the start of a line or behind another one. mayVanish: the next would be one, from run to run.
QString escaped(const QString &text, bool *mayVanish)
{
    // Of three blanks between words the first stays a usual one and the other two become no-break
    // spaces, since the flag follows the blank that was read and not what was written for it. The
    // caller sets the flag at the start of a paragraph and hands the same one to each run, so a
    // blank that ends one run is still known when the next begins.
    QString result;
    for (const QChar c : text.toHtmlEscaped()) {
        const bool isBlank = c == QLatin1Char(' ');
        if (isBlank && *mayVanish)
            result += QLatin1String("&nbsp;"); // spreadsheets leave out a usual one behind it
        else if (c == QChar(TxLineBreak))
            result += QLatin1String("<br>");
        else if (c == QChar(TxTab))
            result += QLatin1String("<span style=\"white-space:pre\">&#9;</span>"); // browsers keep this one, others read its number
        else
            result += c;
        *mayVanish = isBlank || c == QChar(TxLineBreak) || c == QChar(TxTab);
    }
    return result;
}

/// Opens and closes nested lists as paragraphs of different levels follow each other.
class Lists {
public:
    // Keeps a reference, so the string has to outlive the object. The caller writes its paragraphs
    // into the same string between the calls of goTo, and their order there makes the nesting.
    explicit Lists(QString *out)
        : m_out(*out)
    {
    }
    /// depth 0: no list. sign: what its numbers look like. first: where they begin.
    void goTo(int depth, bool numbered, const QString &sign = {}, int first = 1)
    {
        // Closes what is too deep, and also the innermost list when it has the right depth but the
        // other kind. From depth 3 to 1 of the same kind two lists end; from points to numbers at
        // depth 1 one ends and the loop below opens another. The check for a depth other than 0
        // comes before last(), which needs an open list.
        while (m_open.size() > depth || (depth && m_open.size() == depth && m_open.last() != numbered))
            m_out += QLatin1String(m_open.takeLast() ? "</ol>" : "</ul>");
        while (m_open.size() < depth) {
            // A sign of "a." gives the type a, while "1." or no sign at all gives none, and the
            // list then counts in the usual digits.
            const QString kind = QStringLiteral("aAiI").contains(sign.left(1)) ? sign.left(1) : QString(); // others read it, too
            m_out += QLatin1String(numbered ? "<ol" : "<ul");
            m_open.append(numbered);
            if (!kind.isEmpty())
                m_out += QStringLiteral(" type=\"%1\"").arg(kind);
            // Only the list that takes the paragraph gets the number, not those opened on the way
            // to a deeper level. Once it's open, further paragraphs of that depth and kind change
            // nothing here, and the reader counts on by itself.
            if (numbered && first > 1 && m_open.size() == depth)
                m_out += QStringLiteral(" start=\"%1\"").arg(first);
            m_out += QLatin1Char('>');
        }
    }

private:
    QString &m_out;
    // One entry for each open list, the outermost first, true for numbers. Its size is the present
    // depth, so it has to change together with the tags that are written.
    QVector<bool> m_open;
};

const char *alignmentOf(KTextParaBase *para)
{
    // Whatever isn't centred, right or justified counts as left, also when the paragraph gives no
    // answer and the 0 stays.
    int alignment = 0;
    para->GetAlignment(&alignment);
    return alignment == TxAlignCenter ? "center"
        : alignment == TxAlignRight   ? "right"
        : alignment == TxAlignJustify ? "justify" : "left";
}

}

QString htmlPage(const QString &body)
{
    // The body goes in as it is and must be escaped already. Whoever turns the page into bytes has
    // to use UTF-8, as the head promises it.
    return QStringLiteral("<html><head><meta charset=\"utf-8\"></head><body>%1</body></html>").arg(body);
}

QString htmlParagraphsOf(KTextStreamBase *text, const TxBeanGCPRange &range, HtmlGround ground)
{
    QString out;
    Lists lists(&out);
    // The iterator below moves only forward, once through the list for the whole range. That needs
    // the unseen ranges in ascending order, as the position ascends too.
    const std::vector<TxBeanGCPRange> allUnseen = unseenIn(text, range);
    auto unseen = allUnseen.begin();
    for (int at = range.start; at < range.end();) {
        tv_stdptr<KTextParaBase> para;
        TxBeanGCPRange where;
        // What was written until then is still returned, with its lists closed at the end.
        if (FAILED(text->GetCurTextPara(text->LocateParaGCP(at), para.put(), &where)))
            break;
        int list = TxNoList, level = 0;
        para->GetListType(&list, nullptr);
        para->GetOutline(&level);
        if (list == TxNumberList) {
            // Asks at the start of the paragraph, as the range may begin in the middle of it. A
            // range that starts with the third point opens its list at 3. Levels count from 0 and
            // depths from 1, since depth 0 means no list.
            const ParagraphNumber number = paragraphNumberAt(text, where.start);
            lists.goTo(level + 1, true, numberText(number.style, 1), number.shown);
        } else {
            lists.goTo(list == TxNoList ? 0 : level + 1, false);
        }
        const char *const element = list == TxNoList ? "p" : "li";
        const char *const direction = txRunsToLeft(para.get()) ? " dir=\"rtl\"" : "";
        const char *const alignment = alignmentOf(para.get());
        out += QStringLiteral("<%1%2 align=\"%3\" style=\"margin:0;text-align:%3\">").arg(element, direction, alignment);
        // Leaves out the mark that ends the paragraph. With a start of 10, five letters and the
        // mark, where.end() is 16 and the words end at 15, or at 13 if the range stops there.
        const int end = std::min(where.end() - 1, range.end());
        if (at == end && list == TxNoList)
            out += QLatin1String("<br>"); // else nobody sees the empty line
        bool mayVanish = true;
        while (at < end) {
            tv_stdptr<KTextFontBase> font;
            TxBeanGCPRange run;
            // A run that doesn't reach beyond the position would hold the loop in place forever.
            // Its paragraph ends here instead, and its element is still closed.
            if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || run.end() <= at)
                break;
            const int to = std::min(std::max(run.end(), text->integralRange({ at, 1 }).end()), end); // half a fraction says nothing
            while (unseen != allUnseen.end() && unseen->end() <= at)
                ++unseen;
            // Judged by where the run begins. Unseen words leave what blanksOf makes of them
            // instead of their letters, and when that's empty the run writes no span.
            const bool isSeen = unseen == allUnseen.end() || at < unseen->start;
            const QString words = isSeen ? shownText(text, { at, to - at }, SymbolLetters::AsStored) : blanksOf(text, { at, to - at });
            if (words.isEmpty()) {
                at = to;
                continue;
            }
            const QString link = linkOf(font.get());
            QString span
                = QStringLiteral("<span style=\"%1\">%2</span>").arg(styleOf(font.get(), ground), escaped(words, &mayVanish));
            span = withPlainMarkup(span, font.get(), ground);
            // Not every program reads this from a style, and a footnote's number would become part of the one before it.
            if (const int position = int(font->GetPropA(Chp::Position, nullptr)))
                span = QStringLiteral("<%1>%2</%1>").arg(QLatin1String(position > 0 ? "sup" : "sub"), span);
            // One call of arg fills both places in a single pass. With two calls, a link that
            // holds "%2F" would get the words put into its address.
            out += link.isEmpty() ? span : QStringLiteral("<a href=\"%1\">%2</a>").arg(link.toHtmlEscaped(), span);
            at = to;
        }
        out += QStringLiteral("</%1>").arg(element);
        // The words stop before the paragraph's mark, so this steps over it to the next paragraph.
        // The greater of the two keeps the position from ever going back.
        at = std::max(where.end(), at);
    }
    lists.goTo(0, false);
    return out;
}

/// Text out of PDFs has codes of symbol fonts without their names: mostly "µ" and "≤" of Symbol, and the points, ticks and crosses
/// of Wingdings. Icons that come without words are meant for the font that is there.
static QString withKnownSigns(const QString &plain)
{
    static const QString points = QStringLiteral("\uF0A7\uF0A8\uF0D8\uF0E0\uF0E8"), marks = QStringLiteral("\uF0FB\uF0FC\uF0FD\uF0FE");
    // Marks share their codes with the ends of tall brackets, whose other pieces come along.
    static const QRegularExpression bracket(QStringLiteral("[\uF0E6\uF0E7\uF0E9-\uF0EF\uF0F6-\uF0FA]"));
    // Decided once for the whole text: a single piece of a tall bracket makes the marks in it
    // count as codes of Symbol, while the points are still taken from Wingdings.
    const bool hasMarks = !plain.contains(bracket);
    // Without a letter or digit there are no words to which the signs could belong, so such a text
    // stays as it came.
    if (std::none_of(plain.begin(), plain.end(), [](QChar c) { return c.isLetterOrNumber(); }))
        return plain;
    QString known;
    for (const QChar c : plain) {
        // Other characters pass unchanged, even from the same private area, as only these codes
        // are looked up in a font.
        const bool isCode = c >= QChar(0xF020) && c <= QChar(0xF0FF);
        const bool isPoint = points.contains(c) || (hasMarks && marks.contains(c));
        known += isCode ? TxFonts::withoutSymbolFont(isPoint ? QStringLiteral("Wingdings") : QStringLiteral("Symbol"), c) : QString(c);
    }
    return known;
}

int insertPlainText(KTextStreamBase *text, int position, const QString &plain, zav::KPropertyBag *format)
{
    QString own = withKnownSigns(plain);
    own.remove(QChar(0));
    // Pairs go first: the other way round "a\r\nb" would become "a\r\rb", with an empty paragraph
    // between. The limit comes after both, so it's measured on the very text that goes in.
    own.replace(QLatin1String("\r\n"), QLatin1String("\r")).replace(QLatin1Char('\n'), QLatin1Char('\r'));
    own.truncate(PasteLimit::granted(own));
    const int before = text->GetLength();
    if (own.isEmpty() || FAILED(text->InsertTextEx(position, 0, wstr(own), own.size(), format, 0)))
        return -1;
    // Taken from the stream and not from own.size(), as the answer has to be what really came in.
    // The letters are then followed in just this range, and the text around it is left alone.
    const int added = text->GetLength() - before;
    txFollowLetters(text, { position, added });
    return added;
}

bool isInsideWord(QChar before, QChar after)
{
    // Digits, blanks and apostrophes are no parts of a word here, so a change of colour between
    // "a" and "1" is none inside a word. Dashes and soft hyphens are, as syllables are often
    // written with them.
    const auto isPart = [](QChar c) { return c.isLetter() || c.isMark() || c.category() == QChar::Punctuation_Dash || c == QChar(QChar::SoftHyphen); };
    return isPart(before) && isPart(after);
}

/// What most letters of a line have is no emphasis, unless it parts syllables.
static void keepEmphasis(HtmlParagraph *paragraph)
{
    // Counts characters by colour, blanks too, and takes those without a colour for black. So 40
    // black ones and 6 red ones make black the usual colour, and only the red stays as emphasis.
    QHash<QString, int> letters;
    const auto nameOf = [](const QColor &color) { return color.isValid() ? color.name() : QStringLiteral("#000000"); };
    for (const HtmlRun &run : paragraph->runs)
        letters[nameOf(run.font.color)] += run.text.size();
    QString usual;
    // Starts from an empty name, which counts 0, so the first colour with any characters replaces
    // it. A later one has to have more, not as many.
    for (auto color = letters.begin(); color != letters.end(); ++color)
        usual = color.value() > letters.value(usual) ? color.key() : usual;
    const HtmlRun *before = nullptr;
    for (const HtmlRun &run : paragraph->runs) {
        const QString color = nameOf(run.font.color), last = before ? nameOf(before->font.color) : color;
        // One change between the usual colour and another inside a word is enough to keep all
        // colours of the paragraph, as this returns before any is taken away. A black "Was" and a
        // red "ser" in one word are such a case. Where the usual colour is a grey, it doesn't
        // count.
        if (color != last && (color == usual || last == usual) && !isGrey(usual) && !before->text.isEmpty() && !run.text.isEmpty()
            && isInsideWord(before->text.back(), run.text.front()))
            return;
        before = &run;
    }
    for (HtmlRun &run : paragraph->runs) {
        // A highlighted run keeps even the usual colour, since its letters are read on that ground
        // and not on the one where they arrive.
        if (!run.font.highlight.isValid() && nameOf(run.font.color) == usual)
            run.font.color = QColor();
    }
}

int insertSeen(KTextStreamBase *text, int position, std::vector<HtmlParagraph> paragraphs, HtmlLook look)
{
    // Text that isn't on a slide has no ground to check, so its colours stay as the markup names
    // them.
    ISlideBase *slide = getSlideBase(text->GetTextFrame());
    const drawing::AbstractShape *shape = slide ? text->GetTextFrame()->hostShape() : nullptr;
    for (HtmlParagraph &paragraph : paragraphs) {
        if (look == HtmlLook::Emphasised)
            keepEmphasis(&paragraph);
        // Many pages are dark, with light words.
        for (HtmlRun &run : paragraph.runs) {
            // Comes after keepEmphasis, so the usual colour is chosen from all that the page had
            // and not from what was left on this slide.
            if (slide && run.font.color.isValid() && !run.font.highlight.isValid() && !isSeenOn(slide, run.font.color, shape))
                run.font.color = QColor();
        }
    }
    return insertText(text, position, paragraphs, look);
}

std::vector<HtmlParagraph> wordsBeyondPlain(const QString &html, const QString &plain, bool asOutline)
{
    const KImportHtml page(html, {}, KImportHtml::OnlyText);
    if (page.pieces().empty())
        return {};
    // Only the first piece gives words. Should the page have more, the comparison of letters below
    // notices what is lacking.
    std::vector<HtmlParagraph> words = page.pieces().front().paragraphs;
    QString all;
    bool saysMore = page.isClearerThanPlain();
    const auto isStruck = [](const HtmlRun &run) { return run.font.strike != 0; };
    const auto hasStruck = [&](const HtmlParagraph &paragraph) { return std::any_of(paragraph.runs.begin(), paragraph.runs.end(), isStruck); };
    // An underline marks what was put in only where something was struck out, so it's kept if any
    // paragraph has a strike. Colours need one in their own paragraph. Links keep neither, as
    // theirs only say that they are links.
    const bool isAmended = std::any_of(words.begin(), words.end(), hasStruck);
    for (HtmlParagraph &paragraph : words) {
        const bool isLineAmended = hasStruck(paragraph);
        saysMore |= (paragraph.list != HtmlParagraph::NoList && paragraph.list != HtmlParagraph::Continued) || (asOutline && paragraph.heading);
        paragraph.alignment = 0;
        paragraph.left = paragraph.firstLine = 0;
        paragraph.tabStops.clear();
        QString line;
        for (HtmlRun &run : paragraph.runs) {
            saysMore |= run.font.position || run.font.strike;
            line += run.text;
            // Starts from an empty font, so whatever isn't copied over here is dropped: names,
            // sizes, bold and the like.
            HtmlFont font;
            font.position = run.font.position;
            font.strike = run.font.strike; // or what somebody took back would be said again
            if (isAmended && run.font.link.isEmpty())
                font.underline = run.font.underline;
            if (isLineAmended && run.font.link.isEmpty()) {
                font.color = run.font.color;
                font.highlight = run.font.highlight;
            }
            run.font = font;
        }
        paragraph.toLeft = paragraph.toLeft && txHasLettersToLeft(line); // all others go by their letters
        all += line;
    }
    // Letters that the markup hides in pictures and the like stand in the plain text.
    const auto letters = [](const QString &text) {
        QString found;
        std::copy_if(text.begin(), text.end(), std::back_inserter(found), [](QChar c) { return c.isLetter(); });
        return found.toCaseFolded();
    };
    // Compares letters alone, without case: "1. Milk" and "Milk" are both "milk", as numbers,
    // points and blanks may well differ. If letters are missing the answer is empty and the caller
    // keeps the plain text, unless the page counts as clearer.
    const bool isWhole = letters(all) == letters(plain) || page.isClearerThanPlain();
    return saysMore && isWhole ? words : std::vector<HtmlParagraph>();
}

QString positionedTextOf(KTextStreamBase *text, const TxBeanGCPRange &range)
{
    QString words;
    // Goes piece by piece, since a position holds for its own piece alone. wordsForOthers gets the
    // joined words at the end.
    for (const MarkedRange &piece : markedRangesOf(text, range))
        words += positionedSigns(seenWords(text, piece.range), piece.marks.position);
    return wordsForOthers(words);
}

bool hasRaised(const std::vector<HtmlParagraph> &paragraphs)
{
    return std::any_of(paragraphs.begin(), paragraphs.end(), [](const HtmlParagraph &paragraph) {
        // Lowered runs have a negative position and don't count.
        return std::any_of(paragraph.runs.begin(), paragraph.runs.end(), [](const HtmlRun &run) { return run.font.position > 0; });
    });
}

bool holdsList(const QString &html)
{
    const KImportHtml page(html);
    const auto isPoint = [](const HtmlParagraph &one) { return one.list != HtmlParagraph::NoList; };
    // One paragraph that belongs to a list is enough, but a second piece beside the text makes the
    // answer no.
    return page.pieces().size() == 1 && std::any_of(page.pieces().front().paragraphs.begin(), page.pieces().front().paragraphs.end(), isPoint);
}

bool isMimeDataHasOnlyOneHtmlImage(const QMimeData *data)
{
    const QString html = data->hasHtml() ? htmlIn(data) : QString(); // rich text becomes markup without pictures, and takes long to read
    // The search for the tag spares reading most markup at all. Unlike htmlIn, this needs data
    // that isn't null.
    if (!html.contains(QLatin1String("<img"), Qt::CaseInsensitive))
        return false;
    const KImportHtml page(html);
    return page.pieces().size() == 1 && page.pieces().front().kind == HtmlPiece::Picture;
}

static QByteArray richTextIn(const QMimeData *data)
{
    for (const QString &type : data ? data->formats() : QStringList()) {
        static const QStringList names { "text/rtf", "application/rtf", "text/richtext", "Rich Text Format" };
        if (names.contains(clipboardFormatName(type), Qt::CaseInsensitive)) {
            // A fitting name isn't enough: bytes that aren't rich text are passed over, and a
            // later format may still answer. Null data has no formats and ends up empty.
            if (const QByteArray bytes = data->data(type); isRichText(bytes))
                return bytes;
        }
    }
    return {};
}

static QStringList signsBeside(const QMimeData *data)
{
    // Reads from data without a check. Both callers get here only with data that exists,
    // documentWordsIn because richTextIn found something in it.
    return pointSignsIn(data->data(QStringLiteral("application/vnd.oasis.opendocument.text-flat-xml")));
}

QString documentWordsIn(const QMimeData *data)
{
    QString words;
    const QByteArray rich = richTextIn(data);
    const std::vector<RichParagraph> paragraphs = rich.isEmpty() ? std::vector<RichParagraph>() : readRichText(rich, signsBeside(data));
    // Also true without any paragraphs, so data that has no rich text leaves here as well.
    if (std::all_of(paragraphs.begin(), paragraphs.end(), [](const RichParagraph &paragraph) { return paragraph.isInTable; }))
        return {}; // of a spreadsheet
    for (const RichParagraph &paragraph : paragraphs) {
        if (!paragraph.sign.isEmpty())
            words += QString(paragraph.listLevel, QLatin1Char('\t')) + paragraph.sign + QLatin1Char(' ');
        // A line break inside a paragraph gets its own sign, as "\n" ends paragraphs here. The
        // cells A and B of one row become "A\tB\n", and a point of level 2 starts with two tabs
        // before its sign.
        for (const RichRun &run : paragraph.runs)
            words += positionedSigns(run.text, run.style.contains(QLatin1String("vertical-align:super"))).replace(QLatin1Char('\n'), QChar(TxLineBreak));
        words += QLatin1Char(paragraph.endsCell && !paragraph.endsRow ? '\t' : '\n');
    }
    // Cuts off the end of the last paragraph: the condition serves as the count, 1 or 0.
    return words.chopped(!words.isEmpty());
}

bool hasRichText(const QMimeData *data)
{
    return !richTextIn(data).isEmpty();
}

QString htmlIn(const QMimeData *data)
{
    // Takes the bytes themselves where there are some, so that textOfWebPage decides how to read
    // them. Markup that the data offers without such bytes comes from html(), and rich text is
    // turned into markup only when there's no markup at all.
    const QByteArray bytes = data ? data->data(QStringLiteral("text/html")) : QByteArray();
    if (bytes.isEmpty() && data && !data->hasHtml())
        return richTextAsMarkup(richTextIn(data), signsBeside(data));
    if (bytes.isEmpty())
        return data ? data->html() : QString();
    return textOfWebPage(bytes);
}

/// Office programs put the pictures into the temporary folder, where markup could name those of other programs. The rich text holds them, too.
static QString withPictures(QString markup, const QByteArray &rich)
{
    // Catches the address with its quotes, in double ones, single ones or none, so the replacement
    // brings its own.
    static const QRegularExpression local(QStringLiteral("<img\\b[^>]*?\\ssrc\\s*=\\s*(\"file:[^\"]*\"|'file:[^']*'|file:[^\\s>]+)"), QRegularExpression::CaseInsensitiveOption);
    std::vector<QRegularExpressionMatch> places;
    for (auto each = local.globalMatch(markup); each.hasNext();)
        places.push_back(each.next());
    const std::vector<QByteArray> pictures = places.empty() ? std::vector<QByteArray>() : picturesInRichText(rich);
    // Pictures and places are paired by their order alone. With one too few, all behind it would
    // show the wrong picture, so the markup then stays as it is.
    if (pictures.size() != places.size())
        return markup;
    // Goes from the last to the first, since a replacement changes the length: with places at 100
    // and 900, filling the one at 900 leaves the other where it was found.
    for (size_t i = places.size(); i-- > 0;)
        markup.replace(places[i].capturedStart(1), places[i].capturedLength(1), QLatin1String("\"data:;base64,") + QString::fromLatin1(pictures[i].toBase64()) + QLatin1Char('"'));
    return markup;
}

KImportHtml wholePageIn(const QMimeData *data, KImportHtml::Wanted wanted)
{
    const QByteArray rich = richTextIn(data);
    // A page that guessed a file there would learn from what becomes of it whether that exists.
    const QUrl place = !rich.isEmpty() && isOfDocument(data) ? QUrl::fromLocalFile(QDir::tempPath() + QLatin1String("/page")) : QUrl();
    KImportHtml page(rich.isEmpty() ? htmlIn(data) : withPictures(htmlIn(data), rich), place, wanted);
    // Without markup of its own the page was already made from the rich text, and there's nothing
    // to add. A spreadsheet that hides cells is left out too, as its rich text could bring back
    // what the markup keeps away.
    if (data && data->hasHtml() && !rich.isEmpty() && !(isClipboardFromSpreadsheet(data) && hidesCells(data)))
        page.completeFrom(KImportHtml(richTextAsMarkup(rich), {}, wanted));
    return page;
}
