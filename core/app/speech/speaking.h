#pragma once
// What a widget that paints its contents says of them to people who hear the screen.
#include <QAccessible>
#include <QRect>
#include <QStringList>

#include <optional>

/// One of the things that it shows.
struct SpokenPart {
    QString name, detail;
    QAccessible::Role role = QAccessible::ListItem;
    bool isSelected = false, isEnabled = true;
    std::optional<bool> isOpen {}; ///< of what can be folded
    QRect place; ///< in the widget
    QStringList measures; ///< such as its width; heard alone when they change

    /// Whoever has heard one has heard both.
    bool soundsLike(const SpokenPart &other) const { return name == other.name && detail == other.detail && role == other.role && isOpen == other.isOpen; }
};

/// The text that has the caret. Each paragraph ends with a line break.
struct WrittenText {
    const void *of = nullptr; ///< tells texts apart and is never looked into; null: nobody writes
    QString name, text;
    int anchor = 0, caret = 0;
    bool isReadOnly = false;

    int start() const { return qMin(anchor, caret); }
    int end() const { return qMax(anchor, caret); }
};

/// Answers from model and view, whenever somebody asks; nobody reports a change.
class Speaking {
public:
    virtual ~Speaking() = default;

    /// Of the whole widget; empty: its accessible name.
    virtual QString name() const { return {}; }
    virtual QAccessible::Role role() const { return QAccessible::List; }
    /// Adds whether it is open, and the like.
    virtual void tellState(QAccessible::State *) const { }
    virtual int partCount() const = 0;
    /// Readers ask often: one part, not all.
    virtual SpokenPart part(int index) const = 0;
    /// Where the keys are; -1: nowhere.
    virtual int currentPart() const = 0;

    virtual WrittenText editedText() const { return {}; }
    /// The line that shows a position of it, without what follows on the next one.
    virtual void lineAt(int position, int *start, int *end) const { }
    /// How the letters around a position look, as IAccessible2 spells it ("font-weight:bold;invalid:spelling;").
    virtual QString formatsAt(int position, int *start, int *end) const { return {}; }
    virtual void select(int anchor, int caret) { }
};
