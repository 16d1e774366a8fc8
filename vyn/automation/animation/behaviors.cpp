/*
 * Shows scripts the behaviours of an effect, the single changes such as a motion, a turn or a set
 * value that it consists of. They are markup elements in the timing; the script objects keep a
 * reference to the effect and the behaviour's id, points also an index, and look the element up on
 * use. Values are read through getOf and written through setOf or setNode, while adding and
 * deleting behaviours edits the effect's list through m_effect.call. Colours go through
 * BehaviorColor, which reads and writes the markup whenever the colour is used.
 */
#include "vyn/automation/animation/behaviors.h"

#include "core/base/variant.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_face.h"
#include "core/drawing/theme_agent.h"
#include "vyn/animation/model/node_properties.h"
#include "vyn/animation/presets/preset_steps.h"
#include "vyn/automation/shapes/formats/color_format.h"
#include "vyn/model/animation/timing_root.h"

#include <QRegularExpression>

#include <algorithm>
#include <cmath>

using oldapi::ZavTriState;

namespace {

// The place in this list plus one is the type number that scripts use: p:animMotion is 1 and p:set
// is 8. The cases of emptyBehaviour follow the same numbers, so the order must not change.
constexpr const char *kTypes[] = { "p:animMotion", "p:animClr", "p:animScale", "p:animRot", "p:anim", "p:cmd", "p:animEffect", "p:set" };

HRESULT giveText(VARIANT *result, const QString &text)
{
    if (!result)
        return E_INVALIDARG;
    const KVariant value(text);
    // Gives the caller a copy, since value frees its own string on return. VariantCopy first
    // clears what result held, so result must be an initialised VARIANT.
    return VariantCopy(result, &value);
}

HRESULT giveText(BSTR *result, const QString &text)
{
    if (!result)
        return E_INVALIDARG;
    *result = bstrFrom(text);
    return S_OK;
}

QString textOf(const VARIANT &value)
{
    return bstrToQString(VariantArg(value).toBstr());
}

/// As scripts count the colours of a scheme.
constexpr const char *kSchemeColors[] = { "bg1", "tx1", "bg2", "tx2", "accent1", "accent2", "hlink", "folHlink" };

/// Scripts give colours as numbers; of texts also as one of the scheme, marked in the highest byte.
QString colorText(int attribute, const QString &value)
{
    constexpr int TextColor = 101;
    bool isNumber = false;
    // Read as 64 bits, because a mark in the highest byte can push the number beyond what an int
    // holds. Text that is no number goes back as it is.
    const unsigned number = unsigned(value.toLongLong(&isNumber));
    if (!isNumber)
        return value;
    const unsigned index = number & 0xFFFFFF;
    // The lower 24 bits are then a place that counts from 1: 16777221 is 0x01000005, so index is 5
    // and the result accent1. Places out of range go to the nearest end, 0 to bg1 and 20 to
    // folHlink. Without the mark the number is a plain colour, so 255 becomes "#ff0000".
    if (attribute == TextColor && number >> 24)
        return QLatin1String(kSchemeColors[qBound(1u, index, unsigned(std::size(kSchemeColors))) - 1]);
    return drawing::Color::fromCOLORREF(index).toRgb().name();
}

/// E_INVALIDARG for what files don't take as a colour.
HRESULT takeColor(int attribute, QString *value)
{
    // Texts for other attributes, and empty ones, pass unchanged. Callers therefore read the
    // attribute of the behaviour before they come here.
    if (!isColorAttribute(attribute) || value->isEmpty())
        return S_OK;
    // Takes more names than kSchemeColors lists, such as accent3 or dk1. What a getter gave as
    // "#336699 [4]" is cut to "#336699", so writing it back stores a fixed colour and no longer
    // one of the scheme.
    static const QRegularExpression known(QStringLiteral("^(#[0-9a-fA-F]{6}|(bg|tx|dk|lt)[12]|accent[1-6]|hlink|folHlink)$"));
    *value = colorText(attribute, value->section(QLatin1Char(' '), 0, 0)); // getters add the place in the scheme
    return known.match(*value).hasMatch() ? S_OK : E_INVALIDARG;
}

/// "#aabbcc [2]" for a colour of the scheme.
QString withSchemeColor(const EffectRef &effect, const QString &value)
{
    // The place in brackets counts from 0, so accent1 gets [4], while the numbers that colorText
    // takes count from 1. Without a shape there is no scheme to look the colour up in, and the
    // bare name goes out.
    const auto known = std::find(std::begin(kSchemeColors), std::end(kSchemeColors), value);
    const drawing::AbstractShape *shape = known == std::end(kSchemeColors) ? nullptr : effect.shape();
    return shape ? QStringLiteral("%1 [%2]").arg(schemeColor(*known).toRgb(shape->colorScheme()).name()).arg(known - std::begin(kSchemeColors)) : value;
}

/// A new behaviour that does nothing yet.
MarkupElement emptyBehaviour(int type, unsigned shape)
{
    // type must be between 1 and 8; Add and put_Type check that before they call.
    MarkupElement behaviour { kTypes[type - 1] };
    // Refers into the children of behaviour, so it must not be used once something else has been
    // added to behaviour itself. That is why the cases finish with common first.
    MarkupElement &common = behaviour.add({ "p:cBhvr" });
    common.add({ "p:cTn" }).set("dur", 500).set("fill", "hold");
    common.add({ "p:tgtEl" }).add({ "p:spTgt" }).set("spid", shape);
    switch (type) {
    case 1:
        // The path starts and ends at the same point, so nothing moves until a script gives
        // another one.
        behaviour.set("origin", "layout").set("path", "M 0 0 L 0 0 E").set("pathEditMode", "relative");
        common.add({ "p:attrNameLst" }).add({ "p:attrName" }).text = QStringLiteral("ppt_x");
        common.child("p:attrNameLst")->add({ "p:attrName" }).text = QStringLiteral("ppt_y");
        break;
    case 2:
        behaviour.set("clrSpc", "rgb");
        setNodeProperty(&behaviour, propAnimAttributeName, 1005);
        behaviour.add({ "p:to" }).add({ "a:schemeClr" }).set("val", "accent2");
        break;
    // 100000 is 100 percent at 1000 for each percent, so the shape keeps its size.
    case 3: behaviour.add({ "p:by" }).set("x", 100000).set("y", 100000); break;
    case 4:
        behaviour.set("by", 0);
        setNodeProperty(&behaviour, propAnimAttributeName, 6);
        break;
    case 5:
        behaviour.set("calcmode", "lin").set("valueType", "num");
        setNodeProperty(&behaviour, propAnimAttributeName, 1);
        behaviour.add({ "p:tavLst" });
        break;
    case 6: behaviour.set("type", "call").set("cmd", "playFrom(0.0)"); break;
    case 7: behaviour.set("transition", "in").set("filter", "fade"); break;
    default:
        setNodeProperty(&behaviour, propAnimAttributeName, 8);
        behaviour.add({ "p:to" }).add({ "p:strVal" }).set("val", "visible");
        break;
    }
    return behaviour;
}

}

