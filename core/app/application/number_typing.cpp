/*
 * Gives fields for numbers a rewritten event when withUsualDigits changes what a key press, a
 * paste or an input method brings. Null means that nothing needs rewriting and the original event
 * stands; otherwise the caller owns the new one.
 */
#include "core/app/application/number_typing.h"

#include "core/runtime/typed_number.h"

#include <QAbstractSpinBox>
#include <QClipboard>
#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QLineEdit>

/// Others have no signs that they refuse.
static bool takesNumbers(const QWidget *field)
{
    // A spin box is known by itself or by the line edit inside it; any other line edit needs a
    // validator to count.
    const auto *edit = qobject_cast<const QLineEdit *>(field);
    return qobject_cast<const QAbstractSpinBox *>(edit ? edit->parentWidget() : field) || (edit && edit->validator());
}

std::unique_ptr<QEvent> eventWithUsualDigits(const QWidget *field, const QEvent &event)
{
    if ((event.type() != QEvent::KeyPress && event.type() != QEvent::InputMethod) || !takesNumbers(field))
        return nullptr;
    if (event.type() == QEvent::KeyPress) {
        const auto &key = static_cast<const QKeyEvent &>(event);
        const bool isPaste = const_cast<QKeyEvent &>(key).matches(QKeySequence::Paste);
        const QString typed = isPaste ? QGuiApplication::clipboard()->text() : key.text(), usual = withUsualDigits(typed);
        if (usual == typed)
            return nullptr;
        if (!isPaste)
            return std::make_unique<QKeyEvent>(key.type(), key.key(), key.modifiers(), usual, key.isAutoRepeat(), ushort(key.count()));
        // A key event would make the field read the clipboard itself and get the old digits, so
        // the rewritten text comes as committed input.
        auto pasted = std::make_unique<QInputMethodEvent>();
        pasted->setCommitString(usual);
        return pasted;
    }
    const auto &composed = static_cast<const QInputMethodEvent &>(event);
    const QString shown = withUsualDigits(composed.preeditString()), done = withUsualDigits(composed.commitString());
    if (shown == composed.preeditString() && done == composed.commitString())
        return nullptr;
    auto usual = std::make_unique<QInputMethodEvent>(shown, composed.attributes());
    // Without the replacement range, the new text would be inserted beside what it is to replace.
    usual->setCommitString(done, composed.replacementStart(), composed.replacementLength());
    return usual;
}
