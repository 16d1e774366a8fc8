#pragma once
#include "core/app/ribbon/tool_button.h"

#include <QVector>

class KAbstractListCommand;

/// The controls of one ribbon group, in as few columns as the form allows, with the group's name below.
class KRbGroup : public QWidget {
    Q_OBJECT
public:
    /// From roomy to narrow: as described; large items medium; medium items small; one drop-down button.
    enum Form { Full, Reduced, Compact, Collapsed };
    static constexpr int FormCount = Collapsed + 1;

    KRbGroup(KAbstractListCommand *command, QWidget *parent);

    KAbstractListCommand *command() const { return m_command; }
    int priority() const;
    bool isWanted() const;
    Form form() const { return m_form; }
    void setForm(Form form);
    int widthOf(Form form) const;
    /// The next one that is narrower; the same when there is none.
    Form formAfter(Form form) const;

    QSize sizeHint() const override;
    static int contentHeight();
    static int titleHeight();

Q_SIGNALS:
    /// Something inside appeared, vanished or changed its size.
    void layoutChanged();

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    struct Cell {
        QPointer<KCommand> command;
        QWidget *widget = nullptr;
        KRibbonItem *item = nullptr; ///< null when the widget has one size only
        int mark = 0;
        KItemForm form = KItemForm::Medium;
        bool tall = false; ///< takes the whole height in every form
        bool corner = false; ///< opens the group's dialog from its title
    };
    void addCells();
    /// One left edge and one width for the fields of a column.
    void alignFields();
    void rebuild();
    KItemForm itemForm(const Cell &cell, Form form) const;
    QSize cellSize(const Cell &cell, Form form) const;
    /// Places all cells and answers the width of the content; separators go to `lines`.
    int arrange(Form form, QVector<QRect> *places, QVector<int> *lines) const;
    void applyLayout();
    void openCollapsed();

    QPointer<KAbstractListCommand> m_command;
    QVector<Cell> m_cells;
    QVector<int> m_lines;
    KToolButton *m_collapsed = nullptr;
    mutable int m_widths[FormCount] = {};
    Form m_form = Full;
};

/// One tab's groups side by side; the least important ones shrink first when the window is narrow.
class KRbPage : public QWidget {
    Q_OBJECT
public:
    KRbPage(KAbstractListCommand *tab, QWidget *parent);
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    const QVector<KRbGroup *> &groups() const { return m_groups; }

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    void fit();
    QVector<KRbGroup *> m_groups;
    QVector<int> m_lines;
    int m_offset = 0, m_overflow = 0;
    bool m_fitting = false;
};
