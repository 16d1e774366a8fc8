#include "modules/player/medium_file.h"

#include "vyn/automation/shapes/media/links.h"

#include <QDir>

MediumFile::MediumFile(IKExObjAtom *medium, const QString &folder)
{
    if (const auto data = medium->data()) {
        const QString suffix = (data->name().isEmpty() ? medium->text(MediaName) : data->name()).section(QLatin1Char('.'), -1);
        m_copy.setFileTemplate(QDir::tempPath() + QLatin1String("/vyn-medium-XXXXXX.") + suffix.left(5));
        const QByteArray bytes = data->read();
        if (m_copy.open() && m_copy.write(bytes) == bytes.size())
            m_path = m_copy.fileName();
        m_copy.close();
        return;
    }
    m_path = links::fileOfMedium(folder, medium->text(MediaLink));
}
