#pragma once
#include <QWidget>

/// Stands for a page of slides while that loads: its title, search, categories and cards, without words.
class KSplitTessalResShopLoadingWidget : public QWidget {
    Q_OBJECT
public:
    /// titleGap: between title and search, 0 for as much as there is room.
    explicit KSplitTessalResShopLoadingWidget(QWidget *parent, int titleGap = 0);

Q_SIGNALS:
    void sigCloseBtnClicked();

protected:
    void paintEvent(QPaintEvent *event) override;
};

/// Places where something will stand, in the colours of the theme.
class KTransparentBgSkeletonWaitingWidget : public QWidget {
    Q_OBJECT
public:
    enum Shape { Bar, Tabs, Cards };
    KTransparentBgSkeletonWaitingWidget(Shape shape, QWidget *parent);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    const Shape m_shape;
};
