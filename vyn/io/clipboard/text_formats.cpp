#include "vyn/io/clipboard/text_formats.h"

#include "core/base/strings.h"
#include "core/drawing/fill.h"
#include "core/drawing/theme_agent.h"
#include "core/maths/math_linear.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QMimeData>
#include <QRegularExpression>
#include <QTextBlock>
#include <QTextCodec>
#include <QTextDocument>
#include <QTextList>
#include <QUrl>

using zbase::tv_stdptr;

namespace {

constexpr int TwipsPerPoint = 20;

/// What the characters show: fields are one character in the text.
QString shownText(const KTextStreamBase *text, int start, int end)
{
    const TxData &data = text->data();
    QString shown = data.text.mid(start, end - start);
    if (shown.contains(QChar(omath::StartMark))) {
        // Equations as people type them.
        const omath::List tree = omath::parse(data.text, start, end, [&](int place) { return omath::structureOf(data.spans[data.spanAt(place)].chp); });
        return omath::convertToRomanPlain(omath::linearText(data.text, tree));
    }
    for (int i = data.fields.size() - 1; i >= 0; --i) {
        const int place = data.fields[i].pos;
        zbase::tv_bstr value;
        if (place >= start && place < end && SUCCEEDED(data.fields[i].filter->getText(value.put())))
            shown.replace(place - start, 1, toQString(value.get()));
    }
    return shown;
}

QString linkOf(KTextFontBase *font)
{
    const auto actions = zbase::queryInterface<IKActionSettingsImpl>(reinterpret_cast<IUnknown *>(font->GetHyperlink()));
    tv_stdptr<IKActionSettingImpl> click;
    tv_stdptr<IKHyperlink> link;
    if (!actions || FAILED(actions->GetItem(IKActionSettingsImpl::MouseClick, click.put())) || !click
        || FAILED(click->GetHyperlink(link.put())) || !link)
        return {};
    return toQString(link->GetAddress());
}

QString styleOf(KTextFontBase *font)
{
    zbase::tv_bstr name;
    int size = 0, bold = 0, italic = 0, underline = 0, strike = 0;
    font->GetName(name.put(), IKTextFont::Latin);
    font->GetSize(&size);
    font->GetBold(&bold);
    font->GetItalic(&italic);
    font->GetUnderline(&underline);
    font->GetStrikeThrough(&strike);
    QString style;
    if (!toQString(name.get()).isEmpty())
        style += QStringLiteral("font-family:'%1';").arg(toQString(name.get()).remove('\''));
    if (size > 0)
        style += QStringLiteral("font-size:%1pt;").arg(double(size) / TwipsPerPoint);
    const drawing::Fill fill = font->GetTextFill();
    if (fill.type() == drawing::FillSolid && font->theme())
        style += QStringLiteral("color:%1;").arg(font->theme()->colorInterpreter().toRgb(fill.color()).name());
    if (bold)
        style += QLatin1String("font-weight:bold;");
    if (italic)
        style += QLatin1String("font-style:italic;");
    if (underline || strike)
        style += QStringLiteral("text-decoration:%1%2;").arg(underline ? "underline " : "", strike ? "line-through" : "");
    const int position = int(font->GetPropA(Chp::Position, nullptr));
    if (position)
        style += QLatin1String(position > 0 ? "vertical-align:super;" : "vertical-align:sub;");
    return style;
}

QString escaped(const QString &text)
{
    QString result = text.toHtmlEscaped();
    result.replace(QChar(TxLineBreak), QLatin1String("<br>")).replace(QLatin1String("  "), QLatin1String("&nbsp; "));
    return result;
}

/// Opens and closes nested lists as paragraphs of different levels follow each other.
class Lists {
public:
    explicit Lists(QString *out)
        : m_out(*out)
    {
    }
    /// depth 0: no list.
    void goTo(int depth, bool numbered)
    {
        while (m_open.size() > depth || (depth && m_open.size() == depth && m_open.last() != numbered))
            m_out += QLatin1String(m_open.takeLast() ? "</ol>" : "</ul>");
        while (m_open.size() < depth) {
            m_out += QLatin1String(numbered ? "<ol>" : "<ul>");
            m_open.append(numbered);
        }
    }

private:
    QString &m_out;
    QVector<bool> m_open;
};

const char *alignmentOf(KTextParaBase *para)
{
    int alignment = 0;
    para->GetAlignment(&alignment);
    return alignment == TxAlignCenter ? "center"
        : alignment == TxAlignRight   ? "right"
        : alignment == TxAlignJustify ? "justify"
                                      : "left";
}

}

