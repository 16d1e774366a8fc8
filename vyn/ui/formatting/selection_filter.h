#pragma once
// Which kinds of shapes the selection pane lists, and the pop-up where people choose them.
#include "vyn/ui/formatting/shape_kinds.h"

#include <QAbstractListModel>
#include <QListView>

#include <bitset>

/// Of one slide; at first all kinds are listed.
class ShapeKindFilter {
public:
    bool isKindVisible(ShapeKind kind) const { return !m_hidden[size_t(kind)]; }
    void setKindVisible(ShapeKind kind, bool visible) { m_hidden[size_t(kind)] = !visible; }

private:
    std::bitset<size_t(ShapeKind::Count)> m_hidden;
};

/// Of the shown slide; lives until the slide is deleted or its presentation closed. Null without one.
ShapeKindFilter *currentSlideFilterState();

/// First all shapes together, then each kind that the slide has.
class KxVynSelectShapeFilterModel : public QAbstractListModel {
    Q_OBJECT
public:
    KxVynSelectShapeFilterModel(ShapeKindFilter *state, const QList<ShapeKind> &kinds, QObject *parent);

    int rowCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role) const override;
    void toggleRow(const QModelIndex &index);
    /// Of the first row: lists all kinds again.
    void selectOnlyRow(const QModelIndex &index);

private:
    bool isListed(ShapeKind kind) const { return !m_state || m_state->isKindVisible(kind); }
    void announce() { Q_EMIT dataChanged(index(0), index(rowCount() - 1)); }

    ShapeKindFilter *m_state;
    const QList<ShapeKind> m_kinds;
};

/// Stays open while people click: on a row to list that kind or not, on the button of the row under the mouse for it alone.
class KxVynSelectShapeFilterListView : public QListView {
    Q_OBJECT
public:
    KxVynSelectShapeFilterListView(KxVynSelectShapeFilterModel *model, QWidget *parent);
    static QString buttonText(int row);
    QRect buttonRect(int row, const QRect &item) const;
    QSize sizeHint() const override;

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override { mousePressEvent(event); }
    void mouseMoveEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    KxVynSelectShapeFilterModel *m_filter;
};
