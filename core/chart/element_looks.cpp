// Looks of a chart's elements as values, for everybody who formats shapes.
#include "core/base/units.h"
#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_painter.h"
#include "core/chart/chart_text_frame.h"
#include "core/chart/chart_view.h"
#include "core/chart/extensions.h"
#include "core/chart/page_colors.h"
#include "core/chart/written_texts.h"
#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/shape.h"
#include "core/drawing/theme.h"
#include "core/drawing/theme_agent.h"
#include "core/markup/dml.h"
#include "core/paint/picture_formats.h"

#include <map>

using namespace drawing;

namespace chart {

// The selection belongs to the control in the active context, not to the layer. Without a context,
// or with a control of another kind, the empty reference is returned, which stands for the chart
// as a whole.
PartRef KCTChartLayer::selectedElement() const
{
    auto *self = const_cast<KCTChartLayer *>(this);
    AbstractContext *context = self->getActiveContext();
    auto *control = context ? dynamic_cast<KCTChartLayerControl *>(self->getLayerControl(context)) : nullptr;
    return control ? control->selectedElement() : PartRef();
}

// True says that an element was selected, not that it could be removed; the result of the edit
// isn't passed on.
bool KCTChartLayer::removeSelected()
{
    const PartRef element = selectedElement();
    if (element.part == Part::None)
        return false;
    // What can't go, such as the plot area, doesn't take the whole chart with it either.
    edit([&](Node &root) { return removeElement(root, element) ? S_OK : E_FAIL; });
    // Done after a failed edit too. After a successful one the old reference would name something
    // that is gone.
    if (auto *control = dynamic_cast<KCTChartLayerControl *>(getLayerControl(getActiveContext())))
        control->selectElement({});
    return true;
}

/// Entries of the legend look like what they stand for.
static Node *lookedAt(const Node &root, const PartRef &element, bool make = true)
{
    // In an entry of the legend, group is the number of a trend line of its series. When it is
    // negative, the entry stands for the series itself or one of its points.
    const PartRef named = element.group >= 0 ? PartRef { Part::Trendline, element.series, element.group } : PartRef { Part::Series, element.series, element.point };
    return elementOf(root, element.part == Part::LegendEntry ? named : element, make);
}

// In twips, with a fixed size as long as there is no frame. Looks and words are all looked up in
// the scene of this size, so they speak of the same layout.
QSizeF KCTChartLayer::shownSize() const
{
    return frame() ? frame()->extents() / EmuPerTwip : QSizeF(8000, 5000);
}

// Asks the painted scene first, so that colours nobody wrote down, which the painter chose, are
// found as well. Only what isn't painted is read from the markup.
SceneItem KCTChartLayer::lookOf(const PartRef &element) const
{
    const PartRef wanted = element.part == Part::None ? PartRef { Part::ChartArea } : element;
    // Held until the end, as found points into its items.
    const auto painted = scene(shownSize());
    const SceneItem *found = nullptr;
    // An item of exactly the wanted point wins at once. For a whole series, so does a point
    // without an element of its own, since it looks like the series. If the first column is red by
    // itself and the second isn't, the second is taken; if all have their own look, the first one
    // is.
    for (const SceneItem &item : painted->items) {
        // What the wanted reference leaves open matches anything. An item without a point stays in
        // the running for a wanted point, as a line may be painted in one piece for the whole
        // series.
        if (item.of.part != wanted.part || (wanted.series >= 0 && item.of.series != wanted.series)
            || (wanted.point >= 0 && item.of.point != wanted.point && item.of.point >= 0) || (wanted.axis && item.of.axis != wanted.axis)
            || (wanted.group >= 0 && item.of.group != wanted.group))
            continue;
        // A red column doesn't look like its series, nor the series like it.
        if (item.of.point == wanted.point || (wanted.point < 0 && !elementOf(shown(), item.of)))
            return item;
        found = found ? found : &item;
    }
    return found ? *found : ownLookOf(wanted);
}

// The look as it is written, for elements that aren't painted. Nothing is made in the markup for
// this: an element without c:spPr, or with an empty one, gives an empty look.
SceneItem KCTChartLayer::ownLookOf(const PartRef &element) const
{
    const Node *node = lookedAt(shown(), element, false), *look = node ? node->find("c:spPr") : nullptr;
    QByteArray markup;
    if (look) {
        for (const auto &part : look->children())
            markup += part->toFragment();
    }
    return markup.isEmpty() ? SceneItem() : readLook(markup, pictures().source);
}

/// What others see and set has the colours of the page.
template <class Value> static Value carried(const Value &value, IThemeAgent *from, IThemeAgent *to)
{
    // Values stay as they are when one of the themes is missing or both are the same. Getters
    // carry from the chart's theme to that of the page, setters the other way round; a mix-up
    // would change scheme colours on each round trip.
    return from == to || !from || !to || value.isNull() ? value : inColors(value, carried(from->colorInterpreter(), to->colorInterpreter()));
}

Fill KCTChartLayer::fillOf(const PartRef &element) const
{
    const Fill fill = lookOf(element).fill;
    // Callers get a definite "no fill" instead of a null one, which setFill would write as empty
    // markup.
    return fill.isNull() ? Fill(Fill::No) : carried(fill, theme(), pageTheme());
}

Outline KCTChartLayer::lineOf(const PartRef &element) const
{
    Outline line = carried(lookOf(element).line, theme(), pageTheme());
    if (line.fill().isNull())
        line.setFill(Fill::No);
    return line;
}

EffectList KCTChartLayer::effectsOf(const PartRef &element) const
{
    EffectList effects = lookOf(element).effects;
    if (effects.isNull() && element.part == Part::Series && element.point >= 0) // all columns cast one shadow
        effects = lookOf({ Part::Series, element.series }).effects;
    return carried(effects, theme(), pageTheme());
}

// Gives the id by which the chart's part refers to a picture, and adds the picture as a part if
// needed. Empty when there is no chart part, or the picture has no bytes or no known format;
// setFill then fails before it edits anything.
QString KCTChartLayer::relate(const IKBlipAtom *picture)
{
    const zav::RawParts::Part *chart = chartPart();
    const zbase::ByteSourcePtr bytes = picture ? const_cast<IKBlipAtom *>(picture)->source() : nullptr;
    const zpt::PictureFormat *format = picture ? zpt::pictureFormatOfBlip(picture->type()) : nullptr;
    if (!chart || !bytes || !format)
        return {};
    // Related parts are kept under the name of the chart's part, "#" and their id, so what follows
    // this beginning is the id.
    const QString begin = chart->owner + QLatin1Char('#');
    QStringList taken;
    for (const zav::RawParts::Part &part : parts().parts()) {
        if (!part.owner.startsWith(begin))
            continue;
        if (part.bytes == bytes)
            return part.owner.mid(begin.size());
        // Ids of all related parts are gathered, not just those of pictures, because an id has to
        // be unique within the chart's part.
        taken.append(part.owner.mid(begin.size()));
    }
    QString id;
    // Takes the lowest free number: with rId1 and rId3 taken it is rId2. The empty id lets the
    // loop run at least once.
    for (int number = 1; id.isEmpty() || taken.contains(id); ++number)
        id = QStringLiteral("rId%1").arg(number);
    replacePart(begin + id, { begin + id, QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships/image"),
        QLatin1String(format->contentType),
        zbase::byteSource(bytes->read(), QStringLiteral("ppt/media/image1.") + QLatin1String(format->name)) });
    return id;
}

/// What the writers of shapes make of a value, without their declarations.
template <class Write> static QByteArray markupOf(Write &&write)
{
    xml::Writer out;
    dml::WriteContext c { out };
    out.start("a:x");
    write(c);
    const QByteArray all = out.finish();
    // The wrapping element is cut off again; its opening tag is 5 characters long. If neither tag
    // is found, begin is 4 and end is -1, which gives empty markup.
    const int begin = all.indexOf("<a:x>") + 5, end = all.lastIndexOf("</a:x>");
    return end < begin ? QByteArray() : all.mid(begin, end - begin);
}

/// set: one of the functions that put a look into an element.
static HRESULT putLook(Node &root, const PartRef &element, const QByteArray &markup, void (*set)(Node &, const QByteArray &))
{
    // Makes the element if the markup has none yet, as a look can be set on something that was
    // automatic so far.
    Node *node = lookedAt(root, element);
    if (!node)
        return E_FAIL;
    set(*node, markup);
    // What is said for all goes for each point and label that says it itself.
    for (const char *single : { "c:dPt", "c:dLbl" }) {
        for (Node *each : node->all(single)) {
            // Points and labels without a look of their own follow the whole anyway, so nothing is
            // written into them.
            if (each->find("c:spPr"))
                set(*each, markup);
        }
    }
    return S_OK;
}

// One edit for one look. Where several looks belong together, as in setFill, the other overload is
// called within a shared edit.
static HRESULT putLook(KCTChartLayer &chart, const PartRef &element, const QByteArray &markup, void (*set)(Node &, const QByteArray &))
{
    return chart.edit([&](Node &root) { return putLook(root, element, markup, set); });
}

/// The same colour, more or less transparent.
static bool hasOtherOpacity(const Fill &before, const Fill &now)
{
    const auto opaque = [](Color color) {
        color.setOpacity(1);
        return color;
    };
    // Red and half transparent red count, red and blue don't, nor do two equal colours.
    return before.type() == FillSolid && now.type() == FillSolid && before.color() != now.color() && opaque(before.color()) == opaque(now.color());
}

HRESULT KCTChartLayer::setFill(const PartRef &element, const Fill &fill)
{
    if (fill.type() == FillBackground)
        return putLook(*this, element, {}, showGround);
    if (fill.type() == FillGroup)
        return E_NOTIMPL;
    // Callers speak in the colours of the page, the markup in those of the chart, so every fill is
    // carried over before it is written. A null fill becomes empty markup.
    const auto written = [this](const Fill &fill) {
        return fill.isNull() ? QByteArray() : markupOf([&](dml::WriteContext &c) { dml::writeFill(c, carried(fill, pageTheme(), theme())); });
    };
    QByteArray markup = written(fill);
    // The id that the writer put in means nothing to the chart's part. It is replaced by one from
    // relate, between the quotes: the text searched for is 9 characters long, so the id begins
    // right after it.
    const int picture = markup.indexOf("r:embed=\"");
    if (picture >= 0) {
        const int begin = picture + 9, end = markup.indexOf('"', begin);
        const QString id = relate(fill.blip().blipAtom());
        if (id.isEmpty())
            return E_FAIL;
        markup.replace(begin, end - begin, id.toLatin1());
    }
    // Slices and columns with other colours than their series keep them when all become transparent, and what has none stays empty.
    std::map<int, Fill> others;
    // Has to be found out before the edit, while the scene still shows the old fills.
    const bool isForAll = element.part == Part::Series && element.point < 0 && hasOtherOpacity(fillOf(element), fill);
    for (const SceneItem &item : isForAll ? scene(shownSize())->items : std::vector<SceneItem>()) {
        // Only plain colours and empty points are kept. Gradients, pictures and the like take the
        // fill of the series.
        const bool isPlain = item.fill.type() == FillSolid || (item.fill.type() == FillNone && item.style.isNull());
        if (item.of.part != Part::Series || item.of.series != element.series || item.of.point < 0 || !isPlain || others.count(item.of.point))
            continue;
        Color color = item.fill.color();
        color.setOpacity(fill.color().opacity());
        // Brought into page colours, because written carries them back to the chart's. A red
        // column in a blue series that becomes half transparent is noted here as half transparent
        // red.
        others[item.of.point] = item.fill.type() == FillSolid ? carried(Fill(color), theme(), pageTheme()) : item.fill;
    }
    return edit([&](Node &root) {
        // The series goes first, since putLook also overwrites points that have their own look;
        // the loop below then gives them back theirs. Points that equal the new fill are left out,
        // so they don't get an element for nothing. All of it is one edit.
        const HRESULT result = putLook(root, element, markup, chart::setFill);
        for (const auto &[point, own] : others) {
            if (SUCCEEDED(result) && own != fill)
                putLook(root, { Part::Series, element.series, point }, written(own), chart::setFill);
        }
        return result;
    });
}

// A null line becomes empty markup. The same goes for effects, body and space below.
HRESULT KCTChartLayer::setLine(const PartRef &element, const Outline &line)
{
    const QByteArray markup = line.isNull() ? QByteArray() : markupOf([&](dml::WriteContext &c) { dml::writeOutline(c, "a:ln", carried(line, pageTheme(), theme())); });
    return putLook(*this, element, markup, chart::setLine);
}

HRESULT KCTChartLayer::setEffects(const PartRef &element, const EffectList &effects)
{
    const QByteArray markup = effects.isNull() ? QByteArray() : markupOf([&](dml::WriteContext &c) { dml::writeEffects(c, carried(effects, pageTheme(), theme())); });
    return putLook(*this, element, markup, chart::setEffects);
}

HRESULT KCTChartLayer::setBody(const PartRef &element, const Shape3D &body)
{
    return putLook(*this, element, body.isNull() ? QByteArray() : markupOf([&](dml::WriteContext &c) { dml::writeShape3D(c, carried(body, pageTheme(), theme())); }), chart::setBody);
}

HRESULT KCTChartLayer::setSpace(const PartRef &element, const Scene3D &space)
{
    // Unlike the others this isn't carried between themes: a scene is made of camera and lights,
    // which have no colours.
    return putLook(*this, element, space.isNull() ? QByteArray() : markupOf([&](dml::WriteContext &c) { dml::writeScene3D(c, space); }), chart::setSpace);
}

/// Themes leave a place for the colour of whoever uses their styles.
static ColorChange inPlaceOf(const Color &own)
{
    // Keeps its own copy of the colour, as callers pass temporary ones. Other colours of the theme
    // come back unchanged. Changes made to the placeholder are added after those of the own
    // colour, so a darkened placeholder gives a darkened own colour.
    return [own](const Color &color) {
        if (color.type() != Color::TypeScheme || color.getScheme() != Color::PlaceholderColor)
            return color;
        Color result = own;
        for (const Color::Transform &change : color.transforms())
            result.addTransform(change.operation, change.value);
        return result;
    };
}

/// That of headings or texts in the theme, for all scripts.
static void setFontIn(Node &format, FontCollectionIndex font)
{
    // These names point to the theme's fonts, such as "+mj-lt" for Latin headings, so the words
    // follow when the theme gets other fonts.
    for (const auto &[name, script] : { std::pair { "a:latin", "lt" }, { "a:ea", "ea" }, { "a:cs", "cs" } })
        format.make(name)->setAttribute("typeface", QLatin1String(font == FontMajor ? "+mj-" : "+mn-") + QLatin1String(script));
}

// Applies only those parts that the style names or that come as ownLine and ownEffects; the rest
// of the look stays. Each part is an edit of its own. Without a theme for the page there is
// nothing to look the indices up in, and nothing changes.
void KCTChartLayer::setStyle(const PartRef &element, const ShapeStyle &style, const Outline *ownLine, const EffectList *ownEffects)
{
    IThemeAgent *theme = pageTheme();
    if (!theme)
        return;
    // An index of 0 means no fill, which differs from a missing index: that leaves the fill alone.
    if (style.fillIndex())
        setFill(element, *style.fillIndex() ? inColors(theme->fillAt(int(*style.fillIndex())), inPlaceOf(style.fillRefColor())) : Fill(Fill::No));
    if (style.lineIndex() || ownLine) {
        Outline line = ownLine ? *ownLine : theme->lineAt(int(*style.lineIndex()));
        // A line passed in keeps its fill even if the style's index is 0; one from the theme loses
        // it then.
        line.setFill(ownLine || *style.lineIndex() ? inColors(line.fill(), inPlaceOf(style.lineRefColor())) : Fill(Fill::No));
        setLine(element, line);
    }
    if (style.effectsIndex() || ownEffects)
        setEffects(element, inColors(ownEffects ? *ownEffects : theme->effectAt(int(*style.effectsIndex())), inPlaceOf(style.effectsRefColor())));
    // Body and space come from the theme by index, even where the effects themselves were passed
    // in.
    if (style.effectsIndex()) {
        setBody(element, inColors(theme->shape3dAt(int(*style.effectsIndex())), inPlaceOf(style.effectsRefColor())));
        setSpace(element, theme->scene3dAt(int(*style.effectsIndex())));
    }
    if (const Color words = style.fontReference().color(); !words.isEmpty())
        setInk(element, words);
    const FontCollectionIndex font = style.fontReference().index();
    if (font == FontNone || wordsOf(element).empty())
        return;
    edit([&](Node &root) {
        // Here elementOf is asked directly: an entry of the legend has words of its own, while
        // lookedAt would lead to the series.
        Node *node = elementOf(root, element, true);
        for (Node *format : node ? runFormats(*node) : std::vector<Node *>())
            setFontIn(*format, font);
        return node ? S_OK : E_FAIL;
    });
}

// ----------------------------------------------------------------------------------------------------------------- words

Color KCTChartLayer::inkOf(const PartRef &element) const
{
    // The first text speaks for all. It has at least one run, as wordsOf leaves out texts without
    // any.
    const std::vector<const SceneText *> words = wordsOf(element);
    if (words.empty())
        return Color(Color::Text1);
    // A colour found for the text goes before that of its run. It is bare markup, so it is wrapped
    // in a solid fill for readLook.
    const char *found = foundColorsOf(*words.front(), theme()).text;
    const Fill ink = found ? readLook("<a:solidFill>" + QByteArray(found) + "</a:solidFill>").fill : words.front()->runs.front().fill;
    return carried(ink, theme(), pageTheme()).color();
}

// Gives every run format of the element the same colour, so differences between its words are
// lost. Elements without words are left alone, and so get no markup made for them.
void KCTChartLayer::setInk(const PartRef &element, const Color &color)
{
    if (wordsOf(element).empty())
        return;
    const QByteArray fill = markupOf([&](dml::WriteContext &c) { dml::writeFill(c, carried(Fill(color), pageTheme(), theme())); });
    edit([&](Node &root) {
        Node *node = elementOf(root, element, true);
        for (Node *format : node ? runFormats(*node) : std::vector<Node *>())
            setFillIn(*format, fill);
        return node ? S_OK : E_FAIL;
    });
}

/// The element that says how these words look.
static PartRef ownerOf(const PartRef &of)
{
    // Entries share the format of their legend, labels of points that of their series' labels.
    // Everything else stands for itself.
    if (of.part == Part::LegendEntry)
        return { Part::Legend };
    return of.part == Part::Labels ? PartRef { Part::Labels, of.series } : of;
}

// The pointers lead into the scene's texts, so they are good only as long as that scene is.
std::vector<const SceneText *> KCTChartLayer::wordsOf(const PartRef &element) const
{
    const bool all = element.part == Part::None || element.part == Part::ChartArea;
    std::vector<const SceneText *> words;
    for (const SceneText &text : scene(shownSize())->texts) {
        const PartRef owner = ownerOf(text.of);
        // Equations of trend lines and words that somebody drew over the chart have formats of their own.
        const bool isFormatted = owner.part != Part::None && owner.part != Part::Trendline && !text.runs.empty();
        // A single label is found by its own reference as well as by that of all labels of its
        // series.
        if (isFormatted && (all || owner == element || text.of == element))
            words.push_back(&text);
    }
    return words;
}

std::vector<AbstractTextFrame *> KCTChartLayer::innerTexts()
{
    const PartRef selected = selectedElement();
    const bool all = selected.part == Part::None;
    constexpr size_t Most = 1000; // buttons ask for them all the time, and nobody can read more
    std::vector<AbstractTextFrame *> texts = all ? writtenTexts(*this, Most) : std::vector<AbstractTextFrame *>();
    std::vector<PartRef> owners;
    const auto shown = scene(shownSize()); // has the words, while frames of text that are made below let it be laid out anew
    for (const SceneText *text : wordsOf(selected)) {
        // For the whole chart, texts with a common owner give one frame, so ten labels of a series
        // count once. With a selection, all its words belong to the selected element.
        const PartRef owner = all ? ownerOf(text->of) : selected;
        if (owners.size() >= Most || std::find(owners.begin(), owners.end(), owner) != owners.end())
            continue;
        owners.push_back(owner);
        KCTTextFrame *frame = textFrame(owner);
        if (frame && std::find(texts.begin(), texts.end(), frame) == texts.end())
            texts.push_back(frame);
    }
    // The frame for the chart as a whole comes last, and only after others: a chart without texts
    // gives an empty list.
    if (all && !texts.empty())
        texts.push_back(textFrame({}));
    return texts;
}

bool KCTChartLayer::hasTextsLike(const IAlikeContent &other) const
{
    // Texts depend on markup, size and theme, so all three must be equal. Content of another kind
    // never matches.
    const auto *chart = dynamic_cast<const KCTChartLayer *>(&other);
    return chart && chart->shownSize() == shownSize() && chart->markup() == markup() && chart->theme(nullptr) == theme(nullptr);
}

}