QString plainTextOf(KTextStreamBase *text, const TxBeanGCPRange &range)
{
    return shownText(text, range.start, range.end())
        .replace(QChar(TxParagraphMark), QLatin1Char('\n'))
        .replace(QChar(TxLineBreak), QLatin1Char('\n'));
}

QString htmlOf(KTextStreamBase *text, const TxBeanGCPRange &range)
{
    return htmlPage(htmlParagraphsOf(text, range));
}

QString htmlPage(const QString &body)
{
    return QStringLiteral("<html><head><meta charset=\"utf-8\"></head><body>%1</body></html>").arg(body);
}

QString htmlParagraphsOf(KTextStreamBase *text, const TxBeanGCPRange &range)
{
    QString out;
    Lists lists(&out);
    for (int at = range.start; at < range.end();) {
        tv_stdptr<KTextParaBase> para;
        TxBeanGCPRange where;
        if (FAILED(text->GetCurTextPara(text->LocateParaGCP(at), para.put(), &where)))
            break;
        int list = TxNoList, level = 0;
        para->GetListType(&list, nullptr);
        para->GetOutline(&level);
        lists.goTo(list == TxNoList ? 0 : level + 1, list == TxNumberList);
        const char *const element = list == TxNoList ? "p" : "li";
        out += QStringLiteral("<%1 style=\"margin:0;text-align:%2\">").arg(element, alignmentOf(para.get()));
        const int end = std::min(where.end() - 1, range.end());
        while (at < end) {
            tv_stdptr<KTextFontBase> font;
            TxBeanGCPRange run;
            if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || run.end() <= at)
                break;
            const int to = std::min(run.end(), end);
            const QString link = linkOf(font.get());
            const QString span
                = QStringLiteral("<span style=\"%1\">%2</span>").arg(styleOf(font.get()), escaped(shownText(text, at, to)));
            out += link.isEmpty() ? span : QStringLiteral("<a href=\"%1\">%2</a>").arg(link.toHtmlEscaped(), span);
            at = to;
        }
        out += QStringLiteral("</%1>").arg(element);
        at = std::max(where.end(), at);
    }
    lists.goTo(0, false);
    return out;
}

int insertPlainText(KTextStreamBase *text, int position, const QString &plain)
{
    QString own = plain;
    own.remove(QChar(0));
    own.replace(QLatin1String("\r\n"), QLatin1String("\r")).replace(QLatin1Char('\n'), QLatin1Char('\r'));
    const int before = text->GetLength();
    if (own.isEmpty() || FAILED(text->InsertTextEx(position, 0, wstr(own), own.size(), nullptr, 0)))
        return -1;
    return text->GetLength() - before;
}

/// Makes the characters lead to an address.
static void setLink(KTextStreamBase *text, KTextFontBase *font, const QString &address)
{
    constexpr int OpensLink = 7;
    auto *presentation = dynamic_cast<KPresentation *>(getDocumentLayer(text->GetTextFrame()));
    tv_stdptr<IKActionSettingsImpl> actions;
    tv_stdptr<IKActionSettingImpl> click;
    tv_stdptr<IKHyperlinkMgr> links;
    tv_stdptr<IKHyperlink> link;
    if (!presentation || FAILED(presentation->createActionSettings(actions.put()))
        || FAILED(actions->GetItem(IKActionSettingsImpl::MouseClick, click.put())) || FAILED(presentation->hyperlinkManager(links.put()))
        || FAILED(links->Create(link.put())))
        return;
    link->SetAddress(wstr(address));
    click->SetAction(OpensLink);
    click->SetHyperlink(link.get());
    font->SetHyperlink(reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(actions.get())));
}

