#pragma once
// The header of a main window: file button, quick access bar, tabs and their pages.
#include "core/app/ribbon/tool_button.h"

#include <QHash>
#include <QTabBar>

class KAbstractListCommand;
class KCommands;
class KPopupWidget;
class KRbPage;
class KRbTabCommand;
class QHBoxLayout;
class QStackedWidget;

class KRbTabFileButton : public KToolButton {
    Q_OBJECT
public:
    explicit KRbTabFileButton(QWidget *parent);
    /// A drop-down menu instead of the panel, in all windows.
    bool isAllowClassicMenu() const;
    void setAllowClassicMenu(bool on);
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;
};

class KRbSubTabBar : public QTabBar {
    Q_OBJECT
public:
    enum Status { Folded = 0, Open = 1 };

    explicit KRbSubTabBar(QWidget *parent);
    int status() const { return m_status; }
    void setStatus(int status, bool remember);
    /// Contextual tabs stand out by their colour, a name in the theme.
    void setTabAccent(int index, const QString &color);

Q_SIGNALS:
    void statusChanged(int status);

protected:
    QSize tabSizeHint(int index) const override;
    void paintEvent(QPaintEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    /// Down leads into the page.
    void keyPressEvent(QKeyEvent *event) override;

private:
    int m_status = Open;
};

class KRbTabWidget : public QWidget {
    Q_OBJECT
public:
    explicit KRbTabWidget(QWidget *parent);

    /// Fills the header from the sections of the description.
    void setCommands(KCommands *commands);

    KRbSubTabBar *subTabBar() const { return m_tabs; }
    KRbTabFileButton *fileButton() const { return m_file; }
    QWidget *quickAccessBar() const { return m_quick; }

    /// Of a tab that is shown, as the bar counts them.
    KRbTabCommand *tabCommand(int barIndex) const;
    QWidget *currentPage() const;
    void setCurrentTab(const QString &commandName);
    /// Only the row of tabs: pages open over the document.
    void setNeatMode(bool on, bool remember);
    /// Only the quick access bar.
    void setTitleMode(bool on, bool remember);
    void setTabbarVisible(bool visible, bool remember);
    void toggleFolded();

    /// Shows and hides contextual tabs as they ask for it.
    void updateContextTabs();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    /// Escape leads back to the document.
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    struct Tab {
        QPointer<KRbTabCommand> command;
        KRbPage *page = nullptr;
        bool shown = false;
        bool context = false;
    };
    void clear();
    void fillBar(QHBoxLayout *bar, const KAbstractListCommand *list, const QString &entrance);
    void syncTabs();
    void showPage(int tab);
    void applyStatus();
    void openOverDocument();
    int tabAt(int barIndex) const;

    KRbTabFileButton *m_file;
    QWidget *m_quick, *m_corner, *m_row, *m_card;
    KRbSubTabBar *m_tabs;
    QStackedWidget *m_pages;
    QVector<Tab> m_all;
    QVector<int> m_order; ///< tab bar index to tab
    QPointer<KPopupWidget> m_floating;
    int m_lastOrdinary = 0;
    int m_left = -1; ///< the contextual tab that went away while it was the current one; -1: somebody chose another since
    bool m_isChosen = true; ///< by a person; else the current tab came to the front by itself
    bool m_syncing = false, m_updating = false, m_outdated = false;
};
