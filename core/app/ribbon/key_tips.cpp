/*
 * Lets the ribbon, its menus and pop-ups be worked by typing short keys drawn over their controls.
 * An event filter on the application hands key presses to takeKey(), which opens an area, passes
 * characters to type() and so ends in press() once a key is complete. open() gathers the tips
 * through tipsOfTabs() or the recursive collect(), settles keys that clash, and showSigns() draws
 * those that still fit what was typed. m_area tells whether keys are showing. close() resets it
 * together with the tips, the typed text and the signs, and open() starts from that state.
 */
#include "core/app/ribbon/key_tips.h"

#include "core/app/command/commands.h"
#include "core/app/command/tab_command.h"
#include "core/app/gallery/gallery_view.h"
#include "core/app/popup/popup.h"
#include "core/app/ribbon/file_menu.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/speech/speech.h"
#include "core/app/style/draw_help.h"
#include "core/app/view/keys.h"
#include "core/app/window/main_window.h"
#include "core/app/window/shortcuts.h"

#include <QAbstractSpinBox>
#include <QAccessible>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDockWidget>
#include <QGuiApplication>
#include <QInputMethod>
#include <QInputMethodQueryEvent>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPainter>
#include <QPushButton>
#include <QRadioButton>
#include <QTimer>
#include <QWidgetAction>

