#pragma once
// Comparing two objects of a kind is a table with a row for each value.
#include "core/base/ptr.h"
#include "core/base/strings.h"
#include "vyn/io/compare/difference.h"

/// One value of a T, as the report spells it. Rows stand in the report's order.
template <class T> struct CmpRow {
    const char *name;
    /// An answer without a name passes its children on to the owner.
    KCmpDiffNode (*compare)(T &first, T &second, const CmpRow &row);
    /// What the report calls it where only one side has it; null: "has" and the name. Of lists: where their lengths differ.
    const char *missing = nullptr;
};

template <class T> struct CmpRows {
    template <size_t Count>
    constexpr CmpRows(const CmpRow<T> (&rows)[Count])
        : first(rows)
        , last(rows + Count)
    {
    }
    const CmpRow<T> *begin() const { return first; }
    const CmpRow<T> *end() const { return last; }
    const CmpRow<T> *first, *last;
};

/// The table of T. Each kind that is compared has one of its own.
template <class T> CmpRows<T> cmpRows();

template <class T> KCmpDiffNode compareRows(T &first, T &second, const CmpRows<T> &rows, const QString &name)
{
    KCmpDiffNode node(name);
    for (const CmpRow<T> &row : rows) {
        const KCmpDiffNode found = row.compare(first, second, row);
        if (!found.name.isEmpty())
            node.addIfDiffers(found);
        for (const KCmpDiffNode &child : found.name.isEmpty() ? found.children : QVector<KCmpDiffNode>())
            node.addIfDiffers(child);
    }
    return node;
}

/// Compares all rows of T. Borrows both objects.
template <class T> struct KCmpBase {
    T *first, *second;

    KCmpDiffNode compare(const QString &name) const { return compareRows(*first, *second, cmpRows<T>(), name); }
};

namespace cmp {

// Any getter: a value that it returns, or gives out through a pointer. One that fails gives 0 or nothing.
template <class T, class Owner, class Value, class... Index> Value read(T &object, Value (Owner::*get)(Index...), Index... index)
{
    return (object.*get)(index...);
}
template <class T, class Owner, class Value> Value read(T &object, Value (Owner::*get)() const)
{
    return (object.*get)();
}
template <class T, class Owner, class Value> Value read(T &object, HRESULT (Owner::*get)(Value *))
{
    Value value {};
    (object.*get)(&value);
    return value;
}
template <class T, class Owner, class Value> Value read(T &object, HRESULT (Owner::*get)(int, Value *), int index)
{
    Value value {};
    (object.*get)(index, &value);
    return value;
}

/// What no getter says as the report wants it.
template <class T, class Value> Value read(T &object, Value (*get)(T &))
{
    return get(object);
}

inline QString text(const WCHAR *value) { return toQString(value); }
inline QString text(const QString &value) { return value; }

/// Interfaces that a getter gives out come with a reference, returned ones without.
template <class I, class T, class Owner, class... Index> zbase::tv_stdptr<I> share(T &object, I *(Owner::*get)(Index...), Index... index)
{
    return zbase::tv_stdptr<I>((object.*get)(index...));
}
template <class T, class Owner, class I> zbase::tv_stdptr<I> share(T &object, HRESULT (Owner::*get)(I **))
{
    zbase::tv_stdptr<I> result;
    (object.*get)(result.put());
    return result;
}
template <class T, class Owner, class I> zbase::tv_stdptr<I> share(T &object, HRESULT (Owner::*get)(int, I **), int index)
{
    zbase::tv_stdptr<I> result;
    (object.*get)(index, result.put());
    return result;
}

template <class T> KCmpDiffNode presence(const CmpRow<T> &row, bool first, bool second)
{
    return makeBoolDiff(first, second, row.missing ? QString::fromLatin1(row.missing) : QLatin1String("has") + QLatin1String(row.name));
}

template <class I> KCmpDiffNode compareObjects(I *first, I *second, const QString &name)
{
    return KCmpBase<I> { first, second }.compare(name);
}

}