HRESULT createBehaviors(IKCoreObject *parent, const EffectRef &effect, vynoldapi::AnimationBehaviors **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *behaviors = zbase::KComObject<KVAnimationBehaviors>::create();
    behaviors->init(parent, effect);
    *out = behaviors;
    return S_OK;
}

// ---- All of them ----

void KVAnimationBehaviors::init(IKCoreObject *parent, const EffectRef &effect)
{
    m_effect = effect;
    _Create(parent->GetApplication(), parent);
}

HRESULT KVAnimationBehaviors::get_Count(int32_t *result)
{
    return m_effect.read(result, [](const KEzuOperation &, const KEzuEffect &effect) { return effect.behaviours().size(); });
}

template <class Object, class Interface> static HRESULT makeBehavior(IKCoreObject *parent, const EffectRef &effect, int id, Interface **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<Object>::create();
    object->init(parent, effect);
    object->setBehaviour(id);
    *out = object;
    return S_OK;
}

static int idOf(const MarkupElement &behaviour)
{
    // The const_cast is there only because timeOfBehaviour wants a mutable element; nothing is
    // written. 0 means that there is no time node, and Item treats it like an index out of range.
    const MarkupElement *time = timeOfBehaviour(const_cast<MarkupElement &>(behaviour));
    return time ? int(time->number("id")) : 0;
}

