/*
 * Makes a tree of accessible objects from what a Speaking tells: the widget, its parts, and one
 * text while something is written. Objects for parts are made when asked for and kept as long as
 * they sound the same; KnownObject ties each to its number in the toolkit's registry. withKeys()
 * brings the current part and the text up to date, and the methods that tell changes build on what
 * it left. Readers see the words in m_writing, while lines and formats come straight from the
 * Speaking, so ranges are cut to fit. What just lost the keys stays in m_before for a while and
 * can still answer.
 */
#include "core/app/speech/spoken_widget.h"

#include <QCoreApplication>
#include <QWidget>

#include <optional>
#include <utility>

namespace {

/// What parts and texts have in common: no object of the toolkit stands behind them.
class InnerObject : public QAccessibleInterface {
public:
    explicit InnerObject(SpokenWidget *owner)
        : m_owner(owner)
    {
    }
    // Parts and texts are valid as long as their widget is. The placeholder from takeFreeNumber
    // has no owner and counts as valid.
    bool isValid() const override { return !m_owner || m_owner->isValid(); }
    QObject *object() const override { return nullptr; }
    QWindow *window() const override { return m_owner ? m_owner->window() : nullptr; }
    QAccessibleInterface *childAt(int, int) const override { return nullptr; }
    QAccessibleInterface *parent() const override { return m_owner; }
    QAccessibleInterface *child(int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface *) const override { return -1; }
    QString text(QAccessible::Text) const override { return {}; }
    void setText(QAccessible::Text, const QString &) override { }
    QRect rect() const override { return {}; }
    QAccessible::Role role() const override { return QAccessible::NoRole; }
    QAccessible::State state() const override { return {}; }

protected:
    SpokenWidget *const m_owner;
};

// Answers from a copy of the part, taken when SpokenWidget::part last looked at that index.
// Whether it has the keys, and whether a text is below it, is asked of the owner each time.
class PartObject final : public InnerObject {
public:
    PartObject(SpokenWidget *owner, int index, const SpokenPart &part)
        : InnerObject(owner)
        , m_index(index)
        , m_part(part)
    {
    }
    int index() const { return m_index; }
    const SpokenPart &part() const { return m_part; }
    void update(const SpokenPart &part) { m_part = part; }
    /// Another one has come for it. Readers take what has the same name at the same place for the same, and say nothing.
    void leave() { m_part.place = {}; }

    QAccessibleInterface *child(int index) const override { return index == 0 ? m_owner->textBelow(this) : nullptr; }
    int childCount() const override { return m_owner->textBelow(this) ? 1 : 0; }
    int indexOfChild(const QAccessibleInterface *child) const override { return child && child == m_owner->textBelow(this) ? 0 : -1; }
    QString text(QAccessible::Text kind) const override
    {
        return kind == QAccessible::Name ? m_part.name : kind == QAccessible::Description ? m_part.detail : QString();
    }
    // The place is kept relative to the widget, while readers want the screen. After leave() this
    // is an empty rectangle at the widget's corner.
    QRect rect() const override { return QRect(m_owner->mapToGlobal(m_part.place.topLeft()), m_part.place.size()); }
    QAccessible::Role role() const override { return m_part.role; }
    QAccessible::State state() const override
    {
        QAccessible::State state;
        state.selectable = state.focusable = true;
        state.selected = m_part.isSelected;
        state.disabled = !m_part.isEnabled;
        state.expandable = m_part.isOpen.has_value();
        // An empty isOpen equals neither true nor false, so a part that doesn't fold is neither
        // expanded nor collapsed.
        state.expanded = m_part.isOpen == true;
        state.collapsed = m_part.isOpen == false;
        state.invisible = m_owner->state().invisible;
        // If a text is written in this part, that text has the focus. Both claiming it would leave
        // readers with two.
        state.focused = m_owner->hasFocus() && m_owner->speaking().currentPart() == m_index && !m_owner->textBelow(this);
        return state;
    }

private:
    const int m_index;
    SpokenPart m_part;
};

// Has no words of its own while it is in use: they are the owner's m_writing. Only leave() gives
// it a copy, so that it goes on with its last words when m_writing belongs to the next text.
class TextObject final : public InnerObject, public QAccessibleTextInterface {
public:
    using InnerObject::InnerObject;

