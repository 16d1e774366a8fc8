/*
 * Reads and writes the properties of animation nodes, by number, straight in their markup.
 * nodeProperty and setNodeProperty look up the row of an id in kProperties; its form says how
 * number and text convert, and its place, which placeIn follows, says where the attribute is. Rows
 * of the form Special go to special and setSpecial instead. Reading gives an invalid QVariant for
 * what isn't there, and writing an invalid one takes most attributes away. What a behaviour
 * changes, as attributeOf finds it, decides how its values are written, so that name has to be set
 * before them.
 */
#include "vyn/animation/model/node_properties.h"

#include "core/base/file_units.h"
#include "vyn/animation/model/animation_effect.h"
#include "vyn/animation/presets/presets.h"
#include "vyn/model/animation/timing_root.h"

#include <algorithm>
#include <cmath>

namespace {

using Form = NodeProperty;

// A place is a path of child elements, then @ and the attribute. The step "time" stands for what
// timeOfBehaviour finds, and nothing before the @ means the node itself. A Word is read as its
// position in the list plus first: for propAnimTriggerType "clickEffect" is 1 and "afterEffect" is
// 3. A new word therefore belongs at the end of its list, or the numbers of those behind it
// change.
const std::vector<NodeProperty> kProperties {
    { propAnimRestart, "propAnimRestart", Form::Word, "time@restart", 0, "always whenNotActive never", 1 },
    { propAnimFill, "propAnimFill", Form::Word, "time@fill", 0, "remove freeze hold transition", 1 },
    { propAnimDuration, "propAnimDuration", Form::Time, "time@dur", -1 },
    { propAnimNodeType, "propAnimNodeType", Form::Special, "", 0 },
    { propAnimMasterRel, "propAnimMasterRel", Form::Word, "time@masterRel", -1, "sameClick lastClick nextClick" },
    { propAnimPresetClass, "propAnimPresetClass", Form::Word, "time@presetClass", 0, "entr exit emph path verb mediacall", 1 },
    { propAnimPresetSubType, "propAnimPresetSubType", Form::Number, "time@presetSubtype", -1 },
    { propAnimPresetID, "propAnimPresetID", Form::Special, "", -1 },
    { propAnimTextEnd, "propAnimTextEnd", Form::Special, "", -1 },
    { propAnimTextStart, "propAnimTextStart", Form::Special, "", -1 },
    { propAnimAfterEffect, "propAnimAfterEffect", Form::Flag, "time@afterEffect", 0 },
    { propAnimTextInReverse, "propAnimTextInReverse", Form::Flag, "time/p:iterate@backwards", 0 },
    { propAnimTextUnitEffect, "propAnimTextUnitEffect", Form::Word, "time/p:iterate@type", -1, "el lt wd" },
    { propAnimTextInterval, "propAnimTextInterval", Form::Number, "time/p:iterate/p:tmPct@val", 0 },
    { propAnimAccelerate, "propAnimAccelerate", Form::Thousandths, "time@accel", -1 },
    { propAnimDecelerate, "propAnimDecelerate", Form::Thousandths, "time@decel", -1 },
    { propAnimAutoReserve, "propAnimAutoReserve", Form::Special, "", -1 },
    { propAnimRepeateCount, "propAnimRepeateCount", Form::Special, "", 1 },
    { propAnimSpeed, "propAnimSpeed", Form::Thousandths, "time@spd", -1 },
    { propAnimConcurrent, "propAnimConcurrent", Form::Flag, "@concurrent", 1 },
    { propAnimNextAction, "propAnimNextAction", Form::Word, "@nextAc", 1, "none seek" },
    { propAnimAdditive, "propAnimAdditive", Form::Word, "p:cBhvr@additive", -1, "base sum repl mult none" },
    { propAnimCalcmode, "propAnimCalcmode", Form::Word, "@calcmode", 0, "discrete lin fmla" },
    { propAnimValueType, "propAnimValueType", Form::Word, "@valueType", -1, "str num clr" },
    { propAnimColorSpace, "propAnimColorSpace", Form::Word, "@clrSpc", -1, "rgb hsl" },
    { propAnimColorDirection, "propAnimColorDirection", Form::Word, "@dir", -1, "cw ccw" },
    { propAnimTransition, "propAnimTransition", Form::Word, "@transition", -1, "in out none" },
    { propAnimFilterEffectType, "propAnimFilterEffectType", Form::Special, "", 0 },
    { propAnimFilterEffectSubType, "propAnimFilterEffectSubType", Form::Special, "", 0 },
    { propAnimVolume, "propAnimVolume", Form::Thousandths, "p:cMediaNode@vol", -1 },
    { propAnimMute, "propAnimMute", Form::Flag, "p:cMediaNode@mute", -1 },
    { propAnimHideWhenStopped, "propAnimHideWhenStopped", Form::Special, "", -1 },
    { propAnimOverride, "propAnimOverride", Form::Word, "p:cBhvr@override", -1, "normal childStyle" },
    { propAnimCmdType, "propAnimCmdType", Form::Word, "@type", 0, "evt call verb" },
    { propAnimOrigin, "propAnimOrigin", Form::Word, "@origin", -1, "parent layout", 1 },
    { propAnimPathEditMode, "propAnimPathEditMode", Form::Word, "@pathEditMode", -1, "fixed relative" },
    { propAnimGroupID, "propAnimGroupID", Form::Number, "time@grpId", -1 },
    { propAnimTriggerType, "propAnimTriggerType", Form::Word, "time@nodeType", 1,
        "clickEffect withEffect afterEffect mainSeq interactiveSeq clickPar withGroup afterGroup tmRoot", 1 },
    { propAnimAttributeName, "propAnimAttributeName", Form::Special, "", 0 },
    { propAnimByX, "propAnimByX", Form::Special, "p:by@x", -1 },
    { propAnimByY, "propAnimByY", Form::Special, "p:by@y", -1 },
    { propAnimFromX, "propAnimFromX", Form::Special, "p:from@x", -1 },
    { propAnimFromY, "propAnimFromY", Form::Special, "p:from@y", -1 },
    { propAnimToX, "propAnimToX", Form::Special, "p:to@x", -1 },
    { propAnimToY, "propAnimToY", Form::Special, "p:to@y", -1 },
    { propAnimDisplay, "propAnimDisplay", Form::Flag, "time@display", -1 },
    { propAnimEndAfterSlide, "propAnimEndAfterSlide", Form::Number, "p:cMediaNode@numSld", -1 },
    { propAnimPathAngle, "propAnimPathAngle", Form::Number, "@rAng", -1 },
    { propAnimPathRcenterX, "propAnimPathRcenterX", Form::Thousandths, "p:rCtr@x", -1 },
    { propAnimPathRcenterY, "propAnimPathRcenterY", Form::Thousandths, "p:rCtr@y", -1 },
    { propAnimRepeatDuration, "", Form::Time, "time@repeatDur", -1 },
    { propAnimCmd, "propAnimCmd", Form::Text, "@cmd", 0 },
    { propAnimPath, "propAnimPath", Form::Text, "@path", 0 },
    { propAnimPathPointTypes, "propAnimPathPointTypes", Form::Text, "@ptsTypes", 0 },
    { propAnimFilterPropertyList, "propAnimFilterPropertyList", Form::Text, "@prLst", 0 },
    { propAnimTimeFilter, "propAnimTimeFilter", Form::Text, "time@tmFilter", 0 },
    { propAnimEventFilter, "propAnimEventFilter", Form::Text, "time@evtFilter", 0 },
    { propAnimBy, "propAnimBy", Form::Text, "@by", 0 },
    { propAnimTo, "propAnimTo", Form::Special, "", 0 },
    { propAnimFrom, "propAnimFrom", Form::Text, "@from", 0 },
    { propAnimRuntimeContext, "propAnimRuntimeContext", Form::Text, "p:cBhvr@rctx", 0 },
    { propAnimTargetElement, "propAnimTargetElement", Form::Special, "", 0 },
    { propPointTime, "time", Form::Thousandths, "@tm", 0 },
    { propPointValue, "value", Form::Special, "", 0 },
    { propPointFormula, "formulas", Form::Text, "@fmla", 0 },
    { propConditionEvent, "event", Form::Word, "@evt", 0,
        "onBegin onEnd begin end onClick onDblClick onMouseOver onMouseOut onNext onPrev onStopAudio", 1 },
    { propConditionDelay, "delay", Form::Time, "@delay", 0 },
    { propConditionShape, "shape", Form::Special, "", 0 },
};

// A row with on and off is a switch, for which valueForAttribute writes one of these two words.
// The others take their value as it comes.
struct Attribute {
    int id;
    const char *name;
    const char *on = nullptr, *off = nullptr; ///< of switches
};
// As files name what a behaviour changes. The first row of a number is the one that is written.
constexpr Attribute kAttributes[] = { { 1, "ppt_x" }, { 2, "ppt_y" }, { 3, "ppt_w" }, { 4, "ppt_h" }, { 5, "style.opacity" }, { 6, "r" },
    { 7, "ppt_c" }, { 8, "style.visibility", "visible", "hidden" }, { 9, "xshear" }, { 100, "style.fontWeight", "bold", "normal" },
    { 101, "style.color" }, { 103, "style.fontStyle", "italic", "normal" }, { 104, "style.fontFamily" }, { 106, "style.fontSize" },
    { 109, "style.textDecorationUnderline", "true", "false" }, { 1004, "fill.on", "true", "false" }, { 1005, "fillcolor" },
    { 1005, "fillColor" }, { 1006, "fill.opacity" }, { 1007, "fill.color" }, { 1008, "stroke.on", "true", "false" }, { 1009, "stroke.color" },
    { 1016, "fill.type" }, { 1017, "style.rotation" } };

struct Filter {
    int type, subtype;
    const char *text;
};
// The order matters: a new type takes its first row, so type 3 begins as "box(in)". A subtype
// number alone isn't enough to find a row, as 7 belongs to box, circle, diamond and plus.
constexpr Filter kFilters[] = { { 1, 1, "barn(inVertical)" }, { 1, 2, "barn(outVertical)" }, { 1, 3, "barn(inHorizontal)" },
    { 1, 4, "barn(outHorizontal)" }, { 2, 5, "blinds(horizontal)" }, { 2, 6, "blinds(vertical)" }, { 3, 7, "box(in)" }, { 3, 8, "box(out)" },
    { 4, 9, "checkerboard(across)" }, { 4, 25, "checkerboard(down)" }, { 5, 7, "circle(in)" }, { 5, 8, "circle(out)" }, { 6, 7, "diamond(in)" },
    { 6, 8, "diamond(out)" }, { 7, 0, "dissolve" }, { 8, 0, "fade" }, { 9, 0, "image" }, { 10, 0, "pixelate" }, { 11, 7, "plus(in)" },
    { 11, 8, "plus(out)" }, { 12, 5, "randombar(horizontal)" }, { 12, 6, "randombar(vertical)" }, { 13, 13, "slide(fromBottom)" },
    { 13, 10, "slide(fromLeft)" }, { 13, 11, "slide(fromRight)" }, { 13, 12, "slide(fromTop)" }, { 14, 9, "stretch(across)" },
    { 15, 14, "strips(downLeft)" }, { 15, 15, "strips(upLeft)" }, { 15, 16, "strips(downRight)" }, { 15, 17, "strips(upRight)" }, { 16, 0, "wedge" },
    { 17, 18, "wheel(1)" }, { 17, 19, "wheel(2)" }, { 17, 20, "wheel(3)" }, { 17, 21, "wheel(4)" }, { 17, 22, "wheel(8)" }, { 18, 26, "wipe(up)" },
    { 18, 23, "wipe(left)" }, { 18, 24, "wipe(right)" }, { 18, 25, "wipe(down)" } };

// Null when the filter is missing or isn't spelled exactly as in the table.
const Filter *filterOf(const MarkupElement &behaviour)
{
    const QString text = behaviour.value("filter");
    const auto found = std::find_if(std::begin(kFilters), std::end(kFilters), [&](const Filter &own) { return text == QLatin1String(own.text); });
    return found == std::end(kFilters) ? nullptr : found;
}

// Gives 0 for an element that is no known node. A p:seq is the main sequence if its time node says
// so, and an interactive one otherwise, also when it has no time node.
int kindOf(const MarkupElement &node)
{
    static constexpr std::pair<const char *, int> kinds[] = { { "p:animMotion", NodeMotion }, { "p:animClr", NodeColor },
        { "p:animScale", NodeScale }, { "p:animRot", NodeRotation }, { "p:anim", NodeValues }, { "p:cmd", NodeCommand },
        { "p:animEffect", NodeFilter }, { "p:set", NodeSet }, { "p:par", NodeEffect }, { "p:video", NodeVideo }, { "p:audio", NodeAudio } };
    for (const auto &kind : kinds) {
        if (node.name == kind.first)
            return kind.second;
    }
    const MarkupElement *time = node.child("p:cTn");
    return node.name != "p:seq" ? 0 : time && time->is("nodeType", "mainSeq") ? NodeMainSequence : NodeInteractiveSequence;
}

/// The element that the place names, and its attribute. make: also when it isn't there yet.
MarkupElement *placeIn(MarkupElement *node, const char *place, bool make, QByteArray *attribute)
{
    const QByteArray path(place);
    // "time/p:iterate@type" gives the steps "time" and "p:iterate" and the attribute "type". For
    // "@cmd" the one step is empty and passed over, which leaves the node itself.
    const int end = path.indexOf('@');
    *attribute = path.mid(end + 1);
    for (const QByteArray &step : path.left(end).split('/')) {
        if (step.isEmpty())
            continue;
        // A time node is not made here, even with make. As "time" comes first in the places that
        // have it, a failure leaves no half of a path behind.
        MarkupElement *next = step == "time" ? timeOfBehaviour(*node) : node->child(step.constData());
        if (!next && (!make || step == "time"))
            return nullptr;
        // A new part of a time node goes through partOfTimeNode; in other elements it is added as
        // a further child.
        node = next ? next : node->name == "p:cTn" ? &partOfTimeNode(*node, step.constData()) : &node->add({ step });
    }
    return node;
}

/// Angles stand in the behaviour itself, and in other units.
QByteArray angleAttribute(const MarkupElement &node, int id)
{
    // Picked by the distance from propAnimByX, so the six ids have to follow each other in this
    // order. A rotation has one angle for each pair: the x ids stand for it, and the y ids get an
    // empty name.
    static const char *const names[] = { "by", nullptr, "from", nullptr, "to", nullptr };
    return node.name == "p:animRot" && id >= propAnimByX && id <= propAnimToY ? QByteArray(names[id - propAnimByX]) : QByteArray();
}
// Files count in 60000ths of a degree, properties in thousandths: a right angle is 5400000 there
// and 90000 here.
constexpr double ThousandthOfDegree = 60;

QVariant special(const MarkupElement &node, const NodeProperty &property)
{
    // The casts are needed since timeOfBehaviour and placeIn take an element that can change. With
    // make false, placeIn adds nothing.
    const MarkupElement *time = timeOfBehaviour(const_cast<MarkupElement &>(node));
    switch (property.id) {
    case propAnimNodeType: return kindOf(node) ? QVariant(kindOf(node)) : QVariant();
    case propAnimPresetID: {
        if (!time || !time->has("presetID"))
            return {};
        // Only a p:par is looked up among the presets. The number of a preset found there goes
        // before the presetID in the markup, which is the answer in all other cases.
        const EffectCatalogueEntry *preset = node.name == "p:par" ? presetOf(KEzuEffect(node)) : nullptr;
        return preset ? preset->number : int(time->number("presetID"));
    }
    case propAnimTextStart:
    case propAnimTextEnd: {
        const MarkupElement *range = node.find("p:pRg");
        // Both ends come from the first range at any depth. An end that the range doesn't name
        // reads as 0.
        return range ? QVariant(int(range->number(property.id == propAnimTextEnd ? "end" : "st"))) : QVariant();
    }
    // On reads as 1000 and not as 1. setSpecial takes any number above 0 for on, so what is read
    // here can be written back.
    case propAnimAutoReserve: return time && time->has("autoRev") ? QVariant(time->isOn("autoRev") ? 1000 : 0) : QVariant();
    case propAnimRepeateCount:
        // Files count repeats in thousandths: "3000" reads as 3, and "indefinite" as -1.
        return !time || !time->has("repeatCount") ? QVariant()
                                                  : time->is("repeatCount", "indefinite") ? -1 : int(std::lround(time->number("repeatCount") / 1000));
    case propAnimFilterEffectType: return filterOf(node) ? QVariant(filterOf(node)->type) : QVariant();
    case propAnimFilterEffectSubType: return filterOf(node) ? QVariant(filterOf(node)->subtype) : QVariant();
    case propAnimHideWhenStopped: {
        const MarkupElement *use = node.child("p:cMediaNode");
        // The markup says whether it shows and the property whether it hides, so the value is
        // turned round.
        return use && use->has("showWhenStopped") ? QVariant(int(!use->isOn("showWhenStopped"))) : QVariant();
    }
    case propAnimAttributeName: return attributeOf(node) ? QVariant(attributeOf(node)) : QVariant();
    case propAnimTo: {
        // A p:set holds its value in a child element, a p:animEffect in its filter, and the others
        // in the attribute "to".
        if (const MarkupElement *value = node.name == "p:set" ? node.child("p:to") : nullptr)
            return heldValue(*value);
        if (node.name == "p:set")
            return {};
        const char *attribute = node.name == "p:animEffect" ? "filter" : "to";
        return node.has(attribute) ? QVariant(node.value(attribute)) : QVariant();
    }
    case propPointValue: {
        const MarkupElement *value = node.child("p:val");
        return value ? QVariant(heldValue(*value)) : QVariant();
    }
    case propAnimTargetElement:
    case propConditionShape: {
        const MarkupElement *target = node.find("p:spTgt");
        return target ? QVariant(int(target->number("spid"))) : QVariant();
    }
    default: break;
    }
    const QByteArray angle = angleAttribute(node, property.id);
    // A rotation ends here in any case. Its y ids have no angle and give an invalid value, instead
    // of a search for a p:by, p:from or p:to element.
    if (node.name == "p:animRot")
        return !angle.isEmpty() && node.has(angle.constData()) ? QVariant(int(std::lround(node.number(angle.constData()) / ThousandthOfDegree))) : QVariant();
    QByteArray attribute;
    // Properties without a place that no case above handles end up here too, and give an invalid
    // value.
    const MarkupElement *place = *property.place ? placeIn(const_cast<MarkupElement *>(&node), property.place, false, &attribute) : nullptr;
    return place && place->has(attribute.constData()) ? QVariant(int(place->number(attribute.constData()))) : QVariant();
}

HRESULT setSpecial(MarkupElement *node, const NodeProperty &property, const QVariant &value)
{
    MarkupElement *time = timeOfBehaviour(*node);
    // An invalid value becomes 0 here. Cases that have to tell it from a real 0 ask
    // value.isValid() themselves.
    const int number = value.toInt();
    switch (property.id) {
    case propAnimAutoReserve:
        // Switching off takes the attribute away, because set() does that for a null text.
        if (time)
            time->set("autoRev", number > 0 ? QStringLiteral("1") : QString());
        return time ? S_OK : E_INVALIDARG;
    case propAnimRepeateCount:
        if (!time || (value.isValid() && number < -1))
            return E_INVALIDARG;
        // 1 is taken out rather than written, 3 becomes "3000" and -1 "indefinite". An invalid
        // value takes the attribute away, while 0 is written as "0".
        time->set("repeatCount", !value.isValid() || number == 1 ? QString() : number < 0 ? QStringLiteral("indefinite") : QString::number(number * 1000));
        return S_OK;
    case propAnimFilterEffectType:
    case propAnimFilterEffectSubType: {
        const Filter *now = filterOf(*node);
        const bool isType = property.id == propAnimFilterEffectType;
        const auto found = std::find_if(std::begin(kFilters), std::end(kFilters), [&](const Filter &own) {
            // A type matches the first row that has it. A subtype is searched among the rows of
            // the present type, so the type has to be set first; without a known filter it is
            // refused.
            return isType ? own.type == number : now && own.type == now->type && own.subtype == number;
        });
        if (found == std::end(kFilters) || node->name != "p:animEffect")
            return E_INVALIDARG;
        // Setting the type that is already there must not reset the subtype: "box(out)" stays with
        // type 3, while type 2 makes it "blinds(horizontal)".
        if (!isType || !now || now->type != number)
            node->set("filter", found->text);
        return S_OK;
    }
    case propAnimHideWhenStopped:
        // Hiding writes "0" for showWhenStopped; anything else takes the attribute away.
        if (MarkupElement *use = node->child("p:cMediaNode"))
            use->set("showWhenStopped", number > 0 ? QStringLiteral("0") : QString());
        return node->child("p:cMediaNode") ? S_OK : E_INVALIDARG;
    case propAnimAttributeName: {
        constexpr int Angle = 6, AngleOfStyle = 1017;
        // In a p:anim the angle is written as "style.rotation" and not as "r", so it reads back as
        // 1017 there after 6 was set.
        const int wanted = number == Angle && node->name == "p:anim" ? AngleOfStyle : number;
        const auto found = std::find_if(std::begin(kAttributes), std::end(kAttributes), [wanted](const Attribute &own) { return own.id == wanted; });
        MarkupElement *common = node->child("p:cBhvr");
        // Refused before anything is changed, so the old name survives an unknown number.
        if (found == std::end(kAttributes) || !common)
            return E_INVALIDARG;
        // The whole list goes, also when it held several names, and one name takes its place.
        common->removeChildren("p:attrNameLst");
        common->add({ "p:attrNameLst" }).add({ "p:attrName" }).text = QLatin1String(found->name);
        if (node->name == "p:anim") {
            // Words change at once.
            node->set("calcmode", found->on ? "discrete" : "lin");
            node->set("valueType", found->on ? "str" : "num");
        }
        return S_OK;
    }
    case propAnimTo: {
        if (node->name == "p:set") {
            node->removeChildren("p:to");
            // The attribute must have its name by now. With "style.visibility" a "1" is held as
            // "visible"; without a known name it stays "1". An invalid value leaves a p:to with an
            // empty text.
            holdValue(&node->add({ "p:to" }), attributeOf(*node), value.toString());
            return S_OK;
        }
        const QString text = valueForAttribute(attributeOf(*node), value.toString());
        if (node->name != "p:anim" && node->name != "p:animEffect")
            return E_INVALIDARG;
        // Empty text takes the attribute away, the same as an invalid value.
        node->set(node->name == "p:anim" ? "to" : "filter", value.isValid() && !text.isEmpty() ? text : QString());
        return S_OK;
    }
    case propPointValue:
        node->removeChildren("p:val");
        // A point doesn't say what it changes, so attribute 0 is passed: the value is held as
        // text, unconverted, even if it is a color.
        holdValue(&node->add({ "p:val" }), 0, value.toString());
        return S_OK;
    default: break;
    }
    const QByteArray angle = angleAttribute(*node, property.id);
    if (!angle.isEmpty()) {
        // The factor is a double, so the product is made beyond the range of an int before it
        // turns into a whole number.
        node->set(angle.constData(), value.isValid() ? QString::number(qint64(number * ThousandthOfDegree)) : QString());
        return S_OK;
    }
    const bool isPair = property.id >= propAnimByX && property.id <= propAnimToY && (node->name == "p:animScale" || node->name == "p:animMotion");
    // Properties that can be read but have no case for writing, such as propAnimPresetID, are
    // refused here. So is an invalid value for a pair, which can't be taken away through its
    // properties.
    if (!isPair || !value.isValid())
        return E_INVALIDARG;
    // A pair has both numbers, and its place among the others.
    const QByteArray end = QByteArray(property.place).split('@').first();
    MarkupElement *pair = node->child(end.constData());
    if (!pair) {
        static constexpr const char *order[] = { "p:cBhvr", "p:by", "p:from", "p:to" };
        const auto rank = [](const QByteArray &name) {
            return std::find_if(std::begin(order), std::end(order), [&](const char *own) { return name == own; }) - std::begin(order);
        };
        // The new element goes before the first child of a higher rank: p:from, with rank 2,
        // before a p:to with rank 3. Names outside the list rank 4 and so stay behind it.
        const auto next = std::find_if(node->children.begin(), node->children.end(), [&](const MarkupElement &other) { return rank(other.name) > rank(end); });
        // insert may move the children to other memory, so the pointer comes from its result.
        pair = &*node->children.insert(next, MarkupElement { end });
        // The number that isn't being set must not change anything either: the whole size for a
        // scale, no distance for a motion.
        const int same = node->name == "p:animScale" ? int(PartsPerWhole) : 0;
        pair->set("x", same).set("y", same);
    }
    pair->set(QByteArray(property.place).endsWith('x') ? "x" : "y", number);
    return S_OK;
}

}

