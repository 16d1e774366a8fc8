// Looks of chart elements: the formats of shapes work on them, and the older members stand on these.
#include "vyn/automation/charts/chart_texts.h"

#include "core/base/units.h"
#include "core/chart/chart_view.h"
#include "core/chart/extensions.h"
#include "core/chart/part_formats.h"
#include "core/drawing/angle.h"
#include "core/drawing/shape_types.h"
#include "core/drawing/theme_agent.h"
#include "core/markup/dml.h"
#include "vyn/automation/shapes/formats/color_format.h"
#include "vyn/automation/shapes/formats/effect_formats.h"
#include "vyn/automation/shapes/formats/fill_format.h"
#include "vyn/automation/shapes/formats/line_format.h"
#include "vyn/automation/shapes/formats/picture_format.h"
#include "vyn/automation/shapes/formats/three_d_format.h"

using namespace chart;
using namespace oldapi;
using drawing::Color;
using drawing::Fill;
using drawing::Outline;

// VariantCopy() clears its target first, and the caller's variant may hold anything until then,
// hence the VariantInit(). The caller gets a copy of its own of texts and arrays.
HRESULT giveVariant(VARIANT *result, const KVariant &value)
{
    if (!result)
        return E_INVALIDARG;
    VariantInit(result);
    return VariantCopy(result, &value);
}

// Makes a one-dimensional array of variants whose first index is 1, not 0. An empty list gives an
// array without elements. The new elements start as VT_EMPTY, so VariantCopy() may write straight
// over them.
KVariant arrayOf(const std::vector<KVariant> &values)
{
    KVariant array;
    array.parray = SafeArrayCreateVector(VT_VARIANT, 1, uint32_t(values.size()));
    array.vt = VT_ARRAY | VT_VARIANT;
    auto *cells = static_cast<VARIANT *>(array.parray->pvData);
    for (size_t i = 0; i < values.size(); ++i)
        VariantCopy(&cells[i], &values[i]);
    return array;
}

// ----------------------------------------------------------------------------------------------------------------- place

HRESULT placePart(Node &element, const KCTChartLayer *chart, const PartRef &part, int placing)
{
    // Writes down the place the part has at this moment, so it doesn't jump when it stops being
    // placed automatically.
    if (placing == PlacedByHand)
        return movePart(element, chart, part, placeOfPart(chart, part));
    // An element without c:layout is placed by the chart itself.
    element.remove("c:layout");
    return placing == PlacedByItself ? S_OK : E_FAIL;
}

// The order counts: turnWords() writes the first entry with the wanted turn, so downwards becomes
// "vert" and stacked "wordArtVert". The later entries for the same turns serve for reading.
static constexpr struct {
    const char *way;
    ChartTurn turn;
} kTurns[] = { { "vert270", TurnUpwards }, { "vert", TurnDownwards }, { "wordArtVert", TurnStacked }, { "eaVert", TurnDownwards }, { "mongolianVert", TurnStacked } };

// The turn of an element as its markup tells it: one of the named turns, or degrees from -90 to
// 90, counted against the clock. The body of its own words goes before that of its text
// properties.
int turnOf(const Node &element)
{
    const Node *body = element.find("c:tx/c:rich/a:bodyPr");
    body = body ? body : element.find("c:txPr/a:bodyPr");
    for (const auto &each : kTurns) {
        if (body && body->attribute("vert") == QLatin1String(each.way))
            return each.turn;
    }
    // Markup turns with the clock in 60000ths of a degree, scripts count the other way.
    // rot="-2700000" gives 45. A named way was already answered above, so rot matters just where
    // vert names none of them. Zero and anything beyond 90 degrees count as level.
    const int degrees = body ? -body->attribute("rot").toInt() / drawing::Angle::PerDegree : 0;
    return degrees && std::abs(degrees) <= 90 ? degrees : int(TurnLevel);
}

// Level in the markup may just mean that nothing was said, and the drawn words can still be turned
// to fit. So in that case the first words in the scene are asked, with the sign changed to that of
// scripts.
int shownTurn(const KCTChartLayer *chart, const PartRef &part)
{
    const Node *element = findPart(chart->shown(), part, false);
    const int turn = element ? turnOf(*element) : int(TurnLevel);
    const auto words = turn == TurnLevel ? chart->wordsOf(part) : std::vector<const SceneText *>();
    const int degrees = words.empty() ? 0 : -qRound(words.front()->rotation);
    return degrees ? degrees : turn;
}

// The counterpart of turnOf(). False means the turn is neither a named one nor within 90 degrees,
// and then the element hasn't been touched.
bool turnWords(Node &element, int turn)
{
    const char *way = "horz";
    // Once a way is found the comparison with "horz" fails, so the first match stays.
    for (const auto &each : kTurns)
        way = each.turn == turn && strcmp(way, "horz") == 0 ? each.way : way;
    const bool isWay = strcmp(way, "horz") != 0 || turn == TurnLevel;
    if (!isWay && std::abs(turn) > 90)
        return false;
    runFormats(element);
    // Words of its own carry the turn in c:rich. Elements without such words, like axes, get it in
    // c:txPr, which is made if needed.
    Node *rich = element.find("c:tx/c:rich"), *body = (rich ? rich : element.make("c:txPr"))->make("a:bodyPr");
    body->setAttribute("vert", way);
    // A named way sets rot back to 0, or an older angle would be added to it. A turn of 45 is
    // written as "horz" with -45 degrees.
    body->setAttribute("rot", QString::number(isWay ? 0 : -turn * drawing::Angle::PerDegree));
    return true;
}

