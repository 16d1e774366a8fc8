/*
 * Gets a small picture of a presentation for people who are still choosing a file. A picture kept
 * from an earlier look is handed over within the call. Otherwise the program itself is started
 * with --preview and writes a PNG into the temporary folder; when it ends, the picture is read,
 * kept and shown. Each request first drops the painter of the one before.
 */
#include "vyn/application/presentation/serving/preview_server.h"

#include "core/paint/file_preview.h"

#include <QCoreApplication>
#include <QFile>
#include <QProcess>

KAxVynPreviewServer::~KAxVynPreviewServer() { endPainter(); }

void KAxVynPreviewServer::endPainter()
{
    if (!m_painter)
        return;
    // Otherwise the end of this painter would still run the lambda of openPreviewDocument, which
    // clears m_painter and by then would hit its successor.
    m_painter->disconnect(this);
    QObject::connect(m_painter, QOverload<int, QProcess::ExitStatus>::of(&QProcess::finished), m_painter, &QObject::deleteLater);
    m_painter->setParent(nullptr); // it goes by itself, and nobody waits for its end
    m_painter->kill();
    m_painter = nullptr;
}

void KAxVynPreviewServer::openPreviewDocument(const QString &path, std::function<void(const QImage &)> shown)
{
    endPainter();
    if (path.isEmpty())
        return;
    if (const QImage known = zpt::filePreview(path); !known.isNull())
        return shown(known);
    const QString made = m_folder.filePath(QStringLiteral("slide.png"));
    // A picture left by the file before would pass for this one if the painter fails to write its
    // own.
    QFile::remove(made);
    m_painter = new QProcess(this);
    m_painter->setStandardOutputFile(QProcess::nullDevice());
    m_painter->setStandardErrorFile(QProcess::nullDevice());
    QObject::connect(m_painter, QOverload<int, QProcess::ExitStatus>::of(&QProcess::finished), this, [this, path, made, shown] {
        m_painter->deleteLater();
        m_painter = nullptr;
        const QImage picture(made, "PNG"); // whatever a stranger's file may have made of its painter
        if (picture.isNull())
            return;
        zpt::keepFilePreview(path, picture);
        shown(picture);
    });
    m_painter->start(QCoreApplication::applicationDirPath() + QStringLiteral("/vyn"), { QStringLiteral("--preview"), path, made, QStringLiteral("256") });
}