/// Only what the markup says: the rest goes on following the text around it.
static void applyFormat(KTextFontBase *font, const QTextCharFormat &format)
{
    // Headings are so much larger than the text around them.
    constexpr double larger[] = { 1, 1.2, 1.5, 2 };
    const int step = qBound(0, format.intProperty(QTextFormat::FontSizeAdjustment), 3);
    int around = 0;
    if (step && SUCCEEDED(font->GetSize(&around)) && around)
        font->SetSize(qRound(around * larger[step] / TwipsPerPoint) * TwipsPerPoint);
    if (format.hasProperty(QTextFormat::FontWeight))
        font->SetBold(format.fontWeight() >= QFont::DemiBold);
    if (format.hasProperty(QTextFormat::FontItalic))
        font->SetItalic(format.fontItalic());
    if (format.fontUnderline() && !format.isAnchor())
        font->SetUnderline(1);
    if (format.fontStrikeOut())
        font->SetStrikeThrough(1);
    if (format.hasProperty(QTextFormat::FontFamily) && !format.fontFamily().isEmpty())
        font->SetName(wstr(format.fontFamily().section(',', 0, 0).remove('\'').remove('"').trimmed()), IKTextFont::Latin);
    constexpr double PointsPerPixel = 0.75;
    double size = format.hasProperty(QTextFormat::FontPointSize) ? format.fontPointSize() : 0;
    if (format.hasProperty(QTextFormat::FontPixelSize))
        size = format.intProperty(QTextFormat::FontPixelSize) * PointsPerPixel;
    if (size >= 1)
        font->SetSize(qRound(size * TwipsPerPoint));
    if (format.hasProperty(QTextFormat::ForegroundBrush) && !format.isAnchor())
        font->SetTextFill(drawing::Fill(drawing::Color::fromQColor(format.foreground().color())));
    if (format.verticalAlignment() == QTextCharFormat::AlignSuperScript)
        font->SetPosition(0.3f);
    else if (format.verticalAlignment() == QTextCharFormat::AlignSubScript)
        font->SetPosition(-0.25f);
}

static HRESULT formatParagraph(KTextStreamBase *text, int position, const QTextBlock &block)
{
    tv_stdptr<KTextParaBase> para;
    TxBeanGCPRange where;
    const HRESULT hr = text->GetCurTextPara(text->LocateParaGCP(position), para.put(), &where);
    if (FAILED(hr))
        return hr;
    bool isChanged = false;
    if (const QTextList *list = block.textList()) {
        constexpr float Hanging = 18; // points
        const int level = qBound(0, list->format().indent() - 1, TxMaxLevel);
        const bool numbered = list->format().style() <= QTextListFormat::ListDecimal;
        int number = -1, second = 0;
        constexpr int Period = 3; // 1. 2. 3.
        if (numbered)
            text->SetAutonum(where.start, Period, 1, 1, 1, &number, &second);
        if (numbered)
            text->GetCurTextPara(text->LocateParaGCP(position), para.put(), &where);
        else
            para->SetListType(TxBulletList);
        para->SetOutline(level);
        para->SetLeftIndent(Hanging * float(level + 1));
        para->SetFirstLineIndent(Hanging * float(level));
        isChanged = true;
    }
    const Qt::Alignment alignment = block.blockFormat().alignment() & Qt::AlignHorizontal_Mask;
    if (block.blockFormat().hasProperty(QTextFormat::BlockAlignment)) {
        para->SetAlignment(alignment & Qt::AlignHCenter ? TxAlignCenter
                : alignment & Qt::AlignRight            ? TxAlignRight
                : alignment & Qt::AlignJustify          ? TxAlignJustify
                                                        : TxAlignLeft);
        isChanged = true;
    }
    return isChanged ? text->SetTextPara(&where, 1, para.get(), TxMerge, 0, 0) : S_OK;
}

int insertHtml(KTextStreamBase *text, int position, const QString &html)
{
    QTextDocument document;
    document.setHtml(html);
    QTextBlock last = document.lastBlock();
    while (last.isValid() && last.text().trimmed().isEmpty())
        last = last.previous();
    return last.isValid() ? insertBlocks(text, position, document.begin(), last) : -1;
}

