#pragma once
#include <QAbstractSpinBox>
#include <QApplication>
#include <QElapsedTimer>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPointer>
#include <QRegularExpression>

/// Two or three clicks mark a number from its first digit to its last, also on its unit: what is typed next replaces it and
/// never joins it. The system would stop at its point.
class NumberClicks {
public:
    /// Hears of everything that widgets get. True: this one gets nothing.
    bool takes(QWidget *receiver, const QEvent *event)
    {
        if (event->type() == QEvent::MouseButtonRelease)
            m_isHeld = false;
        if (event->type() == QEvent::MouseMove)
            return m_isHeld && receiver == m_edit;
        const bool isThird = event->type() == QEvent::MouseButtonPress && receiver == m_edit && !m_second.hasExpired(QApplication::doubleClickInterval());
        auto *edit = isThird || event->type() == QEvent::MouseButtonDblClick ? qobject_cast<QLineEdit *>(receiver) : nullptr;
        if (!edit || !holdsNumber(edit))
            return false;
        auto *field = qobject_cast<QAbstractSpinBox *>(edit->parentWidget());
        field ? field->selectAll() : edit->selectAll(); // a field leaves out its unit
        m_edit = edit;
        m_isHeld = true;
        m_second.start();
        return true;
    }

private:
    /// Elsewhere than in a field for numbers, "3 days" are words.
    static bool holdsNumber(const QLineEdit *edit)
    {
        static const QRegularExpression number(QStringLiteral("^\\s*[+-]?[0-9][0-9.,]*\\s*[^0-9\\s]*\\s*$"));
        static const QRegularExpression point(QStringLiteral("[0-9][.,][0-9]"));
        return number.match(edit->text()).hasMatch() && (qobject_cast<QAbstractSpinBox *>(edit->parentWidget()) || point.match(edit->text()).hasMatch());
    }

    QPointer<QWidget> m_edit;
    QElapsedTimer m_second;
    bool m_isHeld = false; ///< a hand that trembles marks nothing else
};
