#pragma once
#include <QTextEdit>

/// Plain text that doesn't grow beyond what a comment holds.
class KxCommentEdit : public QTextEdit {
    Q_OBJECT
public:
    explicit KxCommentEdit(QWidget *parent);
    /// False: no word leaves it.
    void setLetsCopy(bool lets) { m_letsCopy = lets; }

Q_SIGNALS:
    /// Keys that write nothing, such as those that save.
    void commandPressed(const QKeySequence &keys);

protected:
    QMimeData *createMimeDataFromSelection() const override;
    void insertFromMimeData(const QMimeData *source) override;
    void keyPressEvent(QKeyEvent *event) override;
    void inputMethodEvent(QInputMethodEvent *event) override;

private:
    int room() const;
    void checkTextLength();

    bool m_letsCopy = true;
};
