#pragma once
// Controls of ribbon groups that are more than a button.
#include "core/app/ribbon/tool_button.h"
#include "core/app/widgets/combo_box.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QRadioButton>

class KCheckBoxCommand;
class KComboBoxCommand;
class KLiteLineEditorCommand;

/// Keeps a widget shown and usable as its command says.
void followCommand(QWidget *widget, KCommand *command);

class KCommandComboBox : public KComboBox {
    Q_OBJECT
public:
    KCommandComboBox(KComboBoxCommand *command, QWidget *parent);

protected:
    bool event(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    void commit(const QString &text);
    void take(const QString &text);
    QPointer<KComboBoxCommand> m_command;
    bool m_choosing = false;
};

/// A control with the command's name in front; names of one column are equally wide.
class KLabelledControl : public QWidget {
    Q_OBJECT
public:
    KLabelledControl(KCommand *command, QWidget *control, QWidget *parent);
    QWidget *control() const { return m_control; }

protected:
    bool event(QEvent *event) override;

private:
    QPointer<KCommand> m_command;
    QWidget *m_control;
};

class KCommandCheckBox : public QCheckBox {
    Q_OBJECT
public:
    KCommandCheckBox(KCheckBoxCommand *command, QWidget *parent);

protected:
    bool event(QEvent *event) override;
    void nextCheckState() override;

private:
    QPointer<KCheckBoxCommand> m_command;
};

/// The name of a field in the ribbon, in front of it. Those of a column are equally wide.
inline const QString FieldLabel = QStringLiteral("fieldLabel");

/// One of several commands of which one holds.
class KCommandRadioButton : public QRadioButton {
    Q_OBJECT
public:
    KCommandRadioButton(KCommand *command, QWidget *parent);

protected:
    bool event(QEvent *event) override;
    void nextCheckState() override;

private:
    QPointer<KCommand> m_command;
};

class KCommandLineEdit : public QLineEdit {
    Q_OBJECT
public:
    KCommandLineEdit(KLiteLineEditorCommand *command, QWidget *parent);
};

class KCommandSeparator : public QWidget {
    Q_OBJECT
public:
    explicit KCommandSeparator(QWidget *parent);

protected:
    void paintEvent(QPaintEvent *event) override;
};
