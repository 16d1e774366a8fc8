/*
 * Looks up automation members by name and finds the interface that describes an object. Each
 * Interface registers itself when constructed; bases are searched by name only when asked for, so
 * the order of construction does not matter. Member lookups start at the interface itself and go
 * on through its bases.
 */
#include "modules/vynapi/api_table.h"

#include "core/base/core_object.h"

#include <algorithm>
#include <cstring>
#include <typeinfo>

namespace script {

std::vector<Interface *> &Interface::all()
{
    // Local, so that it exists as soon as the first static Interface registers, whichever source
    // file that is in.
    static std::vector<Interface *> interfaces;
    return interfaces;
}

Interface::Interface(const char *name, const char *base, const GUID &iid, uint32_t kind, std::vector<Member> members)
    : m_name(name)
    , m_base(base)
    , m_iid(iid)
    , m_kind(kind)
    , m_members(std::move(members))
{
    all().push_back(this);
}

const Interface *Interface::base() const
{
    if (!*m_base)
        return nullptr;
    const auto found = std::find_if(
        all().begin(), all().end(), [this](const Interface *other) { return std::strcmp(other->m_name, m_base) == 0; });
    return found == all().end() ? nullptr : *found;
}

int Interface::depth() const
{
    const Interface *below = base();
    return below ? below->depth() + 1 : 0;
}

QString Interface::displayName() const
{
    // Turns a name such as "a::_Slide" into "Slide".
    const QString name = QString::fromLatin1(m_name).section(QLatin1String("::"), -1);
    return name.startsWith(QLatin1Char('_')) ? name.mid(1) : name;
}

const Member *Interface::find(const QString &name, int flags) const
{
    // Scripts ask for the same few names again and again, in the same spelling.
    const QPair<QString, int> question(name, flags);
    // The flags belong to the key, as a name may be readable but not writable. Misses are kept
    // too, as null.
    const auto known = m_found.constFind(question);
    if (known != m_found.constEnd())
        return *known;
    const Member *found = nullptr;
    const QByteArray wanted = name.toLatin1();
    for (const Member &member : m_members) {
        // One shared flag is enough: asking with Get | Put finds a member that has either. The
        // first match wins.
        if (!found && member.flags & flags && qstricmp(member.name, wanted.constData()) == 0)
            found = &member;
    }
    const Interface *below = found ? nullptr : base();
    if (below)
        found = below->find(name, flags);
    m_found.insert(question, found);
    return found;
}

const Member *Interface::defaultMember() const
{
    for (const Member &member : m_members) {
        if (member.flags & Default)
            return &member;
    }
    const Interface *below = base();
    return below ? below->defaultMember() : nullptr;
}

std::vector<const Member *> Interface::gettersOf(const Interface *answer) const
{
    std::vector<const Member *> found;
    for (const Interface *own = this; own; own = own->base()) {
        for (const Member &member : own->m_members) {
            // A property also counts when it is declared with a base of the wanted interface,
            // hence the walk.
            const Interface *face = answer;
            while (face && qstrcmp(face->m_name, member.answers) != 0)
                face = face->base();
            if (face && member.flags & Get && !*member.types)
                found.push_back(&member);
        }
    }
    return found;
}

const Interface *Interface::of(IUnknown *object)
{
    // Has to come before the cache: gone objects share one class, but each has its own face.
    if (const auto *gone = dynamic_cast<const GoneObject *>(object))
        return gone->face;
    // Objects of one class have the same interfaces, so each class is asked once.
    static QHash<size_t, const Interface *> known;
    const size_t type = typeid(*object).hash_code();
    const auto answer = known.constFind(type);
    if (answer != known.constEnd())
        return *answer;

    const auto core = zbase::queryInterface<IKCoreObject>(object);
    const Interface *best = nullptr;
    int bestRank = -1;
    for (const Interface *candidate : all()) {
        zbase::tv_stdptr<IUnknown> face;
        if (FAILED(object->QueryInterface(candidate->m_iid, face.putVoid())) || !face)
            continue;
        const bool named = core && candidate->m_kind && candidate->m_kind == core->GetInterfaceKind();
        // The kind that an object reports outweighs depth: a match at depth 1 ranks 101, ahead of
        // a deeper candidate without one, at 3. Equal ranks keep the interface registered first.
        const int rank = candidate->depth() + (named ? 100 : 0);
        if (rank > bestRank)
            best = candidate, bestRank = rank;
    }
    known.insert(type, best);
    return best;
}

}
