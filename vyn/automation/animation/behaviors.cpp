#include "vyn/automation/animation/behaviors.h"

#include "core/base/variant.h"
#include "core/drawing/shape_face.h"
#include "vyn/animation/model/node_properties.h"
#include "vyn/animation/presets/preset_steps.h"
#include "vyn/automation/shapes/formats/color_format.h"
#include "vyn/model/animation/timing_root.h"

#include <algorithm>
#include <cmath>

using oldapi::ZavTriState;

namespace {

constexpr const char *kTypes[] = { "p:animMotion", "p:animClr", "p:animScale", "p:animRot", "p:anim", "p:cmd", "p:animEffect", "p:set" };

HRESULT giveText(VARIANT *result, const QString &text)
{
    if (!result)
        return E_INVALIDARG;
    const KVariant value(text);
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

QString valueFor(const MarkupElement &behaviour, const QString &text)
{
    return valueForAttribute(attributeOf(behaviour), text.isNull() ? QStringLiteral("") : text);
}

/// A new behaviour that does nothing yet.
MarkupElement emptyBehaviour(int type, unsigned shape)
{
    MarkupElement behaviour { kTypes[type - 1] };
    MarkupElement &common = behaviour.add({ "p:cBhvr" });
    common.add({ "p:cTn" }).set("dur", 500).set("fill", "hold");
    common.add({ "p:tgtEl" }).add({ "p:spTgt" }).set("spid", shape);
    switch (type) {
    case 1:
        behaviour.set("origin", "layout").set("path", "M 0 0 L 0 0 E").set("pathEditMode", "relative");
        common.add({ "p:attrNameLst" }).add({ "p:attrName" }).text = QStringLiteral("ppt_x");
        common.child("p:attrNameLst")->add({ "p:attrName" }).text = QStringLiteral("ppt_y");
        break;
    case 2:
        behaviour.set("clrSpc", "rgb");
        setNodeProperty(&behaviour, propAnimAttributeName, 1005);
        behaviour.add({ "p:to" }).add({ "a:schemeClr" }).set("val", "accent2");
        break;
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
    return m_effect.read(result, [](const SlideTiming &, const AnimationEffect &effect) { return effect.behaviours().size(); });
}

template <class Object, class Interface> static HRESULT makeBehavior(IKCoreObject *parent, const EffectRef &effect, int index, Interface **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<Object>::create();
    object->init(parent, effect);
    object->setIndex(index);
    *out = object;
    return S_OK;
}

HRESULT KVAnimationBehaviors::Item(int32_t index, vynoldapi::AnimationBehavior **result)
{
    int32_t count = 0;
    const HRESULT hr = get_Count(&count);
    return FAILED(hr) ? hr : index < 1 || index > count ? E_INVALIDARG : makeBehavior<KVAnimationBehavior>(GetParent(), m_effect, index - 1, result);
}

HRESULT KVAnimationBehaviors::makeItem(int index, IKCoreObject **out)
{
    vynoldapi::AnimationBehavior *behavior = nullptr;
    const HRESULT hr = Item(index + 1, &behavior);
    *out = behavior;
    return hr;
}

HRESULT KVAnimationBehaviors::Add(int32_t type, int32_t index, vynoldapi::AnimationBehavior **result)
{
    if (!result || type < 1 || type > int(std::size(kTypes)))
        return E_INVALIDARG;
    int place = 0;
    const HRESULT hr = m_effect.call(
        this, "KVAnimationBehaviors", "Add",
        [&](SlideTiming &, AnimationEffect &effect) {
            auto &all = effect.behaviours();
            place = index < 1 || index > int(all.size()) ? int(all.size()) : index - 1;
            const EffectTarget target = std::as_const(effect).target();
            all.insert(all.begin() + place, emptyBehaviour(type, target.shape));
            // It may be the first now, which tells the target of all.
            MarkupElement &own = all[size_t(place)];
            AnimationEffect alone({ "p:par" });
            alone.behaviours().push_back(own);
            alone.setTarget(target);
            own = alone.behaviours().front();
            return S_OK;
        },
        type, index);
    return FAILED(hr) ? hr : makeBehavior<KVAnimationBehavior>(GetParent(), m_effect, place, result);
}

// ---- One of them: E_FAIL for a kind that it isn't ----

#define GETTER(Name, type)                                                                                             \
    HRESULT KVAnimationBehavior::get_##Name(vynoldapi::Name **result)                                                  \
    {                                                                                                                  \
        bool isOne = false;                                                                                            \
        const HRESULT hr = getOf(&isOne, [](const MarkupElement &own) { return own.name == kTypes[type - 1]; });       \
        return FAILED(hr) ? hr : isOne ? makeBehavior<KV##Name>(this, m_effect, m_index, result) : E_FAIL;             \
    }
GETTER(MotionEffect, 1)
GETTER(ColorEffect, 2)
GETTER(ScaleEffect, 3)
GETTER(RotationEffect, 4)
GETTER(PropertyEffect, 5)
GETTER(FilterEffect, 7)
GETTER(SetEffect, 8)
#undef GETTER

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

constexpr double Part = 100000, Percent = 1000, Degree = 1000;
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
    const QString path = bstrToQString(value);
    return setOf("put_Path", value, [&](MarkupElement &own) { own.set("path", path.isNull() ? QStringLiteral("") : path); });
}

/// One of the colours that a behaviour goes through.
class BehaviorColor final : public FormatTarget, private FormatItem {
public:
    BehaviorColor(const EffectRef &effect, int behavior, const char *end)
        : m_effect(effect)
        , m_behavior(size_t(behavior))
        , m_end(end)
    {
    }
    HRESULT read(FormatReach, const Visit &visit) override { return m_effect.page.get() ? visit(*this) : E_FAIL; }
    IKDocument *document() override { return m_effect.page.document(); }

private:
    drawing::Fill fill() override
    {
        drawing::Color color;
        bool isThere = false;
        m_effect.read(&isThere, [&](const SlideTiming &, const AnimationEffect &effect) {
            const auto &all = effect.behaviours();
            const MarkupElement *place = m_behavior < all.size() ? all[m_behavior].child(m_end) : nullptr;
            if (place && !place->children.empty() && place->children.front().name.startsWith("a:"))
                color = colorOf(place->children.front());
            return place != nullptr;
        });
        return drawing::Fill(color);
    }
    HRESULT setFill(const drawing::Fill &fill) override
    {
        return m_effect.change([&](SlideTiming &, AnimationEffect &effect) {
            auto &all = effect.behaviours();
            if (m_behavior >= all.size())
                return E_FAIL;
            MarkupElement &own = all[m_behavior];
            own.removeChildren(m_end);
            // Files want them in this order, behind what all behaviours have.
            static constexpr const char *order[] = { "p:cBhvr", "p:by", "p:from", "p:to" };
            const auto rank = [](const QByteArray &name) {
                return std::find_if(std::begin(order), std::end(order), [&](const char *one) { return name == one; }) - std::begin(order);
            };
            const auto next = std::find_if(own.children.begin(), own.children.end(),
                [&](const MarkupElement &other) { return rank(other.name) > rank(m_end); });
            own.children.insert(next, MarkupElement { m_end })->add(markupOf(fill.color()));
            return S_OK;
        });
    }
    HRESULT showFill(bool) override { return E_NOTIMPL; }
    HRESULT showLine(bool) override { return E_NOTIMPL; }
    drawing::AbstractShape *host() override { return m_effect.shape(); }

    const EffectRef m_effect;
    const size_t m_behavior;
    const char *const m_end;
};

HRESULT KVColorEffect::colorAt(const char *end, vynoldapi::ColorFormat **result)
{
    return !result ? E_INVALIDARG
                   : createColorFormat(this, std::make_shared<BehaviorColor>(m_effect, m_index, end), drawing::ColorOfFill, nullptr, result);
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
        return setNode("put_" #Name, id, textOf(value));                                                               \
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
    points->init(this, m_effect, m_index);
    *result = points;
    return S_OK;
}

void KVAnimationPoints::init(IKCoreObject *parent, const EffectRef &effect, int behavior)
{
    m_effect = effect;
    m_behavior = behavior;
    _Create(parent->GetApplication(), parent);
}

static const MarkupElement *pointsOf(const AnimationEffect &effect, int behavior)
{
    const auto &all = effect.behaviours();
    return size_t(behavior) < all.size() ? all[size_t(behavior)].child("p:tavLst") : nullptr;
}

HRESULT KVAnimationPoints::get_Count(int32_t *result)
{
    return m_effect.read(result, [this](const SlideTiming &, const AnimationEffect &effect) {
        const MarkupElement *points = pointsOf(effect, m_behavior);
        return points ? points->children.size() : 0;
    });
}

static HRESULT makePoint(IKCoreObject *parent, const EffectRef &effect, int behavior, int index, vynoldapi::AnimationPoint **out)
{
    auto *point = zbase::KComObject<KVAnimationPoint>::create();
    point->init(parent, effect);
    point->setIndex(behavior);
    point->setPoint(index);
    *out = point;
    return S_OK;
}

HRESULT KVAnimationPoints::Item(int32_t index, vynoldapi::AnimationPoint **result)
{
    int32_t count = 0;
    const HRESULT hr = get_Count(&count);
    return FAILED(hr) ? hr : !result || index < 1 || index > count ? E_INVALIDARG : makePoint(GetParent(), m_effect, m_behavior, index - 1, result);
}

HRESULT KVAnimationPoints::makeItem(int index, IKCoreObject **out)
{
    vynoldapi::AnimationPoint *point = nullptr;
    const HRESULT hr = Item(index + 1, &point);
    *out = point;
    return hr;
}

HRESULT KVAnimationPoints::Add(int32_t index, vynoldapi::AnimationPoint **result)
{
    if (!result)
        return E_INVALIDARG;
    int place = 0;
    const HRESULT hr = m_effect.call(
        this, "KVAnimationPoints", "Add",
        [&](SlideTiming &, AnimationEffect &effect) {
            auto &all = effect.behaviours();
            if (size_t(m_behavior) >= all.size())
                return E_FAIL;
            MarkupElement &own = all[size_t(m_behavior)];
            MarkupElement *points = own.child("p:tavLst");
            if (!points)
                points = &own.add({ "p:tavLst" });
            const int count = int(points->children.size());
            place = index < 1 || index > count ? count : index - 1;
            MarkupElement point { "p:tav" };
            point.set("tm", 0).add({ "p:val" }).add({ "p:strVal" }).set("val", "");
            points->children.insert(points->children.begin() + place, std::move(point));
            return S_OK;
        },
        index);
    return FAILED(hr) ? hr : makePoint(GetParent(), m_effect, m_behavior, place, result);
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
        return get(points && size_t(m_point) < points->children.size() ? points->children[size_t(m_point)] : MarkupElement());
    });
}

template <class T, class Edit> HRESULT KVAnimationPoint::setPoint(const char *method, const T &value, Edit &&edit)
{
    return setOf(method, value, [&](MarkupElement &own) {
        MarkupElement *points = own.child("p:tavLst");
        if (points && size_t(m_point) < points->children.size())
            edit(points->children, points->children[size_t(m_point)]);
    });
}

HRESULT KVAnimationPoint::Delete()
{
    return setPoint("Delete", m_point, [this](std::vector<MarkupElement> &all, MarkupElement &) { all.erase(all.begin() + m_point); });
}

HRESULT KVAnimationPoint::get_Time(float *result)
{
    return getPoint(result, [](const MarkupElement &point) { return point.number("tm") / Part; });
}

HRESULT KVAnimationPoint::put_Time(float value)
{
    return !(value >= 0 && value <= 1) ? E_INVALIDARG : setPoint("put_Time", value, [value](auto &, MarkupElement &point) {
        point.set("tm", int64_t(qRound64(double(value) * Part)));
    });
}

HRESULT KVAnimationPoint::get_Value(VARIANT *result)
{
    QString text;
    const HRESULT hr = getPoint(&text, [](const MarkupElement &point) {
        const MarkupElement *value = point.find("p:strVal");
        return value ? value->value("val") : QString();
    });
    return FAILED(hr) ? hr : giveText(result, text);
}

HRESULT KVAnimationPoint::put_Value(VARIANT value)
{
    const QString text = textOf(value);
    return setOf("put_Value", text, [&](MarkupElement &own) {
        MarkupElement *points = own.child("p:tavLst");
        if (!points || size_t(m_point) >= points->children.size())
            return;
        MarkupElement &point = points->children[size_t(m_point)];
        point.removeChildren("p:val");
        point.add({ "p:val" }).add({ "p:strVal" }).set("val", valueFor(own, text));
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
    return setPoint("put_Formula", value, [&](auto &, MarkupElement &point) { point.set("fmla", text.isEmpty() ? QString() : text); });
}
