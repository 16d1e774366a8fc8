#include "modules/vynapi/macro_writer.h"

#include "core/base/core_object.h"
#include "modules/vynapi/api_dispatch.h"
#include "modules/vynapi/api_table.h"
#include "vyn/api/framework/index_argument.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"

#include <QJsonArray>
#include <QJsonDocument>

using zbase::tv_stdptr;

namespace script {

KVariant read(IUnknown *object, const char *property)
{
    Outcome outcome = object ? access(object, QString::fromLatin1(property), Access::Read) : Outcome();
    return outcome.error.isEmpty() ? std::move(outcome.value) : KVariant();
}

static KVariant call(IUnknown *object, const char *method, std::vector<KVariant> arguments)
{
    Outcome outcome = object ? access(object, QString::fromLatin1(method), Access::Call, std::move(arguments)) : Outcome();
    return outcome.error.isEmpty() ? std::move(outcome.value) : KVariant();
}

QString literal(const QString &text)
{
    const QByteArray list = QJsonDocument(QJsonArray { text }).toJson(QJsonDocument::Compact);
    return QString::fromUtf8(list.mid(1, list.size() - 2));
}

QString literal(const KVariant &value)
{
    switch (value.vt) {
    case VT_BSTR:
        return literal(value.toQString());
    case VT_BOOL:
        return value.boolVal ? QStringLiteral("true") : QStringLiteral("false");
    case VT_UNKNOWN:
        return value.punkVal ? pathOf(value.punkVal) : QStringLiteral("null");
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
    KVariant number;
    return SUCCEEDED(VariantChangeType(&number, &value, 0, VT_R8)) ? QString::number(number.dblVal, 'g', 10) : QStringLiteral("undefined");
}

QString shapePath(const QString &page, IUnknown *shapes, int number)
{
    const auto nameOf = [shapes](int index) {
        const KVariant shape = call(shapes, "Item", { KVariant(int32_t(index)) });
        return shape.vt == VT_UNKNOWN ? read(shape.punkVal, "Name").toQString() : QString();
    };
    const QString name = nameOf(number);
    const int count = read(shapes, "Count").lVal;
    bool isAlone = !name.isEmpty();
    for (int i = 1; isAlone && i <= count; ++i)
        isAlone = i == number || nameOf(i) != name;
    return QStringLiteral("%1.Shapes(%2)").arg(page, isAlone ? literal(name) : QString::number(number));
}

/// The frame of a text answers all of it.
static QString partOfText(IUnknown *frame, IUnknown *part)
{
    const KVariant whole = read(frame, "TextRange");
    const int start = read(part, "Start").lVal, length = read(part, "Length").lVal;
    const bool isAll = whole.vt != VT_UNKNOWN || (start <= 1 && length >= read(whole.punkVal, "Length").lVal);
    return isAll ? QString() : QStringLiteral(".Characters(%1, %2)").arg(start).arg(length);
}

/// Two properties may answer the same kind of object, such as the colours of a fill.
static const Member *getterOf(IUnknown *parent, IUnknown *object)
{
    const Interface *face = Interface::of(parent), *own = Interface::of(object);
    const std::vector<const Member *> getters = face && own ? face->gettersOf(own) : std::vector<const Member *>();
    const auto looksAlike = [&](const Member *getter) {
        const KVariant other = read(parent, getter->name);
        if (other.vt != VT_UNKNOWN || !other.punkVal)
            return false;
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
    if (!core || core.get() == static_cast<IKCoreObject *>(static_cast<vynoldapi::_Application *>(application)))
        return core ? QStringLiteral("Application") : QString();
    if (auto *presentation = dynamic_cast<KVPresentation *>(core.get()))
        return presentation == application->activePresentation()
            ? QStringLiteral("deck")
            : QStringLiteral("Application.Presentations(%1)").arg(literal(read(object, "Name")));

    const Interface *face = Interface::of(object);
    const QString kind = face ? face->displayName() : QString();
    IKCoreObject *parent = core->GetParent();
    if (kind == QLatin1String("Slide"))
        return QStringLiteral("%1.Slides(%2)").arg(pathOf(parent)).arg(read(object, "SlideIndex").lVal);
    const QString above = parent ? pathOf(parent) : QString();
    if (above.isEmpty())
        return {};
    if (kind == QLatin1String("Shape") && read(object, "ZOrderPosition").lVal > 0) {
        const KVariant shapes = read(parent, "Shapes");
        return shapes.vt == VT_UNKNOWN ? shapePath(above, shapes.punkVal, read(object, "ZOrderPosition").lVal) : QString();
    }
    if (kind == QLatin1String("ShapeRange")) {
        QStringList numbers;
        for (int i = 1, count = read(object, "Count").lVal; i <= count; ++i) {
            const KVariant shape = call(object, "Item", { KVariant(int32_t(i)) });
            numbers.append(QString::number(shape.vt == VT_UNKNOWN ? read(shape.punkVal, "ZOrderPosition").lVal : 0));
        }
        return QStringLiteral("%1.Shapes.Range([%2])").arg(above, numbers.join(QLatin1String(", ")));
    }
    const Member *getter = getterOf(parent, object);
    if (!getter)
        return {};
    return above + QLatin1Char('.') + QLatin1String(getter->name)
        + (kind.contains(QLatin1String("TextRange")) ? partOfText(parent, object) : QString());
}

}
