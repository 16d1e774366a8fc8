#pragma once
#include "vyn/ui/views/pages/view_page.h"

#include <QElapsedTimer>
#include <QPoint>
#include <QTimer>

#include <memory>

class QBoxLayout;
class QLabel;
class QMouseEvent;
class QSplitter;
class QToolButton;
class KxVynViewPodium;
class PluginToolButton;
struct IKShowProgress;
struct zavShowToolButtonNotify;

/// The speaker's desk: the running show, which can be clicked and drawn on, all its slides, the next one, the notes and a
/// timer. It is dark, as rooms are.
class KxVynVpPodium : public KxVynViewPage {
    Q_OBJECT
public:
    KxVynVpPodium(KxSubWindow *window, KxVynViewPages *pages, IKVynViewPage *core, KxViews *views);
    ~KxVynVpPodium() override;
    KxVynView *mainView() const override;
    /// The notes and the buttons, too.
    QVector<QWidget *> focusStops() const override;
    void goNextSlide() override;
    void goPreviousSlide() override;
    bool onCorePageActivated() override;
    bool onCorePageDeactivated() override;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void showEvent(QShowEvent *event) override;

private:
    class ShowNotify;

    QWidget *makeLeft();
    QWidget *makeRight();
    QLabel *makeLabel(QWidget *parent, const char *name);
    /// The tip is its name, too.
    QToolButton *makeButton(QWidget *parent, const char *name, const char *icon, const QString &tip, int size);
    void addServices(QBoxLayout *row);
    void addToolButton(QBoxLayout *row, const char *menu, const char *icon, const QString &tip);
    void openMenu(QToolButton *button);
    void addPluginButton(zavShowToolButtonNotify *wanted);

    /// In place of the next slide.
    void showList(bool on);
    /// Leaves out all other slides.
    void showOnlyNotes(bool on);
    /// The slide on the right, what is beside it on the left, and back.
    void exchangeHalves();
    void fitSlide();
    void runInShow(uint32_t command);
    zbase::tv_stdptr<IKShowProgress> progress() const;
    /// The show is at another slide or step.
    void refresh();
    /// To those who press the buttons without seeing it.
    void tellSlide();
    void stopTime();
    void restartTime();
    void showTime();
    /// The next slide gets the height that it needs, unless the user drew the line elsewhere.
    void layoutRightPane();

    void takeKey(QWidget *widget, QKeyEvent *event);

    QSizeF m_slide { 19200, 10800 };
    KxVynViewPodium *m_main = nullptr;
    KxVynPane *m_strip = nullptr, *m_next = nullptr, *m_list = nullptr, *m_notes = nullptr;
    QLabel *m_elapsed = nullptr, *m_clock = nullptr, *m_place = nullptr, *m_nextCaption = nullptr;
    QToolButton *m_pause = nullptr, *m_previous = nullptr;
    QSplitter *m_right = nullptr;
    QBoxLayout *m_tools = nullptr;
    std::unique_ptr<PluginToolButton> m_plugin; ///< of an add-on, while the show runs
    bool m_userMovedRight = false;
    std::unique_ptr<ShowNotify> m_notify; ///< while a show runs here
    QTimer m_tick, m_refreshing;
    QString m_toldSlide;
    QElapsedTimer m_since; ///< invalid while the speaker has stopped the time
    qint64 m_before = 0; ///< milliseconds before that
};