// The words of a part as plain text: from its markup if it has some, otherwise from what the drawn
// chart shows, such as a title taken from a cell.
QString shownWords(const KCTChartLayer *chart, const PartRef &part)
{
    QByteArray markup;
    const Node *element = elementOf(chart->shown(), part), *rich = element ? element->find("c:tx/c:rich") : nullptr;
    // Fields hold a stored text that may differ from what is shown, so rich text with a field is
    // left to the scene.
    for (const Node *paragraph : rich && !rich->toFragment().contains("<a:fld") ? rich->all("a:p") : std::vector<Node *>())
        markup += paragraph->toFragment();
    QString text = plainText(markup);
    constexpr QSizeF Roomy(12000, 8000);
    // The scene is asked for just when the markup gave nothing. Both sides of the choice make a
    // vector by value, so the loop runs over a copy that outlives the scene.
    for (const SceneText &shown : markup.isEmpty() ? chart->scene(Roomy)->texts : std::vector<SceneText>()) {
        const bool isPart = shown.of == part;
        text += isPart ? shown.whole : QString();
        // The runs are joined only where no whole text is given, otherwise the words would appear
        // twice.
        for (const SceneText::Run &run : isPart && shown.whole.isEmpty() ? shown.runs : std::vector<SceneText::Run>())
            text += run.text;
    }
    return text;
}

// Scripts see paragraph breaks as a carriage return. changeWords() turns them back, so a text that
// was read can be written again.
QString wordsForScripts(const KCTChartLayer *chart, const PartRef &part)
{
    return shownWords(chart, part).replace(QLatin1Char('\n'), QLatin1Char('\r'));
}

// Words taken from a cell are given as a reference with "=" in front, the form that changeWords()
// reads as one. Other words come as they are.
QString formulaOfWords(const KCTChartLayer *chart, const PartRef &part)
{
    const Node *element = elementOf(chart->shown(), part), *formula = element ? element->find("c:tx/c:strRef/c:f") : nullptr;
    return formula ? QLatin1Char('=') + formula->text() : wordsForScripts(chart, part);
}

// Needs a view of the chart that is active and has a chart control. Without a chart or such a view
// there is nothing to select in, and it fails.
HRESULT selectPart(KCTChartLayer *chart, const PartRef &part)
{
    AbstractVisual *shown = chart ? chart->getActiveVisual() : nullptr;
    auto *control = shown ? dynamic_cast<KCTChartLayerControl *>(shown->getLayerControl()) : nullptr;
    if (!control)
        return E_FAIL;
    control->selectElement(part);
    return S_OK;
}

// --------------------------------------------------------------------------------------------------------------- formats

