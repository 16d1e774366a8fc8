/*
 * The buttons know nothing of pages: each holds its text and its state, and emits clicked(). The
 * tab widget connects them to a stack and lets callers add pages, switch them and listen, all by
 * index in the order of adding.
 */
#pragma once
// Pages of a drop-down under a title and a row of round buttons.
#include <QVector>
#include <QWidget>

class QHBoxLayout;
class QStackedWidget;

class KxTableStyleTabBtn : public QWidget {
    Q_OBJECT
public:
    KxTableStyleTabBtn(const QString &text, QWidget *parent);

    bool isActive() const { return m_active; }
    // Changes just the look; no signal is sent and no page switches.
    void setActive(bool active);
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

Q_SIGNALS:
    void clicked();

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void enterEvent(QEvent *event) override;
    void leaveEvent(QEvent *event) override;

private:
    QSize sizeWith(int margin) const;

    const QString m_text;
    bool m_hovered = false, m_active = false;
};

class KxTableStyleTabHeadWidget : public QWidget {
    Q_OBJECT
public:
    KxTableStyleTabHeadWidget(const QString &title, QWidget *parent);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    const QString m_title;
};

class KxTableStyleTabWidget : public QWidget {
    Q_OBJECT
public:
    KxTableStyleTabWidget(const QString &title, QWidget *parent);

    void addTab(const QString &text, QWidget *page);
    // -1 as long as there are no pages.
    int currentTab() const;
    void setCurrentTab(int index);

Q_SIGNALS:
    // Sent after the page has switched, for presses and calls of setCurrentTab() alike.
    void currentChanged(int index);

private:
    QStackedWidget *m_pages;
    QVector<KxTableStyleTabBtn *> m_buttons;
    QHBoxLayout *m_row;
};
