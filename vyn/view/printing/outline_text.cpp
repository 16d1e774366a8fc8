#include "vyn/view/printing/outline_text.h"

#include "core/drawing/shape.h"
#include "core/drawing/theme.h"
#include "core/maths/math_tree.h"
#include "core/paint/painter_ext.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

constexpr double TwipsPerPoint = 20;

PlainLines::PlainLines(ISlideBase *page, const QString &text, double points, bool bold)
{
    drawing::IThemeAgent *theme = page->getThemeAgent();
    const drawing::ThemeFontScheme *fonts = theme ? theme->fontScheme() : nullptr;
    if (fonts && !fonts->minorFont().latinFont().typeface.isEmpty())
        m_run.font = fonts->minorFont().latinFont().typeface;
    m_run.text = QString(text).replace(QLatin1Char('\v'), QLatin1Char('\n')).replace(QLatin1Char('\r'), QLatin1Char('\n'));
    m_run.size = points * TwipsPerPoint;
    m_run.bold = bold;
}

double PlainLines::height(double width) const
{
    return TxBlock({ m_run }, width).size().height();
}

void PlainLines::draw(zpt::PainterExt *painter, const QRectF &place) const
{
    const zpt::GraphicsStorer state(painter->painter());
    painter->translate(place.topLeft());
    TxBlock({ m_run }, place.width()).draw(painter->painter());
}

OutlineText::OutlineText(ISlideBase *slide, int number)
{
    constexpr double TitlePoints = 14, TextPoints = 12, LevelIndent = 360;
    const QString title = slideTitleText(slide);
    m_parts.push_back({ PlainLines(slide, QStringLiteral("%1   %2").arg(number).arg(title), TitlePoints, true), 0 });
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        const PlaceholderType type = shape->placeholderType();
        if (type != PlaceholderBody && type != PlaceholderSubtitle && type != PlaceholderObject)
            continue;
        const drawing::AbstractTextFrame *frame = shape->textFrame();
        AbstractTextStream *stream = frame && frame->hasText() ? frame->textstream() : nullptr;
        int start = 0;
        for (int para = 0; stream && start < stream->GetLength(); ++para) {
            zav::KPropertyBag *bag = nullptr;
            TxBeanGCPRange range;
            if (FAILED(stream->GetCurPapx(para, &bag, &range, 0)) || range.length <= 0)
                break;
            const int level = bag ? int(getPropBagValue(bag, Pap::Level)) : 0;
            if (bag)
                bag->Release();
            const QString text = omath::withoutMarks(stream->text(range.start, range.length - 1));
            if (!text.isEmpty())
                m_parts.push_back({ PlainLines(slide, text, TextPoints), (level + 1) * LevelIndent });
            start = range.start + range.length;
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

void OutlineText::draw(zpt::PainterExt *painter, const QRectF &place) const
{
    double top = place.top();
    for (const Part &part : m_parts) {
        const QRectF own(place.left() + part.indent, top, place.width() - part.indent, place.height());
        part.lines.draw(painter, own);
        top += part.lines.height(own.width());
    }
}
