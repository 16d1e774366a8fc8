#pragma once
#include <QObject>
#include <QVariantMap>

class QTabWidget;
class QWidget;

/// Where tips stand; add-ons take it as an argument.
enum KxTipsType { DialogTips = 1 };
Q_DECLARE_METATYPE(KxTipsType)

/// Tips about dialogs, from the add-on "zlearningtips". Without it there are none.
class KLearningProxy {
public:
    static KLearningProxy *instance();
    /// Lets the add-on put its tips into the dialog, which it knows by that name. Each page of a dialog with tabs has its
    /// own. False when there are none.
    bool addDialogTips(QWidget *dialog, const QString &key);

    /// The add-on knows the page by this.
    static void setTabWidgetKey(QWidget *page, const QString &key);
    /// Shows the tips of a page in their widget, or hides that.
    bool showTipsForTabWidget(const QWidget *page, QWidget *tips);
    bool showTipsForKey(const QString &key, QWidget *tips);

private:
    QObject *tips();
    bool isKeyConfig(const QString &key);
    bool tryAddTips(QWidget *widget, const QVariantMap &options);
    bool addTabTips(QWidget *dialog, QTabWidget *tabs, const QString &key);
    bool m_isLoaded = false;
};
