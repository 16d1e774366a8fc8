#pragma once
#include "core/base/notify_sink.h"
#include "core/drawing/web_page_medium.h"
#include "vyn/ui/media/live_page.h"

#include <QObject>

#include <memory>

/// A page that somebody clicked in a show. It lies over its picture until the slide goes or Escape is pressed; arrow
/// keys go on with the show.
class KxVynWebPageWebView : public QObject, public KxWindowCoreNotify {
    Q_OBJECT
public:
    /// view: shows the show.
    KxVynWebPageWebView(QWidget *view, IKWindow *show);
    void open(const ClickedWebPage &page);
    void close();

protected:
    bool windowCoreNotify(IKWindow *window, zavNotify *notify) override;
    bool destroyNotify(zavNotify *notify) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void askAndShow(const ClickedWebPage &page);
    void onKey(int key);
    QWidget *m_view;
    std::unique_ptr<LiveWebPage> m_page;
    int m_asked = 0; ///< changes with each question, and when the page may no longer come
};
