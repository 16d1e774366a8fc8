/*
 * Lets scripts read and change the elements of a chart through small objects that hold a chart and
 * a PartRef, never a node. Reading looks the element up in the shown markup; changing goes through
 * one private function that checks the element, names the call and edits the markup within
 * apiCall. Parts that are seen add place, look and deletion on top of that, and macros turn a path
 * into a getter and a setter. Objects are made by createChartObject, which calls init before
 * anybody gets to use them.
 */
#pragma once
// What all automation objects of charts share. Each stands for an element of the chart's markup and finds it anew with
// every call, so it works again when undoing brings the element back.
#include "core/api/chart.h"
#include "core/api/chart_enums.h"
#include "core/api/chart_formats.h"
#include "core/base/answer.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_parts.h"
#include "core/chart/chart_rules.h"
#include "core/chart/part_place.h"
#include "core/drawing/shape.h"
#include "core/layer/object.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/chart.h"

/// Words of files and numbers of scripts for the same choice.
struct ChartWord {
    const char *word;
    int number;
};

// Base is the interface side of the object. Derived classes supply apiName and may replace find,
// followers and refusal; read and change do the rest. A pointer from element() is good for the
// moment only, because an edit may replace or remove the node, so don't keep one in a field.
template <class Base> class KChartObject : public Base {
public:
    // Has to run before any other member, since the chart and the part are set here and nowhere
    // else. The parent may be null, and the object then has no application. Without a part it
    // stands for whatever a default PartRef finds.
    void init(IKCoreObject *parent, chart::KCTChartLayer *chart, const chart::PartRef &part = {})
    {
        m_chart = chart;
        m_part = part;
        this->_Create(parent ? parent->GetApplication() : nullptr, parent);
    }
    BOOL IsObjectValid() override { return element() != nullptr; }

protected:
    /// Elements that are seen answer more interfaces.
    bool giveSharedFace(const GUID &, void **) { return false; }
    /// Null once it was deleted.
    chart::KCTChartLayer *chart() const { return documentOf(m_chart.get()) ? m_chart.get() : nullptr; }
    const chart::PartRef &part() const { return m_part; }
    // Replace it when an element can't be found by its PartRef alone. With make false it must
    // leave the markup as it is, because element() calls it on what is shown; with make true it
    // runs inside an edit and may add what is missing. Null means that there is no such element.
    virtual chart::Node *find(const chart::Node &root, bool make) const { return findPart(root, m_part, make); }
    /// Null when the element is gone.
    const chart::Node *element() const { return chart() ? find(chart()->shown(), false) : nullptr; }
    /// Elements within it that say the same for themselves, and take what is said for all.
    virtual std::vector<chart::Node *> followers(chart::Node &, const char *) const { return {}; }
    /// For what this kind of chart doesn't have.
    virtual HRESULT refusal() const { return E_INVALIDARG; }
    /// Undo steps are called after it.
    virtual const char *apiName() const = 0;

    // The result is tested before the element, so a null pointer gives E_INVALIDARG even when the
    // element is gone too. On failure the result isn't written. get can't report an error itself;
    // members that need to do so test first or don't use this.
    template <class T, class Get> HRESULT read(T *result, Get &&get) const
    {
        if (!result)
            return E_INVALIDARG;
        const chart::Node *element = this->element();
        if (!element)
            return E_ACCESSDENIED;
        *result = get(*element);
        return S_OK;
    }
    /// change: HRESULT (Node &element, Node &root). One undo step.
    template <class Change> HRESULT change(const char *method, Change &&change)
    {
        // Methods are recorded under their plain name and pass no value along. Use the overload
        // below for properties, or the new value won't reach apiCall.
        return edit(method, method, change);
    }
    /// The same for a property that gets that value.
    template <class T, class Change> HRESULT change(const char *property, const T &value, Change &&change)
    {
        // Example: "Position" is recorded as "put_Position", while the third text of the ApiMember
        // keeps the plain name. The temporary QByteArray lives until edit returns, so the pointer
        // into it is good for the whole call.
        return edit(property, (QByteArray("put_") + property).constData(), change, value);
    }

    // Most members are one value of the element.
    HRESULT readFlag(VARIANT_BOOL *result, const char *path, bool missing) const
    {
        // missing is the answer when the element exists but says nothing at that path; an element
        // that is gone fails instead.
        return read(result, [&](const chart::Node &e) { return e.flag(path, missing) ? VARIANT_TRUE : VARIANT_FALSE; });
    }
    HRESULT writeFlag(const char *method, const char *path, VARIANT_BOOL value)
    {
        // Any number but 0 counts as true, as VARIANT_TRUE is -1. The markup gets the bool, and
        // apiCall the value as the script gave it.
        return setValue(method, path, value != 0, value);
    }
    template <class T> HRESULT readNumber(T *result, const char *path, double missing) const
    {
        // The number is read as a double and then converted, so an integer type cuts off the
        // fraction: 2.7 becomes 2.
        return read(result, [&](const chart::Node &e) { return T(e.number(path, missing)); });
    }
    HRESULT writeNumber(const char *method, const char *path, double value, double least, double most)
    {
        // Both ends are allowed. The test is written as a negation so that NaN fails it, too: each
        // comparison with NaN is false, whereas asking for value < least or value > most would let
        // it through.
        if (!(value >= least && value <= most))
            return E_INVALIDARG;
        return setValue(method, path, value, value);
    }
    // A path that is missing is read as the word in missing, which has to be in the table itself
    // to give its own number. T is usually an enumeration, so the number is converted without a
    // check.
    template <class T, size_t Count> HRESULT readWord(T *result, const char *path, const ChartWord (&words)[Count], const char *missing) const
    {
        return read(result, [&](const chart::Node &e) {
            const QString value = e.value(path, QString::fromLatin1(missing));
            for (const ChartWord &word : words) {
                if (value == QLatin1String(word.word))
                    return T(word.number);
            }
            // For words that the table doesn't know. The getter still succeeds, so the first entry
            // of a table should be a fitting default.
            return T(words[0].number);
        });
    }
    // The reverse of readWord. The first entry with that number wins if several words share one. A
    // number that isn't in the table is refused before setValue, so there is neither an edit nor
    // an undo step.
    template <size_t Count> HRESULT writeWord(const char *method, const char *path, const ChartWord (&words)[Count], int value)
    {
        for (const ChartWord &word : words) {
            if (word.number == value)
                return setValue(method, path, word.word, value);
        }
        return E_INVALIDARG;
    }

private:
    /// recorded: as macros know the member.
    template <class Change, class... Arguments>
    HRESULT edit(const char *name, const char *recorded, Change &&change, const Arguments &...arguments)
    {
        // Looks at what is shown, without making anything. A call on an element that is gone ends
        // here, before apiCall, and so leaves no trace among the undo steps.
        if (!element())
            return E_ACCESSDENIED;
        // Holds the interface's name, the name for macros and a joined text such as
        // "DataLabel.Position".
        const ApiMember member { apiName(), recorded, QStringLiteral("%1.%2").arg(QLatin1String(apiName()), QLatin1String(name)) };
        return apiCall(
            this, documentOf(m_chart.get()), member,
            [&] {
                // The chart is there, since element() has just found something in it. All changes
                // belong inside this call: they have to be made on the root that it hands over,
                // not on nodes that were found before.
                return m_chart->edit([&](chart::Node &root) -> HRESULT {
                    // Found again in that root, because the node tested above belongs to the shown
                    // markup. A failure of the change is passed on as the result of the edit.
                    chart::Node *element = find(root, true);
                    return element ? change(*element, root) : E_ACCESSDENIED;
                });
            },
            arguments...);
    }
    /// Refuses what files don't allow in this kind of chart. given: by the caller.
    template <class T, class Given> HRESULT setValue(const char *property, const char *path, const T &value, const Given &given)
    {
        // The rules are asked with the root at hand, as they depend on the kind of chart around
        // the element. The refusal comes before the first write, so a forbidden path changes
        // nothing.
        return change(property, given, [&](chart::Node &e, chart::Node &root) {
            if (!chart::allows(root, e, path))
                return refusal();
            e.set(path, value);
            // Followers keep settings of their own that would hide the new one, so they get the
            // same value within the same edit. Only the element itself was tested against the
            // rules.
            for (chart::Node *follower : followers(e, path))
                follower->set(path, value);
            return S_OK;
        });
    }

    // Use chart() rather than this field when the document may be gone: the reference can still be
    // set then, and chart() answers null. Using the field directly is right only after element()
    // or chart() has given something.
    ObjectRef<chart::KCTChartLayer> m_chart;
    chart::PartRef m_part;
};

