#include "vyn/shell/startup/first_document.h"

#include "core/app/application/startup.h"
#include "core/layer/application.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/main_window_event.h"
#include "vyn/shell/startup/lost_work.h"

#include <QFileInfo>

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
    // Scripts and other programs find them open.
    if (startup.getAppMode() == KxStartup::RpcMode)
        application->presentations()->waitForOpenings();
    if (startup.runState() & KxStartup::NoNewDocument)
        return;
    application->presentations()->afterOpening([application] {
        if (application->hasPresentations())
            return;
        if (application->openUserBlankTemplate() != S_OK)
            application->newPresentation();
        if (KVPresentation *blank = application->presentations()->presentationAt(0))
            blank->setReplaceable();
    });
}
