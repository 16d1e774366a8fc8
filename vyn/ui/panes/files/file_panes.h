#pragma once
// Panes beside the document that list files.
#include "core/app/taskpane/task_pane.h"

/// What the program keeps for bad days.
class KxTpVynBackupCommand : public KxTaskPaneCommand {
    Q_OBJECT
public:
    using KxTaskPaneCommand::KxTaskPaneCommand;
    QWidget *createExtendedWidget(QWidget *parent) override;
};

/// The user's pictures; a double click puts one on the slide.
class KxTpVynClipArtCommand : public KxTaskPaneCommand {
    Q_OBJECT
public:
    using KxTaskPaneCommand::KxTaskPaneCommand;
    QWidget *createExtendedWidget(QWidget *parent) override;
};