    /// Another one has the keys. Readers would take that for the same if both sounded alike.
    void leave(const WrittenText &last) { m_past = last; }

    QAccessibleInterface *parent() const override { return m_owner->placeOfText(); }
    QString text(QAccessible::Text kind) const override { return kind == QAccessible::Name ? writing().name : QString(); }
    QRect rect() const override { return parent()->rect(); }
    QAccessible::Role role() const override { return QAccessible::EditableText; }
    QAccessible::State state() const override
    {
        QAccessible::State state;
        state.focusable = state.multiLine = state.selectableText = true;
        state.editable = !writing().isReadOnly;
        state.readOnly = writing().isReadOnly;
        state.focused = m_owner->hasFocus();
        state.invisible = m_owner->state().invisible;
        return state;
    }
    void *interface_cast(QAccessible::InterfaceType type) override
    {
        return type == QAccessible::TextInterface ? static_cast<QAccessibleTextInterface *>(this) : nullptr;
    }

    void selection(int, int *start, int *end) const override
    {
        *start = writing().start();
        *end = writing().end();
    }
    int selectionCount() const override { return writing().anchor != writing().caret; }
    // Only asks the Speaking to select. What readers get from here changes with the next
    // noteWriting or tellWriting.
    void addSelection(int start, int end) override { m_owner->speaking().select(start, end); }
    // An empty selection at the caret is none, and the caret stays where it is.
    void removeSelection(int) override { setCursorPosition(cursorPosition()); }
    void setSelection(int, int start, int end) override { m_owner->speaking().select(start, end); }
    int cursorPosition() const override { return writing().caret; }
    void setCursorPosition(int position) override { m_owner->speaking().select(position, position); }
    QString text(int start, int end) const override { return writing().text.mid(start, end - start); }
    int characterCount() const override { return writing().text.size(); }
    QRect characterRect(int offset) const override { return offset == cursorPosition() ? m_owner->caretPlace() : rect(); }
    int offsetAtPoint(const QPoint &) const override { return -1; }
    void scrollToSubstring(int, int) override { }

    QString textAtOffset(int offset, QAccessible::TextBoundaryType unit, int *start, int *end) const override
    {
        // The toolkit takes whole paragraphs for lines.
        if (unit != QAccessible::LineBoundary)
            return QAccessibleTextInterface::textAtOffset(offset, unit, start, end);
        // A negative offset means the end of the text.
        return lineAt(offset < 0 ? characterCount() : offset, start, end);
    }
    QString textBeforeOffset(int offset, QAccessible::TextBoundaryType unit, int *start, int *end) const override
    {
        if (unit != QAccessible::LineBoundary)
            return QAccessibleTextInterface::textBeforeOffset(offset, unit, start, end);
        lineAt(offset, start, end);
        // The letter before a line's start belongs to the line before: if this one is 10 to 20,
        // ask at 9. A line that starts at 0 has none before it.
        return *start > 0 ? lineAt(*start - 1, start, end) : noLine(start, end);
    }
    QString textAfterOffset(int offset, QAccessible::TextBoundaryType unit, int *start, int *end) const override
    {
        if (unit != QAccessible::LineBoundary)
            return QAccessibleTextInterface::textAfterOffset(offset, unit, start, end);
        lineAt(offset, start, end);
        // The end is one past the last letter, so it is where the next line starts: after 10 to
        // 20, ask at 20.
        return *end < characterCount() ? lineAt(*end, start, end) : noLine(start, end);
    }
    QString attributes(int offset, int *start, int *end) const override
    {
        *start = 0;
        *end = characterCount();
        // The whole text was set as the range beforehand, which holds if formatsAt leaves start
        // and end alone.
        const QString formats = m_owner->speaking().formatsAt(qBound(0, offset, characterCount()), start, end);
        fit(start, end);
        return formats;
    }

private:
    const WrittenText &writing() const { return m_past ? *m_past : m_owner->writing(); }
    /// What was typed a moment ago is known to the view, but wasn't told yet.
    void fit(int *start, int *end) const
    {
        *start = qBound(0, *start, characterCount());
        *end = qBound(*start, *end, characterCount());
    }
    QString lineAt(int offset, int *start, int *end) const
    {
        *start = 0;
        *end = characterCount();
        m_owner->speaking().lineAt(qBound(0, offset, characterCount()), start, end);
        // If readers know 10 letters and the view already has 12, a line from 0 to 12 is cut to 0
        // to 10. Otherwise they would get positions beyond characterCount().
        fit(start, end);
        return text(*start, *end);
    }
    static QString noLine(int *start, int *end)
    {
        *start = *end = -1;
        return {};
    }

