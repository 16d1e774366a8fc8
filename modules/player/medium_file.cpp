/*
 * Finds a path for a medium: embedded data is copied into a nameless file that is shared while
 * somebody holds it, and a linked medium is looked up from the folder.
 */
#include "modules/player/medium_file.h"

#include "core/base/byte_source.h"
#include "core/base/temporary_files.h"
#include "vyn/automation/shapes/media/links.h"

#include <map>

/// One for all that play the same: a slide may show a long film many times.
static std::shared_ptr<QFile> copyOf(const zbase::ByteSourcePtr &data)
{
    // owner_less compares owners instead of addresses, so a new source that gets the address of a
    // former one isn't taken for it.
    static std::map<std::weak_ptr<const zbase::ByteSource>, std::weak_ptr<QFile>, std::owner_less<>> known;
    for (auto each = known.begin(); each != known.end();)
        each = each->second.expired() ? known.erase(each) : std::next(each);
    std::shared_ptr<QFile> copy = known[data].lock();
    if (!copy)
        known[data] = copy = zbase::namelessCopy(*data);
    return copy;
}

MediumFile::MediumFile(IKExObjAtom *medium, const QString &folder)
{
    if (const auto data = medium->data()) {
        m_copy = copyOf(data);
        // The path leads to a file without a name, so m_copy has to be held for as long as the
        // path is used. Without a copy the path stays empty.
        if (m_copy)
            m_path = pathOfNameless(*m_copy);
        return;
    }
    m_path = links::fileOfMedium(folder, medium->text(MediaLink));
}
