#pragma once
// What scripts see of the automation interfaces: names, arguments and functions, made from the descriptions.
#include "core/base/com_object.h"

#include <QHash>
#include <QPair>
#include <QString>

#include <vector>

namespace script {

class Call;

enum MemberFlag : uint8_t { Get = 1, Put = 2, Method = 4, Default = 8 };

struct Member {
    const char *name;
    int flags; ///< of MemberFlag
    /// One letter for each argument: i integer, e choice, f real, z size, b truth, t truth that may be mixed, s text, v anything,
    /// a list, o object; upper case when it can be left out. * gathers all that follow in a list.
    const char *types;
    const char *arguments; ///< their names, with spaces between
    const char *answers; ///< the interface that a property has; else empty
    HRESULT (*run)(void *object, Call &call);
};

/// One interface. The tables hold one static object each; they find one another by name.
class Interface {
public:
    Interface(const char *name, const char *base, const GUID &iid, uint32_t kind, std::vector<Member> members);

    /// Own members first, then those of the bases; names know no case. Null when there is none that does this.
    const Member *find(const QString &name, int flags) const;
    const Member *defaultMember() const;
    const Interface *base() const;
    bool owns(const Member *member) const
    {
        return !m_members.empty() && member >= &m_members.front() && member <= &m_members.back();
    }
    const GUID &iid() const { return m_iid; }
    /// Without namespace and leading underscore, as people write it.
    QString displayName() const;
    int depth() const;

    /// Properties without arguments that answer such an object.
    std::vector<const Member *> gettersOf(const Interface *answer) const;

    /// The most derived interface that the object has; null for objects that no description knows.
    static const Interface *of(IUnknown *object);

private:
    static std::vector<Interface *> &all();

    const char *m_name, *m_base;
    GUID m_iid;
    uint32_t m_kind;
    std::vector<Member> m_members;
    mutable QHash<QPair<QString, int>, const Member *> m_found;
};

/// Stands for an object that went with its presentation, and still knows what that was.
class GoneObject : public zbase::KUnknown<IUnknown> {
public:
    explicit GoneObject(const Interface *face)
        : face(face)
    {
    }
    const Interface *const face;
};

struct Constant {
    const char *name;
    int32_t value;
};
/// Every value of every enumeration, ended by a row without a name.
extern const Constant constants[];

}
