#pragma once
// Values on their way between automation objects and languages that know none.
#include "modules/vynapi/api_dispatch.h"
#include "vyn/automation/model_behind.h"

#include <QHash>
#include <QVariant>

#include <vector>

struct IKCoreObject;

namespace script {

class Interface;

/// The objects that somebody outside has seen. They travel as {"$object": NUMBER}. Those that stand for the same thing have
/// one number, so that they are equal outside, too. The first one is the application.
class ObjectTable {
public:
    explicit ObjectTable(IUnknown *application) { numberOf(application); }
    ~ObjectTable();
    ObjectTable(const ObjectTable &) = delete;

    /// Null for numbers that aren't given out.
    IUnknown *at(int number);
    int numberOf(IUnknown *object);
    /// What a member of an object answered. Each new layout of a diagram makes new shapes: what belongs to one of its nodes is
    /// found again on the same way.
    void noteWay(int from, const QString &member, Access how, const std::vector<KVariant> &arguments, const KVariant &answer);

    /// Somebody who can tell when he needs a number no longer. Once the last of its users is gone, it is free for another
    /// object; without any, it stays for ever. May end at any time, also while the table works.
    class Use {
    public:
        Use(ObjectTable *table, int number);
        ~Use() { m_table->m_ended.push_back(m_number); }
        Use(const Use &) = delete;

    private:
        ObjectTable *const m_table;
        const int m_number;
    };

    /// Invalid for nothing at all, a null pointer for no object.
    QVariant toOutside(const VARIANT &value);
    KVariant fromOutside(const QVariant &value);

private:
    friend class ClosedParts;
    using Key = QPair<ModelBehind, const Interface *>;
    struct Step {
        QString member;
        Access how;
        std::vector<KVariant> arguments;
    };
    struct Entry {
        zbase::tv_stdptr<IUnknown> object;
        Key key;
        int uses = 0;
        zbase::tv_stdptr<IUnknown> node {}; ///< of a diagram, from which the way leads here
        std::vector<Step> way {};
    };
    void endUses();

    std::vector<Entry> m_entries;
    QHash<Key, int> m_numbers;
    std::vector<int> m_free, m_ended;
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
    std::vector<int> m_parts;
};

}
