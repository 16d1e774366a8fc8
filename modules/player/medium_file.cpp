#include "modules/player/medium_file.h"

#include "core/base/byte_source.h"
#include "core/base/temporary_files.h"
#include "vyn/automation/shapes/media/links.h"

MediumFile::MediumFile(IKExObjAtom *medium, const QString &folder)
{
    if (const auto data = medium->data()) {
        m_copy = zbase::namelessCopy(*data);
        if (m_copy)
            m_path = pathOfNameless(*m_copy);
        return;
    }
    m_path = links::fileOfMedium(folder, medium->text(MediaLink));
}