namespace {

/// Two of the letters only begin longer keys, so that there are always enough.
const QString kLetters = QStringLiteral("ABCDEFGHIJKLMNOPQRSTUVWX"), kDigits = QStringLiteral("123456789");

class Sign : public QWidget {
public:
    Sign(QWidget *parent, const KKeyTip &tip)
        : QWidget(parent)
        , m_text(tip.key)
    {
        // A sign lies over the control it names, so clicks have to fall through to that control.
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setEnabled(tip.enabled);
        resize(fontMetrics().horizontalAdvance(m_text) + px(8), fontMetrics().height() + px(2));
        // The tip gives the middle of the sign on the screen; taking off half the size yields the
        // corner that move() needs.
        const QPoint corner = parent->mapFromGlobal(tip.place) - rect().center();
        // Keeps the sign inside its window: in one 200 wide, a sign 20 wide that should start at
        // 190 starts at 180. The qMax keeps the upper bound from falling below 0 where the window
        // is smaller than the sign.
        move(qBound(0, corner.x(), qMax(0, parent->width() - width())), qBound(0, corner.y(), qMax(0, parent->height() - height())));
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        const KSkinColors &c = KAppSkin::instance()->colors();
        QPainter painter(this);
        KDrawHelper::drawBackGroundPlus(
            &painter, rect(), isEnabled() ? c.text : c.surface, isEnabled() ? c.text : c.disabled, KQIVStyle::dpiScaled(3));
        painter.setPen(isEnabled() ? c.surface : c.disabled);
        painter.drawText(rect(), Qt::AlignCenter, m_text);
    }

private:
    QString m_text;
};

// Keys clash when either begins the other, not just when they are equal: type() presses as soon as
// a key is complete, so with "Y" in use "Y1" could not be reached. An empty key counts as taken
// once anything is in use.
bool isTaken(const QString &key, const QStringList &used)
{
    return std::any_of(used.begin(), used.end(), [&key](const QString &other) { return other.startsWith(key) || key.startsWith(other); });
}

/// A letter of the text where one is free.
QString freeKey(const QString &text, const QStringList &used)
{
    // Tries the letters of the text in order, then the digits, then A to X. "Save" with S in use
    // gets A. Y and Z are passed over even if the text has them, because they begin the longer
    // keys below.
    for (const QChar letter : text.toUpper() + kDigits + kLetters) {
        if ((kLetters.contains(letter) || kDigits.contains(letter)) && !isTaken(letter, used))
            return letter;
    }
    // Y1 to Y9, YA to YX, then the same with Z: 66 more keys after the 33 single ones.
    for (const char *first : { "Y", "Z" }) {
        for (const QChar second : kDigits + kLetters) {
            if (const QString key = QLatin1String(first) + second; !isTaken(key, used))
                return key;
        }
    }
    return QString();
}

/// Large buttons carry the sign at their lower edge, others over their icon.
QPoint placeOn(const QWidget *widget, const QRect &rect)
{
    // With a scale of 1, a button of 100 x 24 is a row and gets its sign near the lower left. One
    // of 60 x 66 gets it in the middle of the lower edge, and a list of 300 x 200 at the upper
    // left corner.
    const bool isRow = rect.width() > 2 * rect.height() || rect.height() > px(120);
    if (isRow && rect.height() > px(40)) // a list
        return widget->mapToGlobal(rect.topLeft() + QPoint(px(12), px(12)));
    return widget->mapToGlobal(isRow ? QPoint(rect.left() + px(12), rect.bottom() - px(4)) : QPoint(rect.center().x(), rect.bottom() - px(6)));
}

/// Below the name of a tab.
QPoint placeBelow(const QWidget *widget, const QRect &rect)
{
    return widget->mapToGlobal(QPoint(rect.center().x(), rect.bottom() + px(2)));
}

// Widgets in which a typed character is input of their own. Null gives false, so callers may pass
// a focus widget that isn't there.
bool takesKeys(const QWidget *widget)
{
    return qobject_cast<const QComboBox *>(widget) || qobject_cast<const QAbstractSpinBox *>(widget) || qobject_cast<const QLineEdit *>(widget);
}

/// What typing the key of an ordinary control does; null for what is no control.
std::function<void()> pressOf(QWidget *widget)
{
    // The functions made here keep the bare pointer. That holds because collect() stores the same
    // widget as the owner of the tip, and press() gives up when that owner is gone.
    if (auto *gallery = qobject_cast<KGalleryCentralWidget *>(widget))
        return [gallery] { gallery->extendButton()->click(); };
    if (qobject_cast<KToolButton *>(widget) || qobject_cast<QCheckBox *>(widget) || qobject_cast<QRadioButton *>(widget) || qobject_cast<QPushButton *>(widget))
        return [button = static_cast<QAbstractButton *>(widget)] { button->click(); };
    if (takesKeys(widget))
        return [widget] { widget->setFocus(Qt::TabFocusReason); };
    return {};
}

/// Empty where any letter will do.
QString keyOf(const QAction *action)
{
    const QString key = action->property("keyTip").toString();
    // "&Open" has the mnemonic Alt+O, of which the part after the last plus, "O", is the key. A
    // text without a mnemonic gives an empty key.
    return key.isEmpty() ? QKeySequence::mnemonic(action->text()).toString().section(QLatin1Char('+'), -1) : key;
}

/// That of the label beside a field, which says what the field is for.
QString keyOfLabel(const QWidget *field)
{
    // The search goes through all levels below the parent, and the first label whose buddy is the
    // field decides.
    for (const QLabel *label : field->parentWidget() ? field->parentWidget()->findChildren<QLabel *>() : QList<QLabel *>()) {
        if (label->buddy() == field)
            return QKeySequence::mnemonic(label->text()).toString().section(QLatin1Char('+'), -1);
    }
    return {};
}

/// The menu that keys go to; null while a field in it has them.
QMenu *openedMenu()
{
    auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
    return menu && !takesKeys(menu->focusWidget()) ? menu : nullptr;
}

}

KKeyTips::KKeyTips(KMainWindow *window)
    : QObject(window)
    , m_window(window)
{
    // On the application the filter sees events of all its objects, other windows included, so
    // eventFilter() has to check which window is active before it takes a key.
    qApp->installEventFilter(this);
}

KKeyTips::~KKeyTips() = default;

void KKeyTips::toggle()
{
    QWidget *opened = openedArea();
    // With keys showing this ends them. Otherwise an open pop-up or file menu comes before the
    // tabs.
    m_area ? close() : open(opened ? opened : m_window->headerBar());
}

