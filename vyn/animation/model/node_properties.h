#pragma once
#include "core/base/types.h"
#include "vyn/animation/model/markup_element.h"

#include <QVariant>

/// One thing that nodes of a time line say: its number for others, and where files have it.
struct NodeProperty {
    enum Form {
        Number, ///< as it stands
        Word, ///< one of `words`, counted from `first`
        Thousandths, ///< files count in hundred thousandths
        Flag,
        Time, ///< milliseconds; -1: without an end
        Text,
        Special ///< a function knows it
    };
    int id; ///< AnimationProperty
    const char *name;
    Form form;
    const char *place; ///< "time/iterate@type": an element in the node, and its attribute; "time" is the time node
    int missing; ///< when nothing says so
    const char *words = "";
    int first = 0;
};
const std::vector<NodeProperty> &nodeProperties();
/// Null for numbers that nobody uses.
const NodeProperty *findNodeProperty(int id);

/// Of the element of an effect, a behaviour, a sequence or a medium. Invalid when it doesn't say.
QVariant nodeProperty(const MarkupElement &node, int id);
/// A null value takes it away. E_INVALIDARG for what such a node can't say.
HRESULT setNodeProperty(MarkupElement *node, int id, const QVariant &value);

/// What a behaviour changes, by the number that scripts know; 0 for others.
int attributeOf(const MarkupElement &behaviour);
/// Switches have words of their own in files: 1 becomes "visible", or "bold".
QString valueForAttribute(int attribute, const QString &value);
bool isColorAttribute(int attribute);
/// What a "p:to" or "p:val" holds. Colours are "#aabbcc", or the name that they have in the theme.
QString heldValue(const MarkupElement &holder);
/// Puts it in the place of the former one, in the form that suits the attribute.
void holdValue(MarkupElement *holder, int attribute, const QString &value);
