/*
 * Gives readers something to hear for two controls of the toolkit. A combo box that can't be typed
 * in becomes a group with one part, named by its current entry; speakingOf is registered for that
 * as the program loads. SpokenField stands for a QLineEdit and asks it afresh in each call, so it
 * has no copy that could grow old. Writing goes back to the field: insertText, deleteText and
 * setText for the value all end in replaceText, which does the check for read-only.
 */
#include "core/app/speech/spoken_field.h"

#include "core/app/speech/speech.h"

#include <QComboBox>
#include <QLineEdit>

namespace {

/// A box with a list. Its value is what has the keys: readers look for it among the entries, where the toolkit marks none.
class SpokenChoice final : public Speaking {
public:
    explicit SpokenChoice(QComboBox *box)
        : m_box(box)
    {
    }
    QAccessible::Role role() const override { return QAccessible::Grouping; }
    int partCount() const override { return 1; }
    SpokenPart part(int) const override
    {
        SpokenPart part;
        part.name = m_box->currentText();
        // With no entry chosen the part would be mute, so it is called like the box.
        if (part.name.isEmpty())
            part.name = QAccessible::queryAccessibleInterface(m_box)->text(QAccessible::Name);
        part.role = QAccessible::ComboBox;
        part.isEnabled = m_box->isEnabled();
        part.place = m_box->rect();
        return part;
    }
    int currentPart() const override { return 0; }

private:
    QComboBox *const m_box;
};

/// Where people can type, the toolkit tells what they do.
std::unique_ptr<Speaking> speakingOf(QWidget *widget)
{
    // Nothing checks this cast: register the function for QComboBox and what derives from it only.
    auto *box = static_cast<QComboBox *>(widget);
    return box->isEditable() ? nullptr : std::make_unique<SpokenChoice>(box);
}

const bool speaks = speech::add(QComboBox::staticMetaObject, speakingOf);

}

SpokenField::SpokenField(QLineEdit *field)
    : QAccessibleWidget(field, QAccessible::EditableText)
{
}

QLineEdit *SpokenField::field() const
{
    return static_cast<QLineEdit *>(widget());
}

QString SpokenField::text(QAccessible::Text kind) const
{
    if (kind == QAccessible::Value)
        return field()->displayText();
    const QString text = QAccessibleWidget::text(kind);
    return text.isEmpty() && kind == QAccessible::Description ? field()->placeholderText() : text;
}

void SpokenField::setText(QAccessible::Text kind, const QString &text)
{
    if (kind == QAccessible::Value)
        replaceText(0, characterCount(), text);
    else
        QAccessibleWidget::setText(kind, text);
}

QAccessible::State SpokenField::state() const
{
    QAccessible::State state = QAccessibleWidget::state();
    state.selectableText = true;
    state.editable = !field()->isReadOnly();
    state.readOnly = field()->isReadOnly();
    state.passwordEdit = field()->echoMode() != QLineEdit::Normal;
    state.supportsAutoCompletion = field()->completer() != nullptr;
    return state;
}

void *SpokenField::interface_cast(QAccessible::InterfaceType type)
{
    switch (type) {
    case QAccessible::TextInterface: return static_cast<QAccessibleTextInterface *>(this);
    case QAccessible::EditableTextInterface: return static_cast<QAccessibleEditableTextInterface *>(this);
    default: return QAccessibleWidget::interface_cast(type);
    }
}

void SpokenField::selection(int, int *start, int *end) const
{
    *start = *end = 0;
    // Without a selection the field answers -1, so the zeros from above stay.
    if (field()->hasSelectedText()) {
        *start = field()->selectionStart();
        *end = field()->selectionEnd();
    }
}

int SpokenField::selectionCount() const
{
    return field()->hasSelectedText();
}

void SpokenField::addSelection(int start, int end)
{
    // A line edit has a single selection, so adding one replaces it.
    setSelection(0, start, end);
}

void SpokenField::removeSelection(int)
{
    field()->deselect();
}

void SpokenField::setSelection(int, int start, int end)
{
    // The field wants a length, not an end: 2 to 5 becomes start 2, length 3.
    field()->setSelection(start, end - start);
}

int SpokenField::cursorPosition() const
{
    return field()->cursorPosition();
}

void SpokenField::setCursorPosition(int position)
{
    field()->setCursorPosition(position);
}

QString SpokenField::text(int start, int end) const
{
    return field()->displayText().mid(start, end - start); // dots for passwords
}

int SpokenField::characterCount() const
{
    return field()->displayText().size();
}

QRect SpokenField::characterRect(int offset) const
{
    // The field tells the place of its caret only. For other letters the whole field has to do.
    if (offset != cursorPosition())
        return rect();
    const QRect caret = field()->inputMethodQuery(Qt::ImCursorRectangle).toRect();
    return QRect(field()->mapToGlobal(caret.topLeft()), caret.size());
}

int SpokenField::offsetAtPoint(const QPoint &point) const
{
    return field()->cursorPositionAt(field()->mapFromGlobal(point));
}

void SpokenField::scrollToSubstring(int start, int)
{
    field()->setCursorPosition(start);
}

QString SpokenField::attributes(int, int *start, int *end) const
{
    *start = 0;
    *end = characterCount();
    // One stretch from the first letter to the last, whatever the offset: a line edit has no
    // formats within its text.
    return {};
}

void SpokenField::deleteText(int start, int end)
{
    replaceText(start, end, {});
}

void SpokenField::insertText(int offset, const QString &text)
{
    replaceText(offset, offset, text);
}

void SpokenField::replaceText(int start, int end, const QString &text)
{
    // Read-only stops people, not insert() called from code, so it is checked here.
    if (field()->isReadOnly())
        return;
    // insert() replaces what is selected. With an empty text that is how deleteText removes.
    field()->setSelection(start, end - start);
    // Nothing to replace: insert() then goes by the cursor. insertText at 3 arrives as start 3,
    // end 3, and the cursor must be at 3 first.
    if (start == end)
        field()->setCursorPosition(start);
    field()->insert(text);
}
