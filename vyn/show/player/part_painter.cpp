/*
 * Draws the parts of animated slides as they look at one moment. paintAnimatedPart() leaves out
 * what can't be seen, sets the transform from wayOfPart(), then colours, restyles and masks the
 * picture in this order; a film with an unchanged look may go straight to the painter instead.
 * areaOfAnimatedPart() uses the same transform, so that it agrees with what is drawn.
 * countedPart() makes a part that shows a number on its way up. effectPicture() draws motion paths
 * as lines, and runs the timing of other presets on a star or letter that goes through
 * paintAnimatedPart().
 */
#include "vyn/show/player/part_painter.h"

#include "core/base/file_units.h"
#include "core/text/text_block.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/model/animation/effect_types.h"
#include "vyn/show/player/transition_painter.h"

#include <QPainter>

#include <cmath>
#include <utility>

/// change: gives another colour for each, in hue, saturation and lightness.
template <class Change> static QImage recolored(const QImage &picture, Change &&change)
{
    // Without premultiplied alpha, so that half transparent pixels give their real hue and
    // lightness. The way back to premultiplied comes at the end.
    QImage image = picture.convertToFormat(QImage::Format_ARGB32);
    // Most pixels are like their neighbours.
    QRgb last = 0, changed = 0;
    for (int y = 0; y < image.height(); ++y) {
        auto *pixels = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            if (!qAlpha(pixels[x]))
                continue;
            // A pixel that gets here has some alpha and so never equals the initial 0: changed is
            // always computed before its first use.
            if (pixels[x] != last) {
                last = pixels[x];
                changed = change(QColor::fromRgba(last).toHsl()).rgba();
            }
            pixels[x] = changed;
        }
    }
    return image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
}

// Hue goes round in a circle, so 1.2 becomes 0.2 and -0.1 becomes 0.9; saturation and lightness
// stop at their ends.
static QColor hslColor(double hue, double saturation, double lightness, double alpha)
{
    return QColor::fromHslF(hue - std::floor(hue), qBound(0.0, saturation, 1.0), qBound(0.0, lightness, 1.0), alpha);
}

/// A part with other colours; the same picture when they are its own. shades: of its faces.
static QImage coloredPart(QImage image, const ObjectLook::Tint &tint, const ObjectLook::Shade &shade, QImage shades)
{
    // The shade comes first, so a tint works on colours that are already shifted. Greys report a
    // hue of -1, which counts as 0 here.
    if (!shade.isNone()) {
        image = recolored(image, [&](const QColor &own) {
            return hslColor(qMax(0.0, own.hslHueF()) + shade.hue, own.hslSaturationF() + shade.saturation, own.lightnessF() + shade.lightness, own.alphaF());
        });
    }
    // Only a tint under way goes round the colour circle. At full strength the fill below gives
    // the exact colour.
    if (tint.turn && tint.strength > 0 && tint.strength < 1) {
        const QColor to = tint.color.toHsl();
        return recolored(image, [&](const QColor &own) {
            // Greys have no hue of their own.
            const double hue = own.hslHueF() < 0 ? qMax(0.0, to.hslHueF()) : own.hslHueF();
            double way = to.hslHueF() < 0 ? 0 : to.hslHueF() - hue;
            // The sign of turn decides the direction. From hue 0.9 to 0.1 the way is -0.8; with a
            // turn of 1 it becomes 0.2, so that half the strength gives 1.0, which hslColor()
            // takes as 0.
            if (way * tint.turn < 0)
                way += tint.turn;
            const auto mixed = [&](double from, double end) { return from + tint.strength * (end - from); };
            return hslColor(hue + tint.strength * way, mixed(own.hslSaturationF(), to.hslSaturationF()), mixed(own.lightnessF(), to.lightnessF()), own.alphaF());
        });
    }
    if (tint.strength > 0) {
        // A painter on an image counts in units of its device pixel ratio, so the size in pixels
        // is divided by it.
        const QRectF area(QPointF(), QSizeF(image.size()) / image.devicePixelRatio());
        QPainter colors(&image);
        // Colours only what the part already covers: its own alpha stays, and the opacity mixes
        // old and new colour.
        colors.setCompositionMode(QPainter::CompositionMode_SourceAtop);
        colors.setOpacity(tint.strength);
        if (shades.isNull()) {
            colors.fillRect(area, tint.color);
        } else {
            // Puts the colour beneath the shades of the faces, then lays both over the part in one
            // go. shades is a copy, so those of the caller stay as they were.
            QPainter below(&shades);
            below.setCompositionMode(QPainter::CompositionMode_DestinationOver);
            below.fillRect(shades.rect(), tint.color);
            below.end();
            colors.drawImage(area, shades);
        }
    }
    return image;
}

