#pragma once
#include <QAbstractSpinBox>
#include <QApplication>
#include <QElapsedTimer>
#include <QEvent>
#include <QLineEdit>

/// Two or three clicks mark the number, also on its unit: what is typed next replaces it and never joins it.
class NumberClicks : public QObject {
public:
    NumberClicks(QAbstractSpinBox *field, QLineEdit *edit)
        : QObject(field)
        , m_field(field)
    {
        edit->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        const bool isThird = event->type() == QEvent::MouseButtonPress && m_second.isValid() && !m_second.hasExpired(QApplication::doubleClickInterval());
        if (event->type() == QEvent::MouseButtonRelease)
            m_isHeld = false;
        if (event->type() == QEvent::MouseMove)
            return m_isHeld;
        if (event->type() != QEvent::MouseButtonDblClick && !isThird)
            return false;
        m_field->selectAll();
        m_isHeld = true;
        m_second.start();
        return true;
    }

private:
    QAbstractSpinBox *m_field;
    QElapsedTimer m_second;
    bool m_isHeld = false; ///< a hand that trembles marks nothing else
};
