/*
 * Takes a page from writeWebPage apart again, into a picture and the words of each slide.
 * savedSlides cuts every section at the group of unseen text: what comes before goes into one
 * common markup, what follows becomes words. Pictures are made later, by functions that share this
 * markup, so they must not be called before savedSlides has returned.
 */
#include "modules/vynhtmlrw/saved_slides.h"

#include "vyn/io/html/drawings.h"

#include <QRegularExpression>

namespace vynhtmlrw {

static QString unescaped(QString text)
{
    // &amp; must come last: the words &lt; are saved as &amp;lt; and would otherwise end up as <.
    for (const auto &[sign, meant] : { std::pair { "&lt;", "<" }, { "&gt;", ">" }, { "&quot;", "\"" }, { "&#39;", "'" }, { "&amp;", "&" } })
        text.replace(QLatin1String(sign), QLatin1String(meant));
    return text;
}

static QString wordsIn(const QString &lines)
{
    static const QRegularExpression line(QStringLiteral("<text [^>]*>([^<]*)</text>"));
    QStringList words;
    for (auto found = line.globalMatch(lines); found.hasNext();)
        words.append(unescaped(found.next().captured(1)));
    return words.join(QLatin1Char('\n'));
}

std::vector<SavedSlide> savedSlides(const QString &page, const KImportHtml &pictures)
{
    const QLatin1String start("<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 1920 "), end("</svg>"),
        lines("<g fill=\"none\" class=\"text\"");
    // The svg tag is just looked at, not taken, so that capturedEnd is where the drawing starts.
    static const QRegularExpression section(QStringLiteral("<section id=\"slide\\d+\">\\n(?=<svg)"));
    std::vector<SavedSlide> slides;
    // The drawings without the unseen lines that browsers search and copy. A drawing may use what another one defines.
    struct Drawings {
        QString markup;
        KImportHtml pictures;
        qint64 left = 1 << 30; // what all slides use comes into each of them
        std::optional<PageDrawings> drawn {}; // once all are there
    };
    // Shared, because the functions in the slides outlive this call.
    const auto drawings = std::make_shared<Drawings>(Drawings { {}, pictures });
    for (auto found = section.globalMatch(page); found.hasNext();) {
        const int from = found.next().capturedEnd(), to = page.indexOf(end, from);
        // One section that doesn't fit makes the whole page count as foreign, and slides found
        // before it are dropped.
        if (to < 0 || page.midRef(from, start.size()) != start)
            return {};
        // A text group behind the end of this drawing belongs to a later slide.
        const int text = page.indexOf(lines, from), pictureEnd = text >= 0 && text < to ? text : to;
        SavedSlide slide;
        // The size of the markup so far is where this slide's drawing will start, as it is
        // appended below.
        slide.picture = [drawings, place = drawings->markup.size()] {
            const auto pictureAt = [&drawings](const QString &address) {
                HtmlPiece piece;
                piece.picture = address;
                const zbase::ByteSourcePtr bytes = drawings->pictures.importImage(piece);
                return bytes ? bytes->read() : QByteArray();
            };
            int behind = 0;
            if (!drawings->drawn)
                drawings->drawn.emplace(drawings->markup, 64 << 20);
            // The limit is checked before a picture is made, so the last one may go beyond it.
            // Later ones come out empty.
            const QString element = drawings->left > 0 ? drawings->drawn->asPicture(place, pictureAt, &behind) : QString();
            const int from = element.indexOf(QLatin1Char(',')) + 1;
            const QByteArray file = QByteArray::fromBase64(element.midRef(from, element.lastIndexOf(QLatin1Char('"')) - from).toLatin1());
            drawings->left -= file.size();
            return file;
        };
        slide.words = wordsIn(page.mid(pictureEnd, to - pictureEnd));
        slides.push_back(std::move(slide));
        // The cut took away the closing tag, so it is added again.
        drawings->markup += page.midRef(from, pictureEnd - from) + end;
    }
    return slides;
}

}
