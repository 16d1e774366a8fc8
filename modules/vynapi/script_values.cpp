#include "modules/vynapi/script_values.h"

#include "core/base/core_object.h"
#include "modules/vynapi/api_table.h"

#include <QDateTime>

#include <cmath>

namespace script {

static const QString s_object = QStringLiteral("$object");

ObjectTable::~ObjectTable()
{
    // Parents find their youngest children first.
    while (!m_objects.empty())
        m_objects.pop_back();
}

int ObjectTable::numberOf(IUnknown *object)
{
    const auto identity = zbase::queryInterface<IUnknown>(object);
    const auto known = m_numbers.constFind(identity.get());
    if (known != m_numbers.constEnd())
        return *known;
    m_objects.push_back(identity);
    m_numbers.insert(identity.get(), int(m_objects.size()) - 1);
    return int(m_objects.size()) - 1;
}

ClosedParts::ClosedParts(ObjectTable *table, IUnknown *object, const QString &member)
    : m_table(table)
{
    if (member.compare(QLatin1String("Close"), Qt::CaseInsensitive) != 0)
        return;
    m_closed = zbase::queryInterface<IKCoreObject>(object);
    for (size_t i = 1; m_closed && i < table->m_objects.size(); ++i) {
        const auto core = zbase::queryInterface<IKCoreObject>(table->m_objects[i].get());
        IKCoreObject *part = core.get();
        while (part && part != m_closed.get())
            part = part->GetParent();
        if (part)
            m_parts.push_back(i);
    }
}

ClosedParts::~ClosedParts()
{
    if (!m_closed || !m_closed->IsDestroyed())
        return;
    for (auto i = m_parts.rbegin(); i != m_parts.rend(); ++i) {
        zbase::tv_stdptr<IUnknown> &object = m_table->m_objects[*i];
        m_table->m_numbers.remove(object.get());
        object = zbase::adoptPtr<IUnknown>(new GoneObject(Interface::of(object.get())));
    }
}

static KVariant numberFrom(double number)
{
    const bool whole = std::abs(number) <= INT32_MAX && number == std::floor(number);
    return whole ? KVariant(int32_t(number)) : KVariant(number);
}

KVariant ObjectTable::fromOutside(const QVariant &value) const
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
            SafeArrayPutElement(list.parray, &i, static_cast<const VARIANT *>(&item));
        }
        return list;
    }
    }
    const QVariant number = value.toMap().value(s_object);
    if (IUnknown *object = number.isValid() ? at(number.toInt()) : nullptr)
        return KVariant(object);
    KVariant nothing;
    nothing.vt = VT_NULL;
    return nothing;
}

static QVariant listOf(ObjectTable &table, SAFEARRAY *array)
{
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
            item.vt = type;
            SafeArrayGetElement(array, &i, &item.llVal);
        }
        list.append(table.toOutside(item));
    }
    return list;
}

QVariant ObjectTable::toOutside(const VARIANT &value)
{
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
        return SUCCEEDED(VariantChangeType(&number, &value, 0, VT_R8)) ? QVariant(number.dblVal) : QVariant();
    }
    }
}

}
