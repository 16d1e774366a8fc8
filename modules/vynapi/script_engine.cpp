#include "modules/vynapi/script_engine.h"

#include "core/base/core_object.h"
#include "modules/vynapi/api_dispatch.h"
#include "modules/vynapi/api_table.h"

#include <QDateTime>
#include <QQmlEngine>

#include <cmath>

namespace script {

/// Makes the program's objects look like those of the language. "host" is the ScriptEngine.
static const char s_prelude[] = R"JS((function (host, application, constants, scriptArguments) {
    "use strict";
    const wrappers = [], numbers = new WeakMap();
    function wrap(number) {
        if (!wrappers[number]) {
            // A function can be called: Slides(1) stands for Slides.Item(1).
            wrappers[number] = new Proxy(function () {}, new Handler(number));
            numbers.set(wrappers[number], number);
        }
        return wrappers[number];
    }
    function toScript(value) {
        if (Array.isArray(value))
            return value.map(toScript);
        return value !== null && typeof value === "object" && value.$object !== undefined ? wrap(value.$object) : value;
    }
    function fromScript(value) {
        if (Array.isArray(value))
            return value.map(fromScript);
        return typeof value === "function" && numbers.has(value) ? { $object: numbers.get(value) } : value;
    }
    function Handler(number) { this.number = number; this.methods = {}; }
    Handler.prototype = {
        get: function (target, name) {
            const number = this.number;
            if (name === Symbol.iterator)
                return function* () {
                    for (let i = 0, item; (item = host.item(number, i)) !== null; ++i)
                        yield toScript(item);
                };
            if (name === Symbol.toPrimitive || name === "toString")
                return () => host.describe(number);
            if (typeof name === "symbol")
                return undefined;
            if (this.methods[name])
                return this.methods[name];
            const value = host.get(number, name);
            if (value !== null && typeof value === "object" && value.$method)
                return this.methods[name] =
                    (...given) => toScript(host.call(number, name, given.map(fromScript)));
            return toScript(value);
        },
        set: function (target, name, value) {
            host.put(this.number, name, fromScript(value));
            return true;
        },
        apply: function (target, self, given) {
            return toScript(host.call(this.number, "", given.map(fromScript)));
        },
        has: function () { return false; }
    };
    const all = Function("return this")();
    for (const name in constants)
        Object.defineProperty(all, name, { value: constants[name] });
    all.Application = wrap(application);
    all.arguments = scriptArguments;
    all.print = (...given) => host.print(given.map(String).join(" "));
}))JS";

ScriptEngine::ScriptEngine(IUnknown *application, const QStringList &arguments, Printer printer)
    : m_anchor(m_engine.newObject())
    , m_printer(std::move(printer))
{
    QQmlEngine::setObjectOwnership(this, QQmlEngine::CppOwnership);
    QJSValue values = m_engine.newObject();
    for (const Constant *constant = constants; constant->name; ++constant)
        values.setProperty(QString::fromLatin1(constant->name), constant->value);
    QJSValue prelude = m_engine.evaluate(QString::fromLatin1(s_prelude));
    const QJSValue outcome = prelude.call(
        { m_engine.newQObject(this), numberOf(application), values, m_engine.toScriptValue(arguments) });
    Q_ASSERT(!outcome.isError());
    Q_UNUSED(outcome)
}

QString ScriptEngine::run(const QString &source, const QString &name)
{
    const QJSValue outcome = m_engine.evaluate(source, name);
    if (m_interrupted)
        return name + QStringLiteral(": the script was stopped");
    if (!outcome.isError())
        return QString();
    // The innermost line of the script itself says more than ours.
    QString line = outcome.property(QStringLiteral("lineNumber")).toString();
    const QStringList stack = outcome.property(QStringLiteral("stack")).toString().split(QLatin1Char('\n'));
    for (const QString &frame : stack) {
        const int at = frame.indexOf(name + QLatin1Char(':'));
        if (at >= 0) {
            line = frame.mid(at + name.size() + 1).section(QLatin1Char(':'), 0, 0);
            break;
        }
    }
    const QString kind = outcome.property(QStringLiteral("name")).toString();
    const QString text = outcome.property(QStringLiteral("message")).toString();
    return QStringLiteral("%1:%2: %3").arg(name, line, kind == QLatin1String("Error") ? text : kind + QStringLiteral(": ") + text);
}

void ScriptEngine::interrupt()
{
    m_interrupted = true;
    m_engine.setInterrupted(true);
}

QJSValue ScriptEngine::get(int object, const QString &name)
{
    IUnknown *target = m_objects[size_t(object)].get();
    if (isMethod(target, name)) {
        QJSValue method = m_engine.newObject();
        method.setProperty(QStringLiteral("$method"), true);
        return method;
    }
    const Outcome outcome = access(target, name, Access::Read);
    if (outcome.error.isEmpty())
        return toScript(outcome.value);
    m_engine.throwError(outcome.error);
    return QJSValue();
}

void ScriptEngine::put(int object, const QString &name, const QJSValue &value)
{
    const Outcome outcome = access(m_objects[size_t(object)].get(), name, Access::Write, { fromScript(value) });
    if (!outcome.error.isEmpty())
        m_engine.throwError(outcome.error);
}