const std::vector<NodeProperty> &nodeProperties()
{
    return kProperties;
}

const NodeProperty *findNodeProperty(int id)
{
    // The result points into the constant table, so it stays valid and callers needn't copy it.
    const auto found = std::find_if(kProperties.begin(), kProperties.end(), [id](const NodeProperty &own) { return own.id == id; });
    return found == kProperties.end() ? nullptr : &*found;
}

int attributeOf(const MarkupElement &behaviour)
{
    // Takes the first name at any depth, so the node can be asked as well as its p:cBhvr. The
    // result is 0 when there is no name or none that the table knows; spelling and case have to
    // match.
    const MarkupElement *name = behaviour.find("p:attrName");
    for (const Attribute &own : kAttributes) {
        if (name && name->text == QLatin1String(own.name))
            return own.id;
    }
    return 0;
}

QString valueForAttribute(int attribute, const QString &value)
{
    // For attribute 8, "1", "-1", "TRUE" and "visible" give "visible", and "0" gives "hidden".
    // Empty text and attributes that are no switches come back as they are: 106 keeps "24".
    const bool isOn = value == QLatin1String("1") || value == QLatin1String("-1") || !value.compare(QLatin1String("true"), Qt::CaseInsensitive);
    for (const Attribute &own : kAttributes) {
        if (own.id == attribute && own.on && !value.isEmpty()) // whatever doesn't switch it on switches it off
            return QLatin1String(isOn || value == QLatin1String(own.on) ? own.on : own.off);
    }
    return value;
}

