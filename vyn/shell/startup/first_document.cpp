#include "vyn/shell/startup/first_document.h"

#include "core/app/application/startup.h"
#include "core/app/dialog/message_box.h"
#include "core/base/files.h"
#include "core/base/strings.h"
#include "core/layer/application.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/main_window_event.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFileInfo>
#include <QLocale>

static void offerLostWork(KVApplication *application)
{
    const QStringList lost = backup::findLost(application->autoRecoverFolder());
    if (lost.isEmpty())
        return;
    QStringList names;
    for (const QString &path : lost) {
        QString document;
        _zav_DecodeBackupFileName(wstr(path), &document);
        const QString time = QLocale().toString(QFileInfo(path).lastModified(), QLocale::ShortFormat);
        names.append(QStringLiteral("• %1 (%2)").arg(QFileInfo(document).fileName(), time));
    }
    const QString question = QCoreApplication::translate("vyn_vynuil",
        "The program ended unexpectedly while these presentations held unsaved changes:\n\n%1\n\nOpen them as they "
        "were last "
        "backed up?");
    const int chosen = application->showMessage(question.arg(names.join(QLatin1Char('\n'))), BoxYesNo | BoxQuestion);
    for (const QString &path : lost) {
        // Nobody was there to answer: they are offered next time.
        if (chosen == AnswerYes)
            application->presentations()->openFile(path, VynOpenArgs(), nullptr);
        else if (chosen == AnswerNo)
            backup::putAside(path);
    }
}

void openFirstDocuments(const KxStartup &startup)
{
    KVApplication *application = KVApplication::getInstance();
    // Other programs can't answer: the next start by a person asks.
    if (startup.getAppMode() != KxStartup::RpcMode)
        offerLostWork(application);
    QStringList paths;
    for (const QString &path : startup.getFileList())
        paths.append(QFileInfo(path).absoluteFilePath());
    // The window shows them as it does with files that are dropped on it: shows run at once.
    if (IKMainWindow *window = paths.isEmpty() ? nullptr : application->activeMainWindow())
        window->generalEvent()->OnEvent(OpenFilesEvent, reinterpret_cast<ZVALUE>(&paths), 0);
    if (application->hasPresentations() || startup.runState() & KxStartup::NoNewDocument)
        return;
    if (application->openUserBlankTemplate() != S_OK)
        application->newPresentation();
    if (KVPresentation *blank = application->presentations()->presentationAt(0))
        blank->setReplaceable();
}
