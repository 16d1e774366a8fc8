#pragma once
#include <QObject>

class QWidget;

/// Tips about dialogs, from the add-on "zlearningtips". Without it there are none.
class KLearningProxy {
public:
    static KLearningProxy *instance();
    /// Lets the add-on put its tips into the dialog, which it knows by that name. False when it has none.
    bool addDialogTips(QWidget *dialog, const QString &key);

private:
    QObject *tips();
    bool m_isLoaded = false;
};
