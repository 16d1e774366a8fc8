#pragma once
// Pages that services and add-ons bring along, as parts of our pop-ups.
#include "core/app/command/command.h"
#include "core/app/view/web_view.h"

#include <QJsonValue>
#include <QTimer>
#include <QWidget>

#include <vector>

class QLabel;
class QStackedLayout;

/// One page. Something else stands in its place until it is there.
class KxBeautifyCommonWebWidget : public QWidget {
    Q_OBJECT
public:
    explicit KxBeautifyCommonWebWidget(QWidget *parent);
    /// Only addresses of the permit may call the program, and are told something.
    void init(const QUrl &address, const NetworkPermit &permit, QWidget *waiting);

    /// Calls a function of the page, if it has that: in order, and not before its script says that it is ready.
    void notifyScript(const QString &name, const QJsonValue &data = {});
    /// What the page can call, by name. Calls that nobody here knows go to the add-on "qiv_liteTessalcoreImpl".
    virtual QHash<QString, KxWebViewContainer::Method> methods();

    /// Nobody looks at it for long.
    void unload();
    /// False when it was still there.
    bool reload();

Q_SIGNALS:
    void webPageInitialed();

public Q_SLOTS:
    void onScriptReady();
    /// The page learns who signed in, where it lies with the account's service.
    void updateCookies();
    /// The pop-up around it may have another size now.
    virtual void onUpdateWidgetSize() { }

protected:
    void hideEvent(QHideEvent *event) override;
    /// Not in the order of notifyScript.
    void run(const QString &script);
    /// Runs before the scripts of the page.
    virtual QString startScript() const { return {}; }
    void closePopup();

private:
    void load();
    void onLoadedFinished(bool ok);

    KxWebViewContainer *m_page;
    QUrl m_address;
    NetworkPermit m_permit;
    QStackedLayout *m_layout;
    QLabel *m_problem;
    bool m_isReady = false, m_isUnloaded = false;
    std::vector<QString> m_waiting; ///< scripts
};

/// Keeps a page between the pop-ups that show it, and lets go of it some time after the last one.
class KxBeautifyCachedCommonWidget : public QWidget {
    Q_OBJECT
public:
    explicit KxBeautifyCachedCommonWidget(KxBeautifyCommonWebWidget *content);
    /// No pop-up has it.
    bool isFree() const { return !parentWidget(); }
    /// Until it lets go, in milliseconds: longer each time.
    int patience() const { return m_unload.interval(); }

protected:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    void onPopupHide();

    KxBeautifyCommonWebWidget *m_content;
    QTimer m_unload;
};

/// A button whose pop-up shows a page.
class KxBeautifyCachedCommonCommand : public KTriggerCommand {
    Q_OBJECT
public:
    using KTriggerCommand::KTriggerCommand;
    ~KxBeautifyCachedCommonCommand() override;
    void onTriggered() override;
    QWidget *createExtendedWidget(QWidget *parent) override;

protected:
    /// Null: no page can be shown.
    virtual KxBeautifyCommonWebWidget *createContentWidget() = 0;

private:
    std::vector<QPointer<KxBeautifyCachedCommonWidget>> m_cache;
};
