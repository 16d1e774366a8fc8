#include "core/app/speech/speech.h"

#include "core/app/dialog/key_order.h"
#include "core/app/speech/spoken_field.h"
#include "core/app/speech/spoken_widget.h"
#include "core/runtime/text_table.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractScrollArea>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QHash>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QSet>
#include <QTabBar>
#include <QTreeView>

#include <private/qguiapplication_p.h>
#include <qpa/qplatformaccessibility.h>
#include <qpa/qplatformintegration.h>

#include <algorithm>
#include <array>
#include <utility>

namespace {

QHash<QString, speech::Maker> &makers()
{
    static QHash<QString, speech::Maker> all;
    return all;
}

/// What the toolkit takes for a window, or for nothing special. Readers drop whatever happens in a window that is never
/// active, such as docks, frames of documents and popups.
class Frame final : public QAccessibleWidget {
public:
    using QAccessibleWidget::QAccessibleWidget;

    QAccessible::Role role() const override
    {
        const Qt::WindowType type = widget()->windowType();
        const bool isWindow = widget()->isWindow() && type != Qt::Popup && type != Qt::ToolTip;
        return isWindow ? QAccessible::Window : QAccessibleWidget::role();
    }
    QString text(QAccessible::Text kind) const override
    {
        const QString own = QAccessibleWidget::text(kind);
        return own.isEmpty() && kind == QAccessible::Name ? widget()->windowTitle() : own;
    }
};

/// Null for one that is being destroyed: that would be remembered.
template <class Object> QAccessibleInterface *ifAlive(std::unique_ptr<Object> made)
{
    return made->isValid() ? made.release() : nullptr;
}

/// Asked for the class of an object, then for each one above it.
QAccessibleInterface *make(const QString &className, QObject *object)
{
    auto *widget = qobject_cast<QWidget *>(object);
    if (!widget)
        return nullptr;
    if (className == QLatin1String(object->metaObject()->className()))
        KnownObject::takeFreeNumber();
    if (const speech::Maker maker = makers().value(className)) {
        auto speaking = maker(widget);
        return speaking ? ifAlive(std::make_unique<SpokenWidget>(widget, std::move(speaking))) : nullptr;
    }
    if (auto *line = qobject_cast<QLineEdit *>(object); line && className == QLatin1String("QLineEdit") && line->objectName() != QLatin1String("qt_spinbox_lineedit"))
        return ifAlive(std::make_unique<SpokenField>(line));
    // Docks and documents have names that are worth to be heard.
    static const std::map<QString, QAccessible::Role> frames { { "QKeySequenceEdit", QAccessible::HotkeyField }, { "QDockWidget", QAccessible::Pane }, { "QMdiSubWindow", QAccessible::Pane },
        { "QMainWindow", QAccessible::Client }, { "QMdiArea", QAccessible::Client }, { "QFrame", QAccessible::Client }, { "QStackedWidget", QAccessible::Client }, { "QWidget", QAccessible::Client } };
    const auto frame = frames.find(className);
    return frame == frames.end() ? nullptr : ifAlive(std::make_unique<Frame>(widget, frame->second));
}

/// Of what readers heard last.
struct Heard {
    QAccessible::Id id = 0;
    QPointer<QObject> of; ///< the widget or menu entry that it belongs to
    QString words;
    QString text; ///< of a field with several lines
} s_heard;

QString s_unlessHeard;
bool s_isRefreshing = false;
QAccessible::UpdateHandler s_former = nullptr; ///< what was there before

QPlatformAccessibility *reader()
{
    return QGuiApplicationPrivate::platformIntegration()->accessibility();
}

QString wordsOf(QAccessibleInterface *object)
{
    // Boxes tell of their values themselves.
    const QString name = object->role() == QAccessible::ComboBox ? QString() : object->text(QAccessible::Name);
    return name + QLatin1Char('\n') + object->text(QAccessible::Description) + QLatin1String(object->state().expanded ? "\n+" : "");
}

QString textOf(QAccessibleInterface *object)
{
    QAccessibleTextInterface *text = object && qobject_cast<QAbstractScrollArea *>(object->object()) ? object->textInterface() : nullptr;
    return text ? text->text(0, text->characterCount()) : QString();
}

void pass(QAccessibleEvent *event)
{
    switch (event->type()) {
    case QAccessible::Focus:
    case QAccessible::TextCaretMoved:
    case QAccessible::TextSelectionChanged:
    case QAccessible::TextUpdated: s_unlessHeard.clear(); break;
    default: break;
    }
    if (s_former)
        s_former(event);
    else
        reader()->notifyAccessibilityUpdate(event);
}

/// Each selected shape changes a hundred buttons, each tab shows as many, and readers are busy with them for seconds. They hear of
/// a change when the keys come to the button. Never looked into.
QSet<const QObject *> s_untold;

bool canWait(const QAccessibleEvent &event)
{
    const auto *widget = qobject_cast<const QWidget *>(event.object());
    // What is being made has no parent yet.
    const bool isWindow = widget && widget->isWindow() && (widget->isVisible() || event.type() == QAccessible::ObjectHide);
    if (!widget || isWindow || widget == QApplication::focusWidget())
        return false;
    switch (event.type()) {
    case QAccessible::NameChanged:
    case QAccessible::DescriptionChanged:
    case QAccessible::ObjectShow:
    case QAccessible::ObjectHide: return true;
    case QAccessible::StateChanged: return static_cast<const QAccessibleStateChangeEvent &>(event).changedStates().disabled;
    case QAccessible::ValueChanged: return qobject_cast<const QComboBox *>(widget); // one that is being made may still become a field
    default: return false;
    }
}

void tellLook(QObject *widget)
{
    QAccessible::State state;
    state.disabled = true;
    QAccessibleStateChangeEvent usable(widget, state);
    QAccessibleEvent shown(widget, QAccessible::ObjectShow), name(widget, QAccessible::NameChanged), description(widget, QAccessible::DescriptionChanged);
    for (QAccessibleEvent *event : std::initializer_list<QAccessibleEvent *> { &shown, &usable, &name, &description })
        pass(event);
}

/// Nobody asks what happens in a field without the keys. One that gets them tells its caret first: readers would take it for
/// known then, and not name it.
bool isOfOtherField(const QAccessibleEvent &event)
{
    const auto *field = qobject_cast<const QWidget *>(event.object());
    switch (event.type()) {
    case QAccessible::TextInserted:
    case QAccessible::TextRemoved:
    case QAccessible::TextUpdated: return field && !field->hasFocus();
    case QAccessible::TextCaretMoved:
    case QAccessible::TextSelectionChanged: return field && (!field->hasFocus() || (field == QApplication::focusWidget() && field != s_heard.of));
    default: return false;
    }
}

/// What people remove from several lines the toolkit tells as so many spaces.
void passChange(QAccessibleEvent *event)
{
    const QString before = std::exchange(s_heard.text, textOf(event->accessibleInterface()));
    if (event->type() == QAccessible::TextRemoved && !before.isEmpty()) {
        const auto *change = static_cast<QAccessibleTextRemoveEvent *>(event);
        QAccessibleTextRemoveEvent removed(event->object(), change->changePosition(), before.mid(change->changePosition(), change->textRemoved().size()));
        pass(&removed);
    } else if (event->type() == QAccessible::TextUpdated && !before.isEmpty()) {
        const auto *change = static_cast<QAccessibleTextUpdateEvent *>(event);
        QAccessibleTextUpdateEvent updated(event->object(), change->changePosition(), before.mid(change->changePosition(), change->textRemoved().size()), change->textInserted());
        pass(&updated);
    } else {
        pass(event);
    }
}

void onUpdate(QAccessibleEvent *event)
{
    if (isOfOtherField(*event))
        return;
    if (canWait(*event)) {
        s_untold.insert(event->object());
        return;
    }
    // Readers go to a window that comes forward, and forget what has the keys in it or in a popup.
    if (event->type() == QAccessible::StateChanged && static_cast<const QAccessibleStateChangeEvent *>(event)->changedStates().active)
        s_heard = {};
    QAccessibleInterface *object = event->accessibleInterface();
    if (event->type() == QAccessible::Focus) {
        // The toolkit knows the widget alone. What has the keys in it is told when they have settled.
        if (!s_isRefreshing && dynamic_cast<SpokenWidget *>(object))
            return;
        // Lists claim the keys whenever their current entry changes.
        if (const auto *list = qobject_cast<QAbstractItemView *>(event->object()); list && !list->hasFocus())
            return;
        s_heard = { QAccessible::uniqueId(object), event->object(), wordsOf(object), textOf(object) };
        if (s_untold.remove(event->object()))
            tellLook(event->object());
    }
    const bool isChange = event->type() == QAccessible::TextInserted || event->type() == QAccessible::TextRemoved || event->type() == QAccessible::TextUpdated;
    if (isChange && event->object() && event->object() == s_heard.of)
        passChange(event);
    else
        pass(event);
}

class Notice final : public QAccessibleInterface {
public:
    explicit Notice(const QString &message)
        : m_message(message)
    {
    }
    bool isValid() const override { return true; }
    QObject *object() const override { return nullptr; }
    QAccessibleInterface *childAt(int, int) const override { return nullptr; }
    QAccessibleInterface *parent() const override { return QAccessible::queryAccessibleInterface(QApplication::activeWindow()); }
    QAccessibleInterface *child(int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface *) const override { return -1; }
    QString text(QAccessible::Text kind) const override { return kind == QAccessible::Name ? m_message : QString(); }
    void setText(QAccessible::Text, const QString &) override { }
    QRect rect() const override { return {}; }
    QAccessible::Role role() const override { return QAccessible::Notification; }
    QAccessible::State state() const override { return {}; }

private:
    const QString m_message;
};

}