HRESULT KVAnimationBehaviors::Item(int32_t index, vynoldapi::AnimationBehavior **result)
{
    int32_t id = 0;
    // Turns the place, counted from 1, into an id. The object made from it keeps to its behaviour
    // even when others are added or deleted before it.
    const HRESULT hr = m_effect.read(&id, [index](const KEzuOperation &, const KEzuEffect &effect) {
        const auto &all = effect.behaviours();
        return index < 1 || index > int(all.size()) ? 0 : idOf(all[size_t(index) - 1]);
    });
    return FAILED(hr) ? hr : id ? makeBehavior<KVAnimationBehavior>(GetParent(), m_effect, id, result) : E_INVALIDARG;
}

HRESULT KVAnimationBehaviors::Add(int32_t type, int32_t index, vynoldapi::AnimationBehavior **result)
{
    int32_t count = 0;
    HRESULT hr = get_Count(&count);
    // count + 1 is allowed, as it means behind the last one. The type is checked here because it
    // picks an entry of kTypes without a further test.
    if (FAILED(hr) || !result || type < 1 || type > int(std::size(kTypes)) || index > count + 1)
        return FAILED(hr) ? hr : E_INVALIDARG;
    // With three behaviours, index 1 gives place 0, while 4 and anything below 1 give place 3, the
    // end. 5 was refused above.
    const int place = index < 1 ? count : index - 1;
    hr = m_effect.call(
        this, { "KVAnimationBehaviors", "Add" },
        [&](KEzuOperation &, KEzuEffect &effect) {
            auto &all = effect.behaviours();
            // Read before the insertion: afterwards the new behaviour may be the first and would
            // answer for the target itself.
            const EffectTarget target = std::as_const(effect).target();
            all.insert(all.begin() + place, emptyBehaviour(type, target.shape));
            // It may be the first now, which tells the target of all.
            MarkupElement &own = all[size_t(place)];
            // emptyBehaviour knows only the shape. A temporary effect that holds nothing but the
            // new behaviour lets setTarget write the whole target into it without touching the
            // others.
            KEzuEffect alone({ "p:par" });
            alone.behaviours().push_back(own);
            alone.setTarget(target);
            own = alone.behaviours().front();
            return S_OK;
        },
        type, index);
    // Item goes by the id of the time node, which emptyBehaviour doesn't set. It can succeed only
    // because the effect has been through m_effect.call by now.
    return FAILED(hr) ? hr : Item(place + 1, result);
}

// ---- One of them. It answers for every kind; what it isn't reads as nothing and can't be changed. ----

#define GETTER(Name)                                                                                                   \
    HRESULT KVAnimationBehavior::get_##Name(vynoldapi::Name **result)                                                  \
    {                                                                                                                  \
        return makeBehavior<KV##Name>(this, m_effect, m_behaviour, result);                                            \
    }
GETTER(MotionEffect)
GETTER(ColorEffect)
GETTER(ScaleEffect)
GETTER(RotationEffect)
GETTER(PropertyEffect)
GETTER(FilterEffect)
GETTER(SetEffect)
#undef GETTER

static int typeOf(const MarkupElement &behaviour)
{
    // The reverse of kTypes; 0 for an element that isn't in the list.
    const auto type = std::find(std::begin(kTypes), std::end(kTypes), behaviour.name);
    return type == std::end(kTypes) ? 0 : int(type - std::begin(kTypes)) + 1;
}

HRESULT KVAnimationBehavior::get_Type(int32_t *result)
{
    return getOf(result, typeOf);
}