QJSValue ScriptEngine::call(int object, const QString &name, const QJSValue &given)
{
    std::vector<KVariant> arguments;
    const int count = given.property(QStringLiteral("length")).toInt();
    for (int i = 0; i < count; ++i)
        arguments.push_back(fromScript(given.property(quint32(i))));
    const Outcome outcome = access(m_objects[size_t(object)].get(), name, Access::Call, std::move(arguments));
    if (!outcome.error.isEmpty()) {
        m_engine.throwError(outcome.error);
        return QJSValue();
    }
    if (outcome.outs.empty())
        return toScript(outcome.value);
    QJSValue list = m_engine.newArray();
    quint32 n = 0;
    if (outcome.value.vt != VT_EMPTY)
        list.setProperty(n++, toScript(outcome.value));
    for (const KVariant &out : outcome.outs)
        list.setProperty(n++, toScript(out));
    return list;
}

QJSValue ScriptEngine::item(int object, int index)
{
    const auto core = zbase::queryInterface<IKCoreObject>(m_objects[size_t(object)].get());
    auto *collection = dynamic_cast<IKCoreObjects *>(core.get());
    if (!collection) {
        m_engine.throwError(describe(object) + QStringLiteral(" is no collection"));
        return QJSValue();
    }
    return toScript(KVariant(static_cast<IUnknown *>(collection->GetItem(uint32_t(index)))));
}

QString ScriptEngine::describe(int object)
{
    IUnknown *target = m_objects[size_t(object)].get();
    const Interface *face = Interface::of(target);
    const QString kind = face ? face->displayName() : QStringLiteral("Object");
    const Outcome name = face && face->find(QStringLiteral("Name"), Get)
        ? access(target, QStringLiteral("Name"), Access::Read)
        : Outcome();
    const QString text = name.value.toQString();
    return text.isEmpty() ? kind : QStringLiteral("%1 “%2”").arg(kind, text);
}

void ScriptEngine::print(const QString &text)
{
    m_printer(text);
}

int ScriptEngine::numberOf(IUnknown *object)
{
    const auto identity = zbase::queryInterface<IUnknown>(object);
    const auto known = m_numbers.constFind(identity.get());
    if (known != m_numbers.constEnd())
        return *known;
    m_objects.push_back(identity);
    m_numbers.insert(identity.get(), int(m_objects.size()) - 1);
    return int(m_objects.size()) - 1;
}

KVariant ScriptEngine::fromScript(const QJSValue &value) const
{
    if (value.isUndefined())
        return KVariant::missing();
    if (value.isBool())
        return KVariant(value.toBool());
    if (value.isNumber()) {
        const double number = value.toNumber();
        const bool whole = std::abs(number) <= INT32_MAX && number == std::floor(number);
        return whole ? KVariant(int32_t(number)) : KVariant(number);
    }
    if (value.isString())
        return KVariant(value.toString());
    if (value.isDate())
        return KVariant::fromDate(timeToDate(value.toDateTime()));
    if (value.isArray()) {
        const int count = value.property(QStringLiteral("length")).toInt();
        KVariant list;
        list.parray = SafeArrayCreateVector(VT_VARIANT, 0, uint32_t(count));
        list.vt = VT_ARRAY | VT_VARIANT;
        for (int32_t i = 0; i < count; ++i) {
            const KVariant item = fromScript(value.property(quint32(i)));
            SafeArrayPutElement(list.parray, &i, static_cast<const VARIANT *>(&item));
        }
        return list;
    }
    const QJSValue object = value.property(QStringLiteral("$object"));
    if (object.isNumber())
        return KVariant(m_objects[size_t(object.toInt())].get());
    KVariant nothing;
    nothing.vt = VT_NULL;
    return nothing;
}

QJSValue ScriptEngine::toScript(const VARIANT &value)
{
    if (value.vt & VT_ARRAY) {
        int32_t low = 0, high = -1;
        SafeArrayGetLBound(value.parray, 1, &low);
        SafeArrayGetUBound(value.parray, 1, &high);
        VARTYPE type = VT_EMPTY;
        SafeArrayGetVartype(value.parray, &type);
        QJSValue list = m_engine.newArray(uint(high - low + 1));
        for (int32_t i = low; i <= high; ++i) {
            KVariant item;
            if (type == VT_VARIANT) {
                SafeArrayGetElement(value.parray, &i, static_cast<VARIANT *>(&item));
            } else {
                item.vt = type;
                SafeArrayGetElement(value.parray, &i, &item.llVal);
            }
            list.setProperty(quint32(i - low), toScript(item));
        }
        return list;
    }
    switch (value.vt) {
    case VT_EMPTY:
    case VT_ERROR:
        return QJSValue();
    case VT_NULL:
        return QJSValue(QJSValue::NullValue);
    case VT_BOOL:
        return value.boolVal != VARIANT_FALSE;
    case VT_BSTR:
        return bstrToQString(value.bstrVal);
    case VT_DATE:
        return m_engine.toScriptValue(dateToTime(value.date));
    case VT_UNKNOWN:
    case VT_DISPATCH: {
        if (!value.punkVal)
            return QJSValue(QJSValue::NullValue);
        QJSValue object = m_engine.newObject();
        object.setProperty(QStringLiteral("$object"), numberOf(value.punkVal));
        return object;
    }
    default: {
        KVariant number;
        return SUCCEEDED(VariantChangeType(&number, &value, 0, VT_R8)) ? QJSValue(number.dblVal) : QJSValue();
    }
    }
}

}