bool isColorAttribute(int attribute)
{
    // These are numbers from kAttributes. A color added there has to be added here as well, or
    // holdValue would hold its values as plain text.
    static constexpr int all[] = { 7, 101, 1005, 1007, 1009 };
    return std::find(std::begin(all), std::end(all), attribute) != std::end(all);
}

QString heldValue(const MarkupElement &holder)
{
    // Only the first child counts. A holder without one gives a null text.
    if (holder.children.empty())
        return {};
    const MarkupElement &value = holder.children.front();
    if (value.name != "p:clrVal" || value.children.empty())
        return value.value("val");
    const MarkupElement &color = value.children.front();
    // "FF8000" comes back as "#ff8000". Other kinds of color give their value without the #, and
    // by that sign holdValue tells the two apart again.
    return color.name == "a:srgbClr" ? QLatin1Char('#') + color.value("val").toLower() : color.value("val");
}

void holdValue(MarkupElement *holder, int attribute, const QString &value)
{
    holder->children.clear();
    if (!isColorAttribute(attribute) || value.isEmpty()) {
        // A null text would take the attribute away, so it is turned into an empty one and val
        // stays there.
        holder->add({ "p:strVal" }).set("val", value.isNull() ? QStringLiteral("") : valueForAttribute(attribute, value));
        return;
    }
    MarkupElement &color = holder->add({ "p:clrVal" });
    // The reverse of heldValue: "#ff8000" becomes an a:srgbClr with "FF8000", and text without a #
    // the name of a scheme color.
    if (value.startsWith(QLatin1Char('#')))
        color.add({ "a:srgbClr" }).set("val", value.mid(1).toUpper());
    else
        color.add({ "a:schemeClr" }).set("val", value);
}

