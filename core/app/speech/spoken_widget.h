#pragma once
// A widget that speaks, as readers find it: a child for each part, and below that with the caret its text.
#include "core/app/speech/speaking.h"

#include <QAccessibleWidget>

#include <map>
#include <memory>

/// An object as readers know it: by a number. They keep what they heard of it for ever, so what sounds different needs another
/// object, and no number may come back at once, as it would with the toolkit.
class KnownObject {
public:
    KnownObject() = default;
    /// Takes the object over.
    explicit KnownObject(QAccessibleInterface *object);
    ~KnownObject() { forget(m_id); }
    KnownObject(KnownObject &&other) noexcept;
    KnownObject &operator=(KnownObject &&other) noexcept;

    QAccessibleInterface *get() const { return m_object; }
    QAccessible::Id id() const { return m_id; }
    explicit operator bool() const { return m_object; }

    /// Deletes whatever has that number.
    static void forget(QAccessible::Id id);
    /// The toolkit gives the latest number out again when its object has gone, a dialog perhaps. So before each new object one that
    /// says nothing takes it.
    static void takeFreeNumber();

private:
    QAccessibleInterface *m_object = nullptr;
    QAccessible::Id m_id = 0;
};

class SpokenWidget final : public QAccessibleWidget {
public:
    SpokenWidget(QWidget *widget, std::unique_ptr<Speaking> speaking);

    const Speaking &speaking() const { return *m_speaking; }
    Speaking &speaking() { return *m_speaking; }
    bool hasFocus() const;
    QPoint mapToGlobal(const QPoint &point) const;
    QRect caretPlace() const;

    /// The text that is written, else the part where the keys are, else the widget itself.
    QAccessibleInterface *withKeys();
    /// Tells what was typed, selected and where the caret went since the last call.
    void tellWriting();
    /// The measures of the part with the keys that have changed since the last call.
    QString newMeasures();
    /// Empty within one line: that much readers tell by themselves.
    QString selectionInWords() const;
    /// Others may have written there while the keys were elsewhere.
    void noteWriting();
    /// As it was told.
    const WrittenText &writing() const { return m_writing; }
    /// What the text stands below.
    QAccessibleInterface *placeOfText() const;
    /// The text, or null where it doesn't stand below that.
    QAccessibleInterface *textBelow(const QAccessibleInterface *place) const;

    QString text(QAccessible::Text kind) const override;
    QAccessible::Role role() const override { return m_speaking->role(); }
    QAccessible::State state() const override;
    int childCount() const override;
    QAccessibleInterface *child(int index) const override;
    QAccessibleInterface *childAt(int x, int y) const override;
    int indexOfChild(const QAccessibleInterface *child) const override;

private:
    QAccessibleInterface *part(int index) const;
    void leaveText();

    std::unique_ptr<Speaking> m_speaking;
    mutable std::map<int, KnownObject> m_parts; ///< those that somebody asked for
    KnownObject m_text;
    QAccessible::Id m_withKeys = 0, m_hadKeys = 0; ///< parts
    mutable KnownObject m_before; ///< what had the keys until now: readers go on asking for it, and say nothing without an answer
    QAccessible::Id m_textPlace = 0;
    WrittenText m_writing;
    QStringList m_measures;
};
