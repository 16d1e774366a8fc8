#include "modules/player/medium_file.h"

#include <QDir>
#include <QFileInfo>
#include <QUrl>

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
    const QString link = medium->text(MediaLink);
    const QUrl url(link);
    m_path = QDir(folder).absoluteFilePath(url.isLocalFile() ? url.toLocalFile() : link);
    if (!url.isLocalFile() && !QFileInfo::exists(m_path)) // files bring encoded names along
        m_path = QDir(folder).absoluteFilePath(QUrl::fromPercentEncoding(link.toUtf8()));
    // Presentations are moved together with the files beside them.
    const QString beside = QDir(folder).filePath(QFileInfo(m_path).fileName());
    if (!folder.isEmpty() && !QFileInfo::exists(m_path) && QFileInfo(beside).isFile())
        m_path = beside;
}
