#pragma once
#include "core/layer/application.h"

#include <QElapsedTimer>
#include <QObject>

class KVApplication;

/// Tells whoever listens to the application, or to the main window in front, how far files are that it reads or writes:
/// NotifyProgress with a text like "Opening “Budget.pptx” 45%". An empty one ends it.
class KVynIOProgressAccepter : public QObject {
public:
    explicit KVynIOProgressAccepter(KVApplication *application);

    /// For lines without much room: "VeryLon...ame.pptx".
    static QString shortFileName(const QString &path);

private:
    void update();
    void ReportText(const QString &text, int percent);

    KVApplication *const m_application;
    zbase::tv_stdptr<IKMainWindow> m_target; ///< hears the end of what it heard of
    QString m_title; ///< of the work that was reported last
    QElapsedTimer m_lastReport;
    bool m_hasText = false;
};