/// From the first to the last letter in these rows; null when there are none. color: out, that of a letter.
static QRect lettersIn(const QImage &text, int top, int bottom, QRgb *color)
{
    QRect found;
    // Soft edges of letters are passed over, as their alpha is below this. color ends up as the
    // last solid pixel found and stays untouched when there is none, so callers set it beforehand.
    constexpr int Solid = 200;
    for (int y = qMax(0, top); y < qMin(bottom, text.height()); ++y) {
        const auto *pixels = reinterpret_cast<const QRgb *>(text.constScanLine(y));
        for (int x = 0; x < text.width(); ++x) {
            if (qAlpha(pixels[x]) < Solid)
                continue;
            found |= QRect(x, y, 1, 1);
            *color = pixels[x];
        }
    }
    return found;
}

/// Letters that become bold, slanted or underlined for a while: as near as their picture comes to it.
/// area: of the text in it, pixels.
static QImage restyledText(const QImage &text, const ObjectLook &look, const QRectF &area, double lineHeight)
{
    QImage image(text.size(), QImage::Format_ARGB32_Premultiplied);
    image.fill(0);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    QImage letters = text;
    // Source and target rectangles below are in pixels, which a ratio other than 1 would upset.
    letters.setDevicePixelRatio(1);
    // The height of a text is seldom an exact multiple: 100 pixels with lines of 33.4 give 2.99,
    // thus 3 lines that share the height evenly.
    const int lines = qMax(1, qRound(area.height() / qMax(1.0, lineHeight)));
    for (int i = 0; i < lines; ++i) {
        // What reaches beyond the first and last line belongs to them.
        const double top = i ? area.top() + i * area.height() / lines : 0;
        const double bottom = i + 1 < lines ? area.top() + (i + 1) * area.height() / lines : text.height();
        const QRectF line(0, top, text.width(), bottom - top);
        const double base = area.top() + (i + 1) * area.height() / lines;
        painter.save();
        // Slants about the lower end of the line, which stays where it is: a point 50 pixels above
        // it moves 10 to the right. Each line needs this for itself, or upper lines would drift
        // away sideways.
        if (look.isItalic) {
            constexpr double Slant = -0.2;
            painter.translate(0, base);
            painter.shear(Slant, 0);
            painter.translate(0, -base);
        }
        painter.drawImage(line, letters, line);
        // Bold is the same line once more, a little to the right: 2 pixels at a line height of 50,
        // and never less than 1.
        constexpr double Weight = 0.04, Below = 0.17;
        if (look.isBold)
            painter.drawImage(line.translated(qMax(1.0, lineHeight * Weight), 0), letters, line);
        QRgb color = 0;
        // The underline reaches from the first to the last letter and takes its colour from them,
        // so the text must have its final colours by now.
        const QRect own = look.isUnderlined ? lettersIn(letters, int(top), int(bottom), &color) : QRect();
        if (!own.isNull())
            painter.fillRect(QRectF(own.left(), base - lineHeight * Below, own.width(), qMax(1.0, lineHeight * Weight)), QColor::fromRgba(color));
        painter.restore();
    }
    painter.end();
    image.setDevicePixelRatio(text.devicePixelRatio());
    return image;
}