namespace {

/// Members that are declared with a plainer type hand out the object itself.
template <class Object, class Face> HRESULT asFace(IKCoreObject *parent, KCTChartLayer *chart, const PartRef &part, Face **result)
{
    // A missing place for the result is reported before a missing chart. The object is first held
    // by its own type, as createFormat() asks for it, and the assignment then converts it to the
    // plainer one.
    if (!result || !chart)
        return result ? E_ACCESSDENIED : E_INVALIDARG;
    Object *object = nullptr;
    const HRESULT hr = createFormat<Object>(parent, formatsOf(chart, part), &object);
    *result = object;
    return hr;
}

// The number scripts use has red in the lowest byte: red 255, green 128, blue 0 gives 255 + 128 *
// 256 = 33023. Without a theme, or with a colour that can't be worked out, it is 0, which is
// black.
int rgbOf(const KCTChartLayer *chart, const Color &color)
{
    drawing::IThemeAgent *theme = chart->theme();
    const QColor rgb = theme ? color.toRgb(theme->colorInterpreter()) : QColor();
    return rgb.isValid() ? rgb.red() | rgb.green() << 8 | rgb.blue() << 16 : 0;
}

// Floating types are refused even when their value is whole, so 255 as a double doesn't pass.
bool isInteger(const VARIANT &value)
{
    const VariantArg number(value);
    return number.isNumber() && number.type() != VT_R4 && number.type() != VT_R8;
}

/// True or false, or something that can be read as one of them.
bool isTruth(const VARIANT &value)
{
    // toBool() falls back to its argument when it can't read the value. The two answers therefore
    // agree exactly when the value was readable.
    return VariantArg(value).toBool(true) == VariantArg(value).toBool(false);
}

// The reverse of rgbOf(): 33023 gives 255, 128 and 0. Bits above the lowest 24 are dropped.
Color colorOf(int rgb)
{
    return Color::fromQColor(QColor(rgb & 0xFF, rgb >> 8 & 0xFF, rgb >> 16 & 0xFF));
}

/// The width and so on of a line that doesn't show are none, and ends that nobody knows change nothing.
class KCTApiLineFormat : public KVynLineFormat {
public:
    // Hidden lines answer here without asking the base class, which would tell the values still
    // stored for them.
    HRESULT get_Style(ZavLineStyle *result) override { return isHidden(result, zavLineStyleMixed) ? S_OK : KVynLineFormat::get_Style(result); }
    HRESULT get_Transparency(float *result) override { return isHidden(result, NoNumber) ? S_OK : KVynLineFormat::get_Transparency(result); }
    HRESULT get_Weight(float *result) override { return isHidden(result, NoNumber) ? S_OK : KVynLineFormat::get_Weight(result); }
// S_FALSE is a success code, so a script that writes a value out of range goes on without an error
// and the line stays as it is. A DashStyle of 13 is dropped, 12 is passed on.
#define LIMITED(Name, Type, last)                                                                                      \
    HRESULT put_##Name(Type value) override { return value < 1 || value > last ? S_FALSE : KVynLineFormat::put_##Name(value); }
    LIMITED(BeginArrowheadLength, ZavArrowheadLength, 3)
    LIMITED(BeginArrowheadStyle, ZavArrowheadStyle, 6)
    LIMITED(BeginArrowheadWidth, ZavArrowheadWidth, 3)
    LIMITED(EndArrowheadLength, ZavArrowheadLength, 3)
    LIMITED(EndArrowheadStyle, ZavArrowheadStyle, 6)
    LIMITED(EndArrowheadWidth, ZavArrowheadWidth, 3)
    LIMITED(DashStyle, ZavLineDashStyle, 12)
#undef LIMITED

private:
    static constexpr float NoNumber = -2147483904.f;
    template <class T> bool isHidden(T *result, T none)
    {
        ZavTriState isShown = zavTrue;
        // Whether the line shows is asked anew each time. A null result or a failing get_Visible()
        // counts as not hidden, which leaves the answer to the base class.
        const bool is = result && get_Visible(&isShown) == S_OK && isShown == zavFalse;
        if (is)
            *result = none;
        return is;
    }
};

// Hands out the formats of one chart part. Each getter makes a new format object on the same part,
// so what is written through one is seen through the next.
class KVynChartFormat : public KChartObject<KCoreObject<vynoldapi::ChartFormat>> {
    CHART_INTERFACES(KVynChartFormat, ChartFormat)
    HRESULT get_Fill(ZavFillFormat **result) override
    {
        // What can be filled of a line are the signs at its points.
        const Node *series = element() && part().part == Part::Series ? findSeries(chart()->shown(), part().series) : nullptr;
        // The series itself doesn't say how it is drawn. That is the name of the group that holds
        // it.
        const Node *group = series ? groupOf(chart()->shown(), series) : nullptr;
        const bool isLine = group && (group->is("c:lineChart") || group->is("c:scatterChart"));
        return isLine ? ofMarker<KVynFillFormat>(result) : asFace<KVynFillFormat>(this, chart(), part(), result);
    }
    HRESULT get_Glow(ZavGlowFormat **result) override { return asFace<KVynGlowFormat>(this, chart(), part(), result); }
    HRESULT get_Line(ZavLineFormat **result) override { return asFace<KCTApiLineFormat>(this, chart(), part(), result); }
    HRESULT get_PictureFormat(ZavPictureFormat **result) override { return asFace<KVynPictureFormat>(this, chart(), part(), result); }
    HRESULT get_Shadow(ZavShadowFormat **result) override { return asFace<KVynShadowFormat>(this, chart(), part(), result); }
    HRESULT get_SoftEdge(ZavSoftEdgeFormat **result) override { return asFace<KVynSoftEdgeFormat>(this, chart(), part(), result); }
    HRESULT get_TextFrame2(ZavTextFrame2 **result) override { return VynChartShapeTreeApiFactory::CreateChartTextFrame2(this, chart(), part(), result); }
    HRESULT get_ThreeD(ZavThreeDFormat **result) override { return asFace<KVynThreeDFormat>(this, chart(), part(), result); }
    HRESULT get_ElementFill(ZavFillFormat **result) override { return get_Fill(result); }
    HRESULT get_MarkerFill(ZavFillFormat **result) override { return ofMarker<KVynFillFormat>(result); }
    HRESULT get_MarkerLine(ZavLineFormat **result) override { return ofMarker<KCTApiLineFormat>(result); }
    HRESULT get_AutoShapeType(ZavAutoShapeType *result) override
    {
        // A shape of its own is something only data labels have here. For other parts the member
        // counts as not implemented.
        if (part().part != Part::Labels)
            return E_NOTIMPL;
        return read(result, [](const Node &labels) {
            // The form of a label stands in its extension, apart from its ordinary shape
            // properties. Labels without one are plain rectangles.
            const Node *extension = extensionOf(labels, kLabelExtension), *form = extension ? extension->find("c15:spPr/a:prstGeom") : nullptr;
            int type = 1;
            DmlConvertToZavShapeType(form ? drawing::presetShapeTypeFromName(form->attribute("prst").toLatin1()) : drawing::ShapeRect, &type);
            return ZavAutoShapeType(type);
        });
    }
    HRESULT put_AutoShapeType(ZavAutoShapeType value) override
    {
        int preset = 0;
        if (part().part != Part::Labels)
            return E_NOTIMPL;
        // The type is converted before the change begins, so an unknown one fails without touching
        // the chart.
        const HRESULT hr = convertToDmlShapeType(int(value), &preset);
        return FAILED(hr) ? hr : change("AutoShapeType", value, [&](Node &labels, Node &) {
            return setLabelForm(labels, drawing::presetShapeName(drawing::PresetShapeType(preset))), S_OK;
        });
    }

private:
    /// Only lines and scattered points have signs at their points.
    template <class Object, class Face> HRESULT ofMarker(Face **result)
    {
        const Node *series = element() && part().part == Part::Series ? findSeries(chart()->shown(), part().series) : nullptr;
        // The group's name decides whether c:marker may stand in its series, so a column chart
        // answers E_ACCESSDENIED. The point is carried over, so the signs of a single point can be
        // formatted as well.
        return series && allowsInSeries(groupOf(chart()->shown(), series)->name(), "c:marker")
            ? asFace<Object>(this, chart(), { Part::Marker, part().series, part().point }, result)
            : E_ACCESSDENIED;
    }
};

// ---------------------------------------------------------------------------------------------------- the older members

/// Its colour is one of a fill.
class KVynChartColorFormat : public KChartObject<KCoreObject<vynoldapi::ChartColorFormat>> {
    CHART_INTERFACES(KVynChartColorFormat, ChartColorFormat)
    void setColor(ZavColorFormat *color) { m_color = color; }
    // The colour members only pass on to the colour set by setColor(), so it must be set before
    // the object is handed out.
    HRESULT get_SchemeColor(int32_t *result) override { return m_color->get_SchemeColor(result); }
    HRESULT put_SchemeColor(int32_t value) override { return m_color->put_SchemeColor(value); }
    HRESULT get_RGB(int32_t *result) override { return m_color->get_RGB(result); }
    HRESULT put_RGB(int32_t value) override { return m_color->put_RGB(value); }
    HRESULT get_Type(int32_t *result) override
    {
        // The answer is the same for every colour, and the element isn't looked at. Going through
        // read() treats it like the other getters of chart objects.
        constexpr int32_t Scheme = 2;
        return read(result, [](const Node &) { return Scheme; });
    }

private:
    // Holds its own reference, as the fill object it came from is let go when
    // KVynChartFillFormat::color() returns.
    zbase::tv_stdptr<ZavColorFormat> m_color;
};

// The older fill members, each done by the newer fill format of the same part. This object keeps
// no state of its own about the fill.
class KVynChartFillFormat : public KChartObject<KCoreObject<vynoldapi::ChartFillFormat>> {
    CHART_INTERFACES(KVynChartFillFormat, ChartFillFormat)
    template <class Call> HRESULT with(Call &&call)
    {
        // The fill format lives for this one call. Its failure goes straight to the script, and
        // `call` can count on a fill.
        zbase::tv_stdptr<ZavFillFormat> fill;
        const HRESULT hr = asFace<KVynFillFormat>(this, chart(), part(), static_cast<ZavFillFormat **>(fill.put()));
        return FAILED(hr) ? hr : call(fill.get());
    }
    HRESULT OneColorGradient(ZavGradientStyle style, int32_t variant, float degree) override { return with([&](ZavFillFormat *fill) { return fill->OneColorGradient(style, variant, degree); }); }
    HRESULT TwoColorGradient(ZavGradientStyle style, int32_t variant) override { return with([&](ZavFillFormat *fill) { return fill->TwoColorGradient(style, variant); }); }
    HRESULT PresetTextured(ZavPresetTexture texture) override { return with([&](ZavFillFormat *fill) { return fill->PresetTextured(texture); }); }
    HRESULT Solid() override { return with([&](ZavFillFormat *fill) { return fill->Solid(); }); }
    HRESULT Patterned(ZavPatternType pattern) override { return with([&](ZavFillFormat *fill) { return fill->Patterned(pattern); }); }
    HRESULT UserPicture(VARIANT file, VARIANT, VARIANT, VARIANT) override 
    {
        // The file must be given as a text. The other three arguments are accepted but have no
        // effect.
        return !VariantArg(file).isText() ? E_INVALIDARG : with([&](ZavFillFormat *fill) { return fill->UserPicture(VariantArg(file).toBstr()); });
    }
    HRESULT UserTextured(BSTR file) override { return with([&](ZavFillFormat *fill) { return fill->UserTextured(file); }); }
    HRESULT PresetGradient(ZavGradientStyle style, int32_t variant, ZavPresetGradientType type) override { return with([&](ZavFillFormat *fill) { return fill->PresetGradient(style, variant, type); }); }
    HRESULT get_BackColor(ZavChartColorFormat **result) override { return color(result, &ZavFillFormat::get__BackColor); }
    HRESULT get_ForeColor(ZavChartColorFormat **result) override { return color(result, &ZavFillFormat::get__ForeColor); }
    HRESULT get_GradientColorType(int32_t *result) override { return with([&](ZavFillFormat *fill) { return fill->get_GradientColorType(result); }); }
    HRESULT get_GradientDegree(float *result) override
    {
        return with([&](ZavFillFormat *fill) {
            ZavFillType type {};
            // The degree has a meaning for gradients alone, so the type is asked first and other
            // fills fail.
            return SUCCEEDED(fill->get_Type(&type)) && type == zavFillGradient ? fill->get_GradientDegree(result) : E_FAIL;
        });
    }
    HRESULT get_PresetGradientType(ZavPresetGradientType *result) override { return with([&](ZavFillFormat *fill) { return fill->get_PresetGradientType(result); }); }
    HRESULT get_TextureType(int32_t *result) override { return with([&](ZavFillFormat *fill) { return fill->get_TextureType(result); }); }
    HRESULT get_GradientStyle(ZavGradientStyle *result) override { return with([&](ZavFillFormat *fill) { return fill->get_GradientStyle(result); }); }
    HRESULT get_GradientVariant(int32_t *result) override { return with([&](ZavFillFormat *fill) { return fill->get_GradientVariant(result); }); }
    HRESULT get_Pattern(ZavPatternType *result) override { return with([&](ZavFillFormat *fill) { return fill->get_Pattern(result); }); }
    HRESULT get_PresetTexture(ZavPresetTexture *result) override { return with([&](ZavFillFormat *fill) { return fill->get_PresetTexture(result); }); }
    HRESULT get_TextureName(BSTR *result) override { return with([&](ZavFillFormat *fill) { return fill->get_TextureName(result); }); }
    HRESULT get_Type(ZavFillType *result) override { return with([&](ZavFillFormat *fill) { return fill->get_Type(result); }); }
    HRESULT get_Visible(ZavTriState *result) override { return with([&](ZavFillFormat *fill) { return fill->get_Visible(result); }); }
    HRESULT put_Visible(ZavTriState value) override { return with([&](ZavFillFormat *fill) { return fill->put_Visible(value); }); }

private:
    // One body for the fore and back colour: `get` says which of the two is asked of the fill.
    HRESULT color(ZavChartColorFormat **result, HRESULT (ZavFillFormat::*get)(ZavColorFormat **))
    {
        return !result ? E_INVALIDARG : with([&](ZavFillFormat *fill) {
            zbase::tv_stdptr<ZavColorFormat> own;
            KVynChartColorFormat *object = nullptr;
            // Each step runs only if the one before succeeded. If the fill gives no colour,
            // `object` is still null, and the script gets null together with the error.
            HRESULT hr = (fill->*get)(own.put());
            hr = FAILED(hr) ? hr : createChartObject<KVynChartColorFormat>(&object, static_cast<IKCoreObject *>(this), chart(), part());
            if (SUCCEEDED(hr))
                object->setColor(own.get());
            *result = object;
            return hr;
        });
    }
};

class KVynChartBorder : public KChartObject<KCoreObject<vynoldapi::ChartBorder>> {
    CHART_INTERFACES(KVynChartBorder, ChartBorder)
    HRESULT get_Color(VARIANT *result) override { return look(result, [this](const Outline &line) { return KVariant(int32_t(rgbOf(chart(), line.fill().color()))); }); }
    HRESULT put_Color(VARIANT value) override
    {
        // A new solid fill replaces whatever filled the line before, a gradient for example. The
        // width of the line stays.
        return !isInteger(value) ? E_INVALIDARG : edit("Color", [&](Outline &line) { line.setFill(Fill(colorOf(VariantArg(value).toLong()))); });
    }
    HRESULT get_LineStyle(VARIANT *result) override
    {
        if (!element())
            return E_ACCESSDENIED;
        const Outline line = chart()->lineOf(part());
        // This must come first: a line that the element says nothing about is automatic, whatever
        // lineOf() makes of it.
        if (!element()->find("c:spPr/a:ln"))
            return giveVariant(result, int32_t(Automatic));
        if (line.fill().type() == drawing::FillNone)
            return giveVariant(result, int32_t(None));
        return with([&](ZavLineFormat *format) {
            static const QHash<int, int> patterns = { { 4, -4124 }, { 7, -4125 }, { 10, -4126 } };
            // Both start as mixed, so a getter that fails leaves a value that matches nothing.
            ZavPatternType pattern = zavPatternMixed;
            ZavLineDashStyle dash = zavLineDashStyleMixed;
            format->get_Pattern(&pattern);
            format->get_DashStyle(&dash);
            // A pattern goes before the dashes. One that the table doesn't have is an error, not a
            // plain line.
            if (pattern != zavPatternMixed)
                return patterns.contains(pattern) ? giveVariant(result, int32_t(patterns[pattern])) : E_FAIL;
            for (const Style &style : kStyles) {
                // Several dashes share one style: 8, 5 and 12 are all read as 4. A dash in no list
                // has no number here, and the member fails.
                if (std::find(std::begin(style.dashes), std::end(style.dashes), int(dash)) != std::end(style.dashes))
                    return giveVariant(result, int32_t(style.number));
            }
            return E_FAIL;
        });
    }
    HRESULT put_LineStyle(VARIANT value) override
    {
        // Values that aren't integers become 0, which is no style and ends in E_INVALIDARG.
        const int wanted = isInteger(value) ? VariantArg(value).toLong() : 0;
        if (wanted == Automatic || wanted == None) {
            return !element() ? E_ACCESSDENIED : apiCall(this, documentOf(chart()), { apiName(), "LineStyle" }, [&] {
                // Starts from a new outline and not from the present one, so earlier colour and
                // width aren't carried over. Automatic writes it as it is, None also takes its
                // fill away.
                Outline line;
                if (wanted == None)
                    line.setFill(Fill::No);
                chart()->setLine(part(), line);
                return S_OK;
            });
        }
        for (const Style &style : kStyles) {
            // Writes the first dash of the style. Style 4 therefore writes dash 8, and
            // get_LineStyle() reads that as 4 again, though a line that had dash 5 has changed.
            if (style.number == wanted)
                return with([&](ZavLineFormat *format) { return format->put_DashStyle(ZavLineDashStyle(style.dashes[0])); });
        }
        return E_INVALIDARG;
    }
    HRESULT get_Weight(VARIANT *result) override
    {
        return look(result, [](const Outline &line) {
            // Any width has to fall into one of four steps, each including its lower end: 0.5
            // points gives 1, 1.5 gives 2, 2.25 gives -4138, and 3 or more gives 4. The widths
            // that put_Weight() writes come back as the number they were set with.
            const double points = line.width() / EmuPerPoint;
            return KVariant(int32_t(points < 1 ? 1 : points < 2 ? 2 : points < 3 ? -4138 : 4));
        });
    }
    HRESULT put_Weight(VARIANT value) override
    {
        // Hairline, thin, medium, thick.
        static const QHash<int, double> widths = { { 1, 0.25 }, { 2, 1 }, { -4138, 2 }, { 4, 3 } };
        // A number that isn't in the table gives 0 points, and so does a value that isn't an
        // integer. Both are refused below.
        const double points = isInteger(value) ? widths.value(VariantArg(value).toLong()) : 0;
        return points > 0 ? edit("Weight", [&](Outline &line) { line.setWidth(points * EmuPerPoint); }) : E_INVALIDARG;
    }

private:
    enum { Automatic = -4105, None = -4142 };
    struct Style {
        int number;
        int dashes[4]; ///< the first one is written
    };
    // Number for scripts and the dashes that are read as it. Put a new dash in one row only, as
    // the first match wins, and at the end, as the first place is what gets written.
    static constexpr Style kStyles[] = { { 1, { 1 } }, { -4118, { 10, 2, 3, 11 } }, { -4115, { 7, 4 } }, { 4, { 8, 5, 12 } }, { 5, { 9, 6 } } };
    template <class Call> HRESULT with(Call &&call)
    {
        // This takes the plain line format and not KCTApiLineFormat, so no values are masked for
        // hidden lines.
        zbase::tv_stdptr<ZavLineFormat> line;
        const HRESULT hr = asFace<KVynLineFormat>(this, chart(), part(), line.put());
        return FAILED(hr) ? hr : call(line.get());
    }
    template <class Get> HRESULT look(VARIANT *result, Get &&get)
    {
        // The answer comes from lineOf(), so it is there even when the element has no line
        // properties of its own.
        return element() ? giveVariant(result, get(chart()->lineOf(part()))) : E_ACCESSDENIED;
    }
    template <class Change> HRESULT edit(const char *method, Change &&change)
    {
        if (!element())
            return E_ACCESSDENIED;
        return apiCall(this, documentOf(chart()), { apiName(), method }, [&] {
            Outline line = chart()->lineOf(part());
            // A line without fill would stay invisible whatever its width, so it first gets the
            // text colour. This stands before change(), which may set another colour.
            if (line.fill().type() == drawing::FillNone)
                line.setFill(Fill(Color(Color::Text1)));
            change(line);
            chart()->setLine(part(), line);
            return S_OK;
        });
    }
};

// The font of all words of a part. Getters take the first answer that forFormats() finds, setters
// write into every format that runFormats() gives, so words in mixed looks become alike.
class KVynChartFont : public KChartObject<KCoreObject<vynoldapi::ChartFont>> {
    CHART_INTERFACES(KVynChartFont, ChartFont)
    HRESULT get_Bold(VARIANT *result) override { return attribute(result, "b", [](const QString &text) { return KVariant(text == QLatin1String("1")); }); }
    HRESULT put_Bold(VARIANT value) override { return !isTruth(value) ? E_INVALIDARG : setAttribute("Bold", "b", VariantArg(value).toBool() ? QStringLiteral("1") : QStringLiteral("0")); }
    HRESULT get_Italic(VARIANT *result) override { return attribute(result, "i", [](const QString &text) { return KVariant(text == QLatin1String("1")); }); }
    HRESULT put_Italic(VARIANT value) override { return !isTruth(value) ? E_INVALIDARG : setAttribute("Italic", "i", VariantArg(value).toBool() ? QStringLiteral("1") : QStringLiteral("0")); }
    // Markup counts sizes in hundredths of a point: "1200" gives 12. Where no format names a size,
    // 10 is answered.
    HRESULT get_Size(VARIANT *result) override { return attribute(result, "sz", [](const QString &text) { return KVariant(text.isEmpty() ? 10.0 : text.toDouble() / 100); }); }
    HRESULT put_Size(VARIANT value) override
    {
        // Anything but a number becomes 0 and fails the range check. A size of 10.5 is stored as
        // 1050.
        const double size = VariantArg(value).isNumber() ? VariantArg(value).toDouble() : 0;
        return size >= 1 && size <= 4000 ? setAttribute("Size", "sz", QString::number(qRound(size * 100))) : E_INVALIDARG;
    }
    // Single and double strikes are "sngStrike" and "dblStrike". "noStrike" ends the same way and
    // has to be ruled out.
    HRESULT get_StrikeThrough(VARIANT *result) override { return attribute(result, "strike", [](const QString &text) { return KVariant(text.endsWith(QLatin1String("Strike")) && text != QLatin1String("noStrike")); }); }
    HRESULT get_Name(VARIANT *result) override
    {
        if (!element())
            return E_ACCESSDENIED;
        // The default is the theme's body font. The search goes on until a format names a latin
        // font.
        QString name = QStringLiteral("+mn-lt");
        forFormats([&](Node &format) {
            if (const Node *latin = format.find("a:latin"))
                name = latin->attribute("typeface");
            return !format.find("a:latin");
        });
        drawing::IThemeAgent *theme = chart()->theme();
        // Names that start with "+" refer to the theme: "+mj" is the font for headings, others the
        // one for body text. Without a theme the reference itself is returned.
        if (const auto *fonts = theme && name.startsWith(QLatin1Char('+')) ? theme->fontScheme() : nullptr) {
            name = (name.startsWith(QLatin1String("+mj")) ? fonts->majorFont() : fonts->minorFont()).latinFont().typeface;
        }
        return giveVariant(result, name);
    }
    HRESULT put_Name(VARIANT value) override
    {
        const QString name = VariantArg(value).isText() ? KVariant(value).toQString() : QString();
        if (name.isEmpty())
            return E_INVALIDARG;
        return change("Name", value, [&](Node &e, Node &) {
            for (Node *format : runFormats(e)) {
                // The name is set for every kind of script. With a:latin alone, East Asian or
                // complex letters would keep their old font.
                for (const char *script : { "a:latin", "a:ea", "a:cs", "a:sym" })
                    format->make(script)->setAttribute("typeface", name);
            }
            return S_OK;
        });
    }
    HRESULT get_Color(VARIANT *result) override
    {
        if (!element())
            return E_ACCESSDENIED;
        Color color(Color::Text1);
        forFormats([&](Node &format) {
            const Node *fill = format.find("a:solidFill");
            // Formats without a plain colour are passed over, and the next one is asked. If none
            // has one, the text colour from above remains.
            if (!fill || fill->children().empty())
                return true;
            // The fragment uses the prefix "a" without declaring it, and the reader needs a root.
            // The wrapper gives both.
            const QByteArray markup = "<a:x xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\">" + fill->children().front()->toFragment() + "</a:x>";
            xml::Reader reader(markup);
            if (reader.readRoot()) {
                dml::ReadContext c { reader };
                color = dml::readColorInside(c);
            }
            return false;
        });
        return giveVariant(result, int32_t(rgbOf(chart(), color)));
    }
    HRESULT put_Color(VARIANT value) override
    {
        if (!isInteger(value))
            return E_INVALIDARG;
        const int rgb = VariantArg(value).toLong();
        // Scripts have red in the lowest byte, markup wants it first. 33023 becomes FF, 80, 00 and
        // so "FF8000". The padding keeps two digits for small values.
        const QString text = QStringLiteral("%1%2%3").arg(rgb & 0xFF, 2, 16, QLatin1Char('0')).arg(rgb >> 8 & 0xFF, 2, 16, QLatin1Char('0')).arg(rgb >> 16 & 0xFF, 2, 16, QLatin1Char('0')).toUpper();
        return change("Color", value, [&](Node &e, Node &) {
            for (Node *format : runFormats(e)) {
                // Run properties may have one fill only, so all kinds go first. The old
                // a:solidFill goes too, or its theme colour would stay beside the new a:srgbClr.
                for (const char *name : { "a:noFill", "a:solidFill", "a:gradFill", "a:blipFill", "a:pattFill" })
                    format->remove(name);
                format->set("a:solidFill/a:srgbClr", text);
            }
            return S_OK;
        });
    }

private:
    /// Those of the element, then what its words have from elsewhere, until one answers false.
    void forFormats(const std::function<bool(Node &)> &visit)
    {
        // Works on a clone, so looking for a format can't leave anything behind in the chart.
        const std::unique_ptr<Node> own = element()->clone();
        for (const char *part : { "c:chart", "c:dLbl" }) // parts speak for themselves alone
            own->remove(part);
        // Without the removal above, the chart area would answer with the font of its title or
        // axes, and a series' labels with that of a single label.
        for (Node *format : runFormats(*own)) {
            if (!visit(*format))
                return;
        }
        // The chart area as a whole has no words of its own to ask.
        const auto words = own->is("c:chartSpace") ? std::vector<const SceneText *>() : chart()->wordsOf(part());
        // Words drawn for exactly this part are preferred, else the first that belong to it are
        // taken as an example.
        const auto exact = std::find_if(words.begin(), words.end(), [this](const SceneText *text) { return text->of == part(); });
        const QByteArray look = words.empty() ? QByteArray() : (exact == words.end() ? words.front() : *exact)->look;
        const std::unique_ptr<Node> shown = Node::parse("<a:x xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\">" + look + "</a:x>");
        // What is really drawn settles the matter, so the search ends here even if the visitor
        // wanted more.
        if (Node *format = shown ? shown->find("a:defRPr") : nullptr) {
            visit(*format);
            return;
        }
        // Words that don't show, as of an axis that was taken away.
        const std::unique_ptr<Node> all = chart()->shown().clone();
        // With the chart itself taken out, what remains are the text properties of the whole chart
        // space, which its parts inherit.
        all->remove("c:chart");
        for (Node *format : runFormats(*all)) {
            if (!visit(*format))
                return;
        }
    }
    template <class Get> HRESULT attribute(VARIANT *result, const char *name, Get &&get)
    {
        if (!element())
            return E_ACCESSDENIED;
        QString found;
        // The assignment keeps the value and the emptiness asks for the next format. If no format
        // has the attribute, `get` receives an empty text and has to turn that into the default.
        forFormats([&](Node &format) { return (found = format.attribute(name)).isEmpty(); });
        return giveVariant(result, get(found));
    }
    HRESULT setAttribute(const char *method, const char *name, const QString &value)
    {
        return change(method, [&](Node &e, Node &) {
            for (Node *format : runFormats(e))
                format->setAttribute(name, value);
            return S_OK;
        });
    }
};

/// The font of a stretch of words. Where its letters differ, members are empty.
class KVynCharactersFont : public KCoreObject<vynoldapi::ChartFont> {
    Z_MAP_BEGIN(KVynCharactersFont)
    Z_ITEM(vynoldapi::ChartFont)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // This object stands on a font and not on a chart part, so it sets itself up here. The members
    // use m_font unchecked and rely on this having run.
    void init(IKCoreObject *parent, ZavFont2 *font)
    {
        m_font = font;
        _Create(parent->GetApplication(), parent);
    }
    HRESULT get_Bold(VARIANT *result) override { return flag(result, &ZavFont2::get_Bold); }
    HRESULT put_Bold(VARIANT value) override { return !isTruth(value) ? E_INVALIDARG : m_font->put_Bold(triState(VariantArg(value).toBool())); }
    HRESULT get_Italic(VARIANT *result) override { return flag(result, &ZavFont2::get_Italic); }
    HRESULT put_Italic(VARIANT value) override { return !isTruth(value) ? E_INVALIDARG : m_font->put_Italic(triState(VariantArg(value).toBool())); }
    HRESULT get_StrikeThrough(VARIANT *result) override { return flag(result, &ZavFont2::get_StrikeThrough); }
    HRESULT get_Size(VARIANT *result) override
    {
        float size = 0;
        const HRESULT hr = m_font->get_Size(&size);
        // A size that isn't above 0 stands for letters of different sizes, and the script gets an
        // empty value.
        return FAILED(hr) ? hr : giveVariant(result, size > 0 ? KVariant(double(size)) : KVariant());
    }
    HRESULT put_Size(VARIANT value) override { return !VariantArg(value).isNumber() ? E_INVALIDARG : m_font->put_Size(float(VariantArg(value).toDouble())); }
    HRESULT get_Name(VARIANT *result) override
    {
        zbase::tv_bstr name;
        const HRESULT hr = m_font->get_Name(name.put());
        return FAILED(hr) ? hr : giveVariant(result, name.toQString());
    }
    HRESULT put_Name(VARIANT value) override { return VariantArg(value).isText() ? m_font->put_Name(VariantArg(value).toBstr()) : E_INVALIDARG; }
    HRESULT get_Color(VARIANT *result) override
    {
        int32_t rgb = 0;
        const HRESULT hr = withColor([&](ZavColorFormat *color) { return color->get_RGB(&rgb); });
        // The colour getter may succeed with another code than S_OK. Then `rgb` tells no common
        // colour, and the value is left empty instead of black.
        return FAILED(hr) ? hr : giveVariant(result, hr == S_OK ? KVariant(rgb) : KVariant());
    }
    HRESULT put_Color(VARIANT value) override
    {
        return !isInteger(value) ? E_INVALIDARG : withColor([&](ZavColorFormat *color) { return color->put_RGB(VariantArg(value).toLong()); });
    }

private:
    HRESULT flag(VARIANT *result, HRESULT (ZavFont2::*get)(ZavTriState *))
    {
        ZavTriState state {};
        const HRESULT hr = (m_font.get()->*get)(&state);
        // Mixed must be tested first, as it isn't 0 either and would pass for true.
        return FAILED(hr) ? hr : giveVariant(result, state == MixedCode ? KVariant() : KVariant(state != 0));
    }
    template <class Call> HRESULT withColor(Call &&call)
    {
        zbase::tv_stdptr<ZavFillFormat> fill;
        zbase::tv_stdptr<ZavColorFormat> color;
        // Letters are coloured through the fore colour of their fill. Each step is skipped once
        // one has failed, so `call` gets a valid colour.
        HRESULT hr = m_font->get_Fill(fill.put());
        hr = FAILED(hr) ? hr : fill->get__ForeColor(color.put());
        return FAILED(hr) ? hr : call(color.get());
    }
    zbase::tv_stdptr<ZavFont2> m_font;
};

/// A stretch of the words of a title or label.
class KVynChartCharacters : public KChartObject<KCoreObject<vynoldapi::ChartCharacters>> {
    CHART_INTERFACES(KVynChartCharacters, ChartCharacters)
    void setRange(int start, int length) { m_start = std::max(1, start), m_length = length; }
    HRESULT get_Text(BSTR *result) override
    {
        // Each member finds the stretch anew from start and length. After a change of the text the
        // same object therefore covers what then stands at these places.
        return with([&](ZavTextRange2 *words) { return words->get_Text(result); });
    }
    HRESULT put_Text(BSTR value) override
    {
        return with([&](ZavTextRange2 *words) { return words->put_Text(value); });
    }
    HRESULT get_Count(int32_t *result) override
    {
        return with([&](ZavTextRange2 *words) { return words->get_Length(result); });
    }
    HRESULT get_Font(ZavChartFont **result) override
    {
        // The whole text uses the part's own font, which also knows looks that come from elsewhere
        // in the chart. A start of 0 or less was made 1 in setRange() and counts as whole too.
        if (m_start == 1 && m_length < 0)
            return VynChartShapeTreeApiFactory::CreateChartFont(this, chart(), part(), result);
        return with([&](ZavTextRange2 *words) {
            zbase::tv_stdptr<ZavFont2> font;
            const HRESULT hr = words->get_Font(font.put());
            return FAILED(hr) ? hr : createChartObject<KVynCharactersFont>(result, static_cast<IKCoreObject *>(this), font.get());
        });
    }

private:
    template <class Call> HRESULT with(Call &&call)
    {
        // From the part to its text frame, to all its words, to the stretch. The first failure is
        // kept and the later steps are skipped.
        zbase::tv_stdptr<ZavTextFrame2> frame;
        zbase::tv_stdptr<ZavTextRange2> all, words;
        HRESULT hr = element() ? VynChartShapeTreeApiFactory::CreateChartTextFrame2(this, chart(), part(), frame.put()) : E_ACCESSDENIED;
        hr = FAILED(hr) ? hr : frame->get_TextRange(all.put());
        // A negative length means up to the end, so the largest possible number is asked for.
        hr = FAILED(hr) ? hr : all->Characters(m_start, m_length < 0 ? std::numeric_limits<int32_t>::max() : m_length, words.put());
        return FAILED(hr) ? hr : call(words.get());
    }
    // Start counts from 1. The defaults cover the whole text.
    int m_start = 1, m_length = -1;
};

}

