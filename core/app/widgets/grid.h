/*
 * A grid widget that keeps count, layout, selection and hover, and leaves the naming and painting
 * of cells to a subclass. Setters called by code change the state without a signal; cellSelected
 * and cellDoubleClicked come from what the user does, by way of the protected fire methods. The
 * pattern grid builds on it and translates between its cells and hatch numbers.
 */
#pragma once
#include <QScrollArea>
#include <QVector>
#include <QWidget>

/// Cells in columns, one of which may be selected. The subclass paints and names them.
class KGridCtrlEx : public QWidget {
    Q_OBJECT
    Q_PROPERTY(int cellCount READ cellCount WRITE setCellCount)
    Q_PROPERTY(QSize cellSize READ cellSize WRITE setCellSize)
    Q_PROPERTY(int columnCount READ columnCount WRITE setColumnCount)
    Q_PROPERTY(int visibilityRowCount READ visibilityRowCount WRITE setVisibilityRowCount)
public:
    explicit KGridCtrlEx(QWidget *parent = nullptr);

    int cellCount() const { return m_count; }
    void setCellCount(int count);
    int columnCount() const { return m_columns; }
    void setColumnCount(int columns);
    /// Unscaled pixels.
    QSize cellSize() const { return m_cell; }
    void setCellSize(const QSize &size);
    // Added to the cell size after scaling, so it isn't scaled itself.
    void setCellSpace(int space);
    int visibilityRowCount() const { return m_visibleRows; }
    // 0 makes sizeHint() ask for room for all rows.
    void setVisibilityRowCount(int rows);
    /// -1: none.
    int selectedCell() const { return m_selected; }
    // Takes an index past the end as -1.
    void setSelectedCell(int cell);
    QRect cellRect(int cell) const;
    /// What people hear.
    virtual QString cellName(int cell) const = 0;
    int cellAt(const QPoint &point) const;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

Q_SIGNALS:
    void cellDoubleClicked(int cell);
    void cellSelected(int cell);

protected:
    virtual void paintSelection(QPainter *painter, const QRect &rect, int cell);
    // Called before paintSelection(), whose border goes on top.
    virtual void paintCellContent(QPainter *painter, const QRect &rect, int cell) { }
    // These two send the signals, so an override that leaves out the base call silences them.
    virtual void fireItemDoubleClick(int cell);
    virtual void fireItemSelected(int cell);

    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    // The path of user input: ignores cells that don't exist and reports real changes only.
    void choose(int cell);
    QSize scaledCell() const;
    int m_count = 0, m_columns = 1, m_space = 0, m_visibleRows = 0, m_selected = -1, m_hovered = -1;
    QSize m_cell { 32, 24 };
};

/// The 48 hatches in two colours.
class KPatternGrid : public KGridCtrlEx {
    Q_OBJECT
public:
    /// A hatch number for each cell, column by column.
    static const QVector<int> s_patternType2IndexMap;

    explicit KPatternGrid(QWidget *parent = nullptr);
    void setForegroundColor(const QColor &color);
    void setBackgroundColor(const QColor &color);
    /// The hatch of the selected cell; -1 for none.
    int selectedPattern() const;
    // Selects nothing if no cell has this hatch.
    void setPatternTypeSelect(int hatch);
    /// Between cells counted by rows and by columns.
    int convertToVerticalIndex(int cell) const;
    QString cellName(int cell) const override;

protected:
    void paintCellContent(QPainter *painter, const QRect &rect, int cell) override;

private:
    int hatchOf(int cell) const;
    QColor m_fore { Qt::black }, m_back { Qt::white };
};