bool speech::add(const QMetaObject &widgets, Maker maker)
{
    makers().insert(QString::fromLatin1(widgets.className()), maker);
    return true;
}

void speech::start()
{
    QAccessible::installFactory(make);
    s_former = QAccessible::installUpdateHandler(onUpdate);
}

/// The toolkit tells of it when it changes, but not when the keys come to the list.
static QAccessibleInterface *entryWithKeys(const QWidget *widget, QAccessibleInterface *object)
{
    if (const auto *tabs = qobject_cast<const QTabBar *>(widget))
        return object->child(tabs->currentIndex());
    const auto *list = qobject_cast<const QAbstractItemView *>(widget);
    const QModelIndex current = list ? list->currentIndex() : QModelIndex();
    if (!current.isValid() || !object->tableInterface())
        return nullptr;
    int row = current.row();
    if (const auto *tree = qobject_cast<const QTreeView *>(list)) {
        row = 0;
        for (QModelIndex above = tree->indexAbove(current); above.isValid(); above = tree->indexAbove(above))
            ++row;
    }
    return object->tableInterface()->cellAt(row, current.column());
}

static void tellWhatHasKeys()
{
    const QWidget *popup = QApplication::activePopupWidget();
    QWidget *widget = QAccessible::isActive() ? QApplication::focusWidget() : nullptr;
    // Menus tell of their entries themselves.
    if (!widget || (popup && popup != widget->window()))
        return;
    QAccessibleInterface *object = QAccessible::queryAccessibleInterface(widget);
    auto *speaking = dynamic_cast<SpokenWidget *>(object);
    if (speaking) {
        object = speaking->withKeys();
    } else if (!object) {
        return;
    } else if (s_heard.of == widget) {
        if (s_heard.id != QAccessible::uniqueId(object))
            return; // an entry in it was told
        if (QAccessibleInterface *entry = entryWithKeys(widget, object))
            object = entry;
    }
    if (s_heard.id == QAccessible::uniqueId(object) && object->object() && s_heard.words != wordsOf(object)) {
        KnownObject::forget(s_heard.id);
        object = QAccessible::queryAccessibleInterface(widget);
        speaking = dynamic_cast<SpokenWidget *>(object); // the other one has gone
    }
    if (s_heard.id == QAccessible::uniqueId(object)) {
        if (speaking) {
            speaking->tellWriting();
            speech::say(speaking->newMeasures());
        }
        return;
    }
    if (speaking) {
        speaking->noteWriting();
        speaking->newMeasures(); // of another part
    }
    s_isRefreshing = true;
    QAccessibleEvent focus(object, QAccessible::Focus);
    QAccessible::updateAccessibility(&focus);
    s_isRefreshing = false;
    s_heard.of = widget;
    if (speaking)
        speech::say(speaking->selectionInWords());
}

