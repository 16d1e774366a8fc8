#include "vyn/view/printing/outline_text.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "core/drawing/theme.h"
#include "core/maths/math_tree.h"
#include "core/paint/painter_ext.h"
#include "core/text/text_frame.h"
#include "core/text/text_format.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/text_fields.h"

#include <cmath>

PlainLines::PlainLines(ISlideBase *page, const QString &text, double points, bool bold, const QColor &ink)
{
    drawing::IThemeAgent *theme = page->getThemeAgent();
    const drawing::ThemeFontScheme *fonts = theme ? theme->fontScheme() : nullptr;
    if (fonts && !fonts->minorFont().latinFont().typeface.isEmpty())
        m_run.font = fonts->minorFont().latinFont().typeface;
    m_run.text = QString(text).replace(QLatin1Char('\v'), QLatin1Char('\n')).replace(QLatin1Char('\r'), QLatin1Char('\n'));
    m_run.size = points * TwipsPerPoint;
    m_run.bold = bold;
    m_run.color = ink;
}

double PlainLines::width() const
{
    return TxBlock({ m_run }).linesWidth();
}

double PlainLines::height(double width) const
{
    return TxBlock({ m_run }, width).size().height();
}

QVector<double> PlainLines::lineTops(double width) const
{
    return TxBlock({ m_run }, width).lineTops();
}

void PlainLines::draw(zpt::PainterExt *painter, const QRectF &place) const
{
    const zpt::GraphicsStorer state(painter->painter());
    painter->translate(place.topLeft());
    TxBlock({ m_run }, place.width()).draw(painter->painter());
}

// ---- The outline

constexpr double TitlePoints = 14, TextPoints = 12, LevelIndent = 360;
constexpr double SignWidth = 240, SignHeight = 170, SignRoom = 420;

static int firstNumberOf(ISlideBase *slide)
{
    int first = 1;
    slide->getPresentation()->pageSetup()->getFirstSlideNumber(&first);
    return first;
}

static QString numberText(ISlideBase *slide, int number)
{
    int index = 0;
    slide->getIndex(&index);
    return QString::number(number >= 0 ? number : firstNumberOf(slide) + index);
}

static double numberWidth(ISlideBase *slide)
{
    int count = 0;
    slide->getPresentation()->slides()->getCount(&count);
    const QString widest(QString::number(firstNumberOf(slide) + count - 1).size(), QLatin1Char('0'));
    return std::ceil(PlainLines(slide, widest, TitlePoints).width()) + 4 * TwipsPerPoint;
}

void OutlineText::add(ISlideBase *slide, const QString &text, bool isTitle, int level, bool hasBullet)
{
    // An empty line takes the room of a letter.
    const PlainLines lines(slide, text.isEmpty() ? QStringLiteral(" ") : text, isTitle ? TitlePoints : TextPoints, isTitle, m_ink);
    m_parts.push_back({ lines, m_numberWidth + SignRoom + level * LevelIndent, hasBullet && !text.isEmpty(), text.isEmpty() });
}

OutlineText::OutlineText(ISlideBase *slide, int number, const QColor &ink)
    : m_ink(ink)
    , m_number(slide, numberText(slide, number), TitlePoints, false, ink)
    , m_bullet(slide, QStringLiteral("\u00B7"), TextPoints, true, ink)
    , m_numberWidth(numberWidth(slide))
{
    const auto streamOf = [](VynIndividualShape *shape) -> AbstractTextStream * {
        const drawing::AbstractTextFrame *frame = shape->textFrame();
        return frame && frame->hasText() ? frame->textstream() : nullptr;
    };
    QString title;
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        const PlaceholderType type = shape->placeholderType();
        AbstractTextStream *stream = type == PlaceholderTitle || type == PlaceholderCenterTitle ? streamOf(shape) : nullptr;
        if (stream && title.isEmpty())
            title = omath::withoutMarks(shownText(stream, { 0, stream->GetLength() - 1 }));
    }
    add(slide, title, true, 0, false);
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        const PlaceholderType type = shape->placeholderType();
        const bool isBody = type == PlaceholderBody || type == PlaceholderSubtitle || type == PlaceholderObject;
        AbstractTextStream *stream = isBody ? streamOf(shape) : nullptr;
        for (int para = 0; stream && para < stream->GetParaCount(); ++para) {
            zbase::tv_stdptr<KTextParaBase> format;
            TxBeanGCPRange range;
            if (FAILED(stream->GetCurTextPara(para, format.put(), &range)) || !format)
                break;
            int level = 0, list = TxNoList;
            format->GetOutline(&level);
            format->GetListType(&list, nullptr);
            add(slide, omath::withoutMarks(shownText(stream, { range.start, range.length - 1 })), false, level + 1, list != TxNoList);
        }
    }
}

double OutlineText::height(double width) const
{
    double sum = 0;
    for (const Part &part : m_parts)
        sum += part.lines.height(width - part.indent);
    return sum;
}

std::pair<int, double> OutlineText::fit(const QSizeF &place, int from) const
{
    double sum = 0;
    int line = 0;
    for (const Part &part : m_parts) {
        const QVector<double> tops = part.lines.lineTops(place.width() - part.indent);
        for (int i = 1; i < tops.size(); ++i, ++line) {
            const double height = tops[i] - tops[i - 1];
            if (line > from && sum + height > place.height() + 1)
                return { line, sum };
            if (line >= from)
                sum += height;
        }
    }
    return { End, sum };
}

void OutlineText::drawOutlineEntry(zpt::PainterExt *painter, const QRectF &place, int from) const
{
    if (!from) {
        m_number.draw(painter, QRectF(place.topLeft(), QSizeF(m_numberWidth, place.height())));
        const zpt::GraphicsStorer state(painter->painter());
        painter->painter()->setPen(QPen(m_ink, 10));
        painter->painter()->setBrush(Qt::NoBrush);
        painter->painter()->drawRect(QRectF(place.left() + m_numberWidth + 60, place.top() + 70, SignWidth, SignHeight));
    }
    double top = place.top();
    int line = 0;
    const int end = fit(place.size(), from).first;
    for (const Part &part : m_parts) {
        const QVector<double> tops = part.lines.lineTops(place.width() - part.indent);
        const int count = tops.size() - 1, first = qMax(from - line, 0), last = qMin(end - line, count);
        line += count;
        if (first >= last)
            continue;
        const double height = tops[last] - tops[first];
        const QRectF own(place.left() + part.indent, top, place.width() - part.indent, height);
        if (!part.isEmpty) {
            const zpt::GraphicsStorer state(painter->painter());
            if (height < tops[count])
                painter->painter()->setClipRect(own, Qt::IntersectClip);
            part.lines.draw(painter, own.translated(0, -tops[first]));
        }
        if (part.hasBullet && !first)
            m_bullet.draw(painter, QRectF(own.left() - 180, top, 180, height));
        top += height;
    }
}
