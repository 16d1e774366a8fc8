#pragma once
// Tabs over a column that people make narrow and wide.
#include <QTabBar>
#include <QTabWidget>

#include <memory>

/// Its tabs share the whole width.
class KxVynTabBar : public QTabBar {
    Q_OBJECT
public:
    using QTabBar::QTabBar;

    /// What all labels need.
    int tabsWidth() const { return m_tabsWidth; }
    virtual bool isCrowded() const;

protected:
    QSize tabSizeHint(int index) const override;
    virtual void recomputeTabsWidth() const;

    mutable int m_tabsWidth = 0; // measured with every layout of the tabs
};

/// Tabs as wide as their labels. Where these don't fit, the icons alone are shown.
class KxRnVynTabBar : public KxVynTabBar {
    Q_OBJECT
public:
    explicit KxRnVynTabBar(QWidget *parent, bool iconMode);

    bool isCrowded() const override;
    QSize minimumSizeHint() const override;

Q_SIGNALS:
    void refreshIconMode();

protected:
    QSize tabSizeHint(int index) const override;
    void recomputeTabsWidth() const override;
    void resizeEvent(QResizeEvent *event) override;

private:
    int tabWidth(int index, bool icon) const;
    int allTabsWidth(bool icons) const;

    const bool m_iconMode;
};

/// The theme's generation says how the tabs look.
class KxVynTabWidget : public QTabWidget {
    Q_OBJECT
public:
    /// Takes the bar.
    explicit KxVynTabWidget(QWidget *parent, KxVynTabBar *bar = nullptr);

    void applyTabStyle(int generation);

    KxVynTabBar *bar() const { return static_cast<KxVynTabBar *>(tabBar()); }
    int cornerWidgetWidth() const;
    /// What the frame takes beside the pages.
    int frameExtraWidth() const;
    /// The row of tabs, from edge to edge.
    QRect tabBarStripRect() const { return { 0, 0, width(), tabBar()->height() }; }
    /// What the icons need in the middle, beside the corner.
    int narrowestWidth() const { return tabBar()->minimumSizeHint().width() + 2 * cornerWidgetWidth(); }

protected:
    bool event(QEvent *event) override;

private:
    std::unique_ptr<QStyle> m_style;
};
