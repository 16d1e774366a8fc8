/*
 * Makes the SVG elements that lie over a slide's picture: its words where they are painted, and
 * rectangles that act as links. textElements walks the shape tree through addShape, which hands
 * text frames to addLines; there the layout tells how lines were broken and where they lie.
 * linkElements works from a finished list and asks its caller for the address of another slide.
 * Both put document text through escaped.
 */
#include "modules/vynhtmlrw/page_texts.h"

#include "core/base/strings.h"
#include "core/drawing/shape.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_stream.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/view/images/slide_links.h"

#include <QTransform>

using drawing::AbstractShape;

namespace vynhtmlrw {

QByteArray escaped(const QString &text)
{
    QString clean;
    for (const QChar c : text)
        clean += c < QChar(' ') && c != QLatin1Char('\n') && c != QLatin1Char('\t') ? QLatin1Char(' ') : c;
    // The apostrophe comes last, as toHtmlEscaped would turn the & of its entity into &amp;.
    return clean.toHtmlEscaped().replace(QLatin1Char('\''), QLatin1String("&#39;")).toUtf8();
}

static QByteArray number(double value)
{
    return QByteArray::number(value, 'f', 1);
}

/// One element for each line, as wide as the line is painted.
static void addLines(drawing::AbstractTextFrame *frame, AbstractVisual *page, QByteArray *out)
{
    // Null is passed on from step to step, so a frame without text, stream or visual ends at the
    // check of layout.
    auto *stream = frame && frame->hasText() ? dynamic_cast<KTextStreamBase *>(frame->textstream()) : nullptr;
    auto *visual = stream ? dynamic_cast<drawing::AbstractTextframeVisual *>(frame->getVisual(page->getContext())) : nullptr;
    KTextViewHitBase *layout = visual ? visual->viewHit() : nullptr;
    if (!layout)
        return;
    const QTransform toPage = visual->calcTransFromCurrent2AncestorVisual(page);
    // The factors keep six significant digits: number() would round a scale of 0.04 to 0.0.
    const QByteArray place = "matrix(" + QByteArray::number(toPage.m11()) + ' ' + QByteArray::number(toPage.m12()) + ' '
        + QByteArray::number(toPage.m21()) + ' ' + QByteArray::number(toPage.m22()) + ' ' + number(toPage.dx()) + ' '
        + number(toPage.dy()) + ')';
    QByteArray lines;
    const int count = layout->GetLineCount(), end = stream->GetLength();
    for (int line = 0; line < count; ++line) {
        const int first = layout->LocateLineFirstGcp(line);
        // A line ends where the next one begins, the last at the end of the stream. Starts at 0
        // and 12 in a text of 20 give lengths of 12 and 8.
        const int next = line + 1 < count ? layout->LocateLineFirstGcp(line + 1) : end;
        TxBeanGCPRange range { first, next - first };
        const QString text = range.length > 0 ? plainTextOf(stream, range).trimmed() : QString();
        RECT rect;
        if (text.isEmpty() || FAILED(visual->getTxtRangeRect(&range, true, &rect, 0, false)) || rect.width() <= 0)
            continue;
        // Mapped just for this test. The rectangle is written in the frame's own coordinates,
        // since the group around the lines carries the transform.
        if (!toPage.mapRect(QRectF(rect.left, rect.top, rect.width(), rect.height())).intersects(page->rect()))
            continue; // nobody sees what lies beside the slide
        // SVG places text by its baseline, not its top. A line with top 100 and height 200 gets y
        // = 256 and font size 156; textLength then fits the browser's font to the painted width.
        constexpr double Ascent = 0.78;
        lines += "<text x=\"" + number(rect.left) + "\" y=\"" + number(rect.top + rect.height() * Ascent)
            + "\" font-size=\"" + number(rect.height() * Ascent) + "\" textLength=\"" + number(rect.width())
            + "\" lengthAdjust=\"spacingAndGlyphs\">" + escaped(text) + "</text>\n";
    }
    if (!lines.isEmpty())
        *out += "<g transform=\"" + place + "\">" + lines + "</g>\n";
}

// A hidden shape takes its children along. A table gives the texts of its cells, and its children
// aren't visited.
static void addShape(AbstractShape *shape, AbstractVisual *page, QByteArray *out)
{
    if (shape->isHidden())
        return;
    if (const auto *table = dynamic_cast<const objtable::TableGraphic *>(shape->getGraphicData())) {
        for (drawing::AbstractTextFrame *text : table->textsIn(table->wholeRange()))
            addLines(text, page, out);
        return;
    }
    addLines(shape->textFrame(), page, out);
    for (AbstractModel *child : shape->children()) {
        if (auto *inner = dynamic_cast<AbstractShape *>(child))
            addShape(inner, page, out);
    }
}

QByteArray textElements(ISlide *slide, AbstractVisual *page)
{
    QByteArray out;
    VynShapeTree *tree = slide->getShapeTree();
    for (int i = 0; tree && i < tree->childCount(); ++i)
        addShape(tree->childAt(i), page, &out);
    return out;
}

QByteArray linkElements(const std::vector<SlideLink> &all, const std::function<QString(const QString &place)> &slideAddress)
{
    QByteArray out;
    for (const SlideLink &link : all) {
        // A link's own address wins over its place in the presentation. When both lead to nothing,
        // the link is left out.
        const QString address = link.address.isEmpty() ? slideAddress(link.place) : link.address;
        if (address.isEmpty())
            continue;
        out += "<a xlink:href=\"" + escaped(address) + "\"><rect x=\"" + number(link.rect.x()) + "\" y=\"" + number(link.rect.y())
            + "\" width=\"" + number(link.rect.width()) + "\" height=\"" + number(link.rect.height()) + "\"><title>"
            + escaped(address) + "</title></rect></a>\n";
    }
    return out;
}

}
