#pragma once
#include <QCompleter>
#include <QStringListModel>

class QPlainTextEdit;

/// Offers the names that go on from what is typed. Tab takes the first, the arrows others; people who type on aren't disturbed.
class KxNameCompleter : public QCompleter {
    Q_OBJECT
public:
    /// members: what may follow a dot.
    KxNameCompleter(QPlainTextEdit *text, const QStringList &names, const QStringList &members);

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void offer();
    void insert(const QString &name);

    QPlainTextEdit *const m_text;
    const QStringList m_names, m_members;
    QStringListModel m_offered;
    bool m_isInserting = false;
};
