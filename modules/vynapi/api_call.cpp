/*
 * Brings the values that a script passes into the form that a member's row in the table asks for,
 * and keeps what the member hands back. fit() has to succeed before a member reads its arguments:
 * it leaves one entry for each type letter, and the readers of Call rely on that count and on the
 * converted types. Texts, variants and objects that come back are stored without being copied, so
 * they belong to the Call from then on.
 */
#include "modules/vynapi/api_call.h"

#include "modules/vynapi/api_table.h"
#include "vyn/api/framework/index_argument.h"

#include <cctype>
#include <cmath>
#include <cstring>
#include <limits>

namespace script {

/// Paths say at their end what they are about.
static QString withoutMiddle(const QString &text)
{
    // Up to 100 characters stay whole; of 180, the first 50 and the last 50 remain around the
    // ellipsis.
    constexpr int Side = 50;
    return text.size() <= 2 * Side ? text : text.left(Side) + QStringLiteral("…") + text.right(Side);
}

QString written(const VARIANT &value)
{
    const KVariant copy(value);
    // Lists call this function again for their items, so a list in a list gets brackets of its
    // own: [1, [2, 3]].
    if (value.vt & VT_ARRAY) {
        QStringList items;
        for (const KVariant &item : elementsOf(value))
            items.append(written(item));
        return QStringLiteral("[%1]").arg(items.join(QLatin1String(", ")));
    }
    return value.vt == VT_BSTR ? QStringLiteral("“%1”").arg(withoutMiddle(copy.toQString()))
        : value.vt == VT_BOOL  ? QString::fromLatin1(value.boolVal ? "true" : "false")
        : value.vt == VT_UNKNOWN ? QStringLiteral("the object")
        : value.vt == VT_EMPTY || value.vt == VT_NULL || isMissingVariant(value) ? QStringLiteral("nothing") : copy.toQString();
}

static bool convert(KVariant *value, char kind, const Member &member)
{
    constexpr double Usual = -1; // size of what is added
    switch (kind) {
    case 'z':
        // Checked as a number first, so the limit of 'f' holds here too. -1 passes in a call, yet
        // not when a property is set.
        return convert(value, 'f', member) && (value->dblVal >= 0 || (value->dblVal == Usual && !(member.flags & Put)));
    case 'i':
    case 'e':
    case 't':
        return SUCCEEDED(VariantChangeType(value, value, 0, VT_I4));
    case 'f':
        return SUCCEEDED(VariantChangeType(value, value, 0, VT_R8))
            && std::fabs(value->dblVal) <= double(std::numeric_limits<float>::max()); // most members know no larger ones
    case 'b':
        return SUCCEEDED(VariantChangeType(value, value, 0, VT_BOOL));
    case 's':
        return value->vt != VT_UNKNOWN && SUCCEEDED(VariantChangeType(value, value, 0, VT_BSTR));
    case 'a':
        return value->vt & VT_ARRAY;
    case 'o':
        // Null stands for no object; object() then gives a null pointer.
        if (value->vt == VT_NULL)
            *value = KVariant(static_cast<IUnknown *>(nullptr));
        return value->vt == VT_UNKNOWN;
    default:
        return true;
    }
}

static QString kindName(char kind)
{
    switch (kind) {
    case 'i':
    case 'e':
        return QStringLiteral("a whole number");
    case 'f':
        return QStringLiteral("a number");
    case 'z':
        return QStringLiteral("a size from 0");
    case 'b':
    case 't':
        return QStringLiteral("true or false");
    case 's':
        return QStringLiteral("a text");
    case 'a':
        return QStringLiteral("a list");
    default:
        return QStringLiteral("an object");
    }
}

static QString nameOf(const Member &member, size_t argument)
{
    // With the names “index name”, argument 1 gives “ (name)”; past the last name the text stays
    // empty.
    const QString name = QString::fromLatin1(member.arguments).section(QLatin1Char(' '), int(argument), int(argument));
    return name.isEmpty() ? name : QStringLiteral(" (%1)").arg(name);
}

/// From there on, all arguments become one.
void Call::gather(size_t first)
{
    // With first = 1, the arguments (a, 2, 3) become (a, [2, 3]). If there are none, max() keeps
    // the subtraction from going below zero: count is 0, and a missing entry is put before the
    // empty list.
    const size_t count = std::max(first, m_arguments.size()) - first;
    KVariant list;
    list.parray = SafeArrayCreateVector(VT_VARIANT, 0, uint32_t(count));
    list.vt = VT_ARRAY | VT_VARIANT;
    for (size_t i = 0; i < count; ++i) {
        const int32_t index = int32_t(i);
        SafeArrayPutElement(list.parray, &index, static_cast<const VARIANT *>(&m_arguments[first + i]));
    }
    m_arguments.resize(std::min(first, m_arguments.size()));
    while (m_arguments.size() < first)
        m_arguments.push_back(KVariant::missing());
    m_arguments.push_back(std::move(list));
}

QString Call::fit(const Member &member)
{
    // One letter for each argument: “iS” wants a whole number and then a text that may be left
    // out, as the capital shows. A '*' at the end takes everything from its place on.
    const size_t wanted = std::strlen(member.types);
    if (wanted && member.types[wanted - 1] == '*')
        gather(wanted - 1);
    if (m_arguments.size() > wanted)
        return QStringLiteral("takes %1 arguments, not %2").arg(wanted).arg(m_arguments.size());
    const bool isValue = member.flags & Put;
    for (size_t n = 0; n < wanted; ++n) {
        const char type = member.types[n];
        const char kind = QChar::fromLatin1(type).toLower().toLatin1(); // std::tolower leaves I as it is on Turkish computers
        const bool given = n < m_arguments.size() && !isMissingVariant(m_arguments[n]);
        if (n >= m_arguments.size())
            m_arguments.push_back(KVariant::missing());
        const bool isNull = m_arguments[n].vt == VT_NULL;
        if (given || (isNull && kind == 'o')) {
            if (!convert(&m_arguments[n], kind, member))
                return QStringLiteral("wants %1%2, not %3").arg(kindName(kind),
                    isValue ? QString() : QStringLiteral(" as argument %1%2").arg(n + 1).arg(nameOf(member, n)), written(m_arguments[n]));
        } else if (kind == type && kind != 'v') {
            return isValue ? QStringLiteral("wants %1, not nothing").arg(kindName(kind))
                           : QStringLiteral("lacks argument %1%2: %3").arg(n + 1).arg(nameOf(member, n), kindName(kind));
        } else if (kind != 'v') {
            m_arguments[n] = KVariant(); // zero, false, empty or no object
        }
    }
    return QString();
}

double Call::asWritten(float value)
{
    constexpr int Digits = 7;
    // 0.1f is about 0.1000000015 as a double; seven digits bring it back to 0.1. Whole numbers
    // skip this, since 16777216 would come out as 16777220.
    return value == std::floor(value) ? double(value) : QByteArray::number(double(value), 'g', Digits).toDouble();
}

void *Call::object(size_t n, const GUID &iid)
{
    zbase::tv_stdptr<IUnknown> face;
    if (IUnknown *given = object(n))
        given->QueryInterface(iid, face.putVoid());
    // m_faces holds the reference, so the caller must not release the pointer. It is null if the
    // argument is no object or lacks the interface.
    m_faces.push_back(face);
    return face.get();
}

HRESULT Call::giveText(HRESULT hr, BSTR value)
{
    m_result = KVariant();
    m_result.vt = VT_BSTR;
    m_result.bstrVal = value;
    return hr;
}

HRESULT Call::giveVariant(HRESULT hr, const VARIANT &value)
{
    m_result = KVariant();
    // Assigned as a plain VARIANT, which takes over the string or reference behind the fields
    // without a copy; the caller must not clear its own.
    static_cast<VARIANT &>(m_result) = value;
    return hr;
}

HRESULT Call::giveObject(HRESULT hr, void *value)
{
    m_result = takeObject(value);
    return hr;
}

void Call::giveOut(BSTR value)
{
    m_outs.emplace_back();
    m_outs.back().vt = VT_BSTR;
    m_outs.back().bstrVal = value;
}

void Call::giveOut(const VARIANT &value)
{
    m_outs.emplace_back();
    static_cast<VARIANT &>(m_outs.back()) = value;
}

KVariant Call::takeObject(void *value)
{
    KVariant answer;
    answer.vt = VT_UNKNOWN;
    // No reference is added: the one that came with the pointer passes to the answer.
    answer.punkVal = static_cast<IUnknown *>(value);
    return answer;
}

}