/// There as long as the chart is: nothing in its markup has to be looked for.
template <class Interface> class KWholeChartObject : public KChartObject<KCoreObject<Interface>> {
public:
    // Only the question of validity is answered differently. read and change still go through
    // element(), so they still need find to give a node.
    BOOL IsObjectValid() override { return this->chart() != nullptr; }
};

// Name without its prefix is also what gets recorded, as in "put_ShowValue". Because of this-> the
// nearest readFlag and writeFlag are used, so a class that declares its own, as labels do, changes
// all flags that are expanded in it.
#define CHART_FLAG(Name, path, missing)                                                                                \
    HRESULT get_##Name(VARIANT_BOOL *result) override { return this->readFlag(result, path, missing); }                \
    HRESULT put_##Name(VARIANT_BOOL value) override { return this->writeFlag(#Name, path, value); }
// least and most are both allowed values and are tested as doubles. They guard the setter only; a
// number from a file is returned even if it lies outside.
#define CHART_NUMBER(Type, Name, path, missing, least, most)                                                           \
    HRESULT get_##Name(Type *result) override { return this->readNumber(result, path, missing); }                      \
    HRESULT put_##Name(Type value) override { return this->writeNumber(#Name, path, double(value), least, most); }
// words has to be a real array, not a pointer, since its length is taken from the type.
#define CHART_WORD(Type, Name, path, words, missing)                                                                   \
    HRESULT get_##Name(Type *result) override { return this->readWord(result, path, words, missing); }                 \
    HRESULT put_##Name(Type value) override { return this->writeWord(#Name, path, words, int(value)); }
