#include "vyn/shell/window/main_window.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/window/sub_window.h"
#include "core/layer/application.h"

KxVynMainWindow::KxVynMainWindow(KxApplication *application, IKMainWindow *core)
    : KxMainWindow(application, core, false)
{
    auto *area = new KMdiArea(this);
    area->init();
    InitMdiArea(area);
    setWndClassName(this, "KxVynMainWindow");
    if (IKAppIdleSvr *idle = KApplication::idleSvr())
        idle->add(this, true);
    connect(area, &KMdiArea::curSubWindowChange, this, &KMainWindow::mdiSubWindowChange);
    if (core)
        Set_ActionTarget(core->actionTarget());
    updateTitle();
}

bool KxVynMainWindow::ribbonDescriptionFile(QString &path)
{
    path = QStringLiteral("res/vynostrel.zui");
    return true;
}

void KxVynMainWindow::updateTitle()
{
    const QMdiSubWindow *document = getMdiArea()->currentSubWindow();
    const QString name = QGuiApplication::applicationDisplayName();
    setCaption(document && !document->windowTitle().isEmpty() ? tr("%1 - %2").arg(document->windowTitle(), name) : name);
}
