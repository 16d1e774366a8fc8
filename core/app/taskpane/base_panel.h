#pragma once
// What the gallery panes share: a panel of cells in titled groups, its scroll area and its menu.
#include <QAction>
#include <QMenu>
#include <QPointer>
#include <QScrollArea>
#include <QStringList>
#include <QVector>
#include <QWidget>

class QLabel;

namespace zpt {
class PainterExt;
}

/// The menu of a cell.
class TpPopupMenu : public QMenu {
    Q_OBJECT
public:
    using QMenu::QMenu;
};

/// A scroll area with the border that its properties "border-color" and "border-radius" name.
class kxTpBaseScrollArea : public QScrollArea {
    Q_OBJECT
public:
    explicit kxTpBaseScrollArea(QWidget *parent = nullptr);
    void updateByTheme();

protected:
    bool event(QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    QColor m_border;
    double m_radius = 0;
};

struct KxTpInitHelp {
    /// Common font and colour; the text is kept as it is.
    static void initLabelDefault(QLabel *label, const QString &text, bool bold, bool wrap);
};

/// Cells in groups. An item is named by its group (the type) and its place there (the index).
/// The subclass names the groups, paints the cells and acts on a choice.
class KxTpBasePanel : public QWidget {
    Q_OBJECT
public:
    enum Action { Clicked = 0, Confirmed = 2, MenuEntry = 3 };

    explicit KxTpBasePanel(QWidget *parent = nullptr);

    void setScrollArea(QScrollArea *area) { m_area = area; }
    QScrollArea *scrollArea() const { return m_area; }

    int getType() const { return m_type; }
    int getIndex() const { return m_index; }
    /// -1, -1: no item is current.
    void setTypeIndex(int type, int index);
    int getColumn() const { return m_columns; }
    void setColumn(int columns) { m_columns = qMax(1, columns); }
    /// Works out the rows again after titles, counts or columns changed.
    void resetRow();
    int rowCount() const { return m_rows; }

    /// Follows the width of the pane.
    void parentSizeChange(QResizeEvent *event, QWidget *pane);
    /// Shows the current item; `top` puts its row first.
    void updateScollValue(bool top);

    virtual void initItemStringList() { }
    virtual QString itemTipText(int type, int index) { return {}; }
    virtual void initItemCountList() { }
    virtual void initPanel() { }
    virtual void initMenu() { }
    /// kind: Action. Menu entries arrive through their QAction alone.
    virtual void itemAction(int kind, int index) { }
    virtual void paintItem(zpt::PainterExt *painter, int x, int y, int w, int h, int type, int index) { }
    virtual void updateMenu(TpPopupMenu *menu, int type, int index) { }
    /// Whether the point opens the menu of the cell at (row, column); the group begins at (x0, y0).
    virtual bool isHitMenu(int x0, int y0, int row, int column, const QPoint &point);
    virtual QRect getContentRect(int x, int y, int w, int h);
    virtual void prepareThemeProperties() { }
    virtual void fillBorderAndPaintContents(zpt::PainterExt *painter, int y0, int type);
    virtual void fillBorder(zpt::PainterExt *painter, int y0, int index);
    virtual void paintBorder(zpt::PainterExt *painter, int y0, int index, bool);
    virtual void paintMenu(zpt::PainterExt *painter, int y0, int index) { }
    virtual int getItemWidth() const;
    virtual void showTooltip(const QPoint &point, const QRect &itemRect);
    virtual void paintBackground(zpt::PainterExt *painter);
    virtual int calculateSizeHeight() const;
    virtual void updateColumn(int width);
    virtual void resetDeviceDependentResources() { update(); }

    /// Of the whole cell, in the panel.
    QRect cellRect(int type, int index) const;
    bool cellAt(const QPoint &point, int *type, int *index) const;

Q_SIGNALS:
    void selectIndexChanged(int type, int index);

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    QSize sizeHint() const override;

    QStringList m_titles; ///< one for each group
    QVector<int> m_counts; ///< items of each group
    int m_type = -1, m_index = -1;
    int m_hoveredType = -1, m_hoveredIndex = -1;
    int m_menuType = -1, m_menuIndex = -1; ///< the item whose menu opened last
    int m_itemWidth = 78, m_rowHeight = 87; ///< of a cell; the width is the least one
    int m_titleHeight = 22, m_leftOffset = 0;
    bool m_pressed = false;
    bool m_rightButton = true; ///< a right click opens the menu
    bool m_showTitles = true, m_fillCurrent = true;

    QStringList m_menuTexts, m_menuKeys;
    QVector<bool> m_menuEnabled;
    QVector<QAction *> m_menuActions;
    QPointer<TpPopupMenu> m_menu;

private:
    int groupTop(int type) const;
    void hover(int type, int index);
    void openMenu(int type, int index, const QPoint &globalPosition);
    void choose(int kind);

    QPointer<QScrollArea> m_area;
    int m_columns = 1, m_rows = 0;
};

/// Cells that carry the sign of their menu along the lower edge.
struct KxTpMenuOnBottomHelperFunc {
    static constexpr int MarkHeight = 12;
    static bool isHitMenu(const KxTpBasePanel *panel, int x0, int y0, int w, int h, int row, int column, const QPoint &point);
    static void paintBorder(const KxTpBasePanel *panel, zpt::PainterExt *painter, const QRect &cell, bool current, bool hovered);
};
