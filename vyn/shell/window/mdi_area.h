#pragma once
#include "core/app/window/sub_window.h"

/// The frame of a document window.
class KxVynMdiSubWindow : public KMdiSubWindow {
    Q_OBJECT
public:
    using KMdiSubWindow::KMdiSubWindow;
    void beforeMdiRearrange(bool sideBySide) override;
};

class KxVynMdiArea : public KMdiArea {
    Q_OBJECT
public:
    using KMdiArea::KMdiArea;

protected:
    QMdiSubWindow *addSubWindowInternal(QWidget *widget, Qt::WindowFlags flags) override;
};