int insertBlocks(KTextStreamBase *text, int position, const QTextBlock &first, const QTextBlock &last)
{
    const int begin = position, before = text->GetLength();
    // What the markup leaves open looks like the text around it, not like the piece before.
    const TxData &data = text->data();
    const int span = data.spanAt(position > 0 && data.text.at(position - 1) != QChar(TxParagraphMark) ? position - 1 : position);
    const zav::KPropertyBagRef around = span < 0 ? emptyTextBag() : data.spans[span].chp;
    for (QTextBlock block = first; block.isValid(); block = block.next()) {
        const int start = position;
        for (auto part = block.begin(); !part.atEnd(); ++part) {
            QString characters = part.fragment().text();
            characters.remove(QChar::ObjectReplacementCharacter)
                .replace(QChar::LineSeparator, QChar(TxLineBreak))
                .replace(QChar::Nbsp, QLatin1Char(' '));
            const int length = text->GetLength();
            if (characters.isEmpty())
                continue;
            if (FAILED(text->InsertTextEx(position, 0, wstr(characters), characters.size(), around.get(), 0)))
                return -1;
            const TxBeanGCPRange run { position, text->GetLength() - length };
            position = run.end();
            tv_stdptr<KTextFontBase> font;
            if (SUCCEEDED(text->GetCurTextFont(text->LocateSpanGCP(run.start), font.put(), nullptr))) {
                const QTextCharFormat format = part.fragment().charFormat();
                applyFormat(font.get(), format);
                if (QUrl(format.anchorHref()).scheme().size() > 1)
                    setLink(text, font.get(), format.anchorHref());
                text->SetTextFont(&run, 1, font.get(), TxReplace, 0, 0, nullptr);
            }
        }
        const bool isLast = block == last;
        if (!isLast) {
            if (FAILED(text->InsertParagraph(position)))
                return -1;
            ++position;
        }
        // A piece of a line takes the place of characters, not of the paragraph that it comes into.
        if (block.textList() || last != first || before == 1)
            formatParagraph(text, start, block);
        if (isLast)
            break;
    }
    const int added = text->GetLength() - before;
    return added > 0 ? added : position - begin;
}

bool isOnePicture(const QString &html, QString *source)
{
    static const QRegularExpression comments(QStringLiteral("<!--.*?-->|<(head|style|script)\\b.*?</\\1>"),
        QRegularExpression::DotMatchesEverythingOption | QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression tags(QStringLiteral("<(\"[^\"]*\"|'[^']*'|[^>\"'])*>"));
    static const QRegularExpression picture(
        QStringLiteral("<img\\b[^>]*\\bsrc\\s*=\\s*[\"']?([^\"'\\s>]+)"), QRegularExpression::CaseInsensitiveOption);
    constexpr int Longest = 1 << 20; // no browser copies a picture with so much around it, unless it is the picture itself
    QString body = html.left(Longest);
    body.remove(comments);
    QRegularExpressionMatchIterator found = picture.globalMatch(body);
    if (!found.hasNext())
        return false;
    const QRegularExpressionMatch first = found.next();
    if (source)
        *source = first.captured(1);
    return !found.hasNext() && body.remove(tags).replace(QLatin1String("&nbsp;"), QString()).trimmed().isEmpty();
}

QString htmlIn(const QMimeData *data)
{
    const QByteArray bytes = data ? data->data(QStringLiteral("text/html")) : QByteArray();
    // Browsers write it in 16 bits, others in the encoding that it names.
    if (bytes.startsWith("\xFF\xFE") || (bytes.size() > 1 && !bytes[1]))
        return QTextCodec::codecForName("UTF-16LE")->toUnicode(bytes).remove(QChar::ByteOrderMark).remove(QChar(0));
    return data && bytes.isEmpty() ? data->html() : QTextCodec::codecForHtml(bytes, QTextCodec::codecForName("UTF-8"))->toUnicode(bytes);
}
