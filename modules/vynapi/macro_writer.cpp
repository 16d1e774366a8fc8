/*
 * Turns live API objects and values into JavaScript source that finds or repeats them. pathOf
 * climbs from an object through its parents to a presentation or the application and adds one step
 * per level on the way back. literal writes values and hands objects on to pathOf, which in turn
 * uses literal for names, so the two call each other. ShapeList chooses how a shape is addressed;
 * a variable from the table that addVariable fills goes before roles, names and numbers, until
 * forgetVariables empties it.
 */
#include "modules/vynapi/macro_writer.h"

#include "core/base/core_object.h"
#include "modules/vynapi/api_dispatch.h"
#include "modules/vynapi/api_table.h"
#include "vyn/api/framework/index_argument.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/model_behind.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QRegularExpression>

using zbase::tv_stdptr;

namespace script {

// A null object and a failed access both give a default KVariant. Callers can thus chain reads and
// look only at the last result.
KVariant read(IUnknown *object, const char *property)
{
    Outcome outcome = object ? access(object, QString::fromLatin1(property), Access::Read) : Outcome();
    return outcome.error.isEmpty() ? std::move(outcome.value) : KVariant();
}

// Fails as quietly as read does, so an item that can't be had comes back as a default KVariant.
static KVariant call(IUnknown *object, const char *method, std::vector<KVariant> arguments)
{
    Outcome outcome = object ? access(object, QString::fromLatin1(method), Access::Call, std::move(arguments)) : Outcome();
    return outcome.error.isEmpty() ? std::move(outcome.value) : KVariant();
}

// An unescaped % matters beyond the macro itself: paths built from these texts go through
// QString::arg again, where %1 would be taken for a place to fill.
QString literal(const QString &text)
{
    // QJsonDocument writes arrays and objects but no bare strings. The text goes in as the one
    // item of an array, and cutting the first and last byte leaves it with its quotes and escapes.
    const QByteArray list = QJsonDocument(QJsonArray { text }).toJson(QJsonDocument::Compact);
    QString plain = QString::fromUtf8(list.mid(1, list.size() - 2));
    // Presentations of strangers bring names and texts, and a recorded macro may do anything. These would end its line, or make room for another text,
    // as % does before the digits of any script.
    static const QRegularExpression risky(QStringLiteral("[\\x{2028}\\x{2029}]|%(?=[^\\s\"])"));
    for (int at = plain.lastIndexOf(risky); at >= 0; at = at ? plain.lastIndexOf(risky, at - 1) : -1)
        plain.replace(at, 1, QStringLiteral("\\u") + QString::number(plain[at].unicode(), 16).rightJustified(4, QLatin1Char('0')));
    return plain;
}

/// Looks of diagrams lie in no presentation, but their ids do as well.
static QString nameOf(IUnknown *object)
{
    // First the path, then the quoted id of an object that has no path, else undefined. The id is
    // read only when the path is empty.
    const QString path = pathOf(object);
    const KVariant id = path.isEmpty() ? read(object, "Id") : KVariant();
    return !path.isEmpty() ? path : id.vt == VT_BSTR ? literal(id.toQString()) : QStringLiteral("undefined");
}

QString literal(const KVariant &value)
{
    // These types are matched exactly. Numbers, dates and arrays come further down, as an array's
    // type is a flag joined with the type of its items.
    switch (value.vt) {
    case VT_BSTR:
        return literal(value.toQString());
    case VT_BOOL:
        return value.boolVal ? QStringLiteral("true") : QStringLiteral("false");
    case VT_UNKNOWN:
        return value.punkVal ? nameOf(value.punkVal) : QStringLiteral("null");
    case VT_EMPTY:
    case VT_ERROR:
        return QStringLiteral("undefined");
    }
    if (value.vt & VT_ARRAY) {
        QStringList items;
        for (const KVariant &item : elementsOf(value))
            items.append(literal(item));
        return QLatin1Char('[') + items.join(QLatin1String(", ")) + QLatin1Char(']');
    }
    // Ten significant digits keep a colour such as 16777215 whole; Qt's usual six would make it
    // 1.67772e+07.
    KVariant number;
    return SUCCEEDED(VariantChangeType(&number, &value, 0, VT_R8)) ? QString::number(number.dblVal, 'g', 10) : QStringLiteral("undefined");
}

// The key is the model behind the shape, since API objects for one shape may differ. A name that
// was replaced stays among the values and so stays taken.
static QMultiHash<const void *, QString> s_variables; ///< the last one of each holds: what comes back is made anew

void addVariable(IUnknown *shape)
{
    const void *model = modelBehind(shape).first;
    QString name;
    for (const QChar c : read(shape, "Name").toQString())
        name += c.isLetter() || c.isDigit() ? c : QLatin1Char(' '); // "²" is a number, but the language has no such names
    // "Right Arrow 12" becomes rightArrow12. "Content" has no number at its end and becomes
    // shapecontent1 below; a name without letters or digits becomes shape1.
    const QStringList words = name.split(QLatin1Char(' '), Qt::SkipEmptyParts);
    name.clear();
    for (const QString &word : words)
        name += name.isEmpty() ? word.left(1).toLower() + word.mid(1) : word.left(1).toUpper() + word.mid(1);
    // A number keeps it from being a word of the language.
    if (name.isEmpty() || name[0].isDigit() || !name.back().isDigit())
        name = QStringLiteral("shape") + name + QLatin1Char('1');
    // Counts the number at the end up until the name is free: with title1 taken, the next is
    // title2. The part before the number stays the same throughout.
    const QRegularExpressionMatch number = QRegularExpression(QStringLiteral("\\d+$")).match(name);
    for (int next = number.captured().toInt() + 1; s_variables.values().contains(name); ++next)
        name = name.left(number.capturedStart()) + QString::number(next);
    s_variables.insert(model, name);
}

// An empty table answers at once, without asking for the model.
QString variableOf(IUnknown *shape)
{
    return shape && !s_variables.isEmpty() ? s_variables.value(modelBehind(shape).first) : QString();
}

void forgetVariables()
{
    s_variables.clear();
}

// API lists count from 1, the two vectors from 0. Both get an entry for each number, even where
// Item answers no object, so that they stay in step.
ShapeList::ShapeList(IUnknown *shapes)
{
    for (int i = 1, count = read(shapes, "Count").lVal; i <= count; ++i) {
        m_shapes.append(call(shapes, "Item", { KVariant(int32_t(i)) }));
        m_names.append(at(i) ? read(at(i), "Name").toQString() : QString());
    }
    // Roles are kept by model, because Placeholders may answer another object for a shape than
    // Item does.
    const auto add = [this](const KVariant &shape, const QString &role) {
        if (shape.vt == VT_UNKNOWN && shape.punkVal)
            m_roles.insert(modelBehind(shape.punkVal).first, role);
    };
    const KVariant placeholders = read(shapes, "Placeholders");
    IUnknown *all = placeholders.vt == VT_UNKNOWN ? placeholders.punkVal : nullptr;
    for (int i = 1, count = read(all, "Count").lVal; i <= count; ++i)
        add(call(all, "Item", { KVariant(int32_t(i)) }), QStringLiteral(".Placeholders(%1)").arg(i));
    // Comes last on purpose: insert replaces the entry, so a title that is also the first
    // placeholder ends up as ".Title".
    add(read(shapes, "Title"), QStringLiteral(".Title"));
}

IUnknown *ShapeList::at(int number) const
{
    return number > 0 && number <= m_shapes.size() && m_shapes[number - 1].vt == VT_UNKNOWN ? m_shapes[number - 1].punkVal : nullptr;
}

// Two shapes called "Oval 3" are both written by number. A number outside the list finds an empty
// name and is written as it is.
QString ShapeList::key(int number) const
{
    const QString name = m_names.value(number - 1);
    return !name.isEmpty() && m_names.count(name) == 1 ? literal(name) : QString::number(number);
}

QString ShapeList::path(const QString &page, int number) const
{
    IUnknown *shape = at(number);
    const QString variable = variableOf(shape), role = shape ? m_roles.value(modelBehind(shape).first) : QString();
    if (!variable.isEmpty())
        return variable;
    // Gives deck.Slides(2).Shapes.Title, or deck.Slides(2).Shapes("Oval 3") for a shape without a
    // role.
    return page + QLatin1String(".Shapes") + (role.isEmpty() ? QStringLiteral("(%1)").arg(key(number)) : role);
}

QString ShapeList::index(const QString &page, int number) const
{
    const QString found = path(page, number);
    // Range takes names and numbers, but no paths. A path that ends in a plain key gives that key;
    // a variable or role gives its position instead, such as title1.ZOrderPosition.
    return found.endsWith(QStringLiteral("Shapes(%1)").arg(key(number))) ? key(number) : found + QLatin1String(".ZOrderPosition");
}

/// The frame of a text answers all of it.
static QString partOfText(IUnknown *frame, IUnknown *part)
{
    // Letters count from 1. Three letters from the fifth on give ".Characters(5, 3)"; a part that
    // covers the whole range adds nothing.
    const KVariant whole = read(frame, "TextRange");
    const int start = read(part, "Start").lVal, length = read(part, "Length").lVal;
    const bool isAll = whole.vt != VT_UNKNOWN || (start <= 1 && length >= read(whole.punkVal, "Length").lVal);
    return isAll ? QString() : QStringLiteral(".Characters(%1, %2)").arg(start).arg(length);
}

/// Two properties may answer the same kind of object, such as the colours of a fill.
static const Member *getterOf(IUnknown *parent, IUnknown *object)
{
    // Candidates are the properties of the parent that answer this interface. A single one is
    // taken unread; of several, the first whose value looks the same wins.
    const Interface *face = Interface::of(parent), *own = Interface::of(object);
    const std::vector<const Member *> getters = face && own ? face->gettersOf(own) : std::vector<const Member *>();
    const auto looksAlike = [&](const Member *getter) {
        const KVariant other = read(parent, getter->name);
        if (other.vt != VT_UNKNOWN || !other.punkVal)
            return false;
        // A property that neither object has is undefined on both sides and counts as equal, so
        // one list serves different kinds of objects.
        for (const char *property : { "RGB", "ObjectThemeColor", "Brightness", "Index", "Name" }) {
            if (literal(read(other.punkVal, property)) != literal(read(object, property)))
                return false;
        }
        return true;
    };
    for (const Member *getter : getters) {
        if (getters.size() == 1 || looksAlike(getter))
            return getter;
    }
    return nullptr;
}

QString pathOf(IUnknown *object)
{
    const auto core = zbase::queryInterface<IKCoreObject>(object);
    KVApplication *application = KVApplication::getInstance();
    if (!core || core.get() == static_cast<IKCoreObject *>(application))
        return core ? QStringLiteral("Application") : QString();
    if (auto *presentation = dynamic_cast<KVPresentation *>(core.get()))
        return presentation == application->activePresentation()
            ? QStringLiteral("deck")
            : QStringLiteral("Application.Presentations(%1)").arg(literal(read(object, "Name")));

    const Interface *face = Interface::of(object);
    const QString kind = face ? face->displayName() : QString();
    IKCoreObject *parent = core->GetParent();
    // Slides are named by their presentation directly, such as deck.Slides(2), without a step for
    // the list between them.
    if (kind == QLatin1String("Slide"))
        return QStringLiteral("%1.Slides(%2)").arg(pathOf(parent)).arg(read(object, "SlideIndex").lVal);
    const QString above = parent ? pathOf(parent) : QString();
    if (above.isEmpty())
        return {};
    // A shape that answers no position goes on to the search for a getter below.
    if (kind == QLatin1String("Shape") && read(object, "ZOrderPosition").lVal > 0) {
        const KVariant shapes = read(parent, "Shapes");
        return shapes.vt == VT_UNKNOWN ? ShapeList(shapes.punkVal).path(above, read(object, "ZOrderPosition").lVal) : QString();
    }
    if (kind == QLatin1String("ShapeRange")) {
        QStringList numbers;
        // Looked up once for the whole range. An item that is no object passes 0, which at()
        // answers with null.
        const KVariant shapes = read(parent, "Shapes");
        const ShapeList all(shapes.vt == VT_UNKNOWN ? shapes.punkVal : nullptr);
        for (int i = 1, count = read(object, "Count").lVal; i <= count; ++i) {
            const KVariant shape = call(object, "Item", { KVariant(int32_t(i)) });
            numbers.append(all.index(above, shape.vt == VT_UNKNOWN ? read(shape.punkVal, "ZOrderPosition").lVal : 0));
        }
        return QStringLiteral("%1.Shapes.Range([%2])").arg(above, numbers.join(QLatin1String(", ")));
    }
    // For everything else the parent has to have a property that leads here. If none does, the
    // path is empty, and with it the paths of all that lies below.
    const Member *getter = getterOf(parent, object);
    if (!getter)
        return {};
    return above + QLatin1Char('.') + QLatin1String(getter->name)
        + (kind.contains(QLatin1String("TextRange")) ? partOfText(parent, object) : QString());
}

}