QVariant nodeProperty(const MarkupElement &node, int id)
{
    const NodeProperty *property = findNodeProperty(id);
    if (!property)
        return {};
    if (property->form == Form::Special)
        return special(node, *property);
    QByteArray name;
    const MarkupElement *place = placeIn(const_cast<MarkupElement *>(&node), property->place, false, &name);
    const char *attribute = name.constData();
    // Missing is not the same as 0 or off, so the caller gets an invalid value and can tell.
    if (!place || !place->has(attribute))
        return {};
    // Files count these in 100000ths: "50000", a half, reads as 500.
    constexpr double Hundred = 100;
    switch (property->form) {
    case Form::Word: {
        // A word outside the list reads as invalid, as if it weren't there.
        const int index = QString::fromLatin1(property->words).split(QLatin1Char(' ')).indexOf(place->value(attribute));
        return index < 0 ? QVariant() : QVariant(index + property->first);
    }
    case Form::Thousandths: return int(std::lround(place->number(attribute) / Hundred));
    case Form::Flag: return int(place->isOn(attribute));
    // The one word among times reads as -1, and setNodeProperty writes it for any number below 0.
    case Form::Time: return place->is(attribute, "indefinite") ? -1 : int(std::lround(place->number(attribute)));
    case Form::Text: return place->value(attribute);
    default: return int(place->number(attribute));
    }
}

