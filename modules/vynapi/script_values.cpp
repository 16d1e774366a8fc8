#include "modules/vynapi/script_values.h"

#include "core/base/core_object.h"
#include "modules/vynapi/api_table.h"
#include "vyn/api/interfaces/diagrams.h"

#include <QDateTime>

#include <cmath>
#include <utility>

namespace script {

static const QString s_object = QStringLiteral("$object");

ObjectTable::~ObjectTable()
{
    // Parents find their youngest children first.
    while (!m_entries.empty())
        m_entries.pop_back();
}

IUnknown *ObjectTable::at(int number)
{
    // The cast turns a negative number into a huge one, so -1 gives null as well.
    if (size_t(number) >= m_entries.size())
        return nullptr;
    Entry &entry = m_entries[size_t(number)];
    // Only objects with a noted way are looked for again; others are handed out as they are, alive
    // or not.
    if (!entry.node || isAlive(entry.object.get()))
        return entry.object.get();
    KVariant found(entry.node.get());
    // Each answer is the owner of the next step. Once a step gives no object, the remaining ones
    // give nothing either, and the entry keeps its old object.
    for (const Step &step : entry.way)
        found = found.vt == VT_UNKNOWN && found.punkVal ? access(found.punkVal, step.member, step.how, step.arguments).value : KVariant();
    if (found.vt == VT_UNKNOWN && found.punkVal) {
        m_numbers.remove(entry.key);
        entry.object = zbase::queryInterface<IUnknown>(found.punkVal);
        entry.key = Key(modelBehind(entry.object.get()), Interface::of(entry.object.get()));
        m_numbers.insert(entry.key, number);
    }
    return entry.object.get();
}

void ObjectTable::noteWay(int from, const QString &member, Access how, const std::vector<KVariant> &arguments, const KVariant &answer)
{
    const Entry &owner = m_entries[size_t(from)];
    const bool isNode = owner.key.second && owner.key.second->iid() == iidOf<vynoldapi::SmartArtNode>();
    // A call that may change something isn't noted, since at() would repeat the change when it
    // walks the way.
    if ((!isNode && !owner.node) || answer.vt != VT_UNKNOWN || !answer.punkVal || (how == Access::Call && mayChange(owner.object.get(), member)))
        return;
    // Copies, because numberOf() below may clear or add entries; owner isn't used after it. An
    // object reached from a node by A gets the way A, and what B answers on that object gets A, B.
    const zbase::tv_stdptr<IUnknown> node = isNode ? owner.object : owner.node;
    std::vector<Step> way = isNode ? std::vector<Step>() : owner.way;
    way.push_back({ member, how, arguments });
    Entry &found = m_entries[size_t(numberOf(answer.punkVal))];
    if (found.key.second && found.key.second->iid() != iidOf<vynoldapi::SmartArtNode>()) {
        found.node = node;
        found.way = std::move(way);
    }
}

int ObjectTable::numberOf(IUnknown *object)
{
    // Settled before the lookup, so that a number whose last use is over isn't found again, and
    // can serve a new object.
    endUses();
    const auto identity = zbase::queryInterface<IUnknown>(object);
    const Key key(modelBehind(identity.get()), Interface::of(identity.get()));
    const auto known = m_numbers.constFind(key);
    if (known != m_numbers.constEnd()) {
        // A shape outlives its group, but not the object that belonged to this.
        zbase::tv_stdptr<IUnknown> &former = m_entries[size_t(*known)].object;
        if (!isAlive(former.get()))
            former = identity;
        return *known;
    }
    if (m_free.empty()) {
        m_free.push_back(int(m_entries.size()));
        m_entries.emplace_back();
    }
    const int number = m_free.back();
    m_free.pop_back();
    m_entries[size_t(number)] = { identity, key, 0 };
    m_numbers.insert(key, number);
    return number;
}

ObjectTable::Use::Use(ObjectTable *table, int number)
    : m_table(table)
    , m_number(number)
{
    ++table->m_entries[size_t(number)].uses;
}

void ObjectTable::endUses()
{
    for (const int number : std::exchange(m_ended, {})) {
        Entry &entry = m_entries[size_t(number)];
        // A number is listed once for each ended use: with two uses and two listings, the first
        // round leaves 1 and the second frees it.
        if (--entry.uses > 0)
            continue;
        // at() may have put another number under the same key meanwhile; that one has to stay.
        if (m_numbers.value(entry.key, -1) == number)
            m_numbers.remove(entry.key);
        const Entry last = std::exchange(entry, {}); // letting it go may bring others here
        m_free.push_back(number);
    }
}

ClosedParts::ClosedParts(ObjectTable *table, IUnknown *object, const QString &member)
    : m_table(table)
{
    if (member.compare(QLatin1String("Close"), Qt::CaseInsensitive) != 0)
        return;
    m_closed = zbase::queryInterface<IKCoreObject>(object);
    for (int i = 1; m_closed && i < int(table->m_entries.size()); ++i) {
        const auto core = table->at(i) ? zbase::queryInterface<IKCoreObject>(table->at(i)) : nullptr;
        // The walk starts at the object itself, so numbers of the closed object are gathered too.
        IKCoreObject *part = core.get();
        while (part && part != m_closed.get())
            part = part->GetParent();
        if (part)
            m_parts.push_back(i);
    }
}

ClosedParts::~ClosedParts()
{
    // When Close failed or was called off, the object still lives and its parts keep their
    // entries.
    if (!m_closed || !m_closed->IsDestroyed())
        return;
    for (auto i = m_parts.rbegin(); i != m_parts.rend(); ++i) {
        ObjectTable::Entry &entry = m_table->m_entries[size_t(*i)];
        if (!entry.object)
            continue;
        m_table->m_numbers.remove(entry.key);
        // The interface is read from the old object before that is let go. The number stays valid
        // for scripts that hold it, but is no longer found by its key.
        entry.object = zbase::adoptPtr<IUnknown>(new GoneObject(Interface::of(entry.object.get())));
        entry.key = {};
    }
}

static KVariant numberFrom(double number)
{
    // 3.0 becomes the integer 3, while 2.5, 3e9 and NaN stay floating point; so does -2147483648,
    // whose absolute value is one above INT32_MAX.
    const bool whole = std::abs(number) <= INT32_MAX && number == std::floor(number);
    return whole ? KVariant(int32_t(number)) : KVariant(number);
}

KVariant ObjectTable::fromOutside(const QVariant &value)
{
    switch (int(value.type())) {
    case QVariant::Invalid:
        return KVariant::missing();
    case QVariant::Bool:
        return KVariant(value.toBool());
    case QVariant::Int:
    case QVariant::UInt:
    case QVariant::LongLong:
    case QVariant::Double:
        return numberFrom(value.toDouble());
    case QVariant::String:
        return KVariant(value.toString());
    case QVariant::DateTime:
        return KVariant::fromDate(timeToDate(value.toDateTime()));
    case QVariant::List: {
        const QVariantList items = value.toList();
        KVariant list;
        list.parray = SafeArrayCreateVector(VT_VARIANT, 0, uint32_t(items.size()));
        list.vt = VT_ARRAY | VT_VARIANT;
        for (int32_t i = 0; i < items.size(); ++i) {
            const KVariant item = fromOutside(items[i]);
            // The array takes a copy, so item may clear itself at the end of the round.
            SafeArrayPutElement(list.parray, &i, static_cast<const VARIANT *>(&item));
        }
        return list;
    }
    }
    const QVariant number = value.toMap().value(s_object);
    if (IUnknown *object = number.isValid() ? at(number.toInt()) : nullptr)
        return KVariant(object);
    // Null ends here, and so does a number that no longer leads to an object.
    KVariant nothing;
    nothing.vt = VT_NULL;
    return nothing;
}

static QVariant listOf(ObjectTable &table, SAFEARRAY *array)
{
    // Bounds that can't be read leave high below low, and the list stays empty.
    int32_t low = 0, high = -1;
    SafeArrayGetLBound(array, 1, &low);
    SafeArrayGetUBound(array, 1, &high);
    VARTYPE type = VT_EMPTY;
    SafeArrayGetVartype(array, &type);
    QVariantList list;
    for (int32_t i = low; i <= high; ++i) {
        KVariant item;
        if (type == VT_VARIANT) {
            SafeArrayGetElement(array, &i, static_cast<VARIANT *>(&item));
        } else {
            // The element is written straight into the value's data, so its type must be set for
            // toOutside() to read the right field.
            item.vt = type;
            SafeArrayGetElement(array, &i, &item.llVal);
        }
        list.append(table.toOutside(item));
    }
    return list;
}

QVariant ObjectTable::toOutside(const VARIANT &value)
{
    // VT_ARRAY is a flag added to the element type, so no case below would match an array.
    if (value.vt & VT_ARRAY)
        return listOf(*this, value.parray);
    switch (value.vt) {
    case VT_EMPTY:
    case VT_ERROR:
        return QVariant();
    case VT_NULL:
        return QVariant::fromValue(nullptr);
    case VT_I4:
        return value.lVal;
    case VT_R8:
        return value.dblVal;
    case VT_BOOL:
        return value.boolVal != VARIANT_FALSE;
    case VT_BSTR:
        return bstrToQString(value.bstrVal);
    case VT_DATE:
        return dateToTime(value.date);
    case VT_UNKNOWN:
    case VT_DISPATCH:
        return value.punkVal ? QVariant(QVariantMap { { s_object, numberOf(value.punkVal) } }) : QVariant::fromValue(nullptr);
    default: {
        KVariant number;
        // Other numeric types, such as VT_I2, come out as a double; what can't be converted
        // becomes an invalid value.
        return SUCCEEDED(VariantChangeType(&number, &value, 0, VT_R8)) ? QVariant(number.dblVal) : QVariant();
    }
    }
}

}
