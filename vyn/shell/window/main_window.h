#pragma once
#include "core/app/window/main_window.h"

class KxFileMenuWidget;

/// The presentation program's main window.
class KxVynMainWindow : public KxMainWindow {
    Q_OBJECT
public:
    KxVynMainWindow(KxApplication *application, IKMainWindow *core);

    bool ribbonDescriptionFile(QString &path) override;
    void updateTitle() override;
};
