#include "modules/vynapi/script_session.h"

#include "core/app/window/main_window.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/shell/application/edit_locker.h"
#include "vyn/shell/application/qt_application.h"

#include <QMdiSubWindow>

namespace script {

QuietProgram::QuietProgram()
{
    KVApplication *application = KVApplication::getInstance();
    application->get_StateWord(&m_alerts);
    application->put_StateWord(KVApplication::NoAlerts);
}

QuietProgram::~QuietProgram()
{
    KVApplication::getInstance()->put_StateWord(m_alerts);
}

void commitOpenSteps()
{
    KVPresentations *presentations = KVApplication::getInstance()->presentations();
    for (uint32_t i = 0; presentations && i < presentations->GetCount(); ++i)
        presentations->presentationAt(i)->commitScriptTransactions();
}

void waitForFiles()
{
    KVPresentations *presentations = KVApplication::getInstance()->presentations();
    if (presentations)
        presentations->waitForOpenings();
    for (uint32_t i = 0; presentations && i < presentations->GetCount(); ++i)
        presentations->presentationAt(i)->saving().wait();
}

void removeClosedFrames()
{
    if (!KxVynApplication::instance())
        return;
    for (KMainWindow *window : KApplication::instance()->getMainWindows()) {
        for (QMdiSubWindow *frame : window->findChildren<QMdiSubWindow *>())
            QCoreApplication::sendPostedEvents(frame, QEvent::DeferredDelete);
    }
}

void keepPeopleOut()
{
    KxVynApplication *shell = KxVynApplication::instance();
    KVPresentations *presentations = KVApplication::getInstance()->presentations();
    for (uint32_t i = 0; shell && presentations && i < presentations->GetCount(); ++i) {
        KVPresentation *presentation = presentations->presentationAt(i);
        if (presentation->isInScriptTransaction())
            shell->editLocker().lockDocument(presentation, KxVynEditLocker::Usual, true);
        else
            shell->editLocker().unlockDocument(presentation);
    }
}

}