    std::optional<WrittenText> m_past;
};

}

// ---- Numbers ----

KnownObject::KnownObject(QAccessibleInterface *object)
    : m_object(object)
{
    // A number that has become free may be given out again, and readers may still connect it with
    // the object that had it. The placeholder takes such a number first, so that the new object
    // gets another.
    takeFreeNumber();
    // From here on the registry owns the object: deleteAccessibleInterface frees the number and
    // deletes the object with it.
    m_id = QAccessible::registerAccessibleInterface(object);
}

// The other one is left with number 0, which forget() passes over, so the object isn't given up
// twice.
KnownObject::KnownObject(KnownObject &&other) noexcept
    : m_object(std::exchange(other.m_object, nullptr))
    , m_id(std::exchange(other.m_id, 0))
{
}

KnownObject &KnownObject::operator=(KnownObject &&other) noexcept
{
    // Swapped, not given up: what was held here goes to the other one. part() and leaveText() hand
    // over the former m_before in this way.
    std::swap(m_object, other.m_object);
    std::swap(m_id, other.m_id);
    return *this;
}

void KnownObject::forget(QAccessible::Id id)
{
    if (!id)
        return;
    // Before the deletion, so that the number freed below is no longer the one given out last.
    takeFreeNumber();
    QAccessible::deleteAccessibleInterface(id);
}

void KnownObject::takeFreeNumber()
{
    static QAccessible::Id latest = 0;
    // One placeholder serves the whole program. The new one is registered while the old still has
    // its number, so they differ: with the old at 7, the new one gets, say, 8, and then 7 is
    // freed. When the application closes down, no new one is made and the last is deleted.
    const QAccessible::Id before = std::exchange(latest, QCoreApplication::closingDown() ? 0 : QAccessible::registerAccessibleInterface(new InnerObject(nullptr)));
    if (before)
        QAccessible::deleteAccessibleInterface(before);
}

// ---- The widget ----

SpokenWidget::SpokenWidget(QWidget *widget, std::unique_ptr<Speaking> speaking)
    : QAccessibleWidget(widget)
    , m_speaking(std::move(speaking))
{
}

bool SpokenWidget::hasFocus() const
{
    // Parts and texts ask this too, perhaps after the widget has gone: widget() is null then.
    return isValid() && widget()->hasFocus();
}

QPoint SpokenWidget::mapToGlobal(const QPoint &point) const
{
    return widget()->mapToGlobal(point);
}

QRect SpokenWidget::caretPlace() const
{
    const QRect caret = widget()->inputMethodQuery(Qt::ImCursorRectangle).toRect();
    return QRect(mapToGlobal(caret.topLeft()), caret.size());
}

// Hands out the same object for an index while the part there sounds alike, so readers don't take
// a mere move for something new. The index must be from 0 to below partCount(): withKeys and child
// check that, this doesn't.
QAccessibleInterface *SpokenWidget::part(int index) const
{
    const SpokenPart now = m_speaking->part(index);
    KnownObject &known = m_parts[index];
    auto *part = static_cast<PartObject *>(known.get());
    if (part && part->part().soundsLike(now)) {
        part->update(now);
        return part;
    }
    // The new object is registered while the old one still exists, so the two can't share a
    // number.
    KnownObject before = std::exchange(known, KnownObject(new PartObject(const_cast<SpokenWidget *>(this), index, now)));
    // Readers may still ask about the one that has or had the keys, so it is kept in m_before.
    // Others go when this method returns.
    if (before && (before.id() == m_withKeys || before.id() == m_hadKeys)) {
        static_cast<PartObject *>(before.get())->leave();
        m_before = std::move(before);
    }
    return known.get();
}