static QString countedText(const QString &number, double progress)
{
    const TextNumber form = ScanNumbers(number + QLatin1Char(' ')).front();
    const double value = QString(number).remove(QLatin1Char(',')).toDouble();
    QString text = QString::number(value * progress, 'f', form.decimals);
    const int point = text.indexOf(QLatin1Char('.'));
    constexpr int Group = 3;
    // Inserts from right to left, so that places still to come stay valid: 6250.00 has its point
    // at 4, gets a comma at 1 and becomes 6,250.00. Nothing is put at 0, before the first digit.
    for (int at = (point < 0 ? text.size() : point) - Group; form.hasGroups && at > 0; at -= Group)
        text.insert(at, QLatin1Char(','));
    return text;
}

// The copy keeps all else of the part. Where no place for a number is known, it stays a blank
// picture of the same size; otherwise a new picture, just around the number, replaces it.
SlidePart countedPart(const SlidePart &part, double progress, const QSizeF &page, double ratio)
{
    SlidePart counted = part;
    counted.image.fill(0);
    if (part.number.place.isNull())
        return counted;
    // Stays black when the part has no solid letter.
    QRgb color = qRgb(0, 0, 0);
    lettersIn(part.image, 0, part.image.height(), &color);
    const QRectF place(part.number.place.x() * page.width(), part.number.place.y() * page.height(), part.number.place.width() * page.width(),
        part.number.place.height() * page.height());
    const TxBlock block({ { countedText(part.number.text, progress), part.number.family, TxDefaultFontSize, part.number.isBold, part.number.isItalic, false, 0, QColor::fromRgb(color) } });
    // Makes the block as high as the place of the number; a block without height keeps its size
    // instead of dividing by 0.
    const double scale = block.size().height() > 0 ? place.height() / block.size().height() : 1;
    constexpr int Edge = 2;
    // At least as wide as the place or the digits, whichever is wider, with an edge of 2 units so
    // that smooth outlines aren't cut off.
    const QRect area = QRectF(place.topLeft(), QSizeF(qMax(place.width(), block.size().width() * scale), place.height())).toAlignedRect().adjusted(-Edge, -Edge, Edge, Edge);
    counted.image = QImage((QSizeF(area.size()) * ratio).toSize(), QImage::Format_ARGB32_Premultiplied);
    counted.image.setDevicePixelRatio(ratio);
    counted.image.fill(0);
    counted.place = area.topLeft();
    QPainter painter(&counted.image);
    painter.setRenderHint(QPainter::Antialiasing);
    // Digits stay where those of the whole number end.
    painter.translate(place.right() - block.size().width() * scale - area.left(), place.top() - area.top());
    painter.scale(scale, scale);
    block.draw(&painter);
    return counted;
}

// Each call works before those above it: points go to the centre of the object, are sheared,
// scaled and turned there, and then move to the shifted centre. On a page 1000 wide, a centre at
// 0.5 with a shift of 0.1 goes from 500 to 600.
QTransform wayOfObject(const ObjectLook &look, const QRectF &place, const QSizeF &page)
{
    const QPointF centre(place.center().x() * page.width(), place.center().y() * page.height());
    QTransform way;
    way.translate(centre.x() + look.shift.x() * page.width(), centre.y() + look.shift.y() * page.height());
    way.rotate(look.rotation);
    way.scale(look.scaleX, look.scaleY);
    way.shear(look.shear, 0);
    way.translate(-centre.x(), -centre.y());
    return way;
}

