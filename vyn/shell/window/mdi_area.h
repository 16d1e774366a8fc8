#pragma once
#include "core/app/window/sub_window.h"

/// The frame of a document window.
class KxVynMdiSubWindow : public KMdiSubWindow {
    Q_OBJECT
public:
    using KMdiSubWindow::KMdiSubWindow;
    void beforeMdiRearrange(bool sideBySide) override;

protected:
    /// Tab goes on inside. Widgets that hide lose the keys to the pane in front.
    bool focusNextPrevChild(bool next) override;
    // Scripts ask the core where the window is.
    void moveEvent(QMoveEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    void tellPlace();
};

class KxVynMdiArea : public KMdiArea {
    Q_OBJECT
public:
    explicit KxVynMdiArea(QWidget *parent);

protected:
    QMdiSubWindow *addSubWindowInternal(QWidget *widget, Qt::WindowFlags flags) override;

private:
    /// To the main window there, or to one of its own.
    void moveDropped(QMdiSubWindow *window, const QPoint &global);
};
