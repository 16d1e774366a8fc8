#pragma once
// Controls of the formatting pane.
#include <QSlider>
#include <QVector>
#include <QWidget>

class KDoubleSpinBoxBase;
class QBoxLayout;
class QIcon;
class QToolButton;

class KFormatSlider : public QSlider {
    Q_OBJECT
public:
    explicit KFormatSlider(QWidget *parent = nullptr);
    explicit KFormatSlider(Qt::Orientation, QWidget *parent = nullptr)
        : KFormatSlider(parent)
    {
    }
};

/// A slider with the number beside it.
class KFormatPercent : public QWidget {
    Q_OBJECT
public:
    explicit KFormatPercent(int min, int max, QWidget *parent = nullptr);
    void setValue(int value);
    /// An empty field stands for values that differ.
    void setMixed();

Q_SIGNALS:
    void valueEdited(int value);
    // Many changes come between these: one undo step.
    void dragStarted();
    void dragEnded();

private:
    KFormatSlider *m_slider;
    KDoubleSpinBoxBase *m_number;
};

/// A row of tabs: texts, or icons with tool tips. One is current.
class KFormatTabBar : public QWidget {
    Q_OBJECT
public:
    enum Look { Texts, Icons };
    explicit KFormatTabBar(Look look, QWidget *parent = nullptr);

    int addItem(const QIcon &icon, const QString &text);
    int count() const { return m_items.size(); }
    int selectedItem() const { return m_current; }
    void setSelectedItem(int index);
    bool isItemVisible(int index) const;
    /// What was chosen last is current whenever it is there, else another.
    void setItemVisible(int index, bool visible);
    void setItemIcon(int index, const QIcon &icon);
    /// Puts the bar into a layout, at its start.
    void insertToLayout(QBoxLayout *layout);

Q_SIGNALS:
    void currentChanged(int index);

private:
    void makeCurrent(int index);

    QVector<QToolButton *> m_items;
    Look m_look;
    int m_current = -1, m_chosen = -1;
};