/// From where the part lies on the slide to where it is now.
static QTransform wayOfPart(const SlidePart &part, const ObjectLook &look, const QRectF &place, const QSizeF &page, double ratio)
{
    const QPointF shift(look.shift.x() * page.width(), look.shift.y() * page.height());
    // Text may grow without its shape, so other layers ignore this scale.
    const double textScale = part.layer == SlidePart::Text ? look.textScale : 1;
    QTransform way;
    if (look.rotation == 0 && look.scaleX == 1 && look.scaleY == 1 && look.shear == 0 && textScale == 1) {
        // Whole pixels keep letters sharp, and are quick.
        const QPointF pixels = QPointF((shift * ratio).toPoint()) / ratio;
        return way.translate(pixels.x(), pixels.y());
    }
    way = wayOfObject(look, place, page);
    // Added last and so applied first: the text grows about its own middle, then follows the
    // object. Without a known place of the text, the middle of the object serves.
    if (textScale != 1) {
        const QPointF text = (part.text.isNull() ? place : part.text).center();
        const QPointF own(text.x() * page.width(), text.y() * page.height());
        way.translate(own.x(), own.y());
        way.scale(textScale, textScale);
        way.translate(-own.x(), -own.y());
    }
    return way;
}

QRectF areaOfAnimatedPart(const SlidePart &part, const ObjectLook &look, const QRectF &place, const QSizeF &page, double ratio)
{
    // The bounding rectangle, for turned parts as well. It depends on the way alone, not on
    // visibility, opacity or a mask.
    return wayOfPart(part, look, place, page, ratio).mapRect(QRectF(part.place, QSizeF(part.image.size()) / ratio));
}

/// False when its shape shows more than the film.
static bool paintFilm(QPainter *painter, const SlidePart &part, double ratio)
{
    // The frame counts in pixels of the part from its corner, the painter in units of the page.
    // Restoring also takes back the hint that the frame sets.
    painter->save();
    painter->translate(part.place);
    painter->scale(1 / ratio, 1 / ratio);
    const bool isPainted = part.medium.frame.paint(painter, part.medium.picture);
    painter->restore();
    return isPainted;
}

void paintAnimatedPart(QPainter *painter, const SlidePart &part, const ObjectLook &look, const QRectF &place, const QSizeF &page, double ratio)
{
    if (!look.isVisible || look.opacity <= 0)
        return;
    // Indexed by SlidePart's layer, so the order must match that of its values, and a new layer
    // needs an entry here. A null entry means that the layer takes no tint.
    const ObjectLook::Tint *const tints[] = { &look.body, &look.line, &look.text, nullptr, &look.body, &look.line }; // of each layer
    ObjectLook::Tint tint = tints[part.layer] ? *tints[part.layer] : ObjectLook::Tint();
    const bool isMissing = part.layer == SlidePart::MissingFill || part.layer == SlidePart::MissingLine;
    // Stands for a fill or line that the object lacks: it appears only once an animation both
    // switches it on and gives it a colour.
    if (isMissing && (tint.strength <= 0 || !(part.layer == SlidePart::MissingFill ? look.isFilled : look.isOutlined)))
        return;
    painter->save();
    if (look.opacity < 1)
        painter->setOpacity(painter->opacity() * look.opacity);
    // The strength becomes opacity, and the tint itself full: at 0.25 the new colour shows pure
    // but a quarter opaque.
    if (isMissing)
        painter->setOpacity(painter->opacity() * std::exchange(tint.strength, 1)); // there is no colour that it could come from
    const bool isText = part.layer == SlidePart::Text;
    const QTransform way = wayOfPart(part, look, place, page, ratio);
    // Combined with what the painter has already, so that the caller's own scaling stays in force.
    painter->setTransform(way, true);
    // A mere move is by whole pixels and needs no smoothing.
    if (way.type() > QTransform::TxTranslate)
        painter->setRenderHint(QPainter::SmoothPixmapTransform);
    const ObjectLook::Shade &shade = isText ? look.textShade : look.bodyShade;
    const bool isFilm = !part.medium.picture.isNull();
    // paintFilm() comes last in the condition because it draws at once when it can. Colours and
    // masks need a picture to work on, so they take the longer way below.
    if (isFilm && tint.strength <= 0 && shade.isNone() && !look.mask.effect && paintFilm(painter, part, ratio)) {
        painter->restore();
        return;
    }
    QImage image = part.image;
    if (isFilm) {
        // The frame builds its picture in plain pixels; with the ratio it gets the same size as
        // the part.
        image = part.medium.frame.with(part.medium.picture);
        image.setDevicePixelRatio(ratio);
    }
    // Before the restyling, so that an underline finds the new colour of the letters.
    image = coloredPart(image, tint, shade, part.shades);
    if (isText && (look.isBold || look.isItalic || look.isUnderlined)) {
        // From parts of the page to its units, then relative to the corner of the part and in
        // pixels of its picture.
        const QRectF text(part.text.x() * page.width(), part.text.y() * page.height(), part.text.width() * page.width(), part.text.height() * page.height());
        const QRectF area = part.text.isNull() ? QRectF(image.rect())
                                               : QRectF((text.topLeft() - part.place) * ratio, text.size() * ratio);
        image = restyledText(image, look, area, part.lineHeight * page.height() * ratio);
    }
    if (look.mask.effect) {
        // Masks work on whole units, so the area is rounded outwards.
        const QRect area = QRectF(part.place, QSizeF(part.image.size()) / ratio).toAlignedRect();
        paintPart(painter, image, area, look.mask.effect, look.mask.progress, look.mask.isRest);
    } else {
        painter->drawImage(part.place, image);
    }
    painter->restore();
}

