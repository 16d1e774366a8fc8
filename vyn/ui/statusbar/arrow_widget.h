#pragma once
#include <QPainterPath>
#include <QTimer>
#include <QWidget>

/// A bubble that points at a button for some seconds, until people click or type anywhere. Deletes itself.
class ArrowWidget : public QWidget {
    Q_OBJECT
public:
    ArrowWidget(QWidget *button, const QString &text);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void point();
    void place();
    QPainterPath outline() const;
    QWidget *m_button;
    QTimer m_life;
};
