/*
 * Makes combo boxes announce when their list opens and closes, cleans the names in the font list,
 * and lets keys open a shut list instead of choosing from it. The last is an event filter that
 * works on any QComboBox, not only on the classes here.
 */
#include "core/app/widgets/combo_box.h"

#include "core/app/style/style.h"

#include <QAbstractItemView>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QScrollBar>
#include <QSet>

KLiteComboBox::KLiteComboBox(QWidget *parent)
    : QComboBox(parent)
{
    setSizeAdjustPolicy(AdjustToContents);
}

void KLiteComboBox::showPopup()
{
    // Set before the signal, so that isPopuping() is already true for its receivers.
    m_open = true;
    Q_EMIT popupShown();
    if (isEditable()) { // what stands there may have come another way than from the list
        const QString text = currentText();
        const QSignalBlocker quiet(this);
        // An unknown text gives -1, which empties the field; the next line puts the text back. The
        // blocker keeps both from looking like a choice.
        setCurrentIndex(findText(text));
        setEditText(text);
    }
    // Boxes in bars are narrower than much of what they offer.
    const int bar = count() > maxVisibleItems() ? view()->verticalScrollBar()->sizeHint().width() : 0;
    view()->setMinimumWidth(qMin(view()->sizeHintForColumn(0) + bar, int(KQIVStyle::dpiScaled(400))));
    QComboBox::showPopup();
}

void KLiteComboBox::hidePopup()
{
    QComboBox::hidePopup();
    // Qt may call this with no list open; the signal goes out once for each opening.
    if (!m_open)
        return;
    m_open = false;
    Q_EMIT popupHidden();
}

KFontComboBoxEx::KFontComboBoxEx(QWidget *parent)
    : QFontComboBox(parent)
{
    connect(qGuiApp, &QGuiApplication::fontDatabaseChanged, this, &KFontComboBoxEx::nameFonts); // once the list has been filled anew
    nameFonts();
}

/// As people and other programs do.
void KFontComboBoxEx::nameFonts()
{
    QSet<QString> all;
    for (int i = 0; i < count(); ++i) {
        const QString name = TxFonts::withoutVendor(itemText(i));
        // If entries 2 and 3 come to the same name, 3 goes and i steps back to 2, so that the old
        // entry 4 is looked at next.
        if (all.contains(name))
            removeItem(i--);
        else if (name != itemText(i))
            setItemText(i, name);
        all.insert(name);
    }
}

/// Whether the key would take another entry although the list is shut.
static bool takesEntry(const QKeyEvent &key, bool editable)
{
    if (key.modifiers() & (Qt::AltModifier | Qt::ControlModifier))
        return false;
    switch (key.key()) {
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown: return true;
    case Qt::Key_Home:
    // In an editable box these move the text cursor.
    case Qt::Key_End: return !editable;
    default: return !editable && !key.text().trimmed().isEmpty() && key.text().at(0).isPrint();
    }
}

namespace {

class KeysOpenList final : public QObject {
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        // Holds because browseBeforeChoosing installs the filter on combo boxes only.
        auto *box = static_cast<QComboBox *>(watched);
        if (event->type() != QEvent::KeyPress || box->view()->isVisible() || !takesEntry(*static_cast<QKeyEvent *>(event), box->isEditable()))
            return false;
        box->showPopup();
        // The list gets the same key, so the first press already moves within it.
        QCoreApplication::sendEvent(box->view(), event);
        return true;
    }
};

}

void browseBeforeChoosing(QComboBox *box) { box->installEventFilter(new KeysOpenList(box)); }
