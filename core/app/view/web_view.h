#pragma once
// Pages of the web inside of the program.
#include <QObject>
#include <QUrl>

class QWidget;

/// Pages may load what they like from the web, but nothing from this machine or its network unless they lie there
/// themselves. What they store is forgotten with the view.
class KxWebViewContainer : public QObject {
    Q_OBJECT
public:
    /// Loads the browser with the first one. Null when there is none: hide what needs it. The parent owns it.
    static KxWebViewContainer *create(QWidget *parent);
    static bool isAvailable();

    virtual QWidget *getWebView() = 0;
    virtual void loadURL(const QUrl &address) = 0;
    virtual QUrl address() const = 0;

Q_SIGNALS:
    void loadFinished(bool ok);
    void addressChanged(const QUrl &address);
    /// A Qt::Key that the page may want, too.
    void keyPressed(int key);

protected:
    explicit KxWebViewContainer(QWidget *parent);
};

/// The entry of the browser's module.
using WebViewEntry = KxWebViewContainer *(QWidget *parent);
