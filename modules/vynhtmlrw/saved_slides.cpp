#include "modules/vynhtmlrw/saved_slides.h"

#include "vyn/io/html/drawings.h"

#include <QRegularExpression>

namespace vynhtmlrw {

static QString unescaped(QString text)
{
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
    static const QRegularExpression section(QStringLiteral("<section id=\"slide\\d+\">\\n(?=<svg)"));
    std::vector<SavedSlide> slides;
    // The drawings without the unseen lines that browsers search and copy. A drawing may use what another one defines.
    QString drawings;
    std::vector<int> places;
    for (auto found = section.globalMatch(page); found.hasNext();) {
        const int from = found.next().capturedEnd(), to = page.indexOf(end, from);
        if (to < 0 || page.midRef(from, start.size()) != start)
            return {};
        const int text = page.indexOf(lines, from), pictureEnd = text >= 0 && text < to ? text : to;
        places.push_back(drawings.size());
        drawings += page.midRef(from, pictureEnd - from) + end;
        SavedSlide slide;
        slide.words = wordsIn(page.mid(pictureEnd, to - pictureEnd));
        slides.push_back(std::move(slide));
    }
    const auto pictureAt = [&pictures](const QString &address) {
        HtmlPiece piece;
        piece.picture = address;
        const zbase::ByteSourcePtr bytes = pictures.importImage(piece);
        return bytes ? bytes->read() : QByteArray();
    };
    qint64 left = 256 << 20; // what all slides use comes into each of them
    for (size_t i = 0; i < slides.size() && left > 0; ++i) {
        int behind = 0;
        slides[i].picture.kind = HtmlPiece::Picture;
        slides[i].picture.picture = drawingAsPicture(drawings, places[i], pictureAt, &behind).section(QLatin1Char('"'), 1, 1);
        left -= slides[i].picture.picture.size();
    }
    return slides;
}

}