/// A method that composes would take the letters first, and put them into the text.
static void tellInputMethod()
{
    // Makes the toolkit ask again whether input methods are enabled, which eventFilter() answers
    // by m_area. Therefore open() and close() change m_area before they call this.
    QGuiApplication::inputMethod()->update(Qt::ImEnabled);
}

void KKeyTips::close()
{
    // m_area is already null if the area was destroyed; the rest is cleared all the same, so no
    // signs of it stay behind.
    if (std::exchange(m_area, nullptr))
        tellInputMethod();
    m_tips.clear();
    m_typed.clear();
    // Signs are children of the window they lie on and may have gone with it. Their pointers are
    // null then, and deleting null does nothing.
    for (QWidget *sign : std::exchange(m_signs, {}))
        delete sign;
}

void KKeyTips::open(QWidget *area)
{
    close();
    // press() may pass null when nothing opened; the keys then simply end.
    if (!area || !area->isVisible())
        return;
    if (area == m_window->headerBar())
        m_tips = tipsOfTabs();
    else
        collect(area, &m_tips);
    // Who has a key of his own comes first.
    QStringList used;
    // The first of two equal keys wins: if two tips bring S, the second loses it and gets a letter
    // in the next loop. Free letters are given only after this loop, or they could use up the own
    // key of a later tip.
    for (KKeyTip &tip : m_tips) {
        if (isTaken(tip.key, used))
            tip.key.clear();
        else if (!tip.key.isEmpty())
            used.append(tip.key);
    }
    for (KKeyTip &tip : m_tips) {
        if (!tip.key.isEmpty())
            continue;
        tip.key = freeKey(tip.name, used);
        used.append(tip.key);
    }
    // m_area stays null here, so keys go on as if nothing had been opened.
    if (m_tips.isEmpty())
        return;
    m_area = area;
    tellInputMethod();
    showSigns();
}

void KKeyTips::showSigns()
{
    // The signs are made anew after each typed character that leaves a choice, since fewer of them
    // fit then.
    for (QWidget *sign : std::exchange(m_signs, {}))
        delete sign;
    QStringList spoken;
    for (const KKeyTip &tip : m_tips) {
        // After "Y" was typed, Y1 and YA keep their signs while S loses its own.
        if (!tip.owner || !tip.key.startsWith(m_typed))
            continue;
        if (tip.enabled && !tip.name.isEmpty())
            spoken.append(tip.key + QLatin1Char(' ') + tip.name);
        if (tip.owner->visibleRegion().isEmpty()) // scrolled away: its sign would stand on another row
            continue;
        // The parent is the whole window, so that a sign may reach beyond the edge of its control.
        auto *sign = new Sign(tip.owner->window(), tip);
        // Narrow buttons beside each other: every other sign stands above the row, or below it.
        for (const int row : { 0, -1, 1 }) {
            // Tries the place itself, then one sign height up, then one down. If all three are
            // covered the sign stays where it was and overlaps.
            const QRect place = sign->geometry().translated(0, row * sign->height());
            if (std::none_of(m_signs.begin(), m_signs.end(), [&](const QWidget *other) { return other->geometry().intersects(place); })) {
                sign->move(place.topLeft());
                break;
            }
        }
        sign->show();
        sign->raise();
        m_signs.append(sign);
    }
    // Menus tell of their entries themselves, and Alt with a letter passes the tabs.
    if (m_area == m_window->headerBar() || m_area == m_window->headerBar()->currentPage())
        QTimer::singleShot(0, this, [this, area = m_area, words = spoken.join(QLatin1String(", "))] {
            // Waits for one turn of the event loop: Alt with the letter of a tab opens the tabs
            // and presses one in the same call, and by then m_area is another, so the list isn't
            // read out.
            if (area == m_area)
                speech::say(words);
        });
}

