#pragma once
#include <QDialog>
#include <QVariantMap>

class QLabel;
class QPlainTextEdit;
class QPushButton;
struct AssistantTask;

/// Shows what would be sent, asks the service "assistant", and puts the answer where it belongs on a click. The service
/// gets JSON with "task" and "text", and answers with plain text or with a picture.
class AssistantBox : public QDialog {
    Q_OBJECT
public:
    /// request: what KxVynAigcEntryHelper hands over.
    AssistantBox(const QVariantMap &request, QWidget *parent);

private:
    void followQuestion();
    void ask();
    void take(const QByteArray &answer);
    void use();

    const AssistantTask &m_task;
    QPlainTextEdit *m_question, *m_answer;
    QLabel *m_picture, *m_state;
    QPushButton *m_ask, *m_use;
    QByteArray m_image;
    bool m_isWaiting = false;
};

/// What the program asks for by name.
class KxVynAigcBoxManagerHelper : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;
    Q_INVOKABLE void showVynAigcBox(const QVariantMap &request);
};