// ---- Pictures of effects ----

static QPainterPath star(const QRectF &place)
{
    // Ten corners, 36 degrees apart, are by turns at the full radius and at 0.42 of it. A quarter
    // turn back puts the first one at the top, as y grows downwards.
    constexpr int Points = 5;
    constexpr double Inner = 0.42, FullTurn = 2 * M_PI;
    QPainterPath path;
    for (int i = 0; i < 2 * Points; ++i) {
        const double angle = FullTurn * i / (2 * Points) - FullTurn / 4, radius = i % 2 ? Inner : 1;
        const QPointF point(place.center().x() + std::cos(angle) * radius * place.width() / 2,
            place.center().y() + std::sin(angle) * radius * place.height() / 2);
        if (i)
            path.lineTo(point);
        else
            path.moveTo(point);
    }
    path.closeSubpath();
    return path;
}

static QPainterPath letter(const QRectF &place)
{
    QFont font(QStringLiteral("Liberation Sans"));
    font.setBold(true);
    font.setPixelSize(qMax(1, qRound(place.height())));
    QPainterPath path;
    path.addText(0, 0, font, QStringLiteral("A"));
    // Text is laid out from its baseline, so the glyph is moved by its real bounds to sit in the
    // middle.
    return path.translated(place.center() - path.boundingRect().center());
}