QVector<KKeyTip> KKeyTips::tipsOfTabs()
{
    QVector<KKeyTip> tips;
    const KRbTabWidget *header = m_window->headerBar();
    KRbSubTabBar *tabs = header->subTabBar();
    if (!tabs->isVisible())
        return tips;
    KRbTabFileButton *file = header->fileButton();
    // Stands first in the list, so a tab that also asks for F has to give way in open().
    tips.append({ placeBelow(file, file->rect()), QStringLiteral("F"), file, true, {}, file->text(), [file] { file->click(); } });
    int number = 0;
    for (KKeyTip &tip : [&] { QVector<KKeyTip> quick; collect(header->quickAccessBar(), &quick); return quick; }()) {
        // Numbers go by position, whatever key the button has. The tenth gets "10", which clashes
        // with "1", so open() replaces it with a free letter for its name.
        tip.key = QString::number(++number);
        tips.append(tip);
    }
    for (int i = 0; i < tabs->count(); ++i) {
        const KRbTabCommand *command = header->tabCommand(i);
        // The tabs share the tab bar as their owner, by which press() knows that the keys of the
        // page come next.
        tips.append({ placeBelow(tabs, tabs->tabRect(i)), command->property("keyTip").toString(), tabs, true, {}, tabs->tabText(i), [tabs, i] {
                         tabs->setCurrentIndex(i);
                         Q_EMIT tabs->tabBarClicked(i); // a folded ribbon opens its page
                     } });
    }
    return tips;
}

