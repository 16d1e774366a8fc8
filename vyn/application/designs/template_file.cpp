/*
 * Turns a template's address into a path: follows a desktop link, fetches http and https addresses
 * into a temporary folder and leaves other paths as they are. The constructor does all of it and
 * returns only when a download has ended. The object owns the folder, so it should outlive the use
 * of path().
 */
#include "vyn/application/designs/template_file.h"

#include "core/base/files.h"
#include "core/base/outside_name.h"
#include "core/base/temporary_files.h"
#include "core/runtime/downloads.h"
#include "vyn/application/gate/gate.h"
#include "vyn/io/filters/long_work.h"

#include <QCoreApplication>
#include <QFile>
#include <QRegularExpression>

static QString behindLink(const QString &path)
{
    constexpr int Longest = 1 << 16;
    QFile link(path);
    if (!path.endsWith(QLatin1String(".desktop"), Qt::CaseInsensitive) || !openToRead(link))
        return path;
    static const QRegularExpression address(QStringLiteral("^URL(\\[\\$e\\])?\\s*=\\s*\"?([^\\r\\n\"]+)"), QRegularExpression::MultilineOption);
    const QUrl target(address.match(QString::fromUtf8(link.read(Longest))).captured(2).trimmed());
    return target.isLocalFile() ? target.toLocalFile() : target.isValid() && !target.isEmpty() ? target.toString() : path;
}

TemplateFile::TemplateFile(const QString &address)
    : m_path(behindLink(address))
{
    // People chose the link, and may not know where it leads.
    const Asker owner = RunningMacros::owner(), asker = owner.isPeople() && m_path != address ? Asker::ofFile(address) : owner;
    const QUrl url(m_path);
    if (url.scheme() != QLatin1String("http") && url.scheme() != QLatin1String("https")) {
        if (!Gate::mayReach(asker, m_path))
            m_path = address;
        return;
    }
    m_fetched = std::make_unique<TemporaryFolder>();
    ZDownloadParams params { NetworkPermit::forPasses({ Gate::ask(asker, Wish::OpenAddress, m_path) }), url };
    const QString name = nameFromOutside(url.fileName());
    params.savePath = m_fetched->filePath(name.isEmpty() ? QStringLiteral("template") : name);
    const QString title = QCoreApplication::translate("vyn_vynuil", "Opening: %1").arg(url.fileName());
    ZDownloadTask task(params, title, nullptr);
    bool hasEnded = false;
    QObject::connect(&task, &ZDownloadTask::onError, [&] { hasEnded = true; });
    QObject::connect(&task, &ZDownloadTask::onSuccess, [&](TASKID, const QString &path) {
        m_path = path;
        hasEnded = true;
    });
    // Both signals are connected before the start, so an early end isn't missed. Their lambdas
    // refer to locals, which is why the constructor has to wait here.
    task.run();
    waitFor(title, [&] { return hasEnded; });
}

TemplateFile::~TemplateFile() = default;
