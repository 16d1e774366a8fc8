/*
 * Draws a sample of a formatted shape through the drawing renderer, using a model that lasts for
 * one paint call. KShapeSample::paint sizes the model in twips and scales the painter back to
 * pixels; the model supplies the paths, fill, outline, effects and 3-D settings. Theme colours
 * come from activeColorScheme, which refills one shared scheme and mapping on each call.
 */
#include "core/app/gallery/shape_sample.h"

#include "core/app/gallery/colors.h"
#include "core/base/units.h"
#include "core/drawing/renderer.h"
#include "core/drawing/theme.h"
#include "core/paint/painter_ext.h"

#include <QPainter>

#include <iterator>

using namespace drawing;

namespace {

struct SampleModel : DefaultRenderModel {
    const KShapeSample &sample;
    QSizeF size;
    SchemeColorInterpreter scheme = activeColorScheme().withPhColor(Color(Color::Accent1)); ///< for styles of a theme

    SampleModel(const KShapeSample &sample, const QSizeF &size)
        : sample(sample)
        , size(size)
    {
    }
    QRectF rect() const override { return { QPointF(), size }; }
    PathItemList getPaths() const override
    {
        // Geometry is computed in EMU, then scaled back to the twips used by rect().
        PathItemList paths = Geometry2D(sample.shape).paths(size * EmuPerTwip, sample.adjusts, 1 / EmuPerTwip);
        if (sample.isLetter && !paths.empty()) {
            QFont font(QStringLiteral("Liberation Sans"));
            font.setBold(true);
            QPainterPath letter;
            letter.addText(0, 0, font, QStringLiteral("A"));
            const QRectF ink = letter.boundingRect();
            const double scale = size.height() / ink.height();
            // Only the outline is replaced; the item's other settings stay. Ink 60 by 80 in a size
            // of 200 by 160 gets scale 2 and moves right by 40.
            paths.front().path = QTransform::fromScale(scale, scale).map(letter.translated(-ink.topLeft())).translated((size.width() - ink.width() * scale) / 2, 0);
        }
        return paths;
    }
    FillFetcher fill() const override { return { scheme, sample.fill }; }
    OutlineFetcher outline() const override { return { scheme, sample.line }; }
    EffectListFeather effects() const override { return { sample.effects, scheme }; }
    Scene3D scene3D() const override { return sample.scene; }
    Shape3D shape3DProps() const override { return sample.relief; }
    SchemeColorInterpreter colorScheme() const override { return scheme; }
};

}

SchemeColorInterpreter activeColorScheme()
{
    constexpr Color::SchemeColor OfPage[] = { Color::Text1, Color::Background1, Color::Text2, Color::Background2 };
    constexpr int Count = 12;
    // Static because the result keeps pointing to both objects.
    static ThemeColorScheme scheme;
    static SchemeColorMapping mapping;
    // The list needs at least 12 colours; missing later entries fall back to these.
    const QVector<QColor> colors = KxColorModel::themeColors(), own = colors.mid(Count);
    for (int i = 0; i < Count; ++i)
        scheme.setColor(Color::SchemeColor(i), Color::fromQColor(own.value(i, colors[i])));
    for (int i = 0; i < int(std::size(OfPage)); ++i) {
        // If the first colours are black, white and own holds white, black, Text1 maps to slot 1
        // and stays black. Without a match the role keeps its own slot.
        const int exchanged = own.value(i) == colors[i] ? -1 : own.indexOf(colors[i]); // as dark slides do
        mapping.setMapping(OfPage[i], Color::SchemeColor(exchanged < 0 ? i : exchanged));
    }
    return { &scheme, &mapping };
}

KShapeSample::KShapeSample()
    : shape(ShapeRect)
    , fill(Color(Color::Accent1))
{
}

void KShapeSample::paint(QPainter *painter, const QRectF &rect, double scale) const
{
    // Scale 2 halves the model and doubles the drawing, so the shape still fills the rectangle but
    // line widths look twice as thick.
    SampleModel model(*this, rect.size() * TwipsPerPixel / scale);
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->translate(rect.topLeft());
    painter->scale(scale / TwipsPerPixel, scale / TwipsPerPixel);
    SingleVisualRenderer(&model, {}).draw(painter);
    painter->restore();
}