// Sets words or, for a text such as "=Sheet1!$A$1", a reference to a cell. It works on a tree
// handed in, so the caller provides the edit around it.
HRESULT changeWords(Node &root, const KCTChartLayer *chart, const PartRef &part, const QString &words)
{
    // The pair must go first. With lone returns replaced before it, "a\r\nb" would end up with two
    // breaks instead of one.
    const QString text = QString(words).replace(QLatin1String("\r\n"), QLatin1String("\n")).replace(QLatin1Char('\r'), QLatin1Char('\n'));
    Node *element = elementOf(root, part, true);
    // Text that starts with "=" but isn't a range gives an empty one and is set as ordinary words.
    const Range cell = text.startsWith(QLatin1Char('=')) ? Range::parse(text) : Range();
    if (!element)
        return E_ACCESSDENIED;
    if (cell.isEmpty())
        setWords(*element, text);
    else
        setTexts(*element->make("c:tx"), {}, withSheet(cell, root, chart->workbook().get()).toFormula());
    // A title that was once deleted keeps this mark, and the new words wouldn't show with it.
    if (part.part == Part::Title)
        root.set("c:chart/c:autoTitleDeleted", false);
    // The reference was written without any texts. They are filled in from the workbook here, if
    // the chart has one, so this has to come last.
    if (const auto book = cell.isEmpty() ? nullptr : chart->workbook())
        refreshValues(root, *book);
    return S_OK;
}

