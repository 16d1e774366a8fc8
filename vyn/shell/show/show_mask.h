#pragma once
#include <QPointer>
#include <QPushButton>
#include <QWidget>

class KxVynMainWindow;
class QLabel;
class QPropertyAnimation;

/// A strip over the document: a show runs meanwhile.
class KxVynSlideShowMessageBar : public QWidget {
    Q_OBJECT
public:
    explicit KxVynSlideShowMessageBar(KxVynMainWindow *owner);
    /// Slides in from above.
    void enter();
    void place();

protected:
    bool event(QEvent *event) override;

private:
    QPoint placeBelowTabs();

    KxVynMainWindow *m_owner;
    QLabel *m_icon, *m_text;
    QPropertyAnimation *m_way, *m_comes;
};

/// Covers a main window to which somebody came back while a show fills a display. Of several main windows one is covered, the
/// others have the strip.
class KxVynSlideShowMask : public QWidget {
    Q_OBJECT
public:
    explicit KxVynSlideShowMask(KxVynMainWindow *owner);

    /// A show with a window of its own runs. A speaker at his desk sees it anyway.
    static bool isShowRunning();
    static void resumeShow();
    /// Afterwards the document of the asking window is in front.
    static void endAllShows(const KxVynMainWindow *asking);
    /// The window uncovers what it shows, and the strip remains.
    void browse();
    void hideAll();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    bool shouldShowMask() const;
    void refresh();
    void type(QEvent *event);
    void hideTaskPane(bool hide);

    KxVynMainWindow *m_owner;
    KxVynSlideShowMessageBar *m_bar;
    bool m_isActivated = false; ///< somebody came back since the last time
    bool m_hidTaskPane = false;
};
