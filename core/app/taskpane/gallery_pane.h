#pragma once
#include "core/app/taskpane/task_pane.h"

/// A gallery of the ribbon that stays open beside the document, with the entries that it has below.
class KxGalleryPaneCommand : public KxTaskPaneCommand {
    Q_OBJECT
    Q_PROPERTY(QString gallery MEMBER m_gallery) ///< the ribbon's command
    Q_PROPERTY(QString heading MEMBER m_heading)
    Q_PROPERTY(QString below MEMBER m_below) ///< further commands of the ribbon, with blanks between them
    Q_PROPERTY(QString belowHeading MEMBER m_belowHeading)
public:
    using KxTaskPaneCommand::KxTaskPaneCommand;
    QWidget *createExtendedWidget(QWidget *parent) override;
    void copyProperties(KCommand *target) override;

private:
    QString m_gallery, m_heading, m_below, m_belowHeading;
};