// The classes above are hidden in this file, and these functions are the way to them from
// elsewhere. Each ties a new object to its parent, the chart and one part.
HRESULT VynChartShapeTreeApiFactory::CreateChartFormat(IKCoreObject *parent, KCTChartLayer *chart, const PartRef &part, ZavChartFormat **out)
{
    return createChartObject<KVynChartFormat>(out, parent, chart, part);
}

HRESULT VynChartShapeTreeApiFactory::CreateChartFillFormat(IKCoreObject *parent, KCTChartLayer *chart, const PartRef &part, ZavChartFillFormat **out)
{
    return createChartObject<KVynChartFillFormat>(out, parent, chart, part);
}

HRESULT VynChartShapeTreeApiFactory::CreateChartBorder(IKCoreObject *parent, KCTChartLayer *chart, const PartRef &part, ZavChartBorder **out)
{
    return createChartObject<KVynChartBorder>(out, parent, chart, part);
}

HRESULT VynChartShapeTreeApiFactory::CreateChartFont(IKCoreObject *parent, KCTChartLayer *chart, const PartRef &part, ZavChartFont **out)
{
    return createChartObject<KVynChartFont>(out, parent, chart, part);
}

HRESULT VynChartShapeTreeApiFactory::CreateChartCharacters(IKCoreObject *parent, KCTChartLayer *chart, const PartRef &part, int start, int length, ZavChartCharacters **out)
{
    // Asked first because `out` is written here and not by createChartObject().
    if (!out)
        return E_INVALIDARG;
    // Kept by its own type until the range is set, as setRange() belongs to the class. Without it
    // the object would cover the whole text.
    KVynChartCharacters *object = nullptr;
    const HRESULT hr = createChartObject<KVynChartCharacters>(&object, parent, chart, part);
    object->setRange(start, length);
    *out = object;
    return hr;
}