static void paintWay(QPainter *painter, const QPainterPath &way, const QSize &pixels, const QColor &color)
{
    const QRectF bounds = way.boundingRect();
    constexpr double Filled = 0.75;
    // The lower limit keeps straight ways from dividing by 0: a level line of length 1 in 64 x 48
    // pixels gets 0.75 * 64 = 48 as its scale.
    const double scale = Filled * qMin(pixels.width() / qMax(1e-3, bounds.width()), pixels.height() / qMax(1e-3, bounds.height()));
    QTransform fit;
    fit.translate(pixels.width() / 2.0, pixels.height() / 2.0);
    fit.scale(scale, scale);
    fit.translate(-bounds.center().x(), -bounds.center().y());
    // The way is mapped before it is stroked, so that the pen keeps its width in pixels however
    // much the way is scaled.
    painter->strokePath(fit.map(way), QPen(color, qMax(1.0, pixels.height() / 16.0), Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    constexpr double Dot = 0.06;
    painter->setPen(Qt::NoPen);
    painter->setBrush(color);
    // A dot marks where the way starts.
    painter->drawEllipse(fit.map(way.pointAtPercent(0)), Dot * pixels.height(), Dot * pixels.height());
}

/// The variant that shows best what it is: discs and diamonds in the middle, where the star is.
static int shownVariant(const EffectCatalogueEntry &preset)
{
    // The values are told apart by how their texts end. Exits look for the opposite direction of
    // all other kinds; 0 when no variant fits.
    const QLatin1String wanted(preset.kind == KEzuEffect::Exit ? "(in)" : "(out)");
    for (const auto &variant : preset.variants) {
        for (const auto &value : variant.values) {
            if (value.second.endsWith(wanted))
                return variant.number;
        }
    }
    return 0;
}

QImage effectPicture(const EffectCatalogueEntry &preset, const QSize &pixels, const QColor &color, int variant)
{
    QImage picture(pixels, QImage::Format_ARGB32_Premultiplied);
    picture.fill(0);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    KEzuOperation timing(nullptr);
    // effect refers into timing, which must live as long as it is used.
    const KEzuEffect &effect = timing.insert(buildEffectFromPreset(preset, { 1 }, variant ? variant : shownVariant(preset)));
    if (preset.kind == KEzuEffect::MotionPath) {
        QPainterPath way = effect.path();
        if (way.isEmpty()) // people draw it
            way.cubicTo(0, -1, 1, 0, 1, -1);
        paintWay(&painter, way, pixels, color);
        return picture;
    }
    // The page is larger than the picture, so that it shows mostly the star, or a letter where only texts change.
    constexpr double Size = 0.6;
    // A square of 0.6 of the height, in parts of the page. In 64 x 48 pixels that is 28.8 each
    // way, so the width is 0.45 and x is 0.275.
    const QRectF place((1 - Size * pixels.height() / pixels.width()) / 2, (1 - Size) / 2, Size * pixels.height() / pixels.width(), Size);
    SlidePart part;
    part.object = 0;
    part.layer = preset.isForText ? SlidePart::Text : SlidePart::Whole;
    const QRectF area(place.x() * pixels.width(), place.y() * pixels.height(), place.width() * pixels.width(), place.height() * pixels.height());
    const QPainterPath outline = preset.isForText ? letter(area) : star(area);
    part.lineHeight = place.height();
    // Cut to the star: discs and diamonds that let it appear are as large as what they uncover.
    part.place = area.toAlignedRect().topLeft();
    part.image = QImage(area.toAlignedRect().size(), QImage::Format_ARGB32_Premultiplied);
    part.image.fill(0);
    QPainter shape(&part.image);
    shape.setRenderHint(QPainter::Antialiasing);
    // The outline is in places of the whole picture, that of the part begins at its own corner.
    shape.translate(-part.place);
    shape.fillPath(outline, color);
    shape.end();
    const SlideTimeLine line(nullptr, timing);
    const double length = line.duration(0, 0);
    // No fifth of a turn, after which a star looks as before, and no disc as large as the star.
    const double middle = preset.kind == KEzuEffect::Entrance ? 0.45 : 0.55;
    // An effect without a finite length is looked at as if it lasted one second.
    const auto looks = line.looks({ { 0, 0, middle * (std::isfinite(length) ? length : MsPerSecond) } }, { place });
    // A faint outline stays behind the effect, so that there is something to see even where the
    // part itself is nearly gone.
    painter.setOpacity(0.3);
    painter.fillPath(outline, color);
    painter.setOpacity(1);
    ObjectLook look = looks.empty() ? ObjectLook() : looks.front();
    // What comes or goes at once has no middle.
    look.isVisible = look.isVisible || length <= 1;
    // Without a theme new colours are unknown; any that differs will do.
    const ObjectLook::Tint other { QColor(0x3A, 0x74, 0xB8), 1 };
    const std::pair<const char *, ObjectLook::Tint ObjectLook::*> tints[] = { { "fillcolor", &ObjectLook::body }, { "style.color", &ObjectLook::text },
        { "stroke.color", &ObjectLook::line } };
    for (const auto &[changed, tint] : tints) {
        if (preset.option == EffectCatalogueEntry::Color && !preset.steps.filter(QLatin1String(changed)).isEmpty())
            look.*tint = other;
    }
    paintAnimatedPart(&painter, part, look, place, pixels, 1);
    // The outline has only been filled so far, so a changed line is drawn round it here.
    if (look.line.strength > 0)
        painter.strokePath(outline, QPen(other.color, qMax(1.0, pixels.height() / 16.0)));
    return picture;
}