void SpokenWidget::leaveText()
{
    if (!m_text)
        return;
    // Before m_writing changes: the old object would otherwise answer with the words of the next
    // text.
    static_cast<TextObject *>(m_text.get())->leave(m_writing);
    m_before = std::exchange(m_text, KnownObject());
}

// Finds who has the keys: the text that is being written, else the current part, else the widget
// itself. Call it before noteWriting and tellWriting, which do nothing until it has made a text.
QAccessibleInterface *SpokenWidget::withKeys()
{
    const int current = m_speaking->currentPart();
    QAccessibleInterface *place = current >= 0 && current < m_speaking->partCount() ? part(current) : this;
    WrittenText now = m_speaking->editedText();
    if (!now.of) {
        leaveText();
        m_writing = {};
        // Only a real change moves the numbers on. After 5 and then 6, asking again at 6 must
        // leave 5 in m_hadKeys, or part() would no longer know whom to keep.
        if (const QAccessible::Id id = QAccessible::uniqueId(place); id != m_withKeys)
            m_hadKeys = std::exchange(m_withKeys, id);
        return place;
    }
    // A text at another place, of another origin or with another name is a new object. If all are
    // the same, m_writing stays as it was, because tellWriting needs the old words to find the
    // difference.
    if (!m_text || m_textPlace != QAccessible::uniqueId(place) || m_writing.of != now.of || m_writing.name != now.name) {
        leaveText();
        m_writing = std::move(now);
        m_textPlace = QAccessible::uniqueId(place);
        m_text = KnownObject(new TextObject(this));
    }
    return m_text.get();
}

QAccessibleInterface *SpokenWidget::placeOfText() const
{
    // Looked up by number, as the part may have been replaced and deleted since. The widget then
    // takes its place, so the answer is never null.
    QAccessibleInterface *place = QAccessible::accessibleInterface(m_textPlace);
    return place ? place : const_cast<SpokenWidget *>(this);
}

QAccessibleInterface *SpokenWidget::textBelow(const QAccessibleInterface *place) const
{
    return m_text && placeOfText() == place ? m_text.get() : nullptr;
}

// Tells which measures of the current part differ from those at the last call, compared by
// position: after "10 wide, 5 high", "12 wide, 5 high" gives "12 wide". The part's copy is read,
// so withKeys has to refresh it first. If there was nothing to compare with, nothing is told.
QString SpokenWidget::newMeasures()
{
    const auto known = m_parts.find(m_speaking->currentPart());
    // Shapes grow with the text that is written in them.
    const bool isTold = known != m_parts.end() && known->second && !m_text;
    const QStringList before = std::exchange(m_measures, isTold ? static_cast<PartObject *>(known->second.get())->part().measures : QStringList());
    QStringList changed;
    for (int i = 0; i < qMin(before.size(), m_measures.size()); ++i) {
        if (before.at(i) != m_measures.at(i))
            changed.append(m_measures.at(i));
    }
    return changed.join(QLatin1String(", "));
}

QString SpokenWidget::selectionInWords() const
{
    int start = 0, end = 0;
    m_speaking->lineAt(m_writing.caret, &start, &end);
    const int selected = m_writing.end() - m_writing.start();
    // Nothing is told of a selection within the caret's line, with one letter more for its line
    // break. In a line from 0 to 10, a selection from 0 to 11 is passed over, while 0 to 12 is
    // told as "12 letters selected".
    const bool isKnown = !m_text || !selected || (start <= m_writing.start() && m_writing.end() <= end + 1);
    if (isKnown)
        return {};
    const bool isAll = selected >= m_writing.text.size() - 1; // without the last line break
    return isAll ? QCoreApplication::translate("SpokenView", "All text selected") : QCoreApplication::translate("SpokenView", "%1 letters selected").arg(selected);
}

// Takes over the present words without telling them, so that the next tellWriting starts from
// here.
void SpokenWidget::noteWriting()
{
    if (m_text)
        m_writing = m_speaking->editedText();
}