HRESULT KVAnimationBehavior::put_Type(int32_t value)
{
    return value < 1 || value > int(std::size(kTypes)) ? E_INVALIDARG : setOf("put_Type", value, [value](MarkupElement &own) {
        // The same type again must return early, or the behaviour would lose its values to an
        // empty one.
        if (typeOf(own) == value)
            return;
        // Times and target stay.
        MarkupElement other = emptyBehaviour(value, 0);
        MarkupElement &common = *other.child("p:cBhvr");
        // emptyBehaviour has made both parts, so the child is there to be overwritten; this also
        // replaces the shape number 0 from above. p:cTn brings the id along, by which script
        // objects find the behaviour.
        for (const char *part : { "p:cTn", "p:tgtEl" }) {
            if (const MarkupElement *kept = own.find(part))
                *common.child(part) = *kept;
        }
        // Comes last, since kept points into own.
        own = std::move(other);
    });
}

HRESULT KVAnimationBehavior::get_Additive(int32_t *result)
{
    return getOf(result, [](const MarkupElement &own) {
        // Scripts count one higher than the stored number, because they need 0 for a behaviour
        // that says nothing: a stored 1 reads as 2.
        const QVariant how = nodeProperty(own, propAnimAdditive);
        return how.isValid() ? how.toInt() + 1 : 0;
    });
}

HRESULT KVAnimationBehavior::put_Additive(int32_t value)
{
    // The reverse of the getter: 2 stores 1, and 0 passes an invalid QVariant, which is also how
    // the getter recognises a missing value.
    return setNode("put_Additive", propAnimAdditive, value ? QVariant(value - 1) : QVariant());
}

HRESULT KVAnimationBehavior::get_Accumulate(int32_t *result)
{
    return getOf(result, [](const MarkupElement &own) {
        const MarkupElement *common = own.child("p:cBhvr");
        // Three answers from one attribute: 0 if it is missing, 2 for "always" and 1 for any other
        // text.
        return common && common->has("accumulate") ? common->is("accumulate", "always") ? 2 : 1 : 0;
    });
}

HRESULT KVAnimationBehavior::put_Accumulate(int32_t value)
{
    return value < 0 || value > 2 ? E_INVALIDARG : setOf("put_Accumulate", value, [value](MarkupElement &own) {
        // 0 sets a null text and not "none", which would read back as 1.
        if (MarkupElement *common = own.child("p:cBhvr"))
            common->set("accumulate", value == 0 ? QString() : QLatin1String(value == 1 ? "none" : "always"));
    });
}

HRESULT KVAnimationBehavior::get_Timing(vynoldapi::Timing **result)
{
    // A copy with the behaviour filled in, so that the timing object works on the times of this
    // behaviour. m_effect keeps meaning the effect as a whole.
    EffectRef own = m_effect;
    own.behaviour = m_behaviour;
    return createTiming(this, own, result);
}

HRESULT KVAnimationBehavior::Delete()
{
    return m_effect.call(this, { "KVAnimationBehaviors", "DeleteItem" }, [this](KEzuOperation &, KEzuEffect &effect) {
        const MarkupElement *own = effect.findBehaviour(m_behaviour);
        if (!own)
            return E_FAIL;
        auto &all = effect.behaviours();
        // own has to point into the same array as all, so its distance from data() is its place
        // there. Nothing may change the list between finding and erasing.
        all.erase(all.begin() + (own - all.data()));
        return S_OK;
    });
}

