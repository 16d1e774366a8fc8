#pragma once
#include <QTextEdit>

/// Plain text that doesn't grow beyond what a comment holds.
class KxCommentEdit : public QTextEdit {
    Q_OBJECT
public:
    explicit KxCommentEdit(QWidget *parent);

protected:
    QMimeData *createMimeDataFromSelection() const override;
    void insertFromMimeData(const QMimeData *source) override;
    void keyPressEvent(QKeyEvent *event) override;
    void inputMethodEvent(QInputMethodEvent *event) override;

private:
    int room() const;
    void checkTextLength();
};