void SpokenWidget::tellWriting()
{
    if (!m_text)
        return;
    // Replaced before any event goes out: readers ask the text object while they are being told,
    // and must find the new words.
    const WrittenText before = std::exchange(m_writing, m_speaking->editedText());
    const WrittenText &now = m_writing;
    if (before.text != now.text) {
        int start = 0, endBefore = before.text.size(), endNow = now.text.size();
        while (start < qMin(endBefore, endNow) && before.text.at(start) == now.text.at(start))
            ++start;
        // Neither end may go below start, or a letter would count twice. From "letter" to "leter"
        // the first three match, then "er" from the back, which leaves 3 to 4 before and 3 to 3
        // now: one "t" removed, nothing inserted. Changes at two places are told as one stretch
        // that covers both.
        while (endBefore > start && endNow > start && before.text.at(endBefore - 1) == now.text.at(endNow - 1))
            --endBefore, --endNow;
        QAccessibleTextUpdateEvent changed(m_text.get(), start, before.text.mid(start, endBefore - start), now.text.mid(start, endNow - start));
        changed.setCursorPosition(now.caret);
        QAccessible::updateAccessibility(&changed);
    }
    if (before.caret != now.caret) {
        QAccessibleTextCursorEvent moved(m_text.get(), now.caret);
        QAccessible::updateAccessibility(&moved);
    }
    const bool wasSelected = before.anchor != before.caret, isSelected = now.anchor != now.caret;
    // Told when a selection appears, goes or changes its ends. A caret that moves without one
    // causes no event here.
    if (wasSelected != isSelected || (isSelected && (before.start() != now.start() || before.end() != now.end()))) {
        QAccessibleTextSelectionEvent selected(m_text.get(), now.start(), now.end());
        QAccessible::updateAccessibility(&selected);
    }
}

QString SpokenWidget::text(QAccessible::Text kind) const
{
    const QString name = kind == QAccessible::Name ? m_speaking->name() : QString();
    return name.isEmpty() ? QAccessibleWidget::text(kind) : name;
}

QAccessible::State SpokenWidget::state() const
{
    QAccessible::State state = QAccessibleWidget::state();
    // One of the parts has them.
    state.focused = state.focused && m_speaking->currentPart() < 0 && !m_text;
    // Last, so that the Speaking can overrule what was set above.
    m_speaking->tellState(&state);
    return state;
}

int SpokenWidget::childCount() const
{
    return m_speaking->partCount() + (textBelow(this) ? 1 : 0) + QAccessibleWidget::childCount();
}

// Parts come first, then the text if it is directly below the widget, then the toolkit's children.
// With 3 parts and a text, 3 is the text and 4 is the toolkit's child 0. childCount and
// indexOfChild must keep to the same order.
QAccessibleInterface *SpokenWidget::child(int index) const
{
    const int parts = m_speaking->partCount();
    if (index < parts)
        return index < 0 ? nullptr : part(index);
    QAccessibleInterface *text = textBelow(this);
    return text && index == parts ? text : QAccessibleWidget::child(index - parts - (text ? 1 : 0));
}

QAccessibleInterface *SpokenWidget::childAt(int x, int y) const
{
    // Where children overlap, the first one wins, so parts come before the widgets within.
    for (int i = 0, count = childCount(); i < count; ++i) {
        QAccessibleInterface *each = child(i);
        if (each && !each->state().invisible && each->rect().contains(x, y))
            return each;
    }
    return nullptr;
}

int SpokenWidget::indexOfChild(const QAccessibleInterface *child) const
{
    const int parts = m_speaking->partCount();
    // Goes by the index it was made for, not by address, so a part that was replaced still finds
    // its place, unless there are fewer parts now.
    if (const auto *part = dynamic_cast<const PartObject *>(child))
        return part->index() < parts ? part->index() : -1;
    QAccessibleInterface *text = textBelow(this);
    if (text && text == child)
        return parts;
    const int index = QAccessibleWidget::indexOfChild(child);
    // The toolkit's -1 has to stay -1 and not be shifted into a valid index.
    return index < 0 ? -1 : parts + (text ? 1 : 0) + index;
}