/// Members that no chart of this program has.
#define CHART_NOTHING(Type, Name)                                                                                      \
    HRESULT get_##Name(Type *) override { return E_NOTIMPL; }                                                          \
    HRESULT put_##Name(Type) override { return E_NOTIMPL; }
/// A plain dark one behind the element, or no effects at all.
#define CHART_SHADOW                                                                                                   \
    HRESULT get_Shadow(VARIANT_BOOL *result) override { return this->readShadow(result); }                             \
    HRESULT put_Shadow(VARIANT_BOOL value) override { return this->writeShadow(value); }
/// Degrees, or a number for words that stand level, upwards, downwards or below each other.
#define CHART_TURN                                                                                                     \
    HRESULT get_Orientation(VARIANT *result) override                                                                  \
    {                                                                                                                  \
        return this->element() ? giveVariant(result, int32_t(shownTurn(this->chart(), this->part()))) : E_ACCESSDENIED; \
    }                                                                                                                  \
    HRESULT put_Orientation(VARIANT value) override                                                                    \
    {                                                                                                                  \
        const VariantArg wanted(value);                                                                                \
        return !wanted.isNumber() ? E_INVALIDARG : this->change("Orientation", value, [&](chart::Node &e, chart::Node &) {    \
            return turnWords(e, int(wanted.toDouble())) ? S_OK : E_INVALIDARG;                                         \
        });                                                                                                            \
    }