void KKeyTips::collect(QWidget *widget, QVector<KKeyTip> *tips)
{
    if (!widget->isVisible())
        return;
    if (auto *menu = qobject_cast<QMenu *>(widget)) {
        for (QAction *action : menu->actions()) {
            if (!action->isVisible() || action->isSeparator())
                continue;
            // A row that holds a widget is searched like any other widget, so the controls in it
            // get keys of their own.
            if (auto *row = qobject_cast<QWidgetAction *>(action); row && row->defaultWidget()) {
                collect(row->defaultWidget(), tips);
                continue;
            }
            // What follows the tab character is the shortcut shown at the right: "Save\tCtrl+S" is
            // named "Save".
            const QString text = action->text().section(QLatin1Char('\t'), 0, 0);
            const QRect entry = menu->actionGeometry(action);
            tips->append({ menu->mapToGlobal(QPoint(entry.left() + px(14), entry.center().y())), keyOf(action), menu, action->isEnabled(), {}, text, [menu, action] {
                              // Return on the active entry lets the menu do what it does for the
                              // keyboard: open a sub-menu, or trigger the action and close.
                              menu->setActiveAction(action);
                              QKeyEvent press(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
                              QCoreApplication::sendEvent(menu, &press);
                          } });
        }
        return;
    }
    KKeyTipsEvent event;
    QCoreApplication::sendEvent(widget, &event);
    // The event starts out ignored, so a widget that doesn't know it is searched below. One that
    // accepts ends the search here, even if it gave no tips.
    if (event.isAccepted()) {
        *tips += event.tips;
        return;
    }
    // Anything pressOf() knows is a whole: its children aren't visited, so the edit field inside a
    // spin box gets no second key.
    if (const std::function<void()> action = pressOf(widget)) {
        const KCommand *command = commandOf(widget);
        const QString name = command ? command->getDrawText() : widget->accessibleName();
        // The two halves of a split button have a key each.
        auto *split = qobject_cast<KMenuButton *>(widget);
        if (split && split->isTriggerAble()) {
            const QRect rect = widget->rect();
            const bool isTall = rect.height() > px(40);
            // With a scale of 1, a button 66 high has its signs at y 22 and 59. One of 60 x 24 has
            // them side by side, at x 8 and 53.
            tips->append({ widget->mapToGlobal(isTall ? QPoint(rect.center().x(), rect.height() / 3) : QPoint(px(8), rect.bottom() - px(4))),
                command->property("keyTip").toString(), widget, widget->isEnabled(), {}, name, action });
            // The name must differ from the command's own text, for press() tells the two halves
            // apart by it.
            tips->append({ widget->mapToGlobal(isTall ? QPoint(rect.center().x(), rect.bottom() - px(6)) : QPoint(rect.right() - px(6), rect.bottom() - px(4))),
                {}, widget, widget->isEnabled(), {}, tr("%1 menu").arg(name), [split] { split->popupChildWidget(); } });
            return;
        }
        tips->append({ placeOn(widget, widget->rect()), command ? command->property("keyTip").toString() : keyOfLabel(widget), widget,
            widget->isEnabled(), {}, name, action });
        return;
    }
    const int before = tips->size();
    for (QObject *child : widget->children()) {
        // Child windows, such as pop-ups, are areas of their own and must not mix their keys with
        // these.
        if (auto *inner = qobject_cast<QWidget *>(child); inner && !inner->isWindow())
            collect(inner, tips);
    }
    // Nothing inside gave a tip, yet the widget can be reached by Tab: it gets a key that moves
    // the focus there. Comparing with the count from before leaves out the tips of its neighbours.
    if (tips->size() == before && (widget->focusPolicy() & Qt::TabFocus))
        tips->append({ placeOn(widget, widget->rect()), {}, widget, widget->isEnabled(), {}, widget->accessibleName(),
            [widget] { widget->setFocus(Qt::TabFocusReason); } });
}

KCommand *KKeyTips::commandOf(const QWidget *widget) const
{
    const auto *button = qobject_cast<const KToolButton *>(widget);
    // Widgets that carry no command themselves are looked up by their object name, so that name
    // has to match the command for its text and key to be found.
    return button && button->command() ? button->command() : m_window->commands()->findCommand(widget->objectName());
}

QWidget *KKeyTips::openedArea() const
{
    // A pop-up comes before the file menu, as it may have been opened from there.
    if (QWidget *popup = QApplication::activePopupWidget())
        return popup;
    auto *files = m_window->findChild<KxFileMenuWidget *>();
    return files && files->isVisible() ? files : nullptr;
}

void KKeyTips::press(const KKeyTip &pressed)
{
    // The reference usually points into m_tips, which close() empties below; the copy keeps the
    // tip alive.
    const KKeyTip tip = pressed;
    // Has to be worked out before close() sets m_area to null.
    const bool leadsToPage = m_area == m_window->headerBar() && tip.owner == m_window->headerBar()->subTabBar();
    close();
    if (!tip.owner)
        return;
    KCommand *command = commandOf(tip.owner);
    // The other half of its button opens a menu, under another name.
    const QPointer<KCommand> toggle = command && command->isCheckable() && tip.name == command->getDrawText() ? command : nullptr;
    // A toggle is left to tellState(), after the press has changed it.
    if (!toggle)
        speech::sayUnlessHeard(tip.name);
    // A command may show a dialog here and come back after that.
    const QPointer<KKeyTips> alive(this);
    // Only compared later, never followed, as the widget may be gone by then.
    const QWidget *before = QApplication::focusWidget();
    if (tip.press) {
        tip.press();
    } else {
        // Tips that came with a KKeyTipsEvent have no function; the owner finds the item by the
        // data it gave.
        KKeyTipTypedEvent typed(tip.data);
        QCoreApplication::sendEvent(tip.owner, &typed);
    }
    if (toggle)
        KShortcuts::tellState(toggle);
    // What opened may begin with a field that waits for words, as a search.
    const QWidget *now = QApplication::focusWidget();
    // If the press led into a field, no keys are opened again, or they would swallow the words
    // meant for it.
    const bool isTyping = takesKeys(tip.owner) || (now != before && qobject_cast<const QLineEdit *>(now));
    // alive is asked first, since the press may have destroyed this object. After a tab its page
    // follows, otherwise whatever opened.
    if (alive && !QApplication::activeModalWidget() && !isTyping)
        open(leadsToPage ? m_window->headerBar()->currentPage() : openedArea());
}

void KKeyTips::type(const QString &text)
{
    const QString typed = m_typed + text.toUpper();
    for (const KKeyTip &tip : m_tips) {
        if (tip.key == typed && tip.enabled) {
            // press() empties the list this loop runs over, so nothing may be read from it
            // afterwards.
            press(tip);
            return;
        }
    }
    // A key that means nothing now changes nothing.
    if (std::any_of(m_tips.begin(), m_tips.end(), [&](const KKeyTip &tip) { return tip.key.startsWith(typed) && tip.key != typed; })) {
        m_typed = typed;
        showSigns();
    }
}

bool KKeyTips::isMeantHere(const QKeyEvent &event)
{
    // Takes Alt with a key above Space up to Z, which includes digits, unless the window has a
    // shortcut for it or a pop-up or the file menu is open.
    if (event.modifiers() != Qt::AltModifier || event.key() <= Qt::Key_Space || event.key() > Qt::Key_Z || openedArea()
        || (m_window->shortcuts() && m_window->shortcuts()->commandAt(QKeySequence(Qt::ALT | event.key()))))
        return false;
    // Inside a docked pane Alt with a letter is left to the pane.
    for (const QWidget *widget = QApplication::focusWidget(); widget; widget = widget->parentWidget()) {
        if (qobject_cast<const QDockWidget *>(widget))
            return false;
    }
    return true;
}

/// True when nobody else shall have it.
bool KKeyTips::takeKey(const QKeyEvent &event)
{
    KRbTabWidget *header = m_window->headerBar();
    // Capitals and digits of the keypad count like the plain ones.
    const Qt::KeyboardModifiers modifiers = event.modifiers() & ~Qt::ShiftModifier & ~Qt::KeypadModifier;
    const int latin = latinKey(event), pressed = latin ? latin : event.key();
    const bool isCharacter = pressed > Qt::Key_Space && pressed <= Qt::Key_Z;
    // A menu would close, before the letter comes.
    if (event.key() == Qt::Key_Alt && openedMenu())
        return true;
    if (QMenu *menu = m_area ? nullptr : openedMenu()) {
        if (!isCharacter || (modifiers && modifiers != Qt::AltModifier))
            return false;
        // The letter is used up even if no entry has it; the keys then stay open for another try.
        open(menu);
        type(QChar(pressed));
        return true;
    }
    if (!m_area) {
        // Where digits need Shift, this may be meant for something else, and the first button saves.
        const bool isShiftedDigit = event.modifiers() & Qt::ShiftModifier && pressed >= Qt::Key_0 && pressed <= Qt::Key_9;
        // Alt with the letter of a tab leads there at once.
        if (modifiers != Qt::AltModifier || !isCharacter || isShiftedDigit || openedArea())
            return false;
        // The tabs are opened to learn their keys. If none begins with the letter they are closed
        // again and the press goes on to others.
        open(header);
        const QString key = QChar(pressed);
        if (std::any_of(m_tips.begin(), m_tips.end(), [&key](const KKeyTip &tip) { return tip.key.startsWith(key); })) {
            type(key);
            return true;
        }
        close();
        return false;
    }
    switch (event.key()) {
    case Qt::Key_Shift:
    // Both pass without ending the keys. A lone Alt ends them when it is released, through
    // toggle().
    case Qt::Key_Alt: return false;
    case Qt::Key_Escape:
        if (m_area == header->currentPage()) {
            open(header);
            return true;
        }
        // What opened closes itself.
        const bool isTabs = m_area == header;
        // Only at the tabs is Escape used up; elsewhere it goes on to the pop-up or file menu.
        close();
        return isTabs;
    }
    if (isCharacter && (!modifiers || modifiers == Qt::AltModifier)) {
        // Characters are used up even when no key fits, so that they don't land in the document.
        type(QChar(pressed));
        return true;
    }
    // Arrows and Tab go on in the ribbon.
    const bool inRibbon = m_area->window() == m_window && !qobject_cast<KxFileMenuWidget *>(m_area);
    // The range from Home to PageDown also holds End, PageUp and the four arrows.
    const bool isFirstStep = inRibbon && (event.key() == Qt::Key_Tab || (event.key() >= Qt::Key_Home && event.key() <= Qt::Key_PageDown));
    // Fetched before close() empties the tips. At the tabs it stays null, and the tab bar gets the
    // focus.
    const QPointer<QWidget> first = m_area != header && !m_tips.isEmpty() ? m_tips.first().owner : nullptr;
    close();
    if (isFirstStep)
        (first ? first.data() : header->subTabBar())->setFocus(Qt::TabFocusReason);
    // The first arrow or Tab only sets the focus and goes no further. Other keys, such as Ctrl+S,
    // end the keys and still do their work.
    return isFirstStep;
}

bool KKeyTips::eventFilter(QObject *watched, QEvent *event)
{
    // A screen reader sees keys first: the toolkit shows them to the window, holds them back and sends them again.
    if ((event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease) && !watched->isWidgetType())
        return false;
    switch (event->type()) {
    case QEvent::InputMethodQuery: {
        auto *query = static_cast<QInputMethodQueryEvent *>(event);
        if (!m_area || !(query->queries() & Qt::ImEnabled))
            return false;
        query->setValue(Qt::ImEnabled, false);
        query->accept();
        return true;
    }
    case QEvent::ShortcutOverride: {
        const auto &key = *static_cast<QKeyEvent *>(event);
        // The window gets this at once: only there it is known what was pressed while Alt was down.
        if (!watched->isWidgetType() && (key.key() == Qt::Key_Alt || (key.modifiers() & Qt::AltModifier)))
            m_altAlone = key.key() == Qt::Key_Alt && !(key.modifiers() & ~Qt::AltModifier);
        if (!m_window->isActiveWindow() || QApplication::activeModalWidget() || !isMeantHere(key))
            return false;
        // Accepting makes the toolkit send an ordinary key press instead of running a shortcut,
        // and that press reaches takeKey().
        event->accept();
        return true;
    }
    case QEvent::KeyPress: {
        const auto &key = *static_cast<QKeyEvent *>(event);
        // A menu that opens after this counts as opened by keys, until the mouse is used.
        m_isMouseUsed = false;
        // While a pop-up has the keys, the area shown may lie in that pop-up instead of the active
        // window.
        const bool isOurs = m_window->isActiveWindow() || (m_area && m_area->window() == QApplication::activePopupWidget());
        return isOurs && !QApplication::activeModalWidget() && takeKey(key);
    }
    // Acts on the release, since only then it is certain that Alt stayed alone. The flag is
    // dropped here whatever follows, so one press toggles at most once.
    case QEvent::KeyRelease:
        // Nothing came in between.
        if (static_cast<QKeyEvent *>(event)->key() == Qt::Key_Alt && std::exchange(m_altAlone, false) && m_window->isActiveWindow()
            && !QApplication::activeModalWidget())
            toggle();
        return false;
    case QEvent::MouseButtonPress:
    case QEvent::Wheel:
    case QEvent::Shortcut:
    case QEvent::ApplicationDeactivate:
        // Alt held for a click, a turn of the wheel or a shortcut is no lone Alt, and its release
        // must not open the keys.
        m_altAlone = false;
        m_isMouseUsed = true;
        close();
        return false;
    case QEvent::Show:
        // Who opens a menu by keys goes on with them.
        if (qobject_cast<QMenu *>(watched) && !m_isMouseUsed)
            QTimer::singleShot(0, this, [this, isHere = m_window->isActiveWindow()] {
                // Asked anew after the delay, as the menu may have closed or another may lie above
                // it.
                QMenu *menu = openedMenu();
                if (!menu)
                    return;
                // People who can't see it hear where they are.
                if (QAccessible::isActive() && !menu->activeAction()) {
                    // Down moves to an entry, which gives the screen reader something to read.
                    QKeyEvent down(QEvent::KeyPress, Qt::Key_Down, Qt::NoModifier);
                    QCoreApplication::sendEvent(menu, &down);
                }
                // press() may have opened the keys of this menu already; opening them again would
                // lose what was typed since.
                if (isHere && menu != m_area)
                    open(menu);
            });
        return false;
    case QEvent::Resize:
    case QEvent::Hide:
        // The signs were placed for the old size, and a hidden area has nothing left to press.
        if (watched == m_area || watched == m_window)
            close();
        return false;
    default: return false;
    }
}
