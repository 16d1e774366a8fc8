#pragma once
// Values on their way between automation objects and languages that know none.
#include "core/base/ptr.h"
#include "core/base/variant.h"

#include <QHash>
#include <QVariant>

#include <vector>

struct IKCoreObject;

namespace script {

/// The objects that somebody outside has seen. They travel as {"$object": NUMBER}, live as long as this, and have one
/// number each, so that equal objects are equal outside, too. The first one is the application.
class ObjectTable {
public:
    explicit ObjectTable(IUnknown *application) { numberOf(application); }
    ~ObjectTable();
    ObjectTable(const ObjectTable &) = delete;

    /// Null for numbers that were never given out.
    IUnknown *at(int number) const { return size_t(number) < m_objects.size() ? m_objects[size_t(number)].get() : nullptr; }

    /// Whether the program keeps the object, too, and so may hand it out again.
    bool isShared(int number) const { return m_objects[size_t(number)]->AddRef(), m_objects[size_t(number)]->Release() > 1; }

    /// Invalid for nothing at all, a null pointer for no object.
    QVariant toOutside(const VARIANT &value);
    KVariant fromOutside(const QVariant &value) const;

private:
    friend class ClosedParts;
    int numberOf(IUnknown *object);

    std::vector<zbase::tv_stdptr<IUnknown>> m_objects;
    QHash<IUnknown *, int> m_numbers;
};

/// Around the use of a member: what belongs to a presentation that this closes is let go, and known as deleted from then on.
/// Scripts may go through thousands of presentations, and each of their objects would keep one.
class ClosedParts {
public:
    ClosedParts(ObjectTable *table, IUnknown *object, const QString &member);
    ~ClosedParts();

private:
    ObjectTable *m_table;
    zbase::tv_stdptr<IKCoreObject> m_closed; ///< null when nothing is
    std::vector<size_t> m_parts;
};

}