template <auto Get, class T> KCmpDiffNode asInt(T &first, T &second, const CmpRow<T> &row)
{
    return compareInt(int(cmp::read(first, Get)), int(cmp::read(second, Get)), QLatin1String(row.name));
}

template <auto Get, class T> KCmpDiffNode asUInt(T &first, T &second, const CmpRow<T> &row)
{
    return compareUInt(unsigned(cmp::read(first, Get)), unsigned(cmp::read(second, Get)), QLatin1String(row.name));
}

template <auto Get, class T> KCmpDiffNode asBool(T &first, T &second, const CmpRow<T> &row)
{
    return compareBool(cmp::read(first, Get), cmp::read(second, Get), QLatin1String(row.name));
}

template <auto Get, class T> KCmpDiffNode asReal(T &first, T &second, const CmpRow<T> &row)
{
    return compareDouble(cmp::read(first, Get), cmp::read(second, Get), QLatin1String(row.name));
}

template <auto Get, class T> KCmpDiffNode asText(T &first, T &second, const CmpRow<T> &row)
{
    return compareWString(cmp::text(cmp::read(first, Get)), cmp::text(cmp::read(second, Get)), QLatin1String(row.name));
}

template <class T> struct KCmpValue;

/// A look (see comparers.h), or tells which side says it.
template <auto Get, class T> KCmpDiffNode asValue(T &first, T &second, const CmpRow<T> &row)
{
    const auto one = (first.*Get)(), other = (second.*Get)();
    if (one.isNull() || other.isNull())
        return one.isNull() == other.isNull() ? KCmpDiffNode() : cmp::presence(row, !one.isNull(), !other.isNull());
    return KCmpValue<std::decay_t<decltype(one)>> { one, other }.compare();
}

/// An object with a table of its own, or tells which side has it.
template <auto Get, class T> KCmpDiffNode asPart(T &first, T &second, const CmpRow<T> &row)
{
    const auto one = cmp::share(first, Get), other = cmp::share(second, Get);
    if (!one || !other)
        return !one == !other ? KCmpDiffNode() : cmp::presence(row, one.get(), other.get());
    return cmp::compareObjects(one.get(), other.get(), QLatin1String(row.name));
}

/// Pairs objects by their place; where their number differs, only that is told.
template <auto Count, auto At, class T> KCmpDiffNode asList(T &first, T &second, const CmpRow<T> &row)
{
    const int count = int(cmp::read(first, Count));
    KCmpDiffNode all;
    all.addIfDiffers(compareInt(count, int(cmp::read(second, Count)), QLatin1String(row.missing ? row.missing : "itemCount")));
    for (int i = 0, pairs = all.differs ? 0 : count; i < pairs; ++i) {
        const auto one = cmp::share(first, At, i), other = cmp::share(second, At, i);
        if (one && other)
            all.addIfDiffers(cmp::compareObjects(one.get(), other.get(), QLatin1String(row.name)));
        else if (!one != !other)
            all.addIfDiffers(makeBoolDiff(one.get(), other.get(), QLatin1String("has") + QLatin1String(row.name)));
    }
    return all;
}

/// The same for numbers.
template <auto Count, auto At, class T> KCmpDiffNode asNumbers(T &first, T &second, const CmpRow<T> &row)
{
    const int count = int(cmp::read(first, Count));
    KCmpDiffNode all;
    all.addIfDiffers(compareInt(count, int(cmp::read(second, Count)), QLatin1String(row.missing ? row.missing : "itemCount")));
    for (int i = 0, pairs = all.differs ? 0 : count; i < pairs; ++i)
        all.addIfDiffers(compareInt(cmp::read(first, At, i), cmp::read(second, At, i), QLatin1String(row.name)));
    return all;
}

/// Values of the same object under a name of their own.
template <const auto &Rows, class T> KCmpDiffNode asGroup(T &first, T &second, const CmpRow<T> &row)
{
    return compareRows(first, second, CmpRows<T>(Rows), QLatin1String(row.name));
}