// Put it first in the class. It ends in a public section, so members after it are public until
// another label follows. giveSharedFace is asked after the listed interfaces and isn't virtual:
// the version that Class sees is used, which for visible parts is that of KChartPart. Face also
// becomes the apiName, and with that the name in macros and undo steps.
#define CHART_INTERFACES(Class, Face)                                                                                  \
    Z_MAP_BEGIN(Class)                                                                                                 \
    Z_ITEM(vynoldapi::Face)                                                                                            \
    Z_ITEM(oldapi::Zav##Face)                                                                                          \
    Z_ITEM(IKCoreObject)                                                                                               \
    if (this->giveSharedFace(id, out))                                                                                 \
        return S_OK;                                                                                                   \
    Z_MAP_END                                                                                                          \
public:                                                                                                                \
    const char *apiName() const override { return #Face; }

/// A new object with one reference for the caller.
template <class Object, class I, class... Arguments> HRESULT createChartObject(I **out, const Arguments &...arguments)
{
    // Tested before the object is made, so nothing has to be released on this path.
    if (!out)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<Object>::create();
    // Comes before the pointer is handed out, because an object without chart and part can't
    // answer anything. The arguments have to fit the init of that class, and the class has to
    // derive from I.
    object->init(arguments...);
    *out = object;
    return S_OK;
}

HRESULT giveVariant(VARIANT *result, const KVariant &value);
KVariant arrayOf(const std::vector<KVariant> &values);
/// Of an array, or the number itself.
std::vector<double> numbersOf(const VARIANT &value);

/// The one place where objects of a chart's elements are made. Each call makes a new one, with one reference for the caller.
class VynChartShapeTreeApiFactory {
public:
    using Chart = chart::KCTChartLayer;
    /// Of any element that people can select.
    static HRESULT CreateElement(IKCoreObject *parent, Chart *chart, const chart::PartRef &part, IKCoreObject **out);

    static HRESULT CreateChartTitle(IKCoreObject *parent, Chart *chart, oldapi::ZavChartTitle **out);
    static HRESULT CreateAxisTitle(IKCoreObject *parent, Chart *chart, int64_t axis, oldapi::ZavAxisTitle **out);
    static HRESULT CreateDisplayUnitLabel(IKCoreObject *parent, Chart *chart, int64_t axis, oldapi::ZavDisplayUnitLabel **out);
    static HRESULT CreateLegend(IKCoreObject *parent, Chart *chart, oldapi::ZavLegend **out);
    static HRESULT CreateTickLabels(IKCoreObject *parent, Chart *chart, int64_t axis, oldapi::ZavTickLabels **out);

    // What every element has.
    static HRESULT CreateChartFormat(IKCoreObject *parent, Chart *chart, const chart::PartRef &part, oldapi::ZavChartFormat **out);
    static HRESULT CreateChartFillFormat(IKCoreObject *parent, Chart *chart, const chart::PartRef &part, oldapi::ZavChartFillFormat **out);
    static HRESULT CreateChartBorder(IKCoreObject *parent, Chart *chart, const chart::PartRef &part, oldapi::ZavChartBorder **out);
    static HRESULT CreateChartFont(IKCoreObject *parent, Chart *chart, const chart::PartRef &part, oldapi::ZavChartFont **out);
    // A caller that was given no range passes 1 and -1, as single labels do.
    static HRESULT CreateChartCharacters(IKCoreObject *parent, Chart *chart, const chart::PartRef &part, int start, int length, oldapi::ZavChartCharacters **out);
    /// Fails for elements that show no words.
    static HRESULT CreateChartTextFrame2(IKCoreObject *parent, Chart *chart, const chart::PartRef &part, oldapi::ZavTextFrame2 **out);

private:
    // S_FALSE for elements of other files.
    static HRESULT createArea(IKCoreObject *parent, Chart *chart, const chart::PartRef &part, IKCoreObject **out);
    static HRESULT createTitle(IKCoreObject *parent, Chart *chart, const chart::PartRef &part, IKCoreObject **out);
    static HRESULT createAxis(IKCoreObject *parent, Chart *chart, const chart::PartRef &part, IKCoreObject **out);
    static HRESULT createOfSeries(IKCoreObject *parent, Chart *chart, const chart::PartRef &part, IKCoreObject **out);
};

HRESULT selectPart(chart::KCTChartLayer *chart, const chart::PartRef &part);
/// The words of a title or label, be they somebody's own or automatic ones.
QString shownWords(const chart::KCTChartLayer *chart, const chart::PartRef &part);
/// The same with the ends of lines that scripts know from all texts.
QString wordsForScripts(const chart::KCTChartLayer *chart, const chart::PartRef &part);

/// "=Sheet1!$B$1" for words that come from a cell; else the words.
QString formulaOfWords(const chart::KCTChartLayer *chart, const chart::PartRef &part);

/// New words for a title or label; "=Sheet1!$B$1" takes those of a cell.
HRESULT changeWords(chart::Node &root, const chart::KCTChartLayer *chart, const chart::PartRef &part, const QString &text);

// The values lie far from any angle, so one int can carry either degrees or one of these words.
// The orientation members pass such an int through unchanged in both directions.
enum ChartTurn { TurnLevel = -4128, TurnUpwards = -4171, TurnDownwards = -4170, TurnStacked = -4166 };
// Sees the element alone. What depends on the chart around it, such as the turn of an axis title
// that says nothing itself, needs shownTurn.
int turnOf(const chart::Node &element);
/// Titles of upright axes are turned by themselves.
int shownTurn(const chart::KCTChartLayer *chart, const chart::PartRef &part);
/// False when they can't be turned that far.
bool turnWords(chart::Node &element, int turn);

/// Whether people chose the place of an element.
enum ChartPlacing { PlacedByItself = -4105, PlacedByHand = -4114 };
HRESULT placePart(chart::Node &element, const chart::KCTChartLayer *chart, const chart::PartRef &part, int placing);

/// The pattern of numbers once more, with the signs of the user's language.
#define CHART_LOCAL_FORMAT                                                                                             \
    HRESULT get_NumberFormatLocal(VARIANT *result) override                                                            \
    {                                                                                                                  \
        zbase::tv_bstr text;                                                                                           \
        const HRESULT hr = this->get_NumberFormat(text.put());                                                         \
        return FAILED(hr) ? hr : giveVariant(result, localPattern(text.toQString(), currentLocale()));                 \
    }                                                                                                                  \
    HRESULT put_NumberFormatLocal(VARIANT value) override                                                              \
    {                                                                                                                  \
        const QString text = VariantArg(value).isText() ? KVariant(value).toQString() : QString();                     \
        return VariantArg(value).isText()                                                                              \
            ? this->put_NumberFormat(zbase::tv_bstr(patternOfLocal(text, currentLocale())).get())                      \
            : E_INVALIDARG;                                                                                            \
    }

/// Old members that say the same as the words themselves.
#define CHART_FORMULA(Name)                                                                                            \
    HRESULT get_##Name(BSTR *result) override { return this->element() ? answer(result, formulaOfWords(this->chart(), this->part())) : E_ACCESSDENIED; } \
    HRESULT put_##Name(BSTR value) override { return this->put_Text(value); }
// All four names read the same words and write through put_Text, so the class needs that member.
// Macros therefore record the change as Text, whichever name the script used.
#define CHART_FORMULAS                                                                                                 \
    CHART_FORMULA(Formula1)                                                                                            \
    CHART_FORMULA(Formula2)                                                                                            \
    CHART_FORMULA(Formula3)                                                                                            \
    CHART_FORMULA(Formula4)

/// What galleries do with an element.
struct IKChartShapeEx : IUnknown {
    /// Fill, line, effects and words as the theme has them.
    virtual HRESULT SetChartShapeStyle(const drawing::ShapeStyle &style) = 0;
    // With a line, or effects, in place of the style's.
    virtual HRESULT SetChartShapeOutLine(const drawing::Outline &line, const drawing::ShapeStyle &style) = 0;
    // The style is needed here as well: it gives everything except the effects.
    virtual HRESULT SetChartShapeEffects(const drawing::EffectList &effects, const drawing::ShapeStyle &style) = 0;
    virtual drawing::Fill shownFill() = 0;
    virtual drawing::EffectList shownEffects() = 0;
};
Z_NAMED_IID(IKChartShapeEx)

/// An element that is seen: it has a place and a look.
template <class I> class KChartPart : public KChartObject<KCoreObject<I>>, public IKChartShapeEx {
public:
    // The three members differ only in what they put in place of the style's own parts; setStyle
    // does the work for all of them.
    HRESULT SetChartShapeStyle(const drawing::ShapeStyle &style) override { return setStyle("SetChartShapeStyle", style); }
    HRESULT SetChartShapeOutLine(const drawing::Outline &line, const drawing::ShapeStyle &style) override { return setStyle("SetChartShapeOutLine", style, &line); }
    HRESULT SetChartShapeEffects(const drawing::EffectList &effects, const drawing::ShapeStyle &style) override
    {
        return setStyle("SetChartShapeEffects", style, nullptr, &effects);
    }
    // What the chart works out for the part, which may come from more than the element's own
    // markup. A chart that is gone gives an empty fill, because there is no HRESULT to fail with.
    drawing::Fill shownFill() override { return this->chart() ? this->chart()->fillOf(this->part()) : drawing::Fill(); }
    drawing::EffectList shownEffects() override { return this->chart() ? this->chart()->effectsOf(this->part()) : drawing::EffectList(); }
    uint32_t GetApiObjectCode() override { return I::ObjectKind; }
    HRESULT Select(VARIANT *result) override
    {
        // Filled in before the element is looked for, so it says nothing about success; only the
        // returned HRESULT does. Null is allowed, as many callers don't want an answer.
        if (result)
            giveVariant(result, true);
        return this->element() ? selectPart(this->chart(), this->part()) : E_ACCESSDENIED;
    }
    HRESULT get_Border(oldapi::ZavChartBorder **result) override { return VynChartShapeTreeApiFactory::CreateChartBorder(this, this->chart(), this->part(), result); }
    HRESULT ClearFormats() override
    {
        return this->change("ClearFormats", [](chart::Node &e, chart::Node &) {
            // A series keeps looks of single points in c:dPt, and these would go on hiding the
            // automatic look if only the series were cleared. Elements without such points just
            // clear themselves. The point nodes stay, with whatever else they say.
            std::vector<chart::Node *> all = e.all("c:dPt");
            all.push_back(&e);
            for (chart::Node *each : all) {
                each->remove("c:spPr");
                each->remove("c:pictureOptions");
                // A marker has fill and line of its own, so it is cleared separately. Its other
                // settings, such as symbol and size, are kept.
                if (chart::Node *marker = each->find("c:marker"))
                    marker->remove("c:spPr");
            }
            return S_OK;
        });
    }
    HRESULT get_Fill(oldapi::ZavChartFillFormat **result) override { return VynChartShapeTreeApiFactory::CreateChartFillFormat(this, this->chart(), this->part(), result); }
    HRESULT get_Format(oldapi::ZavChartFormat **result) override { return VynChartShapeTreeApiFactory::CreateChartFormat(this, this->chart(), this->part(), result); }
    HRESULT Delete(VARIANT *result) override
    {
        if (result)
            giveVariant(result, true);
        // Works on the root, as removing may concern more than the element's own node. The object
        // survives and keeps its PartRef: its members fail with E_ACCESSDENIED while nothing is
        // found there, and work again after an undo.
        return this->change("Delete", [this](chart::Node &, chart::Node &root) { return chart::removeElement(root, this->part()) ? S_OK : E_FAIL; });
    }
    HRESULT readShadow(VARIANT_BOOL *result) const
    {
        // Looks for an outer shadow in the element's own markup. Shadows of other kinds, or ones
        // that come from a style, don't count.
        return this->read(result, [](const chart::Node &e) { return e.find("c:spPr/a:effectLst/a:outerShdw") ? VARIANT_TRUE : VARIANT_FALSE; });
    }
    HRESULT writeShadow(VARIANT_BOOL value)
    {
        // DrawingML measures angles in 60000ths of a degree and lengths in units of which 12700
        // make a point. 2700000 is therefore 45 degrees, to the lower right, and 35921 is about
        // 2.8 points.
        constexpr char Dark[] = "<a:effectLst><a:outerShdw dist=\"35921\" dir=\"2700000\" algn=\"br\"><a:srgbClr val=\"000000\"/></a:outerShdw></a:effectLst>";
        // The whole list of effects is replaced either way. Switching the shadow on thus also
        // drops a glow or soft edges that the element had.
        return this->change("Shadow", [&](chart::Node &e, chart::Node &) { return chart::setEffects(e, value ? QByteArray(Dark) : QByteArray()), S_OK; });
    }
// Makes a getter and a setter for one side of the rectangle. The setter reads the present place,
// changes that side and hands the whole rectangle to movePart, which decides whether the element
// can lie there. Infinite numbers and NaN are refused before the edit, since they would spoil the
// rectangle.
#define PLACE(Name, getter, setter)                                                                                    \
    HRESULT get_##Name(double *result) override                                                                        \
    {                                                                                                                  \
        return this->read(result, [this](const chart::Node &) { return placeOfPart(this->chart(), this->part()).getter(); });                                                         \
    }                                                                                                                  \
    HRESULT put_##Name(double value) override                                                                          \
    {                                                                                                                  \
        if (!std::isfinite(value))                                                                                     \
            return E_INVALIDARG;                                                                                       \
        return this->change(#Name, value, [&](chart::Node &e, chart::Node &) {                                                \
            QRectF place = placeOfPart(this->chart(), this->part());                                                   \
            place.setter(value);                                                                                       \
            return movePart(e, this->chart(), this->part(), place);                                                                  \
        });                                                                                                            \
    }
    // The setters of QRectF are chosen so that moving keeps the size and resizing keeps the upper
    // left corner. With a left of 10 and a width of 50, Left = 30 gives 30 to 80. Using setLeft
    // instead would keep the right side at 60 and shrink the width to 30.
    PLACE(Left, left, moveLeft)
    PLACE(Top, top, moveTop)
    PLACE(Width, width, setWidth)
    PLACE(Height, height, setHeight)
#undef PLACE
    HRESULT get_Name(BSTR *result) override
    {
        return this->element() ? answer(result, chart::codeOf(this->chart()->shown(), this->part())) : E_ACCESSDENIED;
    }
    HRESULT get_NameLocal(BSTR *result) override
    {
        return this->element() ? answer(result, chart::nameOf(this->chart()->shown(), this->part())) : E_ACCESSDENIED;
    }
    HRESULT get_Visible(VARIANT_BOOL *result) override
    {
        // An element marked deleted is still in the markup and answers false. If it can't be found
        // at all, the call fails instead.
        return this->read(result, [](const chart::Node &e) { return e.flag("c:delete") ? VARIANT_FALSE : VARIANT_TRUE; });
    }

protected:
    // Called from the map of interfaces in CHART_INTERFACES. The casts matter: the class has two
    // bases with separate tables of functions, and each caller needs the pointer to the one asked
    // for. For other ids out isn't touched, and the map goes on.
    bool giveSharedFace(const GUID &id, void **out)
    {
        if (id == iidOf<oldapi::ZavChartShape>())
            *out = static_cast<oldapi::ZavChartShape *>(this);
        else if (id == iidOf<IKChartShapeEx>())
            *out = static_cast<IKChartShapeEx *>(this);
        else
            return false;
        // Every pointer handed out carries a reference that the caller releases. Both bases have
        // an AddRef, so the cast names one of them.
        static_cast<oldapi::ZavChartShape *>(this)->AddRef();
        return true;
    }

private:
    // Null for line or effects means those of the style. This goes through the chart's own
    // setStyle instead of change, so followers and the rules in setValue play no part here.
    HRESULT setStyle(const char *method, const drawing::ShapeStyle &style, const drawing::Outline *line = nullptr, const drawing::EffectList *effects = nullptr)
    {
        if (!this->element())
            return E_ACCESSDENIED;
        // The element was found just before, so chart() isn't null. Only the member is passed to
        // apiCall, not the style, line or effects.
        return apiCall(this, documentOf(this->chart()), { this->apiName(), method }, [&] { return this->chart()->setStyle(this->part(), style, line, effects), S_OK; });
    }
};

HRESULT createChartWorkbook(IKCoreObject *parent, chart::KCTChartLayer *chart, vynoldapi::ChartWorkbook **out);

// Who makes which object. `index`: missing gives the whole collection.
HRESULT chartSeries(IKCoreObject *parent, chart::KCTChartLayer *chart, const VARIANT &index, int group, IKCoreObject **out);
/// With those that are hidden.
HRESULT allChartSeries(IKCoreObject *parent, chart::KCTChartLayer *chart, const VARIANT &index, IKCoreObject **out);
HRESULT chartGroups(IKCoreObject *parent, chart::KCTChartLayer *chart, const VARIANT &index, IKCoreObject **out);
HRESULT chartAxes(IKCoreObject *parent, chart::KCTChartLayer *chart, const VARIANT &type, int group, IKCoreObject **out);