/// A number of the behaviour, in the unit of scripts.
#define NUMBER(Class, Name, unit, missing)                                                                             \
    HRESULT Class::get_##Name(float *result)                                                                           \
    {                                                                                                                  \
        return getOf(result, [](const MarkupElement &own) {                                                            \
            const QVariant value = nodeProperty(own, propAnim##Name);                                                  \
            return value.isValid() ? value.toInt() / unit : missing;                                                   \
        });                                                                                                            \
    }                                                                                                                  \
    HRESULT Class::put_##Name(float value)                                                                             \
    {                                                                                                                  \
        constexpr double Largest = 1e9;                                                                                \
        return !std::isfinite(value) ? E_INVALIDARG                                                                    \
                                     : setNode("put_" #Name, propAnim##Name, qRound(qBound(-Largest, double(value) * unit, Largest))); \
    }

// Files hold whole numbers: a motion by 0.25 is stored as 25000, a scale of 150 percent as 150000
// and a turn of 90 degrees as 90000. The setters clamp the product before qRound, to 1e9 for
// motions and scales and 1e7 for turns, which keeps it within an int; 1e7 allows 10000 degrees.
// NaN and infinity are refused before that.
constexpr double Part = 100000, Percent = 1000, Degree = 1000;
// The last argument is the answer for a missing number: 0 for a motion, which is no way at all,
// and 100 for a scale, which is full size.
NUMBER(KVMotionEffect, ByX, Part, 0)
NUMBER(KVMotionEffect, ByY, Part, 0)
NUMBER(KVMotionEffect, FromX, Part, 0)
NUMBER(KVMotionEffect, FromY, Part, 0)
NUMBER(KVMotionEffect, ToX, Part, 0)
NUMBER(KVMotionEffect, ToY, Part, 0)
NUMBER(KVScaleEffect, ByX, Percent, 100)
NUMBER(KVScaleEffect, ByY, Percent, 100)
NUMBER(KVScaleEffect, FromX, Percent, 100)
NUMBER(KVScaleEffect, FromY, Percent, 100)
NUMBER(KVScaleEffect, ToX, Percent, 100)
NUMBER(KVScaleEffect, ToY, Percent, 100)
#undef NUMBER

/// A turn has one number of each.
#define ANGLE(Name)                                                                                                    \
    HRESULT KVRotationEffect::get_##Name(float *result)                                                                \
    {                                                                                                                  \
        return getOf(result, [](const MarkupElement &own) { return nodeProperty(own, propAnim##Name##X).toInt() / Degree; }); \
    }                                                                                                                  \
    HRESULT KVRotationEffect::put_##Name(float value)                                                                  \
    {                                                                                                                  \
        constexpr double Largest = 1e7;                                                                                \
        return !std::isfinite(value) ? E_INVALIDARG                                                                    \
                                     : setNode("put_" #Name, propAnim##Name##X, qRound(qBound(-Largest, double(value) * Degree, Largest))); \
    }
ANGLE(By)
ANGLE(From)
ANGLE(To)
#undef ANGLE

HRESULT KVMotionEffect::get_Path(BSTR *result)
{
    QString path;
    const HRESULT hr = getOf(&path, [](const MarkupElement &own) { return own.value("path"); });
    return FAILED(hr) ? hr : giveText(result, path);
}

HRESULT KVMotionEffect::put_Path(BSTR value)
{
    // Every behaviour has this face, but files allow a way in motions alone.
    bool isMotion = false;
    if (FAILED(getOf(&isMotion, [](const MarkupElement &own) { return own.name == "p:animMotion"; })) || !isMotion)
        return E_FAIL;
    const QString path = bstrToQString(value);
    // A null text is turned into an empty one, so that path is set to "" here. Elsewhere in this
    // code a null text is what says that an attribute has no value.
    return setOf("put_Path", value, [&](MarkupElement &own) { own.set("path", path.isNull() ? QStringLiteral("") : path); });
}

/// One of the colours that a behaviour goes through.
class BehaviorColor final : public FormatTarget, private FormatItem {
public:
    // end names the child that holds the colour. Only the pointer is kept, so it must outlive this
    // object, as the literals from get_From and get_To do.
    BehaviorColor(const EffectRef &effect, int behaviour, const char *end)
        : m_effect(effect)
        , m_behaviour(behaviour)
        , m_end(end)
    {
    }
    // There is just one item to visit, the object itself, so the visitor's answer doesn't matter.
    // False means that the page is gone.
    bool read(FormatReach, const Visit &visit) override { return m_effect.page.get() && (visit(*this), true); }
    AbstractModel *owner() override { return m_effect.page.model(); }

private:
    drawing::Fill fill() override
    {
        drawing::Color color;
        bool isThere = false;
        m_effect.read(&isThere, [&](const KEzuOperation &, const KEzuEffect &effect) {
            const MarkupElement *behaviour = effect.findBehaviour(m_behaviour), *place = behaviour ? behaviour->child(m_end) : nullptr;
            // A colour is the first child, with a name in the a: namespace. If it is missing, or
            // the behaviour can't be read, the fill gets a default colour and no error is shown.
            if (place && !place->children.empty() && place->children.front().name.startsWith("a:"))
                color = colorOf(place->children.front());
            return place != nullptr;
        });
        return drawing::Fill(color);
    }
    bool setFill(const drawing::Fill &fill) override
    {
        return SUCCEEDED(m_effect.change([&](KEzuOperation &, KEzuEffect &effect) {
            MarkupElement *behaviour = effect.findBehaviour(m_behaviour);
            // Other kinds of behaviour can be reached through this face too, so the element's own
            // name has to decide.
            if (!behaviour || behaviour->name != "p:animClr")
                return E_FAIL;
            MarkupElement &own = *behaviour;
            // The old colour goes first, so that there is never more than one of this name.
            own.removeChildren(m_end);
            // Files want them in this order, behind what all behaviours have.
            static constexpr const char *order[] = { "p:cBhvr", "p:by", "p:from", "p:to" };
            const auto rank = [](const QByteArray &name) {
                return std::find_if(std::begin(order), std::end(order), [&](const char *one) { return name == one; }) - std::begin(order);
            };
            // Finds the first child that belongs behind the new one. For p:from, rank 2, that is
            // p:to with rank 3; names outside the list rank 4 and so also stay behind. If there is
            // none, the colour goes to the end.
            const auto next = std::find_if(own.children.begin(), own.children.end(),
                [&](const MarkupElement &other) { return rank(other.name) > rank(m_end); });
            own.children.insert(next, MarkupElement { m_end })->add(markupOf(fill.color()));
            return S_OK;
        }));
    }
    drawing::AbstractShape *host() override { return m_effect.shape(); }

    const EffectRef m_effect;
    const int m_behaviour;
    const char *const m_end;
};

HRESULT KVColorEffect::colorAt(const char *end, vynoldapi::ColorFormat **result)
{
    return !result ? E_INVALIDARG
                   : createColorFormat(this, std::make_shared<BehaviorColor>(m_effect, m_behaviour, end), drawing::ColorOfFill, nullptr, result);
}

/// A change of colour is no colour: it tells how much hue, saturation and lightness go up.
HRESULT KVColorEffect::get_By(vynoldapi::ColorFormat **)
{
    return E_NOTIMPL;
}

HRESULT KVColorEffect::get_From(vynoldapi::ColorFormat **result)
{
    return colorAt("p:from", result);
}

HRESULT KVColorEffect::get_To(vynoldapi::ColorFormat **result)
{
    return colorAt("p:to", result);
}

/// A number as files of an older kind have it, too.
#define NODE(Class, Name, id)                                                                                          \
    HRESULT Class::get_##Name(int32_t *result)                                                                         \
    {                                                                                                                  \
        return getOf(result, [](const MarkupElement &own) { return nodeProperty(own, id).toInt(); });                  \
    }                                                                                                                  \
    HRESULT Class::put_##Name(int32_t value)                                                                           \
    {                                                                                                                  \
        return setNode("put_" #Name, id, value);                                                                       \
    }
// A behaviour without the property reads as 0, which is what toInt makes of an invalid QVariant.
NODE(KVFilterEffect, Type, propAnimFilterEffectType)
NODE(KVFilterEffect, Subtype, propAnimFilterEffectSubType)
NODE(KVSetEffect, Property, propAnimAttributeName)
NODE(KVPropertyEffect, Property, propAnimAttributeName)
#undef NODE

#define END(Class, Name, id)                                                                                            \
    HRESULT Class::get_##Name(VARIANT *result)                                                                         \
    {                                                                                                                  \
        QString text;                                                                                                  \
        const HRESULT hr = getOf(&text, [](const MarkupElement &own) { return nodeProperty(own, id).toString(); });    \
        return FAILED(hr) ? hr : giveText(result, text);                                                               \
    }                                                                                                                  \
    HRESULT Class::put_##Name(VARIANT value)                                                                           \
    {                                                                                                                  \
        int attribute = 0;                                                                                             \
        QString text = textOf(value);                                                                                  \
        HRESULT hr = value.vt & VT_ARRAY ? E_FAIL : getOf(&attribute, attributeOf);                                    \
        hr = FAILED(hr) ? hr : takeColor(attribute, &text);                                                            \
        return FAILED(hr) ? hr : setNode("put_" #Name, id, text);                                                      \
    }
END(KVSetEffect, To, propAnimTo)
END(KVPropertyEffect, From, propAnimFrom)
END(KVPropertyEffect, To, propAnimTo)
#undef END

// ---- Properties and their points ----

HRESULT KVPropertyEffect::get_Points(vynoldapi::AnimationPoints **result)
{
    if (!result)
        return E_INVALIDARG;
    auto *points = zbase::KComObject<KVAnimationPoints>::create();
    points->init(this, m_effect, m_behaviour);
    *result = points;
    return S_OK;
}

void KVAnimationPoints::init(IKCoreObject *parent, const EffectRef &effect, int behaviour)
{
    m_effect = effect;
    m_behaviour = behaviour;
    _Create(parent->GetApplication(), parent);
}

static const MarkupElement *pointsOf(const KEzuEffect &effect, int behaviour)
{
    const MarkupElement *own = effect.findBehaviour(behaviour);
    // Null both for a behaviour that is gone and for one without a list of points; get_Count makes
    // 0 of either.
    return own ? own->child("p:tavLst") : nullptr;
}

HRESULT KVAnimationPoints::get_Count(int32_t *result)
{
    return m_effect.read(result, [this](const KEzuOperation &, const KEzuEffect &effect) {
        const MarkupElement *points = pointsOf(effect, m_behaviour);
        return points ? points->children.size() : 0;
    });
}

static HRESULT makePoint(IKCoreObject *parent, const EffectRef &effect, int behaviour, int index, vynoldapi::AnimationPoint **out)
{
    // Unlike a behaviour, a point is known by its index alone, counted from 0. After a point is
    // added or deleted before it, the same object stands for another point.
    auto *point = zbase::KComObject<KVAnimationPoint>::create();
    point->init(parent, effect);
    point->setBehaviour(behaviour);
    point->setPoint(index);
    *out = point;
    return S_OK;
}

HRESULT KVAnimationPoints::Item(int32_t index, vynoldapi::AnimationPoint **result)
{
    int32_t count = 0;
    const HRESULT hr = get_Count(&count);
    return FAILED(hr) ? hr : !result || index < 1 || index > count ? E_INVALIDARG : makePoint(GetParent(), m_effect, m_behaviour, index - 1, result);
}

HRESULT KVAnimationPoints::Add(int32_t index, vynoldapi::AnimationPoint **result)
{
    if (!result)
        return E_INVALIDARG;
    int place = 0;
    const HRESULT hr = m_effect.call(
        this, { "KVAnimationPoints", "Add" },
        [&](KEzuOperation &, KEzuEffect &effect) {
            MarkupElement *own = effect.findBehaviour(m_behaviour);
            // Only p:anim may get points; through the shared face other kinds come here too.
            if (!own || own->name != "p:anim")
                return E_FAIL;
            MarkupElement *points = own->child("p:tavLst");
            if (!points)
                points = &own->add({ "p:tavLst" });
            // The points count now, not the ends.
            own->unset("from");
            own->unset("to");
            const int count = int(points->children.size());
            // The index counts from 0: with three points, 1 puts the new one behind the first,
            // where Item finds it as 2. Negative or too large ones go to the end. place is
            // declared outside the edit because makePoint needs it afterwards.
            place = index < 0 || index > count ? count : index; // unlike in Item
            MarkupElement point { "p:tav" };
            // The point starts at time 0 with an empty text wherever it stands in the list;
            // nothing here sorts points by time.
            point.set("tm", 0).add({ "p:val" }).add({ "p:strVal" }).set("val", "");
            points->children.insert(points->children.begin() + place, std::move(point));
            return S_OK;
        },
        index);
    return FAILED(hr) ? hr : makePoint(GetParent(), m_effect, m_behaviour, place, result);
}

HRESULT KVAnimationPoints::get_Smooth(ZavTriState *)
{
    return E_NOTIMPL;
}

HRESULT KVAnimationPoints::put_Smooth(ZavTriState)
{
    return E_NOTIMPL;
}

template <class T, class Get> HRESULT KVAnimationPoint::getPoint(T *result, Get &&get) const
{
    return getOf(result, [&](const MarkupElement &own) {
        const MarkupElement *points = own.child("p:tavLst");
        // A point that is gone reads like an empty element, so its time is 0 and its formula
        // empty. The cast to size_t makes a negative index huge, and one comparison covers both
        // ends.
        return get(points && size_t(m_point) < points->children.size() ? points->children[size_t(m_point)] : MarkupElement());
    });
}

template <class T, class Edit> HRESULT KVAnimationPoint::setPoint(const char *method, const T &value, Edit &&edit)
{
    return setOf(method, value, [&](MarkupElement &own) {
        MarkupElement *points = own.child("p:tavLst");
        // Does nothing if the point is gone. The list is passed beside the point because Delete
        // has to erase from it.
        if (points && size_t(m_point) < points->children.size())
            edit(points->children, points->children[size_t(m_point)]);
    });
}

HRESULT KVAnimationPoint::Delete()
{
    // Points behind it move up by one, so afterwards this object stands for the one that followed.
    return setPoint("Delete", m_point, [this](std::vector<MarkupElement> &all, MarkupElement &) { all.erase(all.begin() + m_point); });
}

HRESULT KVAnimationPoint::get_Time(float *result)
{
    return getPoint(result, [](const MarkupElement &point) { return point.number("tm") / Part; });
}

HRESULT KVAnimationPoint::put_Time(float value)
{
    // Times are parts of the whole length, stored as 0 to 100000: 0.5 becomes 50000. The negated
    // test refuses NaN too.
    return !(value >= 0 && value <= 1) ? E_INVALIDARG : setPoint("put_Time", value, [value](auto &, MarkupElement &point) {
        point.set("tm", int64_t(qRound64(double(value) * Part)));
    });
}

HRESULT KVAnimationPoint::get_Value(VARIANT *result)
{
    QString text;
    const HRESULT hr = getPoint(&text, [](const MarkupElement &point) {
        const MarkupElement *value = point.child("p:val");
        return value ? heldValue(*value) : QString();
    });
    return FAILED(hr) ? hr : giveText(result, withSchemeColor(m_effect, text));
}

HRESULT KVAnimationPoint::put_Value(VARIANT value)
{
    int attribute = 0;
    QString text = textOf(value);
    // What the behaviour changes decides whether the text has to be a colour, so the attribute is
    // read first. takeColor may rewrite the text, and from here on text is used and no longer
    // value.
    HRESULT hr = getOf(&attribute, attributeOf);
    hr = FAILED(hr) ? hr : takeColor(attribute, &text);
    return FAILED(hr) ? hr : setOf("put_Value", text, [&](MarkupElement &own) {
        MarkupElement *points = own.child("p:tavLst");
        if (!points || size_t(m_point) >= points->children.size())
            return;
        MarkupElement &point = points->children[size_t(m_point)];
        // The old value goes before the new one is added, or the point would have two.
        point.removeChildren("p:val");
        holdValue(&point.add({ "p:val" }), attribute, text);
    });
}

HRESULT KVAnimationPoint::get_Formula(BSTR *result)
{
    QString text;
    const HRESULT hr = getPoint(&text, [](const MarkupElement &point) { return point.value("fmla"); });
    return FAILED(hr) ? hr : giveText(result, text);
}

HRESULT KVAnimationPoint::put_Formula(BSTR value)
{
    const QString text = bstrToQString(value);
    // Unlike put_Path, this turns an empty text into a null one, so that an empty formula counts
    // as none.
    return setPoint("put_Formula", value, [&](auto &, MarkupElement &point) { point.set("fmla", text.isEmpty() ? QString() : text); });
}