HRESULT setNodeProperty(MarkupElement *node, int id, const QVariant &value)
{
    const NodeProperty *property = findNodeProperty(id);
    if (!property)
        return E_INVALIDARG;
    if (property->form == Form::Special)
        return setSpecial(node, *property, value);
    const bool isText = property->form == Form::Text;
    // Text needs no number, and neither does an invalid value, which takes the attribute away. For
    // the rest toInt says whether there was one, so "abc" as a duration is refused below.
    bool isNumber = isText || !value.isValid();
    const int number = isText ? 0 : value.toInt(&isNumber);
    const QStringList words = QString::fromLatin1(property->words).split(QLatin1Char(' '));
    if (!isNumber && value.isValid())
        return E_INVALIDARG;
    // With first = 1 and three words, 1 to 3 are allowed. This also keeps the index into words
    // below within the list. It is checked before placeIn, so a refused number adds no elements.
    if (property->form == Form::Word && value.isValid() && (number < property->first || number >= property->first + words.size()))
        return E_INVALIDARG;
    QByteArray name;
    // Elements are made on the way when there is a value to hold. Taking one away makes none, and
    // it has succeeded already if the place isn't there.
    MarkupElement *place = placeIn(node, property->place, value.isValid(), &name);
    if (!place)
        return value.isValid() ? E_INVALIDARG : S_OK;
    QString text;
    if (value.isValid()) {
        switch (property->form) {
        case Form::Word: text = words[number - property->first]; break;
        // In 64 bits, as a hundred times an int may not fit into one.
        case Form::Thousandths: text = QString::number(qint64(number) * 100); break;
        case Form::Flag: text = QString::number(number != 0); break;
        case Form::Time: text = number < 0 ? QStringLiteral("indefinite") : QString::number(number); break;
        case Form::Text:
            // These two hold values of what the behaviour changes, so a switch gets its words
            // here, as propAnimTo does in setSpecial.
            text = id == propAnimFrom || id == propAnimBy ? valueForAttribute(attributeOf(*node), value.toString()) : value.toString();
            // An empty text from the caller is kept as an empty attribute; left null, it would
            // take the attribute away.
            text = text.isNull() ? QStringLiteral("") : text;
            break;
        default: text = QString::number(number); break;
        }
    }
    // For an invalid value the text is still null here, and so the attribute goes. The element
    // that held it stays.
    place->set(name.constData(), text);
    return S_OK;
}
