#pragma once
#include <QPointer>
#include <QWidget>

class KxMainWindow;
class QVBoxLayout;

/// Lies over the empty place of the documents once the last one was closed: a new presentation, with a design to choose,
/// another file, or one of those that were open lately.
class KxStartPage : public QWidget {
    Q_OBJECT
public:
    /// Keeps to the size of its parent.
    KxStartPage(KxMainWindow *window, QWidget *parent);

protected:
    void showEvent(QShowEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    /// All designs at once where there is room for them and some recent files.
    void arrange();

    KxMainWindow *m_window;
    QVBoxLayout *m_choices;
    QPointer<QWidget> m_designs, m_recent; ///< made anew at each showing
};