void speech::refresh()
{
    tellWhatHasKeys();
    say(std::exchange(s_unlessHeard, {}));
}

void speech::nameByTip(QObject *object)
{
    auto *button = qobject_cast<QAbstractButton *>(object);
    const QString text = button ? button->text() : QString();
    if (button && std::none_of(text.begin(), text.end(), [](QChar c) { return c.isLetterOrNumber(); }))
        button->setAccessibleName(button->toolTip());
}

static QString titleOf(const QWidget *field)
{
    QString title = field->accessibleName();
    for (const QLabel *label : title.isEmpty() ? field->window()->findChildren<QLabel *>() : QList<QLabel *>()) {
        if (label->buddy() == field)
            title = withoutAccessKey(label->text());
    }
    return title;
}

void speech::nameByTitle(QWidget *field)
{
    // Some tell what they are for only while they are empty.
    if (auto *line = qobject_cast<QLineEdit *>(field); line && !line->placeholderText().isEmpty() && titleOf(line).isEmpty())
        line->setAccessibleName(line->placeholderText());
    const bool isField = qobject_cast<QLineEdit *>(field) || qobject_cast<QComboBox *>(field) || qobject_cast<QAbstractSpinBox *>(field);
    if (isField && !field->focusProxy() && qobject_cast<QDialog *>(field->window()) && titleOf(field).isEmpty()) {
        // Or it would be called like its whole group.
        if (const QAbstractButton *button = switchBefore(field))
            field->setAccessibleName(withoutAccessKey(button->text()));
    }
    const auto wholeOf = [](const QWidget *part) {
        const QWidget *whole = part->parentWidget();
        const auto *area = whole ? qobject_cast<const QAbstractScrollArea *>(whole->parentWidget()) : nullptr;
        if (area && area->viewport() == whole)
            whole = area;
        return whole && whole->focusProxy() ? whole : nullptr;
    };
    const QWidget *whole = wholeOf(field);
    if (field->focusPolicy() == Qt::NoFocus || !field->accessibleName().isEmpty() || !(whole || qobject_cast<QAbstractItemView *>(field)))
        return;
    QString title = titleOf(field);
    for (; title.isEmpty() && whole; whole = wholeOf(whole))
        title = titleOf(whole);
    if (!title.isEmpty())
        field->setAccessibleName(title);
}

void speech::say(const QString &message)
{
    // A reader that is busy asks for the words later.
    static std::array<QAccessible::Id, 8> latest {};
    static size_t next = 0;
    if (message.isEmpty())
        return;
    s_unlessHeard.clear();
    if (!QAccessible::isActive())
        return;
    auto *notice = new Notice(message);
    KnownObject::takeFreeNumber();
    KnownObject::forget(std::exchange(latest[next++ % latest.size()], QAccessible::registerAccessibleInterface(notice)));
    QAccessibleEvent shown(notice, QAccessible::ObjectShow);
    QAccessible::updateAccessibility(&shown);
}

void speech::sayUnlessHeard(const QString &message)
{
    s_unlessHeard = message;
}
