#include "vyn/view/printing/outline_text.h"

#include "core/drawing/shape.h"
#include "core/paint/painter_ext.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QFont>
#include <QGlyphRun>
#include <QTextLayout>

constexpr double TwipsPerPoint = 20;
// Fonts are measured large and scaled down, so that lines break alike on every device.
constexpr int FontScale = 16;

double PlainLines::layOut(double width, zpt::PainterExt *painter, const QPointF &at) const
{
    QFont font;
    font.setPixelSize(int(m_points * FontScale));
    font.setBold(m_bold);
    font.setHintingPreference(QFont::PreferNoHinting);
    const double scale = TwipsPerPoint / FontScale;
    double top = 0;
    const QStringList paragraphs = QString(m_text).replace(QLatin1Char('\v'), QLatin1Char('\r')).split(QLatin1Char('\r'));
    for (const QString &paragraph : paragraphs) {
        QTextLayout layout(paragraph, font);
        layout.beginLayout();
        for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
            line.setLineWidth(width / scale);
            line.setPosition({ 0, top });
            top += line.height();
        }
        layout.endLayout();
        if (!painter)
            continue;
        const zpt::GraphicsStorer state(painter->painter());
        painter->translate(at);
        painter->scale(scale, scale);
        painter->setPen(Qt::black);
        layout.draw(painter->painter(), QPointF());
    }
    return top * scale;
}

double PlainLines::height(double width) const
{
    return layOut(width, nullptr, QPointF());
}

void PlainLines::draw(zpt::PainterExt *painter, const QRectF &place) const
{
    layOut(place.width(), painter, place.topLeft());
}

OutlineText::OutlineText(ISlideBase *slide, int number)
{
    constexpr double TitlePoints = 14, TextPoints = 12, LevelIndent = 360;
    const QString title = slideTitleText(slide);
    m_parts.push_back({ PlainLines(QStringLiteral("%1   %2").arg(number).arg(title), TitlePoints, true), 0 });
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
            const QString text = stream->text(range.start, range.length - 1);
            if (!text.isEmpty())
                m_parts.push_back({ PlainLines(text, TextPoints), (level + 1) * LevelIndent });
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
